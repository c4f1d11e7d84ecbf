#pragma once

#include "ScriptObjectsExport.h"

#include <QVariant>

#include <vector>

/// Points, sizes and rectangles: scripts see them as a few numbers with names.
class SCRIPTOBJECTS_EXPORT ScriptRecord
{
public:
    static bool isRecord(int type);
    /// "Point", with "x" and "y"; null for other types.
    static const char* name(int type);
    static const std::vector<const char*>& fields(int type);
    /// The numbers in the order of the fields, each an int or a double.
    static std::vector<QVariant> numbers(const QVariant& record);
    /// Takes a list of all numbers or a map with all names; invalid when it is neither.
    static QVariant fromScript(int type, const QVariant& value);
};
