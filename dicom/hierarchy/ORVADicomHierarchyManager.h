#pragma once

#include "ORVADicomScope.h"

#include <QObject>

/// The hierarchies that the global definitions have as "DicomTree". Each reload of those makes new scopes.
class ORVADICOM_EXPORT ORVADicomHierarchyManager : public QObject
{
    Q_OBJECT

public:
    static void init();
    static void cleanup();
    /// Null before init() and after cleanup().
    static ORVADicomHierarchyManager* self() { return _self; }

    /// The top scope of the last hierarchy of that name, or null.
    ORVADicomScope* getScope(const QString& name) const;
    /// In the order of their definitions.
    QStringList available() const;

    static ORVASmartPtr<ORVADicomScope> parseScope(ORVATree* definition, int level);
    void addScope(ORVATree* definition) { _scopes.push_back(parseScope(definition, 0)); }

public slots:
    void updateGlobalTree();

private:
    ORVADicomHierarchyManager();

    static ORVADicomHierarchyManager* _self;
    std::vector<ORVASmartPtr<ORVADicomScope>> _scopes;
};
