#pragma once

#include <clocale>

/// While it lives, printf writes half as 0.5 on this thread, whatever the user's locale.
class gnClassicNumbers
{
public:
    gnClassicNumbers()
    {
        static const locale_t classic = newlocale(LC_ALL_MASK, "C", nullptr);
        _former = uselocale(classic);
    }
    ~gnClassicNumbers() { uselocale(_former); }
    gnClassicNumbers(const gnClassicNumbers&) = delete;
    gnClassicNumbers& operator=(const gnClassicNumbers&) = delete;

private:
    locale_t _former;
};
