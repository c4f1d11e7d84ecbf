#pragma once

#include <string>
#include <string_view>

/// Text of an HTML line: "<br>" becomes a line break, every other tag goes. For UTF-8 and UTF-16.
template <class Character>
void orvaAppendWithoutTags(std::basic_string<Character>& text, std::basic_string_view<Character> html)
{
    for (;;) {
        const size_t start = html.find(Character('<'));
        const size_t end = start == html.npos ? html.npos : html.find(Character('>'), start);
        if (end == html.npos) {
            text.append(html);
            return;
        }
        text.append(html.substr(0, start));
        if (end - start == 3 && html[start + 1] == Character('b') && html[start + 2] == Character('r')) {
            text += Character('\n');
        }
        html.remove_prefix(end + 1);
    }
}
