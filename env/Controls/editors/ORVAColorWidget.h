#pragma once

#include "ORVAColorEditButton.h"
#include "ORVAControlsExport.h"
#include "ORVAFieldObserver.h"

#include <QPointer>

class ORVAField;

/// A colour swatch for a colour field or, through a text of three numbers from 0 to 1, for any other field.
///
/// The field is written when the user chooses or drops a colour. A text that is no colour is shown as none.
class ORVACONTROLS_EXPORT ORVAColorWidget : public ORVAColorEditButton
{
    Q_OBJECT
public:
    explicit ORVAColorWidget(QWidget* parent);
    /// The field may be null and is not owned.
    ORVAColorWidget(
        const QColor& color, ORVAField* field, const QString& text, QWidget* parent, const QString& name = QString());
    ORVAColorWidget(ORVAField* field, const QString& text, QWidget* parent, const QString& name = QString());

    void setField(ORVAField* field);
    /// Ignores invalid colours. Only writes the field when told to.
    void setColor(const QColor& color, bool write);

public slots:
    void fieldChanged();

private:
    void showColor(const QColor& color);
    void writeField(const QColor& color);

    QPointer<ORVAField> _field;
    bool _displaying = false;
    ORVAFieldObserver _observer;
};
