/*
 * Builds a tree of nodes from text. The public parse methods settle the encoding and lead to
 * parseText, whose loop pulls tokens from an Input and hands strings to parseDirective or
 * parseEntry. New nodes are appended to _scope; an opening brace makes the newest node the scope,
 * and its closing brace restores the previous one from _outerScopes. _blocks records what the open
 * braces belong to, and while _skippedBlocks is above zero the text is still read but makes no
 * nodes. An include runs a second parser on the current scope. Errors are counted, and reading
 * goes on until too many errors or too deep nesting stop it.
 */
#include "ORVAODLParser.h"

#include "ORVABasics.h"
#include "ORVAEncodings.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVANameCache.h"
#include "ORVAodlFileRead.h"
#include "ORVAODLScanner.h"
#include "ORVAUtils.h"
#include "ORVAVerboseTree.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QLocale>

#include <algorithm>
#include <climits>

namespace {

using Token = ORVAODLToken;

// Compared with the number of files open at once, which includes the outermost one if it was
// parsed by its path.
constexpr int maximumIncludes = 64;
constexpr char byteOrderMark[] = "\xEF\xBB\xBF";

// Matched exactly and with case. Another word that begins with "#" is parsed as an ordinary tag.
const QStringList& directives()
{
    static const QStringList words{QStringLiteral("#if"),    QStringLiteral("#ifdef"),  QStringLiteral("#ifndef"),
                                   QStringLiteral("#ifset"), QStringLiteral("#ifnset"), QStringLiteral("#include"),
                                   QStringLiteral("#echo"),  QStringLiteral("#abort")};
    return words;
}

bool hasByteOrderMark(const char* begin, const char* end)
{
    return end - begin >= 3 && std::memcmp(begin, byteOrderMark, 3) == 0;
}

/// The first line of a file may be "// ODL v1 latin1" or "// ODL v1 utf8". Nothing without such a line.
std::optional<bool> declaresUtf8(const char* begin, const char* end)
{
    // Nine is the length of "// ODL v1". The search for the line end stops after 80 bytes, so a
    // longer first line is cut there.
    constexpr int shortestHeader = 9;
    constexpr int longestHeader = 80;
    if (end - begin < shortestHeader || begin[0] != '/' || begin[1] != '/') {
        return std::nullopt;
    }
    const char* const lineEnd = std::find(begin, std::min(begin + longestHeader, end), '\n');
    // The carriage return has to go, or a file with CRLF line ends would declare the encoding
    // "utf8\r". value() below gives an empty string for a missing word, so the number of words
    // needs no check.
    const QStringList words = QString::fromLatin1(begin + 2, static_cast<int>(lineEnd - begin) - 2)
                                  .remove(QLatin1Char('\r'))
                                  .split(QLatin1Char(' '), Qt::SkipEmptyParts);
    if (words.value(0).toLower() != QLatin1String("odl")) {
        return std::nullopt;
    }
    if (words.value(1).toLower() != QLatin1String("v1")) {
        // This prints a message but does not raise _numErrors, so the parse can still succeed.
        orvaError("ORVAODL").escaped(QLatin1String("unkown odl version ") + words.value(1)) << ", using v1";
        return false;
    }
    const QString encoding = words.value(2).toLower();
    if (encoding != QLatin1String("utf8") && encoding != QLatin1String("latin1")) {
        orvaError("ORVAODL").escaped(QLatin1String("unkown encoding ") + words.value(2)) << ", using latin1";
    }
    return encoding == QLatin1String("utf8");
}

// A declared encoding wins over what the bytes look like. Without one, the text is UTF-8 only if
// it has a byte beyond ASCII and decodes from there on. Pure ASCII reads the same either way and
// takes the Latin-1 path.
bool isUtf8(const char* begin, const char* end)
{
    if (const std::optional<bool> declared = declaresUtf8(begin, end)) {
        return *declared;
    }
    const char* const beyondAscii = std::find_if(begin, end, [](char byte) { return byte & 0x80; });
    return beyondAscii != end && orvaDecodeUtf8(beyondAscii, static_cast<int>(end - beyondAscii));
}

// An operator other than these six makes the condition false and reports no error.
template <class Value> bool compareOperands(const Value& left, const QString& comparison, const Value& right)
{
    if (comparison == QLatin1String("==")) {
        return left == right;
    }
    if (comparison == QLatin1String("!=")) {
        return left != right;
    }
    if (comparison == QLatin1String("<")) {
        return left < right;
    }
    if (comparison == QLatin1String("<=")) {
        return left <= right;
    }
    if (comparison == QLatin1String(">")) {
        return left > right;
    }
    return comparison == QLatin1String(">=") && left >= right;
}

} // namespace

