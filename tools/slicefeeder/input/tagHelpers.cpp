#include "tagHelpers.h"

#include "blockInfo.h"
#include "messages.h"
#include "TagwoodUtils.h"

#include <boost/make_shared.hpp>

#include <cstdio>

const boost::shared_ptr<const Tagwood::Dict> dicomDictionary = Tagwood::Dict::singleton(nullptr);

const Tagwood::Tag* findTag(const Tagwood::Tree& tree, uint32_t tagId)
{
    return tree.getTag(Tagwood::TagId(tagId), Tagwood::ALL_TAGS).get();
}

std::optional<std::string> textOf(const Tagwood::Tree& tree, uint32_t tagId)
{
    try {
        if (const Tagwood::Tag* const tag = findTag(tree, tagId)) {
            return tag->toString();
        }
    } catch (const Tagwood::Exception& exception) {
        report(exception);
    }
    return std::nullopt;
}

std::optional<double> numberOf(const Tagwood::Tree& tree, uint32_t tagId)
{
    try {
        if (const Tagwood::Tag* const tag = findTag(tree, tagId); tag && !tag->isEmpty()) {
            return tag->toDouble(0);
        }
    } catch (const Tagwood::Exception& exception) {
        report(exception);
    }
    return std::nullopt;
}

std::string tagText(uint32_t tagId)
{
    char text[16];
    std::snprintf(text, sizeof text, "(%04x,%04x)", tagId >> 16, tagId & 0xffff);
    return text;
}

std::string toText(int number)
{
    return Tagwood_Utils::toString(number);
}

std::string toText(double number)
{
    return Tagwood_Utils::toString(number);
}

void addTagToTree(
    Tagwood::Tree& tree, uint32_t tagId, const std::string& name, const std::vector<std::string>& values,
    Tagwood::Vr vr)
{
    if (values.empty()) {
        std::cerr << "Attempt to add a tag with no values to a dicom tree, in" << sourceLocation() << '\n';
        return;
    }
    const uint32_t count = uint32_t(values.size());
    const auto tag =
        boost::make_shared<Tagwood::Tag>(Tagwood::TagInfo(Tagwood::TagId(tagId), name, vr, {count, count}));
    for (const std::string& value : values) {
        tag->addValue().setData(value);
    }
    tree.addTag(tag);
}

void addDictTag(Tagwood::Tree& tree, uint32_t tagId, const std::vector<std::string>& values)
{
    const Tagwood::TagId id(tagId);
    addTagToTree(tree, tagId, dicomDictionary->name(id), values, dicomDictionary->vr(id));
}

void addTagFromFrames(
    const Tagwood::StructuredMF& layout, Tagwood::Tree& tree, uint32_t tagId, const blockInfo& block,
    FrameValueMode mode)
{
    if (findTag(tree, tagId)) {
        return;
    }
    const Tagwood::TagId id(tagId);
    boost::shared_ptr<const Tagwood::Tag> chosen;
    const auto isBetter = [&](const Tagwood::Tag& tag) {
        const int order = mode == FrameValueMode::firstValue ? 0 : tag.compare(*chosen, 0.0001);
        return mode == FrameValueMode::smallestValue ? order < 0 : order > 0;
    };
    for (int p = 0; p < block.nPositions(); ++p) {
        for (int t = 0; t < block.nTimePoints(); ++t) {
            const auto tag = block.info(p, t) ? layout.tagForGridPosition(id, unsigned(p), unsigned(t), 0) : nullptr;
            if (tag && !tag->isEmpty() && (!chosen || isBetter(*tag))) {
                chosen = tag;
            }
        }
    }
    if (chosen) {
        tree.setTag(id, chosen);
    }
}
