#pragma once

#include "runOptions.h"
#include "tagRules.h"

/// The arguments of the program, parsed. What is wrong with them is printed as it is found.
class commandLine
{
public:
    /// Without the program's name. "+f" and the name of a file with more of them may come first.
    explicit commandLine(std::vector<std::string> arguments);

    bool needsUsage = false;
    bool showsRules = false;
    runOptions options;
    ruleChanges rules;
    std::string inputDirectory;
    std::string outputDirectory;
    std::vector<std::string> inputFiles;
    /// The options as they were understood.
    std::string optionsText;
    /// For tag files. Folders are often named after the patient, so anonymous files don't get them.
    const std::string& storedOptionsText() const { return options.anonymize ? _textWithoutFolders : optionsText; }

private:
    void readOptionFile(std::vector<std::string>& arguments);
    void takePositional(const std::string& argument);
    bool takeSwitch(const std::string& keyword);
    bool takeValue(const std::string& keyword, const std::string& value);
    void record(const std::string& text);
    void reject(const std::string& argument);
    void completeFolders();

    std::string _textWithoutFolders;
    bool _isInputReplaceable = false;
};
