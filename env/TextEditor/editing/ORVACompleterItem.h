#pragma once

#include "ORVATextEditorExport.h"

#include <QStandardItem>

/// One candidate of a completion.
///
/// "[*]" in its text marks where the cursor goes. "[+]" does the same and asks for a further completion there.
class ORVATEXTEDITOR_EXPORT ORVACompleterItem : public QStandardItem
{
public:
    /// Decides what counts as the word to be replaced, and whether the new one is quoted.
    enum CompletionType {
        IdentifierCompletion = 2,
        ModuleNameCompletion = 6,
        SubModuleNameCompletion = 8,
        FieldNameCompletion = 9,
        ControlNameCompletion = 10,
        ODLSimpleTagCompletion = 14,
        ODLGroupTagCompletion = 15,
        ODLValueCompletion = 16,
        /// Only shown.
        SignatureCompletion = 17
    };

    /// Without a display text it shows the completion without its markers.
    ORVACompleterItem(CompletionType type, const QString& completion, const QString& displayText = QString());

    CompletionType completionType() const { return _type; }
    QString insertedText() const;
    /// In the inserted text; -1 without a marker.
    int cursorPosition() const;
    /// A completion that ends with "." does so by itself.
    bool completesAgain() const;
    void setCompleteAgain(bool on) { _completeAgain = on; }

private:
    QString _completion;
    CompletionType _type;
    bool _completeAgain = false;
};
