#include "SceneGuards.h"

#include <Inventor/lists/SoPathList.h>
#include <Inventor/misc/SoChildList.h>
#include <Inventor/nodes/SoGroup.h>

// Who follows a list of children is private there, so this file is compiled without access control.

SoPathList pathsThrough(const SoGroup* group)
{
    const SbList<SoPath*>& paths = group->getChildren()->auditors;
    SoPathList result;
    for (int i = 0; i < paths.getLength(); ++i) {
        result.append(paths[i]);
    }
    return result;
}
