#pragma once

#include "BasaltmoduleBase.h"
#include "DicomInput.h"
#include "DicomPixels.h"

#include <deque>
#include <memory>
#include <vector>

/// One DICOM file: its image frame by frame, and its tags.
class DicomModule : public BasaltmoduleBase
{
public:
    int checkWriteParsets() override { return kBasalterrNotSupported; }
    int getWriteBlockLayout(bool, int*, int*, int*) override { return kBasalterrNotSupported; }
    int writeHeader() override { return kBasalterrNotSupported; }
    int writeBlock(const void*, const int*, const int*, const int*) override { return kBasalterrNotSupported; }
    int endWrite() override { return kBasalterrNotSupported; }

    int readHeader() override;
    int getReadBlockLayout(bool isRandom, int* blockSize, int* strides, int* order) override;
    int readBlock(void* data, const int* position, const int* size, const int* strides) override;
    int endRead() override { return 0; }

    int getTagList(const BasaltrootPath* path, int capacity, int* count, int* tags, int flag) override;
    int getTagSize(
        const BasaltrootPath* path, int tag, int* count, int* type, int* bits, int* moduleValue,
        int* formatType) override;
    int getTagData(const BasaltrootPath* path, int tag, int size, int* done, void* buffer) override;
    int readTagDirEntries(const BasaltrootPath* path, int capacity, int* count, BasalttagDirEntry* entries) override;

private:
    bool isDicom();
    std::shared_ptr<DicomInput> excerpt();
    DcmFileFormat& fileWith(const BasaltrootPath* path, int tag);
    DcmFileFormat& wholeFile();
    BasalttagDirEntry entryOf(DcmElement& element) const;

    std::shared_ptr<DicomInput> _input;
    std::unique_ptr<DcmFileFormat> _file;
    /// Ids of tags at the top that _file lacks, in ascending order.
    std::vector<uint32_t> _leftOut;
    /// Read when somebody asks for tags that _file lacks.
    std::unique_ptr<DcmFileFormat> _wholeFile;
    DicomPixels _pixels;
    int _imageError = 0; ///< why only the tags can be read
    bool _isSigned = false;
    /// The values that directory entries point to.
    std::deque<std::string> _values;
};
