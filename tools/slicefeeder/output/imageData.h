#pragma once

#include "basaltImage.h"
#include "blockInfo.h"

#include <array>
#include <functional>
#include <optional>

class basaltOutImage;

/// Writes the pixels of one block as a TIFF file with a page for each frame. The first slice says what all are like.
class imageData
{
public:
    /// What a stored value means: value * slope + intercept.
    struct Rescale
    {
        /// Nothing unless the record has both. A slope of 0 would say nothing of the value, and is none.
        static std::optional<Rescale> of(const slicefeederInfo& record);
        bool operator==(const Rescale& other) const { return slope == other.slope && intercept == other.intercept; }

        double slope;
        double intercept;
    };

    /// What goes wrong, here and later, is printed and counted in `problems`.
    imageData(const blockInfo& block, int verbosity, problemCount& problems);
    imageData(const imageData&) = delete;
    imageData& operator=(const imageData&) = delete;
    ~imageData();

    /// Comes before composeTiff(). An image that measures the range of values also brings all slices to the rescale of
    /// the first, unless that would change what a value means. False when the image cannot be written.
    bool prepare(bool measures);
    /// Writes `outname` + ".tif", which gets its name last of all. False when there is no whole file. A slice that
    /// cannot be decoded is an error, but leaves a whole file.
    bool composeTiff(const std::string& outname, int compression, const std::function<void()>& beforeItAppears);

    int nFrames() const { return _nFrames; }
    int imgmin() const { return _imgmin; }
    int imgmax() const { return _imgmax; }
    /// The record to whose rescale pixels of others were converted; null when none were.
    const slicefeederInfo* rescaledTo() const { return _rescales == Rescales::Common ? _reference : nullptr; }
    /// Without the tags of each slice its values mean nothing.
    bool hasOwnRescales() const;

private:
    enum class Rescales { Equal, Common, Own };

    /// What must be the same in all files of a block.
    struct Shape
    {
        bool operator==(const Shape& other) const;

        int ndim = 4;
        std::array<int, 4> size{0, 0, 1, 0}; ///< x, y, frames, planes
        int dataType = 0;
        int sampleSize = 0;
    };

    bool check(int code, const char* call, sourceLocation location = {});
    bool refuse(const char* reason);
    bool describe();
    Shape shapeOf(const basaltImage& file);
    void copyDescription(const basaltImage& file);
    bool layOut();
    bool isWritable();
    bool clearBuffer();
    void compareRescales();
    bool writeFrames(basaltOutImage& outImage);
    bool loadSlice(int p, int t);
    bool bringToReference(const slicefeederInfo& record);
    void measure();
    template <typename Function> auto withSamples(Function function) const;
    void finishRange();

    const blockInfo& _block;
    const int _verbosity;
    problemCount& _problems;
    int _nFrames;
    bool _isDescribed = false;
    bool _measures = false;
    Shape _shape;
    Basalthandle _imgparset = nullptr;
    Basalthandle _fmtparset = nullptr;
    /// Of the buffer, as the library wants them: for each dimension of a file, then for the planes.
    std::array<int, 4> _size{};
    std::array<int, 4> _stride{};
    size_t _frameBytes = 0;
    /// All frames of one file.
    std::unique_ptr<char, void (*)(void*)> _buffer{nullptr, std::free};
    int _imgmin = 0;
    int _imgmax = -1;
    /// The first record with a rescale.
    const slicefeederInfo* _reference = nullptr;
    Rescales _rescales = Rescales::Equal;
};
