#include "ORVAWidgetExplorer.h"

#include <algorithm>
#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QHeaderView>
#include <QMetaEnum>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QSplitter>
#include <QTreeWidget>

namespace {

/// The widget that the explorers highlight, and how it looked before.
struct Highlight
{
    QPointer<QWidget> widget;
    QPalette palette;
    bool fillsBackground = false;

    void moveTo(QWidget* next)
    {
        if (widget) {
            widget->setPalette(palette);
            widget->setAutoFillBackground(fillsBackground);
        }
        widget = next;
        if (next) {
            palette = next->palette();
            fillsBackground = next->autoFillBackground();
            QPalette yellow = palette;
            yellow.setBrush(QPalette::Window, QColor(255, 255, 0));
            next->setPalette(yellow);
            next->setAutoFillBackground(true);
        }
    }
};

Highlight& explorerHighlight()
{
    static auto* highlight = new Highlight; // outlives the application, whose end palettes don't
    return *highlight;
}

QString addressOf(const QObject* object)
{
    return QStringLiteral("0x") + QString::number(reinterpret_cast<quintptr>(object), 16);
}

QString classOf(const QObject* object)
{
    return QString::fromLatin1(object->metaObject()->className());
}

QString classAndAddress(const QObject* object)
{
    return object ? classOf(object) + QLatin1Char(' ') + addressOf(object) : QStringLiteral("NULL");
}

QString hierarchyOf(const QObject* object)
{
    QStringList classes;
    for (const QMetaObject* type = object->metaObject(); type; type = type->superClass()) {
        classes.append(QString::fromLatin1(type->className()));
    }
    return classes.join(QStringLiteral(" -> "));
}

QString controlOf(const QWidget* widget)
{
    QString result = QStringLiteral("None");
    for (const QObject* child : widget->children()) {
        if (child->inherits("ORVAWidgetControl")) {
            result = classAndAddress(child);
        }
    }
    return result;
}

QString sizeText(const QSize& size)
{
    return QStringLiteral("%1 x %2").arg(size.width()).arg(size.height());
}

/// Leading and trailing stand for left and right; combinations have no name.
QString alignmentName(Qt::Alignment alignment)
{
    static const QHash<int, QString> names = {
        {Qt::AlignLeading, QStringLiteral("AlignLeading")},  {Qt::AlignTrailing, QStringLiteral("AlignTrailing")},
        {Qt::AlignHCenter, QStringLiteral("AlignHCenter")},  {Qt::AlignJustify, QStringLiteral("AlignJustify")},
        {Qt::AlignTop, QStringLiteral("AlignTop")},          {Qt::AlignBottom, QStringLiteral("AlignBottom")},
        {Qt::AlignVCenter, QStringLiteral("AlignVCenter")},  {Qt::AlignCenter, QStringLiteral("AlignCenter")},
        {Qt::AlignAbsolute, QStringLiteral("AlignAbsolute")}};
    return names.value(int(alignment));
}

QString layoutText(const QLayout* layout)
{
    if (!layout) {
        return QStringLiteral("NULL");
    }
    int margin = 0;
    layout->getContentsMargins(&margin, nullptr, nullptr, nullptr);
    return QStringLiteral("%1, margin=%2, spacing=%3 %4")
        .arg(classOf(layout))
        .arg(margin)
        .arg(layout->spacing())
        .arg(addressOf(layout));
}

QString windowFlagsText(const QWidget* widget)
{
    static const struct
    {
        Qt::WindowType type;
        const char* name;
    } types[] = {{Qt::Window, "Window"},   {Qt::Dialog, "Dialog"},
                 {Qt::Sheet, "Sheet"},     {Qt::Drawer, "Drawer"},
                 {Qt::Popup, "Popup"},     {Qt::Tool, "Tool"},
                 {Qt::ToolTip, "ToolTip"}, {Qt::SplashScreen, "SplashScreen"},
                 {Qt::Desktop, "Desktop"}, {Qt::SubWindow, "SubWindow"}},
      hints[] = {
          {Qt::MSWindowsFixedSizeDialogHint, "MSWindowsFixedSizeDialogHint"},
          {Qt::MSWindowsOwnDC, "MSWindowsOwnDC"},
          {Qt::X11BypassWindowManagerHint, "X11BypassWindowManagerHint"},
          {Qt::FramelessWindowHint, "FramelessWindowHint"},
          {Qt::CustomizeWindowHint, "CustomizeWindowHint"},
          {Qt::WindowTitleHint, "WindowTitleHint"},
          {Qt::WindowSystemMenuHint, "WindowSystemMenuHint"},
          {Qt::WindowMinimizeButtonHint, "WindowMinimizeButtonHint"},
          {Qt::WindowMaximizeButtonHint, "WindowMaximizeButtonHint"},
          {Qt::WindowContextHelpButtonHint, "WindowContextHelpButtonHint"},
          {Qt::WindowStaysOnTopHint, "WindowStaysOnTopHint"}};
    QString result;
    for (const auto& type : types) {
        if (widget->windowType() == type.type) {
            result += QLatin1String(type.name) + QLatin1Char(' ');
        }
    }
    for (const auto& hint : hints) {
        if (widget->windowFlags() & hint.type) {
            result += QLatin1String(hint.name) + QLatin1Char(' ');
        }
    }
    return result;
}

QString policyName(QSizePolicy::Policy policy)
{
    return QString::fromLatin1(QMetaEnum::fromType<QSizePolicy::Policy>().valueToKey(policy));
}

} // namespace

