// Archives with many entries: opening and random reading.

#include "BestTime.h"

#include "ORVAFile.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <random>
#include <string>
#include <vector>

#include <zip.h>

// Writes one archive with libzip, then times both readers on it. The exit code is 1 when they read
// different amounts, so a fast but incomplete read doesn't pass.
int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    constexpr int count = 50'000;
    const QTemporaryDir directory;
    const QString path = directory.filePath(QStringLiteral("Pack.zip"));
    const std::string file = path.toStdString();

    std::vector<std::string> names;
    const std::string text = std::string(2000, 'x') + "KXModule View2D { genre = View }";
    zip_t* archive = zip_open(file.c_str(), ZIP_CREATE, nullptr);
    for (int i = 0; i < count; ++i) {
        // Spreads the entries over 500 directories of 100 each: entry 12345 is
        // "Pack/Modules/Group123/Module12345.def".
        names.push_back("Pack/Modules/Group" + std::to_string(i / 100) + "/Module" + std::to_string(i) + ".def");
        // The last 0 of the source leaves the buffer with the caller. libzip reads it only in
        // zip_close(), so the text must live until then.
        zip_file_add(archive, names.back().c_str(), zip_source_buffer(archive, text.data(), text.size(), 0), 0);
    }
    zip_close(archive);

    compareTimes(
        "open an archive with 50,000 entries", "libzip",
        [&] {
            // Removal belongs to the timed step, just as libzip's side closes its archive.
            ORVAFile::addZipFile(path);
            ORVAFile::removeZipFile(path);
        },
        [&] { zip_close(zip_open(file.c_str(), ZIP_RDONLY, nullptr)); });

    // The fixed seed picks the same entries in each run of the program, and both sides read them
    // in the same order.
    std::mt19937 random(1);
    std::vector<int> picked(10'000);
    for (int& index : picked) {
        index = int(random() % count);
    }
    // Both archives are opened before the timing, which thus covers reading alone.
    ORVAFile::addZipFile(path);
    archive = zip_open(file.c_str(), ZIP_RDONLY, nullptr);
    size_t ourBytes = 0;
    size_t theirBytes = 0;
    compareTimes(
        "10,000 random reads", "libzip",
        [&] {
            for (const int index : picked) {
                ourBytes += size_t(
                    ORVAFile::readFileAsBytes(directory.filePath(QString::fromStdString(names[size_t(index)]))).size());
            }
        },
        [&] {
            // Every entry holds the same text, so one buffer of its size takes any of them whole.
            std::vector<char> buffer(text.size());
            for (const int index : picked) {
                zip_file_t* entry = zip_fopen(archive, names[size_t(index)].c_str(), 0);
                theirBytes += size_t(zip_fread(entry, buffer.data(), buffer.size()));
                zip_fclose(entry);
            }
        });
    zip_close(archive);
    ORVAFile::cleanup();
    // The sums grow with every call of the two functions, so they match only if both are called
    // equally often.
    return ourBytes == theirBytes ? 0 : 1;
}
