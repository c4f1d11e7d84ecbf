#pragma once

#include "ORVANetworkExport.h"

#include <QSet>
#include <QStringList>

/// What a module needs beside itself when it is deployed.
class ORVANETWORK_EXPORT ORVAModuleDependency
{
public:
    void addDll(const QString& name) { _dlls.insert(name); }
    void addDir(const QString& path);
    void addModule(const QString& type) { _modules.insert(type); }
    bool hasModule(const QString& type) const { return _modules.contains(type); }
    void addScriptFile(const QString& path);

    QStringList dlls() const { return sorted(_dlls); }
    QStringList dirs() const { return sorted(_dirs); }
    QStringList modules() const { return sorted(_modules); }
    QStringList scriptFiles() const { return sorted(_scriptFiles); }

private:
    static QStringList sorted(const QSet<QString>& set);

    QSet<QString> _dlls;
    QSet<QString> _dirs;
    QSet<QString> _modules;
    QSet<QString> _scriptFiles;
};
