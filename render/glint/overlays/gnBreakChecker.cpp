/*
 * Answers from a single probe that all checkers in the process share.
 */
#include "gnBreakChecker.h"

namespace {

bool (*inputProbe)() = nullptr;

} // namespace

short gnBreakChecker::_checkForBreakEvent(void*)
{
    return inputProbe && inputProbe();
}

void gnBreakChecker::setInputProbe(bool (*probe)())
{
    inputProbe = probe;
}
