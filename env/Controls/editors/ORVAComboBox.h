#pragma once

#include "ORVAControlsExport.h"

#include <functional>
#include <optional>
#include <QComboBox>

class ORVALineEdit;
class ORVAModule;
class ORVATree;

/// A combo box for texts that the user chooses or, when it is editable, types.
class ORVACONTROLS_EXPORT ORVAComboBox : public QComboBox
{
    Q_OBJECT
public:
    using ReadPixmap = std::function<QPixmap(ORVATree*)>;

    explicit ORVAComboBox(QWidget* parent);

    /// What is typed counts after Return. For a field it counts when the box is left, too.
    void setTextEditable(bool on, bool isForField);
    /// Appends the parts of the list, also empty ones; none for an empty list.
    void addTexts(const QString& list, const QString& separator);
    /// Appends the "item" children of the node with their translated texts and images.
    void addItems(ORVATree* items, ORVAModule* module, const ReadPixmap& readPixmap);
    using QComboBox::addItems;
    /// Shows the text. When it is no entry, an editable box shows it all the same and another keeps its entry.
    void showText(const QString& text);

signals:
    /// The user chose an entry or has typed a text, be it empty.
    void textChosen(const QString& text);

private:
    void takeText();
    void leaveText();
    void choose(const QString& text);

    /// Of an editable box.
    ORVALineEdit* _edit = nullptr;
    QString _lastText;
    /// What waits, as the box has completed it.
    std::optional<QString> _typed;
};
