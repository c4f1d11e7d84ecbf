#include "ORVAWindowInfo.h"

#include "ORVABasics.h"
#include "ORVAMessage.h"
#include "ORVAScreenFit.h"
#include "ORVATree.h"

#include <QWidget>

ORVAWindowInfo::~ORVAWindowInfo() = default;

void ORVAWindowInfo::setWindow(const QString& name, ORVAWindowControl* window, bool remember, int windowFlags)
{
    _name = name;
    _windowFlags = windowFlags;
    _window = window;
    _remember = remember;
    _valid = true;
}

void ORVAWindowInfo::closeWindow()
{
    _wasOpen = _window != nullptr;
    _wasActive = _window && _window->widget() && _window->widget()->isActiveWindow();
    if (_window) {
        _window->close();
    }
}

void ORVAWindowInfo::storeGeometry()
{
    const QWidget* widget = _window ? _window->widget() : nullptr;
    if (!widget) {
        return;
    }
    _sizeHint = widget->sizeHint();
    if (!widget->isMaximized() && !widget->isMinimized()) {
        _geometry = _window->geometry();
    }
}

void ORVAWindowInfo::windowClosed()
{
    storeGeometry();
    _window = nullptr;
}

void ORVAWindowInfo::restoreGeometry()
{
    if (!_window || !_window->widget() || !_geometry.isValid()) {
        return;
    }
    if (_window->widget()->sizeHint() != _sizeHint) {
        _geometry.setSize(_window->geometry().size());
    }
    if (const QScreen* screen = orvaScreenAt(_geometry)) {
        _window->setGeometry(_geometry);
        QWidget* const widget = _window->widget();
        orvaFitWindow(widget, screen);
        if (widget->y() == _geometry.y()) {
            // One that only moved sideways would come down by its title bar, each time.
            widget->setGeometry(QRect(widget->pos(), widget->size()));
        }
    } else {
        orvaWarning("ORVAWindowInfo") << "stored panel position ignored (outside of the visible screen)";
    }
}

void ORVAWindowInfo::storeToTree(ORVATree* windows)
{
    if (!_valid || !_remember) {
        return;
    }
    storeGeometry();
    const auto yesNo = [](bool value) { return value ? QStringLiteral("yes") : QStringLiteral("no"); };
    const bool isActive = _window && _window->widget() ? _window->widget()->isActiveWindow() : _wasActive;
    ORVATree* entry = windows->addTree(QStringLiteral("window"), _name);
    entry->addTree(QStringLiteral("geometry"), orvaRectToString(_geometry));
    entry->addTree(QStringLiteral("sizeHint"), orvaSizeToString(_sizeHint));
    entry->addTree(QStringLiteral("wasOpen"), yesNo(_window != nullptr));
    entry->addTree(QStringLiteral("wasActive"), yesNo(isActive));
}

void ORVAWindowInfo::readFromTree(ORVATree* window)
{
    // Not "wasActive": whoever opens a network types the next module's name, and a panel would take it for a value.
    _name = window->getValue();
    if (ORVATree* wasOpen = window->findLocal(QStringLiteral("wasOpen"))) {
        _wasOpen = wasOpen->boolValue();
    }
    if (ORVATree* geometry = window->findLocal(QStringLiteral("geometry"))) {
        _geometry = geometry->rectValue();
    }
    if (ORVATree* sizeHint = window->findLocal(QStringLiteral("sizeHint"))) {
        _sizeHint = sizeHint->sizeValue();
    }
    _remember = true;
}
