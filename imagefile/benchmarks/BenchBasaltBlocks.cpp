// Whole images between the layout of a format and that of a caller, against one memcpy of as many bytes.
// "Alone" is the conversion from memory to memory. "In blocks" is reading with the library's own small unit blocks,
// which takes a second pass: the format's copy of each block, standing for the file.

#include "MemoryFormat.h"
#include "Timing.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace {

const int width = 2048, height = 2048, planes = 3;

/// Copies whole rows, where the module of the tests takes one sample at a time.
class RowModule : public MemoryModule
{
public:
    explicit RowModule(MemoryImage*& image) : MemoryModule(image), _image(*image) {}

    int readBlock(void* data, const int* position, const int* size, const int* strides) override
    {
        // A block that is the whole image is still there from the last time.
        if (_image.unit[1] == height && std::exchange(_filled, data) == data) {
            return 0;
        }
        const bool isPlanar = _image.strides[2] > _image.strides[0];
        for (int64_t y = 0; y < size[1]; ++y) {
            for (int64_t plane = 0; plane < (isPlanar ? planes : 1); ++plane) {
                std::memcpy(
                    static_cast<char*>(data) + y * strides[1] + plane * strides[2],
                    &_image.data[size_t((position[1] + y) * _image.strides[1] + plane * _image.strides[2])],
                    size_t(_image.strides[1]));
            }
        }
        return 0;
    }

private:
    const MemoryImage& _image;
    void* _filled = nullptr;
};

struct RowFormat : MemoryFormat
{
    BasaltmoduleBase* createModule() override { return new RowModule(image); }
};

enum class Layout { Pixels, PaddedRows, Planes };

std::vector<int> stridesOf(Layout layout, int sample)
{
    if (layout == Layout::Planes) {
        return {sample, sample * width, sample * width * height};
    }
    return {sample * planes, sample * planes * width + (layout == Layout::PaddedRows ? 64 : 0), sample};
}

void measure(const char* title, int sample, Layout stored, Layout wanted)
{
    const std::vector<int> own = stridesOf(stored, sample), strides = stridesOf(wanted, sample);
    MemoryImage memory;
    memory.extents = {width, height, planes};
    memory.bits = sample * 8;
    memory.strides.assign(own.begin(), own.end());
    memory.data.assign(size_t(width) * height * planes * size_t(sample), 7);
    memory.unit = {width, 0, planes};
    memory.unitStrides = stored == Layout::Planes ? std::vector<int>{sample, own[1] * planes, own[1]} : own;
    RowFormat format;
    format.image = &memory;
    std::vector<unsigned char> buffer(memory.data.size() + 64 * height);

    const auto ratio = [&] {
        const MemoryFile file(kBasaltaccessRead);
        const int origin[3] = {};
        Basalthandle image = nullptr;
        int error = BasaltnewImageRead(&image, file.file, file.set, file.format);
        error |= BasaltsetBufferLayout(image, 0, memory.extents.data(), strides.data());
        const auto [ours, copy] = secondsOf(
            30, [&] { error |= BasaltreadImageBlock(image, buffer.data(), origin, memory.extents.data()); },
            [&] { std::memcpy(buffer.data(), memory.data.data(), memory.data.size()); });
        if (error | BasaltendImageRead(image)) {
            std::abort();
        }
        std::printf("%6.0f MB/s, %.2f of memcpy", double(memory.data.size()) / 1e6 / ours, copy / ours);
    };
    std::printf("%-22s %2d bits: in blocks ", title, sample * 8);
    ratio();
    if (stored != wanted) {
        memory.unit[1] = height;
        memory.unitStrides = own;
        std::printf("; alone ");
        ratio();
    }
    std::printf("\n");
}
} // namespace

int main()
{
    Basaltinit(kBasaltverLibrary);
    for (const int sample : {1, 2, 4}) {
        measure("same layout", sample, Layout::Pixels, Layout::Pixels);
        measure("padded rows", sample, Layout::Pixels, Layout::PaddedRows);
        measure("planar to interleaved", sample, Layout::Planes, Layout::Pixels);
        measure("interleaved to planar", sample, Layout::Pixels, Layout::Planes);
    }
}
