#pragma once

#include "ORVAOutlineBuilder.h"
#include "ORVATextEditorExport.h"

#include <QVector>

#include <climits>

/// One statement: a tag, perhaps "=", perhaps a value, perhaps an opening brace. Places are offsets into the document,
/// -1 for what is missing.
struct ORVAODLTagInfo
{
    int nameStart = -1;
    int nameEnd = -1;
    int nameLineStart = -1;
    int valueStart = -1;
    int valueEnd = -1;
    int braceStart = -1;
    bool hasEquals = false;
    QString name;
    QString value;

    bool isGroup() const { return braceStart >= 0; }
    bool isInName(int position) const { return nameStart >= 0 && nameStart <= position && position <= nameEnd; }
    bool isInValue(int position) const { return valueStart >= 0 && valueStart <= position && position <= valueEnd; }
};

/// Follows the groups of a text in the definition language line by line, up to a cursor if it is given one.
class ORVATEXTEDITOR_EXPORT ORVAODLScopeReader
{
public:
    explicit ORVAODLScopeReader(ORVAOutlineBuilder* outline = nullptr) : _outline(outline) {}

    void readLine(const QTextBlock& line);
    /// Reads from the cursor's line on, as far as is needed to know the statement at the cursor.
    void readToCursor(QTextBlock line, int cursor);

    /// The open groups, outermost first.
    const QVector<ORVAODLTagInfo>& scopeStack() const { return _scopeStack; }
    /// The statement that the cursor is in, or the last one before it.
    const ORVAODLTagInfo& tagInfo() const { return _tag; }
    bool isCursorInComment() const { return _cursorInComment; }
    /// The tokenizer's, at the end of the last line.
    int state() const { return _state; }

private:
    enum class Expecting { Name, EqualsOrValue, Value, Brace };

    /// False when the statement before reaches the cursor.
    bool beginStatement();
    void readString(const QString& text, int start, int end, int lineStart);
    void continueString(const QString& text, int end);
    void readEquals();
    void openGroup(const QTextBlock& line, int position);
    void closeGroup(const QTextBlock& line, int position);

    ORVAOutlineBuilder* _outline;
    QVector<ORVAODLTagInfo> _scopeStack;
    ORVAODLTagInfo _tag;
    Expecting _expecting = Expecting::Name;
    int _state = 0;
    int _cursor = INT_MAX;
    bool _reachedCursor = false;
    bool _cursorInComment = false;
};
