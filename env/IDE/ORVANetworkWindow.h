#pragma once

#include "ORVAAutoSave.h"
#include "ORVAIDEExport.h"

#include <memory>
#include <QPointer>
#include <QWidget>

class ORVAMacroModule;
class ORVAModule;
class ORVANetwork;
class ORVANetworkChanges;
class ORVANetworkView;

/// One document of the editor: a network with its view. It owns the network, unless that is a macro module's inner one.
class ORVAIDE_EXPORT ORVANetworkWindow : public QWidget
{
    Q_OBJECT
public:
    /// A new, empty network, or the inner network of a macro module.
    explicit ORVANetworkWindow(ORVAMacroModule* macro = nullptr);
    ~ORVANetworkWindow() override;

    ORVANetwork* network() const { return _network; }
    ORVANetworkView* view() const { return _view; }
    /// Null for a document of its own.
    ORVAMacroModule* macro() const { return _macro; }
    /// Empty, unnamed and never changed: another document may take its place.
    bool isUnused();
    /// Asks the network, which takes a moment, with what was typed in its panels and not applied yet.
    bool hasChanged();
    /// A module of the network is about to take over its definition anew. That is no change.
    void reloadBegins();

    // New modules get a place where they cover no others.
    /// Null when it cannot be created.
    ORVAModule* addModule(const QString& type);
    void paste();
    void duplicate();

    /// False for a damaged file; what could be read of it is an unnamed network then.
    bool load(const QString& file);
    /// Loads an auto-saved copy as the changed document that it was.
    bool recover(const ORVAAutoSave::LostDocument& lost);
    /// These ask for a name where one is needed, and before they overwrite what somebody else has saved. False when
    /// nothing was saved.
    bool save();
    bool saveAs();

    /// Lets the user save or drop the changes. False when they want to go on editing.
    bool askToSave();
    /// A closed window waits for the event loop to delete it; its network may be gone already.
    bool isClosing() const { return _isClosing; }
    /// Closes without a question and drops the changes.
    void closeNow();
    /// Closes without a question, because the network is about to go; the next start offers the changes back.
    void abandon();

    /// The module that stands for the document; its script lies beside the network file (name.script).
    ORVAMacroModule* networkScript() const { return _script.get(); }
    /// Reloads that script and shows its window.
    void runNetworkScript();

    QString documentName() const;
    /// Where file dialogs begin.
    QString directory() const;
    static QString projectsFolder();

signals:
    /// The name or the content.
    void changed();
    void saved(const QString& file);

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    /// To the nearest place where the selected modules touch no others.
    void moveSelectionClear();
    void networkChanged();
    void closeFrame();
    void updateTitle();
    bool saveTo(const QString& file);
    enum class Choice { SaveAs, Overwrite, Cancel };
    Choice askAboutSaving(const QString& text, bool offersOverwrite);

    std::unique_ptr<ORVANetwork> _ownNetwork;
    QPointer<ORVANetwork> _network;
    QPointer<ORVAMacroModule> _macro;
    std::unique_ptr<ORVAMacroModule> _script;
    ORVANetworkView* _view;
    std::unique_ptr<ORVANetworkChanges> _changes;
    ORVAAutoSave _autoSave;
    int _untitledNumber = 0;
    bool _isClosing = false;
};
