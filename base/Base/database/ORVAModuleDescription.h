#pragma once

#include "ORVABaseExport.h"

#include <functional>
#include <QStringList>
#include <vector>

class ORVATree;

/// The inputs, outputs and parameters of a module type, as its help page shows them.
///
/// Kernel modules and scene nodes are made once and asked. A macro is never made, since its scripts may do anything:
/// what its fields take from inner modules is looked up in its network file.
class ORVABASE_EXPORT ORVAModuleDescription
{
public:
    enum class Section { Inputs, Outputs, Parameters };

    struct Field
    {
        QString name;
        Section section = Section::Parameters;
        QString type;
        /// What a new module starts with; empty also for results and secrets.
        QString value;
        QString comment;
        /// Numbers or the names of fields.
        QString min;
        QString max;
        /// Of an enumeration: names with the titles that the definition gives them.
        std::vector<std::pair<QString, QString>> items;
    };
    using Fields = std::vector<Field>;

    /// The fields of a new kernel module or scene node of that type; none when it can't be made.
    using Probe = std::function<Fields(const QString& type)>;
    /// Without one, definitions alone are described.
    static void setProbe(Probe probe);

    /// Takes a complete definition.
    explicit ORVAModuleDescription(const ORVATree* definition);

    /// A table for each section that has fields.
    QString toHtml() const;

private:
    ORVAModuleDescription(const ORVATree* definition, const QStringList& outerMacros);

    Fields _fields;
    /// The address of a page elsewhere, for the scene graph's own nodes.
    QString _manual;
};
