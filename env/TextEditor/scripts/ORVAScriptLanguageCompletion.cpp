#include "ORVAScriptLanguageCompletion.h"

#include "ORVACompleter.h"
#include "ORVAField.h"
#include "ORVAHelpPages.h"
#include "ORVALineTokenizer.h"
#include "ORVAModule.h"
#include "ORVAODLValueCompleter.h"
#include "ORVAPlainText.h"
#include "ORVAPlainTextEdit.h"
#include "ORVAPrefs.h"
#include "ORVAPythonTokenizer.h"
#include "ORVAQSATokenizer.h"
#include "ORVAScriptContext.h"
#include "ORVATextEditorPreferences.h"

#include <QMenu>
#include <QMetaMethod>

namespace {

using Kind = ORVAScriptCompletionKind;
using TokenType = ORVAScriptLanguageTokenizer::Token;

bool isPython(const QString& language)
{
    return language == QLatin1String("py");
}

// --- what is being typed ---------------------------------------------------------------------------------------------

/// The tokens before a cursor.
class TypedTokens
{
public:
    template <class Tokenizer> static TypedTokens read(const QString& text, int state, int offset)
    {
        TypedTokens typed;
        ORVALineTokenizer<Tokenizer> tokenizer(text, state);
        while (!typed._cursorInLast && tokenizer.next()) {
            const bool isString = tokenizer.token() == Tokenizer::String;
            const bool isClosed = tokenizer.state() == Tokenizer::Normal;
            const int end = tokenizer.getTokenEndPos();
            typed._tokens.append(
                {tokenizer.token(), isString ? contentOf(tokenizer.source(), isClosed) : tokenizer.source()});
            typed._cursorInLast = isString && isClosed ? end > offset : end >= offset || isString;
        }
        return typed;
    }

    int count() const { return _tokens.size(); }
    bool isCursorInLast() const { return _cursorInLast; }

    // Tokens are counted from the last, which is 0. Before the first there is the end of the input.
    TokenType type(int back) const { return _tokens.value(count() - 1 - back).type; }
    QString text(int back) const { return _tokens.value(count() - 1 - back).text; }
    /// "n" for a name, "s" for a string, delimiters as they are.
    char shape(int back) const
    {
        switch (type(back)) {
        case TokenType::Identifier:
            return 'n';
        case TokenType::String:
            return 's';
        default:
            return type(back) == TokenType::Delimiter ? text(back).at(0).toLatin1() : ' ';
        }
    }

    /// The last tokens have these shapes, and are no member of something else.
    bool endsWith(const QByteArray& shapes) const
    {
        for (int back = 0; back < shapes.size(); ++back) {
            if (shape(back) != shapes[shapes.size() - 1 - back]) {
                return false;
            }
        }
        return !QByteArrayLiteral(".)]").contains(shape(shapes.size()));
    }

    bool isImport() const
    {
        if (type(count() - 1) != TokenType::Keyword || (count() == 1 && _cursorInLast)) {
            return false;
        }
        const QString keyword = text(count() - 1);
        const bool namesModule = count() == 1 || (count() == 2 && _cursorInLast);
        return keyword == QLatin1String("import") || (keyword == QLatin1String("from") && namesModule);
    }

    /// The names and dots that end at that token. isOfResult tells that they follow a call or an index.
    QString pathEndingAt(int back, bool& isOfResult) const
    {
        QString path;
        for (char behind = ' '; shape(back) == '.' || (shape(back) == 'n' && behind != 'n'); behind = shape(back++)) {
            path.prepend(text(back));
        }
        isOfResult =
            (path.isEmpty() || path.startsWith(QLatin1Char('.'))) && (shape(back) == ')' || shape(back) == ']');
        return path;
    }

private:
    struct Token
    {
        TokenType type = TokenType::EndOfInput;
        QString text;
    };

    static QString contentOf(const QString& string, bool isClosed)
    {
        static const QRegularExpression quote(QStringLiteral("[\"'`]"));
        QString content = string.mid(string.indexOf(quote) + 1);
        content.chop(isClosed ? 1 : 0);
        return content;
    }

