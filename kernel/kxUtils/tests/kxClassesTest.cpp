#include "kxBase.h"
#include "kxImagePropertyExtensionContainer.h"
#include "kxNotify.h"
#include "kxRefCounting.h"
#include "kxReports.h"
#include "kxUtilsAPI.h"
#include "TestFolders.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <memory>
#include <sstream>
#include <thread>

namespace kx {

class Tag : public ImagePropertyExtension
{
    KX_CLASS(Tag, ImagePropertyExtension)
public:
    explicit Tag(std::string text = "") : _text(std::move(text)) {}
    bool operator==(const ImagePropertyExtension& other) const override
    {
        return getValueText() == other.getValueText();
    }
    ImagePropertyExtension* clone() const override { return _text == "unique" ? nullptr : new Tag(*this); }
    std::string getValueText() const override { return _text; }

private:
    std::string _text;
};

class SpecialTag : public Tag
{
    KX_CLASS(SpecialTag, Tag)
public:
    using Tag::Tag;
    ImagePropertyExtension* clone() const override { return new SpecialTag(*this); }
};

class Forgotten : public Base
{
    KX_CLASS(Forgotten, Base)
};

KX_CLASS_SOURCE(Tag)
KX_CLASS_SOURCE(SpecialTag)
KX_CLASS_SOURCE(Forgotten)
} // namespace kx

using namespace kx;

static const char* const parameterError = "KX Error 19:BadParameter";
static const char* const programmingError = "KX Error 14:ProgrammingError";

static int numInstances(const char* className)
{
    return Runtime::fromName(className)->getInstanceCounter();
}

TEST(Runtime, libraryRegistersItsClassesAndTakesThemAlong)
{
    void* library = dlopen((std::string(buildFolder()) + "/lib/libkxTestClasses.so").c_str(), RTLD_NOW);
    ASSERT_TRUE(library) << dlerror();
    const RuntimeType* shape = Runtime::fromName("Shape");
    const RuntimeType* triangle = Runtime::fromName("Triangle");
    const RuntimeType* rightTriangle = Runtime::fromName("RightTriangle");
    ASSERT_TRUE(shape && triangle && rightTriangle);
    EXPECT_STREQ(triangle->getDllName(), "kxTestClasses");
    EXPECT_EQ(rightTriangle->getParent(), triangle);
    EXPECT_TRUE(rightTriangle->isDerivedFrom(Base::getClassTypeId()));
    EXPECT_FALSE(shape->isDerivedFrom(triangle));
    EXPECT_EQ(Runtime::getAllDerivedFrom(shape).size(), 3u);

    EXPECT_FALSE(shape->createInstance());
    {
        const std::unique_ptr<Base> object(static_cast<Base*>(rightTriangle->createInstance()));
        const std::unique_ptr<Base> parent(static_cast<Base*>(triangle->createInstance()));
        ASSERT_TRUE(object && parent);
        EXPECT_EQ(object->getTypeId(), rightTriangle);
        EXPECT_STREQ(object->getTypeIdName(), "RightTriangle");
        EXPECT_EQ(object->typeInstanceCounter(), 1);
        EXPECT_EQ(numInstances("Triangle"), 1);
        EXPECT_EQ(numInstances("Shape"), 0);
        EXPECT_EQ(numInstances("Base"), 0);
        EXPECT_EQ(Runtime::getNumInstancesDependentOnDll("kxTestClasses"), 2);
    }
    EXPECT_EQ(Runtime::getNumInstancesDependentOnDll("kxTestClasses"), 0);

    int* isUnloading = static_cast<int*>(dlsym(library, "isCurrentlyUnloadingLibrary"));
    ASSERT_TRUE(isUnloading);
    *isUnloading = 1;
    // The system's own: with a sanitizer, test programs have one that keeps libraries loaded.
    reinterpret_cast<int (*)(void*)>(dlsym(RTLD_NEXT, "dlclose"))(library);
    EXPECT_FALSE(Runtime::fromName("Shape"));
    EXPECT_FALSE(Runtime::fromName("Triangle"));
    EXPECT_FALSE(Runtime::fromName("RightTriangle"));
    EXPECT_TRUE(Runtime::fromName("Base"));
}

