#include "kxConnectors.h"

#include "kxBaseOp.h"

#include <algorithm>

namespace kx {

KX_ABSTRACT_CLASS_SOURCE(InputConnectorField)
KX_ABSTRACT_CLASS_SOURCE(OutputConnectorField)

OutputConnector::OutputConnector(BaseOp& module, int index, OutputConnectorField& field)
    : _module(module), _index(index), _field(field)
{
}

OutputConnector::~OutputConnector()
{
    disconnectReaders();
}

void OutputConnector::disconnectReaders()
{
    while (!_readers.empty()) {
        _readers.back()->disconnect();
    }
}

void OutputConnector::invalidate()
{
    // Whatever was computed from a stale image became stale with it, so the walk ends there; that also ends cycles.
    std::vector<OutputConnector*> waiting{this};
    while (!waiting.empty()) {
        OutputConnector& output = *waiting.back();
        waiting.pop_back();
        if (!output._image.invalidate()) {
            continue;
        }
        for (const InputConnector* reader : output._readers) {
            for (int i = 0; i < reader->_module.getOutputNum(); ++i) {
                waiting.push_back(&reader->_module.getOutputField(i)->getConnector());
            }
        }
    }
}

InputConnector::~InputConnector()
{
    if (_source) {
        _source->_readers.erase(std::find(_source->_readers.begin(), _source->_readers.end(), this));
    }
}

void InputConnector::connect(OutputConnector* source)
{
    if (source == _source) {
        return;
    }
    if (_source) {
        _source->_readers.erase(std::find(_source->_readers.begin(), _source->_readers.end(), this));
    }
    _source = source;
    if (source) {
        source->_readers.push_back(this);
    }
    _module.invalidateOutputs();
}

InputConnectorField::InputConnectorField(const std::string& name, BaseOp& module, int index)
    : Field(name), _connector(std::make_unique<InputConnector>(module, index))
{
}

void InputConnectorField::copyValue(const Field& source)
{
    const auto* output = dynamic_cast<const OutputConnectorField*>(&source);
    if (output) {
        _connector->connect(&output->getConnector());
    }
    touch();
}

void InputConnectorField::passStaleness()
{
    _connector->getBaseOp()->invalidateOutputs();
}

void InputConnectorField::tellModule(Cause cause)
{
    if (BaseOp* module = getBaseOp()) {
        module->hearInput(*this, cause == Cause::Announced);
    }
}

void InputConnectorField::sourceDetached(Field& source)
{
    const auto* output = dynamic_cast<const OutputConnectorField*>(&source);
    if (output && _connector->getSource() == &output->getConnector()) {
        _connector->disconnect();
    }
}

OutputConnectorField::OutputConnectorField(const std::string& name, BaseOp& module, int index)
    : Field(name), _connector(std::make_unique<OutputConnector>(module, index, *this))
{
}

void OutputConnectorField::passStaleness()
{
    ++_announcements;
    _connector->invalidate();
}

} // namespace kx
