/*
 * Runs a module search at each change of the text and shows what it found in a window of its own
 * below the line edit. The keyboard focus stays in the line edit, which hands the arrow and page
 * keys on to the list, so the list's current item is what both Return and a click choose. Clearing
 * the text is also the way to close the list, because it leads back to search() with an empty
 * query.
 */
#include "ORVAQuickSearch.h"

#include "ORVAModuleDatabase.h"
#include "ORVAModuleTexts.h"
#include "ORVANewModuleMimeData.h"
#include "ORVAPrefs.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QTreeWidget>

namespace {

constexpr int maximumResults = 200;
constexpr int visibleRows = 12;
constexpr int minimumResultsWidth = 640;

/// The found modules. One can be dragged to its place in a network.
class Results : public QTreeWidget
{
public:
    explicit Results(ORVAQuickSearch* search) : QTreeWidget(search), _search(search) { setDragDropMode(DragOnly); }

protected:
    QMimeData* mimeData(const QList<QTreeWidgetItem*> items) const override
    {
        // A null makes Qt start no drag.
        return items.isEmpty() ? nullptr : new ORVANewModuleMimeData(items.first()->text(0));
    }
    void startDrag(Qt::DropActions actions) override
    {
        // It lies on the network.
        hide();
        // The drag runs an event loop in which the search line can be deleted, and this list with
        // it. Afterwards the member must not be read, so the guarded copy on the stack is asked.
        const QPointer<ORVAQuickSearch> search(_search);
        QTreeWidget::startDrag(actions);
        if (search) {
            search->clear();
        }
    }

private:
    ORVAQuickSearch* _search;
};

} // namespace

ORVAQuickSearch::ORVAQuickSearch(QWidget* parent) : QLineEdit(parent), _results(new Results(this))
{
    setPlaceholderText(tr("Add a module: type a part of its name"));
    setClearButtonEnabled(true);
    setMinimumWidth(280);
    // This flag makes the child a top-level window, so it may reach beyond the parent, and move()
    // takes global coordinates.
    _results->setWindowFlags(Qt::ToolTip);
    _results->setFocusPolicy(Qt::NoFocus);
    _results->setColumnCount(2);
    _results->setHeaderHidden(true);
    _results->setRootIsDecorated(false);
    _results->setUniformRowHeights(true);
    _results->setAllColumnsShowFocus(true);
    _results->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    _results->setStyleSheet(
        QStringLiteral("QTreeView { border: 1px solid palette(mid) } QTreeView::item { border: none; padding: 3px 6px }"
                       "QTreeView::item:selected { background: #2f6fae; color: white }"));
    connect(this, &QLineEdit::textChanged, this, &ORVAQuickSearch::search);
    connect(_results, &QTreeWidget::itemClicked, this, &ORVAQuickSearch::choose);
}

ORVAQuickSearch::~ORVAQuickSearch() = default;

void ORVAQuickSearch::search()
{
    _results->clear();
    const QString query = text().trimmed();
    if (query.isEmpty()) {
        _results->hide();
        return;
    }
    const ORVAModuleDatabase* const database = ORVAModuleDatabase::self();
    QStringList found = database->searchModules(query, orvaPrefs->quickSearchMode());
    // Whoever types a whole name means that module, however often others were used.
    std::stable_partition(found.begin(), found.end(), [&query](const QString& name) {
        // For "view", the list View2D, View, Viewer becomes View, View2D, Viewer. This comes
        // before the cut to 200, so a whole name further down still gets in.
        return name.compare(query, Qt::CaseInsensitive) == 0;
    });
    QFont bold = font();
    bold.setBold(true);
    for (const QString& name : found.mid(0, maximumResults)) {
        auto* const item = new QTreeWidgetItem(_results, {name, orvaModuleText(database->findModule(name), "comment")});
        item->setFont(0, bold);
    }
    if (found.isEmpty()) {
        auto* const item = new QTreeWidgetItem(_results, {tr("No module matches \"%1\"").arg(query)});
        // Without flags the item is disabled, and choose() refuses it.
        item->setFlags(Qt::NoItemFlags);
    } else {
        _results->setCurrentItem(_results->topLevelItem(0));
    }
    // The row height depends on the style sheet's padding, which counts only after polishing.
    _results->ensurePolished();
    const int rows = qMin(_results->topLevelItemCount(), visibleRows);
    // There is at least one row, if only the notice; with 200 finds 12 rows show and the others
    // scroll.
    _results->setFixedSize(
        qMax(width(), minimumResultsWidth), rows * _results->sizeHintForRow(0) + 2 * _results->frameWidth());
    _results->resizeColumnToContents(0);
    // The right edges line up: a line edit 280 wide and a list of 640 give x = -360.
    _results->move(mapToGlobal(QPoint(width() - _results->width(), height())));
    _results->show();
    _results->raise();
}

void ORVAQuickSearch::choose()
{
    const QTreeWidgetItem* const item = _results->currentItem();
    if (!item || item->isDisabled()) {
        return;
    }
    // Copied before clear(), which runs search() and so deletes the item.
    const QString name = item->text(0);
    clear();
    emit moduleChosen(name);
}

void ORVAQuickSearch::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Down:
    case Qt::Key_Up:
    case Qt::Key_PageDown:
    case Qt::Key_PageUp:
        QCoreApplication::sendEvent(_results, event);
        event->accept();
        break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        choose();
        break;
    case Qt::Key_Escape:
        clear();
        emit cancelled();
        break;
    default:
        QLineEdit::keyPressEvent(event);
    }
}

void ORVAQuickSearch::focusInEvent(QFocusEvent* event)
{
    QLineEdit::focusInEvent(event);
    // Text left from before gets its list back.
    search();
}

void ORVAQuickSearch::focusOutEvent(QFocusEvent* event)
{
    _results->hide();
    QLineEdit::focusOutEvent(event);
}

#include "moc_ORVAQuickSearch.cpp"
