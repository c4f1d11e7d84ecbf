#pragma once

#include "TagwoodStructuredMF.h"

#include <optional>
#include <string>
#include <vector>

class blockInfo;

/// The dictionary of all readers and writers of the program.
extern const boost::shared_ptr<const Tagwood::Dict> dicomDictionary;

/// Null when the tree has no such tag, and valid while the tree keeps it.
const Tagwood::Tag* findTag(const Tagwood::Tree& tree, uint32_t tagId);

/// All values, with backslashes between them. Nothing for an absent tag, or for one that has no text, which is
/// reported.
std::optional<std::string> textOf(const Tagwood::Tree& tree, uint32_t tagId);

/// The first value, in the same way. An empty tag gives nothing and is not reported.
std::optional<double> numberOf(const Tagwood::Tree& tree, uint32_t tagId);

/// Such as "(0028,0010)".
std::string tagText(uint32_t tagId);

std::string toText(int number);
/// With six significant digits.
std::string toText(double number);

/// Replaces a tag that is there.
void addTagToTree(
    Tagwood::Tree& tree, uint32_t tagId, const std::string& name, const std::vector<std::string>& values,
    Tagwood::Vr vr);
/// With name and value representation from the dictionary.
void addDictTag(Tagwood::Tree& tree, uint32_t tagId, const std::vector<std::string>& values);

enum class FrameValueMode { firstValue, smallestValue, largestValue };

/// Gives a tree that lacks the tag that of one of the frames.
void addTagFromFrames(
    const Tagwood::StructuredMF& layout, Tagwood::Tree& tree, uint32_t tagId, const blockInfo& block,
    FrameValueMode mode);
