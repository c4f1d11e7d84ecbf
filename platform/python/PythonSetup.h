#pragma once

/// What the interpreter does in Python itself, as the module "_orvane".
extern const char* const pythonSetupSource;
