#pragma once

#include "ORVATree.h"

#include <QHash>

#include <vector>

class ORVAodlFileRead;
struct ORVAODLToken;

/// Reads text of the definition language into trees below one root node named "root".
///
/// Parses add to the root until clear(). A parse returns false as soon as the parser has counted an error since its
/// construction or its last clear(); what was read up to then stays in the tree. Callers that want the tree beyond
/// the parser's life reference it.
class ORVABASE_EXPORT ORVAODLParser
{
public:
    enum Mode {
        ExpandVariables = 1, ///< definitions and preferences
        KeepVariables = 2,   ///< saved networks and other data: "$(NAME)" stays as written
    };

    /// Returns true and fills the value when it knows the name.
    using LookupVariableCB = bool (*)(void* userData, const QString& name, QString& value);

    explicit ORVAODLParser(int mode = ExpandVariables);
    /// Appends to an existing tree.
    explicit ORVAODLParser(ORVATree* root, int mode = ExpandVariables);
    ORVAODLParser(const ORVAODLParser&) = delete;
    ORVAODLParser& operator=(const ORVAODLParser&) = delete;
    ~ORVAODLParser();

    /// A new empty root, and no errors.
    void clear();
    ORVATree* getTree() const { return _root; }

    /// The prefix is cut from the file names that the nodes get. A missing file parses as empty; one that exists and
    /// cannot be read is an error. Without reset the parse goes on in the scope in which the previous one ended.
    bool parseORVAODL(const QString& path, const QString& stripPrefix = QString(), bool reset = true);
    bool parseORVAODL(const ORVAodlFileRead& reader, bool reset = true);
    bool parseORVAODLString(const QString& text, bool reset = true);

    void setLookupVariableCB(LookupVariableCB callback, void* userData);
    /// 50 at first; one error more ends the parse.
    void setMaxErrors(int maximum) { _maxErrors = maximum; }
    /// Words beginning with "#" become ordinary tags.
    void setKeepConditions(bool on) { _keepConditions = on; }
    /// The nodes remember their values as written (ORVATree::getUnresolvedValue).
    void setKeepUnresolved(bool on) { _keepUnresolved = on; }
    /// Without effect: every node is static.
    void setDynamicTree(bool) {}

    int getNumErrors() const { return _numErrors; }
    /// The last error: as "file(line):message", and its parts.
    const QString& getError() const { return _error; }
    const QString& getErrorMsg() const { return _errorMessage; }
    const QString& getErrorFile() const { return _errorFile; }
    int getErrorLine() const { return _errorLine; }

    /// Expands "$(NAME)"; references to unknown names stay. True when there was a reference.
    bool resolveVar(const QString& in, QString& out) const;
    bool resolveIf(const QString& expression) const;
    /// Compares as numbers when both are, else as texts.
    static bool resolveCond(const QString& left, const QString& comparison, const QString& right);
    bool resolveIfdef(const QString& name) const;
    bool resolveIfSet(const QString& name) const;

    /// The part after the last "/" without the suffix; empty without a "/".
    static QString basename(const QString& path, const QString& suffix = QString());
    /// The part up to the last "/", which is included.
    static QString dirname(const QString& path);
    /// The relative path from one directory to the other, ending with "/"; empty when they are equal.
    static QString getPathDiff(const QString& fromDirectory, const QString& toDirectory);

private:
    class Input;
    enum class Block : uint8_t { Active, Skipped, Tag };

    /// For an included file.
    ORVAODLParser(const ORVAODLParser& includer, ORVATree* scope);

    void restart();
    bool parseText(const char* begin, const char* end, bool utf8);
    bool parseEntries(Input& input);
    bool parseEntry(Input& input, const ORVAODLToken& tag);
    bool parseDirective(Input& input, const QString& word);
    bool include(const Input& input, const QString& path);
    void makeNode(Input& input, const ORVAODLToken& tag, const ORVAODLToken& value);
    /// Opens the current node.
    bool openBlock(const Input& input);
    bool closeBlock(const Input& input);
    bool isConditionTrue(const QString& word, const QString& argument) const;
    bool variable(const QString& name, QString& value) const;
    bool skipping() const { return _skippedBlocks > 0; }

    /// Counts and prints an error, at the current line unless another one is given. False when it was one too many
    /// and the parse has to stop.
    bool fail(const Input& input, const QString& message, int line = 0);
    void recordError(const QString& message, int currentLine, int line);

    bool _expandVariables;
    bool _keepConditions = false;
    bool _keepUnresolved = false;
    int _maxErrors = 50;
    LookupVariableCB _lookupVariable = nullptr;
    void* _lookupUserData = nullptr;
    QHash<QString, QString> _variables;

    ORVATreePtr _root;
    /// Where new nodes go.
    ORVATree* _scope = nullptr;
    /// The node made last, which a "{" opens.
    ORVATree* _current = nullptr;
    std::vector<ORVATree*> _outerScopes;
    std::vector<Block> _blocks;
    int _skippedBlocks = 0;
    /// Of the scope in which an included file stands.
    int _outerDepth = 0;

    ORVATree::SourcePtr _source;
    QString _stripPrefix;
    QString _localDirectory = QStringLiteral(".");
    /// The file being read behind those that include it.
    QStringList _openFiles;

    int _numErrors = 0;
    QString _error;
    QString _errorMessage;
    QString _errorFile;
    int _errorLine = 0;
};
