#include "../../Controls/tests/PanelEnvironment.h"
#include "ORVAWidgetExplorer.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QDialog>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTreeWidget>

/// The explorer looks at one window: a frame with two labels in a row, the first one aligned to the left.
class TestWidgetExplorer : public QObject
{
    Q_OBJECT

private slots:
    void init();
    void cleanup() { _window.reset(); }

    void filtersLeaveWidgetsOut_data();
    void filtersLeaveWidgetsOut();
    void attributesAreTold();
    void selectedWidgetsAreHighlighted();
    void doubleClicksHideAndShow();
    void controlsAreNamed();

private:
    static QTreeWidgetItem* find(const QTreeWidget* tree, const QWidget* widget)
    {
        for (QTreeWidgetItemIterator item(const_cast<QTreeWidget*>(tree)); *item; ++item) {
            if (static_cast<ORVAWidgetExplorerTreeItem*>(*item)->widget() == widget) {
                return *item;
            }
        }
        return nullptr;
    }
    static QTreeWidget* tree(const ORVAWidgetExplorer& explorer, int columns)
    {
        const auto trees = explorer.findChildren<QTreeWidget*>();
        return trees.first()->columnCount() == columns ? trees.first() : trees.last();
    }
    static QString attribute(const ORVAWidgetExplorer& explorer, const char* name)
    {
        const auto found = tree(explorer, 2)->findItems(QString::fromLatin1(name), Qt::MatchExactly);
        return found.size() == 1 ? found.first()->text(1) : QStringLiteral("no such row");
    }

    std::unique_ptr<QDialog> _window;
    QFrame* _frame = nullptr;
    QLabel* _left = nullptr;
    QLabel* _right = nullptr;
};

void TestWidgetExplorer::init()
{
    _window = std::make_unique<QDialog>();
    _window->setObjectName(QStringLiteral("window"));
    _frame = new QFrame(_window.get());
    _left = new QLabel(QStringLiteral("left"));
    _left->setObjectName(QStringLiteral("first"));
    _right = new QLabel(QStringLiteral("right"));
    auto* layout = new QHBoxLayout(_frame);
    layout->addWidget(_left, 0, Qt::AlignLeft);
    layout->addWidget(_right);
    _window->show();
}

void TestWidgetExplorer::filtersLeaveWidgetsOut_data()
{
    QTest::addColumn<QString>("filter");
    QTest::addColumn<bool>("excludes");
    QTest::addColumn<QString>("shown");
    QTest::newRow("none") << "" << false << "window frame label";
    QTest::newRow("none excluded") << "" << true << "";
    QTest::newRow("labels excluded") << "QLabel,\tQMainWindow" << true << "window frame";
    QTest::newRow("frames excluded with all they hold") << "QFrame" << true << "window";
    QTest::newRow("dialogs") << "QDialog" << false << "window";
    QTest::newRow("both classes") << "QWidget; QLabel" << false << "";
}

void TestWidgetExplorer::filtersLeaveWidgetsOut()
{
    QFETCH(QString, filter);
    QFETCH(bool, excludes);
    QFETCH(QString, shown);
    ORVAWidgetExplorer explorer;
    explorer.findChild<QPlainTextEdit*>()->setPlainText(filter);
    explorer.findChild<QCheckBox*>()->setChecked(excludes);
    explorer.findChild<QPushButton*>()->click();
    QStringList found;
    const std::pair<const char*, QWidget*> widgets[] = {{"window", _window.get()}, {"frame", _frame}, {"label", _left}};
    for (const auto& [name, widget] : widgets) {
        if (find(tree(explorer, 1), widget)) {
            found.append(QString::fromLatin1(name));
        }
    }
    QCOMPARE(found.join(QLatin1Char(' ')), shown);
}

void TestWidgetExplorer::attributesAreTold()
{
    const ORVAWidgetExplorer explorer;
    QTreeWidget* widgets = tree(explorer, 1);
    const auto address = [](const QWidget* widget) { return QStringLiteral("0x%1").arg(quintptr(widget), 0, 16); };
    QCOMPARE(
        find(widgets, _window.get())->text(0), QStringLiteral("QDialog (%1name =window)").arg(address(_window.get())));
    QCOMPARE(find(widgets, _left)->text(0), QStringLiteral("QLabel (%1first)").arg(address(_left)));

    widgets->setCurrentItem(find(widgets, _left));
    QCOMPARE(attribute(explorer, "Hierarchy"), QStringLiteral("QLabel -> QFrame -> QWidget -> QObject"));
    QCOMPARE(attribute(explorer, "Parent"), QStringLiteral("QFrame ") + address(_frame));
    QCOMPARE(attribute(explorer, "Alignment"), QStringLiteral("AlignLeading"));
    QCOMPARE(attribute(explorer, "Horizontal Size Policy"), QStringLiteral("Preferred"));
    QCOMPARE(attribute(explorer, "Control"), QStringLiteral("None"));
    widgets->setCurrentItem(find(widgets, _window.get()));
    QCOMPARE(attribute(explorer, "Parent"), QStringLiteral("NULL"));
    QCOMPARE(attribute(explorer, "Alignment"), QStringLiteral("Not specified"));
    QVERIFY(attribute(explorer, "Window Flags").startsWith(QStringLiteral("Dialog ")));
}

void TestWidgetExplorer::selectedWidgetsAreHighlighted()
{
    ORVAWidgetExplorer explorer;
    QTreeWidget* widgets = tree(explorer, 1);
    const QColor before = _left->palette().color(QPalette::Window);
    widgets->setCurrentItem(find(widgets, _left));
    QCOMPARE(_left->palette().color(QPalette::Window), QColor(255, 255, 0));
    QVERIFY(_left->autoFillBackground());
    widgets->setCurrentItem(find(widgets, _right));
    QCOMPARE(_left->palette().color(QPalette::Window), before);
    QVERIFY(!_left->autoFillBackground());
    explorer.close();
    QCOMPARE(_right->palette().color(QPalette::Window), before);
    // A widget that is gone leaves an item without one.
    QTreeWidgetItem* item = find(widgets, _left);
    delete _right;
    delete _left;
    widgets->setCurrentItem(item);
    QCOMPARE(tree(explorer, 2)->topLevelItemCount(), 0);
    emit widgets->itemDoubleClicked(item, 0);
}

void TestWidgetExplorer::doubleClicksHideAndShow()
{
    ORVAWidgetExplorer explorer;
    explorer.show();
    explorer.findChild<QPushButton*>()->click();
    QTreeWidget* widgets = tree(explorer, 1);
    emit widgets->itemDoubleClicked(find(widgets, _window.get()), 0);
    QVERIFY(!_window->isVisible());
    emit widgets->itemDoubleClicked(find(widgets, _window.get()), 0);
    QVERIFY(_window->isVisible());
    emit widgets->itemDoubleClicked(find(widgets, &explorer), 0);
    QVERIFY(explorer.isVisible());
}

void TestWidgetExplorer::controlsAreNamed()
{
    PanelEnvironment environment;
    ORVAWindowControl* window = environment.show(QStringLiteral("Empty { name = x w = 100 h = 30 }"));
    QVERIFY(window);
    const ORVAWidgetExplorer explorer;
    QTreeWidget* widgets = tree(explorer, 1);
    widgets->setCurrentItem(find(widgets, window->control(QStringLiteral("x"))->widget()));
    QVERIFY(attribute(explorer, "Control").startsWith(QStringLiteral("ORVAEmptyControl 0x")));
}

QTEST_MAIN(TestWidgetExplorer)
#include "TestWidgetExplorer.moc"
