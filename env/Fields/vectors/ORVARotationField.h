#pragma once

#include "ORVAVector4fField.h"

/// Holds a rotation: its axis, then its angle in radians.
class ORVAFIELDS_EXPORT ORVARotationField : public ORVAVector4fField
{
    Q_OBJECT

public:
    explicit ORVARotationField(QObject* parent);
};
