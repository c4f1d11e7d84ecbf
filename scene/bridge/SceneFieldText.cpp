#include "SceneBridgeMessages.h"
#include "SceneBridgeTypes.h"
#include "SceneGuards.h"
#include "SoSFKXBase.h"
#include "SoSFKXConnector.h"
#include "SoSFKXImage.h"

#include <Inventor/errors/SoDebugError.h>
#include <Inventor/errors/SoReadError.h>
#include <Inventor/fields/SoFields.h>
#include <Inventor/SoInput.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <regex>
#include <string>
#include <vector>

namespace {

constexpr size_t _maxReportedText = 200;

/// Objects of the image kernel have no text, and a path is one only within its scene.
bool canBeReadApart(const SoField* field)
{
    const SoType others[] = {
        SoSFKXBase::getClassTypeId(), SoSFKXConnector::getClassTypeId(), SoSFKXImage::getClassTypeId(),
        SoSFPath::getClassTypeId()};
    return std::none_of(std::begin(others), std::end(others), [&](SoType type) { return field->isOfType(type); });
}

template <class Field> void copyEnums(const SoField* source, SoField* target)
{
    auto* named = const_cast<Field*>(static_cast<const Field*>(source));
    std::vector<int> values(named->getNumEnums());
    std::vector<SbName> names(values.size());
    for (size_t i = 0; i < values.size(); ++i) {
        values[i] = named->getEnum(int(i), names[i]);
    }
    static_cast<Field*>(target)->setEnums(int(values.size()), values.data(), names.data());
}

/// A field that nobody sees, to read a text into: the scene graph changes a field even by a text that it refuses.
std::unique_ptr<SoField> fieldLike(const SoField* field)
{
    std::unique_ptr<SoField> result(static_cast<SoField*>(field->getTypeId().createInstance()));
    if (field->isOfType(SoSFEnum::getClassTypeId())) {
        copyEnums<SoSFEnum>(field, result.get());
    } else if (field->isOfType(SoMFEnum::getClassTypeId())) {
        copyEnums<SoMFEnum>(field, result.get());
    }
    return result;
}

/// False unless all of the text belongs to the value.
bool readWhole(SoField* field, const char* text)
{
    SceneInput input;
    input.setBuffer(text, strlen(text));
    // The caller has more to say about it.
    SoErrorCB* const report = SoReadError::getHandlerCallback();
    void* const reportData = SoReadError::getHandlerData();
    SoReadError::setHandlerCallback([](const SoError*, void*) {}, nullptr);
    char rest = 0;
    const bool isRead = field->read(&input, SbName("")) && !field->isConnected() && !input.read(rest);
    SoReadError::setHandlerCallback(report, reportData);
    return isRead;
}

bool isBlank(const char* text)
{
    return !text[strspn(text, " \t\r\n")];
}

/// People write a list of one text as they would write that text.
bool isBareText(const char* text)
{
    const char first = text[strspn(text, " \t\r\n")];
    return first != '"' && first != '[';
}

/// The names of fonts have blanks, and people write them without quotes.
bool readBareName(SoField* field, const char* text)
{
    if (!field->isOfType(SoSFName::getClassTypeId()) || isBlank(text) || !isBareText(text)) {
        return false;
    }
    static_cast<SoSFName*>(field)->setValue(text);
    return true;
}

/// The scene graph writes a quote within a text as \" and a backslash as it is. One at the end therefore looks like a
/// quote, and is known by what follows it.
bool splitTexts(const std::string& list, bool mayEndInBackslash, std::vector<std::string>& texts)
{
    static const std::regex beginning(R"(\s*\[?\s*")");
    static const std::regex separator(R"(\s*(?:,\s*(")|\]?\s*$))");
    const auto follows = [&list](auto at, const std::regex& pattern, std::smatch& found) {
        return std::regex_search(at, list.end(), found, pattern, std::regex_constants::match_continuous);
    };
    std::smatch found;
    if (!follows(list.begin(), beginning, found)) {
        return false;
    }
    std::string text;
    for (auto at = found[0].second; at != list.end();) {
        const char character = *at++;
        const bool isMarked = character == '\\' && at != list.end() && *at == '"';
        if (!isMarked && character != '"') {
            text += character;
            continue;
        }
        at += isMarked;
        const bool isEnd = follows(at, separator, found);
        if (isMarked && !(isEnd && mayEndInBackslash)) {
            text += '"';
            continue;
        }
        if (!isEnd) {
            return false;
        }
        texts.push_back(isMarked ? text + '\\' : text);
        text.clear();
        at = found[0].second;
        if (!found[1].matched) {
            return true;
        }
    }
    return false;
}

