#pragma once

#include "BasaltfileHandleBase.h"
#include "BasaltMemory.h"

/// A stream. One that the caller brought along is flushed at the end and not closed.
class BasaltfileHandleCFile : public BasaltfileHandleBase
{
public:
    BasaltfileHandleCFile(FILE* stream, int accessMode);
    ~BasaltfileHandleCFile() override { BasaltfileHandleCFile::close(); }

    int read(void* buffer, int count, int* done) override;
    int write(const void* buffer, int count, int* done) override;
    int seek(int64_t offset, int origin) override;
    int tell(int64_t* position) override;
    int close() override;

protected:
    explicit BasaltfileHandleCFile(int accessMode) : _isOwner(true) { setAccessMode(accessMode); }

    FILE* _stream = nullptr;

private:
    const bool _isOwner;
};

/// A file by its name.
///
/// What is written goes to a new file beside it, which takes its place when everything went well.
class BasaltfileHandleName : public BasaltfileHandleCFile
{
public:
    BasaltfileHandleName(const char* name, int accessMode) : BasaltfileHandleCFile(accessMode), _name(name) {}
    ~BasaltfileHandleName() override { BasaltfileHandleName::close(); }

    int open() override;
    int close() override;

private:
    void openForReading();
    void openForWriting();
    bool replaceTarget() const;

    const BasaltString _name;
    /// What is written and what it will replace; empty when the file itself is written.
    std::string _newFile, _target;
    /// The new file could not be put beside the target, so its bytes will be copied.
    bool _isCopied = false;
};