TEST(Runtime, refusesWhatCannotBeRegistered)
{
    Reports reports;
    const auto create = []() -> void* { return nullptr; };
    const RuntimeType* first = Runtime::initType(nullptr, "NULL", "pre", "Fix", create);
    EXPECT_EQ(Runtime::fromName("preFix"), first);
    EXPECT_EQ(first->getParent(), nullptr);
    EXPECT_TRUE(reports.takeMessages().empty());

    EXPECT_EQ(Runtime::initType(nullptr, "Base", nullptr, "preFix", create), Runtime::badType());
    EXPECT_EQ(Runtime::initType(first, "Base", nullptr, "Other", create), first);
    EXPECT_EQ(Runtime::initType(nullptr, "Base", "pre", "", create), nullptr);
    EXPECT_EQ(reports.takeMessages(), std::vector<std::string>(3, programmingError));
    EXPECT_EQ(Runtime::fromName("preFix"), first);

    EXPECT_EQ(Runtime::fromName("Unknown"), nullptr);
    EXPECT_TRUE(reports.takeMessages().empty());
    EXPECT_EQ(Runtime::fromName(""), nullptr);
    Runtime::destroyType(nullptr);
    EXPECT_EQ(reports.takeMessages(), std::vector<std::string>(2, parameterError));
    EXPECT_EQ(Runtime::getNumInstancesDependentOnDll(""), -1);
    Runtime::destroyType("preFix");
    EXPECT_EQ(Runtime::fromName("preFix"), nullptr);
}

TEST(Runtime, walkGoesByBucketAndNewestFirst)
{
    Runtime::setRecentlyLoadedDllName("walk");
    // "AB" and "CB" differ in bucket; the two-letter names with 0xe9 have the last one.
    for (const char* name :
         {"AB", "A",
          "\xe9"
          "a"}) {
        Runtime::initType(nullptr, "NULL", nullptr, name, nullptr);
    }
    std::string names;
    for (const RuntimeType* type = Runtime::getFirstEntry(); type; type = Runtime::getNextEntry()) {
        Runtime::getNumInstancesDependentOnDll("walk"); // must not disturb the walk
        if (type->getDllName() == std::string("walk") || type == Base::getClassTypeId()) {
            names += std::string(type->getName()) + " ";
        }
    }
    EXPECT_EQ(
        names, "A Base AB \xe9"
               "a ");
    Runtime::destroyRuntimeTypesOfDll("walk");
    EXPECT_FALSE(Runtime::fromName("A"));
}

TEST(Runtime, objectsOfUnregisteredClassesAreReported)
{
    Reports reports;
    {
        const Forgotten object;
        EXPECT_EQ(
            reports.takeMessages(), (std::vector<std::string>{"KX Error 39:RequiredTypeNotRegistered", std::string()}));
        EXPECT_STREQ(object.getTypeIdName(), "<Name of Uninitialized Type>");
        ASSERT_EQ(reports.infos.size(), 1u);
        EXPECT_EQ(reports.infos[0].functionName, "Forgotten");
    }
    EXPECT_EQ(numInstances("Base"), 0);
}

TEST(Runtime, finalCheckNamesWhatStillLives)
{
    const auto endRuntime = [] {
        Runtime::setRecentlyLoadedDllName("leaky");
        ThreadSafeAdd(Runtime::initType(nullptr, "NULL", nullptr, "Leak", nullptr)->getInstanceCounter(), 3);
        KXErrorOutput.reset();
        KXErrorOutput.sendMessagesToCout(false);
        KXErrorOutput.sendMessagesToCerr(true);
        KXErrorOutput.setTerminationType(KX_FATAL, KX_EXIT_WITH_ERROR_CODE);
        KXSetCheckBitMask(1);
        Runtime::destroy();
    };
    EXPECT_EXIT(
        endRuntime(), testing::ExitedWithCode(KX_NO_ERROR_MESSAGE),
        "RuntimeType Leak from library leaky and id .* has instance count 3");

    const auto useAfterwards = [] {
        Runtime::destroy();
        try {
            Runtime::fromName("Base");
        } catch (int code) {
            _exit(code);
        }
    };
    EXPECT_EXIT(useAfterwards(), testing::ExitedWithCode(KX_BAD_POINTER_OR_0), "");
}

