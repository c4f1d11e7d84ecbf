#pragma once

#include "ORVAVector4fField.h"

/// Holds a plane: its normal, then its distance from the origin.
class ORVAFIELDS_EXPORT ORVAPlaneField : public ORVAVector4fField
{
    Q_OBJECT

public:
    explicit ORVAPlaneField(QObject* parent);
};
