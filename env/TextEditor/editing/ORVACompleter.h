#pragma once

#include "ORVACompleterItem.h"

#include <QCompleter>

class QKeyEvent;
class QTextCursor;
class QTextEdit;

/// The popup that offers completions at the cursor of a text edit, and inserts the chosen one. A child of that edit.
///
/// Tab takes the first row. Return takes a row only when the user has moved to it.
///
/// The edit sets a list, calls offer(), and lets handleKeyEvent() see each key first.
class ORVATEXTEDITOR_EXPORT ORVACompleter : public QCompleter
{
    Q_OBJECT
public:
    explicit ORVACompleter(QTextEdit* edit);

    /// Both replace the list. The items become the completer's.
    void setItemList(const QList<ORVACompleterItem*>& items);
    void setStringList(ORVACompleterItem::CompletionType type, const QStringList& completions);
    bool isEmpty() const { return _items->rowCount() == 0; }

    /// Shows the entries that begin with the prefix, or hides the popup when there are none.
    void offer(const QString& prefix);
    void completeAtCursor();
    void hidePopup();
    /// True for a key that belongs to the open popup.
    bool handleKeyEvent(QKeyEvent* event);

    static bool isWordCharNoDots(QChar character);
    static bool isWordCharWithDots(QChar character);
    /// Of words of the definition language, which may be paths with variables.
    static bool isODLWordChar(QChar character);
    static void selectCompleteWordWithDots(QTextCursor& cursor);
    static void selectCompleteWordForODLTag(QTextCursor& cursor);

    bool eventFilter(QObject* watched, QEvent* event) override;

signals:
    /// Shortly after an insertion that asks for a further completion.
    void completeAgain();

public slots:
    /// The index is one of the completion model.
    void insertCompletion(const QModelIndex& index);

private:
    QTextEdit* _edit;
    QStandardItemModel* _items;
    bool _wasShown = false;
};
