/*
 * Keeps the registered objects, asks them which labels they claim and mixes their own tables into
 * one table per label, which colours the picture of the whole volume. The position of an object in
 * _objects is its number, and the two find methods and the mixing share the same label queries.
 * draw needs a volume from setData; it passes the current pointers, the mask and the mixed tables
 * to the one renderer held here. Only unregistering marks the mix as stale, so after other changes
 * to labels or colours a caller has to run updateSuperLut.
 */
#include "gnMultiRen.h"

#include "gnAllocate.h"
#include "gnMulti.h"

#include <climits>

namespace {

// Both out pointers must be valid, since they are written without a test. An empty list gives null
// and 0, and the copy then touches nothing.
void handOverNumbers(const std::vector<unsigned>& numbers, unsigned** array, unsigned* count)
{
    *array = numbers.empty() ? nullptr : new unsigned[numbers.size()];
    std::copy(numbers.begin(), numbers.end(), *array);
    *count = unsigned(numbers.size());
}

template <typename Visit> void forEachLabelOf(const gnMulti& object, Visit visit)
{
    int* labels;
    int count;
    object.getSegmentIndices(&labels, &count);
    std::for_each_n(labels, count, [&](int label) { visit(unsigned(label)); });
}

} // namespace

gnMultiRen::gnMultiRen(
    const uint16_t* volume, const uint16_t* labels, uint16_t* maskWords, unsigned sizeX, unsigned sizeY, unsigned sizeZ)
{
    // The qualified name makes it plain that this class's version runs: during construction a
    // virtual call would not reach an override in a derived class either.
    gnMultiRen::setData(volume, labels, maskWords, sizeX, sizeY, sizeZ);
}

// Settings

void gnMultiRen::setData(
    const uint16_t* volume, const uint16_t* labels, uint16_t* maskWords, unsigned sizeX, unsigned sizeY, unsigned sizeZ)
{
    _volume = volume;
    _labels = labels;
    _maskWords = maskWords;
    _size = {int(sizeX), int(sizeY), int(sizeZ)};
    ++_dataStamp;
    gnAllocateOrExit("Error in gnMultiRen::setData: could not allocate memory.", [&] {
        // The undo object works directly on the caller's words, so it is rebuilt with each new
        // volume and dropped when there are no words. A pointer from getMaskUndo is invalid after
        // this.
        _mask = maskWords ? std::make_unique<gnMaskUndo>(sizeX, sizeY, sizeZ, maskWords, 0) : nullptr;
    });
}

void gnMultiRen::getData(
    const uint16_t** volume, const uint16_t** labels, uint16_t** maskWords, unsigned* sizeX, unsigned* sizeY,
    unsigned* sizeZ) const
{
    gnStore(volume, _volume);
    gnStore(labels, _labels);
    gnStore(maskWords, _maskWords);
    gnStoreEach({sizeX, sizeY, sizeZ}, _size);
}

void gnMultiRen::setLuts(gnLookUpTable9**, unsigned)
{
    std::fputs("Warning: gnMultiRen::setLuts is not functional.\n", stderr);
}

void gnMultiRen::getLuts(gnLookUpTable9*** tables, unsigned* count) const
{
    std::fputs("Warning: gnMultiRen::getLuts is not functional.\n", stderr);
    // The outputs are still set, so that a caller who ignores the warning finds an empty list and
    // not uninitialised values.
    gnStore(tables, nullptr);
    gnStore(count, 0);
}

void gnMultiRen::setSubVolume(unsigned x1, unsigned x2, unsigned y1, unsigned y2, unsigned z1, unsigned z2)
{
    _subVolume = {x1, x2, y1, y2, z1, z2};
}

void gnMultiRen::getSubVolume(unsigned* x1, unsigned* x2, unsigned* y1, unsigned* y2, unsigned* z1, unsigned* z2) const
{
    gnStoreEach({x1, x2, y1, y2, z1, z2}, _subVolume);
}

void gnMultiRen::setQuality(float quality)
{
    // What is not a number fails the comparison and becomes 0. It also differs from the stored
    // value below, so it is reported like -1 (stored as 0) or 1.5 (stored as 1).
    _quality = quality > 0 ? std::min(quality, 1.0f) : 0;
    if (_quality != quality) {
        std::fputs("Warning in gnMultiRen::setQuality: quality value out of range\n", stderr);
    }
}

// Objects and their labels

void gnMultiRen::_registerMulti(gnMulti* object)
{
    // An object entered twice would count twice in each mean, and _unregisterMulti, which erases
    // one entry, would leave a pointer to it behind.
    if (std::count(_objects.begin(), _objects.end(), object)) {
        std::fprintf(
            stderr, "Warning:gnMultiRen::_registerMulti: object %p with id #%d already registerd\n",
            static_cast<void*>(object), object->getId());
        return;
    }
    gnAllocateOrExit("gnMutiRen::_registerMulti: Not enough memory.", [&] { _objects.push_back(object); });
}

void gnMultiRen::_unregisterMulti(gnMulti* object)
{
    if (const auto found = std::find(_objects.begin(), _objects.end(), object); found != _objects.end()) {
        // Objects behind the erased one move down, so numbers obtained earlier from
        // findSegsForIndex no longer fit. The mixing itself waits for the next draw, so removing
        // many objects costs one rebuild.
        _objects.erase(found);
        _isSuperLutStale = true;
    }
}

