/*
 * Holds named values and textures for a custom shader, and turns each into a GLSL declaration and
 * the GL call that sends it. Plain values are copied when added, whereas a sampler keeps only the
 * GL name of its texture. The two kinds lie in separate lists, which getElement joins under one
 * index. A sampler needs a unit from setTextureUnit before bindTexture and setUniform have an
 * effect.
 */
#include "bxShaderInputList.h"

#include <array>
#include <type_traits>

namespace {

/// One to four floats or ints.
template <class Component> class bxShaderVectorParameter : public bxUniformShaderParameter
{
public:
    bxShaderVectorParameter(const std::string& name, std::vector<Component> values)
        : bxUniformShaderParameter(name), _values(std::move(values))
    {
    }

    std::string getUniformDeclaration() const override
    {
        // The row is the component type, the column the number of values less one: three floats
        // give types[1][2], "vec3". The vector must therefore hold one to four values.
        static const char* const types[2][4] = {{"int", "ivec2", "ivec3", "ivec4"}, {"float", "vec2", "vec3", "vec4"}};
        return std::string("uniform ") + types[_isFloat][_values.size() - 1] + " " + getName() + ";";
    }

    void setUniform(GLint location) const override
    {
        // The branch is chosen at compile time, because the iv functions do not accept a pointer
        // to floats, nor the fv functions one to ints.
        if constexpr (_isFloat) {
            const std::array setters = {glUniform1fv, glUniform2fv, glUniform3fv, glUniform4fv};
            // The 1 counts vectors, not components. The components are fixed by the function
            // picked.
            setters[_values.size() - 1](location, 1, _values.data());
        } else {
            const std::array setters = {glUniform1iv, glUniform2iv, glUniform3iv, glUniform4iv};
            setters[_values.size() - 1](location, 1, _values.data());
        }
    }

private:
    static constexpr bool _isFloat = std::is_same_v<Component, float>;
    std::vector<Component> _values;
};

class bxShaderMatrixParameter : public bxUniformShaderParameter
{
public:
    // Copies order * order floats, 9 or 16, so the caller's array need only last for this call.
    bxShaderMatrixParameter(const std::string& name, int order, const float* values, bool transpose)
        : bxUniformShaderParameter(name), _order(order), _values(values, values + order * order), _transpose(transpose)
    {
    }

    std::string getUniformDeclaration() const override
    {
        return "uniform mat" + std::to_string(_order) + " " + getName() + ";";
    }

    void setUniform(GLint location) const override
    {
        (_order == 3 ? glUniformMatrix3fv : glUniformMatrix4fv)(location, 1, _transpose, _values.data());
    }

private:
    int _order;
    std::vector<float> _values;
    bool _transpose;
};

} // namespace

bxShaderSampler::bxShaderSampler(std::string name, GLenum target, GLuint texture)
    : bxUniformShaderParameter(std::move(name)), _target(target), _texture(texture)
{
}

std::string bxShaderSampler::getUniformDeclaration() const
{
    // The prefix is not GLSL, so source with this line does not compile until the sampler has a
    // unit. getSamplerDeclaration gives the line without this condition.
    return (_unit < 0 ? "TEXTURE NOT ACTIVATED! " : "") + getSamplerDeclaration();
}

std::string bxShaderSampler::getSamplerDeclaration() const
{
    return (_target == GL_TEXTURE_2D ? "uniform sampler2D " : "uniform sampler3D ") + getName() + ";";
}

void bxShaderSampler::setUniform(GLint location) const
{
    // GLSL samplers take the number of the unit, not the name of the texture. Without a unit the
    // uniform keeps its old value.
    if (_unit >= 0) {
        glUniform1i(location, _unit);
    }
}

bool bxShaderSampler::bindTexture() const
{
    if (_unit < 0) {
        return false;
    }
    // The unit must be selected first, since glBindTexture acts on whichever is active.
    glActiveTexture(GL_TEXTURE0 + _unit);
    glBindTexture(_target, _texture);
    return true;
}

void bxShaderInputList::addVector(const std::string& name, std::vector<float> values)
{
    _nonSamplers.push_back(std::make_unique<bxShaderVectorParameter<float>>(name, std::move(values)));
}

void bxShaderInputList::addVector(const std::string& name, std::vector<int> values)
{
    _nonSamplers.push_back(std::make_unique<bxShaderVectorParameter<int>>(name, std::move(values)));
}

void bxShaderInputList::addMatrix3f(const std::string& name, const float* values, bool transpose)
{
    _nonSamplers.push_back(std::make_unique<bxShaderMatrixParameter>(name, 3, values, transpose));
}

void bxShaderInputList::addMatrix4f(const std::string& name, const float* values, bool transpose)
{
    _nonSamplers.push_back(std::make_unique<bxShaderMatrixParameter>(name, 4, values, transpose));
}

void bxShaderInputList::addSampler2D(const std::string& name, GLuint texture)
{
    _samplers.push_back(std::make_unique<bxShaderSampler>(name, GL_TEXTURE_2D, texture));
}

void bxShaderInputList::addSampler3D(const std::string& name, GLuint texture)
{
    _samplers.push_back(std::make_unique<bxShaderSampler>(name, GL_TEXTURE_3D, texture));
}

bxUniformShaderParameter* bxShaderInputList::getElement(int index) const
{
    // With two values and three samplers, index 3 is sampler 1. Adding another value later moves
    // the samplers up by one.
    return index < nonSamplerCount() ? getNonSampler(index) : getSampler(index - nonSamplerCount());
}

void bxShaderInputList::clear()
{
    // Pointers handed out by getElement and its like end here. The GL textures themselves are not
    // deleted.
    _samplers.clear();
    _nonSamplers.clear();
}
