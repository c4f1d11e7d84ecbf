#include "ORVATextEditorPreferencesDialog.h"

#include "ORVAColorEditButton.h"
#include "ORVAPrefs.h"
#include "ORVATextEditor.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QCoreApplication>
#include <QFontComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QSettings>
#include <QSpinBox>
#include <QStackedWidget>

namespace {

/// A page of groups that begins with the sizes of tabs and indentation. Its changes go into the record at once.
class ORVATextEditorPrefDialogLanguageBase : public QWidget
{
    Q_DECLARE_TR_FUNCTIONS(ORVATextEditorPreferencesDialog)

public:
    /// With a minimum of 0 a size can be left to the general one.
    ORVATextEditorPrefDialogLanguageBase(ORVATextEditorLanguageBasePrefs& language, int minimum, QWidget* parent)
        : QWidget(parent), _groups(new QVBoxLayout(this))
    {
        _groups->setContentsMargins(0, 0, 0, 0);
        _groups->addStretch();
        auto* const form = new QFormLayout(addGroup(tr("Indentation")));
        form->addRow(tr("Tab Size:"), createSizeBox(language.tabSize, minimum));
        form->addRow(tr("Indent Size:"), createSizeBox(language.indentSize, minimum));
    }

protected:
    QGroupBox* addGroup(const QString& title)
    {
        auto* const group = new QGroupBox(title, this);
        _groups->insertWidget(_groups->count() - 1, group);
        return group;
    }

private:
    QSpinBox* createSizeBox(int& size, int minimum)
    {
        auto* const box = new QSpinBox(this);
        box->setRange(minimum, 16);
        box->setValue(size);
        if (minimum == 0) {
            box->setSpecialValueText(tr("Use General Default"));
        }
        connect(box, qOverload<int>(&QSpinBox::valueChanged), this, [&size](int value) { size = value; });
        return box;
    }

    QVBoxLayout* _groups;
};

class ORVATextEditorPrefDialogGeneral : public ORVATextEditorPrefDialogLanguageBase
{
public:
    ORVATextEditorPrefDialogGeneral(ORVATextEditorPreferences& settings, QWidget* parent)
        : ORVATextEditorPrefDialogLanguageBase(settings.editableDefaultPrefs(), 1, parent), _settings(settings),
          _format(new QComboBox(this)), _color(new ORVAColorEditButton(this)), _bold(new QCheckBox(tr("Bold"), this))
    {
        addFontGroup();
        addHighlightingGroup();
        auto* const lineNumbers = new QCheckBox(tr("Show line numbers"), this);
        lineNumbers->setChecked(settings.showLineNumbers());
        connect(lineNumbers, &QCheckBox::toggled, this, [this](bool on) { _settings.setShowLineNumbers(on); });
        (new QVBoxLayout(addGroup(tr("Extras"))))->addWidget(lineNumbers);
    }

private:
    void addFontGroup()
    {
        auto* const family = new QFontComboBox(this);
        family->setFontFilters(QFontComboBox::MonospacedFonts);
        family->setCurrentFont(_settings.defaultFont());
        connect(family, &QFontComboBox::currentFontChanged, this, [this](const QFont& font) {
            _settings.editableDefaultFont().setFamily(font.family());
        });
        auto* const size = new QSpinBox(this);
        size->setRange(6, 128);
        size->setValue(_settings.defaultFont().pointSize());
        connect(size, qOverload<int>(&QSpinBox::valueChanged), this, [this](int points) {
            _settings.editableDefaultFont().setPointSize(points);
        });
        auto* const form = new QFormLayout(addGroup(tr("Font")));
        form->addRow(tr("Font:"), family);
        form->addRow(tr("Font Size:"), size);
    }

    void addHighlightingGroup()
    {
        auto* const reset = new QPushButton(tr("Reset To Defaults"), this);
        reset->setMaximumSize(reset->sizeHint());
        _format->addItems(ORVATextEditorHighlighterPrefs::displayNames());
        auto* const row = new QHBoxLayout(addGroup(tr("Syntax Highlighting")));
        row->addWidget(new QLabel(tr("Format:"), this));
        row->addWidget(_format, 1);
        row->addWidget(_color);
        row->addWidget(_bold);
        row->addWidget(reset);

        showFormat();
        connect(_format, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { showFormat(); });
        connect(_color, &ORVAColorEditButton::colorChanged, this, [this] { takeFormat(); });
        connect(_bold, &QCheckBox::toggled, this, [this] { takeFormat(); });
        connect(reset, &QPushButton::clicked, this, [this] {
            _settings.highlighter() = ORVATextEditorHighlighterPrefs();
            _format->setCurrentIndex(0);
            showFormat();
        });
    }

