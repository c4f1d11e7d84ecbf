#include "sortKey.h"

#include "dicomTags.h"
#include "messages.h"
#include "tagHelpers.h"

#include <boost/make_shared.hpp>

namespace {

boost::shared_ptr<const Tagwood::Tag> withBinaryNumbers(const Tagwood::Tag& tag)
{
    static const auto real =
        boost::make_shared<const Tagwood::TagInfo>(Tagwood::TagId(), "", Tagwood::FD, std::pair(0, 0));
    static const auto whole =
        boost::make_shared<const Tagwood::TagInfo>(Tagwood::TagId(), "", Tagwood::SL, std::pair(0, 0));
    const Tagwood::Vr vr = tag.info().vr();
    if (vr != Tagwood::DS && vr != Tagwood::IS) {
        return nullptr;
    }
    const auto numbers = boost::make_shared<Tagwood::Tag>(vr == Tagwood::DS ? real : whole);
    for (uint32_t i = 0; i < tag.numberOfValues(); ++i) {
        if (tag.isNull(i)) {
            return nullptr;
        }
        if (vr == Tagwood::DS) {
            numbers->addValue(tag.toDouble(i));
        } else {
            numbers->addValue(tag.toInt(i));
        }
    }
    return numbers;
}

int compareTagValues(const sortKey& one, const sortKey& other)
{
    if (one.tag == other.tag) {
        return 0;
    }
    if (!one.tag || !other.tag) {
        return one.tag ? 1 : -1;
    }
    const double tolerance = 0.0001;
    try {
        return one.numbers && other.numbers ? one.numbers->compare(*other.numbers, tolerance)
                                            : one.tag->compare(*other.tag, tolerance);
    } catch (const Tagwood::Exception& exception) {
        report(exception);
        return 0;
    }
}

} // namespace

sortKey::sortKey(uint32_t rule, slicefeederInfo& record_, const sortKey* before) : record(&record_)
{
    if (rule != dicomTags::slicefeederAxialDist) {
        tag = findTag(record->tags(), rule);
    }
    if (tag) {
        numbers = before && before->tag == tag ? before->numbers : withBinaryNumbers(*tag);
    }
}

int compareByTag(uint32_t rule, double tolerance, const sortKey& one, const sortKey& other)
{
    if (rule == dicomTags::slicefeederAxialDist) {
        const double distance = one.record->lateralDistance();
        const double otherDistance = other.record->lateralDistance();
        return distance < otherDistance - tolerance ? -1 : distance > otherDistance + tolerance ? 1 : 0;
    }
    if (rule == dicomTags::ImageOrientationPatient && one.record->isOrientedLike(*other.record)) {
        return 0;
    }
    return compareTagValues(one, other);
}
