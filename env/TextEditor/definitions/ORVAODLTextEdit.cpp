/*
 * Finds the groups around the cursor and bases completion, help, module lookup and the context
 * menu on them. Cursor moves and keys lead to updateScope, which reads from a saved restart point
 * up to the cursor and stores three results: the statement in _tagInfo, the validator's
 * description of the innermost group in _groupEntry, and the tree of open groups in _scopeTree.
 * The other methods work from these fields, so updateScope must have run for the current cursor
 * before they are used. Indentation reads the groups by itself, from the same restart points.
 */
#include "ORVAODLTextEdit.h"

#include "ORVACompleter.h"
#include "ORVAFile.h"
#include "ORVAFlagGuard.h"
#include "ORVAHelpPages.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAModuleDatabase.h"
#include "ORVAODLSyntaxHighlighter.h"
#include "ORVAODLTokenizer.h"
#include "ORVAODLValueCompleter.h"
#include "ORVAPrefs.h"
#include "ORVAReference.h"
#include "ORVAScriptContext.h"
#include "ORVATextDocumentView.h"
#include "ORVATextDocumentViewGUI.h"
#include "ORVATextEditor.h"
#include "ORVATextEditorPreferences.h"
#include "ORVATreeValidator.h"
#include "ORVATreeValidatorGroupEntry.h"

#include <QKeyEvent>
#include <QMenu>

