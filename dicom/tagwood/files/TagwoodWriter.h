#pragma once

#include "TagwoodIOParameter.h"
#include "TagwoodMessage.h"

namespace Tagwood {

/// Writes DICOM files. Tagwood_OFFIS registers the one that create() copies.
class TAGWOOD_EXPORT Writer
{
public:
    Writer(const Writer&) = default;
    Writer& operator=(const Writer&) = default;
    virtual ~Writer() = default;
    /// Throws when the file could not be written whole.
    virtual void
    writeMessage(const boost::shared_ptr<const IOParameter>& parameters, boost::shared_ptr<Message> message) = 0;
    virtual boost::shared_ptr<Writer> cloneForDict(const boost::shared_ptr<const Dict>& dict) const = 0;

    static boost::shared_ptr<Writer> create(const boost::shared_ptr<const Dict>& dict);

protected:
    Writer() = default;
    explicit Writer(boost::shared_ptr<const Dict> dict) : _dict(std::move(dict)) {}

    boost::shared_ptr<const Dict> dict() const { return _dict; }

    static boost::shared_ptr<const Writer> prototype();
    static void setPrototype(boost::shared_ptr<const Writer> prototype);

private:
    static boost::shared_ptr<const Writer> _prototype;

    boost::shared_ptr<const Dict> _dict;
};
} // namespace Tagwood
