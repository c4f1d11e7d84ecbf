#include "PanelEnvironment.h"

#include <QGroupBox>
#include <QTabWidget>

class TestContainers : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { _environment = std::make_unique<PanelEnvironment>(); }
    void boxesNestAndAlign();

private:
    std::unique_ptr<PanelEnvironment> _environment;
};

void TestContainers::boxesNestAndAlign()
{
    ORVAWindowControl* window = _environment->show(QStringLiteral(R"(
        title = "Boxes"
        Vertical {
            Box Upper { Empty { name = a  w = 100 h = 20 } Horizontal { Empty { name = b w = 40 h = 20 } Separator { direction = vertical } Empty { name = c } } }
            Box Lower { layout = Grid Empty { x = 0 y = 0 h = 10 w = 10 } Empty { x = 1 y = 1 w = 30 h = 30 } }
            TabView { Category One { Empty {} } Category Two { Empty {} } }
        }
    )"));
    QVERIFY2(window, qPrintable(_environment->takeMessages()));
    QTest::qWait(200);
    qDebug() << window->geometry() << _environment->takeMessages();
    window->widget()->grab().save(QStringLiteral("/tmp/boxes.png"));
    QVERIFY(window->control(QStringLiteral("a")));
}

QTEST_MAIN(TestContainers)
#include "TestContainers.moc"