namespace {

/// The groups of the language's definition that say what may stand at the top of a file.
const QMap<ORVATextDocumentView::Type, const char*> completionRoots = {
    {ORVATextDocumentView::Definition, "_defFileTextEditorCompletionRoot"},
    {ORVATextDocumentView::ModuleScript, "MacroModule"},
    {ORVATextDocumentView::Preferences, "_preferencesRoot"},
    {ORVATextDocumentView::Network, "_orvaFileRoot"},
};

const QStringList conditionDirectives = {"#ifdef", "#ifndef", "#ifset", "#ifnset"};

bool isDirective(const ORVAODLTagInfo& tag)
{
    return tag.name.startsWith(QLatin1Char('#'));
}

QString readableScope(const QVector<ORVAODLTagInfo>& scopeStack)
{
    constexpr int longestValue = 20;
    QString scope;
    for (const ORVAODLTagInfo& group : scopeStack) {
        // A group Window with the value Main is shown as "Window Main { ". A value of 21 letters
        // is cut to its first 20 and followed by dots.
        scope += group.name;
        if (!group.value.isEmpty()) {
            scope += QLatin1Char(' ') + group.value.left(longestValue);
        }
        scope += QLatin1String(group.value.size() > longestValue ? "... { " : " { ");
    }
    return scope;
}

ORVATreeValidatorGroupEntry* groupOfLanguage(const QString& name)
{
    // The validator attaches its entry to a node while validating it, so a lone node with the
    // wanted name is enough to look up a group. Callers have to be ready for a null result.
    const ORVATreePtr node = new ORVATree(name);
    if (ORVATreeValidator* validator = orvaPrefs->validator()) {
        validator->validate(node, true, false);
    }
    return static_cast<ORVATreeValidatorGroupEntry*>(node->userData());
}

QString keyOfTag(const ORVATreeValidatorGroupEntry* group, const QString& name)
{
    // Aliases are found by their name in lower case, and the result is in lower case too, as the
    // maps of tags and children are searched with it. If Foo is an alias with the value Bar, "FOO"
    // gives "bar"; a name without an alias is just lowered.
    const ORVATree* const alias = group->getAllowedAliases().value(name.toLower());
    return (alias ? alias->getValue() : name).toLower();
}

/// The way of the validator, which would report each value that is only half typed.
ORVATreeValidatorGroupEntry* childGroupEntry(const ORVATreeValidatorGroupEntry* group, const QString& name)
{
    // Such a group takes its children from the whole language rather than from its own list.
    if (group->allowAny()) {
        return groupOfLanguage(keyOfTag(group, name));
    }
    // A name that is not among the children gets the entry for any child, which may be null; the
    // scope is then unknown from here inwards.
    return group->getAllowedChildren().value(keyOfTag(group, name), group->allowGroupForAnyChild());
}

ORVATreeValidatorTagEntry* findChildValidatorEntry(const ORVATreeValidatorGroupEntry* group, const QString& name)
{
    const QString key = keyOfTag(group, name);
    // A simple tag wins over a group with the same key. The result is null when the group knows
    // neither.
    return group->getAllowedSimpleTags().value(key, group->getAllowedChildren().value(key));
}

/// The group whose tags are offered. Preferences allow any name beside those that they describe.
const ORVATreeValidatorGroupEntry* offeringGroup(const ORVATreeValidatorGroupEntry* group)
{
    const bool describesTags = !group->getAllowedSimpleTags().isEmpty() || !group->getAllowedChildren().isEmpty();
    return group->allowGroupForAnyChild() && !describesTags ? group->allowGroupForAnyChild() : group;
}

ORVACompleterItem* createTagCompleterItem(const ORVATreeValidatorTagEntry* entry, const QString& name)
{
    const bool isGroup = entry->isGroupEntry();
    // A simple tag always takes a value, a group only if its entry recommends one. This selects
    // both the text that is inserted and whether completion goes on with the value.
    const bool hasValue = !isGroup || entry->isValueRecommended();
    auto item = std::make_unique<ORVACompleterItem>(
        isGroup ? ORVACompleterItem::ODLGroupTagCompletion : ORVACompleterItem::ODLSimpleTagCompletion,
        name + QLatin1String(
                   !isGroup   ? " = "
                   : hasValue ? " [*] {}"
                              : " {[*]}"));
    item->setCompleteAgain(hasValue);
    return item.release();
}

QList<ORVACompleterItem*> tagItemsOf(const ORVATreeValidatorGroupEntry* group)
{
    QList<ORVACompleterItem*> items;
    for (const ORVATreeValidatorTagEntry* tag : group->getAllowedSimpleTags()) {
        items += createTagCompleterItem(tag, tag->name());
    }
    for (const ORVATreeValidatorGroupEntry* child : group->getAllowedChildren()) {
        items += createTagCompleterItem(child, child->name());
    }
    for (const ORVATree* alias : group->getAllowedAliases()) {
        // The alias is offered under its own name but in the form of its target, so an alias of a
        // group comes with braces.
        if (const ORVATreeValidatorTagEntry* target = findChildValidatorEntry(group, alias->getName())) {
            items += createTagCompleterItem(target, alias->getName());
        } else {
            (orvaError("ORVAODLTextEdit") << "expected to find entry for alias ")
                .escaped(alias->getName() + QLatin1String(" = ") + alias->getValue());
        }
    }
    return items;
}

QList<ORVACompleterItem*> directiveItems()
{
    constexpr auto type = ORVACompleterItem::ODLGroupTagCompletion;
    QList<ORVACompleterItem*> items;
    for (const QString& directive : conditionDirectives) {
        items += new ORVACompleterItem(type, directive + QLatin1String(" [+] { }"), directive);
    }
    items += new ORVACompleterItem(type, QStringLiteral("#include $(LOCAL)/[+]"));
    return items;
}

} // namespace

ORVAODLTextEdit::ORVAODLTextEdit(ORVATextDocumentViewGUI* view) : ORVATextEditBase(view)
{
    // The entry comes from the validator and must not be used after a reload. The next updateScope
    // looks it up again.
    connect(orvaPrefs, &ORVAPrefs::globalTreeReloaded, this, [this] { _groupEntry = nullptr; });
}

const ORVATextEditorLanguageBasePrefs& ORVAODLTextEdit::languagePrefs() const
{
    return ORVATextEditorPreferences::current().odlPrefs();
}

bool ORVAODLTextEdit::isDefinitionFile() const
{
    return view()->owner()->type() == ORVATextDocumentView::Definition;
}

QString ORVAODLTextEdit::fileName() const
{
    return view()->owner()->currentFile();
}

// --- the scope -------------------------------------------------------------------------------------------------------

