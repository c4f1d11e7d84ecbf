#pragma once

#include "kxBaseOp.h"
#include "kxTools.h"

namespace kx {

/// The voxel type in which the classifier works.
constexpr int ctValueType = 2;

/// A module of the classifier's network, which sets and expects many more fields than the module reads.
///
/// A constructor ends with handleNotificationOn.
class ClassifierModule : public BaseOp
{
protected:
    ClassifierModule(int numInputs, int numOutputs) : BaseOp(numInputs, numOutputs) { handleNotificationOff(); }

    /// The names are separated by blanks.
    template <class F> void addFields(const std::string& names)
    {
        for (const std::string& name : Tools::separate(names, " ")) {
            getFieldContainer().addField(new F(name), true);
        }
    }

    template <class F> F& field(const std::string& name) const
    {
        return *static_cast<F*>(getFieldContainer().getField(name));
    }
    double number(const std::string& name) const { return field<FloatField>(name).getDoubleValue(); }
    /// A field that counts something, between `least` and `most`.
    int count(const std::string& name, int least, int most = 1 << 30) const
    {
        return int(std::fmin(std::fmax(number(name), least), most));
    }
    /// Null when the field holds nothing, or something else.
    template <class Object> Object* objectAt(const std::string& name) const
    {
        return dynamic_cast<Object*>(field<BaseField>(name).getBaseValue());
    }

    /// For a page that is its input's part as it stands.
    static void copyPage(SubImg& out, const SubImg& in)
    {
        std::memcpy(out.getData(), in.getData(), size_t(out.getNumVoxels()) * size_t(out.getVoxelByteSize()));
    }
};

/// A list that a module owns and hands out through a field, which is null while the list is empty.
template <class List> class ListOutput
{
public:
    using Items = decltype(List::items);

    ListOutput(BaseOp& module, const char* name) : _field(module.getFieldContainer().addBase(name)) {}
    /// Followers let go of the list while it is still there.
    ~ListOutput() { _field->setBaseValue(nullptr); }
    ListOutput(const ListOutput&) = delete;
    ListOutput& operator=(const ListOutput&) = delete;

    /// Followers are told although the list stays the same object.
    void set(Items items)
    {
        _list.items = std::move(items);
        _field->setBaseValue(_list.items.empty() ? nullptr : &_list);
    }
    bool isField(const Field* field) const { return field == _field; }

private:
    List _list;
    BaseField* _field;
};

} // namespace kx
