/*
 * Turns a signal of some QObject into the call of a script function. Binding connects the sender's
 * signal to the slot overload with the same parameters, then gives the script context the signal
 * overload of that parameter list and a function name. When the sender emits, the slot opens a
 * Bracket, which enters the script state of the module, passes its arguments on through its
 * signal, and leaves that state as the Bracket closes. Inline code becomes a named function first,
 * so the later steps deal with names alone. callScript() runs a command without a signal and
 * enters and leaves by itself.
 */
#include "ORVAScriptSignalHandler.h"

#include "ORVAField.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAScriptContext.h"

#include <QMetaMethod>

namespace {

/// The function that a command names, or the one made from its inline code.
QString functionOfCommand(ORVATree* command, ORVAModule* module, int windowId)
{
    // The prefix counts only at the very start and in lower case: "js:foo()" hands on "foo()",
    // while "foo" comes back as it is. Whether such a function exists is left to the caller to
    // find out.
    const QString text = command->getValue();
    if (text.startsWith(QLatin1String("js:"))) {
        return ORVAScriptSignalHandler::addTmpJavaScriptMethod(command, text.mid(3), module, windowId);
    }
    if (text.startsWith(QLatin1String("py:"))) {
        return ORVAScriptSignalHandler::addTmpPythonMethod(command, text.mid(3), module, windowId);
    }
    return text;
}

/// New in all languages: the function is called without telling which one it is in.
QString newFunctionName(int windowId)
{
    // One counter serves all windows, modules and languages and is never reset. A first call for
    // window 3 gives __tmpScriptHandler3_0, a next one for window 5 gives __tmpScriptHandler5_1.
    static int counter = 0;
    return QStringLiteral("__tmpScriptHandler%1_%2").arg(windowId).arg(counter++);
}

/// Defines the function that `define` returns the text of, unless this very code has one.
template <class Define>
QString temporaryFunction(
    const QString& language, ORVATree* command, const QString& code, ORVAModule* module, int windowId, Define define)
{
    ORVAScriptContext* const scripts = module->scriptContext();
    const QString file = command ? command->getFile() : QStringLiteral("@@internalcode");
    const int line = command ? command->getValueLine() - 2 : 0;
    // The place is part of the key, so equal code on two lines gets two functions, each evaluated
    // with its own line. The window is not: a second window that binds the same node reuses the
    // function, whose name still carries the number of the first.
    const QString key = QStringLiteral("%1\n%2\n%3\n%4").arg(language, file, QString::number(line), code);
    QString name = scripts->temporaryFunction(key);
    if (name.isEmpty()) {
        name = newFunctionName(windowId);
        // The result of the evaluation is not looked at, and the name is remembered in any case.
        // Callers learn from addSignalHandler() or hasFunction() whether the function exists.
        scripts->evaluate(language, define(name), file, line);
        scripts->setTemporaryFunction(key, name);
    }
    return name;
}

} // namespace

ORVAScriptSignalHandler::ORVAScriptSignalHandler(
    QObject* parent, QObject* sender, const QString& signalSignature, ORVATree* command, ORVAModule* module,
    int windowId, ORVATree* scope)
    : QObject(parent), _module(module), _windowId(windowId), _command(command->getValue()), _commandTree(command),
      _scopeTree(scope)
{
    // A constructor can return nothing, so the outcome stays in _isBound, where
    // setupSignalHandler() reads it.
    _isBound = initSignalHandler(sender, signalSignature);
}

ORVAScriptSignalHandler::~ORVAScriptSignalHandler() = default;

bool ORVAScriptSignalHandler::setupSignalHandler(
    QObject* sender, ORVAModule* module, int windowId, const QString& signalSignature, ORVATree* command,
    ORVATree* scope)
{
    // The sender is also the parent, so a bound handler needs no other owner. One that failed to
    // bind is deleted at once instead of staying with the sender until its end.
    auto* handler = new ORVAScriptSignalHandler(sender, sender, signalSignature, command, module, windowId, scope);
    if (!handler->_isBound) {
        delete handler;
        return false;
    }
    return true;
}

// Looks at direct children only. A tag that is not in the table gives an empty signature and is
// passed over, and a child that fails to bind does not keep the next ones from being bound. The
// node itself becomes the scope of the commands.
void ORVAScriptSignalHandler::setupSignalHandlers(
    ORVATree* tree, QObject* sender, ORVAModule* module, int windowId, const QMap<QString, QString>& signalsByTag)
{
    for (int i = 0; i < tree->count(); ++i) {
        ORVATree* const child = tree->getChild(i);
        const QString signature = signalsByTag.value(child->getName());
        if (!signature.isEmpty()) {
            setupSignalHandler(sender, module, windowId, signature, child, tree);
        }
    }
}

