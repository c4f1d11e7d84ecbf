#include "BasaltfileHandleBase.h"
#include "ImageFiles.h"
#include "TestFiles.h"
#include "TiffByHand.h"

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcpxitem.h"
#include "dcmtk/dcmdata/dcrleerg.h"
#include "dcmtk/dcmdata/dctk.h"
#include "dcmtk/dcmimage/diregist.h"
#include "dcmtk/dcmimgle/dcmimage.h"
#include "dcmtk/dcmjpeg/djencode.h"

#include <gtest/gtest.h>
#include <openjpeg.h>

#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>

#include <sys/resource.h>

namespace {

namespace fs = std::filesystem;

const char* const exampleFolder = "modules/std/examples/HeadCT";

std::string exampleSlice(int number)
{
    const std::string digits = std::to_string(100 + number).substr(1);
    return std::string(sourceFolder()) + '/' + exampleFolder + '/' + digits + ".dcm";
}

class ImageFormats : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        loadImageFormats();
        OFLog::configure(OFLogger::FATAL_LOG_LEVEL);
    }
    const std::string folder = scratchFile("");
};

/// Neither a palette nor colour differences.
bool isRaw(DcmDataset& data)
{
    OFString colors;
    data.findAndGetOFString(DCM_PhotometricInterpretation, colors);
    return colors == "RGB" || colors.compare(0, 10, "MONOCHROME") == 0;
}

/// All samples as DCMTK has them after decoding the data set; empty when it cannot.
std::vector<unsigned char> decodeWithDcmtk(DcmFileFormat& file)
{
    DcmDataset& data = *file.getDataset();
    if (!isRaw(data)) {
        std::vector<unsigned char> all;
        DicomImage image(&data, data.getOriginalXfer());
        const int bits = image.getDepth() > 8 ? 16 : 8;
        for (unsigned long frame = 0; image.getStatus() == EIS_Normal && frame < image.getFrameCount(); ++frame) {
            std::vector<unsigned char> samples(image.getOutputDataSize(bits));
            if (!image.getOutputData(samples.data(), samples.size(), bits, frame)) {
                return {};
            }
            all.insert(all.end(), samples.begin(), samples.end());
        }
        return all;
    }
    if (data.chooseRepresentation(EXS_LittleEndianExplicit, nullptr).bad()) {
        return {};
    }
    DcmElement* element = nullptr;
    for (const DcmTagKey& key : {DCM_PixelData, DCM_FloatPixelData}) {
        if (!element) {
            data.findAndGetElement(key, element);
        }
    }
    if (!element || element->getLengthField() == DCM_UndefinedLength || element->getLengthField() == 0) {
        return {};
    }
    std::vector<unsigned char> samples(element->getLengthField());
    if (element->getPartialValue(samples.data(), 0, Uint32(samples.size())).bad()) {
        return {};
    }
    return samples;
}

int numberOf(DcmDataset& data, const DcmTagKey& key)
{
    Uint16 number = 0;
    data.findAndGetUint16(key, number);
    return number;
}

/// Negative numbers of less than 16 bits have their sign in the unused bits, too.
void extendSigns(std::vector<unsigned char>& samples, DcmDataset& data)
{
    const int unused = 16 - numberOf(data, DCM_BitsStored);
    if (numberOf(data, DCM_BitsAllocated) != 16 || numberOf(data, DCM_PixelRepresentation) != 1) {
        return;
    }
    for (size_t i = 0; i + 1 < samples.size(); i += 2) {
        int16_t value;
        std::memcpy(&value, &samples[i], 2);
        value = int16_t(int16_t(uint16_t(value) << unused) >> unused);
        std::memcpy(&samples[i], &value, 2);
    }
}

/// What the library promises beyond DCMTK's bytes: whole samples of one bit each, and colours side by side.
void unify(std::vector<unsigned char>& samples, DcmDataset& data, size_t size)
{
    if (numberOf(data, DCM_BitsAllocated) == 1) {
        std::vector<unsigned char> bits(size);
        for (size_t i = 0; i < size; ++i) {
            bits[i] = samples[i / 8] >> (i % 8) & 1;
        }
        samples = bits;
    }
    if (numberOf(data, DCM_PlanarConfiguration) == 1 && numberOf(data, DCM_SamplesPerPixel) == 3 && isRaw(data)) {
        const size_t bytes = size_t(numberOf(data, DCM_BitsAllocated) / 8);
        const size_t pixels = size_t(numberOf(data, DCM_Rows) * numberOf(data, DCM_Columns));
        std::vector<unsigned char> sorted(size);
        for (size_t i = 0; i < size / bytes; ++i) {
            const size_t frame = i / (pixels * 3), plane = i / pixels % 3;
            std::copy_n(&samples[i * bytes], bytes, &sorted[((frame * pixels + i % pixels) * 3 + plane) * bytes]);
        }
        samples = sorted;
    }
    extendSigns(samples, data);
    samples.resize(std::min(samples.size(), size)); // may be padded to an even length
}

