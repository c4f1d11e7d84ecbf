#pragma once

#include "ORVAWidgetsExport.h"

#include <QPushButton>

/// Push button of panels. During a kernel computation a click on it asks the computation to stop.
class ORVAWIDGETS_EXPORT ORVAPushButton : public QPushButton
{
    Q_OBJECT
public:
    ORVAPushButton(float factor, QWidget* parent, const QString& name = QString());
    ORVAPushButton(float factor, const QString& text, QWidget* parent, const QString& name = QString());
    ORVAPushButton(
        float factor, const QIcon& icon, const QString& text, QWidget* parent, const QString& name = QString());

    static void setWidthSnap(int width) { _widthSnap = width; }
    static void setHeightSnap(int height) { _heightSnap = height; }
    static int widthSnap() { return _widthSnap; }
    static int heightSnap() { return _heightSnap; }

    void setIgnoreMinSize(bool on);
    bool ignoresMinSize() const { return _ignoreMinSize; }
    float factor() const { return _factor; }

    /// Whatever the owner attaches; the computation that this button stops learns of it.
    void setRepresentedObject(void* object) { _representedObject = object; }
    void* representedObject() const { return _representedObject; }

private:
    void init(const QString& name);

    static int _widthSnap;
    static int _heightSnap;
    float _factor;
    bool _ignoreMinSize = false;
    void* _representedObject = nullptr;
};
