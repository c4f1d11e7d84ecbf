#pragma once

#include "ORVAVector3fField.h"

#include <QColor>

/// Holds red, green and blue, each 0 to 1.
class ORVAFIELDS_EXPORT ORVAColorField : public ORVAVector3fField
{
    Q_OBJECT

public:
    explicit ORVAColorField(QObject* parent);

public slots:
    void setColorValue(const QColor& color);
    QColor colorValue();
    /// "#rrggbb"
    QString hexValue();
    /// Takes colour names too; black for a text that names no colour.
    void setHexValue(const QString& value);
};
