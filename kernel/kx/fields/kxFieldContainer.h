#pragma once

#include "kxFields.h"

#include <type_traits>

namespace kx {

class InputConnectorField;
class OutputConnectorField;

/// The fields of a module, in the order in which they were added. Any name is accepted, also twice.
class KX_EXPORT FieldContainer
{
    KX_ROOT_CLASS(FieldContainer)
public:
    explicit FieldContainer(BaseOp* module = nullptr) : _module(module) {}
    virtual ~FieldContainer();
    FieldContainer(const FieldContainer&) = delete;
    FieldContainer& operator=(const FieldContainer&) = delete;

    BoolField* addBool(const std::string& name) { return add(new BoolField(name)); }
    ToggleField* addToggle(const std::string& name) { return add(new ToggleField(name)); }
    IntField* addInt(const std::string& name) { return add(new IntField(name)); }
    FloatField* addFloat(const std::string& name) { return add(new FloatField(name)); }
    DoubleField* addDouble(const std::string& name) { return add(new DoubleField(name)); }
    LongDoubleField* addLongDouble(const std::string& name) { return add(new LongDoubleField(name)); }
    StringField* addString(const std::string& name) { return add(new StringField(name)); }
    NotifyField* addNotify(const std::string& name) { return add(new NotifyField(name)); }
    ProgressField* addProgress(const std::string& name) { return add(new ProgressField(name)); }
    BaseField* addBase(const std::string& name) { return add(new BaseField(name)); }
    Vec3fField* addVec3f(const std::string& name) { return add(new Vec3fField(name)); }
    EnumField* addEnum(const std::string& name, const char* const* items, int count)
    {
        return add(new EnumField(name, items, count));
    }
    /// With `own` the field is deleted with the container.
    Field* addField(Field* field, bool own);

    unsigned getSize() const { return unsigned(_entries.size()); }
    /// Null outside the list.
    template <class Index, class = std::enable_if_t<std::is_integral<Index>::value>> Field* getField(Index index) const
    {
        return at(static_cast<KXint64>(index));
    }
    /// The first of that name, or null.
    Field* getField(const std::string& name) const;
    /// The field's place, or -1.
    KXint64 getField(const Field* field) const;
    InputConnectorField* getInputConnectorField(int i) const;
    OutputConnectorField* getOutputConnectorField(int i) const;

    BaseOp* getBaseOp() const { return _module; }

    /// While inactive, fields take values and tell their sensors, but neither the module nor connected fields.
    /// Those are told what they missed when the container becomes active again.
    void activateAttachments();
    void deactivateAttachments() { _isActive = false; }
    bool isActive() const { return _isActive; }

private:
    friend class Field;
    struct Entry
    {
        Field* field;
        bool isOwned;
    };

    template <class F> F* add(F* field)
    {
        addField(field, true);
        return field;
    }
    Field* at(KXint64 index) const;
    void forget(const Field& field);

    BaseOp* _module;
    std::vector<Entry> _entries;
    bool _isActive = true;
};

} // namespace kx
