#pragma once

#include "ORVAControlsExport.h"
#include "ORVASimpleWidgetControl.h"

/// The tag "ActiveXControl". This platform has no such controls: panels that were written for one still open, with an
/// empty place and a message, and their scripts get empty values.
class ORVACONTROLS_EXPORT ORVAActiveXControl : public ORVASimpleWidgetControl
{
    Q_OBJECT
public:
    ORVAActiveXControl();
    void setup(QWidget* parent) override;

    using ORVASimpleWidgetControl::control;

public slots:
    bool setControl(const QString& /*classId*/) { return false; }
    QVariant call(const QString& /*function*/, const QVariantList& /*args*/ = {}) { return {}; }
    QVariant property(const QString& /*property*/) { return {}; }
    bool setProperty(const QString& /*property*/, const QVariant& /*value*/) { return false; }
    QWidget* control() { return _widget; }
    QString documentation() { return {}; }
    void showDocumentation() {}
};
