#include "ORVAFieldMonitor.h"

#include "ORVAField.h"

#include "ORVABasics.h"

namespace {

ORVAFieldMonitor* monitorInstance = nullptr;

}

ORVAFieldMonitor::ORVAFieldMonitor(QObject* parent) : QObject(parent) {}

void ORVAFieldMonitor::init()
{
    if (!monitorInstance) {
        monitorInstance = new ORVAFieldMonitor(orvaGlobalParent());
    }
}

void ORVAFieldMonitor::cleanup()
{
    delete monitorInstance;
    monitorInstance = nullptr;
}

ORVAFieldMonitor* ORVAFieldMonitor::self()
{
    return monitorInstance;
}

int ORVAFieldMonitor::fieldChangedFromGUICount() const
{
    return _fieldChangedFromGUICount;
}

void ORVAFieldMonitor::addFieldChangedFromGUIObserver(QObject* receiver, const char* slot)
{
    ++_fieldChangedFromGUICount;
    connect(this, SIGNAL(fieldChangedFromGUI(ORVAField*)), receiver, slot);
}

void ORVAFieldMonitor::removeFieldChangedFromGUIObserver(QObject* receiver)
{
    --_fieldChangedFromGUICount;
    disconnect(this, SIGNAL(fieldChangedFromGUI(ORVAField*)), receiver, nullptr);
}

void ORVAFieldMonitor::emitFieldChangedFromGUI(ORVAField* field)
{
    emit fieldChangedFromGUI(field);
}

void ORVAFieldMonitor::emitFieldConnectedFromGUI(ORVAField* field)
{
    emit fieldConnectedFromGUI(field);
}

void ORVAFieldMonitor::emitFieldDisconnectedFromGUI(ORVAField* field)
{
    emit fieldDisconnectedFromGUI(field);
}

void ORVAFieldMonitor::emitFieldDisconnectAllFromGUI(ORVAField* field)
{
    emit fieldDisconnectAllFromGUI(field);
}

#include "moc_ORVAFieldMonitor.cpp"
