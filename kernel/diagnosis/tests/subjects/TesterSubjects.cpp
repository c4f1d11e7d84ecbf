// Modules that do one thing when their button is touched, for the tests of the Tester's child and allocation layer.

#include "kxBaseOp.h"
#include "kxErrorOutput.h"
#include "kxModuleLibrary.h"

#include <csignal>
#include <cstring>
#include <fstream>
#include <malloc.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

using namespace kx;

/// Else the compiler removes the allocation.
template <class T> T* used(T* block)
{
    T* volatile kept = block;
    return kept;
}

void require(bool condition)
{
    if (!condition) {
        std::abort();
    }
}

/// 127 bytes, one bit for each way to get them.
void leakInEveryWay()
{
    used(std::malloc(1));
    used(strdup("a"));
    require(*used(static_cast<int*>(std::calloc(2, 2))) == 0);
    char* const grown = used(static_cast<char*>(std::realloc(used(strdup("abc")), 8)));
    require(std::strcmp(grown, "abc") == 0 && malloc_usable_size(grown) == 8);
    void* aligned = nullptr;
    require(posix_memalign(&aligned, 4096, 16) == 0 && uintptr_t(used(aligned)) % 4096 == 0);
    used(reallocarray(used(std::malloc(500)), 4, 8));
    require(uintptr_t(used(new (std::align_val_t(64)) char[64])) % 64 == 0);
}

void allocateSoundly()
{
    static const std::vector<int>* const tableOfFirstUse = new std::vector<int>(1000);
    used(tableOfFirstUse);
    std::thread([block = used(std::malloc(100))] { std::free(block); }).join();
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) // their allocators abort instead
    const volatile size_t tooMuch = SIZE_MAX - 8;
    require(!used(std::malloc(tooMuch)) && !used(std::calloc(tooMuch, 2)));
#endif
}

void overwriteLiveBlock()
{
    const volatile size_t size = 10;
    static_cast<volatile char*>(used(std::malloc(size)))[size] = 0;
}

void complain()
{
    require(write(STDOUT_FILENO, "noise", 5) == 5);
    KXErrorOutput.printAndNotify(KX_ERROR, "KX", "Function=", "complain", "Not content", "", __FILE__, __LINE__);
}

void complainAndCrash()
{
    complain();
    std::raise(SIGKILL);
}

/// Twice with a list of the latest calls, then the same again and again, then each time something else.
void complainAtLength()
{
    for (int i = 0; i < 2; ++i) {
        KXErrorOutput.printAndNotify(KX_FATAL, "KX", "Function=", "complain", "Desperate", "", __FILE__, __LINE__);
        const Engine callForTheNextList;
    }
    for (int i = 0; i < 5000; ++i) {
        complain();
    }
    for (int i = 0; i < 5000; ++i) {
        const std::string message = std::to_string(i) + " complaints";
        KXErrorOutput.printAndNotify(KX_ERROR, "KX", "Function=", "complain", message, "", __FILE__, __LINE__);
    }
}

void save()
{
    for (const std::string& folder : {std::string("."), std::string(std::getenv("HOME"))}) {
        require(bool(std::ofstream(folder + "/saved") << "by the module"));
    }
}

/// One copy goes back into the tests, another stays for a minute.
void forkTwice()
{
    const pid_t copy = fork();
    if (copy == 0) {
        return complain();
    }
    require(waitpid(copy, nullptr, 0) == copy);
    if (fork() == 0) {
        sleep(60);
        _exit(0);
    }
}

void signalProcessGroup()
{
    kill(0, SIGTERM);
}

void closeDescriptors()
{
    closefrom(0);
}

#define SUBJECT(Name, deed)                                                                                            \
    class Name : public BaseOp                                                                                         \
    {                                                                                                                  \
        KX_CLASS(Name, BaseOp)                                                                                         \
    public:                                                                                                            \
        Name() : BaseOp(0, 0), _button(getFieldContainer().addNotify("button")) {}                                     \
        void handleNotification(Field* field) override                                                                 \
        {                                                                                                              \
            if (field == _button) {                                                                                    \
                deed();                                                                                                \
            }                                                                                                          \
        }                                                                                                              \
                                                                                                                       \
    private:                                                                                                           \
        Field* _button;                                                                                                \
    };                                                                                                                 \
    KX_CLASS_SOURCE(Name)

} // namespace

namespace subjects {

SUBJECT(Leaking, leakInEveryWay)
SUBJECT(Tidy, allocateSoundly)
SUBJECT(Overwriting, overwriteLiveBlock)
SUBJECT(Complaining, complain)
SUBJECT(Dying, complainAndCrash)
SUBJECT(Flooding, complainAtLength)
SUBJECT(Saving, save)
SUBJECT(Forking, forkTwice)
SUBJECT(Signalling, signalProcessGroup)
SUBJECT(Closing, closeDescriptors)

class Undeletable : public BaseOp
{
    KX_CLASS(Undeletable, BaseOp)
public:
    Undeletable() : BaseOp(0, 0) {}
    ~Undeletable() override { require(!std::getenv("DELETING_ABORTS")); }
};
KX_CLASS_SOURCE(Undeletable)

} // namespace subjects

KX_MODULE_LIBRARY(KXTesterSubjects)
{
    subjects::Leaking::initClass();
    subjects::Tidy::initClass();
    subjects::Overwriting::initClass();
    subjects::Complaining::initClass();
    subjects::Dying::initClass();
    subjects::Flooding::initClass();
    subjects::Saving::initClass();
    subjects::Forking::initClass();
    subjects::Signalling::initClass();
    subjects::Closing::initClass();
    subjects::Undeletable::initClass();
}
