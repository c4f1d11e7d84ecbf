#pragma once

#include "ORVAGUICoreExport.h"
#include "ORVAWindowControl.h"

#include <QPointer>
#include <QRect>
#include <QSize>
#include <QString>

class ORVATree;

/// What a module remembers of a named window between its openings: whether it was open, active, and where it stood.
class ORVAGUICORE_EXPORT ORVAWindowInfo
{
public:
    virtual ~ORVAWindowInfo();

    void setWindow(const QString& name, ORVAWindowControl* window, bool remember, int windowFlags);
    ORVAWindowControl* window() const { return _window; }
    void closeWindow();
    void storeGeometry();
    /// Keeps the geometry and forgets the window.
    void windowClosed();
    /// Puts the window where it stood, unless that is outside every screen by now.
    void restoreGeometry();
    void storeToTree(ORVATree* windows);
    void readFromTree(ORVATree* window);

    const QString& name() const { return _name; }
    /// Where the window stood when it last closed.
    const QRect& geometry() const { return _geometry; }
    int windowFlags() const { return _windowFlags; }
    bool wasOpen() const { return _wasOpen; }
    bool wasActive() const { return _wasActive; }
    /// A window that the module no longer defines is not stored.
    void setValid(bool valid) { _valid = valid; }

private:
    QPointer<ORVAWindowControl> _window;
    bool _wasActive = false;
    bool _wasOpen = false;
    QRect _geometry;
    QSize _sizeHint;
    QString _name;
    bool _valid = true;
    bool _remember = false;
    int _windowFlags = 0xD5;
};
