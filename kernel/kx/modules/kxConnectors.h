#pragma once

#include "kxField.h"
#include "kxImages.h"

#include <memory>

namespace kx {

class InputConnector;
class InputConnectorField;
class OutputConnectorField;

/// Where an image leaves a module. Owns the image and knows who reads it.
class KX_EXPORT OutputConnector
{
public:
    OutputConnector(BaseOp& module, int index, OutputConnectorField& field);
    ~OutputConnector();
    OutputConnector(const OutputConnector&) = delete;
    OutputConnector& operator=(const OutputConnector&) = delete;

    BaseOp* getBaseOp() const { return &_module; }
    int getIndex() const { return _index; }
    OutputConnectorField& getField() const { return _field; }
    PagedImg& getImage() { return _image; }
    int getNumReaders() const { return int(_readers.size()); }

    /// Forgets the image and everything that was computed from it anywhere behind this connector.
    void invalidate();
    void disconnectReaders();

private:
    friend class InputConnector;

    BaseOp& _module;
    const int _index;
    OutputConnectorField& _field;
    PagedImg _image;
    std::vector<InputConnector*> _readers;
};

/// Where a module takes an image from.
class KX_EXPORT InputConnector
{
public:
    InputConnector(BaseOp& module, int index) : _module(module), _index(index) {}
    ~InputConnector();
    InputConnector(const InputConnector&) = delete;
    InputConnector& operator=(const InputConnector&) = delete;

    BaseOp* getBaseOp() const { return &_module; }
    int getIndex() const { return _index; }
    OutputConnector* getSource() const { return _source; }
    /// Whatever the module computed before is forgotten. Nobody is notified.
    void connect(OutputConnector* source);
    void disconnect() { connect(nullptr); }

private:
    friend class OutputConnector;

    BaseOp& _module;
    const int _index;
    OutputConnector* _source = nullptr;
};

/// Its value is the connection to a source.
class KX_EXPORT InputConnectorField : public Field
{
    KX_CLASS(InputConnectorField, Field)
public:
    InputConnectorField(const std::string& name, BaseOp& module, int index);
    void setStringValue(const std::string& /*text*/) override { touch(); }
    std::string getStringValue() const override { return std::string(); }
    int hasReferencedValue() const override { return 1; }
    void copyValue(const Field& source) override;
    InputConnector& getConnector() const { return *_connector; }

protected:
    void passStaleness() override;
    void tellModule(Cause cause) override;
    void sourceDetached(Field& source) override;

private:
    std::unique_ptr<InputConnector> _connector;
};

/// Notifying it says that the image is a new one.
class KX_EXPORT OutputConnectorField : public Field
{
    KX_CLASS(OutputConnectorField, Field)
public:
    OutputConnectorField(const std::string& name, BaseOp& module, int index);
    void setStringValue(const std::string& /*text*/) override { touch(); }
    std::string getStringValue() const override { return std::string(); }
    int hasReferencedValue() const override { return 1; }
    OutputConnector& getConnector() const { return *_connector; }
    /// Grows with every notification.
    unsigned getNumAnnouncements() const { return _announcements; }

protected:
    void passStaleness() override;

private:
    std::unique_ptr<OutputConnector> _connector;
    unsigned _announcements = 0;
};

} // namespace kx
