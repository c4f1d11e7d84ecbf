#include "ORVAIntervalSlider.h"
#include "QtThumbWheel.h"

#include <QtTest>

/// The interval slider and the thumb wheel under the mouse.
class TestSliders : public QObject
{
    Q_OBJECT

private slots:
    void intervalFollowsTheMouse_data();
    void intervalFollowsTheMouse();
    void valuesKeepToTheRaster();
    void emptyRangeStaysQuiet();
    void wheelTurnsAround();

private:
    static void drag(QWidget* widget, int from, int to, Qt::KeyboardModifiers modifiers = {})
    {
        const auto send = [&](QEvent::Type type, int x, Qt::MouseButton button) {
            QMouseEvent event(type, QPointF(x, 8), button, Qt::LeftButton, modifiers);
            QCoreApplication::sendEvent(widget, &event);
        };
        send(QEvent::MouseButtonPress, from, Qt::LeftButton);
        send(QEvent::MouseMove, (from + to) / 2, Qt::NoButton);
        send(QEvent::MouseMove, to, Qt::NoButton);
        send(QEvent::MouseButtonRelease, to, Qt::LeftButton);
    }
};

void TestSliders::intervalFollowsTheMouse_data()
{
    QTest::addColumn<int>("from");
    QTest::addColumn<int>("to");
    QTest::addColumn<bool>("shift");
    QTest::addColumn<bool>("enforced");
    QTest::addColumn<double>("lower");
    QTest::addColumn<double>("upper");

    // One pixel is one unit; the lower knob of 20 stands at 24, the upper one of 60 at 78.
    QTest::newRow("lower knob") << 24 << 34 << false << true << 30.0 << 60.0;
    QTest::newRow("upper knob") << 78 << 88 << false << true << 20.0 << 70.0;
    QTest::newRow("bar") << 50 << 60 << false << true << 30.0 << 70.0;
    QTest::newRow("bar to the end") << 50 << 150 << false << true << 60.0 << 100.0;
    QTest::newRow("bar beyond the end") << 50 << 150 << false << false << 80.0 << 120.0;
    QTest::newRow("both sides") << 24 << 14 << true << true << 10.0 << 70.0;
    QTest::newRow("lower onto upper") << 24 << 110 << false << true << 59.99 << 60.0;
    QTest::newRow("upper onto lower") << 78 << 5 << false << true << 20.0 << 20.01;
    QTest::newRow("beside the knobs") << 110 << 50 << false << true << 20.0 << 60.0;
}

void TestSliders::intervalFollowsTheMouse()
{
    QFETCH(int, from);
    QFETCH(int, to);
    QFETCH(bool, shift);
    QFETCH(bool, enforced);
    QFETCH(double, lower);
    QFETCH(double, upper);
    for (const bool tracking : {true, false}) {
        ORVAIntervalSlider slider(nullptr);
        slider.resize(122, 16);
        slider.setIntegral(false);
        slider.setEnforceMinMax(enforced);
        slider.setTracking(tracking);
        slider.setMinMax(0, 100);
        slider.setInterval(20, 60);
        QSignalSpy changes(&slider, &ORVAIntervalSlider::intervalChanged);
        drag(&slider, from, to, shift ? Qt::ShiftModifier : Qt::NoModifier);
        double gotLower = 0;
        double gotUpper = 0;
        slider.interval(gotLower, gotUpper);
        QCOMPARE(gotLower, lower);
        QCOMPARE(gotUpper, upper);
        const bool moved = lower != 20 || upper != 60;
        if (!tracking) {
            QCOMPARE(changes.size(), moved ? 1 : 0);
        }
        if (moved) {
            QCOMPARE(changes.last(), QVariantList({lower, upper}));
        }
    }
}

void TestSliders::valuesKeepToTheRaster()
{
    ORVAIntervalSlider slider(nullptr);
    slider.setMinMax(0, 100);
    QSignalSpy changes(&slider, &ORVAIntervalSlider::lowerChanged);
    slider.setLower(2.4);
    slider.setLower(1.6);
    QCOMPARE(changes, QList<QVariantList>({{2.0}}));

    slider.setIntegral(false);
    slider.setSnap(10);
    double lower = 0;
    double upper = 0;
    slider.setInterval(37, 106);
    slider.interval(lower, upper);
    QCOMPARE(lower, 40.0);
    QCOMPARE(upper, 100.0);
    slider.setEnforceMinMax(false);
    slider.setUpper(106);
    slider.interval(lower, upper);
    QCOMPARE(upper, 110.0);
}

void TestSliders::emptyRangeStaysQuiet()
{
    ORVAIntervalSlider slider(nullptr);
    slider.resize(122, 16);
    QSignalSpy changes(&slider, &ORVAIntervalSlider::intervalChanged);
    drag(&slider, 4, 50);
    QCOMPARE(changes.size(), 0);
    QVERIFY(!slider.grab().isNull());
}

void TestSliders::wheelTurnsAround()
{
    for (const bool wraps : {false, true}) {
        QtThumbWheel wheel(nullptr);
        wheel.resize(200, 20);
        wheel.setRange(0, 5759);
        wheel.setWrapsAround(wraps);
        wheel.setValue(5700);
        drag(&wheel, 50, 150);
        // Half the wheel's length is one radian.
        QCOMPARE(wheel.value(), wraps ? 5700 + 916 - 5760 : 5759);
        drag(&wheel, 150, 50);
        QVERIFY(qAbs(wheel.value() - (wraps ? 5700 : 5759 - 917)) <= 1);
        QVERIFY(!wheel.grab().isNull());
    }
}

QTEST_MAIN(TestSliders)
#include "TestSliders.moc"