ORVAODLScopeReader ORVAODLTextEdit::findODLScope(const QTextBlock& line, int position)
{
    // Readers saved behind the lowest change have seen old text, so they must go before one is
    // chosen to start from.
    _restartPoints.dropFrom(takeLowestChangedPosition());
    // This is a copy; reading on to the cursor leaves the saved reader as it was.
    ORVAODLScopeReader reader = _restartPoints.before(line);
    reader.readToCursor(line, position);
    return reader;
}

void ORVAODLTextEdit::createTreeFromStack(const QVector<ORVAODLTagInfo>& scopeStack)
{
    const ORVATreePtr root = new ORVATree(QLatin1String(completionRoots.value(view()->owner()->type(), "_unknown")));
    _groupEntry = groupOfLanguage(root->getName());
    ORVATree* leaf = root;
    for (const ORVAODLTagInfo& group : scopeStack) {
        // Directives add no level: for Window inside #ifdef inside Interface, the tree is
        // Interface with the child Window, and Window is looked up among the children of
        // Interface.
        if (!isDirective(group)) {
            // Once a group is unknown, the entry stays null for the groups inside it, and the tree
            // takes their names as they are typed.
            _groupEntry = _groupEntry ? childGroupEntry(_groupEntry, group.name) : nullptr;
            leaf = leaf->addTree(_groupEntry ? _groupEntry->name() : group.name, group.value);
        }
    }
    // The artificial root served to find the first entry. What remains is the outermost real
    // group, or the bare root when no group is open.
    _scopeTree = root->count() > 0 ? ORVATreePtr(root->getChild(0)) : root;
}

QString ORVAODLTextEdit::typeInScope() const
{
    // "Related Files" puts the cursor at the start of the definition, which is not yet inside its braces.
    const int cursor = textCursor().position();
    // Covers the whole header, from the start of its line to the brace. Without a brace braceStart
    // is -1, so the test fails for any cursor.
    if (_tagInfo.nameLineStart <= cursor && cursor <= _tagInfo.braceStart &&
        ORVATree::moduleNames().contains(_tagInfo.name, Qt::CaseInsensitive)) {
        return _tagInfo.value;
    }
    // The tree begins with the outermost group, so a cursor deep inside a module's definition
    // still gives that module's type.
    return _scopeTree && _scopeTree->isModule() ? _scopeTree->getValue() : QString();
}

void ORVAODLTextEdit::updateScope(bool showCompletion, bool showAllCompletions)
{
    const ORVAODLScopeReader reader = findODLScope(textCursor().block(), textCursor().position());
    _tagInfo = reader.tagInfo();
    setScope(readableScope(reader.scopeStack()));
    createTreeFromStack(reader.scopeStack());

    const ORVAModule* const module = view()->associatedModule();
    // The cursor has moved to the definition of another type, or out of any. The old module is let
    // go here, and getModuleForScope gets the right one when it is needed. This relies on _tagInfo
    // and _scopeTree having been set above.
    if (isDefinitionFile() && module && module->type() != typeInScope()) {
        view()->setAssociatedModule(nullptr);
    }
    if (!showCompletion) {
        return;
    }
    if (!_groupEntry || reader.isCursorInComment()) {
        completer()->hidePopup();
    } else if (completionMode(showAllCompletions) == TagCompletion) {
        completeTag(showAllCompletions);
    } else {
        completeValue(showAllCompletions);
    }
}

void ORVAODLTextEdit::slotCursorPositionChanged()
{
    ORVATextEditBase::slotCursorPositionChanged();
    // During a key press, keyPressEvent updates the scope itself once the text has changed, and
    // decides about completion as well.
    if (!_inKeyPress) {
        updateScope(false);
    }
}

bool ORVAODLTextEdit::canCreateAssociatedModule()
{
    return isDefinitionFile() && !typeInScope().isEmpty() &&
           ORVAModuleDatabase::self()->findUpdatedModule(typeInScope());
}

