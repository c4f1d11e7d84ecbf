#pragma once

#include <Inventor/nodes/SoTransformation.h>
#include <Inventor/SbMatrix.h>

class SoBrixVolRenBase;

/// The first hidden child of a volume node: from there on, places are voxels. Without a volume node it does nothing.
class SoBrixTransform : public SoTransformation
{
    using inherited = SoTransformation;
    SO_NODE_HEADER(SoBrixTransform);

public:
    static void initClass();
    SoBrixTransform();

    explicit SoBrixTransform(SoBrixVolRenBase* volume) : SoBrixTransform() { _volume = volume; }

    void doAction(SoAction* action) override;
    void GLRender(SoGLRenderAction* action) override;
    void callback(SoCallbackAction* action) override;
    void getBoundingBox(SoGetBoundingBoxAction* action) override;
    void pick(SoPickAction* action) override;
    void getMatrix(SoGetMatrixAction* action) override;

protected:
    ~SoBrixTransform() override;

private:
    SbMatrix getPlacement() const;

    SoBrixVolRenBase* _volume = nullptr;
};
