#pragma once

#include <mutex>
#include <streambuf>
#include <string>

/// An error for the kernel's output, and so for the program's log.
void brixReportError(const std::string& message);

/// While it lives, it takes what the renderer and its threads tell the error stream, which users don't see.
class brixErrorListener : private std::streambuf
{
public:
    brixErrorListener();
    ~brixErrorListener() override;
    brixErrorListener(const brixErrorListener&) = delete;

    /// Stops listening, and gives what it has heard.
    std::string finish();

private:
    int overflow(int character) override;

    std::mutex _mutex;
    std::string _text;
    std::streambuf* _previous;
};
