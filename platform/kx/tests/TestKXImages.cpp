/*
 * Checks that the output of TestFormula has a size, 100 along x.
 */
#include "KXHandles.h"

#include <gtest/gtest.h>

TEST(KXImages, exist)
{
    KXModuleHandle module("TestFormula");
    int x = 0, y, z, c, t, u;
    EXPECT_EQ(KXImageGetSize6D(module.field("output0"), &x, &y, &z, &c, &t, &u), 0);
    EXPECT_EQ(x, 100);
}
