#pragma once

#include "kxBaseOp.h"
#include "LUTPointsFunction.h"

namespace kx {

/// Offers on "outLUT" the table that the text in "points" describes.
class LUTPoints : public Engine
{
    KX_CLASS(LUTPoints, Engine)
public:
    LUTPoints();
    ~LUTPoints() override;

protected:
    void handleNotification(Field* field) override;
    void activateAttachments() override;

private:
    void update();

    LUTPointsFunction _function;
    StringField* _points;
    BoolField* _relative;
    StringField* _status;
    BaseField* _outLUT;
};

} // namespace kx
