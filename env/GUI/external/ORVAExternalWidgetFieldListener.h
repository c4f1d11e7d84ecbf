/*
 * Declares a QObject that watches one field: the slot without arguments reads the field and emits
 * the signal of the same name with what it read.
 */
#pragma once

#include "ORVAFieldObserver.h"

#include <QObject>
#include <QPointer>
#include <QString>

class ORVAField;

/// Tells a plug-in control's slot of a field's changes.
class ORVAExternalWidgetFieldListener : public QObject
{
    Q_OBJECT
public:
    ORVAExternalWidgetFieldListener(QObject* parent, ORVAField* field, QObject* receiver, const char* slot);

signals:
    void fieldChanged(const QString& name, const QString& value);

public slots:
    void fieldChanged();

private:
    QPointer<ORVAField> _field;
    ORVAFieldObserver _observer;
};