ORVAModule* ORVAODLTextEdit::getModuleForScope()
{
    const QString type = isDefinitionFile() ? typeInScope() : view()->moduleType();
    ORVAModule* module = view()->associatedModule();
    // In a definition file the type follows the cursor, so a module kept by the view serves only
    // while its type matches. In other files the module stays the same wherever the cursor is.
    if (module && (!isDefinitionFile() || module->type() == type)) {
        return module;
    }
    if ((module = ORVATextEditor::self()->getAssociatedModule(type))) {
        view()->setAssociatedModule(module);
    }
    return module;
}

// --- completion ------------------------------------------------------------------------------------------------------

ORVAODLTextEdit::CompletionMode ORVAODLTextEdit::completionMode(bool showAll) const
{
    const int cursor = textCursor().position();
    // A missing part has the position -1 and counts as ahead. With nameEnd 5, no value, no brace
    // and the cursor at 8, a value is lacking; it is offered if all completions were asked for,
    // while otherwise the mode is that for tags.
    const auto isAhead = [cursor](int position) { return position < 0 || cursor <= position; };
    const bool lacksValue = _tagInfo.nameEnd >= 0 && cursor > _tagInfo.nameEnd && isAhead(_tagInfo.valueStart) &&
                            isAhead(_tagInfo.braceStart);
    return _tagInfo.isInValue(cursor) || (showAll && lacksValue) ? ValueCompletion : TagCompletion;
}

void ORVAODLTextEdit::completeTag(bool showAll)
{
    const bool isTyped = _tagInfo.isInName(textCursor().position());
    // Directives are not part of the validator's groups, so a name that begins with # gets its own
    // list.
    QList<ORVACompleterItem*> items =
        isTyped && isDirective(_tagInfo) ? directiveItems() : tagItemsOf(offeringGroup(_groupEntry));
    std::stable_sort(items.begin(), items.end(), [](auto* a, auto* b) { return a->text() < b->text(); });
    completer()->setItemList(items);
    completer()->offer(showAll ? QString() : _tagInfo.name);
}

QStringList ORVAODLTextEdit::directiveValues(const QString& typed) const
{
    // The directives are listed in lower case, so #IfDef is recognised too. Any other directive
    // gets no values.
    const QString directive = _tagInfo.name.toLower();
    QStringList values;
    if (directive == QLatin1String("#include")) {
        ORVAODLValueCompleter::completeFilename(values, typed, fileName(), false, {QStringLiteral("script")});
    } else if (conditionDirectives.contains(directive)) {
        values = QStringList{"UNIX", "WINDOWS", "MACOS", "LINUX", "RELEASE", "DEBUG"};
        if (const auto internal = QStringLiteral("StelmarInternal"); orvaPrefs->variableIsTrue(internal)) {
            values += internal;
        }
    }
    return values;
}

void ORVAODLTextEdit::completeValue(bool showAll)
{
    // While the value is missing, the word that follows passes for it.
    const QString typed = _tagInfo.isInValue(textCursor().position()) ? _tagInfo.value : QString();
    QStringList values;
    if (isDirective(_tagInfo)) {
        values = directiveValues(typed);
    } else {
        // The lookup goes through the same group that offered the tags, so that a tag chosen from
        // that list is also found here.
        const ORVATreeValidatorTagEntry* const tag = findChildValidatorEntry(offeringGroup(_groupEntry), _tagInfo.name);
        // A module is fetched only for tags whose values depend on one, since fetching may change
        // the module that the view is associated with.
        ORVAModule* const module =
            ORVAODLValueCompleter::checkIfGetCompletionListRequiresModule(tag) ? getModuleForScope() : nullptr;
        values = ORVAODLValueCompleter::getCompletionList(tag, typed, module, fileName(), _scopeTree);
    }
    values.sort();
    completer()->setStringList(ORVACompleterItem::ODLValueCompletion, values);
    completer()->offer(showAll ? QString() : typed);
}

// --- keys and indentation --------------------------------------------------------------------------------------------

