#pragma once

#include "../../kx/tests/KXHandles.h"
#include "kxErrorOutput.h"
#include "kxTools.h"

#include <gtest/gtest.h>

/// A kernel on this thread that prints nothing, with the error output as it is at the start.
class DiagnosisFixture : public testing::Test
{
protected:
    void SetUp() override
    {
        KXInit(1, 8, 23);
        ASSERT_EQ(KXLoadLibrary("KXDiagnosis"), 0);
        kx::KXErrorOutput.reset();
        KXSendMessagesToCout(0);
    }
};

/// As the environment makes a module: it loads fields also into a new one.
class Module : public KXModuleHandle
{
public:
    using Values = std::vector<std::pair<const char*, std::string>>;

    explicit Module(const char* type, const Values& stored = {}) : KXModuleHandle(type)
    {
        KXBeginLoadFields(get());
        for (const auto& [name, text] : stored) {
            set(name, text);
        }
        KXEndLoadFields(get());
    }

    void touch(const char* name) const { KXFieldTouch(field(name)); }
    bool has(const char* name, const std::string& part) const { return value(name).find(part) != std::string::npos; }
};
