#include "ORVAStyle.h"

#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"
#include "ORVATree.h"

#include <algorithm>
#include <QApplication>
#include <QFontInfo>
#include <QSet>
#include <QStyle>
#include <QStyleFactory>
#include <vector>

namespace {

using StylePtr = ORVASmartPtr<ORVAStyle>;

QHash<QString, ORVATreePtr> definitions;
QHash<QString, StylePtr> instances;
std::vector<StylePtr> stack;
/// The definitions whose base styles are being made: one that comes up again derives from itself.
QSet<const ORVATree*> underConstruction;

const auto defaultStyleName = QStringLiteral("_default");

QString instanceName(const QString& scope, const QString& name)
{
    return name.contains(QLatin1Char('.')) ? name : scope + QLatin1Char('.') + name;
}

ORVATree* findDefinition(const QString& name, const QString& scope, const QString& fallbackScope)
{
    for (const QString& key : {scope + QLatin1Char('.') + name, fallbackScope + QLatin1Char('.') + name, name}) {
        if (ORVATree* definition = definitions.value(key)) {
            return definition;
        }
    }
    return nullptr;
}

/// NoRole for an unknown name.
QPalette::ColorRole colorRole(const QString& name)
{
    static const QHash<QString, QPalette::ColorRole> roles{
        {QStringLiteral("fg"), QPalette::Text},
        {QStringLiteral("button"), QPalette::Button},
        {QStringLiteral("light"), QPalette::Light},
        {QStringLiteral("midlight"), QPalette::Midlight},
        {QStringLiteral("dark"), QPalette::Dark},
        {QStringLiteral("mid"), QPalette::Mid},
        {QStringLiteral("editText"), QPalette::Text},
        {QStringLiteral("brightText"), QPalette::BrightText},
        {QStringLiteral("buttonText"), QPalette::ButtonText},
        {QStringLiteral("editBg"), QPalette::Base},
        {QStringLiteral("bg"), QPalette::Window},
        {QStringLiteral("shadow"), QPalette::Shadow},
        {QStringLiteral("highlight"), QPalette::Highlight},
        {QStringLiteral("highlightedText"), QPalette::HighlightedText},
        {QStringLiteral("link"), QPalette::Link},
        {QStringLiteral("linkvisited"), QPalette::LinkVisited},
        {QStringLiteral("windowText"), QPalette::WindowText},
        {QStringLiteral("background"), QPalette::Window},
        {QStringLiteral("foreground"), QPalette::Text},
    };
    return roles.value(name, roles.value(name.toLower(), QPalette::NoRole));
}

/// 0 for an unknown name.
int fontWeight(const QString& name)
{
    static const QHash<QString, int> weights{
        {QStringLiteral("light"), QFont::Light},       {QStringLiteral("normal"), QFont::Normal},
        {QStringLiteral("demibold"), QFont::DemiBold}, {QStringLiteral("bold"), QFont::Bold},
        {QStringLiteral("black"), QFont::Black},
    };
    return weights.value(name.toLower());
}

QColor colorOfEntry(const ORVATree* entry, const QString& text)
{
    const QColor color = orvaPrefs->getColor(text);
    if (!color.isValid()) {
        orvaSemanticError(entry) << "error specifying color";
    }
    return color;
}

void parseColorGroup(const ORVATree* entries, QPalette& palette, std::initializer_list<QPalette::ColorGroup> groups)
{
    for (const ORVATree* entry : entries->children()) {
        const QPalette::ColorRole role = colorRole(entry->getName());
        if (role == QPalette::NoRole) {
            continue;
        }
        const QString colorText = entry->getValue().section(QLatin1Char(':'), 0, 0);
        const QString imageFile = entry->getValue().section(QLatin1Char(':'), 1);
        QPixmap texture;
        if (entry->getValue().contains(QLatin1Char(':'))) {
            texture = ORVAFile::readFileAsPixmap(imageFile);
            if (texture.isNull()) {
                orvaSemanticError(entry) << "can't load pixmap";
            }
        }
        const QColor color = colorOfEntry(entry, colorText);
        if (!color.isValid()) {
            continue;
        }
        const QBrush brush = texture.isNull() ? QBrush(color) : QBrush(color, texture);
        for (const QPalette::ColorGroup group : groups) {
            palette.setBrush(group, role, brush);
            if (role == QPalette::Text) {
                palette.setBrush(group, QPalette::WindowText, brush);
            }
        }
    }
}

void parseOneColor(const ORVATree* entries, const char* tag, QColor& color)
{
    if (const ORVATree* entry = entries->findLocalNoCase(QLatin1String(tag))) {
        const QColor found = colorOfEntry(entry, entry->getValue());
        if (found.isValid()) {
            color = found;
        }
    }
}

void parseFont(const ORVATree* tree, const char* tag, QFont& font)
{
    const ORVATree* entries = tree->findLocalNoCase(QLatin1String(tag));
    if (!entries) {
        return;
    }
    if (const ORVATree* family = entries->findLocal(QStringLiteral("family"))) {
        font.setFamily(family->getValue());
    }
    if (const ORVATree* size = entries->findLocal(QStringLiteral("size"))) {
        if (size->intValue() > 0) {
            font.setPointSize(size->intValue());
        } else {
            orvaSemanticError(size) << "size must be a positive integer";
        }
    }
    if (const ORVATree* weight = entries->findLocal(QStringLiteral("weight"))) {
        if (const int value = fontWeight(weight->getValue())) {
            font.setWeight(value);
        } else {
            orvaSemanticError(weight) << "unkown weight, must be light | normal | demibold | bold | black";
        }
    }
    if (const ORVATree* fixedPitch = entries->findLocal(QStringLiteral("fixedPitch"))) {
        font.setFixedPitch(fixedPitch->boolValue());
    }
    if (const ORVATree* italic = entries->findLocal(QStringLiteral("italic"))) {
        font.setItalic(italic->boolValue());
    }
}

/// Made once for each name and kept. The application's style for a name that Qt does not know.
QStyle* lookupOrCreateQtStyle(const QString& name)
{
    static QHash<QString, QStyle*> styles;
    QStyle*& style = styles[name];
    if (!style) {
        style = QStyleFactory::create(name);
        if (!style) {
            styles.remove(name);
            orvaWarning("ORVAStyle") << "qtStyle not found " << name.toHtmlEscaped();
            return QApplication::style();
        }
        style->setParent(qApp);
    }
    return style;
}

QFont scaled(QFont font, float factor)
{
    const int size = font.pointSize() > 0 ? font.pointSize() : QFontInfo(font).pointSize();
    font.setPointSize(std::max(int(float(size) * factor), orvaPrefs->globalFontMinSize()));
    return font;
}

/// An invalid colour leaves that of the other texts.
QPalette withTextColors(const QPalette& base, const QColor& color, const QColor& disabledColor)
{
    QPalette palette = base;
    for (const QPalette::ColorGroup group : {QPalette::Active, QPalette::Inactive, QPalette::Disabled}) {
        const QColor& own = group == QPalette::Disabled ? disabledColor : color;
        const QColor text = own.isValid() ? own : base.color(group, QPalette::WindowText);
        palette.setBrush(group, QPalette::Text, text);
        palette.setBrush(group, QPalette::WindowText, text);
    }
    return palette;
}

} // namespace