TEST(Base, copiesAreCountedOnAllThreads)
{
    Runtime::setRecentlyLoadedDllName("kxClassesTest");
    ImagePropertyExtension::initClass();
    Tag::initClass();
    SpecialTag::initClass();
    const SpecialTag original("a");
    const auto makeMany = [&] {
        std::vector<SpecialTag> copies(1000, original);
        copies[0] = copies[1];
    };
    std::thread other(makeMany);
    makeMany();
    other.join();
    EXPECT_EQ(numInstances("SpecialTag"), 1);
    EXPECT_EQ(numInstances("Tag"), 0);
}

TEST(RefCounting, lastReferenceDeletes)
{
    struct Counted : RefCounting
    {
        explicit Counted(int& numDeleted) : _numDeleted(numDeleted) {}
        ~Counted() override { ++_numDeleted; }
        int& _numDeleted;
    };
    int numDeleted = 0;
    auto* object = new Counted(numDeleted);
    object->ref();
    object->ref();
    object->unref();
    auto* copy = new Counted(*object);
    EXPECT_EQ(numDeleted, 0);
    copy->unref(); // a copy has no references of its own
    EXPECT_EQ(numDeleted, 1);
    object->unrefNoDelete();
    object->unrefNoDelete();
    EXPECT_EQ(numDeleted, 1);
    object->unref();
    EXPECT_EQ(numDeleted, 2);
}

TEST(ImagePropertyExtensions, containerOwnsFindsAndClones)
{
    if (!Tag::getClassTypeId()) {
        ImagePropertyExtension::initClass();
        Tag::initClass();
        SpecialTag::initClass();
    }
    ImagePropertyExtensionContainer::initClass();
    {
        ImagePropertyExtensionContainer container;
        container.append(new Tag("a"));
        container.append(new SpecialTag("b"));
        auto* last = new Tag("c");
        container.append(last);
        container.append(last);
        container.append(nullptr);
        EXPECT_EQ(container.appendClone(Tag("unique")), nullptr);
        ASSERT_EQ(container.getNumEntries(), 3u);

        std::ostringstream text;
        text << container;
        EXPECT_EQ(
            text.str(), "ImagePropertyExtension[0] : a\n\nImagePropertyExtension[1] : b\n\n"
                        "ImagePropertyExtension[2] : c\n\n");

        ImagePropertyExtensionContainer copy(container);
        EXPECT_EQ(copy, container);
        EXPECT_EQ(copy.findEntry(last), -1);
        EXPECT_EQ(container.findEntry(last), 2);
        EXPECT_EQ(copy.getNumEntriesOfType(Tag::getClassTypeId()), 2u);
        EXPECT_EQ(copy.findFirstEntryOfType(SpecialTag::getClassTypeId()), 1);
        EXPECT_EQ(copy.getFirstEntryOfType(ImagePropertyExtension::getClassTypeId()), nullptr);
        EXPECT_EQ(copy.findFirstEntryOfType(nullptr), -1);
        copy.removeEntriesOfType(Tag::getClassTypeId());
        ASSERT_EQ(copy.getNumEntries(), 1u);
        EXPECT_EQ(copy.getEntry(0u)->getValueText(), "b");
        EXPECT_FALSE(copy.removeEntry(1u));
        EXPECT_NE(copy, container);
        copy = container;
        EXPECT_TRUE(container.removeEntry(last));
        EXPECT_EQ(copy.getNumEntries(), 3u);
    }
    EXPECT_EQ(numInstances("Tag"), 0);
    const std::unique_ptr<ImagePropertyExtensionContainer> created(static_cast<ImagePropertyExtensionContainer*>(
        Runtime::fromName("ImagePropertyExtensionContainer")->createInstance()));
    EXPECT_EQ(created->getNumEntries(), 0u);
}
