#pragma once

/// Viewers share their OpenGL objects, but Mesa ends the process when one of them changes or deletes a shader program
/// that another one has drawn with. From now on the programs of scenes are made anew for each viewer.
void separateViewerPrograms();
