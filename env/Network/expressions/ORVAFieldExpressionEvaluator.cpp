#include "ORVAFieldExpressionEvaluator.h"

#include "ORVABoolField.h"
#include "ORVAFieldExpressionTokenizer.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"

#include <QRegularExpression>

/// One operand or operator. A negated node gives the opposite of its truth value.
class ORVAFieldExpressionNode
{
public:
    virtual ~ORVAFieldExpressionNode() = default;

    QVariant result() const { return _negated ? QVariant(!value().toBool()) : value(); }
    void negate() { _negated = !_negated; }
    virtual const QRegularExpression* regularExpression() const { return nullptr; }

protected:
    virtual QVariant value() const = 0;

private:
    bool _negated = false;
};

namespace {

using Node = std::unique_ptr<ORVAFieldExpressionNode>;
using Token = ORVAFieldExpressionTokenizer;

class ConstantNode : public ORVAFieldExpressionNode
{
public:
    explicit ConstantNode(const QVariant& value) : _value(value) {}

protected:
    QVariant value() const override { return _value; }

private:
    /// A text or a number.
    QVariant _value;
};

class FieldNode : public ORVAFieldExpressionNode
{
public:
    explicit FieldNode(ORVAField* field) : _field(field) {}

protected:
    QVariant value() const override
    {
        if (!_field) {
            return false;
        }
        auto* boolField = qobject_cast<ORVABoolField*>(_field);
        return boolField ? QVariant(boolField->value()) : QVariant(_field->stringValue());
    }

private:
    QPointer<ORVAField> _field;
};

class RegularExpressionNode : public ORVAFieldExpressionNode
{
public:
    explicit RegularExpressionNode(const QString& token)
    {
        QString pattern = token.mid(1);
        if (pattern.endsWith(QLatin1String("/i"))) {
            pattern.chop(2);
            _expression.setPatternOptions(QRegularExpression::CaseInsensitiveOption);
        } else if (pattern.endsWith(QLatin1Char('/'))) {
            pattern.chop(1);
        }
        _expression.setPattern(pattern);
    }
    const QRegularExpression* regularExpression() const override { return &_expression; }

protected:
    QVariant value() const override { return false; }

private:
    QRegularExpression _expression;
};

class OperatorNode : public ORVAFieldExpressionNode
{
public:
    OperatorNode(Token::Kind kind, Node left, Node right)
        : _kind(kind), _left(std::move(left)), _right(std::move(right))
    {
    }

protected:
    QVariant value() const override
    {
        switch (_kind) {
        case Token::And:
            return _left->result().toBool() && _right->result().toBool();
        case Token::Or:
            return _left->result().toBool() || _right->result().toBool();
        case Token::NotEqual:
            return !isEqual();
        default:
            return isEqual();
        }
    }

private:
    bool isEqual() const
    {
        const QVariant left = _left->result();
        const QVariant right = _right->result();
        if (left.type() == QVariant::Bool) {
            return left.toBool() == right.toBool();
        }
        if (const QRegularExpression* expression = _right->regularExpression()) {
            return expression->match(left.toString()).hasMatch();
        }
        if (left.type() == QVariant::Double || right.type() == QVariant::Double) {
            bool leftIsNumber = false;
            bool rightIsNumber = false;
            const bool equal = left.toDouble(&leftIsNumber) == right.toDouble(&rightIsNumber);
            return equal && leftIsNumber && rightIsNumber;
        }
        return left.toString() == right.toString();
    }

    Token::Kind _kind;
    Node _left;
    Node _right;
};

/// Recursive descent. A null node means that an error was reported.
class ExpressionParser
{
public:
    ExpressionParser(ORVAFieldExpressionEvaluator* evaluator, ORVATree* tree, ORVAModule* module)
        : _evaluator(evaluator), _tree(tree), _module(module), _token(tree->getValue())
    {
    }

    Node parseAll()
    {
        Node root = parseLogical();
        if (root && _token.kind() != Token::End) {
            reportUnexpected();
        }
        return root;
    }

private:
    static constexpr int maximumDepth = 200;

    void report(const QString& message) { orvaSemanticError(_tree).escaped(message); }
    void reportUnexpected() { report(QStringLiteral("unexpected token ") + _token.toString()); }

