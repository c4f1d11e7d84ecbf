// What is given up while another window draws is deleted when its own window draws again.

#include "Canvas.h"

int main()
{
    const Canvas canvas(16);
    kx::GLResourceManager& manager = kx::GLResourceManager::instance();
    const unsigned thisWindow = 1, otherWindow = 2;

    manager.beginFrame(thisWindow);
    kx::GLTexture texture;
    texture.create();
    const GLuint name = texture.getHandle();
    glBindTexture(GL_TEXTURE_2D, name);
    manager.endFrame();

    manager.beginFrame(otherWindow);
    texture.destroy();
    EXPECT(texture.getHandle() == 0 && glIsTexture(name));
    manager.endFrame();

    manager.beginFrame(thisWindow);
    EXPECT(!glIsTexture(name));
    manager.endFrame();
}
