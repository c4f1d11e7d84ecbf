/*
 * After a frame, asks the renderer for its shader sources and logs and shows them in the node's
 * string fields. The fields are outputs: what is written into them is replaced by the next enabled
 * call.
 */
#include "SoBrixShaderDiagnosis.h"

#include "brixQuiet.h"

SO_NODE_SOURCE(SoBrixShaderDiagnosis)

void SoBrixShaderDiagnosis::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixShaderDiagnosis, SoBrixExtension, "SoBrixExtension");
}

SoBrixShaderDiagnosis::SoBrixShaderDiagnosis()
{
    SO_NODE_CONSTRUCTOR(SoBrixShaderDiagnosis);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(fragmentShader, (""));
    SO_NODE_ADD_FIELD(vertexShader, (""));
    SO_NODE_ADD_FIELD(fragmentShaderLog, (""));
    SO_NODE_ADD_FIELD(vertexShaderLog, (""));
    SO_NODE_ADD_FIELD(programLinkLog, (""));
}

SoBrixShaderDiagnosis::~SoBrixShaderDiagnosis() = default;

void SoBrixShaderDiagnosis::postRendering(bxVolumeRenderer& renderer)
{
    if (!enabled.getValue()) {
        return;
    }
    bxShaderDiagnosis texts;
    renderer.getShaderDiagnosis(texts);
    // Stays alive until the function returns and so covers all five writes; it must be declared
    // before them.
    const brixQuiet quiet(*this);
    // Unchanged texts are not set again.
    brixSetIfOther(fragmentShader, texts.fragmentShader.c_str());
    brixSetIfOther(vertexShader, texts.vertexShader.c_str());
    brixSetIfOther(fragmentShaderLog, texts.fragmentShaderLog.c_str());
    brixSetIfOther(vertexShaderLog, texts.vertexShaderLog.c_str());
    brixSetIfOther(programLinkLog, texts.programLinkLog.c_str());
}