    void showFormat()
    {
        const QSignalBlocker blockers[] = {QSignalBlocker(_color), QSignalBlocker(_bold)};
        _color->setColor(_settings.highlighter().color(_format->currentIndex()));
        _bold->setChecked(_settings.highlighter().isBold(_format->currentIndex()));
    }

    void takeFormat()
    {
        _settings.highlighter().setFormat(_format->currentIndex(), _color->color(), _bold->isChecked());
    }

    ORVATextEditorPreferences& _settings;
    QComboBox* _format;
    ORVAColorEditButton* _color;
    QCheckBox* _bold;
};

} // namespace

ORVATextEditorPreferencesDialog::ORVATextEditorPreferencesDialog(QWidget* parent)
    : QDialog(parent), _settings(ORVATextEditorPreferences::current()), _pageList(new QListWidget(this)),
      _pages(new QStackedWidget(this)), _title(new QLabel(this))
{
    setWindowTitle(tr("Orvane Scribe Preferences"));
    setAttribute(Qt::WA_DeleteOnClose);
    setSizeGripEnabled(true);
    _pageList->setMaximumWidth(128);
    _title->setMargin(8);
    _title->setFrameStyle(QFrame::Box | QFrame::Sunken);
    QFont large = _title->font();
    large.setPointSizeF(2 * large.pointSizeF());
    _title->setFont(large);

    auto* const layout = new QGridLayout(this);
    layout->addWidget(_pageList, 0, 0, 2, 1);
    layout->addWidget(_title, 0, 1);
    layout->addWidget(_pages, 1, 1);
    layout->setRowStretch(1, 1);
    layout->setColumnStretch(1, 1);
    layout->setRowMinimumHeight(2, 12);
    auto* const buttons = new QHBoxLayout;
    layout->addLayout(buttons, 3, 0, 1, 2);
    buttons->addStretch();
    const auto addButton = [&](const QString& text, auto slot) {
        auto* const button = new QPushButton(text, this);
        connect(button, &QPushButton::clicked, this, slot);
        buttons->addWidget(button);
        return button;
    };
    addButton(tr("Ok"), &ORVATextEditorPreferencesDialog::okPressed)->setDefault(true);
    addButton(tr("Apply"), &ORVATextEditorPreferencesDialog::applyPressed);
    addButton(tr("Cancel"), &QWidget::close);
    createListItems();
}

void ORVATextEditorPreferencesDialog::createListItems()
{
    _pages->addWidget(new ORVATextEditorPrefDialogGeneral(_settings, _pages));
    for (ORVATextEditorLanguageBasePrefs* language : std::initializer_list<ORVATextEditorLanguageBasePrefs*>{
             &_settings.editablePythonPrefs(), &_settings.editableQSAPrefs(), &_settings.editableODLPrefs()}) {
        _pages->addWidget(new ORVATextEditorPrefDialogLanguageBase(*language, 0, _pages));
    }
    _pageList->addItems({tr("General"), tr("Python"), tr("JavaScript"), tr("ODL")});
    connect(_pageList, &QListWidget::currentItemChanged, this, &ORVATextEditorPreferencesDialog::changePage);
    _pageList->setCurrentRow(0);
}

void ORVATextEditorPreferencesDialog::changePage(QListWidgetItem* current, QListWidgetItem* previous)
{
    if (const QListWidgetItem* item = current ? current : previous) {
        _pages->setCurrentIndex(_pageList->row(item));
        _title->setText(item->text());
    }
}

void ORVATextEditorPreferencesDialog::applyPressed()
{
    ORVATextEditorPreferences::setCurrent(_settings);
    ORVATextEditor::self()->preferencesChanged();
    QSettings settings;
    _settings.writeSettings(&settings);
    orvaPrefs->writeRegistry();
}

void ORVATextEditorPreferencesDialog::okPressed()
{
    applyPressed();
    close();
}

#include "moc_ORVATextEditorPreferencesDialog.cpp"