/// Texts without padding, numbers by their value.
void compareTags(DcmItem& item, Basalthandle image, const std::string& name)
{
    for (DcmObject* object = nullptr; (object = item.nextInContainer(object));) {
        DcmElement& element = static_cast<DcmElement&>(*object);
        const int id = int(uint32_t(element.getGTag()) << 16 | element.getETag());
        SCOPED_TRACE(name + " " + element.getTag().toString().c_str());
        int count = 0, type = 0, bits = 0, representation = 0;
        ASSERT_EQ(BasaltgetTagSize(image, id, &count, &type, &bits, nullptr, &representation), 0);
        OFString text;
        if (element.ident() == EVR_SQ) {
            EXPECT_EQ(representation, 'S' | 'Q' << 8);
        } else if (element.isaString()) {
            ASSERT_TRUE(element.getOFStringArray(text, OFFalse).good());
            std::vector<char> ours(text.size() + 3);
            ASSERT_FALSE(BasaltisFailure(BasaltgetTagDataAsString(image, id, int(ours.size()), &count, ours.data())));
            const size_t end = text.find_last_not_of(OFString(" \0", 2));
            EXPECT_EQ(std::string(ours.data()), std::string(text.c_str(), end == OFString_npos ? 0 : end + 1));
        } else if (element.getVR() != EVR_AT && type != kBasalttagText && element.getLengthField() < 4096 && bits > 8) {
            std::vector<float> values(element.getLengthField());
            BasaltgetTagDataAsFloat(image, id, int(values.size()), &count, values.data());
            for (unsigned long i = 0; i < element.getVM() && element.getVR() != EVR_OW; ++i) {
                if (element.getOFString(text, i).good()) {
                    EXPECT_EQ(values[i], float(atof(text.c_str())));
                }
            }
        }
    }
}

} // namespace

TEST_F(ImageFormats, DicomImagesAreThoseOfDcmtk)
{
    int decoded = 0;
    for (const std::string& name : dicomSamples(exampleFolder)) {
        SCOPED_TRACE(name);
        DcmFileFormat file;
        const bool isReadable = file.loadFile(name.c_str()).good();
        const OpenImage tags(name, kBasaltfmtFlagNoImage);
        EXPECT_EQ(tags.result == 0, isReadable) << tags.result;
        if (!isReadable || tags.result != 0) {
            continue;
        }
        compareTags(*file.getMetaInfo(), tags.image, name);
        compareTags(*file.getDataset(), tags.image, name);
        if (const E_TransferSyntax syntax = file.getDataset()->getOriginalXfer();
            syntax == EXS_JPEG2000 || syntax == EXS_JPEG2000LosslessOnly) {
            continue; // DCMTK cannot tell
        }
        std::vector<unsigned char> expected = decodeWithDcmtk(file), samples;
        const OpenImage image(name);
        const int error = image.result ? image.result : image.read(samples);
        EXPECT_EQ(BasaltisFailure(error), expected.empty()) << error;
        if (error || expected.empty()) {
            continue;
        }
        unify(expected, *file.getDataset(), samples.size());
        EXPECT_TRUE(samples == expected);
        ++decoded;
    }
    EXPECT_GE(decoded, 14);
}

/// The code stream of 8-bit colours without loss, with or without the transform to colour differences.
std::string encodeJpeg2000(const std::vector<unsigned char>& rgb, int width, int height, bool isTransformed)
{
    opj_image_cmptparm_t planes[3] = {};
    for (opj_image_cmptparm_t& plane : planes) {
        plane.dx = plane.dy = 1;
        plane.w = OPJ_UINT32(width);
        plane.h = OPJ_UINT32(height);
        plane.prec = 8;
    }
    opj_image_t* const image = opj_image_create(3, planes, OPJ_CLRSPC_SRGB);
    image->x1 = planes[0].w;
    image->y1 = planes[0].h;
    for (size_t i = 0; i < rgb.size(); ++i) {
        image->comps[i % 3].data[i / 3] = rgb[i];
    }
    opj_cparameters_t parameters;
    opj_set_default_encoder_parameters(&parameters);
    parameters.numresolution = 2;
    parameters.tcp_mct = isTransformed;
    const std::string name = scratchFile("frame.j2k");
    opj_codec_t* const codec = opj_create_compress(OPJ_CODEC_J2K);
    opj_stream_t* const stream = opj_stream_create_default_file_stream(name.c_str(), OPJ_FALSE);
    EXPECT_TRUE(
        opj_setup_encoder(codec, &parameters, image) && opj_start_compress(codec, image, stream) &&
        opj_encode(codec, stream) && opj_end_compress(codec, stream));
    opj_stream_destroy(stream);
    opj_destroy_codec(codec);
    opj_image_destroy(image);
    return contentOf(name);
}

