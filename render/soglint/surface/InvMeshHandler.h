#pragma once

#include "SoGlintComplexitySwitch.h"

class gnContour;
class gnTMesh;
class SoMatrixTransform;

/// Shows a coarse and a fine mesh or contour as ordinary shapes, under a root that its user adds to a scene.
/// The shapes are copies; null empties a tree.
class SOGLINT_EXPORT InvMeshHandler
{
public:
    InvMeshHandler();
    virtual ~InvMeshHandler();
    InvMeshHandler(const InvMeshHandler&) = delete;
    InvMeshHandler& operator=(const InvMeshHandler&) = delete;

    /// Row after row.
    virtual void setMatrix(const float values[16]);
    virtual SoSwitch* getRoot() const { return _root; }
    virtual SoGlintComplexitySwitch* getComplexitySwitch() const { return _complexitySwitch; }
    virtual void setLowResMesh(const gnTMesh* mesh) { addTMeshTree(tree(0), mesh); }
    virtual void setHighResMesh(const gnTMesh* mesh) { addTMeshTree(tree(1), mesh); }
    /// What is added to the points of the meshes that are set from now on.
    void setMeshOrigin(const SbVec3f& origin) { _meshOrigin = origin; }
    /// Whether the meshes that are set from now on bring their vertices' colours along.
    virtual void setUseColors(short on) { _useColors = on; }
    virtual short getUseColors() const { return _useColors; }
    /// Notifies nobody: caches above the root are the user's concern.
    virtual void setVisible(bool isVisible);
    /// x, y and z choose among the contour's three families of lines.
    virtual void setLowResContour(gnContour* contour, short x, short y, short z);
    virtual void setHighResContour(gnContour* contour, short x, short y, short z);

    /// These replace the group's children.
    virtual void addTMeshTree(SoGroup* group, const gnTMesh* mesh);
    virtual void addContourTree(SoGroup* group, gnContour* contour, short x, short y, short z);

private:
    SoGroup* tree(int index) const { return static_cast<SoGroup*>(_complexitySwitch->getChild(index)); }

    SoSwitch* _root;
    SoMatrixTransform* _transform;
    SoGlintComplexitySwitch* _complexitySwitch;
    SbVec3f _meshOrigin{0, 0, 0};
    short _useColors = 1;
};
