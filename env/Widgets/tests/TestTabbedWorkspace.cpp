#include "ActiveWindow.h"
#include "ORVATabbedWorkspace.h"
#include "WidgetEnvironment.h"

#include <QAbstractButton>
#include <QMdiSubWindow>
#include <QTabBar>
#include <QtTest>

class TestTabbedWorkspace : public QObject
{
    Q_OBJECT

private slots:
    void init();
    void cleanup() { _workspace.reset(); }
    void tabsShowTheTitles();
    void windowsMayRefuseToClose();
    void deletedWindowsLeaveNothingBehind();
    void dropsFromElsewhereMoveNothing();
    void minimizedWindowsLineUp();
    void pictureComesAndGoes();

private:
    template <class Widget = QWidget> QWidget* add(const QString& title)
    {
        auto* const widget = new Widget;
        widget->setWindowTitle(title);
        _workspace->addWindow(widget)->show();
        return widget;
    }
    QTabBar* bar() const { return _workspace->tabBar(); }
    QWidget* closeButton() const { return _workspace->findChild<QAbstractButton*>({}, Qt::FindDirectChildrenOnly); }

    WidgetEnvironment _environment;
    std::unique_ptr<ORVATabbedWorkspace> _workspace;
};

void TestTabbedWorkspace::init()
{
    _workspace = std::make_unique<ORVATabbedWorkspace>(nullptr, nullptr);
    _workspace->resize(600, 400);
    _workspace->show();
    QVERIFY(becomesActive(_workspace.get()));
    QVERIFY(!closeButton()->isVisible());
    _workspace->setTabBarVisible(true);
    QVERIFY(closeButton()->isVisible());
}

void TestTabbedWorkspace::tabsShowTheTitles()
{
    QWidget* const first = add("fourteen chars");
    add("fifteen letters");
    QCOMPARE(bar()->tabText(0), "fourteen chars");
    QCOMPARE(bar()->tabText(1), "fifteen let...");
    QCOMPARE(bar()->tabToolTip(1), "fifteen letters");
    QTRY_COMPARE(closeButton()->height(), bar()->tabRect(0).height());

    bar()->moveTab(0, 1);
    _workspace->windowTitleChanged(first, "a short title that is long", "full");
    QCOMPARE(bar()->tabText(1), "a short title that is long");
    _workspace->setActiveWindow(first);
    QCOMPARE(bar()->currentIndex(), 1);
    QWidget stranger;
    _workspace->windowTitleChanged(&stranger, "x", "x");
    QCOMPARE(_environment.reported("is not in this workspace"), 1);
}

void TestTabbedWorkspace::windowsMayRefuseToClose()
{
    struct Unsaved : QWidget
    {
        void closeEvent(QCloseEvent* event) override { event->ignore(); }
    };
    QWidget* const unsaved = add<Unsaved>("unsaved");
    add("saved");
    for (const int tab : {0, 1}) {
        QTest::mouseClick(bar(), Qt::MiddleButton, {}, bar()->tabRect(tab).center());
    }
    QTRY_COMPARE(bar()->count(), 1);
    QCOMPARE(_workspace->windowList(), {unsaved});
}

void TestTabbedWorkspace::deletedWindowsLeaveNothingBehind()
{
    QWidget* const first = add("first");
    delete add("second");
    QTRY_COMPARE(_workspace->findChildren<QMdiSubWindow*>().size(), 1);
    QCOMPARE(_workspace->activeWindow(), first);

    const QSignalSpy activations(_workspace.get(), &ORVATabbedWorkspace::windowActivated);
    _workspace->closeActiveWindow();
    QTRY_COMPARE(bar()->count(), 0);
    QVERIFY(!activations.isEmpty() && !activations.last().first().value<QWidget*>());
    QVERIFY(!closeButton()->isVisible());
}

void TestTabbedWorkspace::dropsFromElsewhereMoveNothing()
{
    add("first");
    add("second");
    for (const char* index : {"0", "7", "-1", "x"}) {
        QMimeData dragged;
        dragged.setData("Orvane/NetworkTab", index);
        QDropEvent drop(bar()->tabRect(1).center(), Qt::CopyAction, &dragged, Qt::LeftButton, {});
        static_cast<QObject*>(bar())->event(&drop);
        QVERIFY(!drop.isAccepted());
        QCOMPARE(bar()->tabText(0), "first");
    }
}

void TestTabbedWorkspace::minimizedWindowsLineUp()
{
    QWidget* const frames[] = {add("first")->parentWidget(), add("second")->parentWidget()};
    for (QWidget* frame : frames) {
        frame->showMinimized();
        frame->move(50, 50);
    }
    _workspace->arrangeIcons();
    QCOMPARE(frames[0]->geometry().bottomLeft(), frames[0]->parentWidget()->rect().bottomLeft());
    QCOMPARE(frames[1]->pos(), frames[0]->pos() + QPoint(frames[0]->width(), 0));
}

void TestTabbedWorkspace::pictureComesAndGoes()
{
    const auto color = [this] { return _workspace->grab().toImage().pixelColor(300, 200); };
    QPixmap clear(8, 8);
    clear.fill(Qt::transparent);
    _workspace->setPaletteBackgroundColor(Qt::red);
    _workspace->setPaletteBackgroundPixmap(clear);
    QCOMPARE(color(), QColor(191, 191, 191));
    _workspace->hideBackgroundPixmap();
    QCOMPARE(color(), QColor(Qt::red));
    _workspace->showBackgroundPixmap();
    QCOMPARE(color(), QColor(191, 191, 191));
}

QTEST_MAIN(TestTabbedWorkspace)
#include "TestTabbedWorkspace.moc"