ORVAWidgetExplorer::ORVAWidgetExplorer(QWidget* parent) : QMainWindow(parent)
{
    setWindowFlag(Qt::WindowStaysOnTopHint);

    _widgetTree = new QTreeWidget;
    _widgetTree->setHeaderLabel(tr("Widget"));
    connect(_widgetTree, &QTreeWidget::currentItemChanged, this, &ORVAWidgetExplorer::treeWidgetItemChanged);
    connect(_widgetTree, &QTreeWidget::itemDoubleClicked, this, &ORVAWidgetExplorer::treeWidgetItemDoubleClicked);
    _filterEdit = new QPlainTextEdit;
    _filterEdit->setMaximumHeight(60);
    _filterExcludes = new QCheckBox(tr("Filter excludes"));
    _attributeTree = new QTreeWidget;
    _attributeTree->setHeaderLabels({tr("Attribute"), tr("Value")});
    _attributeTree->setRootIsDecorated(false);
    _attributeTree->setAlternatingRowColors(true);
    auto* updateButton = new QPushButton(tr("Update"));
    connect(updateButton, &QPushButton::clicked, this, &ORVAWidgetExplorer::update);

    auto* filterRow = new QHBoxLayout;
    filterRow->addWidget(_filterExcludes);
    filterRow->addWidget(_filterEdit);
    auto* left = new QWidget;
    auto* leftLayout = new QVBoxLayout(left);
    leftLayout->addWidget(_widgetTree);
    leftLayout->addLayout(filterRow);
    auto* splitter = new QSplitter;
    splitter->addWidget(left);
    splitter->addWidget(_attributeTree);
    auto* content = new QWidget;
    auto* layout = new QVBoxLayout(content);
    layout->addWidget(splitter);
    layout->addWidget(updateButton);
    setCentralWidget(content);
    setWindowTitle(QStringLiteral("Orvane Widget Explorer"));
    // With the focus the tree would choose its first row, and colour a whole window unasked.
    updateButton->setFocus();
    update();
}

void ORVAWidgetExplorer::closeEvent(QCloseEvent* event)
{
    _widgetTree->setCurrentItem(nullptr);
    QMainWindow::closeEvent(event);
}

QStringList ORVAWidgetExplorer::classFilters() const
{
    static const QRegularExpression separators(QStringLiteral("[,;:.\\s]+"));
    const QStringList classes = _filterEdit->toPlainText().split(separators, Qt::SkipEmptyParts);
    return classes.isEmpty() ? QStringList(QStringLiteral("QObject")) : classes;
}

/// With the filter excluding, widgets of none of the classes are shown, else those of all.
bool ORVAWidgetExplorer::isShown(const QWidget* widget) const
{
    const bool excludes = _filterExcludes->isChecked();
    return std::all_of(_classFilters.begin(), _classFilters.end(), [&](const QString& name) {
        return widget->inherits(name.toLatin1().constData()) != excludes;
    });
}

