/*
 * Fetches the text of an element from DCMTK and, where asked for, converts it to UTF-8. An empty
 * character set is replaced by the default one on construction.
 */
#include "OffisTexts.h"

#include "DicomTexts.h"
#include "OffisLog.h"
#include "TagwoodUnicode.h"

namespace Tagwood_OFFIS {

OffisTexts::OffisTexts(const std::string& characterSet, bool toUTF8)
    : _characterSet(characterSet.empty() ? Tagwood_Unicode::defaultCharacterSet() : characterSet), _isToUTF8(toUTF8)
{
}

std::string OffisTexts::textOf(DcmElement& element, bool isCoded) const
{
    char* characters = nullptr;
    Uint32 length = 0;
    // An element that cannot give a string counts as empty, not as an error.
    if (element.getString(characters, length).bad() || !characters) {
        return std::string();
    }
    const std::string text(characters, length);
    // Texts that do not depend on the character set need no conversion.
    if (!_isToUTF8 || !isCoded || DicomTexts::isPlain(text)) {
        return text;
    }
    const auto [converted, isDamaged] = DicomTexts::toUTF8(text, _characterSet, DcmVR(element.ident()).getVRName());
    if (isDamaged) {
        logRemark(
            std::string("The text of ") + DcmTag(element.getTag()).getTagName() +
                " has characters that are not of the set \"" + _characterSet + "\"",
            2);
    }
    return converted;
}
} // namespace Tagwood_OFFIS
