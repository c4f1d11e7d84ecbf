#pragma once

#include "BasaltfileHandleBase.h"
#include "BasaltMemory.h"
#include "NewFile.h"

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
    int getSize(int64_t* size) override;
    int close() override;

protected:
    explicit BasaltfileHandleCFile(int accessMode) : _isOwner(true) { setAccessMode(accessMode); }

    FILE* _stream = nullptr;

private:
    const bool _isOwner;
};

/// A file by its name.
///
/// What is written takes its place when everything went well.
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

    const BasaltString _name;
    NewFile::Replacement _replacement;
};
