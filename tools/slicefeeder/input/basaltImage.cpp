#include "basaltImage.h"

namespace {

int reported(int code, const char* call, sourceLocation location = {})
{
    if (code) {
        printFailedCall(std::cerr << "ERROR in ", call, code, location);
    }
    return code;
}

} // namespace

void printFailedCall(std::ostream& stream, const char* call, int code, const sourceLocation& location)
{
    const char* const text = BasaltgetErrorString(code);
    stream << call << ": " << (text ? text : "Unknown return code " + std::to_string(code)) << " (in " << location
           << ")\n";
}

basaltImage::basaltImage(const std::string& fileName)
{
    reported(BasaltnewImageParset(&_imgparset), "BasaltnewImageParset(&imgparset)");
    reported(BasaltnewFormatParset(&_fmtparset), "BasaltnewFormatParset(&fmtparset)");
    _result = BasaltnewFileByName(&_file, fileName.c_str(), kBasaltaccessRead);
    if (!_result) {
        _result = BasaltnewImageRead(&_image, _file, _imgparset, _fmtparset);
    }
}

basaltImage::~basaltImage()
{
    if (_image) {
        BasaltendImageRead(_image);
    }
    reported(BasaltdeleteImageParset(_imgparset), "BasaltdeleteImageParset(imgparset)");
    reported(BasaltdeleteFormatParset(_fmtparset), "BasaltdeleteFormatParset(fmtparset)");
    if (_file) {
        reported(BasaltcloseDeleteFile(_file), "BasaltcloseDeleteFile(file)");
    }
}
