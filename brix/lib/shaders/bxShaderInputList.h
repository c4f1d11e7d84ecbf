#pragma once

#include "BrixlibExport.h"

#include <GL/glew.h>
#include <memory>
#include <string>
#include <vector>

/// A named value that a custom shader may read.
class BRIXLIB_EXPORT bxUniformShaderParameter
{
public:
    explicit bxUniformShaderParameter(std::string name) : _name(std::move(name)) {}
    virtual ~bxUniformShaderParameter() = default;

    const std::string& getName() const { return _name; }
    virtual std::string getUniformDeclaration() const = 0;
    /// Sends the value to the program in use.
    virtual void setUniform(GLint location) const = 0;

private:
    std::string _name;
};

/// A texture of the caller's. It is active once it has a texture unit.
class BRIXLIB_EXPORT bxShaderSampler : public bxUniformShaderParameter
{
public:
    bxShaderSampler(std::string name, GLenum target, GLuint texture);

    std::string getUniformDeclaration() const override;
    std::string getSamplerDeclaration() const;
    void setUniform(GLint location) const override;
    /// -1 for none.
    void setTextureUnit(int unit) { _unit = unit; }
    /// Makes its unit the active one. False while it has none.
    bool bindTexture() const;

private:
    GLenum _target;
    GLuint _texture;
    int _unit = -1;
};

/// The values and textures that an application hands to its custom shader. Names are not checked: what the program
/// does not know is passed over.
class BRIXLIB_EXPORT bxShaderInputList
{
public:
    void add1f(const std::string& name, float x) { addVector(name, std::vector<float>{x}); }
    void add2f(const std::string& name, float x, float y) { addVector(name, std::vector<float>{x, y}); }
    void add3f(const std::string& name, float x, float y, float z) { addVector(name, std::vector<float>{x, y, z}); }
    void add4f(const std::string& name, float x, float y, float z, float w)
    {
        addVector(name, std::vector<float>{x, y, z, w});
    }
    void add2f(const std::string& name, const float* values)
    {
        addVector(name, std::vector<float>(values, values + 2));
    }
    void add3f(const std::string& name, const float* values)
    {
        addVector(name, std::vector<float>(values, values + 3));
    }
    void add4f(const std::string& name, const float* values)
    {
        addVector(name, std::vector<float>(values, values + 4));
    }

    void add1i(const std::string& name, int x) { addVector(name, std::vector<int>{x}); }
    void add2i(const std::string& name, int x, int y) { addVector(name, std::vector<int>{x, y}); }
    void add3i(const std::string& name, int x, int y, int z) { addVector(name, std::vector<int>{x, y, z}); }
    void add4i(const std::string& name, int x, int y, int z, int w) { addVector(name, std::vector<int>{x, y, z, w}); }
    void add2i(const std::string& name, const int* values) { addVector(name, std::vector<int>(values, values + 2)); }
    void add3i(const std::string& name, const int* values) { addVector(name, std::vector<int>(values, values + 3)); }
    void add4i(const std::string& name, const int* values) { addVector(name, std::vector<int>(values, values + 4)); }

    /// Column by column, or row by row with transpose.
    void addMatrix3f(const std::string& name, const float* values, bool transpose);
    void addMatrix4f(const std::string& name, const float* values, bool transpose);

    void addSampler2D(const std::string& name, GLuint texture);
    void addSampler3D(const std::string& name, GLuint texture);

    int elementCount() const { return nonSamplerCount() + samplerCount(); }
    int samplerCount() const { return int(_samplers.size()); }
    int nonSamplerCount() const { return int(_nonSamplers.size()); }
    /// The samplers come after all others.
    bxUniformShaderParameter* getElement(int index) const;
    bxShaderSampler* getSampler(int index) const { return _samplers[index].get(); }
    bxUniformShaderParameter* getNonSampler(int index) const { return _nonSamplers[index].get(); }

    void clear();

private:
    void addVector(const std::string& name, std::vector<float> values);
    void addVector(const std::string& name, std::vector<int> values);

    std::vector<std::unique_ptr<bxShaderSampler>> _samplers;
    std::vector<std::unique_ptr<bxUniformShaderParameter>> _nonSamplers;
};
