#pragma once

#include "ORVAFieldObserver.h"
#include "ORVANetworkExport.h"
#include "ORVATree.h"

#include <QList>
#include <QObject>
#include <QPointer>
#include <QVariant>

#include <memory>

class ORVAField;
class ORVAFieldExpressionNode;
class ORVAModule;

/// A boolean expression over the fields of a module, like `mode == "3D" && !locked`.
///
/// It is parsed once, from the value of a definition node; errors are reported at that node. Every change of a field it
/// names evaluates it again. `&&` and `||` have equal precedence and group from the left.
class ORVANETWORK_EXPORT ORVAFieldExpressionEvaluator : public QObject
{
    Q_OBJECT

public:
    ORVAFieldExpressionEvaluator(QObject* parent, ORVATree* tree, ORVAModule* module);
    ~ORVAFieldExpressionEvaluator() override;

signals:
    void resultChanged(bool result);
    void resultChanged(const QVariant& result);

public slots:
    /// Emits the result through both signals, also when it did not change. Invalid, without signal, after a syntax
    /// error.
    QVariant evaluate();
    void addDependencyField(ORVAField* f);

private:
    ORVATreePtr _tree;
    QList<QPointer<ORVAField>> _dependencyFields;
    std::unique_ptr<ORVAFieldExpressionNode> _root;
    ORVAFieldObserver _observer;
};
