// slicefeeder sorts DICOM files into volumes and time series. Each becomes a TIFF file with the pixels and a DICOM file
// of the same name with the tags of all slices.

#include "Basalt.h"
#include "commandLine.h"
#include "slicefeederMain.h"
#include "usage.h"

#include <cstdio>

namespace {

enum ExitStatus { Success = 0, Warnings = -1, Errors = -2, BadCommandLine = -3, NothingDone = -4, Aborted = 1 };

const char* const version = "slicefeeder v3.00 beta - Sep 21 2008";

ExitStatus printSummary(const problemCount& problems)
{
    const int errors = problems.errorCount;
    const int warnings = problems.warningCount;
    if (errors) {
        std::cout << "Terminated with " << errors << " error" << plural(errors);
    } else {
        std::cout << "Successfully terminated";
    }
    if (warnings) {
        std::cout << (errors ? " and " : " with ") << warnings << " warning" << plural(warnings);
    }
    std::cout << ".\n\n";
    return errors ? Errors : warnings ? Warnings : Success;
}

ExitStatus convert(const commandLine& command, const tagRules& rules)
{
    const int verbosity = command.options.verbosity;
    // A missing plug-in shows when the first image is read or written.
    Basaltinit(kBasaltverLibrary);
    BasaltloadModules(nullptr, nullptr);

    slicefeederMain run(command.options, rules, {version, command.storedOptionsText()});
    run.readDicomFiles(command.inputDirectory, command.inputFiles);
    if (verbosity > 1) {
        std::cout << '\n';
    }
    if (run.hasFiles()) {
        if (!command.options.listOnly) {
            run.setOutputDirectory(command.outputDirectory);
        }
        run.sortDoAll();
    }
    if (run.nothingDone() && run.problems().errorCount == 0) {
        if (verbosity) {
            std::cout << "Nothing done.\n\n";
        }
        return NothingDone;
    }
    if (!verbosity) {
        std::cout << version << '\n';
    }
    return printSummary(run.problems());
}

ExitStatus runProgram(int argc, char** argv)
{
    const commandLine command({argv + std::min(argc, 1), argv + argc});
    const tagRules rules(command.rules, command.options.separateSeries);
    if (command.options.verbosity || command.needsUsage) {
        std::cout << version << "\noptions: " << command.optionsText << '\n';
    }
    if (command.showsRules) {
        rules.print();
    }
    if (command.needsUsage) {
        printUsage(argc > 0 ? argv[0] : "slicefeeder");
        return BadCommandLine;
    }
    return convert(command, rules);
}

} // namespace

int main(int argc, char** argv)
{
    // The log of an unattended run must be complete up to the moment when it was killed.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    try {
        return runProgram(argc, argv);
    } catch (const Tagwood::Exception& exception) {
        report(exception, ", in ");
    } catch (const std::exception& exception) {
        report(exception);
    } catch (...) {
        std::cerr << "unknown exception caught, in " << sourceLocation() << '\n';
    }
    return Aborted;
}