TEST_F(ImageFormats, JpegFramesAreJoinedAndChecked)
{
    const int width = 90, height = 50;
    std::vector<unsigned char> frames[2], both, samples;
    for (std::vector<unsigned char>& frame : frames) {
        while (frame.size() < width * height * 3) {
            frame.push_back(static_cast<unsigned char>(both.size() * 37));
            both.push_back(frame.back());
        }
    }
    const auto read = [&](const std::string& colors, E_TransferSyntax syntax, const DcmTagKey& key, const char* text) {
        DcmFileFormat file;
        DcmDataset& data = *file.getDataset();
        for (const auto& [tag, value] :
             {std::pair<DcmTagKey, const char*>{DCM_Columns, "90"},
              {DCM_Rows, "50"},
              {DCM_NumberOfFrames, "2"},
              {DCM_SamplesPerPixel, "3"},
              {DCM_BitsAllocated, "8"},
              {DCM_BitsStored, "8"},
              {DCM_HighBit, "7"},
              {DCM_PixelRepresentation, "0"},
              {DCM_PlanarConfiguration, "0"},
              {DCM_PhotometricInterpretation, colors.c_str()},
              {key, text}}) {
            data.putAndInsertString(tag, value);
        }
        auto* const fragments = new DcmPixelSequence(DcmTag(DCM_PixelData, EVR_OB));
        auto* const pixels = new DcmPixelData(DCM_PixelData);
        pixels->putOriginalRepresentation(EXS_JPEG2000LosslessOnly, nullptr, fragments);
        data.insert(pixels);
        fragments->insert(new DcmPixelItem(DcmTag(DCM_Item, EVR_OB)));
        for (const std::vector<unsigned char>& frame : frames) {
            const std::string stream = encodeJpeg2000(frame, width, height, colors == "YBR_RCT");
            for (size_t at = 0; at < stream.size(); at += 100) {
                auto* const fragment = new DcmPixelItem(DcmTag(DCM_Item, EVR_OB));
                fragment->putUint8Array(
                    reinterpret_cast<const Uint8*>(&stream[at]), std::min<size_t>(100, stream.size() - at));
                fragments->insert(fragment);
            }
        }
        if (syntax != EXS_JPEG2000LosslessOnly) {
            data.putAndInsertUint8Array(DCM_PixelData, both.data(), both.size());
            EXPECT_TRUE(data.chooseRepresentation(syntax, nullptr).good());
        }
        EXPECT_TRUE(file.saveFile((folder + "colours.dcm").c_str(), syntax).good());
        samples.clear();
        return OpenImage(folder + "colours.dcm").read(samples);
    };
    for (const char* colors : {"RGB", "YBR_RCT"}) {
        EXPECT_EQ(read(colors, EXS_JPEG2000LosslessOnly, DCM_PlanarConfiguration, "1"), 0);
        EXPECT_EQ(samples, both) << colors;
    }
    ASSERT_EQ(read("YBR_FULL", EXS_LittleEndianExplicit, DCM_Rows, "50"), 0);
    const std::vector<unsigned char> converted = samples;
    EXPECT_EQ(read("YBR_FULL", EXS_JPEG2000LosslessOnly, DCM_Rows, "50"), 0);
    EXPECT_EQ(samples, converted);
    const int kilobytes = 1; // of a fragment, without a table of offsets
    DJEncoderRegistration::registerCodecs(ECC_lossyYCbCr, EUC_default, OFFalse, 0, 0, kilobytes, OFFalse);
    EXPECT_EQ(read("YBR_FULL", EXS_JPEGProcess14SV1, DCM_Rows, "50"), 0);
    DJEncoderRegistration::cleanup();
    const auto isRoundedLike = [](int one, int other) { return std::abs(one - other) <= 2; };
    EXPECT_TRUE(std::equal(samples.begin(), samples.end(), converted.begin(), converted.end(), isRoundedLike));

    EXPECT_EQ(read("RGB", EXS_JPEG2000LosslessOnly, DCM_Rows, "40"), kBasalterrBadImageFormat);
    EXPECT_EQ(read("RGB", EXS_JPEG2000LosslessOnly, DCM_NumberOfFrames, "3"), kBasalterrBadImageFormat);
    EXPECT_EQ(read("MONOCHROME2", EXS_JPEG2000LosslessOnly, DCM_SamplesPerPixel, "1"), kBasalterrBadImageFormat);
}

/// Its stream says 16 bits, its header 12. The sum is that of the uncompressed file from which it was made.
TEST_F(ImageFormats, Jpeg2000OfAScannerIsRead)
{
    std::vector<unsigned char> samples;
    const OpenImage image(
        std::string(sourceFolder()) + "/imagefile/formats/tests/data/emri_small_jpeg_2k_lossless.dcm");
    ASSERT_EQ(image.read(samples), 0);
    uint64_t sum = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        sum += (i + 1) * samples[i];
    }
    EXPECT_EQ(sum, 138475672428u);
}

