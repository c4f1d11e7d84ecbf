/*
 * Builds a scrolling page with two columns, one for the user's networks and one for examples. The
 * first calls the main window and is filled again whenever that reports a change of its recent
 * files. The second takes the tutorials from the module database and makes a card for each, with
 * buttons that go to the application manager. Widgets get their look through their object names,
 * which addStyled() sets and the style sheet refers to.
 */
#include "ORVAWelcomePage.h"

#include "ORVAApplicationManager.h"
#include "ORVABasics.h"
#include "ORVAGlobalResources.h"
#include "ORVAIDEMainWindow.h"
#include "ORVAMacroModule.h"
#include "ORVAModuleDatabase.h"
#include "ORVAModuleTexts.h"
#include "ORVAPrefs.h"
#include "ORVAUtils.h"

#include <QCheckBox>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

namespace {

// It says the opposite of the check box, so the value is turned round both when read and when
// written. While it is not set to true, the box is checked.
const QString hideSetting = QStringLiteral("hideWelcomeAtStartup");
constexpr int pageWidth = 860;
constexpr int networksWidth = 240;
constexpr int listedRecentFiles = 8;

// Several widgets share one of these names, so a name cannot serve to find a single widget.
const char* const pageStyle = R"(
    #page { background: #f4f6f8 }
    QLabel, QCheckBox { color: #26323d }
    #title { font-size: 26pt; font-weight: bold }
    #heading { font-size: 13pt; font-weight: bold }
    #name { font-weight: bold }
    #remark { color: #566573 }
    #card { background: white; border: 1px solid #d5dbe1; border-radius: 6px }
    QPushButton { color: #26323d; background: white; border: 1px solid #b9c3cc; border-radius: 4px; padding: 7px 14px;
                  outline: none }
    QPushButton:hover, QPushButton:focus { border-color: #2f6fae; background: #eaf2fa }
    #main { color: white; background: #2f6fae; border-color: #2f6fae }
    #main:hover, #main:focus { background: #245a8f }
    #file { color: #2f6fae; background: transparent; border: none; padding: 2px 0; text-align: left }
    #file:hover, #file:focus { text-decoration: underline }
)";

/// The role names its rules in the page's style.
template <class Widget> Widget* addStyled(QBoxLayout* layout, const QString& text, const char* role)
{
    // The layout makes its widget the parent, which then owns the new one; that is why release()
    // follows. A nested layout should therefore be added to the outer one before it is filled, as
    // the callers here do.
    auto widget = std::make_unique<Widget>(text);
    widget->setObjectName(QLatin1String(role));
    layout->addWidget(widget.get());
    return widget.release();
}

QVBoxLayout* columnLayout(QWidget* column)
{
    auto* const layout = new QVBoxLayout(column);
    // Columns lie inside other layouts, whose margins would otherwise be added to.
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(10);
    return layout;
}

} // namespace

ORVAWelcomePage::ORVAWelcomePage(ORVAIDEMainWindow* mainWindow) : _mainWindow(mainWindow)
{
    setWindowTitle(tr("Welcome"));
    setFrameShape(QFrame::NoFrame);
    setWidgetResizable(true);
    auto* const page = new QWidget(this);
    page->setObjectName(QStringLiteral("page"));
    // Set on the page and not on the scroll area, so the scroll bars keep their normal look.
    page->setStyleSheet(QString::fromLatin1(pageStyle));
    auto* const content = new QWidget(page);
    // In a wider window the rest is left free on both sides: of 1000 pixels the margins take 60
    // and the content 860, which leaves 40 more on each side.
    content->setMaximumWidth(pageWidth);
    auto* const centred = new QHBoxLayout(page);
    centred->setContentsMargins(30, 44, 30, 20);
    centred->addWidget(content);
    QVBoxLayout* const layout = columnLayout(content);

    auto* const head = new QHBoxLayout;
    layout->addLayout(head);
    addStyled<QLabel>(head, QString(), "")
        ->setPixmap(QIcon(ORVAGlobalResources::pixmap(QStringLiteral("orvane.png"))).pixmap(56));
    addStyled<QLabel>(head, QStringLiteral("Orvane"), "title");
    head->addStretch();
    addStyled<QLabel>(layout, tr("Medical image applications, built by drawing them."), "remark");
    layout->addSpacing(24);

    auto* const columns = new QHBoxLayout;
    layout->addLayout(columns, 1);
    columns->setSpacing(48);
    columns->addWidget(createNetworksColumn());
    columns->addWidget(createExamplesColumn(), 1);

    auto* const again = addStyled<QCheckBox>(layout, tr("Show this page at the start"), "");
    again->setChecked(!orvaPrefs->variableIsTrue(hideSetting));
    connect(again, &QCheckBox::toggled, this, [](bool on) {
        orvaPrefs->setRegistryValue(hideSetting, on ? ORVAPrefs::VALUE_FALSE : ORVAPrefs::VALUE_TRUE);
        // Written at once, so the choice does not depend on how the program ends.
        orvaPrefs->writeRegistry();
    });
    // Qt wants the page to have its layout before this call; with a later one it would not be
    // visible.
    setWidget(page);
}

QWidget* ORVAWelcomePage::createNetworksColumn()
{
    auto* const column = new QWidget(this);
    column->setFixedWidth(networksWidth);
    QVBoxLayout* const layout = columnLayout(column);
    addStyled<QLabel>(layout, tr("Your networks"), "heading");
    connect(
        addStyled<QPushButton>(layout, tr("New network"), "main"), &QPushButton::clicked, _mainWindow,
        &ORVAIDEMainWindow::newNetwork);
    connect(
        addStyled<QPushButton>(layout, tr("Open a network..."), ""), &QPushButton::clicked, _mainWindow,
        &ORVAIDEMainWindow::openNetwork);
    _recentFiles = new QVBoxLayout;
    // Must come before listRecentFiles(), so that the buttons get the column as their parent.
    layout->addLayout(_recentFiles);
    _recentFiles->setSpacing(4);
    layout->addStretch();
    // The signal tells of later changes only, so the first filling is done by hand.
    listRecentFiles();
    connect(_mainWindow, &ORVAIDEMainWindow::recentFilesChanged, this, &ORVAWelcomePage::listRecentFiles);
    return column;
}

void ORVAWelcomePage::listRecentFiles()
{
    // takeAt() gives null when the layout is empty, which ends the loop. The pointer deletes the
    // layout's item but not the widget in it. The widget is hidden at once, since it would
    // otherwise stay visible beside the new buttons until its deletion.
    while (const std::unique_ptr<QLayoutItem> item{_recentFiles->takeAt(0)}) {
        // It may be the one that was clicked.
        item->widget()->hide();
        item->widget()->deleteLater();
    }
    for (const QString& file : _mainWindow->recentFiles().mid(0, listedRecentFiles)) {
        // Shortened in the middle, which keeps the start and the ending of the name. This comes
        // before the doubling of "&" below, so that no pair is cut apart and the width is that of
        // the shown text. Undoubled, the "&" in "A&B" would vanish and mark a shortcut.
        const QString name = fontMetrics().elidedText(QFileInfo(file).fileName(), Qt::ElideMiddle, networksWidth);
        auto* const button =
            addStyled<QPushButton>(_recentFiles, QString(name).replace(QLatin1Char('&'), QLatin1String("&&")), "file");
        button->setToolTip(file);
        button->setCursor(Qt::PointingHandCursor);
        // Opening a file can rebuild this list and remove the button. Queued, it starts after the
        // click has been dealt with, and the lambda has its own copies of the window's pointer and
        // the path.
        connect(
            button, &QPushButton::clicked, _mainWindow, [window = _mainWindow, file] { window->openNetworkFile(file); },
            Qt::QueuedConnection);
    }
}

QWidget* ORVAWelcomePage::createExamplesColumn()
{
    auto* const column = new QWidget(this);
    QVBoxLayout* const layout = columnLayout(column);
    addStyled<QLabel>(layout, tr("Examples"), "heading");
    QStringList examples;
    const auto& modules = ORVAModuleDatabase::self()->getAllModules(true);
    for (auto module = modules.begin(); module != modules.end(); ++module) {
        // Names are gathered first, so the definitions are looked up after the walk through the
        // modules has ended.
        if (orvaModuleText(*module, "genre") == QLatin1String("Tutorial")) {
            examples += module.key();
        }
    }
    for (const QString& name : qAsConst(examples)) {
        // A module without a definition gets no card, so createExample() can rely on its pointer.
        if (const ORVATree* definition = ORVAModuleDatabase::self()->findUpdatedModule(name)) {
            layout->addWidget(createExample(definition));
        }
    }
    layout->addStretch();
    return column;
}

QWidget* ORVAWelcomePage::createExample(const ORVATree* definition)
{
    const QString name = definition->getValue();
    auto* const card = new QFrame(this);
    card->setObjectName(QStringLiteral("card"));
    auto* const layout = new QVBoxLayout(card);
    layout->setContentsMargins(16, 14, 16, 14);
    addStyled<QLabel>(layout, ORVAUtils::getAutomaticFieldTitle(name), "name");
    addStyled<QLabel>(layout, orvaModuleText(definition, "comment"), "remark")->setWordWrap(true);

    auto* const buttons = new QHBoxLayout;
    layout->addLayout(buttons);
    // The lambdas keep the name and not the definition, so a click does not depend on how long
    // that lives.
    connect(addStyled<QPushButton>(buttons, tr("Start"), "main"), &QPushButton::clicked, this, [name] {
        ORVAApplicationManager::self()->runApplication(name, {});
    });
    // A module made of scripts only gets no button for a network.
    if (!orvaValueIsTrue(orvaModuleText(definition, "scriptOnly"))) {
        connect(addStyled<QPushButton>(buttons, tr("See its network"), ""), &QPushButton::clicked, this, [name] {
            // Without an instance the click does nothing.
            if (ORVAMacroModule* example = ORVAApplicationManager::self()->instance(name)) {
                example->showInternalNetwork();
            }
        });
    }
    buttons->addStretch();
    return card;
}

#include "moc_ORVAWelcomePage.cpp"
