/*
 * Assembles shader source from template texts, and tells which names a custom identifier must not
 * take. appendFile walks through one text line by line, follows its @ directives, fills in the
 * values and adds the result to named streams, so the order of calls decides the order within a
 * stream. The same texts, read without regard to their conditions, supply words that
 * isReservedName refuses.
 */
#include "bxShaderCodeStreams.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <set>
#include <stdexcept>
#include <vector>

namespace {

/// Words of GLSL 1.10 and of the extensions that drivers switch on unasked.
const char* const languageWords =
    "asm attribute bool break bvec2 bvec3 bvec4 cast centroid class const continue default discard do double dvec2 "
    "dvec3 "
    "dvec4 else enum extern external false fixed float for fvec2 fvec3 fvec4 goto half hvec2 hvec3 hvec4 if in inline "
    "inout input int interface invariant ivec2 ivec3 ivec4 long mat2 mat3 mat4 namespace noinline out output packed "
    "public return sampler1D sampler1DShadow sampler2D sampler2DRect sampler2DRectShadow sampler2DShadow sampler3D "
    "sampler3DRect samplerCube short sizeof static struct switch template this true typedef uniform union unsigned "
    "using "
    "varying vec2 vec3 vec4 void volatile while texture1D texture2D texture3D";

std::string_view takeShaderLine(std::string_view& text)
{
    // Without a line break the rest is the last line. The text is then empty, which ends the
    // callers' loops.
    const size_t end = std::min(text.find('\n'), text.size());
    const std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return line;
}

/// Removes the keyword from the line's start if it is there.
bool takeShaderKeyword(std::string_view& line, std::string_view keyword)
{
    if (line.substr(0, keyword.size()) != keyword) {
        return false;
    }
    line.remove_prefix(keyword.size());
    return true;
}

bool isIdentifierCharacter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
}

void appendWithValues(std::string& text, std::string_view line, const bxShaderTextValues& values)
{
    for (size_t start = line.find("${"); start != line.npos; start = line.find("${")) {
        // With n set to 3, a${n}b becomes a3b. What was inserted is not searched for values again.
        const size_t end = line.find('}', start);
        text.append(line.substr(0, start)).append(values.get(line.substr(start + 2, end - start - 2)));
        line.remove_prefix(end + 1);
    }
    text.append(line).append("\n");
}

/// Words after a dot or a brace are members, values, or the endings of custom names.
void collectIdentifiers(std::string_view text, std::set<std::string>& words)
{
    while (!text.empty()) {
        std::string_view line = takeShaderLine(text);
        // Directives are cut off too, but not the lines between them, so the words of every @if
        // branch are collected.
        line = line.substr(0, std::min(line.find("//"), line.find('@')));
        for (size_t start = 0, end = 0; start < line.size(); start = end + 1) {
            end = std::find_if_not(line.begin() + start, line.end(), isIdentifierCharacter) - line.begin();
            if (end == start || (start > 0 && std::string_view(".{}").find(line[start - 1]) != line.npos)) {
                continue;
            }
            const std::string word(line.substr(start, end - start));
            words.insert(word);
            // Such a name gets the light's number in the finished text, so gain${light} also takes
            // gain0, gain1 and gain2.
            if (line.substr(end, 8) == "${light}") {
                words.insert({word + "0", word + "1", word + "2"});
            }
        }
    }
}

} // namespace

bxShaderTextValues& bxShaderTextValues::set(const std::string& name, const std::string& text)
{
    _values[name] = text;
    return *this;
}

const std::string& bxShaderTextValues::get(std::string_view name) const
{
    const auto found = _values.find(name);
    if (found == _values.end()) {
        // A misspelled name is thus noticed, instead of passing for an empty value that switches
        // an @if off.
        throw std::logic_error("a shader text uses the unknown value " + std::string(name));
    }
    return found->second;
}

std::string bxShaderTextValues::toText(float number)
{
    char text[32];
    // The shortest digits that read back as the same number, with a point in any locale. Infinity
    // and NaN, which have no literal, become 0.
    return std::string(text, std::to_chars(text, std::end(text), std::isfinite(number) ? number : 0.f).ptr);
}

void bxShaderCodeStreams::appendFile(std::string_view fileName, const bxShaderTextValues& values)
{
    std::string* place = nullptr;
    std::vector<bool> conditions;
    for (std::string_view text = bxShaderTexts().at(fileName); !text.empty();) {
        std::string_view line = takeShaderLine(text);
        const bool isOn = std::find(conditions.begin(), conditions.end(), false) == conditions.end();
        if (takeShaderKeyword(line, "@if ")) {
            const bool isNegated = takeShaderKeyword(line, "!");
            // A condition holds when its value is not empty, or with ! when it is. Within a branch
            // that is off the value is not looked up, and the entry only keeps @else and @end
            // paired: flipping it turns nothing on while an outer one is false.
            conditions.push_back(isOn && values.get(line).empty() == isNegated);
        } else if (line == "@else") {
            conditions.back().flip();
        } else if (line == "@end") {
            conditions.pop_back();
        } else if (!isOn) {
            continue;
        } else if (takeShaderKeyword(line, "@place ")) {
            // Lines go here until the next @place; before the first one they are dropped.
            place = &(*this)[line];
        } else if (place && takeShaderKeyword(line, "@insert ")) {
            *place += (*this)[line];
        } else if (place && !takeShaderKeyword(line, "@")) {
            // Where a branch that is off lay between two empty lines, only one of them is kept.
            const bool isSecondGap =
                line.empty() && place->size() > 1 && place->compare(place->size() - 2, 2, "\n\n") == 0;
            if (!isSecondGap) {
                appendWithValues(*place, line, values);
            }
        }
    }
}

bool bxShaderCodeStreams::isReservedName(const std::string& name)
{
    static const std::set<std::string> words = [] {
        std::set<std::string> found;
        collectIdentifiers(languageWords, found);
        for (const auto& [fileName, text] : bxShaderTexts()) {
            if (fileName.find(".glsl") != fileName.npos) {
                collectIdentifiers(text, found);
            }
        }
        return found;
    }();
    // In ASCII the letters and the underscore come after the digits, so the last comparison
    // refuses a digit in front.
    const bool isIdentifier =
        !name.empty() && std::all_of(name.begin(), name.end(), isIdentifierCharacter) && name[0] > '9';
    return !isIdentifier || name.rfind("gl_", 0) == 0 || name.rfind("GL_", 0) == 0 || name.find("__") != name.npos ||
           words.count(name);
}