TEST_F(ImageFormats, DicomDictionaryIsAsked)
{
    const Basalthandle dicom = BasaltfindModuleByName("DICOM");
    struct Row
    {
        const char* name;
        int tag;
        const char* representation;
    };
    for (const Row& row :
         {Row{"PatientName", 0x00100010, "PN"}, Row{"Rows", 0x00280010, "US"}, Row{"PixelData", 0x7fe00010, "OW"},
          Row{"SmallestImagePixelValue", 0x00280106, "US"}, Row{"ContentTime", 0x00080033, "TM"}}) {
        int tag = 0, representation = 0;
        const char* name = nullptr;
        EXPECT_EQ(BasaltgetTagByName(dicom, row.name, &tag), 0);
        EXPECT_EQ(tag, row.tag);
        EXPECT_EQ(BasaltgetTagName(dicom, row.tag, &name), 0);
        EXPECT_STREQ(name, row.name);
        EXPECT_EQ(BasaltgetDefaultTagType(dicom, row.tag, nullptr, nullptr, nullptr, &representation), 0);
        EXPECT_EQ(representation, row.representation[0] | row.representation[1] << 8) << row.name;
    }
    int tag = 0;
    EXPECT_EQ(BasaltgetTagByName(dicom, "Nonsense", &tag), kBasalterrTagNotFound);
}

/// As the import tool does it: a series slice by slice into a volume of tiles. ORVANE_KEEP_TIFF names a copy of it.
TEST_F(ImageFormats, SeriesBecomesATiledVolume)
{
    const int slices = 14, width = 256, height = 256;
    std::vector<std::vector<unsigned char>> data(slices);
    for (const int compression : {0, 32773, 8, 5}) {
        const std::string name = folder + "volume.tif";
        Basalthandle set = nullptr, format = nullptr, file = nullptr, image = nullptr;
        BasaltnewImageParset(&set);
        BasaltsetImageSize(set, 3, width, height, slices);
        BasaltsetImagePlanes(set, 1);
        BasaltsetImageColorSpace(set, 0);
        BasaltsetImageDataType(set, 1);
        BasaltsetImageBitDepth(set, 16);
        BasaltsetImageMinMax(set, 1, 0, 4095);
        BasaltmakeFormatParset(&format, "TIFF");
        BasaltsetIntProperty(format, Basaltcode("Comp"), compression);
        BasaltsetIntProperty(format, Basaltcode("PCnf"), 1);
        BasaltsetIntVProperty(format, Basaltcode("PgSz"), 2, 96, 96);
        BasaltnewFileByName(&file, name.c_str(), kBasaltaccessWrite);
        ASSERT_EQ(BasaltnewImageWrite(&image, file, set, format), 0);
        const int block[] = {width, height, 1, 1}, strides[] = {2, 2 * width, 2 * width * height, 2};
        ASSERT_EQ(BasaltsetBufferLayout(image, 0, block, strides), 0);
        ASSERT_EQ(BasaltwriteImageHeader(image), 0);
        for (int z = 0; z < slices; ++z) {
            if (data[size_t(z)].empty()) {
                ASSERT_EQ(OpenImage(exampleSlice(z + 1)).read(data[size_t(z)]), 0);
            }
            const int position[] = {0, 0, z, 0};
            ASSERT_EQ(BasaltwriteImageBlock(image, data[size_t(z)].data(), position, block), 0);
        }
        EXPECT_EQ(BasaltendImageWrite(image), 0);
        BasaltcloseDeleteFile(file);
        BasaltdeleteFormatParset(format);
        BasaltdeleteImageParset(set);

        const OpenImage volume(name);
        ASSERT_EQ(volume.result, 0);
        EXPECT_EQ(volume.size(), (std::vector<int>{width, height, slices, 1}));
        std::vector<unsigned char> samples;
        ASSERT_EQ(volume.read(samples), 0);
        for (int z = 0; z < slices; ++z) {
            EXPECT_EQ(std::memcmp(&samples[size_t(z) * data[0].size()], data[size_t(z)].data(), data[0].size()), 0)
                << z;
        }
        std::vector<unsigned char> byHand(samples.size());
        EXPECT_TRUE((TiffByHand{width, height, slices, 1, 2, 96}.read(name, byHand.data())));
        EXPECT_TRUE(byHand == samples);
    }
    if (const char* const copy = std::getenv("ORVANE_KEEP_TIFF")) {
        fs::copy_file(folder + "volume.tif", copy, fs::copy_options::overwrite_existing);
    }
}

