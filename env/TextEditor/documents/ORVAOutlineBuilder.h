#pragma once

#include <QTextBlock>
#include <QTextDocument>

#include <vector>

/// A group, class or function of a text. Lines are counted from 0.
struct ORVAOutlineEntry
{
    QString text;
    /// The index of the entry that it lies in; -1 at the top.
    int parent;
    int start;
    int startLine;
    int end;
    int endLine;
};

/// Collects the entries of an outline, in the order of the text, from a reader that meets their starts and ends.
class ORVAOutlineBuilder
{
public:
    /// Until it is closed, an entry reaches to the end of the text.
    void open(const QString& text, int position, const QTextDocument* document)
    {
        const int line = document->findBlock(position).blockNumber();
        _entries.push_back(
            {text, _innermost, position, line, document->characterCount() - 1, document->blockCount() - 1});
        _innermost = int(_entries.size()) - 1;
    }

    void close(const QTextBlock& line, int column)
    {
        ORVAOutlineEntry& entry = _entries[size_t(_innermost)];
        entry.end = line.position() + column;
        entry.endLine = line.blockNumber();
        _innermost = entry.parent;
    }

    /// The outline of a whole document, by a Reader that is constructed with a builder and has readLine.
    template <class Reader> static std::vector<ORVAOutlineEntry> read(const QTextDocument* document)
    {
        ORVAOutlineBuilder builder;
        Reader reader(&builder);
        for (QTextBlock line = document->begin(); line.isValid(); line = line.next()) {
            reader.readLine(line);
        }
        return std::move(builder._entries);
    }

private:
    std::vector<ORVAOutlineEntry> _entries;
    int _innermost = -1;
};
