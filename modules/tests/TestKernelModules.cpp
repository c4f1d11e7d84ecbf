// The Tester goes over every module of the delivered kernel libraries. Later ones join by themselves.

#include "kxBaseOp.h"
#include "TesterRun.h"

#include <QTemporaryDir>

#include <unistd.h>

namespace {

std::vector<std::string> deliveredTypes()
{
    KXInit(1, 8, 23);
    for (const std::string& library : kx::Tools::separate(KERNEL_LIBRARIES, " ")) {
        if (KXLoadLibrary(library.c_str()) != 0) {
            throw std::runtime_error("Cannot load " + library);
        }
    }
    std::vector<std::string> types;
    for (const kx::RuntimeType* type = kx::Runtime::getFirstEntry(); type; type = kx::Runtime::getNextEntry()) {
        if (type->isDerivedFrom(kx::BaseOp::getClassTypeId()) && type->getCreateCB()) {
            types.push_back(type->getName());
        }
    }
    for (const std::string& excluded : kx::Tools::separate(Module("Tester").value("doNotTest") + "\nBadModule", "\n")) {
        types.erase(std::remove(types.begin(), types.end(), excluded), types.end());
    }
    std::sort(types.begin(), types.end());
    return types;
}

class Delivered : public DiagnosisFixture, public testing::WithParamInterface<std::string>
{
protected:
    /// The Tester presses every button, also those that save.
    void SetUp() override
    {
        const std::string folder = _folder.path().toStdString();
        ASSERT_EQ(chdir(folder.c_str()), 0);
        setenv("HOME", folder.c_str(), 1);
        setenv("XDG_CACHE_HOME", folder.c_str(), 1); // for the graphics driver
        DiagnosisFixture::SetUp();
    }

    QTemporaryDir _folder;
};

TEST_P(Delivered, HasNoFault)
{
    // Callers know this one field by a name with an underscore, so it stays.
    const bool hasOddName = GetParam() == "ProfileGraph";
    // These two complain about what they can't use, and about nothing else. A fast machine gets to more of it.
    const std::string refusal = GetParam() == "BrixVolumeSave"      ? "a cache file needs a name"
                                : GetParam() == "BrixImageToVolume" ? "channels can't become a volume"
                                                                    : "";
    // The time of a family only says how many images are tried. That of the module is so long that no family is left
    // out, and no slow machine is taken for an endless loop.
    for (Module::Values settings : {Module::Values{{"imgSizeLimit", "0"}}, Module::Values()}) {
        settings.insert(settings.end(), {{"mSecsPerTest", "1500"}, {"mSecsPerModule", "200000"}});
        const TesterRun run(GetParam(), settings);
        ASSERT_TRUE(run.hasTested()) << run.value("reportView");
        const std::string errors = refusal.empty() ? "0" : run.value("testErrorInfos");
        ASSERT_EQ(run.faults(), "0 " + errors + (hasOddName ? " 1" : " 0"))
            << "imgSizeLimit " << run.value("imgSizeLimit") << "\n"
            << run.messages();
        const std::vector<std::string> complaints = kx::Tools::separate(run.value("infoView"), "Message='");
        for (size_t i = 1; i < complaints.size(); ++i) {
            ASSERT_TRUE(!refusal.empty() && complaints[i].find(refusal) != std::string::npos) << complaints[i];
        }
        ASSERT_EQ(run.has("infoView", "untypical format:\noutputXYCG_StdDevMarkerlist.\n"), hasOddName);
    }
}

INSTANTIATE_TEST_SUITE_P(Modules, Delivered, testing::ValuesIn(deliveredTypes()), [](const auto& type) {
    return type.param;
});

} // namespace
