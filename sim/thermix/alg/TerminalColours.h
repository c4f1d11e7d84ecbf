/*
 * Gives escape sequences as ready-made strings, to be written before the text they affect; an
 * effect lasts until another sequence changes it, so ansiReset has to follow.
 */
#pragma once

#include "ThermixExport.h"

#include <string>

namespace alg {

// What switches the colour of a terminal's text (ECMA-48); an alert rings its bell.
THERMIX_EXPORT inline const std::string ansiReset = "\033[0;0m";
// The leading 0 clears earlier attributes, so this and the plain colours below replace what was
// set: red after reverse is plain red.
THERMIX_EXPORT inline const std::string ansiReverse = "\033[0;7m";
THERMIX_EXPORT inline const std::string ansiBlack = "\033[0;30m";
THERMIX_EXPORT inline const std::string ansiRed = "\033[0;31m";
THERMIX_EXPORT inline const std::string ansiGreen = "\033[0;32m";
THERMIX_EXPORT inline const std::string ansiYellow = "\033[0;33m";
THERMIX_EXPORT inline const std::string ansiBlue = "\033[0;34m";
THERMIX_EXPORT inline const std::string ansiMagenta = "\033[0;35m";
THERMIX_EXPORT inline const std::string ansiCyan = "\033[0;36m";
THERMIX_EXPORT inline const std::string ansiWhite = "\033[0;37m";
// No 0 comes first here: the 1 adds bold to what is set, so reverse stays on.
THERMIX_EXPORT inline const std::string ansiBoldBlack = "\033[1;30m";
THERMIX_EXPORT inline const std::string ansiBoldRed = "\033[1;31m";
THERMIX_EXPORT inline const std::string ansiBoldGreen = "\033[1;32m";
THERMIX_EXPORT inline const std::string ansiBoldYellow = "\033[1;33m";
THERMIX_EXPORT inline const std::string ansiBoldBlue = "\033[1;34m";
THERMIX_EXPORT inline const std::string ansiBoldMagenta = "\033[1;35m";
THERMIX_EXPORT inline const std::string ansiBoldCyan = "\033[1;36m";
THERMIX_EXPORT inline const std::string ansiBoldWhite = "\033[1;37m";
THERMIX_EXPORT inline const std::string ansiAlert = "\a";
// Built from two strings that must stay defined above it, since initialisation follows that order.
THERMIX_EXPORT inline const std::string ansiAlertRed = ansiAlert + ansiRed;
THERMIX_EXPORT inline const std::string ansiGreenMark = ansiGreen;
THERMIX_EXPORT inline const std::string ansiBlueMark = ansiBlue;
} // namespace alg
