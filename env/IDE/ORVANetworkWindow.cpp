#include "ORVANetworkWindow.h"

#include "ORVAAutoSave.h"
#include "ORVABasics.h"
#include "ORVACoreServices.h"
#include "ORVAGLNetworkView.h"
#include "ORVAMacroModule.h"
#include "ORVAMessage.h"
#include "ORVANetwork.h"
#include "ORVANetworkView.h"
#include "ORVAPrefs.h"
#include "ORVAUndoManager.h"

#include <QCloseEvent>
#include <QFileDialog>
#include <QFileInfo>
#include <QMessageBox>
#include <QVBoxLayout>

namespace {
const QString extension = QStringLiteral(".orva");
}

ORVANetworkWindow::ORVANetworkWindow(QWidget* parent) :
    QWidget(parent), _ownNetwork(std::make_unique<ORVANetwork>()), _network(_ownNetwork.get())
{
    static int lastNumber = 0;
    _untitledNumber = ++lastNumber;
    _autoSave = new ORVAAutoSave(_network);
    setup();
}

ORVANetworkWindow::ORVANetworkWindow(ORVAMacroModule* macro, QWidget* parent) :
    QWidget(parent), _network(macro->network()), _macro(macro)
{
    connect(macro, &QObject::destroyed, this, [this] {
        if (parentWidget()) {
            parentWidget()->close();
        }
    });
    connect(macro, SIGNAL(moduleInstanceNameChanged()), this, SIGNAL(titleChanged()));
    setup();
}

ORVANetworkWindow::~ORVANetworkWindow()
{
    // The view must not look at a network that is being taken apart.
    delete _view;
    _script.reset();
}

void ORVANetworkWindow::setup()
{
    _view = new ORVANetworkView(this);
    _view->setNetwork(_network);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(_view);
    setFocusProxy(_view->glView());

    if (ORVAUndoManager* undo = _network->undoManager()) {
        connect(undo, &ORVAUndoManager::flagHasChanged, this, &ORVANetworkWindow::updateTitle);
    }
    connect(_network, &ORVANetwork::filenameChanged, this, &ORVANetworkWindow::updateTitle);
    updateTitle();
}

QString ORVANetworkWindow::projectsFolder()
{
    const QString folder = orvaPrefs->variable(QStringLiteral("UserProjectsPath"));
    return QFileInfo(folder).isDir() ? folder : orvaGetMyDocumentsPath();
}

QString ORVANetworkWindow::documentName() const
{
    if (_macro) {
        return _macro->fullName();
    }
    const QString file = _network->filename();
    return file.isEmpty() ? tr("Untitled %1").arg(_untitledNumber) : QFileInfo(file).fileName();
}

void ORVANetworkWindow::updateTitle()
{
    setWindowTitle(hasChanged() ? documentName() + QLatin1Char('*') : documentName());
    emit titleChanged();
}

bool ORVANetworkWindow::hasChanged() const
{
    return !_macro && _network->undoManager() && _network->undoManager()->hasChanged();
}

bool ORVANetworkWindow::isUnused() const
{
    return !_macro && _network->filename().isEmpty() && _network->modules().isEmpty() && !hasChanged();
}

// --- files -----------------------------------------------------------------------------------------------------------

bool ORVANetworkWindow::load(const QString& file)
{
    if (!_network->loadFromFile(file)) {
        return false;
    }
    _view->showAll();
    updateTitle();
    return true;
}

bool ORVANetworkWindow::recover(const QString& copy, const QString& networkFile)
{
    if (!_network->loadFromFile(copy)) {
        return false;
    }
    _network->setFilename(networkFile);
    if (ORVAUndoManager* undo = _network->undoManager()) {
        undo->setHasChanged();
    }
    // From now on the work lies in a copy of this process.
    _autoSave->saveNow();
    if (copy != ORVAAutoSave::copyOf(networkFile)) {
        QFile::remove(copy);
    }
    _view->showAll();
    updateTitle();
    return true;
}

bool ORVANetworkWindow::saveTo(const QString& file)
{
    if (!_network->saveToFile(file)) {
        QMessageBox::warning(this, QStringLiteral("Orvane"), tr("The network could not be saved to\n%1").arg(file));
        return false;
    }
    if (_autoSave) {
        _autoSave->discard();
    }
    _network->setFilename(file);
    if (ORVAUndoManager* undo = _network->undoManager()) {
        undo->clearChanged();
    }
    updateTitle();
    return true;
}

bool ORVANetworkWindow::save()
{
    if (_macro) {
        // The inner network is part of the macro's own file.
        const QString file = _network->filename();
        return !file.isEmpty() && saveTo(file);
    }
    return _network->filename().isEmpty() ? saveAs() : saveTo(_network->filename());
}

bool ORVANetworkWindow::saveAs()
{
    const QString directory = _network->filename().isEmpty() ? projectsFolder()
                                                             : QFileInfo(_network->filename()).absolutePath();
    QString file = QFileDialog::getSaveFileName(
        this, tr("Save Network"), directory + QLatin1Char('/') + documentName().remove(extension) + extension,
        tr("Networks (*.orva)"));
    if (file.isEmpty()) {
        return false;
    }
    if (!file.endsWith(extension, Qt::CaseInsensitive)) {
        file += extension;
    }
    return saveTo(file);
}

bool ORVANetworkWindow::askToSave()
{
    if (!hasChanged()) {
        return true;
    }
    const auto answer = QMessageBox::question(
        this, QStringLiteral("Orvane"), tr("%1 was changed. Save it before closing?").arg(documentName()),
        QMessageBox::Save | QMessageBox::Discard | QMessageBox::Cancel, QMessageBox::Save);
    return answer == QMessageBox::Save ? save() : answer == QMessageBox::Discard;
}

void ORVANetworkWindow::closeEvent(QCloseEvent* event)
{
    if (!askToSave()) {
        event->ignore();
        return;
    }
    if (_autoSave) {
        _autoSave->discard();
    }
    if (_ownNetwork) {
        _ownNetwork->closeAllWindowsRecursively();
    }
    event->accept();
}

// --- the script beside the network -----------------------------------------------------------------------------------

ORVAMacroModule* ORVANetworkWindow::networkScript()
{
    if (!_script && _ownNetwork) {
        _script = std::make_unique<ORVAMacroModule>(nullptr);
        _script->setInnerNetwork(_network);
    }
    return _script.get();
}

void ORVANetworkWindow::runNetworkScript()
{
    if (_network->filename().isEmpty()) {
        QMessageBox::information(
            this, QStringLiteral("Orvane"), tr("You have to save the network before you can start a network script"));
        return;
    }
    if (ORVAMacroModule* script = networkScript()) {
        script->forceReload();
        script->showWindow();
    }
}

#include "moc_ORVANetworkWindow.cpp"
