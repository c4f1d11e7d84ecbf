#pragma once

#include "PythonCAPI.h"

#include <QString>
#include <QVariant>

/// Conversions between the values of Python and those of the application.
///
/// Objects that only Python knows travel as they are, so that one script gets from another what was passed.
class PythonValue
{
public:
    /// A new reference.
    static PyObject* fromVariant(const QVariant& value);
    static PyObject* fromString(const QString& text);
    /// False, with Python's error set, when the value contains itself.
    static bool toVariant(PyObject* object, QVariant& value);
    static QString toString(PyObject* text);
    /// str() of any object; empty when that fails.
    static QString describe(PyObject* object);
};

Q_DECLARE_METATYPE(PythonReference)
