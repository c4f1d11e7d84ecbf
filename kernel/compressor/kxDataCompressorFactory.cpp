#include "kxDataCompressorFactory.h"

#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

#include <algorithm>
#include <cstring>
#include <memory>

namespace kx {

KX_CLASS_SOURCE(DataCompressorFactory)

// Never destroyed: libraries may unregister while the process ends.
DataCompressorFactory::Entries& DataCompressorFactory::_dataCompressorTypes = *new Entries;

DataCompressorFactory::Entries::iterator DataCompressorFactory::_findCompressorType(const std::string& name)
{
    return std::find_if(_dataCompressorTypes.begin(), _dataCompressorTypes.end(), [&](const auto& entry) {
        return entry.name == name;
    });
}

DataCompressorFactory::Entries::iterator DataCompressorFactory::_findCompressorType(const RuntimeType& type)
{
    return std::find_if(_dataCompressorTypes.begin(), _dataCompressorTypes.end(), [&](const auto& entry) {
        return entry.type == &type;
    });
}

DataCompressor* DataCompressorFactory::_createCompressor(const RuntimeType* type, int& errorCode)
{
    KX_TRACE("DataCompressorFactory::_createCompressor( )");
    DataCompressor* compressor = nullptr;
    if (!type || std::strcmp(type->getName(), "BadType") == 0) {
        errorCode = KX_BAD_POINTER_OR_0;
    } else if (!type->getCreateCB()) {
        errorCode = KX_TYPE_IS_ABSTRACT;
    } else if (!type->isDerivedFrom(DataCompressor::getClassTypeId())) {
        errorCode = KX_TYPE_NOT_DERIVED_FROM_EXPECTED_PARENT_CLASS;
    } else {
        try {
            compressor = static_cast<DataCompressor*>(type->createInstance());
            errorCode = compressor ? KX_OK : KX_BAD_STATE;
        } catch (...) {
            errorCode = KX_UNKNOWN_EXCEPTION;
        }
    }
    return compressor;
}

int DataCompressorFactory::registerCompressor(const RuntimeType* type)
{
    KX_TRACE("DataCompressorFactory::registerCompressor( )");
    int code = KX_OK;
    const std::unique_ptr<DataCompressor> sample(_createCompressor(type, code));
    if (!sample) {
        return code;
    }
    try {
        const std::string name = sample->getCompressorName();
        if (_findCompressorType(name) != _dataCompressorTypes.end()) {
            return KX_TYPE_ALREADY_REGISTERED;
        }
        _dataCompressorTypes.push_back(
            {type, name, sample->getCompressorInfo(), sample->getVendor(), sample->getSuffix()});
        return KX_OK;
    } catch (...) {
        return KX_UNKNOWN_EXCEPTION;
    }
}

int DataCompressorFactory::unregisterCompressor(const RuntimeType& type)
{
    KX_TRACE("DataCompressorFactory::unregisterCompressor( )");
    const auto entry = _findCompressorType(type);
    if (entry == _dataCompressorTypes.end()) {
        return KX_REQUIRED_TYPE_NOT_REGISTERED;
    }
    _dataCompressorTypes.erase(entry);
    return KX_OK;
}

DataCompressor* DataCompressorFactory::createCompressor(const std::string& name, int* errorCode)
{
    KX_TRACE("DataCompressorFactory::createCompressor( )");
    int code = name.empty() ? KX_BAD_PARAMETER : KX_REQUIRED_TYPE_NOT_REGISTERED;
    const auto entry = name.empty() ? _dataCompressorTypes.end() : _findCompressorType(name);
    DataCompressor* const compressor =
        entry == _dataCompressorTypes.end() ? nullptr : _createCompressor(entry->type, code);
    if (!compressor && errorCode) {
        *errorCode = code;
    }
    return compressor;
}

std::vector<std::string> DataCompressorFactory::getRegisteredDataCompressorNames()
{
    KX_TRACE("DataCompressorFactory::getRegisteredDataCompressorNames( )");
    std::vector<std::string> names;
    try {
        for (const CompressionRegisterEntry& entry : _dataCompressorTypes) {
            names.push_back(entry.name);
        }
    } catch (...) {
        KXPrintAndNotifyFatal(__FILE__, __LINE__, KX_UNKNOWN_EXCEPTION);
    }
    return names;
}

} // namespace kx
