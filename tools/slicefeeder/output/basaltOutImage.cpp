#include "basaltOutImage.h"

#include "runOptions.h"

#include <utility>

int basaltOutImage::open(const std::string& fileName, Basalthandle imageSet, const int* stride, int compression)
{
    const int error = start(fileName, imageSet, stride, compression);
    if (error) {
        close();
    }
    return error;
}

int basaltOutImage::start(const std::string& fileName, Basalthandle imageSet, const int* stride, int compression)
{
    int dimensions = 0;
    _blockSize = {0, 0, 1, 1};
    int error = BasaltgetImageSizeN(imageSet, 2, &dimensions, _blockSize.data());
    if (!error) {
        error =
            dimensions > 3 ? kBasalterrBadDimension : BasaltgetImagePlanes(imageSet, &_blockSize[size_t(dimensions)]);
    }
    if (!error) {
        error = BasaltnewFileByName(&_file, fileName.c_str(), kBasaltaccessWrite);
    }
    if (!error) {
        error = chooseFormat(compression);
    }
    if (!error) {
        error = BasaltnewImageWrite(&_writer, _file, imageSet, _formatSet);
    }
    if (!error) {
        error = BasaltsetBufferLayout(_writer, 0, _blockSize.data(), stride);
    }
    return error ? error : BasaltwriteImageHeader(_writer);
}

int basaltOutImage::chooseFormat(int compression)
{
    const int tileSize = 128;
    const int planesSideBySide = 1;
    int error = BasaltmakeFormatParset(&_formatSet, "TIFF");
    if (!error && compression != runOptions::defaultCompression) {
        error = BasaltsetIntProperty(_formatSet, Basaltcode("Comp"), compression);
    }
    if (!error && _blockSize[0] >= tileSize && _blockSize[1] >= tileSize) {
        error = BasaltsetIntVProperty(_formatSet, Basaltcode("PgSz"), 2, tileSize, tileSize);
    }
    return error ? error : BasaltsetIntProperty(_formatSet, Basaltcode("PCnf"), planesSideBySide);
}

int basaltOutImage::writeSlice(int index, const void* data)
{
    const int position[] = {0, 0, index, 0};
    return BasaltwriteImageBlock(_writer, data, position, _blockSize.data());
}

int basaltOutImage::close()
{
    int firstError = 0;
    const auto release = [&](Basalthandle& handle, int (*function)(Basalthandle)) {
        const int error = handle ? function(std::exchange(handle, nullptr)) : 0;
        firstError = firstError ? firstError : error;
    };
    release(_writer, BasaltendImageWrite);
    release(_file, BasaltcloseDeleteFile);
    release(_formatSet, BasaltdeleteFormatParset);
    return firstError;
}