ORVAStyle::ORVAStyle(const QString& name) : ORVASmallQObject(orvaPrefs), _qtStyle(QApplication::style())
{
    setObjectName(name);
}

ORVAStyle::~ORVAStyle() = default;

void ORVAStyle::ref()
{
    ++_references;
}

void ORVAStyle::unref()
{
    if (--_references <= 0) {
        delete this;
    }
}

const QPalette& ORVAStyle::boxPalette() const
{
    if (!_boxPaletteBuilt) {
        _boxPalette = withTextColors(_defaultPalette, _boxColor, _disabledBoxColor);
        _boxPaletteBuilt = true;
    }
    return _boxPalette;
}

const QPalette& ORVAStyle::tabPalette() const
{
    if (!_tabPaletteBuilt) {
        _tabPalette = withTextColors(_defaultPalette, _tabColor, _disabledTabColor);
        _tabPaletteBuilt = true;
    }
    return _tabPalette;
}

QFont ORVAStyle::titleFont(float factor) const
{
    return scaled(_titleFont, factor);
}

QFont ORVAStyle::editFont(float factor) const
{
    return scaled(_editFont, factor);
}

QFont ORVAStyle::tabFont(float factor) const
{
    return scaled(_tabFont, factor);
}

QFont ORVAStyle::boxFont(float factor) const
{
    return scaled(_boxFont, factor);
}

ORVATree* ORVAStyle::lookupPrototype(const QString& name) const
{
    return _prototypes.value(name);
}

void ORVAStyle::copyFrom(const ORVAStyle* base)
{
    if (base) {
        _qtStyle = base->_qtStyle;
        _defaultPalette = base->_defaultPalette;
        _boxColor = base->_boxColor;
        _tabColor = base->_tabColor;
        _disabledBoxColor = base->_disabledBoxColor;
        _disabledTabColor = base->_disabledTabColor;
        _titleFont = base->_titleFont;
        _editFont = base->_editFont;
        _tabFont = base->_tabFont;
        _boxFont = base->_boxFont;
        _prototypes = base->_prototypes;
        return;
    }
    _defaultPalette = QApplication::palette();
    // All of it counts: a widget takes what its palette and font leave open from the one around it.
    _defaultPalette.resolve(~0u);
    _titleFont = QApplication::font();
    _titleFont.resolve(~0u);
    _editFont = _tabFont = _boxFont = _titleFont;
}

