#pragma once

#include "ORVANetworkViewExport.h"

#include <QGLWidget>
#include <QList>

/// Base of the network views: all of them draw with one set of OpenGL textures.
///
/// Each instance shares its context with the oldest one. In a program that calls init() that is a hidden one, so that
/// textures outlive every visible view. Without OpenGL the widgets exist, but show nothing.
class ORVANETWORKVIEW_EXPORT ORVASharedGLWidget : public QGLWidget
{
    Q_OBJECT

public:
    explicit ORVASharedGLWidget(QWidget* parent);
    ~ORVASharedGLWidget() override;

    /// A program that never shows a network needs no OpenGL, so the first view will make the hidden instance.
    static void init();
    /// Frees fonts and textures with their context, then the hidden instance.
    static void cleanup();
    /// The oldest living instance, or null.
    static ORVASharedGLWidget* getSharedGLWidget();

    static ORVASharedGLWidget* _globalSharedView;
    static QGLWidget* _globalSharedDummy;
    static QList<ORVASharedGLWidget*> _instances;

protected:
    void initializeGL() override;
    /// Paints, and leaves no view's context current behind it.
    void glDraw() override;

    /// Software renderers send every pixel of a frame to the window system, unless they are told which have changed.
    bool canShowParts() const { return _copySubBuffer != nullptr; }
    /// For a widget that doesn't swap buffers by itself. The part is in screen pixels from the top left corner; only
    /// with canShowParts may it be less than all.
    void showFrame(const QRect& part);

private:
    static ORVASharedGLWidget* shareRoot();
    static void addSharedGLWidget(ORVASharedGLWidget* widget);
    static void removeSharedGLWidget(ORVASharedGLWidget* widget);

    static bool _initialized;

    QFunctionPointer _copySubBuffer = nullptr;
};