bool ORVAScriptSignalHandler::initSignalHandler(QObject* sender, const QString& signalSignature)
{
    // Only the parameter list picks the overload, not the signal's name: "changed( int )" leads to
    // "slot(int)" and "signal(int)". Normalizing removes blanks and const references, as the
    // meta-object lookup compares plain text.
    const QString parameters = signalSignature.mid(signalSignature.indexOf(QLatin1Char('(')));
    const QByteArray signature = QMetaObject::normalizedSignature(signalSignature.toLatin1().constData());
    const QByteArray ownSlot = QMetaObject::normalizedSignature(("slot" + parameters.toLatin1()).constData());
    const QByteArray ownSignal = QMetaObject::normalizedSignature(("signal" + parameters.toLatin1()).constData());

    const int signalIndex = sender->metaObject()->indexOfSignal(signature.constData());
    const int slotIndex = metaObject()->indexOfSlot(ownSlot.constData());
    // The indexes are tested before connecting, as -1 stands for a method that was not found. The
    // "1" in the message is the mark that SLOT() puts before a signature.
    if (signalIndex < 0 || slotIndex < 0 || !QMetaObject::connect(sender, signalIndex, this, slotIndex)) {
        orvaSemanticError(_commandTree) << "could not find signal or slot: " << signalSignature << " or 1"
                                        << QString::fromLatin1(ownSlot);
        return false;
    }
    const QString function = functionOfCommand(_commandTree, _module, _windowId);
    // The "2" is the mark that SIGNAL() puts before a signature, so the context gets the same form
    // of text as from that macro.
    if (_module->scriptContext()->addSignalHandler(this, ('2' + ownSignal).constData(), function)) {
        return true;
    }
    orvaSemanticError(_commandTree) << "could not find scripting function: " << function.toHtmlEscaped();
    // Functions are looked up by their bare name, so "update()" is not found even where "update"
    // exists.
    if (_command.contains(QLatin1Char('('))) {
        orvaSemanticError(_commandTree) << "probably you have to remove the () brackets";
    }
    // The connection was made before the function was looked up. Without this, a handler that
    // failed would still enter and leave the script state at each signal.
    sender->disconnect(this);
    return false;
}

void ORVAScriptSignalHandler::callScript(ORVATree* command, ORVATree* scope, ORVAModule* module, int windowId)
{
    const QString function = functionOfCommand(command, module, windowId);
    if (!module->scriptContext()->hasFunction(function)) {
        orvaSemanticError(command) << "could not find scripting function: " << function.toHtmlEscaped();
        return;
    }
    // The function may delete the module, which turns this pointer null, and there is nothing left
    // to leave then. The tree pointers hold both nodes until leaveScript() has used them.
    const QPointer<ORVAModule> alive(module);
    const ORVATreePtr commandTree(command);
    const ORVATreePtr scopeTree(scope);
    const int token = module->enterScript(command, scope, windowId);
    module->scriptContext()->call(function, {});
    if (alive) {
        module->leaveScript(command, scope, token);
    }
}

QString ORVAScriptSignalHandler::addTmpJavaScriptMethod(
    ORVATree* command, const QString& code, ORVAModule* module, int windowId)
{
    return temporaryFunction(QStringLiteral("js"), command, code, module, windowId, [&code](const QString& name) {
        // A comment at the code's end would swallow the brace.
        const bool mayEndInComment = code.section(QLatin1Char('\n'), -1).contains(QLatin1String("//"));
        // Only the last line decides: "a() // done" gets a line break, "// first\na()" does not. A
        // "//" inside a string there adds a break too, which changes nothing. The function
        // declares no parameters; the code finds a signal's values in the arguments object of
        // JavaScript.
        return QStringLiteral("function %1() {\n%2 };\n").arg(name, mayEndInComment ? code + QLatin1Char('\n') : code);
    });
}

QString
ORVAScriptSignalHandler::addTmpPythonMethod(ORVATree* command, const QString& code, ORVAModule* module, int windowId)
{
    // Of "a()\nb()" only "a()" is kept. The message needs a node to point at, so without a command
    // the rest is dropped silently.
    QString line = code;
    const int lineBreak = code.indexOf(QLatin1Char('\n'));
    if (lineBreak >= 0) {
        line.truncate(lineBreak);
        if (command) {
            orvaSemanticError(command) << "only single line Python expressions are allowed as inline code, only using "
                                          "first line of code";
        }
    }
    return temporaryFunction(QStringLiteral("py"), command, line, module, windowId, [&line](const QString& name) {
        // The body is indented by one blank, and *args accepts however many values the signal has.
        // Name and code go in with a single arg() call, so that a "%1" within the code is left
        // alone.
        return QStringLiteral("def %1(*args):\n %2\n").arg(name, line.trimmed());
    });
}

