/*
 * Makes the sort keys and the cells of the two kinds of items. Keys are compared as text, so
 * numbers are rewritten into digits whose order as text is their order as numbers. Each
 * constructor ends by registering the item with its view.
 */
#include "ORVADicomListViewItems.h"

#include "ORVADicomListView.h"

#include <cmath>
#include <cstring>

namespace {

/// Each run of digits loses its leading zeros and gets its length in front.
QString keyWithNumbers(const QString& text)
{
    // "Image 2" gives "Image 012" and "Image 10" gives "Image 0210", so the shorter number comes
    // first; "007" gives "017", and a lone zero is kept and gives "010".
    const auto isDigitAt = [&](int i) { return i < text.size() && text[i] >= u'0' && text[i] <= u'9'; };
    QString key;
    key.reserve(text.size() + 8);
    for (int i = 0; i < text.size();) {
        if (!isDigitAt(i)) {
            key += text[i++];
            continue;
        }
        while (text[i] == u'0' && isDigitAt(i + 1)) {
            ++i;
        }
        const int start = i;
        while (isDigitAt(i)) {
            ++i;
        }
        const int length = std::min(i - start, 99);
        key.append(QChar('0' + length / 10)).append(QChar('0' + length % 10)).append(text.midRef(start, i - start));
    }
    return key;
}

/// Digits that order as the numbers do, and before any other key that begins with a digit.
QString keyOfNumber(double number)
{
    constexpr quint64 sign = quint64(1) << 63;
    quint64 bits = 0;
    std::memcpy(&bits, &number, sizeof bits);
    // Negative values have all bits inverted, so that -2 comes before -1; the others get the sign
    // bit set, which puts them above. Twenty digits hold any 64-bit value. The "00" cannot begin a
    // key from keyWithNumbers(), where a run is at least one digit long.
    return QString::asprintf("00%020llu", bits & sign ? ~bits : bits | sign);
}

QStringList firstLinesOf(QStringList texts)
{
    for (int i = 0; i < texts.size(); ++i) {
        if (const int end = texts.at(i).indexOf(QLatin1Char('\n')); end >= 0) {
            texts[i] = texts.at(i).left(end).remove(QLatin1Char('\r')) + QStringLiteral("...");
        }
    }
    return texts;
}

} // namespace

ORVADicomListViewTreeItem::ORVADicomListViewTreeItem(
    ORVADicomListView* view, Q3ListViewItem* after, const QString& title, ORVADicomTree* node)
    : ORVARichListViewItem(view, after, title), _node(node)
{
    enrol();
}

ORVADicomListViewTreeItem::ORVADicomListViewTreeItem(
    Q3ListViewItem* parent, Q3ListViewItem* after, const QString& title, ORVADicomTree* node)
    : ORVARichListViewItem(parent, after, title), _node(node)
{
    enrol();
}

void ORVADicomListViewTreeItem::enrol()
{
    setDragEnabled(true);
    static_cast<ORVADicomListView*>(listView())->registerItem(this);
}

QString ORVADicomListViewTreeItem::key(int column, bool) const
{
    return keyWithNumbers(text(column));
}

ORVADicomListViewTableItem::ORVADicomListViewTableItem(
    ORVADicomListView* view, Q3ListViewItem* after, const QStringList& texts, ORVADicomTree* node)
    : Q3ListViewItem(view, after, firstLinesOf(texts)), _fullTexts(texts), _node(node)
{
    setDragEnabled(true);
    view->registerItem(this);
}

QString ORVADicomListViewTableItem::key(int column, bool) const
{
    // Signs and decimals count where the whole cell is a number, as a slice's location is.
    bool isNumber = false;
    const double number = text(column).toDouble(&isNumber);
    // "nan" and "inf" convert as well, but sort as text.
    return isNumber && std::isfinite(number) ? keyOfNumber(number) : keyWithNumbers(text(column));
}