/// One text being parsed, with its encoding.
class ORVAODLParser::Input
{
public:
    // Tokens point into the bytes between begin and end, so these must outlive the Input. The
    // callers keep them in a local QByteArray.
    Input(const char* begin, const char* end, bool utf8) : _scanner(begin, end), _utf8(utf8) {}

    Token next()
    {
        const Token token = _scanner.next();
        if (token.kind == Token::String) {
            // Kept for error messages, which name the last string even when the token that fails
            // is a brace or an equal sign.
            _lastString = token;
        }
        return token;
    }
    ORVAODLScanner::Mark mark() const { return _scanner.mark(); }
    void goBack(const ORVAODLScanner::Mark& mark) { _scanner.goBack(mark); }
    int line() const { return _scanner.line(); }
    QString lastString() const { return text(_lastString); }

    QString text(const Token& token) const
    {
        if (!_utf8) {
            return QString::fromLatin1(token.text, token.size);
        }
        // The decoder takes a byte order mark at the beginning for no part of the text.
        const bool mark = hasByteOrderMark(token.text, token.text + token.size);
        const QString decoded = QString::fromUtf8(token.text, token.size);
        return mark ? QChar(QChar::ByteOrderMark) + decoded : decoded;
    }

    /// The interned name; "Name<anything>" is a Name.
    const QString* name(const Token& token)
    {
        return _names.find(token.text, static_cast<size_t>(token.size), [&] {
            const QString name = text(token);
            // Cuts at the first "<", so "A<B<C>>" gives "A". A name that lacks either the "<" or
            // the final ">" stays whole.
            const int suffix = name.endsWith(QLatin1Char('>')) ? name.indexOf(QLatin1Char('<')) : -1;
            return suffix < 0 ? name : name.left(suffix);
        });
    }

private:
    ORVAODLScanner _scanner;
    bool _utf8;
    Token _lastString;
    ORVANameCache _names;
};

ORVAODLParser::ORVAODLParser(int mode) : ORVAODLParser(new ORVATree(QStringLiteral("root")), mode) {}

ORVAODLParser::ORVAODLParser(ORVATree* root, int mode)
    // 5 and 6 are the modes 1 and 2 of included files.
    : _expandVariables(mode != KeepVariables && mode != 6), _root(root), _source(ORVATree::noSource())
{
    // Points _scope at the root; makeNode appends through it.
    restart();
    if (_expandVariables) {
        // These come before the callback in variable(), so a callback cannot replace them.
        _variables.insert(QStringLiteral("HOME"), orvaGetHomeDirPath());
        _variables.insert(QStringLiteral("OS"), QStringLiteral("Linux"));
    }
}

ORVAODLParser::ORVAODLParser(const ORVAODLParser& includer, ORVATree* scope)
    : _expandVariables(includer._expandVariables), _lookupVariable(includer._lookupVariable),
      _lookupUserData(includer._lookupUserData), _variables(includer._variables), _root(scope),
      _outerDepth(includer._outerDepth + static_cast<int>(includer._outerScopes.size())), _source(includer._source),
      _openFiles(includer._openFiles)
{
    // The root is the includer's scope here, so included nodes land where the directive stands.
    // _blocks starts empty, which keeps a surplus "}" in the included file from closing a block of
    // the includer. _outerDepth carries the nesting on: an include below three open nodes of the
    // outermost file starts at depth 3.
    restart();
}

