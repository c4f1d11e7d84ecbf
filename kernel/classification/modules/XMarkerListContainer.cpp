/*
 * Shows one marker of a list in plain fields whenever the list or the index changes. The list
 * stays with its owner: the output field gets the same pointer as the input, not a copy.
 */
#include "XMarkerListContainer.h"

#include "kxLists.h"

namespace kx {

KX_CLASS_SOURCE(XMarkerListContainer)

XMarkerListContainer::XMarkerListContainer() : ClassifierModule(0, 0)
{
    addFields<BaseField>("inXMarkerList outXMarkerList");
    addFields<NotifyField>("add delete deleteAll insert update");
    addFields<BoolField>("applySelect listStringEnable ownsList persistent");
    addFields<FloatField>("actionId actionIndex currentIndex id index maxSize numItems posC posT posU type");
    addFields<Vec3fField>("posXYZ vecXYZ");
    addFields<StringField>("actionClass listString name overflowMode");
    handleNotificationOn();
}

void XMarkerListContainer::handleNotification(Field* changed)
{
    // Writing the result fields below ends here, as they are neither of these two.
    if (changed->getName() != "inXMarkerList" && changed->getName() != "index") {
        return;
    }
    XMarkerList* const list = objectAt<XMarkerList>("inXMarkerList");
    const size_t size = list ? list->items.size() : 0;
    // A negative index becomes a huge size_t, so the single comparison with size catches it, as
    // well as an empty or absent list.
    const auto index = size_t(count("index", -1));
    const XMarker marker = index < size ? list->items[index] : XMarker();
    field<BaseField>("outXMarkerList").setBaseValue(list);
    field<FloatField>("numItems").setDoubleValue(double(size));
    field<FloatField>("id").setDoubleValue(marker.id);
    field<FloatField>("type").setDoubleValue(marker.type);
    field<StringField>("name").setStringValue(marker.name);
    field<Vec3fField>("posXYZ").setVectorValue(marker.position);
}

} // namespace kx
