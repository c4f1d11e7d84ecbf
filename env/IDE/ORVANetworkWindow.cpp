#include "ORVANetworkWindow.h"

#include "ORVABasics.h"
#include "ORVAField.h"
#include "ORVAFile.h"
#include "ORVAGLNetworkView.h"
#include "ORVAIDEMainWindow.h"
#include "ORVAMacroModule.h"
#include "ORVANetwork.h"
#include "ORVANetworkChanges.h"
#include "ORVANetworkView.h"
#include "ORVAPanelManager.h"
#include "ORVAPrefs.h"

#include <algorithm>
#include <malloc.h>
#include <QAbstractButton>
#include <QCloseEvent>
#include <QDir>
#include <QFileDialog>
#include <QFileInfo>
#include <QMessageBox>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

/// In steps from the middle of the view. Data flows upwards, so that is where the next module is expected.
const QPoint placesForModules[] = {{0, 0},   {0, -1}, {0, -2}, {1, 0},   {1, -1},  {1, -2}, {-1, 0}, {-1, -1},
                                   {-1, -2}, {0, 1},  {1, 1},  {-1, 1},  {0, 2},   {1, 2},  {-1, 2}, {2, 0},
                                   {2, -1},  {2, -2}, {-2, 0}, {-2, -1}, {-2, -2}, {2, 1},  {-2, 1}};
/// With room for an image preview between two modules.
constexpr QSize placeSize(208, 136);

/// An inner network goes on as it was when its window is closed, so the next window must know.
const char* const unsavedProperty = "isUnsaved";

/// The packages of an installation may be links to where they really lie.
bool isShipped(const QString& file)
{
    const QString real = ORVAMacroModule::resolvedFile(file);
    const QDir packages(orvaPrefs->variable(QStringLiteral("ModulePath")) + QStringLiteral("/std"));
    const QFileInfoList folders = packages.entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot);
    return std::any_of(folders.begin(), folders.end(), [&real](const QFileInfo& folder) {
        return real.startsWith(folder.canonicalFilePath() + QLatin1Char('/'));
    });
}

/// The places of files beside the network are stored as seen from there. They must be found from another folder, too.
void detachFromFolder(ORVANetwork& network)
{
    // A new value may lead to scripts that change the network.
    QList<std::pair<QPointer<ORVAField>, QString>> files;
    for (ORVAModule* module : network.modules()) {
        for (ORVAField* field : module->parameterFields()) {
            const QString value = field->stringValue();
            if (value.startsWith(QLatin1String("$(NETWORK)")) && !field->isConnected()) {
                files.append({field, orvaPrefs->unexpandFilename(module->expandFilename(value))});
            }
        }
    }
    for (const auto& [field, file] : qAsConst(files)) {
        if (field) {
            field->setStringValue(file);
        }
    }
}

/// Modules of the network's own, which are looked for beside its file.
QStringList modulesMissingIn(const QDir& folder, const ORVANetwork& network)
{
    QStringList result;
    for (ORVAModule* module : network.modules()) {
        const auto* const macro = qobject_cast<const ORVAMacroModule*>(module);
        if (macro && macro->role() == ORVAMacroModule::LocalMacro && module->isValid() &&
            !folder.exists(macro->type() + QLatin1String(".script"))) {
            result += macro->type();
        }
    }
    result.removeDuplicates();
    return result;
}

} // namespace

ORVANetworkWindow::ORVANetworkWindow(ORVAMacroModule* macro)
    : _ownNetwork(macro ? nullptr : std::make_unique<ORVANetwork>()),
      _network(macro ? macro->network() : _ownNetwork.get()), _macro(macro), _view(new ORVANetworkView(this)),
      _changes(std::make_unique<ORVANetworkChanges>(_network)), _autoSave(_network)
{
    if (macro) {
        connect(macro, &ORVAModule::moduleInstanceNameChanged, this, &ORVANetworkWindow::updateTitle);
        connect(_network, &QObject::destroyed, this, &ORVANetworkWindow::abandon);
    } else {
        static int lastNumber = 0;
        _untitledNumber = ++lastNumber;
        _script = std::make_unique<ORVAMacroModule>(nullptr);
        _script->setInnerNetwork(_network);
        _changes->setSaved();
    }
    _view->setNetwork(_network);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(_view);
    setFocusProxy(_view->glView());

    connect(_changes.get(), &ORVANetworkChanges::changed, this, &ORVANetworkWindow::networkChanged);
    connect(_network, &ORVANetwork::filenameChanged, this, &ORVANetworkWindow::updateTitle);
    if (_network->property(unsavedProperty).toBool()) {
        _changes->setUnsaved();
    }
    updateTitle();
}