    QVector<Token> _tokens;
    bool _cursorInLast = false;
};

QVariant scriptVariable(ORVAModule* module, const QString& language, const QString& name)
{
    return module && !name.isEmpty() ? module->scriptContext()->variable(language, name) : QVariant();
}

/// Kind None unless the tokens end in the argument of a module's method, or in a member of its field.
ORVAScriptCompletionContext analyseModuleCall(const TypedTokens& typed, const QString& language, ORVAModule* module)
{
    static const QMap<QString, Kind> methods = {{"field", Kind::FieldName},         {"hasField", Kind::FieldName},
                                                {"module", Kind::ModuleName},       {"hasModule", Kind::ModuleName},
                                                {"control", Kind::ControlName},     {"hasControl", Kind::ControlName},
                                                {"controlDebug", Kind::ControlName}};
    const auto moduleAt = [&](int back) {
        return qobject_cast<ORVAModule*>(scriptVariable(module, language, typed.text(back)).value<QObject*>());
    };

    if (ORVAModule* called = typed.endsWith("n.n(s") ? moduleAt(4) : nullptr) {
        return {methods.value(typed.text(2), Kind::None), typed.text(0), called};
    }
    ORVAModule* const owner =
        typed.endsWith("n.n(s).n") && typed.text(5) == QLatin1String("field") ? moduleAt(7) : nullptr;
    if (ORVAField* field = owner ? owner->lookupField(typed.text(3)) : nullptr) {
        return {Kind::FieldMember, typed.text(0), owner, field};
    }
    return {};
}

// --- completion ------------------------------------------------------------------------------------------------------

void addStartingWith(QStringList& result, const QString& prefix, const QStringList& words, const char* ending = "")
{
    for (const QString& word : words) {
        if (word.startsWith(prefix, Qt::CaseInsensitive)) {
            result += word + QLatin1String(ending);
        }
    }
}

QStringList pathCandidates(
    const QString& language, const QString& path, const QString& prefix, ORVAModule* module, const QStringList& names)
{
    QStringList result;
    if (path.isEmpty() && prefix.isEmpty()) {
        return result;
    }
    addStartingWith(
        result, prefix, module->scriptContext()->introspection(language, path, ORVAAbstractScriptContext::AllNames));
    if (!path.isEmpty()) {
        return result;
    }
    const QStringList& builtins =
        isPython(language) ? ORVAPythonTokenizer::builtinList() : ORVAQSATokenizer::builtinList();
    for (const QString& name : names) {
        if (!result.contains(name) && !builtins.contains(name)) {
            result += name;
        }
    }
    const ORVATextEditorPreferences& preferences = ORVATextEditorPreferences::current();
    if (isPython(language)) {
        addStartingWith(result, prefix, preferences.pythonPrefs().extraCompletions);
        addStartingWith(result, prefix, ORVAPythonTokenizer::keywordList(), " ");
    } else {
        addStartingWith(result, prefix, preferences.qsaPrefs().extraCompletions);
        addStartingWith(result, prefix, ORVAQSATokenizer::keywordList());
    }
    addStartingWith(result, prefix, builtins, "([+])");
    // Engines list some of the keywords, too.
    result.removeDuplicates();
    return result;
}

// --- help ------------------------------------------------------------------------------------------------------------

struct HelpTopic
{
    /// Of the menu's entry.
    QString title;
    QString address;
    /// A script's own function or variable, which has no page.
    bool isScriptValue = false;
};

QString pythonHelpAddress(const QString& page)
{
    return orvaHelpAddress(QStringLiteral("PythonDocUrl"), page);
}

QString javaScriptHelpAddress(const QString& word)
{
    return orvaHelpAddress(QStringLiteral("JavaScriptDocUrl"), QLatin1Char('#') + word);
}

QString pageOfPythonKeyword(const QString& keyword)
{
    static const std::pair<const char*, const char*> pages[] = {
        {"library/constants.html#", "False None True"},
        {"reference/expressions.html#", "and await in is lambda not or"},
        {"reference/compound_stmts.html#", "as async class def elif else except finally for if try while with"}};
    for (const auto& [page, keywords] : pages) {
        if (QString::fromLatin1(keywords).split(QLatin1Char(' ')).contains(keyword)) {
            return QLatin1String(page) + keyword;
        }
    }
    return QLatin1String("reference/simple_stmts.html#") + keyword;
}

HelpTopic generalTopic()
{
    return {QObject::tr("Show Orvane Scripting Help"), orvaPrefs->getScriptingHelpURL(QString())};
}

HelpTopic classTopic(const QObject* object)
{
    const QString name = QLatin1String(object->metaObject()->className());
    const QString title = qobject_cast<const ORVAField*>(object) ? QObject::tr("Show Help For Field '%1'")
                                                                 : QObject::tr("Show Help For Class '%1'");
    return {title.arg(orvaPrefs->getFakedScriptClassName(name)), orvaPrefs->getScriptingHelpURL(name)};
}

HelpTopic pathTopic(const QString& language, const QString& word, ORVAModule* module)
{
    const QLatin1Char dot('.');
    if ((isPython(language) ? ORVAPythonTokenizer::keywordList() : ORVAQSATokenizer::keywordList()).contains(word)) {
        return {
            QObject::tr("Show Help For Keyword '%1'").arg(word),
            isPython(language) ? pythonHelpAddress(pageOfPythonKeyword(word)) : javaScriptHelpAddress(word)};
    }
    if (word.isEmpty() || word.startsWith(dot) || word.endsWith(dot)) {
        return generalTopic();
    }
    for (int parts = word.count(dot); parts >= 0; --parts) {
        if (const QObject* object = scriptVariable(module, language, word.section(dot, 0, parts)).value<QObject*>()) {
            return classTopic(object);
        }
    }
    HelpTopic topic = generalTopic();
    const bool hasSource = module && !module->scriptContext()->getObjectSourceFileAndLine(language, word).isEmpty();
    if (hasSource || scriptVariable(module, language, word).isValid()) {
        topic.title = QObject::tr("Show Help For '%1'").arg(word);
        topic.isScriptValue = true;
    }
    if (!isPython(language)) {
        topic.address = javaScriptHelpAddress(word.toLower());
    }
    return topic;
}

HelpTopic topicOf(const QString& language, const ORVAScriptCompletionContext& context, ORVAModule* module)
{
    QStringList modules;
    switch (context.kind) {
    case Kind::ObjectPath:
        return pathTopic(language, context.word, module);
    case Kind::ImportedModule:
        addStartingWith(modules, context.word, ORVATextEditorPreferences::current().pythonPrefs().stdModules);
        if (isPython(language) && !context.word.isEmpty() && !modules.isEmpty()) {
            return {
                QObject::tr("Show Help For Standard Module '%1'").arg(context.word),
                pythonHelpAddress(QStringLiteral("library/%1.html").arg(context.word))};
        }
        return generalTopic();
    case Kind::FieldName:
        if (const ORVAField* field = context.module->lookupField(context.word)) {
            return classTopic(field);
        }
        return classTopic(context.module);
    case Kind::FieldMember:
        return classTopic(context.field);
    default:
        return generalTopic();
    }
}

} // namespace

