#pragma once

#include "ORVAModule.h"

/// A module that wraps one module of the image-processing kernel and mirrors its fields.
///
/// It owns the kernel's module; a module whose kernel part could not be created stays in the network as invalid.
class ORVANETWORK_EXPORT ORVAKXModule : public ORVAModule
{
    Q_OBJECT

public:
    explicit ORVAKXModule(ORVANetwork* network);
    ~ORVAKXModule() override;

    bool setup(const QString& type, ORVATree* stored) override;
    void storeToTree(ORVATree* root) override;
    /// The kernel's module handle.
    void* internalModule() override;
    /// The kernel module, also the one that a scene-graph node carries; null when there is none.
    void* kernelModule() const { return _kxModule; }

protected:
    /// Undo may keep the module for long, so the kernel's one rests until it comes back.
    void willBeRemoved() override;

    /// How the kernel or the scene graph tells the items of an enumeration field.
    struct EnumReader
    {
        int (*count)(void* field);
        const char* (*name)(void* field, int index, int* value);
    };

    void setupTree() override;
    void createKXModule();
    void createKXFields();
    /// Creates the kernel module's fields and runs the common setup while the kernel only stores values.
    void setupWithKXFields(ORVATree* stored);
    /// Makes it a parameter or a connector, as its ORVAFieldCreatorBase::Kind says.
    void addWrappingField(ORVAField* field, int kind, void* wrapped, const EnumReader& reader);
    void addInOutParameter(ORVAField* field);
    void addConnector(ORVAField* field, bool isOutput);

    void* _kxModule = nullptr;
};
