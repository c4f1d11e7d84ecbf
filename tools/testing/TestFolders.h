#pragma once

/// Where tests find files. Functions instead of compile definitions, so that clones share compiled tests.
const char* sourceFolder(); ///< top folder of the clone
const char* buildFolder();  ///< top folder of the build
