#pragma once

#include "PythonInterpreter.h"

/// Lets Python import files from the archives that hold modules.
class ORVAPythonImporter : public PythonInterpreter::Files
{
public:
    QString source(const QString& file, bool& isRead) override;
    bool exists(const QString& file) override;
};