ORVAODLParser::~ORVAODLParser() = default;

void ORVAODLParser::clear()
{
    // Has to come before restart(), which copies _root to _scope. Options, callback and variables
    // survive a clear().
    _root = new ORVATree(QStringLiteral("root"));
    restart();
    _numErrors = 0;
    _error.clear();
    _errorMessage.clear();
    _errorFile.clear();
    _errorLine = 0;
}

// These members change together: _outerScopes has one entry for each Tag in _blocks, and
// _skippedBlocks is the number of Skipped entries. Nodes already appended stay in the tree.
void ORVAODLParser::restart()
{
    _scope = _root;
    _current = nullptr;
    _outerScopes.clear();
    _blocks.clear();
    _skippedBlocks = 0;
}

void ORVAODLParser::setLookupVariableCB(LookupVariableCB callback, void* userData)
{
    _lookupVariable = callback;
    _lookupUserData = userData;
}

bool ORVAODLParser::parseORVAODL(const QString& path, const QString& stripPrefix, bool reset)
{
    const QString file = ORVAUtils::cleanupPath(path);
    // Without reset, an empty stripPrefix keeps the prefix of an earlier call.
    if (reset) {
        _stripPrefix.clear();
    }
    if (!stripPrefix.isEmpty()) {
        _stripPrefix = stripPrefix;
    }
    const QString absolutePath = QFileInfo(file).absoluteFilePath();
    QString sourceFile = ORVAFile::exists(file) ? absolutePath : file;
    // The prefix is cut as plain text: "/opt/app/" turns "/opt/app/lib/a.def" into "lib/a.def",
    // while "/opt/app" would leave "/lib/a.def".
    if (!_stripPrefix.isEmpty() && sourceFile.startsWith(_stripPrefix)) {
        sourceFile.remove(0, _stripPrefix.size());
    }
    _source = new ORVATree::Source(sourceFile);
    // Becomes the value of "$(LOCAL)" for this file.
    _localDirectory = file.contains(QLatin1Char('/')) ? orvaStringRemoveLastPathComponent(file) : QStringLiteral(".");
    _errorFile = file;

    ORVAodlFileRead reader;
    if (!reader.readFile(file)) {
        recordError(QStringLiteral("file could not be read"), 1, 1);
        return false;
    }
    // Absolute, so that include() recognizes the file however its path is written. It is removed
    // whatever the result, or a later include of the same file would be taken for a cycle.
    _openFiles.append(absolutePath);
    const bool result = parseORVAODL(reader, reset);
    _openFiles.removeLast();
    return result;
}

bool ORVAODLParser::parseORVAODL(const ORVAodlFileRead& reader, bool reset)
{
    if (reset) {
        restart();
    }
    // This copy keeps the bytes alive while tokens point into them.
    const QByteArray bytes = reader.data();
    // Parsing starts at the reader's position, and the byte order mark and the header line are
    // looked for there too.
    const char* const begin = bytes.constData() + reader.tell();
    const char* const end = bytes.constData() + bytes.size();
    const bool mark = hasByteOrderMark(begin, end);
    // A byte order mark settles the encoding without a look at the header. It is stepped over
    // because the scanner would make it part of the first word.
    return parseText(mark ? begin + 3 : begin, end, mark || isUtf8(begin, end));
}

bool ORVAODLParser::parseORVAODLString(const QString& text, bool reset)
{
    if (reset) {
        restart();
    }
    _errorFile = QStringLiteral("<unknown file>");
    const bool isLatin1 = orvaFitsLatin1(text);
    const QByteArray bytes = isLatin1 ? text.toLatin1() : text.toUtf8();
    const char* const begin = bytes.constData();
    const char* const end = begin + bytes.size();
    const bool mark = hasByteOrderMark(begin, end);
    // The text of a UTF-8 file is often handed over with one character for each byte.
    const bool isUtf8File = (mark || declaresUtf8(begin, end).value_or(false)) && orvaDecodeUtf8(begin, bytes.size());
    // Characters beyond Latin-1 force UTF-8 bytes. Otherwise each character is one byte, and a
    // mark or header must ask for decoding: below "// ODL v1 utf8" the characters U+00C3 U+00BC
    // become the single U+00FC, without the header they stay two.
    return parseText(mark ? begin + 3 : begin, end, !isLatin1 || isUtf8File);
}

