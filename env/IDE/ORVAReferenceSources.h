#pragma once

/// Gives the help pages what only the running program knows: the fields of real modules and the scriptable classes.
void orvaInstallReferenceSources();
