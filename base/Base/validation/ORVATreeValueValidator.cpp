/*
 * Checks node values against the limits, word lists or patterns that a tag's definition gives. The
 * constructors read these settings once, and validate() compares each node's value with them and
 * reports what doesn't fit. A value of the wrong kind makes the result false, while a number
 * outside its limits or a file that isn't found only causes a warning. The enum validator also
 * changes the node, and the lists of possible values and file extensions come from the same data
 * as the checks.
 */
#include "ORVATreeValueValidator.h"

#include "ORVAMessage.h"
#include "ORVATree.h"
#include "ORVATreeValidator.h"
#include "ORVAUtils.h"

namespace {

const ORVATree* definitionChild(const ORVATree* definition, const char* name)
{
    return definition->findLocalNoCase(QString::fromLatin1(name));
}

// The result is true in every case, so callers can return it directly. The limits themselves are
// allowed: with 0 and 10, the value 10 passes silently, and 11 is reported but accepted.
template <class Number>
bool checkRange(const ORVATree* node, Number value, bool hasMin, Number min, bool hasMax, Number max)
{
    if (hasMin && value < min) {
        orvaSemanticWarning(node) << "value " << QString::number(value) << " is smaller than " << QString::number(min);
    } else if (hasMax && value > max) {
        orvaSemanticWarning(node) << "value " << QString::number(value) << " is bigger than " << QString::number(max);
    }
    return true;
}

} // namespace

ORVATreeValueValidator::~ORVATreeValueValidator() = default;

QStringList ORVATreeValueValidator::possibleValues() const
{
    return {};
}

QStringList ORVATreeValueValidator::possibleFileExtensions() const
{
    return {};
}

// The has-flags are set by the conversion, so a limit that is missing or not a number leaves that
// side unchecked.
ORVATreeValueIntValidator::ORVATreeValueIntValidator(ORVATree* definition) : ORVATreeValueValidator(definition)
{
    if (const ORVATree* min = definitionChild(definition, "min")) {
        _min = min->intValue(&_hasMin);
    }
    if (const ORVATree* max = definitionChild(definition, "max")) {
        _max = max->intValue(&_hasMax);
    }
}

bool ORVATreeValueIntValidator::validate(ORVATree* node)
{
    bool isNumber = false;
    const int32_t value = node->intValue(&isNumber);
    if (!isNumber) {
        orvaSemanticWarning(node) << "value is not an integer number";
        return false;
    }
    return checkRange(node, value, _hasMin, _min, _hasMax, _max);
}

// The base constructor has read "min" by now. A missing minimum or one of -5 becomes 0, one of 3
// stays. A negative value is therefore reported as too small but, like others out of range,
// accepted.
ORVATreeValueUIntValidator::ORVATreeValueUIntValidator(ORVATree* definition) : ORVATreeValueIntValidator(definition)
{
    if (!_hasMin || _min < 0) {
        _min = 0;
        _hasMin = true;
    }
}

ORVATreeValueDoubleValidator::ORVATreeValueDoubleValidator(ORVATree* definition) : ORVATreeValueValidator(definition)
{
    if (const ORVATree* min = definitionChild(definition, "min")) {
        _min = min->doubleValue(&_hasMin);
    }
    if (const ORVATree* max = definitionChild(definition, "max")) {
        _max = max->doubleValue(&_hasMax);
    }
}

// Only text that is no number is rejected; the range check just warns.
bool ORVATreeValueDoubleValidator::validate(ORVATree* node)
{
    bool isNumber = false;
    const double value = node->doubleValue(&isNumber);
    if (!isNumber) {
        orvaSemanticWarning(node) << "value is not a floating point number";
        return false;
    }
    return checkRange(node, value, _hasMin, _min, _hasMax, _max);
}

