#include "kxBaseOp.h"

#include "kxErrorOutput.h"
#include "kxHost.h"
#include "kxImageRequest.h"
#include "kxModuleError.h"
#include "kxNotifications.h"
#include "kxNotify.h"
#include "kxTraceBuffer.h"

#include <cmath>
#include <cstring>

namespace kx {

KX_ABSTRACT_CLASS_SOURCE(BaseOp)
KX_CLASS_SOURCE(Engine)

namespace {

std::vector<BaseOp*>& moduleSlots()
{
    static std::vector<BaseOp*>* const all = new std::vector<BaseOp*>; // modules may outlive static objects
    return *all;
}

std::vector<int>& freeSlots()
{
    static std::vector<int>* const all = new std::vector<int>;
    return *all;
}

int takeSlot(BaseOp* module)
{
    if (freeSlots().empty()) {
        moduleSlots().push_back(module);
        return int(moduleSlots().size()) - 1;
    }
    const int slot = freeSlots().back();
    freeSlots().pop_back();
    moduleSlots()[size_t(slot)] = module;
    return slot;
}

/// Counts up while it lives.
struct Counted
{
    explicit Counted(int& counter) : _counter(counter) { ++counter; }
    ~Counted() { --_counter; }
    int& _counter;
};

} // namespace

TScaleShiftData::TScaleShiftData(double sourceMin, double sourceMax, double targetMin, double targetMax)
{
    if (sourceMax != sourceMin) {
        scale = (targetMax - targetMin) / (sourceMax - sourceMin);
    }
    shift = targetMin - sourceMin * scale;
}

BaseOp::BaseOp(int numInputs, int numOutputs) : _fields(this), _instanceName(_fields.addString("instanceName"))
{
    KX_TRACE("BaseOp::BaseOp( )");
    for (int i = 0; i < numInputs; ++i) {
        _inputs.push_back(new InputConnectorField("input" + std::to_string(i), *this, i));
        _fields.addField(_inputs.back(), true);
    }
    for (int i = 0; i < numOutputs; ++i) {
        _outputs.push_back(new OutputConnectorField("output" + std::to_string(i), *this, i));
        _fields.addField(_outputs.back(), true);
    }
    _slot = takeSlot(this);
    KXNotify.notify(NotifyModuleCreated, this);
}

BaseOp::~BaseOp()
{
    KX_TRACE("BaseOp::~BaseOp( )");
    _isDoomed = true;
    unlink();
    KXNotify.notify(NotifyModuleDeleted, this);
}

void BaseOp::destroy(BaseOp* module)
{
    if (!module || module->_isDoomed) {
        return;
    }
    module->_isDoomed = true;
    if (module->_uses) {
        module->unlink();
    } else {
        delete module;
    }
}

void BaseOp::unlink()
{
    if (_slot < 0) {
        return;
    }
    moduleSlots()[size_t(_slot)] = nullptr;
    freeSlots().push_back(_slot);
    _slot = -1;
    for (unsigned i = 0; i < _fields.getSize(); ++i) {
        _fields.getField(i)->isolate();
    }
    for (InputConnectorField* input : _inputs) {
        input->getConnector().disconnect();
    }
    for (OutputConnectorField* output : _outputs) {
        output->getConnector().disconnectReaders();
    }
}

ModuleUse::~ModuleUse()
{
    if (--_module._uses == 0 && _module._isDoomed) {
        delete &_module;
    }
}

void BaseOp::beginLoadFields()
{
    if (_loading++ == 0) {
        deactivateAttachments();
    }
}

void BaseOp::endLoadFields()
{
    if (_loading == 0 || --_loading) {
        return;
    }
    ModuleUse use(*this);
    callModule(*this, [this] { activateAttachments(); });
}

int BaseOp::handleInput(int /*input*/, int /*state*/) const
{
    return INVALIDATE_OUTPUT;
}

void BaseOp::handleNotification(Field* /*field*/) {}

void BaseOp::activateAttachments()
{
    _fields.activateAttachments();
}

void BaseOp::deactivateAttachments()
{
    _fields.deactivateAttachments();
}

void BaseOp::beginSaveFields() {}

void BaseOp::endSaveFields() {}

std::string BaseOp::whoAmI(bool longForm) const
{
    std::string text = getTypeIdName();
    const std::string name = _instanceName->getStringValue();
    if (longForm && !name.empty()) {
        text += " (" + name + ")";
    }
    return text;
}

int BaseOp::getNumBaseOps()
{
    return int(moduleSlots().size());
}

BaseOp* BaseOp::getBaseOp(int slot)
{
    return slot >= 0 && slot < getNumBaseOps() ? moduleSlots()[size_t(slot)] : nullptr;
}

InputConnectorField* BaseOp::getInputField(int input) const
{
    return input >= 0 && input < getInputNum() ? _inputs[size_t(input)] : nullptr;
}

OutputConnectorField* BaseOp::getOutputField(int output) const
{
    return output >= 0 && output < getOutputNum() ? _outputs[size_t(output)] : nullptr;
}

void BaseOp::hear(Field& field, bool isAnnounced)
{
    if (_isDoomed || !isHandleNotificationOn() || (_handling && isAnnounced)) {
        return;
    }
    ModuleUse use(*this);
    Counted handling(_handling);
    callModule(*this, [&] { handleNotification(&field); });
}

void BaseOp::hearInput(Field& field, bool isAnnounced)
{
    if (_isDoomed) {
        return;
    }
    std::vector<unsigned> before;
    for (const OutputConnectorField* output : _outputs) {
        before.push_back(output->getNumAnnouncements());
    }
    ModuleUse use(*this);
    hear(field, isAnnounced);
    // A new input image means new output images, which a module need not say itself.
    Counted handling(_handling);
    for (size_t i = 0; i < _outputs.size(); ++i) {
        if (_outputs[i]->getNumAnnouncements() == before[i]) {
            _outputs[i]->notifyAttachments();
        }
    }
}

void BaseOp::invalidateOutputs()
{
    for (OutputConnectorField* output : _outputs) {
        output->getConnector().invalidate();
    }
}

PagedImg* BaseOp::getInImg(int input, bool report) const
{
    const InputConnectorField* field = getInputField(input);
    OutputConnector* source = field ? field->getConnector().getSource() : nullptr;
    if (!source && report) {
        KXErrorOutput.printAndNotify(
            KX_ERROR, "KX", "Function=", "BaseOp::getInImg()", KX_POINTER_TO_INPUT_IMAGE_IS_INVALID,
            whoAmI() + " has no image at input " + std::to_string(input) + ".", __FILE__, __LINE__);
    }
    return source ? &source->getImage() : nullptr;
}

PagedImg* BaseOp::getUpdatedInImg(int input, bool report)
{
    PagedImg* image = getInImg(input, report);
    return image && updateImageProps(getInOp(input), getInOpIndex(input)) == KX_OK ? image : nullptr;
}

PagedImg* BaseOp::getOutImg(int output) const
{
    const OutputConnectorField* field = getOutputField(output);
    return field ? &field->getConnector().getImage() : nullptr;
}

BaseOp* BaseOp::getInOp(int input) const
{
    const InputConnectorField* field = getInputField(input);
    const OutputConnector* source = field ? field->getConnector().getSource() : nullptr;
    return source ? source->getBaseOp() : nullptr;
}

int BaseOp::getInOpIndex(int input) const
{
    const InputConnectorField* field = getInputField(input);
    const OutputConnector* source = field ? field->getConnector().getSource() : nullptr;
    return source ? source->getIndex() : -1;
}

void BaseOp::setVoxelDataTypeSupport(int /*permittedTypes*/, int /*typeSet*/) {}

int BaseOp::updateImageProps(BaseOp* module, int output)
{
    return ImageRequest::updateProperties(module, output);
}

int BaseOp::getTile(
    BaseOp* module, int output, const SubImgBox& box, int dataType, void** buffer, const TScaleShiftData& mapping)
{
    return ImageRequest::getTile(module, output, box, dataType, buffer, mapping);
}

int BaseOp::processAllPages(int output, int gridInput, const SubImgBox& box)
{
    return ImageRequest::processAllPages(*this, output, gridInput, box);
}

void BaseOp::adaptPageExt(
    ImageVector& pageExt, int dataType, const ImageVector& outExt, const ImageVector& /*inExt*/,
    const ImageVector& minExt, const ImageVector& maxExt, const ImageVector& unit)
{
    const KXint64 mostBytes = 1 << 20;
    const KXint64 voxelSize = std::max(KXSizeOf(dataType), 1);
    ImageVector steps;
    for (int i = 0; i < 6; ++i) {
        steps[i] = std::max<KXint64>(unit[i], 1);
        pageExt[i] = std::max<KXint64>(pageExt[i], 1);
        if (outExt[i] > 0) {
            pageExt[i] = std::min(pageExt[i], outExt[i]);
        }
    }
    const auto fit = [&](int i) {
        pageExt[i] = std::max(pageExt[i], minExt[i]);
        if (maxExt[i] > 0) {
            pageExt[i] = std::min(pageExt[i], maxExt[i]);
        }
        pageExt[i] = (pageExt[i] + steps[i] - 1) / steps[i] * steps[i];
    };
    for (int i = 0; i < 6; ++i) {
        fit(i);
    }
    // Too large pages are halved along their slowest dimensions first, which keeps rows long.
    for (int i = 5; i >= 0; --i) {
        while (pageExt.componentProduct() > mostBytes / voxelSize && pageExt[i] > 1) {
            const KXint64 former = pageExt[i];
            pageExt[i] = (former + 1) / 2;
            fit(i);
            if (pageExt[i] >= former) {
                break;
            }
        }
    }
}

bool BaseOp::shouldTerminate()
{
    return Host::getDefaultHost().isStopAsked();
}

NotifyField* BaseOp::getPressedNotifyField()
{
    return Host::getDefaultHost().takePressedField();
}

void BaseOp::calcOutImageProps(int /*output*/) {}

SubImgBox BaseOp::calcInSubImageBox(int /*input*/, const SubImgBox& outBox, int /*output*/)
{
    return outBox;
}

void BaseOp::calcInSubImageProps(int /*input*/, SubImg* /*inProps*/, int /*output*/) {}

void BaseOp::calcOutSubImage(SubImg* out, int output, SubImg* in, const ThreadInfo& /*thread*/)
{
    calcOutSubImage(out, output, in);
}

void BaseOp::calcOutSubImage(SubImg* out, int /*output*/, SubImg* /*in*/)
{
    if (out->getData()) {
        std::memset(out->getData(), 0, size_t(out->getNumVoxels()) * size_t(out->getVoxelByteSize()));
    }
}

void BaseOp::notifyFirstCalcOutSubImage(int /*output*/) {}

} // namespace kx