ORVANetworkWindow::~ORVANetworkWindow()
{
    // None of these must look at a network that is being taken apart.
    if (_network) {
        _network->disconnect(this);
    }
    _changes.reset();
    delete _view;
    _script.reset();
    if (std::exchange(_ownNetwork, nullptr)) {
        // The heap would keep what large images have taken.
        malloc_trim(0);
    }
}

QString ORVANetworkWindow::projectsFolder()
{
    const QString folder = orvaPrefs->variable(QStringLiteral("UserProjectsPath"));
    for (const QString& candidate : {folder, orvaGetMyDocumentsPath()}) {
        if (QFileInfo(candidate).isDir()) {
            return candidate;
        }
    }
    return orvaGetHomeDirPath();
}

QString ORVANetworkWindow::directory() const
{
    const QString file = _network->filename();
    return file.isEmpty() || isShipped(file) ? projectsFolder() : QFileInfo(file).absolutePath();
}

QString ORVANetworkWindow::documentName() const
{
    if (_macro) {
        return tr("Inside %1").arg(_macro->name());
    }
    const QString file = _network->filename();
    return file.isEmpty() ? tr("Untitled %1").arg(_untitledNumber) : QFileInfo(file).fileName();
}

void ORVANetworkWindow::networkChanged()
{
    if (_isClosing) {
        return;
    }
    if (_changes->hadChanged()) {
        _autoSave.save();
    } else {
        _autoSave.discard();
    }
    updateTitle();
}

void ORVANetworkWindow::updateTitle()
{
    if (_isClosing) {
        return;
    }
    setWindowTitle(_changes->hadChanged() ? documentName() + QLatin1Char('*') : documentName());
    emit changed();
}

bool ORVANetworkWindow::hasChanged()
{
    ORVAPanelManager::self()->applyTyped(_network);
    return _changes->hasChanged();
}

void ORVANetworkWindow::reloadBegins()
{
    ORVAPanelManager::self()->applyTyped(_network);
    _changes->reloadBegins();
}

bool ORVANetworkWindow::isUnused()
{
    return _ownNetwork && _network->filename().isEmpty() && _network->modules().isEmpty() && !hasChanged();
}

ORVAModule* ORVANetworkWindow::addModule(const QString& type)
{
    ORVAGLNetworkView* const view = _view->glView();
    const QRect visible(view->mapViewToWorld(QPoint()), view->mapViewToWorld(view->rect().bottomRight()));
    const ORVAModuleList& modules = _network->modules();
    QPoint center = visible.center();
    for (const QPoint& step : placesForModules) {
        QRect place(QPoint(), placeSize * 0.75);
        place.moveCenter(visible.center() + QPoint(step.x() * placeSize.width(), step.y() * placeSize.height()));
        const auto isInTheWay = [&place](const ORVAModule* module) { return module->frame().intersects(place); };
        if (visible.contains(place) && std::none_of(modules.begin(), modules.end(), isInTheWay)) {
            center = place.center();
            break;
        }
    }
    ORVAModule* const module = view->addModuleAtPoint(type, center);
    if (module) {
        moveSelectionClear();
    }
    return module;
}

void ORVANetworkWindow::paste()
{
    const int count = _network->modules().size();
    _view->glView()->pasteSelection();
    if (_network->modules().size() > count) {
        moveSelectionClear();
    }
}

void ORVANetworkWindow::duplicate()
{
    _network->cloneSelection();
    moveSelectionClear();
}

void ORVANetworkWindow::moveSelectionClear()
{
    constexpr int step = 32;
    const QRect moved = _network->getModulesUnionRect(true) + QMargins(8, 8, 8, 8);
    const ORVAModuleList& modules = _network->modules();
    const auto isFree = [&](const QPoint& offset) {
        return std::none_of(modules.begin(), modules.end(), [&](const ORVAModule* module) {
            return !module->isSelected() && module->frame().intersects(moved.translated(offset));
        });
    };
    for (int reach = 0;; reach += step) {
        for (const QPoint& direction : {QPoint(1, 0), {0, -1}, {0, 1}, {-1, 0}, {1, -1}, {1, 1}, {-1, -1}, {-1, 1}}) {
            if (isFree(direction * reach)) {
                _network->translateSelection(direction * reach);
                return;
            }
        }
    }
}

