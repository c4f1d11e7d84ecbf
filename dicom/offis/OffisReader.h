/*
 * Declares the reader that turns DICOM files into messages, either whole or with tags taken over
 * from a file that readSimilar() read before. That makes a reader stateful: similar files gain
 * only when they go through the same object, and not on two threads at once.
 */
#pragma once

#include "TagwoodReader.h"

#include <memory>

class DicomInput;

namespace Tagwood_OFFIS {

class OffisHeader;
class SharedInfos;

/// Reads DICOM files through DCMTK. The elements of group 0002 become tags too.
class OffisReader : public Tagwood::Reader
{
public:
    OffisReader();
    OffisReader(const boost::shared_ptr<const Tagwood::Dict>& dict, const boost::shared_ptr<SharedInfos>& infos);

    boost::shared_ptr<Tagwood::Message>
    readMessage(const boost::shared_ptr<const Tagwood::IOParameter>& parameters) override;
    boost::shared_ptr<Tagwood::Message>
    readSimilar(const boost::shared_ptr<const Tagwood::IOParameter>& parameters) override;
    boost::shared_ptr<Tagwood::Reader> cloneForDict(const boost::shared_ptr<const Tagwood::Dict>& dict) const override;

    static void registerPrototype();

private:
    boost::shared_ptr<Tagwood::Message>
    read(const std::shared_ptr<DicomInput>& input, const Tagwood::IOParameter& parameters) const;

    // cloneForDict() hands it on, so clones use the same table.
    boost::shared_ptr<SharedInfos> _infos;
    /// What readSimilar() read last.
    boost::shared_ptr<const OffisHeader> _last;
};
} // namespace Tagwood_OFFIS
