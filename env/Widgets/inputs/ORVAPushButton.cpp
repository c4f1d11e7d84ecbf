#include "ORVAPushButton.h"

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
    setObjectName(name);
    setFocusPolicy(Qt::StrongFocus);
}

#include "moc_ORVAPushButton.cpp"
