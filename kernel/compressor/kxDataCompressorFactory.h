#pragma once

#include "kxDataCompressor.h"

#include <vector>

namespace kx {

/// A registered type with what its compressor said of itself.
struct CompressionRegisterEntry
{
    CompressionRegisterEntry(
        const RuntimeType* theType, std::string theName, std::string theInfo, std::string theVendor,
        std::string theSuffix)
        : type(theType), name(std::move(theName)), info(std::move(theInfo)), vendor(std::move(theVendor)),
          suffix(std::move(theSuffix))
    {
    }

    const RuntimeType* type;
    std::string name, info, vendor, suffix;
};

/// The compressors of the process, in the order of their registration. Not locked; nothing is thrown.
///
/// A library registers its compressor's type after its initClass, and unregisters it before the type goes.
class KXDATACOMPRESSOR_EXPORT DataCompressorFactory : public Base
{
    KX_CLASS(DataCompressorFactory, Base)
public:
    using Entries = std::vector<CompressionRegisterEntry>;

    /// Both return a kernel error code. A name can be registered once.
    static int registerCompressor(const RuntimeType* type);
    static int unregisterCompressor(const RuntimeType& type);

    /// A new compressor that the caller owns, or null. Only a failure writes the error code, which may be null.
    static DataCompressor* createCompressor(const std::string& name, int* errorCode = nullptr);

    static const Entries& getRegisteredDataCompressors() { return _dataCompressorTypes; }
    static std::vector<std::string> getRegisteredDataCompressorNames();
    /// The end of the entries when there is none.
    static Entries::const_iterator findCompressorTypeConst(const std::string& name)
    {
        return _findCompressorType(name);
    }
    static Entries::const_iterator findCompressorTypeConst(const RuntimeType& type)
    {
        return _findCompressorType(type);
    }

protected:
    static DataCompressor* _createCompressor(const RuntimeType* type, int& errorCode);
    static Entries::iterator _findCompressorType(const std::string& name);
    static Entries::iterator _findCompressorType(const RuntimeType& type);

    static Entries& _dataCompressorTypes;
};

} // namespace kx
