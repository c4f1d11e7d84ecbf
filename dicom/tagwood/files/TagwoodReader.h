#pragma once

#include "TagwoodIOParameter.h"
#include "TagwoodMessage.h"

namespace Tagwood {

/// Reads DICOM files. Tagwood_OFFIS registers the one that create() copies.
class TAGWOOD_EXPORT Reader
{
public:
    Reader(const Reader&) = default;
    Reader& operator=(const Reader&) = default;
    virtual ~Reader() = default;
    /// Throws when the file is no readable DICOM file.
    virtual boost::shared_ptr<Message> readMessage(const boost::shared_ptr<const IOParameter>& parameters) = 0;
    /// For many files of one kind, with parameters that differ in the name alone. Tags that are equal in this file and
    /// the one before may be the same objects, so none of them is to be changed. The tree is the caller's.
    virtual boost::shared_ptr<Message> readSimilar(const boost::shared_ptr<const IOParameter>& parameters)
    {
        return readMessage(parameters);
    }
    virtual boost::shared_ptr<Reader> cloneForDict(const boost::shared_ptr<const Dict>& dict) const = 0;

    boost::shared_ptr<const Dict> dict() const { return _dict; }

    static boost::shared_ptr<Reader> create(const boost::shared_ptr<const Dict>& dict);

protected:
    Reader() = default;
    explicit Reader(boost::shared_ptr<const Dict> dict) : _dict(std::move(dict)) {}

    static boost::shared_ptr<Reader>
    create(const boost::shared_ptr<const Reader>& prototype, const boost::shared_ptr<const Dict>& dict);
    static boost::shared_ptr<const Reader> prototype();
    static void setPrototype(boost::shared_ptr<const Reader> prototype);

private:
    static boost::shared_ptr<const Reader> _prototype;

    boost::shared_ptr<const Dict> _dict;
};
} // namespace Tagwood
