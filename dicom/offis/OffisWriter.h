#pragma once

#include "TagwoodWriter.h"

namespace Tagwood_OFFIS {

/// Writes DICOM files through DCMTK, with a new group 0002 and the message's character set.
class OffisWriter : public Tagwood::Writer
{
public:
    OffisWriter() = default;
    explicit OffisWriter(const boost::shared_ptr<const Tagwood::Dict>& dict) : Writer(dict) {}

    void writeMessage(
        const boost::shared_ptr<const Tagwood::IOParameter>& parameters,
        boost::shared_ptr<Tagwood::Message> message) override;
    boost::shared_ptr<Tagwood::Writer> cloneForDict(const boost::shared_ptr<const Tagwood::Dict>& dict) const override;

    static void registerPrototype();
};
} // namespace Tagwood_OFFIS