/// Whole, and plane by plane; and written again in the same arrangement.
TEST_F(ImageFormats, TiffFilesOfOthersAreRead)
{
    const TiffByHand kinds[] = {
        {70, 45, 3, 1, 2, 32, COMPRESSION_LZW, false, "w8"},
        {70, 45, 3, 1, 4, 0, COMPRESSION_ADOBE_DEFLATE, false, "wb"},
        {7, 5, 1, 1, 1, 32, COMPRESSION_PACKBITS},
        {1, 45, 2, 3, 2, 16},
        {700, 45, 2, 3, 1, 0, COMPRESSION_NONE, true},
        {70, 45, 1, 3, 2, 32, COMPRESSION_LZW, true, "wb8"},
    };
    for (const TiffByHand& kind : kinds) {
        SCOPED_TRACE(&kind - kinds);
        const std::string name = folder + "other.tif";
        std::vector<unsigned char> pixels(kind.bytes()), samples;
        for (size_t i = 0; i < pixels.size(); ++i) {
            pixels[i] = static_cast<unsigned char>(i * 7 % 251);
        }
        ASSERT_TRUE(kind.write(name, pixels.data()));
        const OpenImage image(name);
        ASSERT_EQ(image.result, 0);
        ASSERT_EQ(image.read(samples), 0);
        EXPECT_TRUE(samples == pixels);

        const std::vector<int> extents = image.size();
        std::vector<int> strides{kind.sample};
        for (size_t i = 0; i + 1 < extents.size(); ++i) {
            strides.push_back(strides.back() * extents[i]);
        }
        ASSERT_EQ(BasaltreadImage(image.image, samples.data(), extents.data(), strides.data()), 0);
        const size_t plane = samples.size() / size_t(kind.planes), bytes = size_t(kind.sample);
        for (size_t i = 0; i < samples.size() && !HasFailure(); ++i) {
            EXPECT_EQ(samples[i], pixels[(i % plane / bytes * size_t(kind.planes) + i / plane) * bytes + i % bytes])
                << i;
        }

        Basalthandle file = nullptr;
        BasaltnewFileByName(&file, name.c_str(), kBasaltaccessWrite);
        BasaltsetFormatName(image.format, "tif");
        BasaltsetIntProperty(image.format, Basaltcode("PCnf"), kind.isPlanar ? 2 : 1);
        if (kind.tile) {
            BasaltsetIntVProperty(image.format, Basaltcode("PgSz"), 2, kind.tile, kind.tile);
        }
        const std::vector<int64_t> dense = image.denseStrides();
        strides.assign(dense.begin(), dense.end() - 1);
        EXPECT_EQ(BasaltwriteImage(file, pixels.data(), strides.data(), image.set, image.format), 0);
        BasaltcloseDeleteFile(file);
        EXPECT_TRUE(kind.read(name, samples.data()));
        EXPECT_TRUE(samples == pixels);
    }
}

TEST_F(ImageFormats, NoSliceOfATiffFileIsLeftOutInSilence)
{
    struct Page
    {
        int width = 40, rowsInStrip = 20, tile = 0, compression = COMPRESSION_NONE;
        bool isPlanar = false;
        int type = 0;
    };
    const Page plain, strips{40, 3}, packed{40, 20, 0, COMPRESSION_LZW}, tiles{40, 0, 16},
        planar{40, 7, 0, COMPRESSION_NONE, true};
    const Page small{8}, thumbnail{8, 20, 0, COMPRESSION_NONE, false, FILETYPE_REDUCEDIMAGE};
    const std::pair<std::vector<Page>, int> cases[] = {
        {{plain, packed, plain}, 0},
        {{planar, plain, strips, tiles, packed}, 0},
        {{thumbnail, plain, thumbnail, plain}, 0},
        {{small, plain, small, plain}, kBasalterrImageIncomplete},
    };
    const std::string name = folder + "pages.tif";
    for (const auto& [pages, result] : cases) {
        std::vector<unsigned char> expected, samples;
        TIFF* const tiff = TIFFOpen(name.c_str(), "w");
        for (const Page& page : pages) {
            const auto sampleAt = [&, &pages = pages](int x, int y, int plane) {
                return static_cast<unsigned char>(x + 3 * y + 50 * plane + 7 * (&page - pages.data()));
            };
            TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, page.type);
            TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, page.width);
            TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, 20);
            TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
            TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 3);
            TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
            TIFFSetField(tiff, TIFFTAG_COMPRESSION, page.compression);
            TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, page.isPlanar ? PLANARCONFIG_SEPARATE : PLANARCONFIG_CONTIG);
            if (page.tile) {
                TIFFSetField(tiff, TIFFTAG_TILEWIDTH, page.tile);
                TIFFSetField(tiff, TIFFTAG_TILELENGTH, page.tile);
            } else {
                TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, page.rowsInStrip);
            }
            const int width = page.tile ? page.tile : page.width, height = page.tile ? page.tile : page.rowsInStrip;
            const int across = (page.width + width - 1) / width, down = (20 + height - 1) / height,
                      planes = page.isPlanar ? 1 : 3;
            for (int block = 0; block < across * down * 3 / planes; ++block) {
                const int left = block % across * width, top = block / across % down * height;
                std::vector<unsigned char> data;
                for (int i = 0; i < width * (page.tile ? height : std::min(height, 20 - top)) * planes; ++i) {
                    data.push_back(sampleAt(
                        left + i / planes % width, top + i / planes / width, i % planes + block / across / down));
                }
                (page.tile ? TIFFWriteEncodedTile
                           : TIFFWriteEncodedStrip)(tiff, uint32_t(block), data.data(), tmsize_t(data.size()));
            }
            TIFFWriteDirectory(tiff);
            for (int i = 0; page.width == 40 && i < 40 * 20 * 3; ++i) {
                expected.push_back(sampleAt(i / 3 % 40, i / 3 / 40, i % 3));
            }
        }
        TIFFClose(tiff);
        const OpenImage image(name);
        ASSERT_EQ(image.result, result) << pages.size();
        ASSERT_EQ(image.read(samples), 0);
        EXPECT_TRUE(samples == expected) << pages.size();
    }
}

