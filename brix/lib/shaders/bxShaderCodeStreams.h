#pragma once

#include <map>
#include <string>
#include <string_view>

/// The files of the folder "texts" by their names. The build writes this function.
const std::map<std::string_view, std::string_view>& bxShaderTexts();

/// What the names in a shader file stand for.
class bxShaderTextValues
{
public:
    bxShaderTextValues& set(const std::string& name, const std::string& text);
    bxShaderTextValues& set(const std::string& name, const char* text) { return set(name, std::string(text)); }
    bxShaderTextValues& set(const std::string& name, bool on) { return set(name, on ? "1" : ""); }
    bxShaderTextValues& set(const std::string& name, int number) { return set(name, std::to_string(number)); }
    bxShaderTextValues& set(const std::string& name, float number) { return set(name, toText(number)); }

    /// Throws std::logic_error for a name that was never set.
    const std::string& get(std::string_view name) const;

    /// With a decimal point whatever the locale; 0 for what is not finite.
    static std::string toText(float number);

private:
    std::map<std::string, std::string, std::less<>> _values;
};

/// Puts a program together from files, each of which adds its lines to named places.
///
///     @place NAME       the following lines go to that place
///     @insert NAME      all that the files before this one wrote there
///     @if NAME, @if !NAME, @else, @end
///     @ text            a comment that stays out of the program
///     ${NAME}           a value, anywhere in a line
class bxShaderCodeStreams
{
public:
    void appendFile(std::string_view fileName, const bxShaderTextValues& values);
    std::string& operator[](std::string_view place) { return _places[std::string(place)]; }

    /// Whether a custom name would be no identifier, or would meet one of GLSL's own or one of our files.
    static bool isReservedName(const std::string& name);

private:
    std::map<std::string, std::string> _places;
};