    /// The operand after an operator.
    Node parseRight(Node (ExpressionParser::*parse)())
    {
        const QString name = _token.toString();
        _token.next();
        Node right = (this->*parse)();
        if (!right) {
            report(QStringLiteral("missing statement after ") + name);
        }
        return right;
    }

    Node parseLogical()
    {
        Node left = parseComparison();
        while (left && (_token.kind() == Token::And || _token.kind() == Token::Or)) {
            const Token::Kind kind = _token.kind();
            Node right = parseRight(&ExpressionParser::parseComparison);
            if (!right) {
                return nullptr;
            }
            left = std::make_unique<OperatorNode>(kind, std::move(left), std::move(right));
        }
        return left;
    }

    Node parseComparison()
    {
        Node left = parseOperand();
        if (!left || (_token.kind() != Token::Equal && _token.kind() != Token::NotEqual)) {
            return left;
        }
        const Token::Kind kind = _token.kind();
        Node right = parseRight(&ExpressionParser::parseOperand);
        return right ? std::make_unique<OperatorNode>(kind, std::move(left), std::move(right)) : nullptr;
    }

    Node parseOperand()
    {
        bool negated = false;
        while (_token.kind() == Token::Not) {
            negated = !negated;
            _token.next();
        }
        Node operand = _token.kind() == Token::Open ? parseBrace() : parseSimple();
        if (operand && negated && !operand->regularExpression()) {
            operand->negate();
        }
        return operand;
    }

    Node parseBrace()
    {
        if (_depth == maximumDepth) {
            report(QStringLiteral("expression is nested too deeply"));
            return nullptr;
        }
        _token.next();
        ++_depth;
        Node inner = parseLogical();
        --_depth;
        if (!inner) {
            report(QStringLiteral("missing expression after ("));
        }
        if (_token.kind() != Token::Close) {
            report(QStringLiteral("missing close brace"));
            return nullptr;
        }
        _token.next();
        return inner;
    }

    Node parseSimple()
    {
        const QString text = _token.text();
        Node node;
        switch (_token.kind()) {
        case Token::Field:
            node = makeFieldNode(text);
            break;
        case Token::String:
            node = std::make_unique<ConstantNode>(text);
            break;
        case Token::RegularExpression:
            node = std::make_unique<RegularExpressionNode>(text);
            if (!node->regularExpression()->isValid()) {
                report(QStringLiteral("invalid regular expression ") + text);
            }
            break;
        default:
            reportUnexpected();
            return nullptr;
        }
        _token.next();
        return node;
    }

    Node makeFieldNode(const QString& name)
    {
        // Numbers are no field names, but one could be; then the field is meant.
        bool isNumber = false;
        const double number = name.toDouble(&isNumber);
        ORVAField* field = isNumber ? _module->lookupField(name) : _module->lookupField(name, _tree);
        if (field) {
            _evaluator->addDependencyField(field);
        } else if (isNumber) {
            return std::make_unique<ConstantNode>(number);
        } else {
            report(QStringLiteral("field not found ") + name);
        }
        return std::make_unique<FieldNode>(field);
    }

    ORVAFieldExpressionEvaluator* _evaluator;
    ORVATree* _tree;
    ORVAModule* _module;
    ORVAFieldExpressionTokenizer _token;
    int _depth = 0;
};

} // namespace

ORVAFieldExpressionEvaluator::ORVAFieldExpressionEvaluator(QObject* parent, ORVATree* tree, ORVAModule* module)
    : QObject(parent), _tree(tree)
{
    _root = ExpressionParser(this, tree, module).parseAll();
}

ORVAFieldExpressionEvaluator::~ORVAFieldExpressionEvaluator() = default;

QVariant ORVAFieldExpressionEvaluator::evaluate()
{
    if (!_root) {
        return {};
    }
    const QVariant result = _root->result();
    const QPointer<ORVAFieldExpressionEvaluator> alive = this;
    emit resultChanged(result.toBool());
    if (alive) {
        emit resultChanged(result);
    }
    return result;
}

void ORVAFieldExpressionEvaluator::addDependencyField(ORVAField* f)
{
    if (!_dependencyFields.contains(f)) {
        _observer.observe(f, [this] { evaluate(); });
        _dependencyFields.append(f);
    }
}

#include "moc_ORVAFieldExpressionEvaluator.cpp"
