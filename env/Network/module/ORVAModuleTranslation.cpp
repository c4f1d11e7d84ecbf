// The texts of a module that are to be translated, and the files for the translation tool.

#include "ORVABasics.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVANetwork.h"
#include "ORVAUtils.h"

#include <QCoreApplication>
#include <QProcess>
#include <QRegularExpression>

namespace {

QString cStringLiteral(QString text)
{
    text.replace(QLatin1Char('\\'), QLatin1String("\\\\"));
    text.replace(QLatin1Char('\n'), QLatin1String("\\n"));
    text.replace(QLatin1Char('\t'), QLatin1String("\\t"));
    text.replace(QLatin1Char('"'), QLatin1String("\\\""));
    return QLatin1Char('"') + text + QLatin1Char('"');
}

/// What a script's literal stands for at run time, when its translation is looked up.
QString textOfLiteral(const QString& literal)
{
    QString text;
    for (int i = 0; i < literal.length(); ++i) {
        if (literal.at(i) != QLatin1Char('\\') || i + 1 == literal.length()) {
            text += literal.at(i);
            continue;
        }
        const QChar escaped = literal.at(++i);
        text += escaped == QLatin1Char('n')   ? QLatin1Char('\n')
                : escaped == QLatin1Char('t') ? QLatin1Char('\t')
                                              : escaped;
    }
    return text;
}

/// The panel or window that a "Panel" control shows; the value of the tag in any letter case.
QString valueOf(const ORVATree* control, const QString& tag)
{
    const ORVATree* found = control->findLocalNoCase(tag);
    return found ? found->getValue() : QString();
}

/// Titles of Enum items stand with the fields, and are shown in panels.
void collectItemTitles(const ORVATree* tree, const QString& prefix, QStringList& list)
{
    for (const ORVATree* entry : tree->children()) {
        collectItemTitles(entry, prefix, list);
        const ORVATree* const title =
            entry->getName() == QLatin1String("item") ? entry->findLocal(QStringLiteral("title")) : nullptr;
        if (title && !title->getValue().isEmpty()) {
            list.append(prefix + title->getValue());
        }
    }
}

} // namespace

QString ORVAModule::translate(const QString& text)
{
    return QCoreApplication::translate(_type.toUtf8().constData(), text.toUtf8().constData());
}

QString ORVAModule::translate(ORVATree* tree)
{
    if (!tree) {
        orvaError("ORVAModule") << "translate called without a tree";
        return {};
    }
    return translate(tree->getValue());
}

void ORVAModule::collectODLTranslationStrings(QStringList& list, const QString& windowName)
{
    // Two panels that show each other name this one again.
    const QString panel = _type + QLatin1Char('.') + windowName;
    if (_panelsInCollection.contains(panel)) {
        return;
    }
    _panelsInCollection.insert(panel);

    static const QRegularExpression calls[] = {
        QRegularExpression(QStringLiteral("ctx.translate\\s*\\(\\s*\"((?:[^\"\\\\]|\\\\.)+)\"\\s*\\)")),
        QRegularExpression(QStringLiteral("ctx.translate\\s*\\(\\s*'((?:[^'\\\\]|\\\\.)+)'\\s*\\)"))};
    for (const QString& file : scriptingSourceFiles()) {
        if (!file.endsWith(QLatin1String(".js")) && !file.endsWith(QLatin1String(".py"))) {
            continue;
        }
        const QString script = ORVAFile::readScriptAsString(file);
        for (const QRegularExpression& call : calls) {
            for (auto match = call.globalMatch(script); match.hasNext();) {
                list.append(_type + QLatin1Char(':') + textOfLiteral(match.next().captured(1)));
            }
        }
    }

    for (const char* section : {"Interface", "Description"}) {
        if (const ORVATree* fields = _tree->findLocal(QLatin1String(section))) {
            collectItemTitles(fields, _type + QLatin1Char(':'), list);
        }
    }

    if (windowName.isEmpty()) {
        for (ORVATree* entry : _tree->children()) {
            if (entry->getName() == QLatin1String("Window")) {
                collectODLTranslationStrings(list, entry);
            }
        }
    } else {
        ORVATreePtr window = findWindowTreeWithName(windowName);
        if (!window) {
            const ORVATree* const name =
                _tree->findDown(QStringLiteral("panelName"), windowName, ORVATree::MatchNameAndValue);
            if (ORVATree* control = name ? _tree->findParentOfTree(name) : nullptr) {
                // What a control is called is collected with what it stands in.
                window = new ORVATree(QStringLiteral("Panel"));
                window->insertReference(control);
            }
        }
        if (window) {
            collectODLTranslationStrings(list, window);
        } else {
            orvaError("ORVAModule").escaped(QStringLiteral("window/panel not found: ") + windowName);
        }
    }
    _panelsInCollection.remove(panel);
}