// --- files -----------------------------------------------------------------------------------------------------------

bool ORVANetworkWindow::load(const QString& file)
{
    const bool isWhole = _network->loadFromFile(file);
    if (isWhole || _network->modules().isEmpty()) {
        _changes->setLoaded();
    } else {
        _changes->setUnsaved();
    }
    return isWhole;
}

bool ORVANetworkWindow::recover(const ORVAAutoSave::LostDocument& lost)
{
    const bool isWhole = _network->loadCopy(lost.copy, lost.networkFile, lost.fileTime);
    _changes->setUnsaved();
    if (isWhole && _autoSave.save()) {
        QFile::remove(lost.copy);
    }
    return isWhole;
}

ORVANetworkWindow::Choice ORVANetworkWindow::askAboutSaving(const QString& text, bool offersOverwrite)
{
    const QPointer<ORVANetworkWindow> alive(this);
    QMessageBox box(QMessageBox::Warning, QStringLiteral("Orvane"), text, QMessageBox::Cancel, window());
    box.setTextFormat(Qt::PlainText);
    QPushButton* const saveAs = box.addButton(tr("Save &As..."), QMessageBox::AcceptRole);
    const QPushButton* const overwrite =
        offersOverwrite ? box.addButton(tr("&Overwrite"), QMessageBox::DestructiveRole) : nullptr;
    box.setDefaultButton(saveAs);
    box.exec();
    if (!alive || !_network || !box.clickedButton()) {
        return Choice::Cancel;
    }
    return box.clickedButton() == saveAs      ? Choice::SaveAs
           : box.clickedButton() == overwrite ? Choice::Overwrite
                                              : Choice::Cancel;
}

bool ORVANetworkWindow::saveTo(const QString& file)
{
    ORVAPanelManager::self()->applyTyped(_network);
    const QDir folder = QFileInfo(file).absoluteDir();
    const QString oldFolder = _network->localPath();
    // The part that could be read of a damaged file has no name, but what lies beside that file is still meant.
    const bool isMoved = _ownNetwork && !_network->filename().isEmpty() && folder != QDir(oldFolder);
    if (isMoved) {
        detachFromFolder(*_network);
    }
    if (!_network->saveToFile(file)) {
        const QString text = tr("The network could not be saved to\n%1\n\n%2").arg(file, _network->saveError());
        return askAboutSaving(text, false) == Choice::SaveAs && saveAs();
    }
    // A macro's network stays that of its definition, wherever a copy of it goes.
    if (_ownNetwork) {
        _network->setFilename(file);
    }
    // Before the copy for crashes goes, and once the file's time is noted: others may change it meanwhile.
    ORVAFile::flushSaved(file);
    _changes->setSaved();
    emit saved(file);
    const QStringList missing = isMoved ? modulesMissingIn(folder, *_network) : QStringList();
    if (!missing.isEmpty()) {
        const QString text =
            tr("These modules lie in\n%1\n\n%2\n\nWhen the network is opened again, it finds them only if "
               "their files are also in\n%3");
        QMessageBox::information(
            window(), QStringLiteral("Orvane"), text.arg(oldFolder, missing.join(QLatin1Char('\n')), folder.path()));
    }
    return true;
}

bool ORVANetworkWindow::save()
{
    // The fragment of a damaged file must not replace it, nor anything what came with the program.
    if (_network->filename().isEmpty() || _network->isFragment() || isShipped(_network->filename())) {
        return saveAs();
    }
    if (_network->hasFileChanged()) {
        const QString text =
            tr("%1\nwas saved from somewhere else since it was opened here. Overwriting it loses those changes.");
        const Choice choice = askAboutSaving(text.arg(_network->filename()), true);
        if (choice != Choice::Overwrite) {
            return choice == Choice::SaveAs && saveAs();
        }
    }
    return saveTo(_network->filename());
}