bool ORVAScriptSignalHandler::findCompleteSignal(
    QObject* object, const QString& name, QString& signature, int& argumentCount)
{
    const QByteArray begin = QMetaObject::normalizedSignature(name.toLatin1().constData());
    const QMetaObject* const meta = object->metaObject();
    // The index starts with the methods of the base classes, so an inherited signal wins over one
    // of the class itself. The name "destroyed" finds "destroyed(QObject*)" with one argument, as
    // it is listed before the form without arguments. A name that is merely the start of a longer
    // one matches as well.
    for (int i = 0; i < meta->methodCount(); ++i) {
        const QMetaMethod method = meta->method(i);
        if (method.methodType() == QMetaMethod::Signal && method.methodSignature().startsWith(begin)) {
            signature = QString::fromLatin1(method.methodSignature());
            argumentCount = method.parameterCount();
            return true;
        }
    }
    signature.clear();
    argumentCount = 0;
    return false;
}

// --- firing ----------------------------------------------------------------------------------------------------------

/// Brackets one run of the command. The command may delete its module, and with the sender this handler.
class ORVAScriptSignalHandler::Bracket
{
public:
    // Copies what leaving needs, because the handler may be gone by then. Without a module nothing
    // is entered; the token is -1 and the destructor does nothing.
    explicit Bracket(ORVAScriptSignalHandler* handler)
        : _module(handler->_module), _command(handler->_commandTree), _scope(handler->_scopeTree),
          _token(_module ? _module->enterScript(_command, _scope, handler->_windowId) : -1)
    {
    }
    ~Bracket()
    {
        if (_module) {
            _module->leaveScript(_command, _scope, _token);
        }
    }
    Bracket(const Bracket&) = delete;
    Bracket& operator=(const Bracket&) = delete;

private:
    // Members are initialized in this order, and the token's initializer uses the three before it,
    // so it has to stay last.
    QPointer<ORVAModule> _module;
    ORVATreePtr _command;
    ORVATreePtr _scope;
    int _token;
};

void ORVAScriptSignalHandler::slot()
{
    // The bracket needs a name: an unnamed one would end with its own statement, before the signal
    // is emitted. The other overloads work in the same way.
    const Bracket running(this);
    emit signal();
}

void ORVAScriptSignalHandler::slot(int s)
{
    const Bracket running(this);
    emit signal(s);
}

void ORVAScriptSignalHandler::slot(const QString& s)
{
    const Bracket running(this);
    emit signal(s);
}

// The declared type counts, not the object's class: a signal that declares a QObject* arrives here
// even when it carries an ORVAField.
void ORVAScriptSignalHandler::slot(QObject* obj)
{
    const Bracket running(this);
    emit signal(obj);
}

void ORVAScriptSignalHandler::slot(ORVAField* field)
{
    const Bracket running(this);
    emit signal(field);
}

void ORVAScriptSignalHandler::slot(ORVAScriptListViewItem* item)
{
    const Bracket running(this);
    emit signal(item);
}

void ORVAScriptSignalHandler::slot(ORVAScriptListViewItem* item, int v)
{
    const Bracket running(this);
    emit signal(item, v);
}

// Bound to signals whose normalized list is "(int,ORVAScriptListViewItem*,QPoint,int)"; the order
// of the parameters has to agree too.
void ORVAScriptSignalHandler::slot(int button, ORVAScriptListViewItem* item, const QPoint& position, int column)
{
    const Bracket running(this);
    emit signal(button, item, position, column);
}

void ORVAScriptSignalHandler::slot(ORVAScriptListViewItem* item, int v, const QString& s)
{
    const Bracket running(this);
    emit signal(item, v, s);
}

void ORVAScriptSignalHandler::slot(const QStringList& l)
{
    const Bracket running(this);
    emit signal(l);
}

// Takes signals that declare a QVariant. It is no fallback for other types: a signal with a double
// finds no slot, since the lookup does not convert.
void ORVAScriptSignalHandler::slot(const QVariant& v)
{
    const Bracket running(this);
    emit signal(v);
}

void ORVAScriptSignalHandler::slot(const QStringList& l, const QString& s)
{
    const Bracket running(this);
    emit signal(l, s);
}

void ORVAScriptSignalHandler::slot(int idx, const QString& s)
{
    const Bracket running(this);
    emit signal(idx, s);
}

void ORVAScriptSignalHandler::slot(ORVAScriptProcess* item)
{
    const Bracket running(this);
    emit signal(item);
}

void ORVAScriptSignalHandler::slot(ORVAWidgetControl* item)
{
    const Bracket running(this);
    emit signal(item);
}

#include "moc_ORVAScriptSignalHandler.cpp"