bool ORVAScriptLanguageCompletion::knowsLanguage(const QString& language)
{
    return isPython(language) || language == QLatin1String("js");
}

ORVAScriptCompletionContext ORVAScriptLanguageCompletion::analyseContext(
    const QString& language, int state, const QTextCursor& text, int offset, ORVAModule* module)
{
    if (!knowsLanguage(language)) {
        return {};
    }
    const auto read = isPython(language) ? TypedTokens::read<ORVAPythonTokenizer> : TypedTokens::read<ORVAQSATokenizer>;
    const TypedTokens typed = read(orvaSelectedText(text), state, offset);
    ORVAScriptCompletionContext context{typed.isImport() ? Kind::ImportedModule : Kind::ObjectPath, QString()};
    bool isOfResult = false;
    if (typed.count() > 1 && typed.shape(0) == '(') {
        context = {Kind::CallSignature, typed.pathEndingAt(1, isOfResult)};
    } else if (!typed.isCursorInLast()) {
        return context;
    } else if (const auto call = analyseModuleCall(typed, language, module); call.kind != Kind::None) {
        return call;
    } else if (typed.type(0) == TokenType::Keyword) {
        context.word = typed.text(0);
    } else if (typed.type(0) == TokenType::Identifier || typed.type(0) == TokenType::Delimiter) {
        context.word = typed.pathEndingAt(0, isOfResult);
    } else {
        return {};
    }
    context.kind = isOfResult ? Kind::None : context.kind;
    return context;
}