bool ORVAODLParser::parseText(const char* begin, const char* end, bool utf8)
{
    // Keeps a "{" at the start of this text from opening a node of the previous parse.
    _current = nullptr;
    Input input(begin, end, utf8);
    // False means that the parse was stopped early, so braces still open are not worth a further
    // error.
    if (!parseEntries(input)) {
        return false;
    }
    if (!_outerScopes.empty()) {
        fail(input, QStringLiteral("Missing %1 close-brace(s) at end of file").arg(_outerScopes.size()));
    }
    return _numErrors == 0;
}

// Returns false only when the parse has to stop. After an ordinary error the loop goes on with the
// next token, so one run can report several.
bool ORVAODLParser::parseEntries(Input& input)
{
    while (true) {
        const Token token = input.next();
        bool goOn = true;
        switch (token.kind) {
        case Token::End:
            return true;
        case Token::OpenBrace:
            goOn = openBlock(input);
            break;
        case Token::CloseBrace:
            goOn = closeBlock(input);
            break;
        case Token::Equal:
            goOn = fail(input, QLatin1String("Unexpected Equal char after token: ") + input.lastString());
            break;
        case Token::String:
            // The test of the first byte spares most tags the conversion and the list search.
            // Quotes are gone from a token by now, so a quoted "#if" is a directive as well.
            if (!_keepConditions && token.size > 0 && token.text[0] == '#' &&
                directives().contains(input.text(token))) {
                goOn = parseDirective(input, input.text(token));
            } else {
                goOn = parseEntry(input, token);
            }
            break;
        }
        if (!goOn) {
            return false;
        }
    }
}

// Accepts "tag = value", "tag {" and "tag value {". A block after "tag = value" is opened by the
// loop in parseEntries, which finds the new node in _current.
bool ORVAODLParser::parseEntry(Input& input, const Token& tag)
{
    const ORVAODLScanner::Mark afterTag = input.mark();
    const Token token = input.next();
    switch (token.kind) {
    case Token::End:
        return fail(input, QLatin1String("Reached end of file too early after token: ") + input.lastString());

    case Token::CloseBrace: {
        const bool goOn = fail(input, QLatin1String("Unexpected close brace after token: ") + input.lastString());
        // The brace is read again by parseEntries, so it still closes its block.
        input.goBack(afterTag);
        return goOn;
    }
    case Token::OpenBrace:
        // The brace is passed as the value; the scanner gives such a token a line but no text.
        makeNode(input, tag, token);
        return openBlock(input);

    case Token::Equal: {
        const ORVAODLScanner::Mark afterEqual = input.mark();
        const Token value = input.next();
        if (value.kind == Token::String) {
            makeNode(input, tag, value);
            return true;
        }
        const bool goOn = fail(input, QStringLiteral("Expected a string after '=' token"));
        // Whatever stands in the value's place is read again. For "a = }" the node "a" is still
        // made, and the brace then closes the surrounding block.
        input.goBack(afterEqual);
        makeNode(input, tag, value);
        return goOn;
    }
    case Token::String:
        break;
    }

    // Two strings in a row are valid only before a "{". Otherwise the second one is read again as
    // a tag: "a b = 1" reports an error at "a" and then makes the node "b" with the value "1".
    if (input.next().kind == Token::OpenBrace) {
        makeNode(input, tag, token);
        return openBlock(input);
    }
    const bool goOn = fail(
        input,
        QStringLiteral("Missing a '=' between '") + input.text(tag) + QLatin1Char(' ') + input.text(token) +
            QLatin1String("' or missing an opening '{'."),
        tag.line);
    input.goBack(afterTag);
    return goOn;
}

