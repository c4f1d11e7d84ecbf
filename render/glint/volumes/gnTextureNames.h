#pragma once

#include <GL/glew.h>

#include <string>
#include <vector>

/// Owns 2-D textures of the context that is current when this is made.
///
/// Textures can only be deleted where their context, or one that shares with it, is current. Those that are given up
/// elsewhere wait for deleteOrphans().
class gnTextureNames
{
public:
    /// At least one. Leaves the first bound.
    explicit gnTextureNames(int count);
    ~gnTextureNames();
    gnTextureNames(const gnTextureNames&) = delete;
    gnTextureNames& operator=(const gnTextureNames&) = delete;

    GLuint operator[](int index) const { return _group.names[index]; }
    /// Whether the names mean these textures in the current context.
    bool areCurrent() const { return _group.isCurrent(); }

    static void deleteOrphans();

private:
    struct Group
    {
        std::vector<GLuint> names;
        std::string label;
        const void* context = nullptr;

        bool isCurrent() const;
        bool deleteIfCurrent() const;
    };

    static std::vector<Group>& orphans();

    Group _group;
};
