#pragma once

/// From now on the pictures that scenes name as textures are read by Qt, which bears damaged files.
void readTexturesWithQt();
