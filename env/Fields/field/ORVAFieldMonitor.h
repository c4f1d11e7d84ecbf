#pragma once

#include "ORVAFieldsExport.h"

#include <QObject>

class ORVAField;

/// Reports what the user changes, connects and disconnects by hand, for all fields of the process.
class ORVAFIELDS_EXPORT ORVAFieldMonitor : public QObject
{
    Q_OBJECT

public:
    static void init();
    static void cleanup();
    /// Null before init and after cleanup.
    static ORVAFieldMonitor* self();

    int fieldChangedFromGUICount() const;
    /// fieldChangedFromGUI is emitted only while there are receivers added here. slot is written with SLOT().
    void addFieldChangedFromGUIObserver(QObject* receiver, const char* slot);
    void removeFieldChangedFromGUIObserver(QObject* receiver);

    void emitFieldChangedFromGUI(ORVAField* field);
    void emitFieldConnectedFromGUI(ORVAField* field);
    void emitFieldDisconnectedFromGUI(ORVAField* field);
    void emitFieldDisconnectAllFromGUI(ORVAField* field);

signals:
    void fieldChangedFromGUI(ORVAField* f);
    void fieldConnectedFromGUI(ORVAField* f);
    void fieldDisconnectedFromGUI(ORVAField* f);
    void fieldDisconnectAllFromGUI(ORVAField* f);

private:
    explicit ORVAFieldMonitor(QObject* parent);

    int _fieldChangedFromGUICount = 0;
};
