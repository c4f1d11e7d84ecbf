#pragma once

#include "ORVADiagnosis.h"

#include <string>
#include <string_view>

/// One message as the diagnosis shows it. All texts are UTF-8: floods of messages pass here on their way to the log.
struct ORVADiagnosisLine
{
    /// Time, label, a link to the source where it can be found, and the message. No line feeds.
    std::string html;
    bool isError = false;
    bool isWarning = false;
    ORVADiagnosis::ErrorSource source = ORVADiagnosis::FromEnvironment;

    /// The arguments are those of ORVADiagnosis::handleError.
    ORVADiagnosisLine(int messageType, int line, const char* const* parts);

    /// The line for the console, with its line feed and without the details that a click would show.
    static void appendPlainText(std::string& text, std::string_view html);
    /// The line for the plain log, where nobody can click.
    static void appendWithDetails(std::string& text, std::string_view html);

private:
    void addEnvironmentMessage(std::string_view label, int line, const char* const* parts);
    void addKernelMessage(int messageType, int line, const char* const* parts);
};
