#include "kxTestProcess.h"

#include "kxErrorCollector.h"

#include <algorithm>
#include <climits>
#include <csignal>
#include <dlfcn.h>
#include <fcntl.h>
#include <filesystem>
#include <link.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

namespace kx {

namespace {

/// Null for an address in the program itself.
link_map* libraryAt(const void* address)
{
    Dl_info info;
    link_map* library = nullptr;
    const bool isKnown = dladdr1(address, &info, reinterpret_cast<void**>(&library), RTLD_DL_LINKMAP);
    return isKnown && library && *library->l_name ? library : nullptr;
}

link_map* libraryOf(const BaseOp& module)
{
    const RuntimeType* type = module.getTypeId();
    return type ? libraryAt(reinterpret_cast<const void*>(type->getCreateCB())) : nullptr;
}

/// Absolute, also if it was loaded by a relative name and the working folder has changed since.
std::filesystem::path fileOf(link_map* library)
{
    const std::filesystem::path file = library->l_name;
    char folder[PATH_MAX];
    return file.is_relative() && dlinfo(library, RTLD_DI_ORIGIN, folder) == 0 ? folder / file.filename() : file;
}

/// Lists a library after all that it links. A user's library may link one that only its host knew where to find.
void listWithNeeded(link_map* library, std::vector<link_map*>& seen, std::vector<std::string>& files)
{
    if (std::find(seen.begin(), seen.end(), library) != seen.end()) {
        return;
    }
    seen.push_back(library);
    const char* names = nullptr;
    std::vector<size_t> needed;
    for (const auto* entry = library->l_ld; entry->d_tag != DT_NULL; ++entry) {
        if (entry->d_tag == DT_STRTAB) {
            // The loader makes the address absolute, except in a table that is read-only.
            const auto address = entry->d_un.d_ptr;
            names = reinterpret_cast<const char*>(address < library->l_addr ? address + library->l_addr : address);
        } else if (entry->d_tag == DT_NEEDED) {
            needed.push_back(entry->d_un.d_val);
        }
    }
    for (const size_t offset : needed) {
        if (void* handle = dlopen(names + offset, RTLD_LAZY | RTLD_NOLOAD)) {
            link_map* other = nullptr;
            dlinfo(handle, RTLD_DI_LINKMAP, &other);
            listWithNeeded(other, seen, files);
            dlclose(handle);
        }
    }
    files.push_back(fileOf(library));
}

std::vector<std::string>
commandLine(const std::string& program, const std::string& folder, const BaseOp& module, const TestOrder& order)
{
    std::vector<std::string> words(protocol::FirstLibrary);
    words[0] = program;
    words[protocol::ParentId] = std::to_string(getpid());
    words[protocol::Folder] = folder;
    words[protocol::TypeName] = module.getTypeIdName();
    words[protocol::Tests] = std::to_string(order.tests);
    words[protocol::ImageMode] = std::to_string(order.imageMode);
    words[protocol::ImgSizeLimit] = std::to_string(order.imgSizeLimit);
    words[protocol::MSecsPerModule] = std::to_string(order.mSecsPerModule);
    words[protocol::MSecsPerTest] = std::to_string(order.mSecsPerTest);
    words[protocol::ReportsLeaks] = std::to_string(order.reportsLeaks);
    std::vector<link_map*> seen;
    listWithNeeded(libraryOf(module), seen, words);
    return words;
}

std::string childProgram()
{
    return fileOf(libraryAt(reinterpret_cast<const void*>(&childProgram))).parent_path() / "../bin/kxmoduletest";
}

std::string describeEnd(int status)
{
    if (WIFSIGNALED(status)) {
        return "signal " + std::to_string(WTERMSIG(status)) + " (" + strsignal(WTERMSIG(status)) + ")";
    }
    return "exit code " + std::to_string(WEXITSTATUS(status));
}

} // namespace

bool TestProcess::canTest(const BaseOp& module)
{
    return libraryOf(module) != nullptr;
}

TestProcess::TestProcess(const BaseOp& module, TestInfos& infos, ErrorCollector& errors)
    : _module(module), _infos(infos), _errors(errors)
{
    // What this process reports meanwhile is not the tested module's doing.
    _errors.setDeaf(true);
}

TestProcess::~TestProcess()
{
    _kill();
    if (_pipe >= 0) {
        close(_pipe);
    }
    if (!_folder.empty()) {
        std::error_code ignored;
        std::filesystem::remove_all(_folder, ignored);
    }
    _errors.setDeaf(false);
}

std::optional<unsigned>
TestProcess::run(const TestOrder& order, const std::function<bool(const std::string&)>& keepAlive)
{
    using namespace std::chrono;
    if (const int error = _makeFolder()) {
        _addFatal(std::string("was not tested: no temporary folder could be made: ") + std::strerror(error) + ".");
        return std::nullopt;
    }
    const std::string program = childProgram();
    if (const int error = _start(program, order)) {
        _addFatal("was not tested: " + program + " could not be started: " + std::strerror(error) + ".");
        return std::nullopt;
    }
    _errors.setCurrentDescription("\nWhile loading its library and creating it.");

    // The last family may begin at the end of the module's time, and run twice.
    const auto patience = milliseconds(order.mSecsPerModule) + 2 * milliseconds(order.mSecsPerTest) + seconds(10);
    const auto deadline = steady_clock::now() + patience;
    bool isKilled = false;
    bool isWanted = true;
    // An open pipe does not prove that the child lives: a process that it started may hold it.
    while (isWanted && !_hasAnswered && !_hasEnded()) {
        isKilled = steady_clock::now() > deadline;
        if (isKilled) {
            break;
        }
        _read(_pipe < 0 ? 1 : 50);
        isWanted = keepAlive(_progress);
    }
    _kill();
    while (!_hasAnswered && _read(0)) {
    }

    if (!_hasAnswered && isWanted) {
        const std::string waited = std::to_string(duration_cast<seconds>(patience).count());
        const std::string end = isKilled ? "it was still running after " + waited + " s and was killed with " : "";
        _addFatal(
            "crashed: " + end + describeEnd(_exitStatus) + "." + _errors.getCurrentDescription() + "\n" + _progress);
    }
    return _result;
}

int TestProcess::_makeFolder()
{
    std::error_code error;
    const std::filesystem::path temporary = std::filesystem::temp_directory_path(error);
    if (error) {
        return error.value();
    }
    std::string folder = std::filesystem::absolute(temporary, error) / "kxmoduletest-XXXXXX";
    if (error || !mkdtemp(folder.data())) {
        return error ? error.value() : errno;
    }
    _folder = folder;
    return 0;
}

int TestProcess::_start(const std::string& program, const TestOrder& order)
{
    std::vector<std::string> words = commandLine(program, _folder, _module, order);
    std::vector<char*> arguments;
    for (std::string& word : words) {
        arguments.push_back(word.data());
    }
    arguments.push_back(nullptr);

    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) {
        return errno;
    }
    _pipe = ends[0];
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, ends[1], protocol::pipeDescriptor);
    posix_spawn_file_actions_addclosefrom_np(&actions, protocol::pipeDescriptor + 1);
    // In a session of its own: what the module signals to its process group does not reach this process.
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    pid_t child = 0;
    const int error = posix_spawn(&child, program.c_str(), &actions, &attributes, arguments.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    close(ends[1]);
    _child = error ? 0 : child;
    return error;
}

