#pragma once

#include "DiagnosisFixture.h"

/// A Tester that has been through one type of module, as a user would have it do.
class TesterRun : public Module
{
public:
    TesterRun(const std::string& type, const Values& settings) : Module("Tester", settings), _subject(type.c_str())
    {
        KXFieldConnectFrom(field("moduleConnection"), _subject.field("instanceName"));
        touch("getConnectedModules");
        touch("startTesting");
    }

    bool hasTested() const { return has("reportView", "\n1 modules tested."); }
    /// As "fatals errors warnings".
    std::string faults() const
    {
        const int warnings = std::stoi(value("warningInfos")) + std::stoi(value("testWarningInfos"));
        return value("fatalInfos") + " " + value("testErrorInfos") + " " + std::to_string(warnings);
    }
    /// The beginning of the messages, of which there may be thousands.
    std::string messages() const { return value("infoView").substr(0, 4000); }

private:
    Module _subject;
};
