#pragma once

#include "TagwoodExport.h"
#include "TagwoodVr.h"

#include <iosfwd>
#include <list>
#include <string>

/// Numbers, texts and messages. Numbers are read and written the same in every locale; unreadable ones give 0.
namespace Tagwood_Utils {

TAGWOOD_EXPORT std::string toString(int number);
TAGWOOD_EXPORT std::string toString(unsigned int number);
/// Six significant digits.
TAGWOOD_EXPORT std::string toString(double number);
TAGWOOD_EXPORT int toInt(const std::string& text);
TAGWOOD_EXPORT unsigned int toUInt(const std::string& text);
TAGWOOD_EXPORT double toDouble(const std::string& text);
TAGWOOD_EXPORT unsigned int hexToUInt(const std::string& text);
TAGWOOD_EXPORT int hexToInt(const std::string& text);

/// Before and after the last full stop.
TAGWOOD_EXPORT std::string beforeFractionPart(const std::string& text);
TAGWOOD_EXPORT std::string afterFractionPart(const std::string& text);
TAGWOOD_EXPORT std::string digitsOnly(const std::string& text, bool hexadecimal);
TAGWOOD_EXPORT std::list<std::string> split(const std::string& text, char separator, bool skipEmpty);

/// UN for a text that names none. Tagwood::toVr throws instead.
TAGWOOD_EXPORT Tagwood::Vr toVr(const std::string& text);
TAGWOOD_EXPORT std::string toString(Tagwood::Vr vr);

using LoggingHandler = void (*)(std::string message, int level);
/// Null for none. Handlers are called by one thread at a time.
TAGWOOD_EXPORT void setLoggingHandler(LoggingHandler handler);
TAGWOOD_EXPORT void logMessage(std::string message, int level);

/// The printable stream form: two characters for each byte. A failed stream gives zeros.
TAGWOOD_EXPORT void toStream(std::ostream& stream, const void* data, unsigned int size);
TAGWOOD_EXPORT void toStream(std::ostream& stream, int number);
TAGWOOD_EXPORT void toStream(std::ostream& stream, unsigned int number);
TAGWOOD_EXPORT void toStream(std::ostream& stream, bool value);
TAGWOOD_EXPORT void toStream(std::ostream& stream, const std::string& text);
TAGWOOD_EXPORT void fromStream(std::istream& stream, void* data, unsigned int size);
TAGWOOD_EXPORT void fromStream(std::istream& stream, int& number);
TAGWOOD_EXPORT void fromStream(std::istream& stream, unsigned int& number);
TAGWOOD_EXPORT void fromStream(std::istream& stream, bool& value);
TAGWOOD_EXPORT void fromStream(std::istream& stream, std::string& text);
} // namespace Tagwood_Utils
