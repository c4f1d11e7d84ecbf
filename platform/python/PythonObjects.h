#pragma once

#include "PythonCAPI.h"

#include <QVariant>

class QObject;

/// The objects of the application as Python sees them, by the names that ScriptClass knows.
///
/// An object has one wrapper as long as a script refers to it. Using the wrapper of a deleted object raises a
/// RuntimeError.
class PythonObjects
{
public:
    /// False, with Python's error set, when the types can't be made.
    static bool init();

    /// A new reference; None for null.
    static PyObject* fromObject(QObject* object);
    /// Keeps a value that Python can only pass on.
    static PyObject* fromUnknown(const QVariant& value);
    /// False when it is neither of the above.
    static bool toVariant(PyObject* object, QVariant& value);
    /// The object that was wrapped, which may be gone; null for other Python objects, too.
    static QObject* toObject(PyObject* object);
};
