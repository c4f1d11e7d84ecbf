#pragma once

#include "Basaltparset.h"

/// Runs work on the parameter set behind a handle, by default one of either kind.
template <class Work>
int withParset(
    Basalthandle set, const Work& work, int lowest = BasaltbaseClass::ImageParset,
    int highest = BasaltbaseClass::FormatParset)
{
    if (const int error = BasaltbaseClass::check(set, lowest, highest)) {
        return error;
    }
    return Basaltguard([&] { return work(*static_cast<Basaltparset*>(set)); });
}

template <class Work> int withImageParset(Basalthandle set, const Work& work)
{
    return withParset(set, work, BasaltbaseClass::ImageParset, BasaltbaseClass::ImageParset);
}