TEST_F(ImageFormats, PalettesInksAndPackedGreysAreShownByTheirShades)
{
    const struct
    {
        int photometric, bits, samples;
        std::string row; ///< of two pixels
        std::vector<unsigned char> shades;
    } cases[] = {
        {PHOTOMETRIC_PALETTE, 8, 1, "\1\2", {255, 0, 0, 0, 128, 0}},
        {PHOTOMETRIC_SEPARATED, 8, 4, std::string("\0\0\0\0\0\xff\0\0", 8), {255, 255, 255, 255, 0, 255}},
        {PHOTOMETRIC_MINISWHITE, 4, 1, "\x0f", {255, 0}},
    };
    uint16_t red[256] = {0, 0xffff}, green[256] = {0, 0, 0x8080}, blue[256] = {};
    const std::string name = folder + "shades.tif";
    for (const auto& c : cases) {
        TIFF* const tiff = TIFFOpen(name.c_str(), "w");
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, 2);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, 1);
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, c.bits);
        TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, c.samples);
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, c.photometric);
        TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        if (c.photometric == PHOTOMETRIC_PALETTE) {
            TIFFSetField(tiff, TIFFTAG_COLORMAP, red, green, blue);
        }
        std::string row = c.row;
        TIFFWriteScanline(tiff, row.data(), 0, 0);
        TIFFClose(tiff);
        std::vector<unsigned char> shades;
        const OpenImage image(name);
        ASSERT_EQ(image.result, 0) << c.photometric;
        EXPECT_EQ(image.read(shades), 0);
        EXPECT_EQ(shades, c.shades) << c.photometric;
    }
}

TEST_F(ImageFormats, AStackBehindOneDirectoryHasAllItsSlices)
{
    // High bytes first: a directory with seven entries, the description, and three slices of two 16-bit pixels.
    const auto entry = [](char tag, char type, char count, char value) {
        return std::string{1, tag, 0, type, 0, 0, 0, count, 0, 0, 0, value};
    };
    const char text = 2, number = 4;
    const std::string name = folder + "stack.tif";
    for (const auto& [orientation, expected] :
         {std::pair(ORIENTATION_TOPLEFT, "aAbBcCdDeEfF"), std::pair(ORIENTATION_TOPRIGHT, "bBaAdDcCfFeE")}) {
        const std::string stack = std::string("MM\0*\0\0\0\x08\0\7", 10) + entry(0, number, 1, 2) +
                                  entry(1, number, 1, 1) + entry(2, number, 1, 16) + entry(14, text, 10, 98) +
                                  entry(17, number, 1, 108) + entry(18, number, 1, char(orientation)) +
                                  entry(23, number, 1, 4) + std::string(4, 0) + std::string("images=3\n", 10) +
                                  "AaBbCcDdEeFf";
        std::ofstream(name) << stack;
        std::vector<unsigned char> samples;
        ASSERT_EQ(OpenImage(name).read(samples), 0);
        EXPECT_EQ(std::string(samples.begin(), samples.end()), expected);
        fs::resize_file(name, stack.size() - 1);
        EXPECT_EQ(OpenImage(name).result, kBasalterrImageIncomplete);
    }
}

TEST_F(ImageFormats, OnlyAWholeImageTakesAFilesPlace)
{
    const std::vector<unsigned char> small(100, 1);
    std::vector<unsigned char> half(1024 * 64, 5), samples;
    for (const char* const type : {"tif", "pgm"}) {
        for (const std::string way : {"ended", "given up", "begun again"}) {
            SCOPED_TRACE(type + (' ' + way));
            const std::string name = folder + "old." + type;
            ASSERT_EQ(BasaltwriteImage2D(name.c_str(), small.data(), 10, 10, 0, 0, 8), 0);
            Basalthandle set = nullptr, format = nullptr, file = nullptr, image = nullptr;
            BasaltmakeImageParset2D(&set, 1024, 128, 0, 0, 8);
            BasaltmakeFormatParset(&format, type);
            BasaltnewFileByName(&file, name.c_str(), kBasaltaccessWrite);
            ASSERT_EQ(BasaltnewImageWrite(&image, file, set, format), 0);
            const int block[] = {1024, 64, 1}, strides[] = {1, 1024, 1}, first[] = {0, 0, 0}, second[] = {0, 64, 0};
            ASSERT_EQ(BasaltsetBufferLayout(image, 0, block, strides), 0);
            ASSERT_EQ(BasaltwriteImageHeader(image), 0);
            ASSERT_EQ(BasaltwriteImageBlock(image, half.data(), first, block), 0);
            if (way == "begun again") {
                EXPECT_EQ(BasaltwriteImageBlock(image, half.data(), first, block), kBasalterrBadBlockPosition);
                EXPECT_EQ(BasaltsetBufferLayout(image, 0, block, strides), kBasalterrBadBlockPosition);
                EXPECT_EQ(BasaltwriteImageBlock(image, half.data(), second, block), 0);
            } else if (way == "given up") {
                static_cast<BasaltfileHandleBase*>(file)->close();
            }
            EXPECT_EQ(BasaltendImageWrite(image) == 0, way == "begun again");
            BasaltcloseDeleteFile(file);
            BasaltdeleteFormatParset(format);
            BasaltdeleteImageParset(set);
            ASSERT_EQ(OpenImage(name).read(samples), 0);
            EXPECT_TRUE(samples == (way == "begun again" ? std::vector<unsigned char>(1024 * 128, 5) : small));
        }
    }
}

