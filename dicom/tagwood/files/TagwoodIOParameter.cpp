#include "TagwoodIOParameter.h"

#include "TagwoodException.h"

#include <algorithm>

namespace Tagwood {

namespace {

boost::shared_ptr<TagId> copyOfBound(const boost::shared_ptr<TagId>& bound)
{
    return bound ? TagId::create(*bound) : bound;
}

template <typename T> bool isSelected(const std::vector<T>& toIgnore, const std::vector<T>& toProcess, const T& what)
{
    const auto contains = [&](const std::vector<T>& list) {
        return std::find(list.begin(), list.end(), what) != list.end();
    };
    return toProcess.empty() ? !contains(toIgnore) : contains(toProcess);
}
} // namespace

boost::shared_ptr<const IOParameter> IOParameter::_prototype;

boost::shared_ptr<IOParameter> IOParameter::create(std::string fileName, bool forWriting, bool headerOnly, bool utf8)
{
    if (!_prototype) {
        throw Exception("IOParameter::create", "no DICOM parameters are registered");
    }
    return _prototype->cloneWith(std::move(fileName), forWriting, headerOnly, utf8);
}

IOParameter::IOParameter(const IOParameter& other)
{
    *this = other;
}

IOParameter& IOParameter::operator=(const IOParameter& other)
{
    if (this == &other) {
        return *this;
    }
    _interval = {copyOfBound(other._interval.first), copyOfBound(other._interval.second)};
    _idsToIgnore = other._idsToIgnore;
    _idsToProcess = other._idsToProcess;
    _vrsToIgnore = other._vrsToIgnore;
    _vrsToProcess = other._vrsToProcess;
    return *this;
}

bool IOParameter::processVR(const std::vector<Vr>& toIgnore, const std::vector<Vr>& toProcess, const Vr& vr)
{
    return isSelected(toIgnore, toProcess, vr);
}

bool IOParameter::processVR(const Vr& vr) const
{
    return processVR(_vrsToIgnore, _vrsToProcess, vr);
}

bool IOParameter::processTagId(
    const std::vector<TagId>& toIgnore, const std::vector<TagId>& toProcess, const TagIdInterval& interval,
    const TagId& id)
{
    return isSelected(toIgnore, toProcess, id) && (!interval.first || *interval.first <= id) &&
           (!interval.second || id < *interval.second);
}

bool IOParameter::processTagId(const TagId& id) const
{
    return processTagId(_idsToIgnore, _idsToProcess, _interval, id);
}

bool IOParameter::process(const TagInfo& info) const
{
    return processVR(info.vr()) && processTagId(info.id());
}

boost::shared_ptr<const IOParameter> IOParameter::prototype()
{
    return _prototype;
}

void IOParameter::setPrototype(boost::shared_ptr<const IOParameter> prototype)
{
    _prototype.swap(prototype);
}
} // namespace Tagwood
