#pragma once

#include "BasaltfileHandleBase.h"

/// Data that the caller's functions read or write.
class BasaltfileHandleProc : public BasaltfileHandleBase
{
public:
    struct Functions
    {
        void* user;
        BasaltopenProc open;
        BasaltreadProc read;
        BasaltwriteProc write;
        BasaltseekProc seek;
        BasalttellProc tell;
        BasaltcloseProc close;
    };
    BasaltfileHandleProc(const Functions& functions, int accessMode);

    int open() override;
    int read(void* buffer, int count, int* done) override;
    int write(const void* buffer, int count, int* done) override;
    int seek(int64_t offset, int origin) override;
    int tell(int64_t* position) override;
    int close() override;

private:
    const Functions _functions;
};
