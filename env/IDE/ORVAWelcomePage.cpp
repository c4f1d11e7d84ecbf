#include "ORVAWelcomePage.h"

#include "ORVAIDEMainWindow.h"
#include "ORVAMain.h"
#include "ORVAModuleDatabase.h"
#include "ORVAPrefs.h"
#include "ORVAUtils.h"

#include <QCheckBox>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>

namespace {

const QString hideSetting = QStringLiteral("hideWelcomeAtStartup");
constexpr int columnWidth = 380;
constexpr int maximumRecentFiles = 8;

QLabel* heading(const QString& text, int size)
{
    auto* const label = new QLabel(text);
    QFont font = label->font();
    font.setPointSize(size);
    font.setBold(true);
    label->setFont(font);
    return label;
}

QString textOf(const ORVATree* module, const char* tag)
{
    const ORVATree* const found = module->findLocalNoCase(QString::fromLatin1(tag));
    return found ? found->getValue().simplified() : QString();
}

} // namespace

ORVAWelcomePage::ORVAWelcomePage(ORVAIDEMainWindow* mainWindow) : _mainWindow(mainWindow)
{
    setWindowTitle(tr("Welcome"));
    setAutoFillBackground(true);

    auto* const examples = new QVBoxLayout;
    examples->setSpacing(10);
    examples->addWidget(heading(tr("Examples"), 13));
    addExamples(examples);
    examples->addStretch();

    auto* const start = new QVBoxLayout;
    start->setSpacing(10);
    start->addWidget(heading(tr("Your networks"), 13));
    auto* const create = new QPushButton(tr("New network"));
    connect(create, &QPushButton::clicked, mainWindow, &ORVAIDEMainWindow::newNetwork);
    start->addWidget(create);
    auto* const open = new QPushButton(tr("Open a network..."));
    connect(open, &QPushButton::clicked, mainWindow, &ORVAIDEMainWindow::openNetwork);
    start->addWidget(open);
    addRecentFiles(start);
    start->addStretch();

    auto* const columns = new QHBoxLayout;
    columns->setSpacing(60);
    columns->addStretch();
    columns->addLayout(start);
    columns->addLayout(examples);
    columns->addStretch();

    auto* const intro = new QLabel(
        tr("Type a part of a module's name into the field above the network to add it. Drag from one connector to "
           "another to connect modules; double-click a module to see its panel."));
    intro->setWordWrap(true);
    intro->setAlignment(Qt::AlignHCenter);

    auto* const hide = new QCheckBox(tr("Show this page at the start"));
    hide->setChecked(!orvaPrefs->variableIsTrue(hideSetting));
    connect(hide, &QCheckBox::toggled, this, [](bool on) {
        orvaPrefs->setRegistryValue(hideSetting, on ? ORVAPrefs::VALUE_FALSE : ORVAPrefs::VALUE_TRUE);
        orvaPrefs->writeRegistry();
    });

    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(40, 40, 40, 20);
    layout->setSpacing(24);
    layout->addWidget(heading(QStringLiteral("Orvane"), 26), 0, Qt::AlignHCenter);
    layout->addWidget(intro);
    layout->addLayout(columns, 1);
    layout->addWidget(hide, 0, Qt::AlignHCenter);
}

void ORVAWelcomePage::addExamples(QVBoxLayout* layout)
{
    const auto& modules = ORVAModuleDatabase::self()->getAllModules(true);
    for (auto module = modules.begin(); module != modules.end(); ++module) {
        if (textOf(*module, "genre") != QLatin1String("Tutorial")) {
            continue;
        }
        const QString name = module.key();
        auto* const button = new QPushButton(ORVAUtils::getAutomaticFieldTitle(name));
        button->setFixedWidth(columnWidth);
        button->setToolTip(tr("Starts the example"));
        connect(button, &QPushButton::clicked, this, [name] { ORVAMain::self()->startApplication(name, {}, true); });
        layout->addWidget(button);

        auto* const details = new QLabel(
            QStringLiteral("%1 <a href=\"open\">%2</a>").arg(textOf(*module, "comment").toHtmlEscaped(), tr("See its network")));
        details->setWordWrap(true);
        details->setFixedWidth(columnWidth);
        connect(details, &QLabel::linkActivated, this, [this, name] {
            _mainWindow->newNetwork();
            _mainWindow->addModule(name);
        });
        layout->addWidget(details);
    }
}

void ORVAWelcomePage::addRecentFiles(QVBoxLayout* layout)
{
    const QStringList files = _mainWindow->recentFiles().mid(0, maximumRecentFiles);
    for (const QString& file : files) {
        auto* const link = new QLabel(
            QStringLiteral("<a href=\"open\">%1</a>").arg(QFileInfo(file).completeBaseName().toHtmlEscaped()));
        link->setToolTip(file);
        connect(link, &QLabel::linkActivated, this, [this, file] { _mainWindow->openNetworkFile(file); });
        layout->addWidget(link);
    }
}

#include "moc_ORVAWelcomePage.cpp"
