#include "ORVANetworkChanges.h"

#include "ORVAField.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVANetwork.h"

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QHash>
#include <QStringBuilder>
#include <string_view>
#include <utility>

namespace {

constexpr int delayAfterUse = 1000; // ms
constexpr int delayAtRest = 3000;   // ms; computations may still write their results
/// The network is left in peace for so many times as long as the answer and its copy took, but not for ever.
constexpr int patience = 50;
constexpr int longestDelay = 5000; // ms

using Texts = QHash<QString, QString>;

/// The order of the entries is no work. `given` replaces values that don't come from people alone.
quint64 sumOf(const ORVATree& tree, const QString& path, const Texts& given)
{
    quint64 sum = 0;
    for (const ORVATree* entry : tree.children()) {
        const ORVATree* const fields = entry->findLocal(QStringLiteral("fields"));
        const ORVATree* const module = fields ? fields->findLocal(QStringLiteral("instanceName")) : nullptr;
        const QString name = module ? module->getValue() : path % QLatin1Char('.') % entry->getName();
        // Which panels are open, and where, is stored, but no work.
        if (!name.endsWith(QLatin1String(".internal.windows"))) {
            const QString text = name % QLatin1Char('=') % given.value(name, entry->getValue());
            sum += std::hash<std::u16string_view>()(
                {reinterpret_cast<const char16_t*>(text.utf16()), size_t(text.size())});
            sum += sumOf(*entry, name, given);
        }
    }
    return sum;
}

quint64 textOf(ORVANetwork& network)
{
    Texts given;
    for (ORVAModule* module : network.modules()) {
        for (const ORVAField* field : module->parameterFields()) {
            if (const QString* text = field->givenText()) {
                given.insert(module->name() + QLatin1String(".fields.") + field->objectName(), *text);
            }
        }
    }
    return sumOf(*network.storeToTree(), QString(), given);
}

} // namespace

ORVANetworkChanges::ORVANetworkChanges(ORVANetwork* network) : _network(network)
{
    _timer.setSingleShot(true);
    connect(&_timer, &QTimer::timeout, this, [this] {
        if (QGuiApplication::mouseButtons() != Qt::NoButton) {
            askWithin(delayAfterUse);
        } else {
            hasChanged();
        }
    });
    if (const ORVAGlobalEventFilter* events = ORVAGlobalEventFilter::self()) {
        connect(events, &ORVAGlobalEventFilter::used, this, &ORVANetworkChanges::workBegins);
    }
}

void ORVANetworkChanges::workBegins()
{
    if (_network && !std::exchange(_isMeasured, true)) {
        const quint64 text = textOf(*_network);
        _measure += text - std::exchange(_text, text);
    }
    askWithin(delayAfterUse);
}

void ORVANetworkChanges::askWithin(int milliseconds)
{
    const int delay = qMax(milliseconds, qMin(patience * _duration, longestDelay));
    if (!_timer.isActive() || _timer.remainingTime() > delay) {
        _timer.start(delay);
    }
}

bool ORVANetworkChanges::hasChanged()
{
    if (_network && _isMeasured) {
        QElapsedTimer watch;
        watch.start();
        const quint64 text = textOf(*_network);
        if (std::exchange(_text, text) != text) {
            emit changed();
        }
        _duration = int(watch.elapsed());
        askWithin(delayAtRest);
    }
    return hadChanged();
}

void ORVANetworkChanges::setLoaded()
{
    _measure = _text;
    _isMeasured = false;
    emit changed();
}

void ORVANetworkChanges::setSaved()
{
    for (ORVAModule* module : _network->modules()) {
        for (ORVAField* field : module->parameterFields()) {
            field->acceptMoves();
        }
    }
    _measure = _text = textOf(*_network);
    _isMeasured = true;
    askWithin(delayAfterUse);
    emit changed();
}

void ORVANetworkChanges::setUnsaved()
{
    _measure = _text = 0;
    _isMeasured = true;
    hasChanged();
}

void ORVANetworkChanges::reloadBegins()
{
    // One answer serves all modules that reload at once.
    if (_isMeasured) {
        hasChanged();
        _isMeasured = false;
        // Scripts of other modules may still be at work.
        QTimer::singleShot(delayAfterUse, this, &ORVANetworkChanges::workBegins);
    }
}

#include "moc_ORVANetworkChanges.cpp"
