#pragma once

#include "kxTestOrder.h"
#include "kxTestProtocol.h"

#include <functional>
#include <sys/types.h>

namespace kx {

/// The general tests of one module in a child process, so that neither a crash nor an endless loop harms this one.
///
/// The child is the program kxmoduletest, in the folder "bin" beside the folder of this library. It loads the
/// libraries of the module's type and tests an instance of its own. It never outlives this object or this process.
///
/// The tests press every button, also those that save. So the child's working and home folder is an empty one, which
/// is removed afterwards, and the processes that the module has started end with the child.
class TestProcess
{
public:
    /// False where the type's code lies in the running program itself, which no child can load.
    static bool canTest(const BaseOp& module);

    /// The child's findings and kernel messages go to `infos` and `errors`, as does the way it ended if that is bad.
    TestProcess(const BaseOp& module, TestInfos& infos, ErrorCollector& errors);
    ~TestProcess();
    TestProcess(const TestProcess&) = delete;
    TestProcess& operator=(const TestProcess&) = delete;

    /// Once only. Gives the tests that ran to their end, or nothing if the child gave no result. Meanwhile `keepAlive`
    /// hears the latest progress text, empty before the first, at least twenty times a second. When it says no, the
    /// child ends at once.
    std::optional<unsigned> run(const TestOrder& order, const std::function<bool(const std::string&)>& keepAlive);
    bool wasMemoryChecked() const { return _wasMemoryChecked; }

private:
    /// Both give 0, or the system's error number.
    int _makeFolder();
    int _start(const std::string& program, const TestOrder& order);
    /// False when nothing has come within that time.
    bool _read(int milliseconds);
    void _take(const protocol::Record& record);
    bool _hasEnded() const;
    void _kill();
    void _addFatal(const std::string& what);

    const BaseOp& _module;
    TestInfos& _infos;
    ErrorCollector& _errors;
    std::string _folder;
    pid_t _child = 0; ///< also the id of its process group
    int _pipe = -1;
    int _exitStatus = 0;
    std::string _unread;
    std::string _progress;
    std::optional<unsigned> _result;
    bool _hasAnswered = false;
    bool _wasMemoryChecked = true;
};

} // namespace kx
