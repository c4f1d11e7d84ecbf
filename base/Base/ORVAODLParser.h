#pragma once

#include "ORVATree.h"

#include <QHash>

#include <vector>

class ORVAodlFileRead;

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
    bool parseORVAODL(ORVAodlFileRead& reader, bool reset = true);
    bool parseORVAODLString(const QString& text, bool reset = true);

    void setLookupVariableCB(LookupVariableCB callback, void* userData);
    /// 50 at first; one error more ends the parse.
    void setMaxErrors(int maximum) { _maxErrors = maximum; }
    /// Words beginning with "#" become ordinary tags.
    void setKeepConditions(bool on) { _keepConditions = on; }
    /// The nodes remember their values as written (ORVATree::getUnresolvedValue).
    void setKeepUnresolved(bool on) { _keepUnresolved = on; }
    void setDynamicTree(bool on) { _dynamicTree = on; }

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
    int _numErrors = 0;
    int _maxErrors = 50;
    bool _keepConditions = false;
    bool _keepUnresolved = false;
    bool _dynamicTree = false;
    QString _error;
    QString _errorMessage;
    QString _errorFile;
    int _errorLine = 0;
    ORVATreePtr _root;
};
