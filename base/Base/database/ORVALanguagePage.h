#pragma once

#include <QHash>
#include <QStringList>

class ORVATreeValidator;
class ORVATreeValidatorGroupEntry;
class ORVATreeValidatorTagEntry;

/// The reference of the definition language: a section for each group of the validator and a row for each of its tags,
/// with the anchors that their entries name.
///
/// Beside what the validator needs, it reads "comment" from groups and tags, and "title" from groups that are no tags.
class ORVALanguagePage
{
public:
    /// The pages of the scriptable classes are named by their files, relative to this page, and keyed by class.
    ORVALanguagePage(const ORVATreeValidator& validator, QHash<QString, QString> classPages, QStringList fieldTypes);

    QString toHtml() const;

private:
    using Group = ORVATreeValidatorGroupEntry;

    QString contents() const;
    QString section(const Group* group) const;
    QString valueText(const ORVATreeValidatorTagEntry* entry) const;
    /// Links to the groups that allow this one as a child.
    QStringList placesOf(const Group* group) const;

    QList<const Group*> _groups;
    QHash<QString, QString> _classPages;
    QStringList _fieldTypes;
};
