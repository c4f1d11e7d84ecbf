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
#include <Inventor/lists/SoFieldList.h>
#include <Inventor/lists/SoNodeList.h>
#include <Inventor/nodekits/SoAppearanceKit.h>
#include <Inventor/nodekits/SoCameraKit.h>
#include <Inventor/nodekits/SoLightKit.h>
#include <Inventor/nodekits/SoNodeKitListPart.h>
#include <Inventor/nodekits/SoSceneKit.h>
#include <Inventor/nodekits/SoSeparatorKit.h>
#include <Inventor/nodekits/SoShapeKit.h>
#include <Inventor/nodekits/SoWrapperKit.h>

#include <type_traits>

namespace {

/// A file may hold any node in the place of a kit's part. The scene graph would use it as what it should be.
template <class Kit> class GuardedKit : public Kit
{
protected:
    SbBool readInstance(SoInput* input, unsigned short flags) override
    {
        // First like any other node, so that no part is used before it was looked at.
        if constexpr (std::is_base_of_v<SoBaseKit, Kit>) {
            this->setUpConnections(FALSE);
        }
        SoFieldList fields;
        this->getFields(fields);
        SoNodeList formerParts;
        for (int i = 0; i < fields.getLength(); ++i) {
            const auto* field = dynamic_cast<SoSFNode*>(fields[i]);
            formerParts.append(field ? field->getValue() : nullptr);
        }
        const SbBool isRead = this->SoNode::readInstance(input, flags);
        for (int i = 0; i < fields.getLength(); ++i) {
            auto* field = dynamic_cast<SoSFNode*>(fields[i]);
            SbName name;
            if (field && this->getFieldName(field, name) && field->getValue() != formerParts[i] &&
                (!field->getValue() || !isPossible(this, name, field))) {
                SoReadError::post(
                    input, "%s has an unsuitable node as its %s, which is left out.",
                    this->getTypeId().getName().getString(), name.getString());
                field->setValue(formerParts[i]);
            }
        }
        if constexpr (std::is_base_of_v<SoDragger, Kit>) {
            // Perhaps it was written while somebody dragged it.
            this->isActive.disconnect();
            this->isActive = FALSE;
        }
        SoInput nothingMore;
        const char end[] = "#Inventor V2.1 ascii\n}";
        nothingMore.setBuffer(end, sizeof end - 1);
        const SbBool isKit = isRead && Kit::readInstance(&nothingMore, flags);
        if constexpr (std::is_base_of_v<SoBaseKit, Kit>) {
            this->setUpConnections(TRUE);
        }
        if constexpr (std::is_base_of_v<SoDragger, Kit>) {
            // Not every dragger goes by itself to the place that its fields tell.
            SbMatrix place = this->getMotionMatrix();
            this->workFieldsIntoTransform(place);
            this->setMotionMatrix(place);
        }
        return isKit;
    }
};

} // namespace

void guardKits()
{
    replaceTypes<
        GuardedKit, SoNodeKitListPart, SoAppearanceKit, SoBaseKit, SoCameraKit, SoInteractionKit, SoLightKit,
        SoSceneKit, SoSeparatorKit, SoShapeKit, SoSTLFileKit, SoWrapperKit, SoCenterballDragger,
        SoDirectionalLightDragger, SoDragger, SoDragPointDragger, SoHandleBoxDragger, SoJackDragger,
        SoPointLightDragger, SoRotateCylindricalDragger, SoRotateDiscDragger, SoRotateSphericalDragger, SoScale1Dragger,
        SoScale2Dragger, SoScale2UniformDragger, SoScaleUniformDragger, SoSpotLightDragger, SoTabBoxDragger,
        SoTabPlaneDragger, SoTrackballDragger, SoTransformBoxDragger, SoTransformerDragger, SoTranslate1Dragger,
        SoTranslate2Dragger>();
}
