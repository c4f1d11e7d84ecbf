/*
 * Keeps a module's fields in order, some owned and some only listed. A field in the list points
 * back to its container, and forget() undoes both sides; a field's destructor calls it too, so
 * deleted fields vanish from the list by themselves.
 */
#include "kxFieldContainer.h"

#include "kxBaseOp.h"
#include "kxConnectors.h"

#include <algorithm>

namespace kx {

KX_CLASS_SOURCE(FieldContainer)

FieldContainer::~FieldContainer()
{
    // The last field first: it may refer to earlier ones, and each takes itself off the list.
    while (!_entries.empty()) {
        // A copy, since deleting the field erases its entry from the vector.
        const Entry entry = _entries.back();
        if (entry.isOwned) {
            delete entry.field;
        } else {
            forget(*entry.field);
        }
    }
}

Field* FieldContainer::addField(Field* field, bool own)
{
    if (!field) {
        return nullptr;
    }
    // A field has one container at most. The former one also gives up its ownership; `own` decides
    // anew.
    if (field->_container) {
        field->_container->forget(*field);
    }
    field->_container = this;
    _entries.push_back({field, own});
    return field;
}

Field* FieldContainer::at(KXint64 index) const
{
    return index >= 0 && index < KXint64(_entries.size()) ? _entries[size_t(index)].field : nullptr;
}

Field* FieldContainer::getField(const std::string& name) const
{
    for (const Entry& entry : _entries) {
        if (entry.field->getName() == name) {
            return entry.field;
        }
    }
    return nullptr;
}

KXint64 FieldContainer::getField(const Field* field) const
{
    for (size_t i = 0; i < _entries.size(); ++i) {
        if (_entries[i].field == field) {
            return KXint64(i);
        }
    }
    return -1;
}

InputConnectorField* FieldContainer::getInputConnectorField(int i) const
{
    return _module ? _module->getInputField(i) : nullptr;
}

OutputConnectorField* FieldContainer::getOutputConnectorField(int i) const
{
    return _module ? _module->getOutputField(i) : nullptr;
}

void FieldContainer::activateAttachments()
{
    if (_isActive) {
        return;
    }
    _isActive = true;
    // Size and state are read again each time, as those who are told may add or remove fields or
    // deactivate the container.
    for (size_t i = 0; i < _entries.size() && _isActive; ++i) {
        _entries[i].field->tellWhatWasMissed();
    }
}

void FieldContainer::forget(const Field& field)
{
    // Searched from the back, where the destructor takes its fields.
    const auto at =
        std::find_if(_entries.rbegin(), _entries.rend(), [&](const Entry& entry) { return entry.field == &field; });
    if (at == _entries.rend()) {
        return;
    }
    at->field->_container = nullptr;
    // base() of a reverse iterator lies one element further on, hence std::next.
    _entries.erase(std::next(at).base());
}

} // namespace kx