/// Only for texts that the scene graph can't read itself.
bool readTextsWithBackslashes(const char* list, SoMFString& texts)
{
    std::vector<std::string> found;
    if (!strstr(list, "\\\"") || splitTexts(list, false, found)) {
        return false;
    }
    found.clear();
    if (!splitTexts(list, true, found)) {
        return false;
    }
    texts.setNum(int(found.size()));
    for (size_t i = 0; i < found.size(); ++i) {
        texts.set1Value(int(i), found[i].c_str());
    }
    return true;
}

void reportRefused(SoField* field, const char* text)
{
    std::string place = "A field";
    if (SoFieldContainer* container = field->getContainer()) {
        SbName name;
        container->getFieldName(field, name);
        place = std::string(container->getTypeId().getName().getString()) + "." + name.getString();
    }
    const bool isList = field->isOfType(SoMField::getClassTypeId());
    // Users type such texts, so this goes where they read.
    SoDebugError::post(
        "SceneBridge", "%s keeps its value: this is no text for its type %s%s: %s", place.c_str(),
        fieldTypeName(field->getTypeId()), isList ? ", whose values stand between [ and ], with commas" : "",
        std::string(text).substr(0, _maxReportedText).c_str());
}

} // namespace

int setFieldText(SoField* field, const char* text)
{
    if (field->isOfType(SoSFString::getClassTypeId())) {
        static_cast<SoSFString*>(field)->setValue(text);
        return 1;
    }
    if (field->isOfType(SoMFString::getClassTypeId()) && isBareText(text)) {
        static_cast<SoMFString*>(field)->setValue(text);
        return 1;
    }
    SoMFString texts;
    if (field->isOfType(SoMFString::getClassTypeId()) && readTextsWithBackslashes(text, texts)) {
        field->copyFrom(texts);
        return 1;
    }
    // The scene graph writes this for an empty node field but reads it in VRML files only.
    if (field->isOfType(SoSFNode::getClassTypeId()) && strcmp(text, "NULL") == 0 && canTake(field, SoSFNode())) {
        static_cast<SoSFNode*>(field)->setValue(nullptr);
        return 1;
    }
    // It writes an image without pixels with its number of channels, and reads only "0 0 0".
    if (field->isOfType(SoSFImage::getClassTypeId()) && strncmp(text, "0 0 ", 4) == 0) {
        static_cast<SoSFImage*>(field)->setValue(SbVec2s(0, 0), std::clamp(atoi(text + 4), 0, 4), nullptr);
        return 1;
    }
    if (field->isOfType(SoMField::getClassTypeId()) && isBlank(text)) {
        static_cast<SoMField*>(field)->setNum(0);
        return 1;
    }
    if (!canBeReadApart(field)) {
        return field->set(text);
    }
    const std::unique_ptr<SoField> value = fieldLike(field);
    const bool isRead = readWhole(value.get(), text) || readBareName(value.get(), text);
    if (!isRead || !canTake(field, *value)) {
        reportRefused(field, text);
        // Whoever shows the refused text looks at the value again.
        field->touch();
        return 0;
    }
    field->copyFrom(*value);
    return 1;
}