void ORVAODLTextEdit::keyPressEvent(QKeyEvent* event)
{
    // Holds for the whole method, so that cursor moves caused by the key do not read the scope a
    // second time.
    const ORVAFlagGuard inKeyPress(this, _inKeyPress);
    if (handleCommonKey(event)) {
        updateScope(false);
        return;
    }
    if (isReturn(event)) {
        insertIndentedLine(isCursorBetweenBraces());
    } else if (event->text() == QLatin1String("}") && !textCursor().hasSelection() && isBlankBeforeCursor()) {
        // A closing brace that is the first thing on its line is indented anew. Behind other text
        // it is typed like any character.
        insertAndIndent(event->text());
    } else {
        ORVATextEditBase::keyPressEvent(event);
    }
    if (!event->text().isEmpty() && ORVACompleter::isODLWordChar(event->text().at(0))) {
        updateScope(true);
        return;
    }
    // Shift comes before a capital of the word that is being completed.
    if (event->key() != Qt::Key_Shift) {
        completer()->hidePopup();
    }
    // While a key is held down, reading the scope at each repetition is avoided: the display is
    // emptied and the update put off. Word characters have returned above and are not affected.
    if (event->isAutoRepeat()) {
        setScope(QString());
        scheduleDelayedUpdate();
    } else {
        updateScope(false);
    }
}

void ORVAODLTextEdit::autoIndentSelection()
{
    const auto [first, last] = lineRangeOfCursor(textCursor());
    _restartPoints.dropFrom(takeLowestChangedPosition());
    const ORVAODLScopeReader reader = _restartPoints.before(first);
    // What the lines inside each open group begin with.
    QVector<int> widths{0};
    // Groups opened before the range count with the indentation they have in the document. With an
    // indent of 2, a group whose name stands at column 4 gives 6 for the lines inside it.
    for (const ORVAODLTagInfo& group : reader.scopeStack()) {
        widths += group.nameStart - group.nameLineStart + indentSize();
    }

    std::vector<Indentation> indentations;
    int state = reader.state();
    // If the range ends with the document, both sides become the same invalid block, which ends
    // the loop there as well.
    for (QTextBlock line = first; line != last.next(); line = line.next()) {
        ORVALineTokenizer<ORVAODLTokenizer> tokenizer(line.text(), state);
        const bool hasTokens = tokenizer.next();
        // A line that begins inside a string is left alone, since its leading blanks belong to the
        // value. Blank lines are indented only without a selection, as for a line that has just
        // been started.
        if (!ORVAODLSyntaxHighlighter::isInString(state) && (hasTokens || !textCursor().hasSelection())) {
            const bool closes = tokenizer.token() == ORVAODLTokenizer::CloseBrace;
            // The line's width is taken before its own braces are counted. With an indent of 2 and
            // the widths 0 and 2, a line that begins with a closing brace gets 0.
            indentations.push_back({line, widths.last() - (closes ? indentSize() : 0)});
        }
        for (bool more = hasTokens; more; more = tokenizer.next()) {
            if (tokenizer.token() == ORVAODLTokenizer::OpenBrace) {
                // Groups opened within the range build on the computed width, because their old
                // columns are about to be replaced. Two braces opened on one line indent the next
                // line by two steps.
                widths += widths.last() + indentSize();
            } else if (tokenizer.token() == ORVAODLTokenizer::CloseBrace && widths.size() > 1) {
                widths.removeLast();
            }
        }
        state = tokenizer.getStateAsInt();
    }
    setIndentations(indentations);
    moveBehindIndentation();
}

// --- help and the context menu ---------------------------------------------------------------------------------------

ORVATreeValidatorTagEntry* ORVAODLTextEdit::entryForHelp()
{
    // The stored scope may lag behind the cursor, for instance after a repeated key, so it is read
    // anew.
    updateScope(false);
    const int cursor = textCursor().position();
    const bool isOnTag = _groupEntry && (_tagInfo.isInName(cursor) || _tagInfo.isInValue(cursor));
    ORVATreeValidatorTagEntry* const tag = isOnTag ? findChildValidatorEntry(_groupEntry, _tagInfo.name) : nullptr;
    // Away from a known tag the group around the cursor stands in; this is null when that group is
    // unknown too.
    return tag ? tag : _groupEntry;
}

