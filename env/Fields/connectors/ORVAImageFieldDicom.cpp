// The DICOM tags of an image field's image.

#include "ORVAImageField.h"

#include "ORVAMessage.h"

#include "kxCAPI.h"
#include "kxDicomTree.h"
#include "kxUtilsAPI.h"
#include "TagwoodException.h"

#include <iostream>

namespace {

using TagPointer = boost::shared_ptr<const Tagwood::Tag>;

/// What read returns, or an empty result when the DICOM library can't give it.
template <class Read> auto orEmpty(Read read) -> decltype(read())
{
    // Only exceptions of the DICOM library are turned into an empty result, such as a null tag or
    // a null string; others pass through to the caller.
    try {
        return read();
    } catch (const Tagwood::Exception&) {
        return {};
    }
}

/// Null when the image has no such tag.
TagPointer findDicomTag(const boost::shared_ptr<const Tagwood::Tree>& tree, const QString& name)
{
    if (!tree) {
        return TagPointer();
    }
    // The name goes through Latin-1, so characters outside it do not survive. The stated return
    // type lets orEmpty() give a null pointer if the lookup throws.
    return orEmpty([&]() -> TagPointer { return tree->getTag(name.toLatin1().toStdString(), Tagwood::ALL_TAGS); });
}

TagPointer
findDicomTagByKey(const boost::shared_ptr<const Tagwood::Tree>& tree, const QString& key, const char* complaint)
{
    if (!tree) {
        return TagPointer();
    }
    Tagwood::TagId id;
    // A key that cannot be parsed is logged with the caller's complaint. Without a tree the
    // function has already returned, so then a malformed key goes unreported.
    if (!kx::getTagIdByATString(key.toLatin1().toStdString(), id)) {
        (orvaError("ORVAImageField") << complaint).escaped(key);
        return TagPointer();
    }
    return orEmpty([&]() -> TagPointer { return tree->getTag(id, Tagwood::ALL_TAGS); });
}

} // namespace

boost::shared_ptr<const Tagwood::Tree> ORVAImageField::getDicomTree()
{
    void* const image = getInputKXField();
    if (!image) {
        return {};
    }
    const void* extension = nullptr;
    const char* const type = kx::DicomTreeImagePropertyExtension::getClassTypeId()->getName();
    // Any code but 0 is a failure: it is written to std::cerr and gives a null tree, which the
    // find functions accept. A missing image gives the same result without a message.
    if (const int code = KXImageGetFirstImagePropertyExtensionByType(image, type, &extension)) {
        std::cerr << "Failed to get dicom image property extension (" << KXGetErrorCodeDescription(code) << ")"
                  << std::endl;
        return {};
    }
    return kx::getDicomTreeFromImagePropertyExtension(static_cast<const kx::ImagePropertyExtension*>(extension));
}

QString ORVAImageField::getDicomTagValueByName(const QString& name)
{
    const TagPointer tag = findDicomTag(getDicomTree(), name);
    // The string is null both when the tag is missing and when its text cannot be given.
    return tag ? orEmpty([&] { return QString::fromStdString(tag->toString()); }) : QString();
}

QString ORVAImageField::getDicomTagValueByKey(const QString& name)
{
    const TagPointer tag = findDicomTagByKey(getDicomTree(), name, "Got an invalid tag id from at string: ");
    // Index 0 asks for the first value only, unlike the lookup by name, which takes the text of
    // the whole tag.
    return tag ? orEmpty([&] { return QString::fromStdString(tag->toString(0)); }) : QString();
}

QVariantMap ORVAImageField::getDicomTagByName(const QString& name)
{
    return createMapFromTag(findDicomTag(getDicomTree(), name));
}

QVariantMap ORVAImageField::getDicomTagByKey(const QString& name)
{
    return createMapFromTag(findDicomTagByKey(getDicomTree(), name, "Failed to get tag id by at string: "));
}

QVariantMap ORVAImageField::createMapFromTag(const boost::shared_ptr<const Tagwood::Tag>& tag)
{
    using namespace Tagwood;

    if (!tag) {
        // Always holds "valid", so a caller can test this one entry before it looks for others.
        return {{QStringLiteral("valid"), 0}};
    }
    const Vr vr = tag->info().vr();
    // Signed and unsigned types both count as integers, and every integer type is also numeric.
    const bool isInteger = isType(vr, VRC_INT) || isType(vr, VRC_UINT);
    const bool isNumeric = isInteger || isType(vr, VRC_DOUBLE);
    QVariantMap map;
    try {
        map[QStringLiteral("stringValue")] = QString::fromStdString(tag->toString());
        map[QStringLiteral("valid")] = 1;
        map[QStringLiteral("vr")] = QString::fromStdString(toString(vr));
        map[QStringLiteral("isString")] = isType(vr, VRC_STRING);
        map[QStringLiteral("isNumeric")] = isNumeric;
        map[QStringLiteral("isInteger")] = isInteger;
        // Texts and other non-numeric types end here, without "value" and "values".
        if (!isNumeric) {
            return map;
        }
        const auto number = [&](unsigned index) {
            // The QVariant holds an integer or a double according to the tag's type, so integers
            // are not turned into floating point.
            return isInteger ? QVariant(tag->toInt(index)) : QVariant(tag->toDouble(index));
        };
        const QVariant first = number(0);
        QVariantList values;
        for (unsigned i = 0; i < tag->numberOfValues(); ++i) {
            values.append(number(i));
        }
        // Entered only after all numbers were read: if one of them throws, both entries are
        // missing and no partial list is returned, while the entries made before stay.
        map[QStringLiteral("value")] = first;
        map[QStringLiteral("values")] = values;
    } catch (const Exception&) {
        // The tag holds no text or no number; the map tells what there is.
    }
    return map;
}
