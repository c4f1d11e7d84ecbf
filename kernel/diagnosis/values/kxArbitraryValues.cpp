#include "kxArbitraryValues.h"

#include "kxDataTypes.h"
#include "kxErrorOutput.h"
#include "kxLists.h"
#include "kxStringConversion.h"

#include <strings.h>

namespace kx {

namespace {

using Texts = std::vector<std::string>;

enum class Use { Always, Valid, Invalid };

struct CaseRow
{
    const RuntimeType* (*fieldType)();
    Use use;
    const char* label;
    Texts texts; ///< by case; the last one stands for all further cases
};

std::string sixteenTimes(const std::string& text)
{
    std::string all;
    for (int i = 0; i < 16; ++i) {
        all += text;
    }
    return all;
}

Texts namesOf(std::initializer_list<int> dataTypes)
{
    Texts names;
    for (const int type : dataTypes) {
        names.push_back(KXNameFromDataType(type));
    }
    return names;
}

/// Null, then objects that stay until the program ends: a field may still point at one.
Texts objectAddresses()
{
    static const Base* const objects[] = {nullptr,         new XMarkerList, new PointList,      new SphereList,
                                          new VectorList,  new DiscList,    new RasterFunction, new RasterFunctionList,
                                          new KeyFrameList};
    Texts addresses;
    for (const Base* object : objects) {
        addresses.push_back(StringConversion::writeToStdString(KXuint64(reinterpret_cast<uintptr_t>(object))));
    }
    return addresses;
}

/// Bytes beyond ASCII are Latin-1, and so no valid UTF-8.
const std::vector<CaseRow>& caseRows()
{
    static const std::vector<CaseRow> all = {
        {&BoolField::getClassTypeId,
         Use::Always,
         "BoolField",
         {"TRUE", "FALSE", "TRUE", "FALSE", "TRUE", "FALSE", "TRUE", "FALSE", "TRUE"}},
        {&IntField::getClassTypeId,
         Use::Always,
         "IntField",
         {"1", "0", "-1", "-37", "1984", "0", "-2147483648", "2147483647", "-463453453"}},
        {&ToggleField::getClassTypeId, Use::Always, "ToggleField", {"0", "1", "2", "3", "4", "5", "6", "7", "8"}},
        {&EnumField::getClassTypeId,
         Use::Invalid,
         "EnumField",
         {"1000", "-1", "-100", "-37", "1984", "0", "-2147483648", "2147483647", "-463453453"}},
        {&FloatField::getClassTypeId, Use::Always, "FloatField", {"0.2", "1.3", "-37.3", "17.4"}},
        {&DoubleField::getClassTypeId, Use::Always, "DoubleField", {"3.2", "6.3", "-17.3", "19.2"}},
        {&LongDoubleField::getClassTypeId, Use::Always, "LongDoubleField", {"23.2", "0.63", "-15.3", "22.2"}},
        {&StringField::getClassTypeId,
         Use::Always,
         "StringField",
         {"", "\n", "BlahBlubledidub", "Johaladelieei", ":;M \247$%&/()= \337\2640\264\337\2640\337\264 ###",
          " \007 \011 \010 \012 \011 ", "#", "+\374-\374+.------", "rt4454"}},
        {&NotifyField::getClassTypeId,
         Use::Always,
         "NotifyField",
         {"Outch!", "0", "-10", "abcdefghij", "dfbf sfb ", "---", "+++", "1234567689", "0987654321"}},
        {&Vec2fField::getClassTypeId,
         Use::Always,
         "Vec2Field",
         {"0 0", "100.2342 102342", "1 2", "-1.11 -2.22", "0.31415 -1.2345", "-10.1 -20", "-5.321 0.123", "0 -2.53464",
          "432324 -435354"}},
        {&Vec3fField::getClassTypeId,
         Use::Always,
         "Vec3Field",
         {"0 0 0", "100.2342 10 2342", "1 2 3", "-1.11 -2.22 -3.33", "0.31415 -1.2345 0", "-10.1 -20 212",
          "-5.321 0.123 43", "0 -2.53464 -3.1415", "432324 -435354 22"}},
        {&Vec4fField::getClassTypeId,
         Use::Always,
         "Vec4Field",
         {"0 0 0 0", "100.20 10.0000 -10 8", "10e5 2.3 3 2.1", "-1 -2.9 4 9.3", "1 0.31415 -1.2345 0",
          "-10.1 -20 212 -7.2", "-5.321 0.123 43 0", "0 -2.53464 -3.1415 -2121", "432324 -435354 22 -999"}},
        {&Vec6fField::getClassTypeId,
         Use::Always,
         "Vec6Field",
         {"0 0 0 0 0 0", "100.20 10.0000 -10 8 -3.3 2", "10e5 2.3 3 2.1 3.1 -0.2", "-1 -2.9 4 9.3 2 -1",
          "1 -2 0.31415 -1.2345 10 300.0", "1 -2 9.0 0.31415 -1.2345 3", "1 -2 9.0 -7.2 0.12 1000.0",
          "1 -2 -2.53464 -3.1415 -21 21", "-5.321 0.123 43 0 10 00.0"}},
        {&VectorField::getClassTypeId,
         Use::Always,
         "VectorField",
         {"0 0 0 0 0 0", "1 1 1 1 1 1", "1 2 3 4 5 6", "-1  6 -1 -3  5000", "-1 -2 -1 -3 -5000", "-1 -9 20 33 -4235",
          "1010 -308 0 -4 -1 1", "89821 -5507 -2 6 9 -3", "99 -50 60 3 -1 -7"}},
        {&SubImgBoxField::getClassTypeId,
         Use::Always,
         "SubImgBoxField",
         {"0 0 0 0 0 0 0 0 0 0 0 0", "1 1 1 1 1 1 1 2 3 4 5 6", "1 2 3 4 5 6 -1 -2 -1 -3 -5000",
          "7 90 103 20 10 5 1 2 1 3 5 0", "1 2 1 3 5 0 7 10 10 90 103 5", "-7 -90 -103 -20 -10 5 1 2 1 3 5 0",
          "-1 2 1 3 -5 0 7 90 1003 20 10 55", "1 -2 1 -3 5 0 7 9999 103 20 10 5", "3 2 -1 3 5 -6 7 11 103 20 10 2"}},
        {&SubImgBoxfField::getClassTypeId,
         Use::Always,
         "SubImgBoxfField",
         {"0 0 0 0 0 0 0 0 0 0 0 0", "1.1 1.1 1.1 1.1 1.1 1.1 1.1 2.2 3.3 4.4 5.5 6.6",
          "1.7 2.3 3.1 4.25 5.2 6.0 -1.1 -2 -1 -3.17 -500.0", "1 2 10.123e1 3 5.11 0 7 90 103.6 20 10 5.6"}},
        {&PlaneField::getClassTypeId,
         Use::Always,
         "PlaneField",
         {"0 0 0 0", "100.20 10.0000 -10 8", "10e5 2.3 3 2.1", "-1 -2.9 4 9.3", "1 -2 9.0 -7.2", "1 -2 9.0 -7.2",
          "-1 -2.9 4 9.3", "1 -2 9.0 -7.2"}},
        {&ColorField::getClassTypeId,
         Use::Valid,
         "ColorField",
         {"0 0 0", "1 0 0", "0 1 0", "0 0 1", "0.3 0.2 0.4", "0.5 1 0.3", "1 1 1"}},
        {&ColorField::getClassTypeId,
         Use::Invalid,
         "ColorField#2",
         {"100.20 10.0000 -10", "10e5 2.3 3", "-1 -2.9 4", "1 -2 9.0", "100.20 10.0000 -10", "10e5 2.3 3", "-1 -2.9 4",
          "1 -2 9.0"}},
        {&MatrixField::getClassTypeId,
         Use::Valid,
         "MatrixField",
         {"1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1", "0 0 0 1 0 0 1 0 0 1 0 0 1 0 0 0",
          "0.5 0 0 0 0 1 0 0.0 0 0 2 0.0 0.1 0.2 0.3 1", "0.5 0 0 0 0 1 0 0.0 0 0 2 0.0 -0.1 -0.2 -0.3 1",
          "0 0 0 1 0 0 1 0 0 1 0 0 1 2 3 1", "0.5 0 0 0 0 1 0 0.75 0 0 0 0.3 2 1 0.3 2",
          "1 0 0 0 0 2 0 0 0 0 3 0 0 0 0 1", "0 0 0 5 1 3 4 0 2 1 0 0 1 2 2 1",
          "0.5 0 0 0 0 1 0 0.75 1 0.2 0 0.3 0 0 0.3 0"}},
        {&MatrixField::getClassTypeId,
         Use::Invalid,
         "MatrixField#2",
         {"0 0 0 0 1 1 1 1 2 2 2 2 3 3 3 3", "0.1 0.2 0.3 0.4 1.5 1.6 1.7 1.8 2.90 2.91 2.92 2.93 3.94 3.95 3.96 3.97",
          "-1.1 0.2 0.3 0.4 1.5 -1.6 1.7 1.8 -2.90 2.91 -2.92 2.93 3.94 3.95 -3.96 -3.97",
          "0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0", sixteenTimes("10e20 "), sixteenTimes("10e-20 "), sixteenTimes("-10e20 "),
          sixteenTimes("-10e-20 "),
          "-1.1 0.2 0.3 100100.4 1.5 -1.6 1.7 1.8 -2.90 -10102.91 -2.92 2.93 -2312313.94 3.95 -3.96 3.97"}},
        {&ProgressField::getClassTypeId, Use::Always, "ProgressField", {"0", "-3", "0.5", "2.5"}},
        {&UniversalTypeField::getClassTypeId,
         Use::Always,
         "UniversalTypeField",
         {"0", "3452 t", "vvvvv", "dfasfsf", "34 34 34 34 34 34", "-1000", "HUHUHUH!", "\344\366\374\366\3370\260",
          "-999"}},
        {&RotationField::getClassTypeId,
         Use::Always,
         "RotationField",
         {"0 0 0 0", "100.20 10.0000 -10 8", "10e5 2.3 3 2.1", "-1 -2.9 4 9.3"}},
        {&DoubleMultiField::getClassTypeId,
         Use::Always,
         "DoubleMultiField",
         {"0 0 0 0 0 0 0 0 0 0 0 0", "-1 -1 -1", "", "2.5 3.4 4.3 5.2 6.1 -1 -1 -1", "3.1 4.1 5.9 2.6 5.3 -5 -1 -1",
          "2.5 3.4 4.3 5.2 6.1 -1 -1 -1", "8.9 7.9 3.2 3.8 -4 -6 -2", "2.1 8.1 9.6 2.1 5.9 -2 -6 -2",
          "-2.5 3.4 -4.3 5.2 6.1 -1 -1 -1"}},
        {&FloatMultiField::getClassTypeId,
         Use::Always,
         "FloatMultiField",
         {"0 0 0 0 0 0 0 0 0 0 0 0", "-1.1 -1.2 -17.55", "", "2.5 3.4 -1 -1 -1", "6.1 +1 -1 +1", "2.5 3.1 1 1 -1",
          "3.4 4.3", "2.5 -1", "4.3 5.2 6.1"}},
        {&IntMultiField::getClassTypeId,
         Use::Always,
         "IntMultiField",
         {"0 0 0 0 0 0 0 0 0 0 0 0", "-1 -1 -17", "", "2 3 4 5 6 -1 -1 -1", "2 3 4 5 6 -1 -1 -1", "-1 -1",
          "2 3 4 5 6 -1 -1 -1", "2 6 -1 -1 -1", "-3 4 -5 6 -1 "}},
        {&KXDataTypeField::getClassTypeId, Use::Always, "KXDataTypeField", namesOf({0, 3, 2, 5, 4, 9, 6, 7, 8})},
        {&BaseField::getClassTypeId, Use::Always, "BaseField", objectAddresses()}};
    return all;
}

std::optional<std::string> textFromTable(const RuntimeType* type, unsigned caseNumber, bool validValues)
{
    const Use otherUse = validValues ? Use::Invalid : Use::Valid;
    const auto row = std::find_if(caseRows().begin(), caseRows().end(), [&](const CaseRow& candidate) {
        return candidate.fieldType() == type && candidate.use != otherUse;
    });
    if (row == caseRows().end()) {
        return std::nullopt;
    }
    if (caseNumber > highestArbitraryCase) {
        KXErrorOutput.printAndNotify(
            KX_ERROR, "KX",
            "Function=", std::string("FieldContainerBuffer::setArbitraryFieldSettings, case rt==") + row->label,
            KX_PROGRAMMING_ERROR, "Using case 0", "kxArbitraryValues", __LINE__);
        caseNumber = 0;
    }
    return row->texts[std::min<size_t>(caseNumber, row->texts.size() - 1)];
}

} // namespace

bool isOutputFieldName(const std::string& name)
{
    return strncasecmp(name.c_str(), "out", 3) == 0;
}

std::optional<std::string> arbitraryText(const FieldSnapshot& field, unsigned caseNumber, bool validValues)
{
    const RuntimeType* const type = field.type;
    if (!type || (type == BaseField::getClassTypeId() && isOutputFieldName(field.name))) {
        return std::nullopt;
    }
    if (type == SoNodeField::getClassTypeId() || type == PointerField::getClassTypeId()) {
        return "0";
    }
    if (type == EnumField::getClassTypeId() && validValues) {
        return field.numEnumItems > 0 ? std::to_string(caseNumber % field.numEnumItems) : field.value;
    }
    return textFromTable(type, caseNumber, validValues);
}

void setArbitraryValues(UniversalTypeField& field, unsigned caseNumber, bool validValues)
{
    static const struct
    {
        int dataType;
        std::vector<const char*> valid, invalid;
    } cases[] = {
        {1, {"0", "1", "255"}, {"0", "1", "255"}},
        {0, {"0", "1", "-1", "-10", "30", "255"}, {"0", "1", "-1", "-10", "30", "255"}},
        {3, {"0", "455", "65"}, {"0", "455", "65", "65535", "32768", "64324"}},
        {2, {"0", "1", "-1"}, {"0", "1", "-1", "-32768", "32767", "-19824"}},
        {5, {"0", "1", "2132"}, {"0", "1", "2000001"}},
        {4, {"0", "1", "-1", "-100"}, {"0", "1", "-1", "-32402323", "100000000"}},
        {9, {"0", "1"}, {"-768989", "335345232", "-10e30"}},
        {7, {"-10.465345", "3.1415926535897932384626433"}, {"45335345232", "-10e50"}},
        {8, {"1.3", "-1.534356387534"}, {"345345345335345232", "-20e90"}}};
    const auto& chosen = cases[caseNumber % std::size(cases)];
    field.setDataType(chosen.dataType);
    for (const char* text : validValues ? chosen.valid : chosen.invalid) {
        field.setStringValue(text);
    }
}

} // namespace kx
