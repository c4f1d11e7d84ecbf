#pragma once

#include <string>
#include <vector>

/// The classifier's network as tables.
///
/// The image goes through FindContour2, SubImage and Bypass to ProfileGraph, whose curves go through a web of curve
/// modules to ProfileGraphAnalyze. Its markers go through XMarkerListContainer to WorldVoxelConvert.
namespace sortvox {

struct Setting
{
    std::string field;
    const char* value;
};
using Settings = std::vector<Setting>;

struct NetworkModule
{
    int number;
    const char* type;
    Settings settings;
};

/// The modules that are spoken to from outside.
enum ModuleNumber { Patient = 1, Contour = 17, Profile = 21, Analyzer = 22, Converter = 24 };

struct NetworkField
{
    int module;
    const char* name;
};

struct NetworkConnection
{
    NetworkField target, source;
};

/// Both in the order in which they are made.
extern const std::vector<NetworkModule> networkModules;
extern const std::vector<NetworkConnection> networkConnections;

} // namespace sortvox