/// A slice of the example with other values in its header.
std::string changedSlice(const std::vector<std::pair<DcmTagKey, const char*>>& values)
{
    DcmFileFormat file;
    file.loadFile(exampleSlice(1).c_str());
    file.getDataset()->chooseRepresentation(EXS_LittleEndianExplicit, nullptr);
    for (const auto& [key, value] : values) {
        file.getDataset()->putAndInsertString(key, value);
    }
    const std::string name = scratchFile("changed.dcm");
    file.saveFile(name.c_str(), EXS_LittleEndianExplicit);
    return name;
}

/// The caller makes room by the depth that it is told.
TEST_F(ImageFormats, FewBitsInWideSamplesFitTheCallersBuffer)
{
    std::vector<unsigned char> whole;
    ASSERT_EQ(OpenImage(exampleSlice(1)).read(whole), 0);
    for (const auto& [stored, high] : {std::pair{"8", "7"}, std::pair{"1", "0"}}) {
        const OpenImage image(
            changedSlice({{DCM_BitsStored, stored}, {DCM_HighBit, high}, {DCM_PixelRepresentation, "0"}}));
        ASSERT_EQ(image.property("Bits"), 16);
        std::vector<unsigned char> samples;
        ASSERT_EQ(image.read(samples), 0);
        for (size_t i = 0; i < whole.size() && !HasFailure(); ++i) {
            EXPECT_EQ(samples[i], i % 2 ? 0 : whole[i] & ((1 << atoi(stored)) - 1)) << i;
        }
    }
}

TEST_F(ImageFormats, ImagesComeBackAsTheyWere)
{
    struct Row
    {
        const char* name;
        int width, height, colorSpace, dataType, bits;
    };
    const Row rows[] = {{"a.tif", 301, 77, 0, 0, 8},  {"b.tif", 301, 77, 2, 0, 8}, {"c.tif", 301, 77, 2, 1, 16},
                        {"d.tif", 301, 77, 1, 0, 1},  {"e.tiff", 30, 7, 0, 2, 32}, {"f.pgm", 301, 77, 0, 0, 8},
                        {"g.ppm", 301, 77, 2, 0, 16}, {"h.pgm", 301, 77, 1, 0, 12}};
    for (const Row& row : rows) {
        SCOPED_TRACE(row.name);
        const int planes = row.colorSpace == 2 ? 3 : 1;
        const size_t size = row.bits == 1 ? size_t((row.width + 7) / 8 * row.height)
                                          : size_t(row.width * row.height * planes * ((row.bits + 7) / 8));
        std::vector<unsigned char> data(size);
        for (size_t i = 0; i < data.size(); ++i) {
            data[i] = static_cast<unsigned char>(row.bits == 12 && i % 2 ? i % 16 : i * 7 % 251);
        }
        const std::string name = folder + row.name;
        ASSERT_EQ(
            BasaltwriteImage2D(
                name.c_str(), data.data(), row.width, row.height, row.colorSpace, row.dataType, row.bits),
            0);
        Basalthandle image = nullptr;
        int width = 0, height = 0, readPlanes = 0, colorSpace = 0, dataType = 0, bits = 0;
        ASSERT_EQ(
            BasaltnewImageRead2D(&image, name.c_str(), &width, &height, &readPlanes, &colorSpace, &dataType, &bits), 0);
        std::vector<unsigned char> read(data.size());
        ASSERT_EQ(BasaltreadImage2D(image, read.data(), width, height, planes, nullptr), 0);
        EXPECT_EQ(BasaltendImageRead(image), 0);
        EXPECT_EQ(
            std::vector<int>({width, height, readPlanes, dataType, bits}),
            std::vector<int>({row.width, row.height, planes, row.dataType, row.bits}));
        const bool isInverted = colorSpace != row.colorSpace; // the file knows no other shades
        for (size_t i = 0; i < size && !HasFailure(); ++i) {
            EXPECT_EQ(read[i], isInverted ? static_cast<unsigned char>(~data[i] & (i % 2 ? 0x0f : 0xff)) : data[i])
                << i;
        }
    }
}

