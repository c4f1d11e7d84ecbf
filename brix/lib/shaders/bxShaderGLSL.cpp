#include "bxShaderGLSL.h"

#include <algorithm>
#include <iostream>

namespace {

constexpr size_t numCachedPrograms = 10;

std::string readInfoLog(GLuint object, PFNGLGETSHADERIVPROC getInteger, PFNGLGETSHADERINFOLOGPROC getLog)
{
    GLint length = 0;
    getInteger(object, GL_INFO_LOG_LENGTH, &length);
    std::string log(length + 1, '\0');
    getLog(object, length + 1, &length, log.data());
    log.resize(length);
    return log;
}

bool compileShader(kx::GLSLShader& shader, const std::string& text, std::string& log)
{
    shader.create();
    const char* source = text.c_str();
    glShaderSource(shader.getHandle(), 1, &source, nullptr);
    glCompileShader(shader.getHandle());
    log = readInfoLog(shader.getHandle(), glGetShaderiv, glGetShaderInfoLog);
    GLint isCompiled = GL_FALSE;
    glGetShaderiv(shader.getHandle(), GL_COMPILE_STATUS, &isCompiled);
    return isCompiled;
}

} // namespace

void bxShaderGLSL::Program::build()
{
    const auto fail = [this](const char* message, const std::string& log) {
        std::cerr << message << '\n' << log << std::endl;
        hasFailed = true;
    };
    // These two live on as long as the program has them attached.
    kx::GLSLFragmentShader fragmentShader;
    kx::GLSLVertexShader vertexShader;
    if (!compileShader(fragmentShader, texts.fragmentShader, texts.fragmentShaderLog)) {
        fail("GLSL fragment shader compile error: ", texts.fragmentShaderLog);
    }
    if (!compileShader(vertexShader, texts.vertexShader, texts.vertexShaderLog)) {
        fail("GLSL vertex shader compile error: ", texts.vertexShaderLog);
    }
    if (hasFailed) {
        return;
    }
    object.create();
    glAttachShader(object.getHandle(), fragmentShader.getHandle());
    glAttachShader(object.getHandle(), vertexShader.getHandle());
    glLinkProgram(object.getHandle());
    texts.programLinkLog = readInfoLog(object.getHandle(), glGetProgramiv, glGetProgramInfoLog);
    GLint isLinked = GL_FALSE;
    glGetProgramiv(object.getHandle(), GL_LINK_STATUS, &isLinked);
    if (!isLinked) {
        fail("GLSL program link error: ", texts.programLinkLog);
    }
}

void bxShaderGLSL::rebuild(const std::string& vertexText, const std::string& fragmentText)
{
    const auto known = std::find_if(_programs.begin(), _programs.end(), [&](const Program& program) {
        return program.texts.vertexShader == vertexText && program.texts.fragmentShader == fragmentText;
    });
    if (known != _programs.end()) {
        _programs.splice(_programs.begin(), _programs, known);
        return;
    }
    if (_programs.size() == numCachedPrograms) {
        _programs.pop_back();
    }
    bxShaderDiagnosis& texts = _programs.emplace_front().texts;
    texts.vertexShader = vertexText;
    texts.fragmentShader = fragmentText;
}

bool bxShaderGLSL::bind()
{
    Program& program = _programs.front();
    if (!program.hasFailed && !program.object.getHandle()) {
        program.build();
    }
    if (program.hasFailed) {
        return false;
    }
    glUseProgram(program.object.getHandle());
    setUniforms();
    return true;
}

void bxShaderGLSL::unbind()
{
    glUseProgram(0);
}

void bxShaderGLSL::contextChanged()
{
    for (Program& program : _programs) {
        program.object.destroy();
    }
}

GLint bxShaderGLSL::getUniform(const std::string& name) const
{
    return glGetUniformLocation(_programs.front().object.getHandle(), name.c_str());
}

bxShaderDiagnosis bxShaderGLSL::getShaderDiagnosis() const
{
    return _programs.empty() ? bxShaderDiagnosis() : _programs.front().texts;
}

std::string bxShaderGLSL::getDiagnosisText() const
{
    static const std::pair<const char*, std::string bxShaderDiagnosis::*> sections[] = {
        {"----- Vertex Shader -----", &bxShaderDiagnosis::vertexShader},
        {"----- Fragment Shader -----", &bxShaderDiagnosis::fragmentShader},
        {"----- Fragment Shader Compile Status Info Log -----", &bxShaderDiagnosis::fragmentShaderLog},
        {"----- Vertex Shader Compile Status Info Log -----", &bxShaderDiagnosis::vertexShaderLog},
        {"----- Link Status Info Log -----", &bxShaderDiagnosis::programLinkLog}};
    const bxShaderDiagnosis diagnosis = getShaderDiagnosis();
    std::string text;
    for (const auto& [heading, member] : sections) {
        if (!(diagnosis.*member).empty()) {
            text += heading + ("\n" + diagnosis.*member) + "\n";
        }
    }
    return text;
}
