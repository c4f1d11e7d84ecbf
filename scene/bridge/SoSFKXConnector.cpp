/*
 * Keeps a bare pointer that only setValue changes. Assignment and copyFrom deliver nothing, so a
 * field that is copied to keeps the pointer it has, and setValue stores without notifying.
 */
#include "SoSFKXConnector.h"

#include "SoGlobalTraceBuffer.h"

PRIVATE_TYPEID_SOURCE(SoSFKXConnector);

void SoSFKXConnector::initClass()
{
    SO_TRACE("SoSFKXConnector.cpp:SoSFKXConnector::initClass");
    if (classTypeId == SoType::badType()) {
        SO_SFIELD_INIT_CLASS(SoSFKXConnector, inherited);
    }
}

SoSFKXConnector::SoSFKXConnector()
{
    SO_TRACE("SoSFKXConnector.cpp:SoSFKXConnector::SoSFKXConnector");
}

SoSFKXConnector::~SoSFKXConnector()
{
    SO_TRACE("SoSFKXConnector.cpp:SoSFKXConnector::~SoSFKXConnector");
}

void SoSFKXConnector::setValue(void* connector)
{
    SO_TRACE("SoSFKXConnector.cpp:SoSFKXConnector::setValue");
    _value = connector;
}

void* SoSFKXConnector::getValue()
{
    return _value;
}

const SoSFKXConnector& SoSFKXConnector::operator=(const SoSFKXConnector&)
{
    SO_TRACE("SoSFKXConnector.cpp:SoSFKXConnector::operator=");
    return *this;
}

void SoSFKXConnector::copyFrom(const SoField&)
{
    SO_TRACE("SoSFKXConnector.cpp:SoSFKXConnector::operator=");
}

SbBool SoSFKXConnector::isSame(const SoField& field) const
{
    // Compares the pointers and not what they point to, so two fields never set are the same. The
    // member is read directly because getValue is not const; the type test has to come before the
    // cast.
    return field.getTypeId() == getTypeId() && static_cast<const SoSFKXConnector&>(field)._value == _value;
}

SbBool SoSFKXConnector::readValue(SoInput*)
{
    SO_TRACE("SoSFKXConnector.cpp:SoSFKXConnector::readValue");
    return TRUE;
}

void SoSFKXConnector::writeValue(SoOutput*) const
{
    SO_TRACE("SoSFKXConnector.cpp:SoSFKXConnector::writeValue");
}
