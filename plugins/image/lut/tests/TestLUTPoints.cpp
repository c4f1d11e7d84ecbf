#include "kxBaseOp.h"
#include "kxCAPI.h"
#include "kxLUTFunction.h"

#include <gtest/gtest.h>

namespace {

class LUTPoints : public testing::Test
{
protected:
    void SetUp() override
    {
        static const bool isLoaded = KXInit(1, 8, 23) && KXLoadLibrary("KXLUTModules") == 0;
        ASSERT_TRUE(isLoaded);
        _module = KXCreateModuleFromName("LUTPoints");
    }
    void TearDown() override { KXDeleteModule(_module); }

    kx::Field& field(const char* name) { return *static_cast<kx::Field*>(KXModuleGetField(_module, name)); }

    /// Five entries of each row for the values 0 to 400.
    std::vector<float> alphas()
    {
        auto& function = dynamic_cast<kx::LUTFunction&>(*static_cast<kx::BaseField&>(field("outLUT")).getBaseValue());
        kx::LUTData<float> data(6);
        data.init(data.RGBA, 0, 4, 0, function.getHeight() - 1, 0, 0);
        EXPECT_TRUE(function.renderRescaled(data, 0, 400));
        std::vector<float> result;
        for (int i = 0; i < 5 * function.getHeight(); ++i) {
            result.push_back(data.getData()[4 * i + 3]);
        }
        return result;
    }

    void* _module = nullptr;
};

} // namespace

TEST_F(LUTPoints, AreLinearBetweenAndConstantBeyond)
{
    field("points").setStringValue("300 0 0 0 1; 100 1 1 1 0.5\r\n\n 7 0 0 0 0.25 2;");
    EXPECT_EQ(alphas(), (std::vector<float>{.5, .5, .75, 1, 1, 0, 0, 0, 0, 0, .25, .25, .25, .25, .25}));
    field("points").setStringValue("0 0 0 0 0; 1 1 1 1 1");
    field("relative").setStringValue("1");
    EXPECT_EQ(alphas(), (std::vector<float>{0, .25, .5, .75, 1}));
}

TEST_F(LUTPoints, AFaultyTextKeepsTheTableAndNamesThePoint)
{
    const std::vector<float> before = alphas();
    for (const std::string point : {"1 2", "5 0 0 0 x", "5 0 0 0 1e", "5 0 2 0 1", "5 0 0 0 1 256", "5 0 0 0 1 1.5"}) {
        field("points").setStringValue("0 1 1 1 1; " + point);
        EXPECT_EQ(field("status").getStringValue().find("Point 2 (" + point + ")"), 0u) << point;
        EXPECT_EQ(alphas(), before);
    }
}
