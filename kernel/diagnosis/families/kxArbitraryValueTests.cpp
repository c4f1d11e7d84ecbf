/*
 * Sets the fields of a fresh module instance to a series of values chosen by field class, and
 * reports the fields where that throws. A table maps a class to texts, which go in through
 * setStringValue; enumerations, data types and object addresses are handled in code.
 * _arbitraryFieldValues walks the fields and passes each one that has a type to giveTo, then
 * deletes the instance while the holder of the values still lives. The loops ask the tester for
 * the time as they go, and those questions are also counted as steps.
 */
#include "kxArbitraryValues.h"
#include "kxFamilyTools.h"
#include "kxGeneralTester.h"
#include "kxLists.h"

namespace kx {

namespace {

/// What the fields of exactly one class are set to.
struct FieldTexts
{
    // Kept as a function and called at each comparison, so the table stores no type pointer of its
    // own.
    const RuntimeType* (*type)();
    // Set even in a restricted run, in this order.
    std::vector<const char*> always;
    std::vector<const char*> unrestricted = {}; ///< after those
};

std::vector<FieldTexts> fieldTexts()
{
    // Whatever the field held before, this order changes it in both directions: to FALSE in the
    // second step and back to TRUE in the third.
    const std::vector<const char*> switches = {"TRUE", "FALSE", "TRUE"};
    const std::vector<const char*> fours = {
        "0 0 0 0", "100.20 10.0000 -10 8", "10e5 2.3 3 2.1", "-1 -2.9 4 9.3", "1 -2 9.0 -7.2"};
    // Twelve numbers fill both corners of a box with six dimensions; the multi fields take the
    // same text as a list.
    const char* const zeros = "0 0 0 0 0 0 0 0 0 0 0 0";
    return {
        {BoolField::getClassTypeId, switches},
        {IntField::getClassTypeId, {}, {"1", "0", "10", "-37"}},
        {ToggleField::getClassTypeId, switches},
        {FloatField::getClassTypeId, {}, {"0.2", "1.3", "-37.3", "17.4"}},
        {DoubleField::getClassTypeId, {}, {"3.2", "6.3", "-17.3", "19.2"}},
        {LongDoubleField::getClassTypeId, {}, {"23.2", "0.63", "-15.3", "22.2"}},
        {StringField::getClassTypeId,
         {},
         {"", "\n", "BlahBlubledidub",
          "ekjghdghhjFKGFKHG\344\366\366\344 \366\344\366\366^^^ ! *\326\304'_:;M \247$%&/()= "
          "\337\2640\264\337\2640\337\264 ###"}},
        {NotifyField::getClassTypeId, {"Outch!"}},
        {Vec2fField::getClassTypeId, {"0 0", "100000 100000", "1 2", "-1 -2", "1 -2"}},
        {Vec3fField::getClassTypeId, {"0 0 0", "100.20 10.0000 -10", "10e5 2.3 3", "-1 -2.9 4", "1 -2 9.0"}},
        {Vec4fField::getClassTypeId, fours},
        {Vec6fField::getClassTypeId,
         {"0 0 0 0 0 0", "100.20 10.0000 -10 8 -3.3 2", "10e5 2.3 3 2.1 3.1 -0.2", "-1 -2.9 4 9.3 2 -1",
          "1 -2 9.0 -7.2 1000.0"}},
        {VectorField::getClassTypeId, {"0 0 0 0 0 0", "1 1 1 1 1 1", "1 2 3 4 5 6", "-1 -2 -1 -3 -5000"}},
        {SubImgBoxField::getClassTypeId,
         {zeros, "1 1 1 1 1 1 1 2 3 4 5 6", "1 2 3 4 5 6 -1 -2 -1 -3 -5000", "1 2 1 3 5 0 7 90 103 20 10 5"}},
        {SubImgBoxfField::getClassTypeId,
         {zeros, "1.1 1.1 1.1 1.1 1.1 1.1 1.1 2.2 3.3 4.4 5.5 6.6", "1.7 2.3 3.1 4.25 5.2 6.0 -1.1 -2 -1 -3.17 -500.0",
          "1 2 10.123e1 3 5.11 0 7 90 103.6 20 10 5.6"}},
        {PlaneField::getClassTypeId, fours},
        {ColorField::getClassTypeId,
         {"0 0 0", "1 0 0", "0 1 0", "0 0 1", "0.3 0.2 0.4", "0.5 1 0.3", "1 1 1"},
         {"100.20 10.0000 -10", "10e5 2.3 3", "-1 -2.9 4", "1 -2 9.0"}},
        {MatrixField::getClassTypeId,
         {"1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1", "0 0 0 1 0 0 1 0 0 1 0 0 1 0 0 0",
          "0.5 0 0 0 0 1 0 0.75 0 0 0 0.3 0 0 0.3 0"},
         {"0 0 0 0 1 1 1 1 2 2 2 2 3 3 3 3", "0.1 0.2 0.3 0.4 1.5 1.6 1.7 1.8 2.90 2.91 2.92 2.93 3.94 3.95 3.96 3.97",
          "-1.1 0.2 0.3 0.4 1.5 -1.6 1.7 1.8 -2.90 2.91 -2.92 2.93 3.94 3.95 -3.96 3.97"}},
        {ProgressField::getClassTypeId, {"0", "-3", "0.5", "2.5"}},
        {RotationField::getClassTypeId, {"0 0 0 0", "100.20 10.0000 -10 8", "10e5 2.3 3 2.1", "-1 -2.9 4 9.3"}},
        {DoubleMultiField::getClassTypeId, {zeros, "-1 -1 -1", "", "2.5 3.4 4.3 5.2 6.1 -1 -1 -1"}},
        {FloatMultiField::getClassTypeId, {zeros, "-1.1 -1.2 -17.55", "", "2.5 3.4 4.3 5.2 6.1 -1 -1 -1"}},
        {IntMultiField::getClassTypeId, {zeros, "-1 -1 -17", "", "2 3 4 5 6 -1 -1 -1"}}};
}

/// Null for fields of other classes, derived ones too.
template <class Class> Class* ofClass(Field& field)
{
    // The comparison is for the exact class, which is what makes the cast valid.
    return field.getTypeId() == Class::getClassTypeId() ? static_cast<Class*>(&field) : nullptr;
}

/// Gives a field the values for its class. Base fields keep one of its objects, so it outlives their module.
class ArbitraryValues
{
public:
    // Keeps a reference to the timer, so the tester has to outlive this object.
    ArbitraryValues(const BaseTester& timer, bool isRestricted) : _timer(timer), _isRestricted(isRestricted) {}

