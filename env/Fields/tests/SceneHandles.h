#pragma once

#include "ORVAEnumField.h"
#include "ORVAFieldFactory.h"

#include "sceneBridge.h"

#include <memory>

/// A node that lives as long as the test needs its fields.
class SceneNode
{
public:
    explicit SceneNode(const char* type) : _node(InvCreateNodeFromName(type)) { InvNodeRef(_node); }
    ~SceneNode() { InvNodeUnref(_node); }
    SceneNode(const SceneNode&) = delete;
    SceneNode& operator=(const SceneNode&) = delete;

    SoField* field(const char* name) const { return static_cast<SoField*>(InvNodeGetField(_node, name)); }
    void set(const char* name, const char* text) const { InvNodeSetFieldValue(_node, name, text); }
    void* handle() const { return _node; }

private:
    void* _node;
};

/// A field like the module network makes it for a scene-graph field.
inline std::unique_ptr<ORVAField> wrap(SoField* sceneField)
{
    ORVAFieldCreatorBase* creator = ORVAFieldFactory::getCreator(InvFieldGetType(sceneField));
    if (!creator) {
        creator = ORVAFieldFactory::getCreator("string");
    }
    std::unique_ptr<ORVAField> field(creator->newField(nullptr));
    field->setInventorField(sceneField);
    if (auto* const choice = qobject_cast<ORVAEnumField*>(field.get())) {
        for (int i = 0; i < InvFieldGetNumEnums(sceneField); ++i) {
            int value = 0;
            const char* const name = InvFieldGetEnumName(sceneField, i, &value);
            choice->addEnumItem(name, QString(), value);
        }
    }
    return field;
}

/// Lets all late sensors fire; false when there is no end to them.
inline bool settleScene()
{
    for (int round = 0; round < 20; ++round) {
        if (!InvSensorManagerIsDelaySensorPending()) {
            return true;
        }
        InvSensorManagerProcessDelayQueue(0);
    }
    return false;
}
