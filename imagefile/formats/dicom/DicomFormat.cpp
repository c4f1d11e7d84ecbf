#include "BasaltmoduleEntry.h"
#include "DicomModule.h"
#include "DicomTags.h"

#include "dcmtk/dcmdata/dcrledrg.h"
#include "dcmtk/dcmjpeg/djdecode.h"
#include "dcmtk/dcmjpls/djdecode.h"

namespace {

class DicomFormat : public BasaltmoduleEntry
{
public:
    DicomFormat() { BasaltaddModule(this); }
    ~DicomFormat() override
    {
        DcmRLEDecoderRegistration::cleanup();
        DJDecoderRegistration::cleanup();
        DJLSDecoderRegistration::cleanup();
    }

    int init() override
    {
        DcmRLEDecoderRegistration::registerCodecs();
        DJDecoderRegistration::registerCodecs();
        DJLSDecoderRegistration::registerCodecs();
        return BasaltmoduleEntry::init();
    }
    const char* getName() const override { return "DICOM"; }
    const char* getAliasList() const override { return "dcm dic"; }
    const char* getInfo() const override { return "DICOM images with their tags"; }
    const char* getCopyright() const override { return "Orvane"; }
    int getFlags() const override { return CanRead; }
    const int* getImageProps() const override { return nullptr; }
    const int* getFormatProps() const override { return nullptr; }

    /// Names are the dictionary's keywords, such as "PatientName".
    int getTagName(int tag, const char** name) const override
    {
        const Entry entry(DcmTagKey(Uint16(uint32_t(tag) >> 16), Uint16(tag)));
        if (!entry.found) {
            return kBasalterrTagNotFound;
        }
        *name = entry.found->getTagName();
        return 0;
    }
    int getTagByName(const char* name, int* tag) const override
    {
        DcmTag found;
        if (DcmTag::findTagFromName(name, found).bad()) {
            return kBasalterrTagNotFound;
        }
        if (tag) {
            *tag = int(uint32_t(found.getGTag()) << 16 | found.getETag());
        }
        return 0;
    }
    int getDefaultTagType(int tag, int* type, int* bits, int* moduleValue, int* formatType) const override
    {
        const Entry entry(DcmTagKey(Uint16(uint32_t(tag) >> 16), Uint16(tag)));
        if (!entry.found) {
            return kBasalterrTagNotFound;
        }
        const DicomTags::Type found = DicomTags::typeOf(entry.found->getEVR());
        *type = found.type;
        *bits = found.bits;
        *moduleValue = 0;
        *formatType = found.formatType;
        return 0;
    }
    BasaltmoduleBase* createModule() override { return new DicomModule; }
    void deleteModule(BasaltmoduleBase* module) override { delete module; }

private:
    /// A line of the dictionary, which stays the same meanwhile.
    struct Entry
    {
        explicit Entry(const DcmTagKey& key) : found(dcmDataDict.rdlock().findEntry(key, nullptr)) {}
        ~Entry() { dcmDataDict.rdunlock(); }
        const DcmDictEntry* const found;
    };
};

DicomFormat dicomFormat;

} // namespace