void ORVAWidgetExplorer::update()
{
    _widgetTree->clear();
    _classFilters = classFilters();
    const QWidgetList windows = QApplication::topLevelWidgets();
    for (QWidget* window : windows) {
        if (window->parent() || !isShown(window)) {
            continue;
        }
        const QString name = window->objectName();
        auto* item = new ORVAWidgetExplorerTreeItem(_widgetTree);
        item->setText(
            0, QStringLiteral("%1 (%2%3)")
                   .arg(classOf(window), addressOf(window), name.isEmpty() ? name : QStringLiteral("name =") + name));
        item->setWidget(window);
        addWidgetsRecursive(item, window);
    }
}

void ORVAWidgetExplorer::addWidgetsRecursive(ORVAWidgetExplorerTreeItem* parent, const QWidget* widget)
{
    for (QObject* object : widget->children()) {
        auto* child = qobject_cast<QWidget*>(object);
        if (!child || !isShown(child)) {
            continue;
        }
        auto* item = new ORVAWidgetExplorerTreeItem(parent);
        item->setText(0, QStringLiteral("%1 (%2%3)").arg(classOf(child), addressOf(child), child->objectName()));
        item->setWidget(child);
        addWidgetsRecursive(item, child);
    }
}

void ORVAWidgetExplorer::treeWidgetItemChanged(QTreeWidgetItem* item, QTreeWidgetItem*)
{
    QWidget* widget = item ? static_cast<ORVAWidgetExplorerTreeItem*>(item)->widget() : nullptr;
    if (item) {
        _attributeTree->clear();
    }
    // Back to its own colours first, in case the same widget is shown again.
    explorerHighlight().moveTo(nullptr);
    if (widget) {
        showAttributes(widget);
        widget->setToolTip(classAndAddress(widget));
        explorerHighlight().moveTo(widget);
    }
}

void ORVAWidgetExplorer::showAttributes(QWidget* widget)
{
    const auto yesNo = [this](bool value) { return value ? tr("Yes") : tr("No"); };
    const QLayout* around = widget->parentWidget() ? widget->parentWidget()->layout() : nullptr;
    const int place = around ? around->indexOf(widget) : -1;
    const QRect geometry = widget->geometry();

    const QPair<QString, QString> rows[] = {
        {tr("Address"), addressOf(widget)},
        {tr("Class"), classOf(widget)},
        {tr("Hierarchy"), hierarchyOf(widget)},
        {tr("Control"), controlOf(widget)},
        {tr("Name"), widget->objectName()},
        {tr("Parent"), classAndAddress(widget->parent())},
        {tr("Parent Widget"), classAndAddress(widget->parentWidget())},
        {tr("Is in Parent Layout"), yesNo(place >= 0)},
        {tr("Alignment"), place >= 0 ? alignmentName(around->itemAt(place)->alignment()) : tr("Not specified")},
        {tr("Visibility"), widget->isVisible() ? tr("Visible") : tr("Invisible")},
        {tr("Is Enabled"), yesNo(!widget->testAttribute(Qt::WA_Disabled))},
        {tr("Auto Fills Background"), yesNo(widget->autoFillBackground())},
        {tr("Layout"), layoutText(widget->layout())},
        {tr("Window Flags"), windowFlagsText(widget)},
        {tr("Geometry"),
         QStringLiteral("x: %1 y: %2 size:%3").arg(geometry.x()).arg(geometry.y()).arg(sizeText(geometry.size()))},
        {tr("Minimum Size"), sizeText(widget->minimumSize())},
        {tr("Maximum Size"), sizeText(widget->maximumSize())},
        {tr("Minimum Size Hint"), sizeText(widget->minimumSizeHint())},
        {tr("Size Hint"), sizeText(widget->sizeHint())},
        {tr("ForegroundRole"), QString::number(widget->foregroundRole())},
        {tr("BackgroundRole"), QString::number(widget->backgroundRole())},
        {tr("Horizontal Size Policy"), policyName(widget->sizePolicy().horizontalPolicy())},
        {tr("Vertical Size Policy"), policyName(widget->sizePolicy().verticalPolicy())},
    };
    for (const auto& row : rows) {
        new QTreeWidgetItem(_attributeTree, {row.first, row.second});
    }
}

void ORVAWidgetExplorer::treeWidgetItemDoubleClicked(QTreeWidgetItem* item, int)
{
    QWidget* widget = static_cast<ORVAWidgetExplorerTreeItem*>(item)->widget();
    if (widget && widget != this) {
        widget->setVisible(!widget->isVisible());
    }
}

#include "moc_ORVAWidgetExplorer.cpp"
