// The program kxmoduletest: applies the general tests to one module type for a Tester, its parent process.

#include "kxAllocationLayer.h"
#include "kxCAPI.h"
#include "kxErrorCollector.h"
#include "kxHost.h"
#include "kxMemoryTester.h"
#include "kxTestOrder.h"
#include "kxTestProtocol.h"

#include <csignal>
#include <cstdio>
#include <dlfcn.h>
#include <fcntl.h>
#include <mutex>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>

using namespace kx;
using protocol::Record;

namespace {

const pid_t ownId = getpid();

void send(const Record& record)
{
    // A copy that the module has forked must not answer in our name.
    if (getpid() != ownId) {
        _exit(EXIT_FAILURE);
    }
    // A module's own threads may report too.
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    const std::string bytes = protocol::encode(record);
    for (size_t sent = 0; sent < bytes.size();) {
        const ssize_t count = write(protocol::pipeDescriptor, bytes.data() + sent, bytes.size() - sent);
        if (count < 0 && errno != EINTR) {
            _exit(EXIT_FAILURE);
        }
        sent += count > 0 ? size_t(count) : 0;
    }
}

/// Keeps nothing: each finding goes to the parent.
class SentInfos : public TestInfos
{
public:
    void
    add(Messages kind, const std::string& place, Importance importance, std::string first, std::string second) override
    {
        const MemoryTester::Sleep uncounted;
        send({Record::Finding, {uint32_t(kind), uint32_t(importance)}, {place, first, second}});
    }
};

/// Nothing that a module does here shows outside: no output, no core file, no life beyond the parent's.
void seclude(pid_t parent)
{
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (getppid() != parent) {
        _exit(EXIT_FAILURE);
    }
    const rlimit noCore{0, 0};
    setrlimit(RLIMIT_CORE, &noCore);
    fcntl(protocol::pipeDescriptor, F_SETFD, FD_CLOEXEC);
    const int nowhere = open("/dev/null", O_RDWR);
    dup2(nowhere, STDIN_FILENO);
    dup2(nowhere, STDOUT_FILENO);
    // Without the layer a sanitizer is at work, whose reports are wanted.
    if (hasAllocationLayer) {
        dup2(nowhere, STDERR_FILENO);
    }
}

/// Growing during a test, the table would look like a leak, and that test would take a second round.
void growTableOfModules()
{
    const std::vector<Engine> modules(64);
}

/// What a module saves under a relative name, or in the home folder, replaces no file of the user's.
void moveInto(const char* folder)
{
    if (const char* home = std::getenv("HOME")) {
        // A module that draws needs the key to the display, which is looked for at home.
        setenv("XAUTHORITY", (std::string(home) + "/.Xauthority").c_str(), 0);
    }
    if (chdir(folder) != 0) {
        _exit(EXIT_FAILURE);
    }
    setenv("HOME", folder, 1);
    setenv("PWD", folder, 1);
}

TestOrder orderFrom(char** arguments)
{
    const auto number = [arguments](protocol::Argument place) { return unsigned(std::stoul(arguments[place])); };
    return {number(protocol::Tests),          number(protocol::ImageMode),    number(protocol::ImgSizeLimit),
            number(protocol::MSecsPerModule), number(protocol::MSecsPerTest), number(protocol::ReportsLeaks) != 0};
}

/// Null after a finding that says why.
BaseOp* createModule(const std::string& typeName, char** libraries, TestInfos& infos)
{
    const auto refuse = [&](const std::string& reason) -> BaseOp* {
        infos.add(TestInfos::FreeText, "", TestInfos::Fatal, "*** Module '" + typeName + "' was not tested: " + reason);
        return nullptr;
    };
    for (; *libraries; ++libraries) {
        // The module's own comes last. Others may take functions from those after them.
        if (!dlopen(*libraries, (libraries[1] ? RTLD_LAZY : RTLD_NOW) | RTLD_GLOBAL)) {
            return refuse(dlerror());
        }
    }
    const RuntimeType* type = Runtime::fromName(typeName.c_str());
    if (!type || !type->getCreateCB()) {
        return refuse("its library does not register it when it is loaded.");
    }
    try {
        return static_cast<BaseOp*>(type->createInstance());
    } catch (...) {
        infos.add(TestInfos::CreationFailed, "", TestInfos::Fatal, typeName);
        return nullptr;
    }
}

void sendProgress(void* errors, const char* text)
{
    send({Record::Progress, {}, {text, static_cast<const ErrorCollector*>(errors)->getCurrentDescription()}});
}

} // namespace

int main(int count, char** arguments)
{
    if (count <= protocol::FirstLibrary) {
        std::fputs("kxmoduletest is started by the module Tester, not by hand.\n", stderr);
        return 2;
    }
    seclude(std::stoi(arguments[protocol::ParentId]));
    moveInto(arguments[protocol::Folder]);
    if constexpr (hasAllocationLayer) {
        watchAllocationsOfThisThread();
    } else {
        send({Record::MemoryUnchecked, {}, {}});
    }
    KXInit(1, 8, 23);
    KXSendMessagesToCout(0);
    // Only this thread's blocks are noted.
    Host::getDefaultHost().setMaxNumThreads(1);
    Host::getDefaultHost().getCache().setPageMargins(false);
    growTableOfModules();

    SentInfos infos;
    ErrorCollector errors;
    errors.setListener(
        [](KXMessageType type, const char* text) { send({Record::KernelMessage, {uint32_t(type)}, {text}}); });
    const TestOrder order = orderFrom(arguments);
    BaseOp* const module = createModule(arguments[protocol::TypeName], arguments + protocol::FirstLibrary, infos);
    if (module) {
        send({Record::Result, {order.carryOut(*module, infos, errors, &errors, sendProgress)}, {}});
    } else {
        send({Record::Refusal, {}, {}});
    }
    // Deleting is a test of its own, which may be switched off.
    _exit(EXIT_SUCCESS);
}
