#include "ORVAPushButton.h"

#include "ORVAPrefs.h"

int ORVAPushButton::_widthSnap = 0;
int ORVAPushButton::_heightSnap = 0;

ORVAPushButton::ORVAPushButton(float factor, QWidget* parent, const QString& name)
    : QPushButton(parent), _factor(factor)
{
    init(name);
}

ORVAPushButton::ORVAPushButton(float factor, const QString& text, QWidget* parent, const QString& name)
    : QPushButton(text, parent), _factor(factor)
{
    init(name);
}

ORVAPushButton::ORVAPushButton(
    float factor, const QIcon& icon, const QString& text, QWidget* parent, const QString& name)
    : QPushButton(icon, text, parent), _factor(factor)
{
    init(name);
}

void ORVAPushButton::init(const QString& name)
{
    if (orvaPrefs) {
        setWidthSnap(orvaPrefs->globalButtonSnapX());
        setHeightSnap(orvaPrefs->globalButtonSnapY());
    }
    setObjectName(name);
    setFocusPolicy(Qt::StrongFocus);
}

void ORVAPushButton::setIgnoreMinSize(bool on)
{
    _ignoreMinSize = on;
    updateGeometry();
}

#include "moc_ORVAPushButton.cpp"
