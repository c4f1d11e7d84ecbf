#pragma once

#include "TestFiles.h"

#include <csignal>

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

/// How a program ended, and what it printed.
struct Ending
{
    bool says(const std::string& text) const { return output.find(text) != std::string::npos; }

    int status; ///< negative as the program returns it; 1000 plus the number of a signal
    std::string output;
    long peakKilobytes;
};

/// A program that runs. A limit on the size of its files stands for a full disk, or kills it in the middle of a write.
class Running
{
public:
    explicit Running(std::vector<std::string> command, rlim_t fileLimit = RLIM_INFINITY, bool isKilledAtLimit = false)
    {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) != 0 || (_process = fork()) < 0) {
            std::abort();
        }
        if (_process == 0) {
            dup2(ends[1], STDOUT_FILENO);
            dup2(ends[1], STDERR_FILENO);
            const rlimit size{fileLimit, fileLimit}, noCore{0, 0};
            setrlimit(RLIMIT_FSIZE, &size);
            setrlimit(RLIMIT_CORE, &noCore);
            std::signal(SIGXFSZ, isKilledAtLimit ? SIG_DFL : SIG_IGN);
            std::vector<char*> words;
            for (std::string& word : command) {
                words.push_back(word.data());
            }
            words.push_back(nullptr);
            execvp(words[0], words.data());
            _exit(127);
        }
        close(ends[1]);
        _output = ends[0];
    }

    /// Until it is called, the program waits when it has filled the pipe.
    Ending finish()
    {
        while (readMore()) {
        }
        close(_output);
        int state = 0;
        rusage usage{};
        wait4(_process, &state, 0, &usage);
        return {WIFEXITED(state) ? int8_t(WEXITSTATUS(state)) : 1000 + WTERMSIG(state), _text, usage.ru_maxrss};
    }

    void waitFor(const std::string& text)
    {
        while (_text.find(text) == std::string::npos && readMore()) {
        }
    }

private:
    bool readMore()
    {
        char buffer[4096];
        const ssize_t count = read(_output, buffer, sizeof buffer);
        _text.append(buffer, size_t(std::max<ssize_t>(count, 0)));
        return count > 0;
    }

    pid_t _process = 0;
    int _output = -1;
    std::string _text;
};

/// The command that starts the import tool with these arguments.
inline std::vector<std::string> slicefeeder(std::vector<std::string> arguments)
{
    arguments.insert(arguments.begin(), std::string(buildFolder()) + "/bin/slicefeeder");
    return arguments;
}
