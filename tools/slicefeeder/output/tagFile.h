#pragma once

#include <string>

class blockInfo;
class imageData;
struct runOptions;

/// What each tag file says of the run that wrote it.
struct toolIdentity
{
    std::string versionText;
    std::string optionsText;
};

/// Writes `baseName` + ".dcm": the tags of all slices of a composed block on a grid of positions and time points, those
/// that all share at the root, and no pixels. Throws a Tagwood::Exception when that fails.
void writeDicomTagFile(
    const std::string& baseName, const std::string& uid, const imageData& image, const blockInfo& block,
    const runOptions& options, const toolIdentity& identity);