bool TestProcess::_read(int milliseconds)
{
    pollfd waiting{_pipe, POLLIN, 0};
    if (poll(&waiting, 1, milliseconds) <= 0) {
        return false;
    }
    char buffer[65536];
    const ssize_t count = read(_pipe, buffer, sizeof buffer);
    if (count <= 0) {
        close(std::exchange(_pipe, -1));
        return false;
    }
    _unread.append(buffer, size_t(count));
    std::string_view rest = _unread;
    while (const auto record = protocol::takeRecord(rest)) {
        _take(*record);
    }
    _unread.erase(0, _unread.size() - rest.size());
    return true;
}

void TestProcess::_take(const protocol::Record& record)
{
    const auto& [kind, numbers, texts] = record;
    switch (kind) {
    case protocol::Record::MemoryUnchecked:
        _wasMemoryChecked = false;
        break;
    case protocol::Record::Progress:
        _progress = texts[0];
        _errors.setCurrentDescription(texts[1]);
        break;
    case protocol::Record::Finding:
        _infos.add(TestInfos::Messages(numbers[0]), texts[0], TestInfos::Importance(numbers[1]), texts[1], texts[2]);
        break;
    case protocol::Record::KernelMessage:
        _errors.collect(KXMessageType(numbers[0]), texts[0].c_str());
        break;
    case protocol::Record::Result:
        _result = numbers[0];
        [[fallthrough]];
    case protocol::Record::Refusal:
        _hasAnswered = true;
        break;
    }
}

bool TestProcess::_hasEnded() const
{
    // It is not reaped yet, so that its id names no other process group when that is killed.
    siginfo_t end{};
    return waitid(P_PID, id_t(_child), &end, WEXITED | WNOHANG | WNOWAIT) != 0 || end.si_pid != 0;
}

void TestProcess::_kill()
{
    if (!_child) {
        return;
    }
    kill(-_child, SIGKILL);
    while (waitpid(_child, &_exitStatus, 0) < 0 && errno == EINTR) {
    }
    _child = 0;
}

void TestProcess::_addFatal(const std::string& what)
{
    _infos.add(TestInfos::FreeText, "", TestInfos::Fatal, "*** Module '" + _module.whoAmI(true) + "' " + what);
}

} // namespace kx
