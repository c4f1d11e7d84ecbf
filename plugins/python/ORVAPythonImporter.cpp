#include "ORVAPythonImporter.h"

#include "ORVAFile.h"

QString ORVAPythonImporter::source(const QString& file, bool& isRead)
{
    const QString text = ORVAFile::readScriptAsString(file);
    isRead = !text.isNull();
    return text;
}

bool ORVAPythonImporter::exists(const QString& file)
{
    return ORVAFile::exists(file);
}
