#include "kxErrorOutput.h"
#include "ORVABasics.h"
#include "ORVADelayedErrorMessage.h"
#include "ORVADiagnosis.h"
#include "ORVASecureTimer.h"

#include <QMessageBox>
#include <QtTest>

class TestORVASecureTimer : public QObject
{
    Q_OBJECT

private slots:
    void callsOnceFromEventLoop();
    void delayedMessageIsPrintedOrShown();
};

void TestORVASecureTimer::callsOnceFromEventLoop()
{
    QTimer receiver;
    receiver.setSingleShot(true);
    auto* deleted = new QTimer;
    QSignalSpy called(&receiver, &QTimer::timeout);
    ORVASecureTimer::singleShot(0, &receiver, SLOT(start()));
    ORVASecureTimer::singleShot(0, deleted, SLOT(start()));
    delete deleted;
    QVERIFY(!receiver.isActive());
    QVERIFY(called.wait());
    QTest::qWait(5);
    QCOMPARE(called.size(), 1);
}

void TestORVASecureTimer::delayedMessageIsPrintedOrShown()
{
    kx::KXErrorOutput.sendMessagesToCout(false);
    orvaInitGlobalDebug();
    ORVADiagnosis::init();
    QSignalSpy messages(ORVADiagnosis::self(), &ORVADiagnosis::message);
    // No window is there to own a box.
    ORVADelayedErrorMessage::postMessage("printed", true, true, false);
    QCOMPARE(messages.size(), 0);
    QVERIFY(messages.wait());
    QVERIFY(messages[0][0].toString().contains("Error: "));

    QWidget splashScreen;
    splashScreen.show();
    QWidget window;
    window.show();
    orvaSetSplashScreen(&splashScreen);
    QString shown;
    QTimer closer;
    connect(&closer, &QTimer::timeout, [&shown] {
        if (auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
            shown = box->text();
            box->accept();
        }
    });
    closer.start(5);
    ORVADelayedErrorMessage::postMessage("shown", true, true, false);
    QTRY_COMPARE(shown, QString("shown"));
    QVERIFY(!splashScreen.isVisible());
    QVERIFY(ORVADiagnosis::self()->messages().filter("shown").isEmpty());
    ORVADiagnosis::cleanup();
    orvaCleanupGlobalDebug();
}

QTEST_MAIN(TestORVASecureTimer)
#include "TestORVASecureTimer.moc"
