#include "SceneGuards.h"

#include <Inventor/annex/ForeignFiles/SoSTLFileKit.h>
#include <Inventor/draggers/SoCenterballDragger.h>
#include <Inventor/draggers/SoDirectionalLightDragger.h>
#include <Inventor/draggers/SoDragPointDragger.h>
#include <Inventor/draggers/SoHandleBoxDragger.h>
#include <Inventor/draggers/SoJackDragger.h>
#include <Inventor/draggers/SoPointLightDragger.h>
#include <Inventor/draggers/SoRotateCylindricalDragger.h>
#include <Inventor/draggers/SoRotateDiscDragger.h>
#include <Inventor/draggers/SoRotateSphericalDragger.h>
#include <Inventor/draggers/SoScale1Dragger.h>
#include <Inventor/draggers/SoScale2Dragger.h>
#include <Inventor/draggers/SoScale2UniformDragger.h>
#include <Inventor/draggers/SoScaleUniformDragger.h>
#include <Inventor/draggers/SoSpotLightDragger.h>
#include <Inventor/draggers/SoTabBoxDragger.h>
#include <Inventor/draggers/SoTabPlaneDragger.h>
#include <Inventor/draggers/SoTrackballDragger.h>
#include <Inventor/draggers/SoTransformBoxDragger.h>
#include <Inventor/draggers/SoTransformerDragger.h>
#include <Inventor/draggers/SoTranslate1Dragger.h>
#include <Inventor/draggers/SoTranslate2Dragger.h>
#include <Inventor/errors/SoReadError.h>
#include <Inventor/fields/SoSFNode.h>
#include <Inventor/lists/SoNodeList.h>
#include <Inventor/nodekits/SoAppearanceKit.h>
#include <Inventor/nodekits/SoCameraKit.h>
#include <Inventor/nodekits/SoLightKit.h>
#include <Inventor/nodekits/SoNodekitCatalog.h>
#include <Inventor/nodekits/SoSceneKit.h>
#include <Inventor/nodekits/SoSeparatorKit.h>
#include <Inventor/nodekits/SoShapeKit.h>
#include <Inventor/nodekits/SoWrapperKit.h>

namespace {

/// A file may hold any node in the place of a kit's part. The scene graph would use it as what it should be.
template <class Kit> class GuardedKit : public Kit
{
public:
    static void* create() { return new GuardedKit; }

protected:
    SbBool readInstance(SoInput* input, unsigned short flags) override
    {
        // First like any other node, so that no part is used before it was looked at.
        this->setUpConnections(FALSE);
        const SoNodekitCatalog* catalog = this->getNodekitCatalog();
        SoNodeList formerParts;
        for (int i = 1; i < catalog->getNumEntries(); ++i) {
            formerParts.append(partField(i)->getValue());
        }
        const SbBool isRead = this->SoNode::readInstance(input, flags);
        for (int i = 1; i < catalog->getNumEntries(); ++i) {
            const SoNode* part = partField(i)->getValue();
            SoNode* former = formerParts[i - 1];
            if (part != former && (!part || !part->isOfType(catalog->getType(i)))) {
                SoReadError::post(
                    input, "%s has an unsuitable node as its %s, which is left out.",
                    this->getTypeId().getName().getString(), catalog->getName(i).getString());
                partField(i)->setValue(former);
            }
        }
        SoInput nothingMore;
        const char end[] = "#Inventor V2.1 ascii\n}";
        nothingMore.setBuffer(end, sizeof end - 1);
        return isRead && Kit::readInstance(&nothingMore, flags);
    }

private:
    SoSFNode* partField(int part) const
    {
        return static_cast<SoSFNode*>(this->getField(this->getNodekitCatalog()->getName(part)));
    }
};

template <class... Kits> void guard()
{
    (SoType::overrideType(Kits::getClassTypeId(), GuardedKit<Kits>::create), ...);
}

} // namespace

void guardKits()
{
    guard<
        SoAppearanceKit, SoBaseKit, SoCameraKit, SoInteractionKit, SoLightKit, SoSceneKit, SoSeparatorKit, SoShapeKit,
        SoSTLFileKit, SoWrapperKit, SoCenterballDragger, SoDirectionalLightDragger, SoDragger, SoDragPointDragger,
        SoHandleBoxDragger, SoJackDragger, SoPointLightDragger, SoRotateCylindricalDragger, SoRotateDiscDragger,
        SoRotateSphericalDragger, SoScale1Dragger, SoScale2Dragger, SoScale2UniformDragger, SoScaleUniformDragger,
        SoSpotLightDragger, SoTabBoxDragger, SoTabPlaneDragger, SoTrackballDragger, SoTransformBoxDragger,
        SoTransformerDragger, SoTranslate1Dragger, SoTranslate2Dragger>();
}
