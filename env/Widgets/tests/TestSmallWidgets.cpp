#include "ORVAAccessibleSizeHint.h"
#include "ORVABackgroundImageHandler.h"
#include "ORVAImageView.h"
#include "ORVALineEdit.h"
#include "ORVAMultiLineInputDialog.h"
#include "ORVARotatedLabel.h"
#include "ORVATree.h"

#include <QPainter>
#include <QtTest>

class TestSmallWidgets : public QObject
{
    Q_OBJECT

private slots:
    void backgroundImageTakesItsPlace_data();
    void backgroundImageTakesItsPlace();
    void imageViewFitsItsImage();
    void hintsCountWithBothSides();
    void lineEditKeepsItsBeginningInView();
    void rotatedLabelStandsOnItsSide();
    void closedDialogIsCancelled();

private:
    static QRect redPartOf(QWidget& widget);
};

QRect TestSmallWidgets::redPartOf(QWidget& widget)
{
    const QImage image = widget.grab().toImage();
    QRect part;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            if (qRed(image.pixel(x, y)) - qGreen(image.pixel(x, y)) > 128) {
                part |= QRect(x, y, 1, 1);
            }
        }
    }
    return part;
}

void TestSmallWidgets::backgroundImageTakesItsPlace_data()
{
    // The image of 50 x 40 is red inside a blue border of 5, the widget has 200 x 100.
    QTest::addColumn<QRect>("red");
    QTest::newRow("TopRight") << QRect(155, 5, 40, 30);
    QTest::newRow("BottomLeft") << QRect(5, 65, 40, 30);
    QTest::newRow("center") << QRect(80, 35, 40, 30);
    QTest::newRow("Stretch") << QRect(20, 13, 160, 75);
    QTest::newRow("StretchX") << QRect(20, 5, 160, 95);
    QTest::newRow("Fit") << QRect(50, 13, 100, 75);
    QTest::newRow("ResizedBox") << QRect(5, 5, 190, 90);
    QTest::newRow("Tile") << QRect(5, 5, 190, 95);
}

void TestSmallWidgets::backgroundImageTakesItsPlace()
{
    QFETCH(QRect, red);
    QPixmap image(50, 40);
    image.fill(Qt::blue);
    QPainter(&image).fillRect(5, 5, 40, 30, Qt::red);
    QWidget widget;
    QPalette palette;
    palette.setBrush(QPalette::Window, QBrush(Qt::white, image));
    widget.setPalette(palette);
    const ORVASmartPtr<ORVATree> mode(new ORVATree("bgMode", QTest::currentDataTag()));
    const ORVABackgroundImageHandler handler(nullptr, &widget, mode.get(), QPalette::Window, 5, 5);
    widget.show();
    widget.resize(200, 100);
    const QRect found = redPartOf(widget);
    // Scaling may round half a pixel either way.
    QVERIFY((found.topLeft() - red.topLeft()).manhattanLength() <= 2);
    QVERIFY((found.bottomRight() - red.bottomRight()).manhattanLength() <= 2);
}

void TestSmallWidgets::imageViewFitsItsImage()
{
    QImage image(400, 100, QImage::Format_RGB32);
    image.fill(Qt::red);
    ORVAImageView view(nullptr);
    view.setImage(image);
    view.resize(200, 200);
    QCOMPARE(redPartOf(view), QRect(0, 75, 200, 50));
    view.resize(600, 100);
    QCOMPARE(redPartOf(view), QRect(100, 0, 400, 100));
}

void TestSmallWidgets::hintsCountWithBothSides()
{
    ORVAAccessibleSizeHintComboBox combo(nullptr);
    combo.setSizeHint(120, -1);
    QCOMPARE(combo.sizeHint(), QComboBox().sizeHint());
    combo.setPreferredHeight(0);
    QCOMPARE(combo.sizeHint(), QSize(120, 0));

    ORVAAccessibleSizeHintFrame frame(nullptr);
    frame.setSizeHint(50, 20);
    frame.setMinimumSizeHint(80, 10);
    frame.setCompareMinimumSizeHint(true);
    QCOMPARE(
        static_cast<ORVAAccessibleSizeHint*>(frame.qt_metacast("ORVAAccessibleSizeHint"))->minimumSizeHint(),
        QSize(50, 10));
}

void TestSmallWidgets::lineEditKeepsItsBeginningInView()
{
    ORVALineEdit edit(nullptr, 5);
    edit.setShowLeftSide(true);
    edit.setText("long text");
    QTest::keyClicks(&edit, "a ");
    edit.setText("a long text");
    QCOMPARE(edit.cursorPosition(), 2);
    QTest::keyClick(&edit, Qt::Key_Return);
    QCOMPARE(edit.cursorPosition(), 0);
}

void TestSmallWidgets::rotatedLabelStandsOnItsSide()
{
    ORVARotatedLabel label(nullptr);
    label.setPalette(QPalette(Qt::red, Qt::white, {}, {}, {}, Qt::red, Qt::white));
    label.setText("MMMMMM");
    label.setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    const QSize lying = label.sizeHint();
    label.resize(200, 200);
    for (const auto rotation : {ORVARotatedLabel::BottomToTop, ORVARotatedLabel::TopToBottom}) {
        label.setRotation(rotation);
        QCOMPARE(label.sizeHint(), lying.transposed());
        const QRect text = redPartOf(label);
        QVERIFY(text.height() > 2 * text.width());
        QCOMPARE(text.center().y() > 100, rotation == ORVARotatedLabel::BottomToTop);
    }
}

void TestSmallWidgets::closedDialogIsCancelled()
{
    bool cancelled = false;
    QTimer::singleShot(0, [] { QApplication::activeModalWidget()->close(); });
    QCOMPARE(ORVAMultiLineInputDialog::getMultiLineText(cancelled, nullptr, "text", "Title", false, false), QString());
    QVERIFY(cancelled);
}

QTEST_MAIN(TestSmallWidgets)
#include "TestSmallWidgets.moc"