void ORVAODLParser::makeNode(Input& input, const Token& tag, const Token& value)
{
    // Skipped text is still checked for syntax by the callers; only the node is left out.
    if (skipping()) {
        return;
    }
    QString text = input.text(value);
    const QString written = _keepUnresolved ? text : QString();
    // The search for "$" spares values without one the call. resolveVar may get the same string
    // twice because it writes its output last.
    if (_expandVariables && std::memchr(value.text, '$', static_cast<size_t>(value.size))) {
        resolveVar(text, text);
    }
    const QString* const name = input.name(tag);
    if (_keepUnresolved) {
        _current = new ORVAVerboseTree(name, QString(), _source, tag.line);
        _current->setValue(text, written);
    } else {
        _current = new ORVATree(name, std::move(text), _source, tag.line);
    }
    _current->setValueLineOffset(static_cast<uint16_t>(std::min(value.line - tag.line, UINT16_MAX)));
    _scope->append(_current);
}

bool ORVAODLParser::openBlock(const Input& input)
{
    // Every brace in skipped text gets an entry, so that the "}" of an inner block does not end
    // the skipping too early.
    if (skipping()) {
        _blocks.push_back(Block::Skipped);
        ++_skippedBlocks;
        return true;
    }
    if (!_current) {
        return fail(input, QLatin1String("Unexpected Open-Brace after token: ") + input.lastString());
    }
    // Levels of the including files count as well. This stops the parse at once, however few
    // errors there were.
    if (_outerDepth + static_cast<int>(_outerScopes.size()) >= ORVATree::maximumDepth) {
        fail(input, QStringLiteral("More than %1 open braces, stopped parsing").arg(ORVATree::maximumDepth));
        return false;
    }
    _blocks.push_back(Block::Tag);
    _outerScopes.push_back(_scope);
    _scope = _current;
    _current = nullptr;
    return true;
}

bool ORVAODLParser::closeBlock(const Input& input)
{
    if (_blocks.empty()) {
        return fail(input, QLatin1String("Unexpected Close-Brace after token: ") + input.lastString());
    }
    const Block block = _blocks.back();
    _blocks.pop_back();
    // An Active block changes neither the scope nor the count, because the nodes of a true
    // condition go straight into the surrounding scope.
    if (block == Block::Skipped) {
        --_skippedBlocks;
    } else if (block == Block::Tag) {
        _scope = _outerScopes.back();
        _outerScopes.pop_back();
    }
    return true;
}

bool ORVAODLParser::parseDirective(Input& input, const QString& word)
{
    const bool opensBlock = word.startsWith(QLatin1String("#if"));
    const Token token = input.next();
    // Checked in skipped text too, since the brace of a nested condition needs its entry in
    // _blocks. The brace is read only after a valid argument.
    if (token.kind != Token::String || (opensBlock && input.next().kind != Token::OpenBrace)) {
        return fail(input, QStringLiteral("Incomplete %1-statement").arg(word));
    }
    const QString argument = input.text(token);
    if (opensBlock) {
        // Inside skipped text the condition is not evaluated, so the lookup callback is not called
        // for it. The block counts as skipped even if its condition would hold.
        const bool active = !skipping() && isConditionTrue(word, argument);
        _blocks.push_back(active ? Block::Active : Block::Skipped);
        _skippedBlocks += !active;
        return true;
    }
    if (skipping()) {
        return true;
    }
    QString text;
    // With KeepVariables the argument stays as written, references included.
    resolveVar(argument, text);
    if (word == QLatin1String("#include")) {
        return include(input, text);
    }
    if (word == QLatin1String("#abort")) {
        orvaSemanticError(_scope) << text;
        // Counted like other errors, so the parse returns false in the end.
        return fail(input, QLatin1String("#aborted ") + text);
    }
    // Only "#echo" gets here. The message carries the file and line of the enclosing node, not
    // those of the directive.
    ORVAMessage(1, "ORVASemanticInfo:", "", _scope->getFile().toUtf8(), _scope->getLine())
        << orvaValString(_scope->getName() + QLatin1Char(' ') + _scope->getValue()) << " : " << text;
    return true;
}

