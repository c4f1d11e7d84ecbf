/*
 * Text helpers that work on copies, and log-file helpers that turn the result codes of the file
 * functions into a bool.
 */
#include "kxTools.h"

#include "kxUtilsAPI.h"

namespace kx {

std::vector<std::string> Tools::separate(const std::string& text, const std::string& separator)
{
    std::vector<std::string> pieces;
    if (text.empty()) {
        return pieces;
    }
    size_t begin = 0;
    if (!separator.empty()) {
        // "a,,b" gives "a", "" and "b", and "a," gives "a" and "". With an empty separator the
        // whole text is one piece.
        for (size_t end = text.find(separator); end != std::string::npos; end = text.find(separator, begin)) {
            pieces.push_back(text.substr(begin, end - begin));
            begin = end + separator.size();
        }
    }
    pieces.push_back(text.substr(begin));
    return pieces;
}

std::string Tools::replace(const std::string& text, const std::string& from, const std::string& to)
{
    if (from.empty()) {
        return text;
    }
    std::string result;
    size_t begin = 0;
    // The search goes on in the original text behind each match, so inserted text is never
    // replaced again: "aaa" with "aa" to "b" becomes "ba".
    for (size_t at = text.find(from); at != std::string::npos; at = text.find(from, begin)) {
        result.append(text, begin, at - begin).append(to);
        begin = at + from.size();
    }
    return result.append(text, begin, std::string::npos);
}

bool Tools::appendToLog(const std::string& file, const std::string& text)
{
    return KXFileAppendStringData(file.c_str(), text.c_str()) == KX_OK;
}

bool Tools::clearLogFile(const std::string& file, bool remove)
{
    return (remove ? KXremove(file.c_str()) : KXFileWriteStringData(file.c_str(), "")) == 0;
}

} // namespace kx
