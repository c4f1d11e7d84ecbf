/*
 * Stands in for a slot without generated meta-object code: the constructor connects the signal to
 * a method number just past QObject's own, and qt_metacall() answers that number by converting the
 * raw arguments and passing them to receive().
 */
#include "ScriptRelay.h"

#include <QVarLengthArray>

ScriptRelay::ScriptRelay(QObject* sender, const ScriptMethod& signal) : QObject(sender), _signal(signal)
{
    // The number after QObject's own methods is the one that qt_metacall() answers.
    QMetaObject::connect(sender, signal.index, this, QObject::staticMetaObject.methodCount(), Qt::DirectConnection);
}

// receive() may call this while qt_metacall() is still running, hence deleteLater() and not
// delete.
void ScriptRelay::stop()
{
    if (_isStopped) {
        return;
    }
    _isStopped = true;
    if (parent()) {
        parent()->disconnect(this);
        setParent(nullptr);
    }
    deleteLater();
}

int ScriptRelay::qt_metacall(QMetaObject::Call call, int id, void** arguments)
{
    id = QObject::qt_metacall(call, id, arguments);
    // QObject has subtracted its own methods, so 0 is the connected number.
    if (id != 0 || call != QMetaObject::InvokeMetaMethod) {
        return id;
    }
    if (!_isStopped) {
        const int count = int(_signal.parameters.size());
        QVarLengthArray<QVariant, 4> values(count);
        for (int i = 0; i < count; ++i) {
            // Place 0 belongs to the return value; parameters start at 1.
            values[i] = _signal.parameters[size_t(i)].toScript(arguments[i + 1]);
        }
        receive(values.constData(), count);
    }
    return -1;
}