bool ORVAODLParser::isConditionTrue(const QString& word, const QString& argument) const
{
    if (word == QLatin1String("#if")) {
        return resolveIf(argument);
    }
    // The ending picks the test and "#ifn" negates it: "#ifnset" does not end with "def", so it is
    // the opposite of resolveIfSet.
    const bool holds = word.endsWith(QLatin1String("def")) ? resolveIfdef(argument) : resolveIfSet(argument);
    return word.startsWith(QLatin1String("#ifn")) ? !holds : holds;
}

bool ORVAODLParser::include(const Input& input, const QString& path)
{
    // Needs its own check, because parseORVAODL takes a missing file for an empty one.
    if (!ORVAFile::exists(path)) {
        return fail(input, QLatin1String("include file not found: ") + path);
    }
    const bool isOpen = _openFiles.contains(QFileInfo(ORVAUtils::cleanupPath(path)).absoluteFilePath());
    if (isOpen || _openFiles.size() >= maximumIncludes) {
        // The specific message comes second, so that getErrorMsg() returns it. It is left out if
        // the first one already exceeds the limit.
        return fail(input, QStringLiteral("error in included file")) &&
               fail(input, QLatin1String(isOpen ? "file includes itself: " : "too many nested includes: ") + path);
    }
    // The included file has its own error count; however many errors it has, they add one here.
    return ORVAODLParser(*this, _scope).parseORVAODL(path, QString(), false) ||
           fail(input, QStringLiteral("error in included file"));
}

bool ORVAODLParser::fail(const Input& input, const QString& message, int line)
{
    recordError(message, input.line(), line > 0 ? line : input.line());
    // With a maximum of 50, errors 1 to 50 let the parse go on. The 51st stops it, and the message
    // below is counted as the 52nd.
    if (_numErrors <= _maxErrors) {
        return true;
    }
    recordError(QStringLiteral("too many errors, stopped parsing"), input.line(), input.line());
    return false;
}

void ORVAODLParser::recordError(const QString& message, int currentLine, int line)
{
    ++_numErrors;
    // Holds the line the scanner has reached, while _errorLine and the printed message use the
    // line given, which may be that of an earlier tag.
    _error = QStringLiteral("%1(%2):").arg(_errorFile).arg(currentLine) + message;
    _errorMessage = message;
    _errorLine = line;
    ORVAMessage(1, "ORVAParserError: ", "", _errorFile.toUtf8(), line).escaped(message);
}

// Works in one pass over the input, so references inside an inserted value are not expanded. With
// X as "1", "a$(X)b" is found at 1 and closed at 4, the name is the one character at 3, and the
// result is "a1b".
bool ORVAODLParser::resolveVar(const QString& in, QString& out) const
{
    const QLatin1String opening("$(");
    int at = _expandVariables ? in.indexOf(opening) : -1;
    if (at < 0) {
        out = in;
        return false;
    }
    QString result = in.left(at);
    while (at >= 0) {
        const int closing = in.indexOf(QLatin1Char(')'), at);
        if (closing < 0) {
            // Without a closing parenthesis the rest is copied as it stands.
            result += in.midRef(at);
            break;
        }
        const QString name = in.mid(at + opening.size(), closing - at - opening.size());
        QString value;
        result += variable(name, value) ? value : in.mid(at, closing + 1 - at);
        at = in.indexOf(opening, closing + 1);
        // Copies the text up to the next reference; a length of -1 takes all that is left.
        result += in.midRef(closing + 1, at < 0 ? -1 : at - closing - 1);
    }
    out = result;
    return true;
}

