/*
 * Declares the peeling node together with the adapter through which the renderer reads its layers
 * and fields.
 */
#pragma once

#include "bxEffectSettings.h"
#include "SoDepthPeelBase.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFColor.h>
#include <Inventor/fields/SoSFEnum.h>
#include <Inventor/fields/SoSFFloat.h>
#include <Inventor/fields/SoSFInt32.h>
#include <memory>

/// Hands its children, peeled into layers, to the volumes after it: to be blended at their depth, or to cut.
class SoBrixDepthPeel : public SoDepthPeelBase
{
    using inherited = SoDepthPeelBase;
    SO_NODE_HEADER(SoBrixDepthPeel);

public:
    static void initClass();
    SoBrixDepthPeel();

    SoSFBool modifyRGBA;
    SoSFBool drawLayers;
    SoSFFloat insideAlpha;
    SoSFFloat outsideAlpha;
    SoSFColor insideColor;
    SoSFColor outsideColor;
    SoSFInt32 insideTagValue;
    SoSFInt32 outsideTagValue;
    SoSFInt32 debugLayers;
    SoSFEnum tagMode;

    void GLRenderBelowPath(SoGLRenderAction* action) override;
    // The pointer stays the node's property and is valid only as long as the node lives.
    bxDepthPeelInterface* getDepthPeelInterface() const { return _adapter.get(); }

protected:
    ~SoBrixDepthPeel() override;

private:
    friend class brixDepthPeel;

    // Refers back to the node, so it is made with it and never exchanged.
    const std::unique_ptr<bxDepthPeelInterface> _adapter;
};