void ORVAODLTextEdit::showContextHelp()
{
    ORVATreeValidatorTagEntry* const entry = entryForHelp();
    orvaShowHelpPage(entry ? orvaPrefs->getODLHelpURL(entry) : ORVAReference::languageIndex());
}

void ORVAODLTextEdit::showScriptingHelp()
{
    orvaShowHelpPage(orvaPrefs->getScriptingHelpURL(entryForHelp()));
}

void ORVAODLTextEdit::openFileGivenByScopeTag()
{
    // The pattern distinguishes case, so a file that ends in ".PY" is handed to the external
    // command.
    static const QRegularExpression ownFile(QStringLiteral("\\.(js|py|script|def)$"));
    // Only the first part of the path can be a variable: of $(LOCAL)/scripts/a.py, $(LOCAL) is
    // expanded and /scripts/a.py is appended unchanged.
    const QString first = _tagInfo.value.section(QLatin1Char('/'), 0, 0);
    const QString path = ORVAODLValueCompleter::expandODLVariable(first, fileName()) + _tagInfo.value.mid(first.size());
    if (!path.contains(ownFile) || !orvaPrefs->variableIsTrue(QStringLiteral("UseInternalTextEditor"))) {
        orvaPrefs->runCommandOnFile(QStringLiteral("open"), path);
        return;
    }
    if (!ORVAFile::exists(path)) {
        (orvaWarning("ORVAODLTextEdit") << "file ").escaped(path) << " does not exist, opening empty document!";
    }
    ORVATextEditor::self()->open(path, getModuleForScope());
}

QString ORVAODLTextEdit::scriptFunctionLocation()
{
    ORVAModule* const module = getModuleForScope();
    return module ? module->scriptContext()->getObjectSourceFileAndLine(QString(), _tagInfo.value) : QString();
}

void ORVAODLTextEdit::openScriptingFunctionGivenByScopeTag()
{
    // The lookup goes through getModuleForScope, which leaves its module with the view, so
    // associatedModule below is the module that was asked.
    if (const QString location = scriptFunctionLocation(); !location.isEmpty()) {
        orvaPrefs->runCommandOnFileWithLineNo(QStringLiteral("open"), location, view()->associatedModule());
    }
}

void ORVAODLTextEdit::contextMenuEvent(QContextMenuEvent* event)
{
    // The cursor must be placed first, because entryForHelp reads the scope there. It also sets
    // _tagInfo, from which the texts and actions of the menu take their value.
    placeCursorForMenu(event);
    const ORVATreeValidatorTagEntry* const entry = entryForHelp();
    const QString kind = entry ? entry->getAllowedValue().toLower() : QString();
    // Asked only for tags that name a script function, as the search may have to fetch a module.
    // An empty location leaves out the menu entry.
    const QString location = kind == QLatin1String("script") ? scriptFunctionLocation() : QString();

    auto* const menu = new QMenu(this);
    if (kind.endsWith(QLatin1String("file"))) {
        menu->addAction(tr("Open File '%1'").arg(_tagInfo.value), this, &ORVAODLTextEdit::openFileGivenByScopeTag);
    } else if (!location.isEmpty()) {
        menu->addAction(
            tr("Open Definition of %1 at '%2'").arg(_tagInfo.value, location), this,
            &ORVAODLTextEdit::openScriptingFunctionGivenByScopeTag);
    }
    menu->addAction(
        entry ? tr("Show ODL Help For '%1'").arg(entry->name()) : tr("Show ODL Help"), this,
        &ORVAODLTextEdit::showContextHelp);
    if (entry && entry->isGroupEntry()) {
        menu->addAction(
            tr("Show Scripting Help For '%1'").arg(entry->name()), this, &ORVAODLTextEdit::showScriptingHelp);
    }
    runContextMenu(event, menu, createStandardContextMenu());
}

#include "moc_ORVAODLTextEdit.cpp"
