#include "ORVANetworkChanges.h"

#include "ORVAGlobalEventFilter.h"
#include "ORVANetwork.h"

#include <QCryptographicHash>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QHash>
#include <utility>

namespace {

constexpr int delayAfterUse = 1000; // ms
constexpr int delayAtRest = 3000;   // ms; computations may still write their results
/// The network is left in peace for so many times as long as the answer and its copy took, but not for ever.
constexpr int patience = 50;
constexpr int longestDelay = 5000; // ms

void addText(QCryptographicHash& sum, const QString& text)
{
    const int size = text.size();
    sum.addData(reinterpret_cast<const char*>(&size), sizeof(size));
    sum.addData(reinterpret_cast<const char*>(text.constData()), size * int(sizeof(QChar)));
}

void addTree(QCryptographicHash& sum, const ORVATree& tree)
{
    addText(sum, tree.getName());
    addText(sum, tree.getValue());
    const bool isInternal = tree.getName() == QLatin1String("internal");
    for (const ORVATree* child : tree.children()) {
        // Which panels are open, and where, is stored, but no work.
        if (!isInternal || child->getName() != QLatin1String("windows")) {
            addTree(sum, *child);
        }
    }
    addText(sum, QString());
}

/// What a connected field holds is its source's, which a running engine may change without end.
void removeConnectedValues(const ORVATree& root)
{
    QHash<QString, const ORVATree*> fieldsOf;
    for (const ORVATree* module : root.children()) {
        if (const ORVATree* fields = module->findLocal(QStringLiteral("fields"))) {
            fieldsOf.insert(fields->findLocal(QStringLiteral("instanceName"))->getValue(), fields);
        }
    }
    for (const ORVATree* connection : root.findLocal(QStringLiteral("connections"))->children()) {
        const QString& name = connection->getName();
        const ORVATree* fields = fieldsOf.value(name.section(QLatin1Char('.'), 0, 0));
        if (ORVATree* value = fields ? fields->findLocal(name.section(QLatin1Char('.'), 1)) : nullptr) {
            value->setValue(QString());
        }
    }
}

QByteArray textOf(ORVANetwork& network)
{
    const ORVATreePtr root = network.storeToTree();
    removeConnectedValues(*root);
    QCryptographicHash sum(QCryptographicHash::Md5);
    addTree(sum, *root);
    return sum.result();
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
    if (_network && _measure.isEmpty()) {
        _measure = _text = textOf(*_network);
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
    if (_network && !_measure.isEmpty()) {
        QElapsedTimer watch;
        watch.start();
        const QByteArray text = textOf(*_network);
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
    _measure.clear();
    _text.clear();
    emit changed();
}

void ORVANetworkChanges::reloadBegins()
{
    // One answer serves all modules that reload at once.
    if (!_measure.isEmpty() && !hadChanged() && !hasChanged()) {
        setLoaded();
    }
}

void ORVANetworkChanges::setSaved()
{
    _measure = _text = textOf(*_network);
    askWithin(delayAfterUse);
    emit changed();
}

void ORVANetworkChanges::setUnsaved()
{
    _measure = QByteArrayLiteral("none");
    _text.clear();
    hasChanged();
}

#include "moc_ORVANetworkChanges.cpp"