// The whole value has to be one of the words, so an empty one is rejected. Unlike an enum, the
// node keeps the spelling it has.
bool ORVATreeValueBoolValidator::validate(ORVATree* node)
{
    static const QStringList words{QStringLiteral("true"), QStringLiteral("yes"),   QStringLiteral("1"),
                                   QStringLiteral("on"),   QStringLiteral("false"), QStringLiteral("no"),
                                   QStringLiteral("0"),    QStringLiteral("off")};
    if (words.contains(node->getValue(), Qt::CaseInsensitive)) {
        return true;
    }
    orvaSemanticWarning(node)
        << "value is not a boolean, use one of (case insensitve) <b>true,false,on,off,yes,no,0,1</b>";
    return false;
}

// The digits 1 and 0 pass validate() but are not offered.
QStringList ORVATreeValueBoolValidator::possibleValues() const
{
    return {QStringLiteral("Yes"),   QStringLiteral("No"), QStringLiteral("True"),
            QStringLiteral("False"), QStringLiteral("On"), QStringLiteral("Off")};
}

// Maps the lower-case form to the spelling in the definition. Of two spellings that differ only in
// case, the later one stays.
ORVATreeValueEnumValidator::ORVATreeValueEnumValidator(ORVATree* definition) : ORVATreeValueValidator(definition)
{
    const ORVATree* const values = definitionChild(definition, "values");
    if (!values) {
        orvaSemanticWarning(definition) << "missing possible enum values";
        return;
    }
    for (const QString& value : values->getValue().split(ORVATree::commaListSeparator(), Qt::SkipEmptyParts)) {
        _values.insert(value.toLower(), value);
    }
}

bool ORVATreeValueEnumValidator::validate(ORVATree* node)
{
    // Without a list nothing can be compared, so after the constructor's warning every value
    // passes.
    if (_values.isEmpty()) {
        return true;
    }
    const auto found = _values.constFind(node->getValue().toLower());
    if (found == _values.constEnd()) {
        // The "values" node was there when the constructor filled the table, and only a filled
        // table leads here; it must stay in the definition as long as this validator is used.
        orvaSemanticWarning(node) << "value is not a valid enum, possible values are (case insensitve) <b>"
                                  << definitionChild(_definition, "values")->getValue() << "</b>";
        return false;
    }
    // With "Left" in the definition, "LEFT" is rewritten to "Left"; a value that is spelled right
    // is not set again.
    if (node->getValue() != *found) {
        node->setValue(*found);
    }
    return true;
}

// The order is that of the hash, not of the definition.
QStringList ORVATreeValueEnumValidator::possibleValues() const
{
    return _values.values();
}

ORVATreeValueRegExpValidator::ORVATreeValueRegExpValidator(
    ORVATree* definition, std::shared_ptr<const ORVATreeValueRule> rule)
    : ORVATreeValueValidator(definition), _rule(std::move(rule))
{
}

// The expression is searched for anywhere in the value, so a pattern meant for the whole value has
// to anchor itself. The file check also runs after a mismatch and never changes the result.
bool ORVATreeValueRegExpValidator::validate(ORVATree* node)
{
    const bool matches = _rule->expression.match(node->getValue()).hasMatch();
    if (!matches) {
        orvaSemanticWarning(node) << _rule->message;
    }
    if (!_rule->fileExtensions.isEmpty() && ORVATreeValidator::fileExistsCheck() && !node->getValue().isEmpty()) {
        checkFile(node);
    }
    return matches;
}

void ORVATreeValueRegExpValidator::checkFile(const ORVATree* node) const
{
    const QString fileScheme = QStringLiteral("file://");
    QString path = node->getValue();
    if (path.startsWith(QLatin1String("http:"))) {
        return;
    }
    if (path.startsWith(fileScheme)) {
        path.remove(0, fileScheme.size());
    }
    bool exists = false;
    QString found;
    if (ORVAUtils::checkCorrectFileCase(path, exists, found)) {
        return;
    }
    if (exists) {
        orvaSemanticWarning(node) << "File exists but has wrong case spelling: " << found;
    } else {
        orvaSemanticWarning(node) << "File does not exist";
    }
}

QStringList ORVATreeValueRegExpValidator::possibleFileExtensions() const
{
    return _rule->fileExtensions;
}