    // A field that counts as an output by its name gets no addresses, but still its texts and
    // choices.
    void giveTo(Field& field)
    {
        giveTexts(field);
        giveChoices(field);
        if (!isOutputFieldName(field.getName())) {
            giveAddresses(field);
        }
    }

private:
    void giveTexts(Field& field) const
    {
        // A class without a row of its own gets no texts, even if it is derived from a listed one.
        const auto row = std::find_if(
            _texts.begin(), _texts.end(), [&](const FieldTexts& texts) { return texts.type() == field.getTypeId(); });
        if (row == _texts.end()) {
            return;
        }
        // The time is not checked here: the texts of one field are set to the end unless one
        // throws.
        for (const char* text : row->always) {
            field.setStringValue(text);
        }
        // A restricted run never enters this loop. For ColorField that leaves out texts such as
        // "-1 -2.9 4", whose numbers lie outside 0 to 1.
        for (size_t i = 0; !_isRestricted && i < row->unrestricted.size(); ++i) {
            field.setStringValue(row->unrestricted[i]);
        }
    }

    void giveChoices(Field& field) const
    {
        // Items are set by index, from 0 to getNumItems() - 1.
        if (auto* const choice = ofClass<EnumField>(field)) {
            forEach(choice->getNumItems(), [&](int item) { choice->setEnumValue(item); });
        } else if (ofClass<KXDataTypeField>(field)) {
            forEach(KXNumDataTypes, [&](int type) { field.setStringValue(KXDataTypeNames[type]); });
        } else if (auto* const universal = ofClass<UniversalTypeField>(field)) {
            // Goes back to -1 after each type. With three types the order would be 0, -1, 1, -1,
            // 2, -1, so no type is entered directly from another one.
            forEach(KXNumDataTypes, [&](int type) {
                giveAsType(*universal, type);
                giveAsType(*universal, -1);
            });
        }
    }