void ORVAStyle::internalParse(ORVATree* tree)
{
    if (const ORVATree* colors = tree->findLocal(QStringLiteral("colors"))) {
        parseColorGroup(colors, _defaultPalette, {QPalette::Active, QPalette::Inactive});
        parseOneColor(colors, "tabText", _tabColor);
        parseOneColor(colors, "boxText", _boxColor);
    }
    if (const ORVATree* colors = tree->findLocal(QStringLiteral("disabledColors"))) {
        parseColorGroup(colors, _defaultPalette, {QPalette::Disabled});
        parseOneColor(colors, "tabText", _disabledTabColor);
        parseOneColor(colors, "boxText", _disabledBoxColor);
    }
    parseFont(tree, "titleFont", _titleFont);
    parseFont(tree, "editFont", _editFont);
    parseFont(tree, "tabFont", _tabFont);
    parseFont(tree, "boxFont", _boxFont);
    if (const ORVATree* qtStyle = tree->findLocalNoCase(QStringLiteral("qtStyle"))) {
        _qtStyle = lookupOrCreateQtStyle(qtStyle->getValue());
    }
    ORVATreeVector prototypes;
    tree->findAllLocal(prototypes, QStringLiteral("Prototype"));
    for (ORVATree* prototype : prototypes) {
        _prototypes[prototype->getValue()] = prototype;
    }
}

void ORVAStyle::registerStyle(ORVATree* tree)
{
    if (tree->count() > 0) {
        definitions[tree->getValue()] = tree;
    }
}

ORVAStyle* ORVAStyle::addStyle(ORVATree* tree, const QString& scope, const QString& fallbackScope)
{
    registerStyle(tree);
    ORVAStyle* style = createStyle(tree, scope, fallbackScope, false);
    if (style) {
        insertStyle(style);
    } else {
        orvaSemanticError(tree) << "style could not be created";
    }
    return style;
}

ORVAStyle*
ORVAStyle::createStyle(ORVATree* tree, const QString& scope, const QString& fallbackScope, bool deriveFromTop)
{
    const QString& name = tree->getValue();
    if (tree->count() == 0) {
        ORVAStyle* known = lookupStyle(name, scope, fallbackScope);
        if (!known) {
            orvaSemanticError(tree) << "style not found";
        }
        return known;
    }

    ORVAStyle* base = nullptr;
    if (const ORVATree* derive = tree->findLocal(QStringLiteral("derive"))) {
        const QString& baseName = derive->getValue();
        underConstruction.insert(tree);
        if (baseName == name || underConstruction.contains(findDefinition(baseName, scope, fallbackScope))) {
            orvaSemanticError(derive) << "can't derive style from itself";
        } else if (!(base = lookupStyle(baseName, scope, fallbackScope))) {
            orvaSemanticError(derive) << "style not found";
        }
        underConstruction.remove(tree);
    } else if (deriveFromTop) {
        base = top();
    }
    auto* style = new ORVAStyle(instanceName(scope, name));
    style->copyFrom(base);
    style->internalParse(tree);
    return style;
}

ORVAStyle* ORVAStyle::lookupStyle(const QString& name, const QString& scope, const QString& fallbackScope)
{
    const auto known = instances.constFind(instanceName(scope, name));
    if (known != instances.constEnd()) {
        return known->get();
    }
    ORVATree* definition = findDefinition(name, scope, fallbackScope);
    return definition ? addStyle(definition, scope, fallbackScope) : nullptr;
}

void ORVAStyle::insertStyle(ORVAStyle* style)
{
    instances[style->objectName()] = style;
}

void ORVAStyle::clear()
{
    instances.clear();
    clearStack();
    definitions.clear();
}

void ORVAStyle::push(ORVAStyle* style)
{
    stack.emplace_back(style);
}

void ORVAStyle::pop()
{
    if (!stack.empty()) {
        stack.pop_back();
    }
}

ORVAStyle* ORVAStyle::top()
{
    if (!stack.empty()) {
        return stack.back().get();
    }
    if (ORVAStyle* style = lookupStyle(defaultStyleName, QString(), QString())) {
        return style;
    }
    orvaError("ORVAStyle") << "missing default style";
    auto* style = new ORVAStyle(instanceName(QString(), defaultStyleName));
    style->copyFrom(nullptr);
    insertStyle(style);
    return style;
}

void ORVAStyle::pushDefault(const QString& scope, const QString& fallbackScope)
{
    if (ORVAStyle* style = lookupStyle(QStringLiteral("default"), scope, fallbackScope)) {
        push(style);
    } else {
        orvaError("ORVAStyle") << "missing default style";
    }
}

void ORVAStyle::clearStack()
{
    stack.clear();
}

int ORVAStyle::stackSize()
{
    return int(stack.size());
}

bool ORVAStyle::areBrushesEqual(
    const ORVAStyle* first, const ORVAStyle* second, QPalette::ColorRole role, QPalette::ColorGroup group)
{
    return first->_defaultPalette.brush(group, role) == second->_defaultPalette.brush(group, role);
}
