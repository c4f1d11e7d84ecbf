#pragma once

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
    ~ORVAExternalWidgetFieldListener() override;

signals:
    void fieldChanged(const QString& name, const QString& value);

public slots:
    void fieldChanged();

private:
    static void fieldChangedCB(void* listener, ORVAField* field);

    QPointer<ORVAField> _field;
};
