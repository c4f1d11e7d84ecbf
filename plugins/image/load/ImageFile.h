#pragma once

#include "Basalt.h"
#include "ImageTags.h"

#include <stdexcept>
#include <string>
#include <vector>

namespace kx {

/// One image file that is open for reading.
class ImageFile : public ImageTags
{
public:
    /// Where 0 is the brightest value, voxels are inverted unless they are DICOM's or asked for as stored.
    enum Use { ForTags, ForVoxels, ForStoredVoxels };

    /// Says what is wrong with a file, and has the image file library's code for it.
    struct Error : std::runtime_error
    {
        Error(const std::string& file, int errorCode)
            : std::runtime_error(file + ": " + reasonOf(errorCode)), code(errorCode)
        {
        }
        /// In the words of a user.
        static std::string reasonOf(int errorCode);
        int code;
    };

    /// Throws an Error.
    explicit ImageFile(const std::string& name, Use use = ForVoxels);
    ImageFile(const ImageFile&) = delete;
    ImageFile& operator=(const ImageFile&) = delete;
    ~ImageFile() override;

    const std::string& name() const override { return _name; }
    const FileIdentity& identity() const override { return _identity; }
    bool isDicom() const;
    /// The file has pages that are no part of the image, or fewer than it announces.
    bool isIncomplete() const { return _isIncomplete; }
    int width() const { return _extents[0]; }
    int height() const { return _extents[1]; }
    int frames() const override { return _extents[2]; }
    int planes() const { return _planes; }
    /// The kernel's number for it.
    int voxelType() const { return _voxelType; }
    /// What the frames are that don't tell their places themselves: all slices of a time, then all times of a channel.
    struct Axes
    {
        int slices;
        int times;
        int channels;
    };
    Axes axes() const;
    /// Along x and y, which are 1 where the file doesn't say, and along z if it says so.
    std::vector<float> voxelSize() const;

    bool hasFunctionalGroups() const override { return _hasFunctionalGroups; }
    std::vector<float> numbers(int tag, const std::vector<int>& path = {}) const override;
    std::string text(int tag, const std::vector<int>& path = {}) const override;

    /// The planes come one after another. Throws like the constructor.
    void readFrame(int frame, void* voxels);

private:
    void open(Use use);
    int describe(Use use);
    int prepareReading();
    void close();
    void unpackBits(unsigned char* voxels) const;
    [[noreturn]] void fail(int error) const;

    /// Calls the function with the innermost item, or with null when there is none.
    template <class Function> void withItem(const std::vector<int>& path, const Function& function) const;

    const std::string _name;
    const FileIdentity _identity;
    Basalthandle _imageSet = nullptr, _formatSet = nullptr, _file = nullptr, _image = nullptr;
    int _dimensions = 0;
    int _extents[3] = {1, 1, 1};
    int _planes = 1;
    int _bitDepth = 8;
    int _voxelType = 1;
    bool _isIncomplete = false;
    bool _hasFunctionalGroups = false;
    /// Describes one frame that is to be inverted; null otherwise.
    Basalthandle _inverted = nullptr;
};

} // namespace kx
