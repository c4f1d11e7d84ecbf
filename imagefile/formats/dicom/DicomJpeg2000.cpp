#include "DicomJpeg2000.h"

#include <openjpeg.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <string_view>

namespace {

const std::string_view codeStreamStart("\xff\x4f\xff\x51", 4);
/// The standard forbids this wrapping, but archives use it.
const std::string_view containerStart("\0\0\0\x0cjP  ", 8);

bool beginsWith(std::string_view bytes, std::string_view start)
{
    return bytes.substr(0, start.size()) == start;
}

/// Bytes in memory as OpenJPEG reads them.
class MemoryStream
{
public:
    explicit MemoryStream(std::string_view bytes) : _bytes(bytes)
    {
        if (!_stream) {
            throw std::bad_alloc();
        }
        opj_stream_set_user_data(get(), this, nullptr);
        opj_stream_set_user_data_length(get(), bytes.size());
        opj_stream_set_read_function(get(), read);
        opj_stream_set_seek_function(get(), seek);
        opj_stream_set_skip_function(get(), skip);
    }
    opj_stream_t* get() const { return _stream.get(); }

private:
    static OPJ_SIZE_T read(void* buffer, OPJ_SIZE_T size, void* user)
    {
        MemoryStream& self = *static_cast<MemoryStream*>(user);
        const size_t count = self._bytes.copy(static_cast<char*>(buffer), size, self._position);
        self._position += count;
        return count ? count : OPJ_SIZE_T(-1);
    }
    static OPJ_BOOL seek(OPJ_OFF_T position, void* user)
    {
        MemoryStream& self = *static_cast<MemoryStream*>(user);
        if (position < 0 || size_t(position) > self._bytes.size()) {
            return OPJ_FALSE;
        }
        self._position = size_t(position);
        return OPJ_TRUE;
    }
    static OPJ_OFF_T skip(OPJ_OFF_T count, void* user)
    {
        return seek(OPJ_OFF_T(static_cast<MemoryStream*>(user)->_position) + count, user) ? count : -1;
    }

    const std::string_view _bytes;
    size_t _position = 0;
    const std::unique_ptr<opj_stream_t, void (*)(opj_stream_t*)> _stream{
        opj_stream_create(1 << 16, OPJ_TRUE), opj_stream_destroy};
};

/// The stream may be deeper than the header's stored bits, as long as it fits the samples.
bool hasShape(const opj_image_t& image, const DicomJpeg2000::Shape& shape)
{
    return int(image.numcomps) == shape.planes &&
           std::all_of(image.comps, image.comps + image.numcomps, [&](const opj_image_comp_t& plane) {
               return int(plane.w) == shape.width && int(plane.h) == shape.height && plane.dx == 1 && plane.dy == 1 &&
                      int(plane.prec) <= shape.sampleSize * 8;
           });
}

template <typename Sample> void interleave(const opj_image_t& image, void* buffer)
{
    const size_t planes = image.numcomps;
    const size_t pixels = size_t(image.comps[0].w) * image.comps[0].h;
    for (size_t plane = 0; plane < planes; ++plane) {
        const OPJ_INT32* const values = image.comps[plane].data;
        for (size_t i = 0; i < pixels; ++i) {
            static_cast<Sample*>(buffer)[i * planes + plane] = Sample(values[i]);
        }
    }
}

} // namespace

bool DicomJpeg2000::isSyntax(E_TransferSyntax syntax)
{
    return syntax == EXS_JPEG2000LosslessOnly || syntax == EXS_JPEG2000;
}

/// The table of offsets may be empty, so frames are found by how they begin.
DicomJpeg2000::DicomJpeg2000(DcmPixelSequence& fragments, int frames, DcmFileCache& cache) : _cache(cache)
{
    const bool isOneEach = fragments.card() == static_cast<unsigned long>(frames) + 1;
    DcmObject* item = fragments.nextInContainer(nullptr);
    while ((item = fragments.nextInContainer(item))) {
        DcmElement& fragment = static_cast<DcmElement&>(*item);
        if (_frames.empty() || isOneEach || (frames > 1 && startsFrame(fragment))) {
            _frames.emplace_back();
        }
        _frames.back().push_back(&fragment);
    }
    // With a start missing, frames would take each other's places.
    if (_frames.size() != size_t(frames)) {
        _frames.clear();
    }
}

bool DicomJpeg2000::startsFrame(DcmElement& fragment) const
{
    std::string start(std::min<size_t>(fragment.getLengthField(), containerStart.size()), ' ');
    return !start.empty() && fragment.getPartialValue(start.data(), 0, Uint32(start.size()), &_cache).good() &&
           (beginsWith(start, codeStreamStart) || beginsWith(start, containerStart));
}

/// Empty when it cannot be read.
std::string DicomJpeg2000::streamOf(size_t frame) const
{
    std::string bytes;
    for (DcmElement* const fragment : _frames[frame]) {
        const size_t before = bytes.size();
        const Uint32 size = fragment->getLengthField();
        bytes.resize(before + size);
        if (size && fragment->getPartialValue(&bytes[before], 0, size, &_cache).bad()) {
            return {};
        }
    }
    return bytes;
}

bool DicomJpeg2000::decode(int frame, const Shape& shape, void* buffer) const
{
    if (size_t(frame) >= _frames.size()) {
        return false;
    }
    const std::string bytes = streamOf(size_t(frame));
    MemoryStream stream(bytes);
    const std::unique_ptr<opj_codec_t, void (*)(opj_codec_t*)> codec(
        opj_create_decompress(beginsWith(bytes, containerStart) ? OPJ_CODEC_JP2 : OPJ_CODEC_J2K), opj_destroy_codec);
    opj_dparameters_t parameters;
    opj_set_default_decoder_parameters(&parameters);
    opj_image_t* header = nullptr;
    const bool hasHeader =
        codec && opj_setup_decoder(codec.get(), &parameters) && opj_read_header(stream.get(), codec.get(), &header);
    const std::unique_ptr<opj_image_t, void (*)(opj_image_t*)> image(header, opj_image_destroy);
    // Before room is made for the samples, and again afterwards: a container's palette changes the planes.
    if (!hasHeader || !hasShape(*image, shape) || !opj_decode(codec.get(), stream.get(), image.get()) ||
        !hasShape(*image, shape) ||
        !std::all_of(image->comps, image->comps + image->numcomps, [](const auto& plane) { return plane.data; })) {
        return false;
    }
    if (shape.sampleSize == 1) {
        interleave<uint8_t>(*image, buffer);
    } else if (shape.sampleSize == 2) {
        interleave<uint16_t>(*image, buffer);
    } else {
        interleave<uint32_t>(*image, buffer);
    }
    return true;
}
