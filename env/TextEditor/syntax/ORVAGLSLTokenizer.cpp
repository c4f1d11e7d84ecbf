#include "ORVAGLSLTokenizer.h"

ORVAGLSLTokenizer::ORVAGLSLTokenizer(ORVAODLInputStream* stream) : ORVAQSATokenizer(stream)
{
    _isJavaScript = false;
}

const ORVAScriptLanguageTokenizer::Words& ORVAGLSLTokenizer::keywords()
{
    static const Words words(
        "asm attribute bool break bvec2 bvec3 bvec4 cast class continue default discard do double dvec2 dvec3 dvec4 "
        "else enum extern external false fixed float for fvec2 fvec3 fvec4 goto half hvec2 hvec3 hvec4 if in inline "
        "inout input int interface ivec2 ivec3 ivec4 long mat2 mat3 mat4 namespace noinline out output packed public "
        "return sampler1D sampler1DShadow sampler2D sampler2DRect sampler2DRectShadow sampler2DShadow sampler3D "
        "sampler3DRect samplerCube short sizeof static struct switch template this true typedef uniform union "
        "unsigned using varying vec2 vec3 vec4 void volatile while");
    return words;
}
