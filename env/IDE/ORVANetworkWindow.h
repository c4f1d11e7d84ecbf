#pragma once

#include "ORVAIDEExport.h"

#include <memory>
#include <QPointer>
#include <QWidget>

class ORVAAutoSave;
class ORVAMacroModule;
class ORVANetwork;
class ORVANetworkView;

/// One document of the editor: a network with its view. It owns the network, unless that is a macro module's inner one.
class ORVAIDE_EXPORT ORVANetworkWindow : public QWidget
{
    Q_OBJECT
public:
    /// A new, empty network.
    explicit ORVANetworkWindow(QWidget* parent);
    /// The inner network of a macro module; the window closes when the module goes.
    ORVANetworkWindow(ORVAMacroModule* macro, QWidget* parent);
    ~ORVANetworkWindow() override;

    ORVANetwork* network() const { return _network; }
    ORVANetworkView* view() const { return _view; }
    /// Null for a document of its own.
    ORVAMacroModule* macro() const { return _macro; }
    /// Empty, unnamed and never changed: another document may take its place.
    bool isUnused() const;
    bool hasChanged() const;

    bool load(const QString& file);
    /// Loads an auto-saved copy as the changed document that it was; an empty name makes it an unnamed one.
    bool recover(const QString& copy, const QString& networkFile);
    /// These ask for a name where one is needed. False when nothing was saved.
    bool save();
    bool saveAs();

    /// The module whose script lies beside the network file (name.script); made on first need.
    ORVAMacroModule* networkScript();
    /// Reloads that script and shows its window.
    void runNetworkScript();

    QString documentName() const;
    /// Where file dialogs begin.
    static QString projectsFolder();

signals:
    void titleChanged();

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    void setup();
    void updateTitle();
    bool saveTo(const QString& file);
    /// False when the user wants to go on editing.
    bool askToSave();

    std::unique_ptr<ORVANetwork> _ownNetwork;
    QPointer<ORVANetwork> _network;
    QPointer<ORVAMacroModule> _macro;
    std::unique_ptr<ORVAMacroModule> _script;
    ORVANetworkView* _view = nullptr;
    QPointer<ORVAAutoSave> _autoSave;
    int _untitledNumber = 0;
};
