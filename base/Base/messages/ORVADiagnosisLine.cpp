#include "ORVADiagnosisLine.h"

#include "kxUtilsAPI.h"
#include "ORVABasics.h"
#include "ORVATagRemoval.h"

#include <algorithm>
#include <cstring>
#include <initializer_list>
#include <memory>
#include <mutex>
#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <QUrl>
#include <unordered_map>

namespace {

/// Order of the texts that come with a message.
enum MessagePart { LibraryPart, LabelPart, FunctionPart, TextPart, HandlingPart, FilePart, TimePart };

/// Ends a line: details that a click shows.
const std::string_view unfoldingLink = " <a href=\"unfold:";

void append(std::string& text, std::initializer_list<std::string_view> parts)
{
    for (const std::string_view part : parts) {
        text += part;
    }
}

std::string htmlEscaped(std::string_view text)
{
    if (text.find_first_of("<>&\"") == text.npos) {
        return std::string(text);
    }
    return QString::fromUtf8(text.data(), int(text.size())).toHtmlEscaped().toStdString();
}

void replaceAll(std::string& text, std::string_view from, std::string_view to)
{
    for (size_t at = text.find(from); at != text.npos; at = text.find(from, at + to.size())) {
        text.replace(at, from.size(), to);
    }
}

bool startsWith(std::string_view text, std::string_view start)
{
    return text.substr(0, start.size()) == start;
}

/// Where the source that reported can be opened.
struct SourcePlace
{
    /// Empty when the file was not found.
    std::string link;
    /// To be shown in place of the link: the file name, and what is shown of it in the environment's messages.
    std::string file;
    std::string shortName;
};

/// A source file of another machine, or of a build that names its sources relative to the build folder, looked up below
/// this installation's sources.
QString magicFindFile(const QString& file)
{
    static const struct
    {
        QString root;
        QString marker;
    } places[] = {
        {qEnvironmentVariable("STELMAR_LIB"), QStringLiteral("stelmar/Orvane")},
        {qEnvironmentVariable("ORVANE_ROOT"), QStringLiteral("stelmar/Libraries")},
    };
    for (const auto& place : places) {
        if (place.root.isEmpty()) {
            continue;
        }
        QString below;
        if (const int at = file.indexOf(place.marker); at >= 0) {
            below = file.mid(at + place.marker.length());
        } else if (QDir::isRelativePath(file)) {
            const int end = file.lastIndexOf(QLatin1String("../"));
            below = QLatin1Char('/') + (end < 0 ? file : file.mid(end + 3));
        }
        if (!below.isEmpty() && QFile::exists(place.root + below)) {
            return place.root + below;
        }
    }
    return QString();
}

SourcePlace lookUpSource(const QString& file, int line)
{
    const QString found = file.isEmpty() || QFile::exists(file) ? file : magicFindFile(file);
    if (file.isEmpty() || !found.isEmpty()) {
        return {orvaCreateHyperLinkWithLine(found, line).toStdString(), {}, {}};
    }
    static const QRegularExpression sourceName(QStringLiteral("^orva(\\w*)\\.cpp"));
    const QString name = orvaStringLastPathComponent(file);
    const QRegularExpressionMatch match = sourceName.match(name);
    return {
        {},
        file.toHtmlEscaped().toStdString(),
        (match.hasMatch() ? match.captured(1) : name).toHtmlEscaped().toStdString()};
}

/// Floods come from few places: each is looked up on disk once for every second that the messages tell.
std::shared_ptr<const SourcePlace> sourcePlace(const char* const* parts, int line)
{
    struct Known
    {
        std::shared_ptr<const SourcePlace> place;
        std::string time;
    };
    static std::mutex mutex;
    static std::unordered_map<std::string, Known> knownPlaces;
    static std::string key;

    const std::lock_guard lock(mutex);
    key = parts[FilePart];
    key.append(reinterpret_cast<const char*>(&line), sizeof line);
    if (knownPlaces.size() > 1000) {
        knownPlaces.clear();
    }
    Known& known = knownPlaces[key];
    if (known.time != parts[TimePart]) {
        known.place = std::make_shared<SourcePlace>(lookUpSource(QString::fromUtf8(parts[FilePart]), line));
        known.time = parts[TimePart];
    }
    return known.place;
}

/// Errors and warnings of the environment, by the beginning of their label.
bool isAlarm(std::string_view label)
{
    static const std::string_view alarms[] = {"ORVAError",        "ORVAWarning",         "ORVAScriptError",
                                              "ORVAParserError",  "ORVASemanticWarning", "ORVASemanticError",
                                              "ORVAScriptWarning"};
    return std::any_of(
        std::begin(alarms), std::end(alarms), [label](std::string_view word) { return startsWith(label, word); });
}

struct KernelType
{
    int bit;
    const char* name;
    const char* color;
    bool isError;
};

/// With several bits set the later one names the type.
KernelType kernelType(int bits)
{
    static const KernelType types[] = {
        {KX_INFORMATION, "Information", "black", false},
        {KX_WARNING, "Warning", "red", false},
        {KX_ERROR, "Error", "red", true},
        {KX_FATAL, "Fatal Error", "red", true},
        {KX_DEBUG, "Debug", "black", false},
        {KX_COUT, "Cout", "black", false},
        {KX_CERR, "Cerr", "red", true},
        {KX_OTHER, "Other", "black", false},
    };
    KernelType result = {0, "", "gray", false};
    for (const KernelType& type : types) {
        if (bits & type.bit) {
            result = {type.bit, type.name, type.color, result.isError || type.isError};
        }
    }
    return result;
}

} // namespace

