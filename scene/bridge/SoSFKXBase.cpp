/*
 * Stores a bare pointer as a field value and never frees it. Writing goes through setValue, which
 * notifies what depends on the field, and both kinds of copying take that way too.
 */
#include "SoSFKXBase.h"

#include "SoGlobalTraceBuffer.h"

PRIVATE_TYPEID_SOURCE(SoSFKXBase);

void SoSFKXBase::initClass()
{
    SO_TRACE("SoSFKXBase.cpp:SoSFKXBase::initClass");
    if (classTypeId == SoType::badType()) {
        SO_SFIELD_INIT_CLASS(SoSFKXBase, inherited);
    }
}

SoSFKXBase::SoSFKXBase()
{
    SO_TRACE("SoSFKXBase.cpp:SoSFKXBase::SoSFKXBase");
}

SoSFKXBase::~SoSFKXBase()
{
    SO_TRACE("SoSFKXBase.cpp:SoSFKXBase::~SoSFKXBase");
}

void SoSFKXBase::setValue(void* object)
{
    SO_TRACE("SoSFKXBase.cpp:SoSFKXBase::setValue");
    _value = object;
    valueChanged();
}

void* SoSFKXBase::getValue() const
{
    // Brings in a pending value from a connected field first; without it the pointer could be out
    // of date.
    evaluate();
    return _value;
}

const SoSFKXBase& SoSFKXBase::operator=(const SoSFKXBase& field)
{
    setValue(field.getValue());
    return *this;
}

void SoSFKXBase::copyFrom(const SoField& field)
{
    setValue(static_cast<const SoSFKXBase&>(field).getValue());
}

SbBool SoSFKXBase::isSame(const SoField& field) const
{
    // The type is tested first because the cast holds only for this type.
    return field.getTypeId() == getTypeId() && static_cast<const SoSFKXBase&>(field).getValue() == getValue();
}

SbBool SoSFKXBase::readValue(SoInput*)
{
    SO_TRACE("SoSFKXBase.cpp:SoSFKXBase::readValue");
    return TRUE;
}

void SoSFKXBase::writeValue(SoOutput*) const
{
    SO_TRACE("SoSFKXBase.cpp:SoSFKXBase::writeValue");
}
