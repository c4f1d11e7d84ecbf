#include "ORVAQuickSearch.h"

#include "ORVAModuleDatabase.h"
#include "ORVAPrefs.h"

#include <QKeyEvent>
#include <QListWidget>

namespace {

constexpr int maximumResults = 50;
constexpr int visibleRows = 12;

/// The one line of help that the definition has.
QString commentOf(const QString& module)
{
    const ORVATree* const definition = ORVAModuleDatabase::self()->findModule(module);
    const ORVATree* const comment = definition ? definition->findLocalNoCase(QStringLiteral("comment")) : nullptr;
    return comment ? comment->getValue().simplified() : QString();
}

} // namespace

ORVAQuickSearch::ORVAQuickSearch(QWidget* parent) : QLineEdit(parent), _results(new QListWidget(this))
{
    setPlaceholderText(tr("Add a module: type a part of its name"));
    setClearButtonEnabled(true);
    setMinimumWidth(280);
    _results->setWindowFlags(Qt::ToolTip);
    _results->setFocusPolicy(Qt::NoFocus);
    _results->setFocusProxy(this);
    _results->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    connect(this, &QLineEdit::textEdited, this, &ORVAQuickSearch::search);
    connect(_results, &QListWidget::itemPressed, this, &ORVAQuickSearch::choose);
}

ORVAQuickSearch::~ORVAQuickSearch() = default;

void ORVAQuickSearch::search(const QString& text)
{
    _results->clear();
    if (text.trimmed().isEmpty()) {
        _results->hide();
        return;
    }
    const QStringList found =
        ORVAModuleDatabase::self()->searchModules(text.trimmed(), orvaPrefs->quickSearchMode()).mid(0, maximumResults);
    for (const QString& name : found) {
        const QString comment = commentOf(name);
        auto* const item = new QListWidgetItem(
            comment.isEmpty() ? name : QStringLiteral("%1   %2").arg(name, comment), _results);
        item->setData(Qt::UserRole, name);
    }
    if (found.isEmpty()) {
        auto* const item = new QListWidgetItem(tr("No module has \"%1\" in its name").arg(text.trimmed()), _results);
        item->setFlags(Qt::NoItemFlags);
    } else {
        _results->setCurrentRow(0);
    }
    const int rows = qMin(_results->count(), visibleRows);
    _results->setFixedSize(qMax(width(), 520), rows * _results->sizeHintForRow(0) + 2 * _results->frameWidth());
    _results->move(mapToGlobal(QPoint(0, height())));
    _results->show();
    _results->raise();
}

void ORVAQuickSearch::choose()
{
    const QListWidgetItem* const item = _results->currentItem();
    const QString name = item ? item->data(Qt::UserRole).toString() : QString();
    if (name.isEmpty()) {
        return;
    }
    _results->hide();
    clear();
    emit moduleChosen(name);
}

void ORVAQuickSearch::keyPressEvent(QKeyEvent* event)
{
    const auto moveBy = [this](int rows) {
        _results->setCurrentRow(qBound(0, _results->currentRow() + rows, _results->count() - 1));
    };
    switch (event->key()) {
    case Qt::Key_Down:
        moveBy(1);
        break;
    case Qt::Key_Up:
        moveBy(-1);
        break;
    case Qt::Key_PageDown:
        moveBy(visibleRows);
        break;
    case Qt::Key_PageUp:
        moveBy(-visibleRows);
        break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        choose();
        break;
    case Qt::Key_Escape:
        _results->hide();
        clear();
        break;
    default:
        QLineEdit::keyPressEvent(event);
    }
}

void ORVAQuickSearch::focusOutEvent(QFocusEvent* event)
{
    _results->hide();
    QLineEdit::focusOutEvent(event);
}

#include "moc_ORVAQuickSearch.cpp"
