// Shows all widgets of the library. QT_SCALE_FACTOR=2 shows them at double resolution.

#include "WidgetGallery.h"

#include <QApplication>

int main(int argc, char** argv)
{
    // As in the program; -style chooses another one.
    QApplication::setStyle("Windows");
    QApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QApplication application(argc, argv);
    WidgetGallery gallery;
    gallery.show();
    return QApplication::exec();
}
