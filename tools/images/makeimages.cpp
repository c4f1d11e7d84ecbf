#include <QFileInfo>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <QSvgRenderer>

#include <cstdio>

/// Draws TARGET at the size that SOURCE.svg has, and at four times that size as its "@4x" neighbour.
static bool make(const QString& target, const QString& source)
{
    QSvgRenderer drawing(source);
    if (!drawing.isValid()) {
        std::fprintf(stderr, "%s cannot be read\n", qPrintable(source));
        return false;
    }
    const QFileInfo file(target);
    for (const int fineness : {1, 4}) {
        QImage image(drawing.defaultSize() * fineness, QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::transparent);
        QPainter painter(&image);
        drawing.render(&painter);
        painter.end();
        const QString addition = fineness == 1 ? QString() : QStringLiteral("@%1x").arg(fineness);
        const QString path =
            QStringLiteral("%1/%2%3.%4").arg(file.path(), file.completeBaseName(), addition, file.suffix());
        if (!image.convertToFormat(QImage::Format_ARGB32).save(path)) {
            std::fprintf(stderr, "%s cannot be written\n", qPrintable(path));
            return false;
        }
    }
    return true;
}

/// makeimages TARGET SOURCE.svg [TARGET SOURCE.svg ...]: images of the user interface from their drawings.
int main(int argc, char** argv)
{
    QGuiApplication application(argc, argv);
    const QStringList files = QCoreApplication::arguments().mid(1);
    for (int i = 0; i + 1 < files.size(); i += 2) {
        if (!make(files.at(i), files.at(i + 1))) {
            return 1;
        }
    }
    return 0;
}
