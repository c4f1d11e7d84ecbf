#pragma once

#include "ORVAGUICoreExport.h"

class QObject;
class QWidget;

/// True for both of Qt's OpenGL widget classes.
ORVAGUICORE_EXPORT bool orvaIsGLWidget(const QObject* object);

/// The first of them inside the widget, or null.
ORVAGUICORE_EXPORT QWidget* orvaFindGLWidget(const QWidget* widget);

/// Scene viewers carry this dynamic property on their widget: their mouse clicks belong to the scene.
constexpr const char* orvaSceneViewerProperty = "orva_sceneViewer";

/// True for a scene viewer's widget and for everything inside it.
ORVAGUICORE_EXPORT bool orvaIsInSceneViewer(const QWidget* widget);
