#include "ORVADarkColors.h"

#include <QIcon>
#include <QPalette>
#include <QtTest>

class TestORVADarkColors : public QObject
{
    Q_OBJECT

private slots:
    void coloursStandOutOnEveryDesktop_data()
    {
        QTest::addColumn<QColor>("base");
        QTest::newRow("light") << QColor(Qt::white);
        QTest::newRow("dark") << QColor(50, 50, 50);
        QTest::newRow("black") << QColor(Qt::black);
    }

    void coloursStandOutOnEveryDesktop()
    {
        QFETCH(QColor, base);
        const int baseGray = qGray(base.rgb());
        QPalette palette;
        palette.setColor(QPalette::Base, base);
        palette.setColor(QPalette::Window, base);
        QApplication::setPalette(palette);
        for (const Qt::GlobalColor color : {Qt::black, Qt::blue, Qt::darkBlue, Qt::darkRed, Qt::darkGreen}) {
            QVERIFY2(qAbs(qGray(orvaTextColor(color).rgb()) - baseGray) > 80, qPrintable(QColor(color).name()));
        }
        // A mark behind a text must leave it readable.
        const int mark = qGray(orvaBackColor({240, 240, 240}).rgb());
        QVERIFY(mark != baseGray && qAbs(mark - baseGray) < 50);

        QPixmap drawing(16, 16);
        drawing.fill(QColor(40, 50, 60));
        const QImage icon = orvaIcon(drawing).pixmap(16).toImage();
        QVERIFY(qAbs(qGray(icon.pixel(8, 8)) - baseGray) > 80);
    }
};

QTEST_MAIN(TestORVADarkColors)
#include "TestORVADarkColors.moc"
