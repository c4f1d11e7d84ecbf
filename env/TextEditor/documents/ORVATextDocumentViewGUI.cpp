#include "ORVATextDocumentViewGUI.h"

#include "ORVABasics.h"
#include "ORVALineNumberWidget.h"
#include "ORVAMacroModule.h"
#include "ORVAScriptConsole.h"
#include "ORVATextDocumentOutline.h"
#include "ORVATextDocumentView.h"
#include "ORVATextEditor.h"
#include "ORVATextEditorPreferences.h"

#include <QBoxLayout>
#include <QLabel>
#include <QSplitter>
#include <QSyntaxHighlighter>

namespace {

QLabel* createSunkenLabel(QWidget* parent)
{
    auto* const label = new QLabel(parent);
    label->setFrameStyle(QFrame::Panel | QFrame::Sunken);
    label->setLineWidth(2);
    label->setTextFormat(Qt::PlainText);
    return label;
}

} // namespace

ORVATextDocumentViewGUI::ORVATextDocumentViewGUI(ORVATextDocumentView* owner)
    : QWidget(owner), _owner(owner), _scopeLabel(createSunkenLabel(this)), _lineLabel(createSunkenLabel(this)),
      _editorRow(new QHBoxLayout), _lineNumbers(new ORVALineNumberWidget(this)),
      _console(new ORVAScriptConsole(this, nullptr))
{
    auto* const splitter = new QSplitter(Qt::Vertical, this);
    auto* const upper = new QWidget(splitter);
    auto* const rows = new QVBoxLayout(upper);
    auto* const labelRow = new QHBoxLayout;
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(2);
    rows->addLayout(_editorRow, 1);
    rows->addLayout(labelRow);
    _editorRow->addWidget(_lineNumbers);
    // A long scope must not widen the window.
    _scopeLabel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    labelRow->addWidget(_scopeLabel, 1);
    labelRow->addWidget(_lineLabel);

    splitter->addWidget(_console);
    splitter->setSizes({100, 0});
    _console->hide();
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(splitter);
}

ORVATextDocumentViewGUI::~ORVATextDocumentViewGUI() = default;

void ORVATextDocumentViewGUI::setModuleTypeFromFile(const QString& fileName)
{
    _moduleType = orvaStringRemoveFileExtension(orvaStringLastPathComponent(fileName));
}

void ORVATextDocumentViewGUI::setEditorWidget(ORVATextEditBase* edit)
{
    _editorRow->insertWidget(1, edit);
    setFocusProxy(edit);
    edit->setFrameShape(QFrame::NoFrame);
    _lineNumbers->setEditor(edit);
    connect(edit, &QTextEdit::cursorPositionChanged, this, &ORVATextDocumentViewGUI::slotCursorPositionChanged);
    connect(edit, &ORVATextEditBase::scopeChanged, this, &ORVATextDocumentViewGUI::setScope);
    applyPreferences();
    slotCursorPositionChanged();
}

void ORVATextDocumentViewGUI::applyPreferences()
{
    editor()->applyPreferences();
    _lineNumbers->setFont(ORVATextEditorPreferences::current().defaultFont());
    _lineNumbers->setVisible(ORVATextEditorPreferences::current().showLineNumbers());
}

void ORVATextDocumentViewGUI::setEditorText(const QString& text)
{
    editor()->setPlainText(text);
}

void ORVATextDocumentViewGUI::updateOutline()
{
    ORVATextEditor::self()->outline()->clear();
}

void ORVATextDocumentViewGUI::setScope(const QString& scope)
{
    _scopeLabel->setText(scope);
}

void ORVATextDocumentViewGUI::slotCursorPositionChanged()
{
    _lineLabel->setText(tr("Line %1").arg(editor()->textCursor().blockNumber() + 1));
}

// --- the attached module ---------------------------------------------------------------------------------------------

ORVAModule* ORVATextDocumentViewGUI::associatedModule() const
{
    return _module;
}

void ORVATextDocumentViewGUI::createAssociatedModule()
{
    if (ORVAModule* module = ORVATextEditor::self()->getAssociatedModule(_moduleType)) {
        setAssociatedModule(module);
    }
}

ORVAModule* ORVATextDocumentViewGUI::ensureAssociatedModule()
{
    if (!_module) {
        createAssociatedModule();
    }
    return _module;
}

void ORVATextDocumentViewGUI::setAssociatedModule(ORVAModule* module)
{
    if (_module) {
        _module->disconnect(this);
    }
    _module = module;
    if (module) {
        connect(module, &QObject::destroyed, this, &ORVATextDocumentViewGUI::associatedModuleWasRemoved);
        connect(module, &ORVAModule::moduleRemoving, this, &ORVATextDocumentViewGUI::associatedModuleWasRemoved);
    }
    _console->setModule(module);
    _console->setVisible(module);
    emit associatedModuleChanged(module);
}

bool ORVATextDocumentViewGUI::hasNetworkScriptModule() const
{
    const auto* const macro = qobject_cast<ORVAMacroModule*>(_module);
    return macro && macro->role() == ORVAMacroModule::NetworkMacro;
}

ORVATextDocumentViewGeneric::ORVATextDocumentViewGeneric(ORVATextDocumentView* owner)
    : ORVATextDocumentViewGUI(owner), _edit(new ORVATextEditBase(this))
{
    setEditorWidget(_edit);
}

#include "moc_ORVATextDocumentViewGUI.cpp"