std::vector<unsigned> gnMultiRen::claimantsOf(unsigned label) const
{
    std::vector<unsigned> claimants;
    for (unsigned number = 0; number < _objects.size(); ++number) {
        forEachLabelOf(*_objects[number], [&](unsigned claimed) {
            if (claimed == label) {
                claimants.push_back(number);
            }
        });
    }
    return claimants;
}

std::vector<unsigned> gnMultiRen::claimedFlags() const
{
    std::vector<unsigned> flags;
    for (const gnMulti* object : _objects) {
        forEachLabelOf(*object, [&](unsigned label) {
            // Grows the array only as far as the largest label seen: labels 2 and 5 give six
            // entries, 0 0 1 0 0 1.
            flags.resize(std::max<size_t>(flags.size(), label + 1));
            flags[label] = 1;
        });
    }
    // A claim on label 0 alone leaves one entry and is reported as no claims at all.
    return flags.size() > 1 ? flags : std::vector<unsigned>();
}

void gnMultiRen::findSegsForIndex(unsigned label, unsigned** objects, unsigned* count) const
{
    gnAllocateOrExit("gnMutiRen::findSegsForIndex: Not enough memory.", [&] {
        handOverNumbers(claimantsOf(label), objects, count);
    });
}

void gnMultiRen::findAllSegIndices(unsigned** flags, unsigned* count) const
{
    gnAllocateOrExit(
        "gnMutiRen::findAllSegIndices: Not enough memory.", [&] { handOverNumbers(claimedFlags(), flags, count); });
}

void gnMultiRen::updateSuperLut()
{
    // The loop below visits claimed labels only, so without this reset a label that lost its last
    // object would keep its old colours.
    _superLut.resetPointers();
    const std::vector<unsigned> flags = claimedFlags();
    for (unsigned label = 0; label < flags.size(); ++label) {
        if (flags[label]) {
            updateSuperLut(label);
        }
    }
    _isSuperLutStale = false;
}

void gnMultiRen::updateSuperLut(gnMulti* object)
{
    // Covers the labels the object claims now. A label it has just given up needs its own call or
    // a full rebuild.
    forEachLabelOf(*object, [this](unsigned label) { updateSuperLut(label); });
}

void gnMultiRen::updateSuperLut(unsigned label)
{
    // Rows are addressed with 16 bits. Without this test label 65536 would wrap to 0 in the cast
    // below and overwrite the background row.
    if (label > UINT16_MAX) {
        return;
    }
    auto mean = std::make_unique<gnLookUpTable16>();
    mean->multChannel(0, 0, 0, 0);
    const std::vector<unsigned> claimants = claimantsOf(label);
    for (unsigned number : claimants) {
        if (const gnLookUpTable16* table = _objects[number]->getLut(0)) {
            // The divisor counts all claimants, including those without a table. With four
            // claimants each table adds a quarter, and if one has none the sum stays at three
            // quarters.
            const float share = 1.0f / claimants.size();
            mean->addLut(*table, share, share, share, share);
        }
    }
    mean->makeRGBACopy();
    _superLut.setLut(uint16_t(label), mean.get(), label != 0);
    if (label == 0) {
        // Keeps the table of row 0 alive after this call. The move comes after setLut because mean
        // is null from here on, and the former background table is freed only once the row has its
        // new one.
        _backgroundTable = std::move(mean);
    }
}

// Drawing

void gnMultiRen::equip(gnGradRen& renderer)
{
    renderer.setData(_volume, _size.data());
    renderer.setSegVol(_labels, _size.data());
    renderer.setMask(activeMask());
    renderer.setGVCallback(gnGradRen::breakCheck, gnMulti::_breakCheckerCB2, this);
}

int gnMultiRen::step() const
{
    // Widened before multiplying, because the product of three sizes can exceed 32 bits.
    const uint64_t voxels = uint64_t(getSizeX()) * getSizeY() * getSizeZ();
    // Quality 1 gives step 1, 0.5 gives 16 and 0 gives 32. The loop then refines the step until at
    // least 16384 samples remain or the step is 1: a volume of 256 voxels a side at quality 0.5
    // goes from 16 down to 10, which leaves 16777.
    int n = int((1 - _quality) * 31 + 1);
    while (n > 1 && voxels / (n * n * n) < 16384) {
        --n;
    }
    return n;
}

short gnMultiRen::draw(int, short)
{
    if (!_active || !_volume) {
        return 0;
    }
    if (_isSuperLutStale) {
        updateSuperLut();
    }
    equip(_renderer);
    if (_subSetOn) {
        int bounds[6];
        for (int low = 0; low < 6; low += 2) {
            // The widened maximum is stored, so getSubVolume reports it after drawing: a range 10
            // to 10 becomes 10 to 11.
            _subVolume[low + 1] = std::max(_subVolume[low + 1], _subVolume[low] + 1);
            // The minimum stops one short of INT_MAX so that minimum plus one still fits an int,
            // which also keeps the bounds of the clamp below in order.
            bounds[low] = int(std::min<unsigned>(_subVolume[low], INT_MAX - 1));
            bounds[low + 1] = int(std::clamp<unsigned>(_subVolume[low + 1], bounds[low] + 1, INT_MAX));
        }
        _renderer.setSubSet(bounds[0], bounds[1], bounds[2], bounds[3], bounds[4], bounds[5]);
    }
    _renderer.setUserLut(&_superLut);
    return _renderer.draw(0, step(), step(), step());
}
