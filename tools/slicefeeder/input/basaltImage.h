#pragma once

#include "Basalt.h"
#include "messages.h"

#include <string>

/// One input file, open for reading its pixels through the image file library.
class basaltImage
{
public:
    explicit basaltImage(const std::string& fileName);
    basaltImage(const basaltImage&) = delete;
    basaltImage& operator=(const basaltImage&) = delete;
    ~basaltImage();

    /// 0 when it is open, else the library's error code.
    int result() const { return _result; }
    Basalthandle image() const { return _image; }
    Basalthandle imgparset() const { return _imgparset; }
    Basalthandle fmtparset() const { return _fmtparset; }

private:
    Basalthandle _file = nullptr;
    Basalthandle _image = nullptr;
    Basalthandle _imgparset = nullptr;
    Basalthandle _fmtparset = nullptr;
    int _result = 0;
};

/// The rest of the line that tells of a failed call of the library.
void printFailedCall(std::ostream& stream, const char* call, int code, const sourceLocation& location);
