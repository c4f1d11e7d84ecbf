#include "gnTextureNames.h"

#include <algorithm>
#include <cstdint>

// GLX's header would bring X11's macros to the files that are compiled with this one.
extern "C" struct __GLXcontextRec* glXGetCurrentContext();

gnTextureNames::gnTextureNames(int count)
{
    _group.names.resize(count);
    glGenTextures(count, _group.names.data());
    glBindTexture(GL_TEXTURE_2D, _group.names[0]);
    _group.context = glXGetCurrentContext();
    // A label is seen from sharing contexts too, and not from a new context at the address of a destroyed one.
    if (GLEW_KHR_debug) {
        static std::uint64_t serial = 0;
        _group.label = "Glint " + std::to_string(++serial);
        glObjectLabel(GL_TEXTURE, _group.names[0], -1, _group.label.c_str());
    }
}

gnTextureNames::~gnTextureNames()
{
    if (!_group.deleteIfCurrent()) {
        orphans().push_back(std::move(_group));
    }
}

void gnTextureNames::deleteOrphans()
{
    std::vector<Group>& groups = orphans();
    groups.erase(
        std::remove_if(groups.begin(), groups.end(), [](const Group& group) { return group.deleteIfCurrent(); }),
        groups.end());
}

std::vector<gnTextureNames::Group>& gnTextureNames::orphans()
{
    // Never destroyed: a renderer may outlive the library's statics.
    static auto* const groups = new std::vector<Group>;
    return *groups;
}

bool gnTextureNames::Group::isCurrent() const
{
    if (label.empty()) {
        return context == glXGetCurrentContext();
    }
    if (!glIsTexture(names[0])) {
        return false;
    }
    char found[32] = "";
    glGetObjectLabel(GL_TEXTURE, names[0], sizeof found, nullptr, found);
    return label == found;
}

bool gnTextureNames::Group::deleteIfCurrent() const
{
    if (!isCurrent()) {
        return false;
    }
    glDeleteTextures(GLsizei(names.size()), names.data());
    return true;
}
