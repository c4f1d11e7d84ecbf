#pragma once

#include "ORVANetworkViewExport.h"

#include <QHash>
#include <QString>

class ORVAGLTexture;

/// The images of the network views by name, each read once. Owns them until cleanup.
class ORVANETWORKVIEW_EXPORT ORVASharedTextures
{
public:
    /// Reads the file on first use: an absolute path, or a name in the preferences' image folder. Null, with a warning
    /// at each call, when it cannot be read.
    static ORVAGLTexture* loadTexture(const QString& name);
    /// Null when it was not loaded yet.
    static ORVAGLTexture* getTexture(const QString& name);
    /// Deletes what OpenGL holds; the images make it anew when they are drawn again. Needs a current context.
    static void freeTextures();
    static void cleanup();

private:
    static QHash<QString, ORVAGLTexture*> _textures;
};
