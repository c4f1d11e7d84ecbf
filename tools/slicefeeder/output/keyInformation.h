#pragma once

#include <cstdint>
#include <set>

class blockInfo;
class slicefeederInfo;

/// Whose images a block holds and how many, in a few lines of standard output.
void printKeyInformation(const blockInfo& block, bool anonymize);

/// Names and values of these tags, in one line.
void printKeyList(const std::set<uint32_t>& keyList, const slicefeederInfo& record);