ORVADiagnosisLine::ORVADiagnosisLine(int messageType, int line, const char* const* parts)
{
    html.reserve(400);
    append(html, {parts[TimePart], " "});
    const std::string_view label = parts[LabelPart];
    if (startsWith(label, "ORVA")) {
        addEnvironmentMessage(label, line, parts);
    } else {
        addKernelMessage(messageType, line, parts);
    }
    replaceAll(html, "\n", "<br>");
}

void ORVADiagnosisLine::appendPlainText(std::string& text, std::string_view html)
{
    static const std::pair<std::string_view, char> entities[] = {
        {"&lt;", '<'}, {"&gt;", '>'}, {"&quot;", '"'}, {"&nbsp;", ' '}, {"&amp;", '&'}};
    const size_t start = text.size();
    orvaAppendWithoutTags(text, html.substr(0, html.find(unfoldingLink)));
    for (size_t at = text.find('&', start); at != text.npos; at = text.find('&', at + 1)) {
        const auto* entity = std::find_if(std::begin(entities), std::end(entities), [&](const auto& known) {
            return text.compare(at, known.first.size(), known.first) == 0;
        });
        if (entity != std::end(entities)) {
            text.replace(at, entity->first.size(), 1, entity->second);
        }
    }
    text += '\n';
}

void ORVADiagnosisLine::appendWithDetails(std::string& text, std::string_view html)
{
    appendPlainText(text, html);
    const size_t link = html.find(unfoldingLink);
    if (link != html.npos) {
        std::string_view details = html.substr(link + unfoldingLink.size());
        details = details.substr(0, details.find('"'));
        text.replace(text.size() - 1, 1, " - ");
        appendPlainText(text, QByteArray::fromPercentEncoding({details.data(), int(details.size())}).toStdString());
    }
}

/// The environment writes its messages as HTML.
void ORVADiagnosisLine::addEnvironmentMessage(std::string_view label, int line, const char* const* parts)
{
    const bool alarm = isAlarm(label);
    isError = label.find("Error") != label.npos;
    isWarning = alarm && !isError;
    append(html, {"<font color=", alarm ? "red" : "gray", ">", label.substr(4), "</font> "});
    if (startsWith(label, "ORVAInfo") || startsWith(label, "ORVAScriptWarning")) {
        html += parts[TextPart];
        return;
    }
    const auto place = sourcePlace(parts, line);
    if (place->link.empty()) {
        append(html, {"<b>", place->shortName, "</b>"});
    } else {
        html += place->link;
    }
    append(
        html, {"(", std::to_string(line), ") <b>", alarm ? "<font color = red>" : "", parts[TextPart],
               alarm ? "</font></b>" : "</b>"});
}

void ORVADiagnosisLine::addKernelMessage(int messageType, int line, const char* const* parts)
{
    const KernelType type = kernelType(messageType);
    isError = type.isError;
    source = type.bit == KX_CERR ? ORVADiagnosis::FromStandardError : ORVADiagnosis::FromKernel;
    append(html, {"<font color=", type.color, ">", htmlEscaped(parts[LibraryPart]), " ", type.name, "</font>: "});

    std::string_view message = parts[TextPart];
    if (type.bit == KX_COUT || type.bit == KX_CERR) {
        if (!message.empty() && message.back() == '\n') {
            message.remove_suffix(1);
        }
        html += htmlEscaped(message);
        return;
    }
    // Behind the first line there may be a dump and a trace.
    const std::string_view handling = parts[HandlingPart];
    const size_t end = std::min(handling.find('\n'), handling.size());
    std::string_view note = handling.substr(0, end);
    std::string details;
    if (startsWith(message, "KX Error ") && !note.empty()) {
        // Only a code and its name.
        append(details, {htmlEscaped(message), "<br>"});
        message = std::exchange(note, std::string_view());
    }
    append(html, {"<b>", htmlEscaped(message), "</b>"});
    if (!note.empty()) {
        const bool isSentence = !message.empty() && std::strchr(".!?:", message.back());
        append(html, {isSentence ? " " : ". ", htmlEscaped(note)});
    }

    if (*parts[FilePart]) {
        const auto place = sourcePlace(parts, line);
        append(details, {place->link.empty() ? place->file : place->link});
        append(details, {line < 0 ? "" : "(" + std::to_string(line) + ")", " "});
    }
    append(details, {htmlEscaped(parts[FunctionPart]), htmlEscaped(handling.substr(end))});
    replaceAll(details, "\n", "<br>");
    if (details.find_first_not_of(' ') != details.npos) {
        const QByteArray link = QUrl::toPercentEncoding(QString::fromStdString(details));
        append(html, {unfoldingLink, {link.constData(), size_t(link.size())}, "\">...</a>"});
    }
}
