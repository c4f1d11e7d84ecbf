#include "ActiveWindow.h"
#include "PendingInput.h"

#include <QTest>
#include <QThread>
#include <QWindow>

class TestPendingInput : public QObject
{
    Q_OBJECT

    struct Window : QWindow
    {
        bool event(QEvent* event) override
        {
            received.append(event->type());
            return QWindow::event(event);
        }
        QList<int> received;
    };

    /// Without the event loop, as during a long drawing.
    static bool comes(const char* command, PendingInput kind)
    {
        if (std::system(command) != 0) {
            return false;
        }
        for (int i = 0; i < 2000 && !hasPendingInput(kind); ++i) {
            QThread::msleep(10);
        }
        return hasPendingInput(kind);
    }

private slots:
    void seesInputAndLeavesItInTheQueue()
    {
        Window window;
        window.setGeometry(0, 0, 200, 200);
        window.show();
        QVERIFY(QTest::qWaitForWindowExposed(&window, 20000));
        QVERIFY(becomesActive(&window));
        QCOMPARE(std::system("xdotool mousemove 40 40 mousemove 50 50"), 0);
        QVERIFY(!hasPendingInput(PendingInput::PressesAndDrags));

        QVERIFY(comes("xdotool key a", PendingInput::Presses));
        QTRY_VERIFY(window.received.contains(QEvent::KeyPress));
        QVERIFY(comes("xdotool mousedown 1", PendingInput::Presses));
        QTRY_VERIFY(window.received.contains(QEvent::MouseButtonPress));
        QVERIFY(!hasPendingInput(PendingInput::PressesAndDrags));

        QVERIFY(comes("xdotool mousemove 60 60", PendingInput::PressesAndDrags));
        QVERIFY(!hasPendingInput(PendingInput::Presses));
    }
};

QTEST_MAIN(TestPendingInput)
#include "TestPendingInput.moc"
