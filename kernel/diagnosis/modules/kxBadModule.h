#pragma once

#include "kxBaseOp.h"
#include "KXDiagnosisExport.h"

namespace kx {

/// Breaks rules on purpose, so that the Tester has something to find: bad field names, an invalid image, and leaks of
/// 316 bytes for each instance, 23 for a notification, 57 for a description of its image and 4 for a page.
class KXDIAGNOSIS_EXPORT BadModule : public BaseOp
{
    KX_CLASS(BadModule, BaseOp)
public:
    BadModule();

protected:
    void handleNotification(Field* field) override;
    void calcOutImageProps(int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    double _fillValue; ///< what "fillVal" held at the start
    void* _newedBlock;
    void* _allocatedBlock;
};

} // namespace kx