void ORVAScriptLanguageCompletion::updateCompleter(
    const QString& language, ORVACompleter* completer, const ORVAScriptCompletionContext& context, ORVAModule* module,
    const QStringList& names)
{
    const ORVATextEditorPythonPrefs& python = ORVATextEditorPreferences::current().pythonPrefs();
    const int dot = context.word.lastIndexOf(QLatin1Char('.'));
    QString prefix = context.word;
    QStringList candidates;
    ORVACompleterItem::CompletionType type = ORVACompleterItem::IdentifierCompletion;
    switch (context.kind) {
    case Kind::ObjectPath:
        prefix = context.word.mid(dot + 1);
        if (dot != 0) {
            candidates = pathCandidates(language, context.word.left(std::max(dot, 0)), prefix, module, names);
        }
        break;
    case Kind::CallSignature:
        type = ORVACompleterItem::SignatureCompletion;
        prefix.clear();
        if (!context.word.isEmpty()) {
            candidates = module->scriptContext()->introspection(
                language, context.word, ORVAAbstractScriptContext::CallSignatures);
        }
        break;
    case Kind::ImportedModule:
        type = ORVACompleterItem::ModuleNameCompletion;
        addStartingWith(
            candidates, prefix, isPython(language) ? python.stelmarModules + python.stdModules : QStringList());
        break;
    case Kind::FieldName:
        type = ORVACompleterItem::FieldNameCompletion;
        ORVAODLValueCompleter::fillFieldList(candidates, context.word, context.module, false, false);
        break;
    case Kind::FieldMember:
        addStartingWith(candidates, prefix, memberNames(context.field));
        break;
    case Kind::ModuleName:
        type = ORVACompleterItem::SubModuleNameCompletion;
        ORVAODLValueCompleter::fillModuleList(candidates, context.word, context.module);
        break;
    default:
        break;
    }
    if (candidates.value(0).trimmed().isEmpty() || candidates == QStringList(prefix)) {
        completer->hidePopup();
        return;
    }
    // Tab takes the first row, which begins as it was typed, and must not turn a whole word into a longer one.
    std::stable_partition(candidates.begin(), candidates.end(), [&prefix](const QString& candidate) {
        return candidate.startsWith(prefix);
    });
    if (const int whole = candidates.indexOf(prefix); whole > 0) {
        candidates.move(whole, 0);
    }
    completer->setStringList(type, candidates);
    completer->offer(prefix);
}

void ORVAScriptLanguageCompletion::showContextHelp(
    const QString& language, const ORVAScriptCompletionContext& context, ORVAModule* module)
{
    const HelpTopic topic = topicOf(language, context, module);
    if (topic.isScriptValue && isPython(language)) {
        module->scriptContext()->evaluate(
            language, QStringLiteral("help(%1)").arg(context.word), QStringLiteral("@@completion"), 0);
    } else {
        orvaShowHelpPage(topic.address);
    }
}

void ORVAScriptLanguageCompletion::addContextMenuActions(
    const QContextMenuEvent* event, const QString& language, const ORVAScriptCompletionContext& context,
    ORVAModule* module, QMenu* standardMenu, QWidget* widget)
{
    const HelpTopic topic = topicOf(language, context, module);
    auto* const menu = new QMenu(widget);
    menu->addAction(topic.title, widget, SLOT(showContextHelp()));
    const QString location =
        topic.isScriptValue ? module->scriptContext()->getObjectSourceFileAndLine(language, context.word) : QString();
    if (!location.isEmpty()) {
        const QString place = QString(location).replace(QLatin1Char('$'), QLatin1String(" at "));
        menu->addAction(QObject::tr("Goto Definition At '%1'").arg(place), [location] {
            orvaPrefs->runCommandOnFileWithLineNo(QStringLiteral("edit"), location);
        });
    }
    ORVAPlainTextEdit::runContextMenu(event, menu, standardMenu);
}

QStringList ORVAScriptLanguageCompletion::memberNames(const QObject* object)
{
    const QMetaObject* const meta = object->metaObject();
    QStringList names;
    for (int i = 0; i < meta->methodCount(); ++i) {
        if (const QMetaMethod method = meta->method(i);
            method.methodType() != QMetaMethod::Signal && !method.name().startsWith('_')) {
            names += QString::fromLatin1(method.name());
        }
    }
    for (int i = 0; i < meta->propertyCount(); ++i) {
        names += QString::fromLatin1(meta->property(i).name());
    }
    for (int i = 0; i < meta->enumeratorCount(); ++i) {
        for (int key = 0; key < meta->enumerator(i).keyCount(); ++key) {
            names += QString::fromLatin1(meta->enumerator(i).key(key));
        }
    }
    names.removeDuplicates();
    names.sort();
    return names;
}
