#pragma once

#include "bxShader.h"
#include "kxOpenGL.h"

#include <list>

/// A GLSL program. It keeps the last ten that it has been, so that settings can be switched to and fro without
/// compiling.
class bxShaderGLSL : public bxShader
{
public:
    bool bind() override;
    void unbind() override;
    void contextChanged() override;
    bxShaderDiagnosis getShaderDiagnosis() const override;
    std::string getDiagnosisText() const override;

protected:
    void rebuild(const std::string& vertexText, const std::string& fragmentText);
    /// While the program is in use.
    virtual void setUniforms() {}
    /// -1 for a name that the program lacks, which OpenGL ignores.
    GLint getUniform(const std::string& name) const;

private:
    struct Program
    {
        void build();

        bxShaderDiagnosis texts;
        kx::GLSLProgram object;
        bool hasFailed = false;
    };

    /// The current one first.
    std::list<Program> _programs;
};