TEST_F(ImageFormats, DamagedFilesGiveTheirErrors)
{
    std::vector<unsigned char> pixels(256 * 256, 5);
    BasaltwriteImage2D((folder + "whole.tif").c_str(), pixels.data(), 256, 256, 0, 0, 8);
    BasaltwriteImage2D((folder + "whole.pgm").c_str(), pixels.data(), 256, 256, 0, 0, 8);
    TiffByHand{64, 64, 16, 1, 1, 32}.write(folder + "whole.tiff", pixels.data());
    fs::copy_file(exampleSlice(1), folder + "whole.dcm");
    fs::copy_file(exampleSlice(1), folder + "wrong.tif");
    EXPECT_EQ(OpenImage(folder + "wrong.tif").property("Bits"), 12); // the content counts

    for (const char* const type : {"tif", "tiff", "pgm", "dcm"}) {
        const std::string whole = folder + "whole." + type, part = folder + "part." + type;
        for (const double share : {0.0, 0.001, 0.02, 0.5, 0.95}) {
            SCOPED_TRACE(std::string(type) + " " + std::to_string(share));
            fs::copy_file(whole, part, fs::copy_options::overwrite_existing);
            fs::resize_file(part, uintmax_t(double(fs::file_size(whole)) * share));
            const OpenImage image(part);
            std::vector<unsigned char> samples;
            const int error = image.result ? image.result : image.read(samples);
            EXPECT_TRUE(BasaltisFailure(error));
            EXPECT_NE(BasaltgetErrorString(error), nullptr) << error;
        }
    }
    // Headers that promise more than the file has.
    std::ofstream(folder + "large.pgm") << "P5 99999999 99999999 255\n123";
    EXPECT_EQ(OpenImage(folder + "large.pgm").result, kBasalterrEndOfFile);
    EXPECT_EQ(OpenImage(changedSlice({{DCM_Rows, "257"}})).result, kBasalterrBadImageFormat);
    EXPECT_EQ(OpenImage(changedSlice({{DCM_NumberOfFrames, "2147483647"}})).result, kBasalterrBadImageFormat);
    EXPECT_EQ(OpenImage(changedSlice({{DCM_Rows, "65535"}, {DCM_Columns, "65535"}})).result, kBasalterrBadSize);
    EXPECT_EQ(OpenImage(changedSlice({{DCM_Rows, "257"}}), kBasaltfmtFlagNoImage).result, 0);
    for (const auto& [width, bits] : {std::pair(1 << 30, 8), std::pair(1 << 17, 4)}) {
        TIFF* const tiff = TIFFOpen((folder + "whole.tif").c_str(), "r+");
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, bits);
        TIFFClose(tiff);
        EXPECT_EQ(OpenImage(folder + "whole.tif").result, kBasalterrEndOfFile) << bits;
    }
    std::ofstream(folder + "nothing.txt") << "Only words, and none of them a picture.";
    EXPECT_EQ(OpenImage(folder + "nothing.txt").result, kBasalterrUnknownFormat);
}

/// DCMTK's decoders would follow the offset to wherever it points, make up missing pixels and stay at the marker for
/// ever.
TEST_F(ImageFormats, DamagedFragmentsAreRefused)
{
    DcmRLEEncoderRegistration::registerCodecs();
    DJEncoderRegistration::registerCodecs();
    struct Row
    {
        E_TransferSyntax syntax;
        std::string start;
        size_t place; ///< behind that start
        std::string damage;
    };
    const std::string twoSegments("\2\0\0\0\x40\0\0\0", 8), idleCodes(40, '\x80');
    const Row rows[] = {
        {EXS_RLELossless, twoSegments, 8, "\1\1\1\x7f"},
        {EXS_RLELossless, twoSegments, 64, idleCodes},
        {EXS_JPEGProcess14SV1, "\xff\xd8\xff", 3, "\1"},
    };
    for (const Row& row : rows) {
        DcmFileFormat file;
        const std::string name = folder + "packed.dcm";
        ASSERT_TRUE(file.loadFile(changedSlice({}).c_str()).good());
        ASSERT_TRUE(file.getDataset()->chooseRepresentation(row.syntax, nullptr).good());
        ASSERT_TRUE(file.saveFile(name.c_str(), row.syntax).good());
        std::vector<unsigned char> samples;
        ASSERT_EQ(OpenImage(name).read(samples), 0);

        std::string bytes = contentOf(name);
        bytes.replace(bytes.find(row.start) + row.place, row.damage.size(), row.damage);
        std::ofstream(name, std::ios::binary) << bytes;
        EXPECT_EQ(OpenImage(name).read(samples), kBasalterrBadImageFormat);
    }
    DJEncoderRegistration::cleanup();
    DcmRLEEncoderRegistration::cleanup();
}

/// A limit on the size of files stands for a full disk.
TEST_F(ImageFormats, FullDisksAreReportedAndDamageNoFile)
{
    const std::vector<unsigned char> small(100, 1), large(1 << 20, 5);
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    for (const char* const type : {"full.tif", "full.pgm"}) {
        const std::string name = folder + type;
        ASSERT_EQ(BasaltwriteImage2D(name.c_str(), small.data(), 10, 10, 0, 0, 8), 0);
        const uintmax_t size = fs::file_size(name);
        const rlimit limit{100000, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
        const int error = BasaltwriteImage2D(name.c_str(), large.data(), 1024, 1024, 0, 0, 8);
        setrlimit(RLIMIT_FSIZE, &before);
        EXPECT_EQ(error, kBasalterrWriteFailure) << type;
        EXPECT_EQ(fs::file_size(name), size) << type;
    }
}
