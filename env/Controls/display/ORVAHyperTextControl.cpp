#include "ORVAHyperTextControl.h"

#include "ORVAActiveLabel.h"
#include "ORVAScriptContext.h"
#include "ORVAScriptSignalHandler.h"

#include <QRegularExpression>

ORVAHyperTextControl::ORVAHyperTextControl(bool isLabel) : _isLabel(isLabel)
{
    _expandX = true;
    _expandY = true;
}

void ORVAHyperTextControl::setup(QWidget* parent)
{
    static const QString* const textTag = ORVATree::constString("text");
    static const QString* const textFileTag = ORVATree::constString("textFile");
    static const QString* const textFieldTag = ORVATree::constString("textField");
    static const QMap<QString, QString> commands = {
        {QStringLiteral("command"), QStringLiteral("commandClicked(const QString&)")}};

    _browser = _isLabel ? new ORVAActiveLabel(parent) : new ORVAActiveTextBrowser(parent);
    _frame = _browser;
    _widget = _browser;
    connect(_browser, &ORVAActiveTextBrowser::scriptClicked, this, &ORVAHyperTextControl::scriptClicked);
    connect(_browser, &ORVAActiveTextBrowser::commandClicked, this, &ORVAHyperTextControl::commandClicked);
    connect(_browser, QOverload<const QUrl&>::of(&QTextBrowser::highlighted), this, [this](const QUrl& link) {
        highlighted(QUrl::fromPercentEncoding(link.toEncoded()));
    });
    ORVAScriptSignalHandler::setupSignalHandlers(_tree, this, _module, _windowID, commands);

    if (const ORVATree* text = constFindLocal(textTag)) {
        setBrowserText(text->getValue());
    }
    if (const ORVATree* file = constFindLocal(textFileTag)) {
        setTextFile(file->getValue());
    }
    if (ORVATree* field = constFindLocal(textFieldTag)) {
        _field = lookupField(field);
        if (_field) {
            _observer.observe(_field, [this] { fieldChanged(); });
            fieldChanged();
        }
    }
    handleFrameTags();
}

void ORVAHyperTextControl::applyStyle()
{
    _widget->setFont(_style->titleFont(_scaleFactor));
    if (auto* label = qobject_cast<ORVAActiveLabel*>(_browser)) {
        label->setPalette(_style->defaultPalette());
    } else {
        _widget->setPalette(_style->defaultPalette());
    }
}

void ORVAHyperTextControl::setSizeHint(const QSize& size)
{
    _browser->setSizeHint(size);
}

// --- the text --------------------------------------------------------------------------------------------------------

void ORVAHyperTextControl::setBrowserText(const QString& text)
{
    _currentText = text;
    _browser->setText(text);
}

void ORVAHyperTextControl::fieldChanged()
{
    if (_field) {
        setBrowserText(_field->stringValue());
    }
}

void ORVAHyperTextControl::setTitle(const QString& title)
{
    setBrowserText(title);
}

void ORVAHyperTextControl::setText(const QString& title)
{
    setTitle(title);
}

void ORVAHyperTextControl::appendText(const QString& text)
{
    _browser->append(text);
}

void ORVAHyperTextControl::replaceText(const QString& text, const QString& tag)
{
    const QRegularExpression element(
        QLatin1Char('<') + tag + QStringLiteral(">(.*?)</") + tag + QLatin1Char('>'),
        QRegularExpression::DotMatchesEverythingOption);
    if (_currentText.contains(element)) {
        const QString replacement =
            QLatin1Char('<') + tag + QLatin1Char('>') + text + QStringLiteral("</") + tag + QLatin1Char('>');
        setBrowserText(QString(_currentText).replace(element, replacement));
    }
}

void ORVAHyperTextControl::setTextFile(const QString& abspath)
{
    // The file may have been written anew, and the browser reads it again only once its text has changed. reload()
    // would lose the anchor and lengthen the history.
    emit _browser->document()->contentsChanged();
    _browser->setSource(QUrl(abspath));
}

void ORVAHyperTextControl::backward()
{
    _browser->backward();
}

void ORVAHyperTextControl::forward()
{
    _browser->forward();
}

void ORVAHyperTextControl::scrollToAnchor(const QString& name)
{
    _browser->scrollToAnchor(name);
}

QTextDocument* ORVAHyperTextControl::document()
{
    return _browser ? _browser->document() : nullptr;
}

// --- links -----------------------------------------------------------------------------------------------------------

void ORVAHyperTextControl::scriptClicked(const QString& script)
{
    // The script may close the panel.
    const QPointer<ORVAModule> module = _module;
    if (!module) {
        return;
    }
    const int before = module->setCurrentWindowID(_windowID);
    module->scriptContext()->evaluate(QStringLiteral("js"), script, QStringLiteral("hypertext control"), 0);
    if (module) {
        module->setCurrentWindowID(before);
    }
}

void ORVAHyperTextControl::highlighted(const QString& link)
{
    const QString tip = QStringLiteral("tooltip:");
    _browser->viewport()->setToolTip(link.startsWith(tip) ? link.mid(tip.length()) : QString());
}

#include "moc_ORVAHyperTextControl.cpp"