bool ORVAODLParser::variable(const QString& name, QString& value) const
{
    const auto own = _variables.constFind(name);
    if (own != _variables.constEnd()) {
        value = *own;
        return true;
    }
    if (name == QLatin1String("DATE")) {
        // Taken anew for each reference, so two of them in one text can differ.
        value = QLocale::c().toString(QDateTime::currentDateTime(), QStringLiteral("yyyy:MM:dd:hh:mm:ss"));
        return true;
    }
    if (name == QLatin1String("LOCAL")) {
        value = _localDirectory;
        return true;
    }
    // A way to write a reference that survives expansion: "$(*HOME*)" becomes "$(HOME)".
    if (name.size() >= 2 && name.startsWith(QLatin1Char('*')) && name.endsWith(QLatin1Char('*'))) {
        value = QLatin1String("$(") + name.mid(1, name.size() - 2) + QLatin1Char(')');
        return true;
    }
    return _lookupVariable && _lookupVariable(_lookupUserData, name, value);
}

bool ORVAODLParser::resolveIf(const QString& expression) const
{
    QString resolved;
    resolveVar(expression, resolved);
    // Split after the expansion, so values affect the number of words: if A is "x y", "$(A) == x"
    // has four words and is false.
    const QStringList parts = resolved.split(QLatin1Char(' '), Qt::SkipEmptyParts);
    if (parts.size() == 3) {
        return resolveCond(parts[0].trimmed(), parts[1].trimmed(), parts[2].trimmed());
    }
    return parts.size() == 1 && orvaValueIsTrue(parts[0]);
}

bool ORVAODLParser::resolveCond(const QString& left, const QString& comparison, const QString& right)
{
    bool leftIsNumber = false;
    bool rightIsNumber = false;
    const double leftNumber = left.toDouble(&leftIsNumber);
    const double rightNumber = right.toDouble(&rightIsNumber);
    // As numbers "10" is greater than "9" and "1.0" equals "1"; as texts neither holds. One
    // operand that is no number makes both texts.
    return leftIsNumber && rightIsNumber ? compareOperands(leftNumber, comparison, rightNumber)
                                         : compareOperands(left, comparison, right);
}

// Knows the names that variable() resolves, except those in stars, and drops the value. The name
// itself is not expanded.
bool ORVAODLParser::resolveIfdef(const QString& name) const
{
    QString value;
    return _variables.contains(name) || name == QLatin1String("DATE") || name == QLatin1String("LOCAL") ||
           (_lookupVariable && _lookupVariable(_lookupUserData, name, value));
}

// Only the callback is asked; the parser's own variables play no part.
bool ORVAODLParser::resolveIfSet(const QString& name) const
{
    QString value;
    if (_lookupVariable) {
        _lookupVariable(_lookupUserData, name, value);
    }
    return orvaValueIsTrue(value);
}

QString ORVAODLParser::basename(const QString& path, const QString& suffix)
{
    const int slash = path.lastIndexOf(QLatin1Char('/'));
    if (slash < 0) {
        return QString();
    }
    const QString name = path.mid(slash + 1);
    // An empty suffix matches and cuts nothing.
    return name.endsWith(suffix) ? name.left(name.size() - suffix.size()) : name;
}

QString ORVAODLParser::dirname(const QString& path)
{
    // Without a slash, -1 + 1 gives a length of zero and so an empty result.
    return path.left(path.lastIndexOf(QLatin1Char('/')) + 1);
}

QString ORVAODLParser::getPathDiff(const QString& fromDirectory, const QString& toDirectory)
{
    const auto components = [](const QString& directory) {
        return QDir(directory).absolutePath().replace(QLatin1Char('\\'), QLatin1Char('/')).split(QLatin1Char('/'));
    };
    const QStringList from = components(fromDirectory);
    const QStringList to = components(toDirectory);
    // Each component left in the first path becomes "../", and the rest of the second is appended:
    // from "/a/b/c" to "/a/d" the paths part after "a", which gives "../../d/".
    const auto firstDifference = std::mismatch(from.begin(), from.end(), to.begin(), to.end());
    QString result;
    for (auto component = firstDifference.first; component != from.end(); ++component) {
        result += QLatin1String("../");
    }
    for (auto component = firstDifference.second; component != to.end(); ++component) {
        result += *component + QLatin1Char('/');
    }
    return result;
}
