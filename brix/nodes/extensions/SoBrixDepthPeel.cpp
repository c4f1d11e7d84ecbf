/*
 * Offers a node's peeled layers to the volume renderer. The node keeps an adapter, which answers
 * the renderer by reading the node at the time of the call, so changed fields need no copying.
 * During rendering the node puts itself into SoBrixDepthPeelElement, from where a volume can take
 * the node and its adapter.
 */
#include "SoBrixDepthPeel.h"

#include "brixEnums.h"
#include "brixSharedSettings.h"
#include "SoBrixDepthPeelElement.h"
#include "SoGlobalTraceBuffer.h"

#include <Inventor/actions/SoGLRenderAction.h>

/// The node's layers as the renderer reads them.
class brixDepthPeel : public bxDepthPeelInterface
{
public:
    explicit brixDepthPeel(const SoBrixDepthPeel& node) : _node(node) {}

    void bindDepthLayer(int layer) override
    {
        bind(_node.getDepthTexture(layer), GL_NEAREST);
        // Turns a lookup into a comparison: 1 where the reference depth is greater than the stored
        // one, else 0. With 0.4 stored, 0.6 gives 1 and 0.4 gives 0. Nearest filtering keeps
        // neighbouring results from being mixed.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_R_TO_TEXTURE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC, GL_GREATER);
    }

    void bindColorLayer(int layer) override { bind(_node.getColorTexture(layer), GL_LINEAR); }
    int getNumLayers() override { return _node.getNumLayers(); }

    void getLayerSize(int& width, int& height, bool& flag) override
    {
        width = _node.getLayerSize()[0];
        height = _node.getLayerSize()[1];
        flag = false;
    }

    void getProperties(bxDepthPeelProperties& properties) override
    {
        brixCopySides(_node, properties);
        properties.enabled = true;
        properties.drawLayers = _node.drawLayers.getValue();
        properties.debugLayers = _node.debugLayers.getValue();
    }

private:
    static void bind(GLuint texture, GLint filter)
    {
        // Has to come first, as glTexParameteri changes the texture that is bound to the active
        // unit.
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    }

    const SoBrixDepthPeel& _node;
};

SO_NODE_SOURCE(SoBrixDepthPeel)

void SoBrixDepthPeel::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixDepthPeel, SoDepthPeelBase, "SoDepthPeelBase");
    SO_ENABLE(SoGLRenderAction, SoBrixDepthPeelElement);
}

// The adapter's constructor only stores the reference, so it may be made before the fields are set
// up.
SoBrixDepthPeel::SoBrixDepthPeel() : _adapter(std::make_unique<brixDepthPeel>(*this))
{
    SO_NODE_CONSTRUCTOR(SoBrixDepthPeel);
    SO_NODE_ADD_FIELD(modifyRGBA, (TRUE));
    SO_NODE_ADD_FIELD(drawLayers, (TRUE));
    SO_NODE_ADD_FIELD(insideAlpha, (1));
    SO_NODE_ADD_FIELD(outsideAlpha, (0));
    SO_NODE_ADD_FIELD(insideColor, (1, 1, 1));
    SO_NODE_ADD_FIELD(outsideColor, (1, 1, 1));
    SO_NODE_ADD_FIELD(insideTagValue, (1));
    SO_NODE_ADD_FIELD(outsideTagValue, (0));
    SO_NODE_ADD_FIELD(debugLayers, (0));
    SO_NODE_ADD_FIELD(tagMode, (bxInsideOutsideProperties::Off));
    brixDefineEnum(*fieldData, tagMode, brixEnums::peelTagMode);

    _isOffscreenOnly = true;
}

SoBrixDepthPeel::~SoBrixDepthPeel() = default;

void SoBrixDepthPeel::GLRenderBelowPath(SoGLRenderAction* action)
{
    SO_TRACE("SoBrixDepthPeel.cpp:SoBrixDepthPeel::GLRenderBelowPath");
    // The base class goes first, so what it traverses does not yet find this node in the element;
    // the volumes that follow do.
    inherited::GLRenderBelowPath(action);
    SoBrixDepthPeelElement::set(action->getState(), this, this);
}