    static void giveAsType(UniversalTypeField& field, int type)
    {
        // The type is set before the texts, so that each text meets the field under that type.
        // They range from a whole number to a sentence that is no number at all.
        field.setDataType(type);
        for (const char* text : {"0", "1.3", "-10 -20 0.1", "Hallo, ob das hier wohl geht?"}) {
            field.setStringValue(text);
        }
    }

    // Not const, because the fields receive pointers to the lists that are members here.
    void giveAddresses(Field& field)
    {
        if (auto* const base = ofClass<BaseField>(field)) {
            // Starts with null and ends with the vector list, which is the last object the field
            // is given.
            Base* const objects[] = {nullptr, field.getBaseOp(), &_markers, &_points, &_spheres, &_vectors};
            for (Base* object : objects) {
                base->setBaseValue(object);
            }
        } else if (auto* const node = ofClass<SoNodeField>(field)) {
            node->setSoNodeValue(nullptr);
        } else if (auto* const pointer = ofClass<PointerField>(field)) {
            pointer->setPointerValue(nullptr);
        }
    }

    // Stops between two items once the time is up. Asking isTimeExceeded also counts a step, so
    // the items add to the count that ends a second round.
    template <class Give> void forEach(int count, Give give) const
    {
        for (int i = 0; i < count && !_timer.isTimeExceeded(); ++i) {
            give(i);
        }
    }

    const BaseTester& _timer;
    const bool _isRestricted;
    const std::vector<FieldTexts> _texts = fieldTexts();
    // One set of lists serves the whole run, so several base fields can refer to the same list.
    XMarkerList _markers;
    PointList _points;
    SphereList _spheres;
    VectorList _vectors;
};

} // namespace

unsigned GeneralTester::_arbitraryFieldValues(bool isRestricted)
{
    _showProgress("Testing arbitrary field values...");
    if (!(_enabledTests & ArbitraryFieldValues)) {
        return 0;
    }

    const auto report = [this](const std::string& fieldName) {
        getInfo().add(TestInfos::FieldValueFailed, "", TestInfos::Fatal, _module->whoAmI(true), fieldName);
    };
    ArbitraryValues values(*this, isRestricted);
    // Without infos a failed creation is not reported here; the count is then 0 and no field is
    // visited.
    BaseOp* const instance = createNewInstance(*_module, nullptr);
    const unsigned count = instance ? instance->getFieldContainer().getSize() : 0;
    for (unsigned i = 0; i < count && !isTimeExceeded(); ++i) {
        Field* const field = instance->getFieldContainer().getField(i);
        bool hasType = false;
        // Asking for the type is guarded separately, because it may already throw. In that case
        // the walk ends and the remaining fields are not tried. A null field or one without a type
        // is skipped without a report.
        if (!family::survives([&] { hasType = field && field->getTypeId(); })) {
            report("The field is unknown.");
            break;
        }
        // A throw skips the remaining values of this field, and the walk goes on with the next
        // one.
        if (hasType && !family::survives([&] { values.giveTo(*field); })) {
            report(field->getName());
        }
    }
    if (!family::survivesDeletion(instance)) {
        family::reportCrash(
            getInfo(), *_module, " Error: Deleting\nan instance after setting arbitrary field values failed.\n");
    }
    // A run that is out of time returns 0, just like a disabled one, but what it has reported so
    // far stays.
    return isTimeExceeded() ? 0u : ArbitraryFieldValues;
}

} // namespace kx
