/*
 * Registers the kit's types, bases before the classes derived from them, such as
 * SoUniformParameter before SoUniformFloat.
 */
#include "SoRenderKit.h"

#include "sceneBridge.h"
#include "SoDepthPeelBase.h"
#include "SoRenderCountElement.h"
#include "SoUniformFloat.h"
#include "SoUniformImage.h"
#include "SoUniformInt.h"
#include "SoUniformMatrix.h"
#include "SoUniformShaderParameterElement.h"

void SoRenderKit::init()
{
    // SoDepthPeelBase is registered last, so its type shows that all the others are there too.
    // Keep it last.
    if (SoDepthPeelBase::getClassTypeId() != SoType::badType()) {
        return;
    }
    InvInitInventor();
    SoNodeListElement::initClass();
    SoRenderCountElement::initClass();
    SoUniformShaderParameterElement::initClass();
    SoUniformParameter::initClass();
    SoUniformFloat::initClass();
    SoUniformInt::initClass();
    SoUniformMatrix::initClass();
    SoUniformImage::initClass();
    SoDepthPeelBase::initClass();
}