bool ORVANetworkWindow::saveAs()
{
    const QPointer<ORVANetworkWindow> alive(this);
    const QFileInfo file(_network->filename());
    QString name = _network->isFragment()           ? tr("%1 (recovered)").arg(file.completeBaseName())
                   : _network->filename().isEmpty() ? documentName()
                                                    : file.fileName();
    while (alive && _network) {
        // A new one each time, since KDE's comes up without a name when it is shown again.
        QFileDialog dialog(window(), tr("Save Network"), directory(), tr("Networks (*.orva)"));
        dialog.setAcceptMode(QFileDialog::AcceptSave);
        dialog.setDefaultSuffix(QStringLiteral("orva"));
        // The desktop's own dialogs ask about a name before it has its ending.
        dialog.setOption(QFileDialog::DontConfirmOverwrite);
        dialog.selectFile(name);
        if (dialog.exec() != QDialog::Accepted || !alive || !_network) {
            return false;
        }
        name = dialog.selectedFiles().constFirst();
        // The dialog takes what follows a dot for an ending, also in a date, and adds none to the name of a folder
        // where the program was started. Only with its ending is the network found again.
        if (!name.endsWith(QLatin1String(".orva"), Qt::CaseInsensitive)) {
            name += QStringLiteral(".orva");
        }
        const QString question = tr("%1 already exists.\nDo you want to replace it?").arg(QFileInfo(name).fileName());
        const auto answers = QMessageBox::Yes | QMessageBox::No;
        if (!QFileInfo(name).isFile() ||
            QMessageBox::warning(window(), dialog.windowTitle(), question, answers, QMessageBox::No) ==
                QMessageBox::Yes) {
            return alive && _network && saveTo(name);
        }
    }
    return false;
}

// --- closing ---------------------------------------------------------------------------------------------------------

bool ORVANetworkWindow::askToSave()
{
    if (_isClosing || !hasChanged()) {
        return true;
    }
    const QPointer<ORVANetworkWindow> alive(this);
    QMessageBox box(
        QMessageBox::Question, QStringLiteral("Orvane"),
        tr("\"%1\" was changed. Save it before closing?").arg(documentName()),
        QMessageBox::Save | QMessageBox::Discard | QMessageBox::Cancel, window());
    box.setTextFormat(Qt::PlainText);
    box.setDefaultButton(QMessageBox::Save);
    box.button(QMessageBox::Discard)->setText(tr("&Discard"));
    box.button(QMessageBox::Discard)->setFocusPolicy(Qt::NoFocus);
    const int answer = box.exec();
    if (!alive || _isClosing) {
        return true;
    }
    return answer == QMessageBox::Save ? save() : answer == QMessageBox::Discard;
}

void ORVANetworkWindow::closeNow()
{
    if (!std::exchange(_isClosing, true)) {
        _autoSave.discard();
        closeFrame();
    }
}

void ORVANetworkWindow::abandon()
{
    // The copy gets what came last.
    hasChanged();
    if (!std::exchange(_isClosing, true)) {
        closeFrame();
    }
}

void ORVANetworkWindow::closeFrame()
{
    _view->setNetwork(nullptr);
    // The frame that the workspace has put around it.
    (parentWidget() ? parentWidget() : this)->close();
}

void ORVANetworkWindow::closeEvent(QCloseEvent* event)
{
    auto* const editor = qobject_cast<ORVAIDEMainWindow*>(window());
    const bool losesOthers = !_isClosing && _script && editor && !editor->closeChangedNetworksInside(_script.get());
    if (losesOthers || !askToSave()) {
        event->ignore();
        return;
    }
    if (!std::exchange(_isClosing, true)) {
        _autoSave.discard();
    }
    if (_ownNetwork) {
        _script->forceWindowsClosed();
        _ownNetwork->closeAllWindowsRecursively();
    } else if (_network) {
        _network->setProperty(unsavedProperty, _changes->hadChanged());
        _network->setVisibleToUserHint(false);
        ORVAPanelManager::self()->showAllOpenPanelsForVisibleNetworks();
    }
    event->accept();
}

// --- the script beside the network -----------------------------------------------------------------------------------

void ORVANetworkWindow::runNetworkScript()
{
    if (_macro) {
        _macro->showParameterWindow();
        return;
    }
    const QString script = orvaReplaceExtensionOfFile(_network->filename(), QStringLiteral("script"));
    if (_network->filename().isEmpty() || !ORVAFile::exists(script)) {
        QMessageBox::information(
            window(), QStringLiteral("Orvane"),
            _network->filename().isEmpty() ? tr("You have to save the network before you can start a network script")
                                           : tr("This network has no script. It would be the file\n%1").arg(script));
        return;
    }
    _script->forceReload();
    _script->showWindow();
}

#include "moc_ORVANetworkWindow.cpp"
