#pragma once

class QWidget;

/// Before a viewer's OpenGL widget goes: deletes what only its context can delete. Viewers share their objects, so that
/// would live on with the others.
void closeViewerContext(QWidget* widget);
