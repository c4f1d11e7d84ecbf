#pragma once

#include "BasaltblockCounter.h"
#include "BasaltblockReorder.h"
#include "BasaltcolorConversion.h"
#include "BasaltMemory.h"
#include "BasaltmoduleBase.h"
#include "BasaltmoduleEntry.h"

/// Gives a format module's instance back to the entry that made it.
struct BasaltDeleteModule
{
    BasaltmoduleEntry* entry = nullptr;
    void operator()(BasaltmoduleBase* module) const { entry->deleteModule(module); }
};
using BasaltModulePointer = std::unique_ptr<BasaltmoduleBase, BasaltDeleteModule>;

/// One image file that is being read or written: the file, its parameter sets and the format module between them.
///
/// Arrays have an entry for each image dimension and one for the planes.
class BasaltimageIO : public BasaltbaseClass
{
public:
    using Ints = BasaltVector<int>;

    BasaltimageIO() : BasaltbaseClass(ImageIO) {}
    ~BasaltimageIO() override;

    int openRead(Basalthandle file, Basalthandle imageSet, Basalthandle formatSet);
    /// Chooses the module; the file is opened by writeHeader.
    int prepareWrite(Basalthandle file, Basalthandle imageSet, Basalthandle formatSet);
    int writeHeader();
    /// Finishes and closes the file. The first error counts.
    int end();
    /// For images that were opened by a file name alone: sets and file go with the image.
    void ownObjects() { _ownsObjects = true; }

    int setBufferLayout(bool isRandom, const int* blockSize, const int* strides);
    int getBufferLayout(bool isRandom, int* blockSize, int* strides, int* order);
    int transferBlock(void* data, const int* position, const int* size);
    /// Null for the whole image.
    int transferImage(void* data, const int* size, const int* strides);
    int getNextBlockPos(int* position) const;

    BasaltmoduleEntry* entry() const { return _module.get_deleter().entry; }
    BasaltmoduleBase* module() const { return _module.get(); }
    /// Runs a call on the image: its error, or else the condition that the module noted meanwhile.
    template <class Work> int run(const Work& work)
    {
        if (_module) {
            _module->clearCondition();
        }
        _lastCondition = 0;
        const int error = Basaltguard(work);
        takeCondition();
        return error ? error : _lastCondition;
    }

private:
    struct CopiedTag
    {
        int tag;
        void* data;
    };

    int checkParsets(Basalthandle file, Basalthandle imageSet, Basalthandle formatSet, int accessMode, int accessError);
    int loadProperties();
    int checkMinMax(int dataType, int bitDepth) const;
    int readTagList();
    int copyBaseTags();
    int copyBaseTag(BasaltmoduleBase& base, int tag, BasaltVector<BasalttagDirEntry>& entries);
    void removeCopiedTags();
    void takeCondition();
    void release();

    int queryModule(bool isRandom, Ints& blockSize, Ints& strides, Ints& order) const;
    int chooseUnit(Ints& unit, Ints& unitStrides, const Ints& callerBlock) const;
    int applyLayout(bool isRandom, const Ints& blockSize, Ints unit, Ints unitStrides);
    bool fits(const int* start, const int* size, const Ints& unit, const Ints& order, bool isRandom) const;
    bool canStartAgain() const;
    int64_t unitCount(int dimension) const;
    int64_t totalUnits() const;
    int64_t indexOf(const int* position) const;
    int transferUnit(char* address);

    bool _isWriting = false;
    bool _isHeaderWritten = false;
    bool _isFileOpened = false;
    bool _ownsObjects = false;
    Basalthandle _imageSet = nullptr;
    Basalthandle _formatSet = nullptr;
    BasaltfileHandleBase* _file = nullptr;
    BasaltModulePointer _module;
    std::unique_ptr<BasaltcolorConversion> _colorConversion;
    int _lastCondition = 0;
    int _writeError = 0; ///< of the first block that failed: the file is of no use then
    BasaltVector<CopiedTag> _copiedTags;

    Ints _extents; ///< empty when no blocks can be transferred
    int _sampleSize = 0;
    bool _isRandom = false;
    Ints _bufferStrides, _unitStrides;
    BasaltblockCounter _counter;
    std::unique_ptr<BasaltblockReorder> _reorder;
    int64_t _nextUnit = 0;
    int64_t _unitsWritten = 0;
};
