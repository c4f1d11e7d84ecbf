// A compressor of one's own, found by its name.

#include "expect.h"

#include <kxDataCompressorFactory.h>
#include <memory>

class BytePlanes : public kx::DataCompressor
{
    KX_CLASS(BytePlanes, kx::DataCompressor)
public:
    std::string getCompressorName() const override { return "planes"; }
    std::string getCompressorInfo() const override { return "Puts the high bytes of all voxels together."; }
    void sort(std::string& data) const
    {
        reorderBytePlanes(reinterpret_cast<unsigned char*>(data.data()), uint32_t(data.size()), _voxelSize);
    }
};
KX_CLASS_SOURCE(BytePlanes)

int main()
{
    BytePlanes::initClass();
    EXPECT(kx::DataCompressorFactory::registerCompressor(BytePlanes::getClassTypeId()) == 0);
    const std::unique_ptr<kx::DataCompressor> found(kx::DataCompressorFactory::createCompressor("planes"));
    EXPECT(found);
    found->setVoxelSize(2);
    std::string data = "aAbBcC";
    dynamic_cast<BytePlanes&>(*found).sort(data);
    EXPECT(data == "abcABC");
    EXPECT(!kx::DataCompressorFactory::createCompressor("unknown"));
}
