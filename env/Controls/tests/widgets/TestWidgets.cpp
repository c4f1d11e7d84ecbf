#include <QLabel>

/// A module's library with a widget of its own: a label that says how it was asked for.
extern "C" Q_DECL_EXPORT QWidget* createCustomWidget(void* module, const char* name, QWidget* parent)
{
    if (qstrcmp(name, "none") == 0) {
        return nullptr;
    }
    return new QLabel(QString::fromLatin1(name) + QLatin1String(module ? " with module" : " without module"), parent);
}
