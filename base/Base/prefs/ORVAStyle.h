#pragma once

#include "ORVABaseExport.h"
#include "ORVASmallQObject.h"
#include "ORVATree.h"

#include <QFont>
#include <QHash>
#include <QPalette>
#include <QString>

class QStyle;

/// A named look of panels and windows: palettes, fonts, the Qt style and prototypes of controls.
///
/// Made from a DefineStyle entry for one scope ("Panel", "Application"). Counted: a new style has no reference, and
/// the last unref() deletes it. The style on top of the process-wide stack holds for controls built meanwhile.
class ORVABASE_EXPORT ORVAStyle : public ORVASmallQObject
{
public:
    void ref();
    void unref();

    const QPalette& defaultPalette() const { return _defaultPalette; }
    const QPalette& boxPalette() const;
    const QPalette& tabPalette() const;
    /// Fonts are scaled by the factor, but never smaller than ORVAPrefs::globalFontMinSize().
    QFont titleFont(float factor) const;
    QFont editFont(float factor) const;
    QFont tabFont(float factor) const;
    QFont boxFont(float factor) const;
    QStyle* qtStyle() const { return _qtStyle; }
    /// Null when the style has no prototype of that name.
    ORVATree* lookupPrototype(const QString& name) const;

    static void registerStyle(ORVATree* tree);
    /// Registers the definition and the style made from it. Null after a reported error.
    static ORVAStyle* addStyle(ORVATree* tree, const QString& scope, const QString& fallbackScope);
    /// A node without children names an existing style. Null after a reported error.
    static ORVAStyle*
    createStyle(ORVATree* tree, const QString& scope, const QString& fallbackScope, bool deriveFromTop);
    static ORVAStyle* lookupStyle(const QString& name, const QString& scope, const QString& fallbackScope);
    static void insertStyle(ORVAStyle* style);
    static void clear();

    static void push(ORVAStyle* style);
    static void pop();
    /// Never null: without any style on the stack the style "_default", else an empty one.
    static ORVAStyle* top();
    static void pushDefault(const QString& scope, const QString& fallbackScope);
    static void clearStack();
    static int stackSize();

    static bool areBrushesEqual(
        const ORVAStyle* first, const ORVAStyle* second, QPalette::ColorRole role, QPalette::ColorGroup group);

private:
    explicit ORVAStyle(const QString& name);
    ~ORVAStyle() override;

    void copyFrom(const ORVAStyle* base);
    void internalParse(ORVATree* tree);

    int _references = 0;
    /// Referenced, since open panels keep their styles across a reload.
    QHash<QString, ORVATreePtr> _prototypes;
    QPalette _defaultPalette;
    mutable QPalette _boxPalette;
    mutable QPalette _tabPalette;
    mutable bool _boxPaletteBuilt = false;
    mutable bool _tabPaletteBuilt = false;
    /// Invalid where the titles have the colour of other texts.
    QColor _boxColor;
    QColor _tabColor;
    QColor _disabledBoxColor;
    QColor _disabledTabColor;
    QFont _titleFont;
    QFont _editFont;
    QFont _tabFont;
    QFont _boxFont;
    QStyle* _qtStyle;
};
