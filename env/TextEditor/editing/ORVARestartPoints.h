#pragma once

#include <QTextBlock>
#include <QTextDocument>

#include <vector>

/// Lets a reader, which takes a document line by line, begin anywhere without reading all that comes before.
///
/// A Reader is a value with readLine(const QTextBlock&). Copies of it are kept at even distances.
template <class Reader> class ORVARestartPoints
{
public:
    /// Forgets the places at or behind a change of the text.
    void dropFrom(int position)
    {
        while (!_points.empty() && _points.back().position >= position) {
            _points.pop_back();
        }
    }

    /// A reader that has read the lines before the block.
    Reader before(const QTextBlock& block)
    {
        const int target = block.blockNumber();
        const int known = std::min(target / distance, int(_points.size()));
        Reader reader = known > 0 ? _points[size_t(known) - 1].reader : Reader();
        QTextBlock line = block.document()->findBlockByNumber(known * distance);
        for (int number = known * distance; number < target;) {
            reader.readLine(line);
            line = line.next();
            if (++number % distance == 0) {
                _points.push_back({line.position(), reader});
            }
        }
        return reader;
    }

private:
    /// In lines.
    static constexpr int distance = 32;

    struct Point
    {
        int position;
        Reader reader;
    };

    std::vector<Point> _points;
};