void ORVAModule::collectODLTranslationStrings(QStringList& list, ORVATree* tree)
{
    const QString prefix = _type + QLatin1Char(':');
    const bool isWindow = tree->getName() == QLatin1String("Window");
    if (isWindow && !tree->findLocalNoCase(QStringLiteral("title")) && !tree->getValue().isEmpty()) {
        list.append(prefix + tree->getValue());
    }
    const bool hasPages = isWindow || tree->getName() == QLatin1String("TabView");
    for (ORVATree* entry : tree->children()) {
        collectODLTranslationStrings(list, entry);
        const QString& tag = entry->getName();
        const bool hasTitle = entry->findLocalNoCase(QStringLiteral("title"));
        // Any control can be a page, with its value as the title. Plain tags have the user data of what they stand in.
        const bool isPage = hasPages && entry->userData() != tree->userData();
        if ((isPage || (entry->needsTranslation() && !hasTitle)) && !entry->getValue().isEmpty()) {
            list.append(prefix + entry->getValue());
        }
        // The titles of these are made from the fields' names.
        const bool hasLowerCaseTitle = tag == QLatin1String("CheckBox") || tag == QLatin1String("TextView");
        if (hasLowerCaseTitle || tag == QLatin1String("Field") || tag == QLatin1String("Button")) {
            if (!hasTitle) {
                list.append(prefix + ORVAUtils::getAutomaticFieldTitle(entry->getValue(), !hasLowerCaseTitle));
            }
        } else if (tag == QLatin1String("Panel")) {
            const QString name = valueOf(entry, QStringLiteral("module"));
            if (ORVAModule* inner = name.isEmpty() ? this : module(name)) {
                const QString panel = valueOf(entry, QStringLiteral("panel"));
                inner->collectODLTranslationStrings(
                    list, panel.isEmpty() ? valueOf(entry, QStringLiteral("window")) : panel);
            }
        }
    }
}

void ORVAModule::writeODLTranslationFile()
{
    QStringList texts;
    collectODLTranslationStrings(texts, QString());
    if (const ORVATree* types = _tree->findLocal(QStringLiteral("translationModules"))) {
        ORVANetwork temporary(this);
        if (const ORVANetwork* inner = network()) {
            temporary.setFilename(inner->filename());
        }
        for (const QString& entry : types->getValue().split(ORVATree::commaListSeparator(), Qt::SkipEmptyParts)) {
            const QString type = entry.section(QLatin1Char('.'), 0, 0);
            if (ORVAModule* module = temporary.createModule(type)) {
                module->collectODLTranslationStrings(texts, entry.section(QLatin1Char('.'), 1));
            }
        }
    }

    // Each panel has brought those of the module's scripts again.
    texts.removeDuplicates();

    const QString base = localPath() + QLatin1Char('/') + _type;
    const QString sourceFile = base + QLatin1String(".tmp");
    ORVASaveFile file(sourceFile);
    if (file.open(QIODevice::WriteOnly)) {
        file.write("const char* []= {\n");
        for (const QString& text : qAsConst(texts)) {
            const int colon = text.indexOf(QLatin1Char(':'));
            file.write(QStringLiteral("QT_TRANSLATE_NOOP(\"%1\",%2)\n")
                           .arg(text.left(colon), cStringLiteral(text.mid(colon + 1)))
                           .toUtf8());
        }
        file.write("}\n");
    }
    if (!file.commit()) {
        orvaError("ORVAModule").escaped(QStringLiteral("could not write ") + sourceFile);
    }

    if (const ORVATree* languages = _tree->findLocal(QStringLiteral("translationLanguages"))) {
        QStringList arguments = {sourceFile, QStringLiteral("-ts")};
        for (const QString& language :
             languages->getValue().split(ORVATree::commaListSeparator(), Qt::SkipEmptyParts)) {
            arguments.append(base + QLatin1Char('_') + language + QLatin1String(".ts"));
        }
        if (!QProcess::startDetached(QStringLiteral("lupdate"), arguments)) {
            orvaError("ORVAModule") << "error running lupdate";
        }
    }
}
