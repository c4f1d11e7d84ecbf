/*
 * Looks up values by name in the description text and works out from them which page of the file
 * holds each slice, time and channel. Lookups go through valueIn, which knows both the line form
 * and the XML form, and numberIn turns the result into a number with 0 for absent. The stack is
 * built in two steps: the stated dimension order gives each combination a place, then the TiffData
 * entries map places to pages.
 */
#include "TiffDescription.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <map>

std::string TiffDescription::valueIn(const std::string& text, const std::string& name)
{
    // The leading newline or space keeps SizeZ from matching inside PhysicalSizeZ. The constructor
    // puts a newline before the text so that its first line is found too.
    for (const std::string& start : {'\n' + name + '=', ' ' + name + "=\""}) {
        if (const size_t at = text.find(start); at != text.npos) {
            // Without a closing quote or line end the length is huge, and substr cuts it at the
            // end of the text.
            return text.substr(at + start.size(), text.find_first_of("\"\r\n", at + start.size()) - at - start.size());
        }
    }
    return {};
}

double TiffDescription::numberIn(const std::string& text, const std::string& name)
{
    const std::string value = valueIn(text, name);
    double number = 0;
    // Leaves the 0 in place when the value is empty or doesn't start with a number, and doesn't
    // depend on the locale.
    std::from_chars(value.data(), value.data() + value.size(), number);
    return number;
}

double TiffDescription::unit(const std::string& name, double absent) const
{
    // The micro sign occurs as two different Unicode characters, as an escape in plain text and as
    // a single Latin-1 byte.
    static const std::map<std::string, double> units = {
        {"nm", 1e-6},     {"um", 1e-3}, {"\u00b5m", 1e-3}, {"\u03bcm", 1e-3}, {"\\u00B5m", 1e-3}, {"\xb5m", 1e-3},
        {"micron", 1e-3}, {"mm", 1},    {"cm", 10},        {"inch", 25.4},    {"m", 1000},
    };
    const auto known = units.find(valueIn(_text, name));
    return known == units.end() ? absent : known->second;
}

TiffDescription::Stack TiffDescription::stack(int numPages, int samples) const
{
    struct Axis
    {
        char letter;
        double size;
        double step = 0; ///< from one page to the next along the axis, in the stated order
    };
    // The larger of both forms counts, kept from 1 to INT32_MAX so that it fits an int. SizeC
    // counts samples, hence the divisor: 3 with three samples a pixel is one channel.
    const auto size = [this](const char* line, const char* attribute, int divisor = 1) {
        const double stated = std::max(number(line), std::floor(number(attribute) / divisor));
        return std::min(std::max(1., stated), double(INT32_MAX));
    };
    Axis axes[] = {
        {'Z', size("slices", "SizeZ")}, {'T', size("frames", "SizeT")}, {'C', size("channels", "SizeC", samples)}};
    const auto& [z, t, c] = axes;
    Stack stack{int(z.size), int(t.size), int(c.size), {}};
    // Multiplied as double, which can't overflow as int would. If the counts don't fit the file,
    // they are returned without pages.
    if (z.size * t.size * c.size != numPages) {
        return stack;
    }
    const std::string order = valueIn(_text, "DimensionOrder");
    double step = 1;
    // The first letter varies fastest; X and Y match no axis. XYCZT with 2 channels and 5 slices
    // gives steps of 1 for C, 2 for Z and 10 for T.
    for (const char letter : order.empty() ? "CZT" : order) {
        for (Axis& axis : axes) {
            if (axis.letter == letter) {
                axis.step = step;
                step *= axis.size;
            }
        }
    }

    // Entries may list the pages in another order, singly or in runs.
    std::vector<int> listed(size_t(numPages), -1);
    size_t at = _text.find("<TiffData");
    // Runs once even without entries: the empty entry then lists all pages in the stated order
    // from 0.
    do {
        const std::string entry = at == _text.npos ? "" : _text.substr(at, _text.find('<', at + 1) - at);
        double place = 0;
        for (const Axis& axis : axes) {
            place += numberIn(entry, std::string("First") + axis.letter) * axis.step;
        }
        const double count = numberIn(entry, "PlaneCount");
        double page = numberIn(entry, "IFD");
        // Without PlaneCount an entry with an IFD stands for one page, and one without for all
        // that follow.
        const double end = place + (count > 0 ? count : valueIn(entry, "IFD").empty() ? numPages : 1);
        const auto isFree = [&] { return place >= 0 && place < numPages && listed[size_t(place)] < 0; };
        // A run ends at the first place that is already taken, so earlier entries win.
        for (; place < end && isFree() && page >= 0 && page < numPages; ++place, ++page) {
            listed[size_t(place)] = int(page);
        }
        at = at == _text.npos ? at : _text.find("<TiffData", at + 1);
    } while (at != _text.npos);

    for (int channel = 0; channel < stack.channels; ++channel) {
        for (int time = 0; time < stack.times; ++time) {
            for (int slice = 0; slice < stack.slices; ++slice) {
                // An order that repeats a letter can make steps too large, so the place is checked
                // before it is used.
                const double place = slice * z.step + time * t.step + channel * c.step;
                stack.pages.push_back(place < numPages ? listed[size_t(place)] : -1);
            }
        }
    }
    // A single gap drops the whole list, so callers get a page for each slice or none at all.
    if (std::count(stack.pages.begin(), stack.pages.end(), -1) > 0) {
        stack.pages.clear();
    }
    return stack;
}
