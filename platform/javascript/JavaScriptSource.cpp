#include "JavaScriptSource.h"

#include <private/qqmljsast_p.h>
#include <private/qqmljsastvisitor_p.h>
#include <private/qqmljsengine_p.h>
#include <private/qqmljslexer_p.h>
#include <private/qqmljsparser_p.h>

#include <set>

namespace {

namespace Syntax = QQmlJS::AST;
using Declarations = QVector<JavaScriptSource::Declaration>;

/// Finds the positions behind the keyword of every "throw" statement.
class ThrowFinder : public Syntax::Visitor
{
public:
    using Syntax::Visitor::visit;
    bool visit(Syntax::ThrowStatement* statement) override
    {
        positions.insert(int(statement->throwToken.end()));
        return true;
    }
    /// What is thrown that deep has no place.
    void throwRecursionDepthError() override {}

    std::set<int> positions;
};

void addDeclarations(Syntax::Node* statement, Declarations& declarations)
{
    const int line = int(statement->firstSourceLocation().startLine) - 1;
    if (const auto* function = Syntax::cast<Syntax::FunctionDeclaration*>(statement)) {
        declarations.append({function->name.toString(), line, false});
    } else if (const auto* definition = Syntax::cast<Syntax::ClassDeclaration*>(statement)) {
        declarations.append({definition->name.toString(), line, true});
    } else if (const auto* variables = Syntax::cast<Syntax::VariableStatement*>(statement)) {
        Syntax::BoundNames names;
        for (auto* entry = variables->declarations; entry; entry = entry->next) {
            if (entry->declaration->isLexicallyScoped()) {
                entry->declaration->boundNames(&names);
            }
        }
        for (const Syntax::BoundName& name : qAsConst(names)) {
            declarations.append({name.id, line, true});
        }
    }
}

} // namespace

// Only the engine's own parser knows for sure what is a declaration, a division or a regular expression to the engine.
JavaScriptSource::JavaScriptSource(const QString& code)
{
    QQmlJS::Engine memory;
    QQmlJS::Lexer lexer(&memory);
    lexer.setCode(code, 1, false);
    QQmlJS::Parser parser(&memory);
    if (!parser.parseProgram()) {
        // The engine is to complain of it as it stands.
        _preparedCode = code;
        return;
    }
    ThrowFinder throws;
    if (auto* const program = Syntax::cast<Syntax::Program*>(parser.rootNode())) {
        program->accept(&throws);
        for (auto* entry = program->statements; entry; entry = entry->next) {
            addDeclarations(entry->statement, _declarations);
        }
    }

    int copied = 0;
    for (const int position : throws.positions) {
        _preparedCode += code.midRef(copied, position - copied) + QLatin1String(" __thrown =");
        copied = position;
    }
    // As a declaration, the call leaves the value of the script's last statement alone.
    _preparedCode += code.midRef(copied) + QLatin1String("\n;let __end = __ended([");
    for (const Declaration& declaration : qAsConst(_declarations)) {
        if (declaration.isLexical) {
            _preparedCode += QStringLiteral("['%1', () => %1, __value => { %1 = __value; }], ").arg(declaration.name);
        }
    }
    _preparedCode += QLatin1String("]);");
}
