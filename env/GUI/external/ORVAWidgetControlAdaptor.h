#pragma once

#include "ORVAGUICoreExport.h"
#include "ORVAWidgetControlCreator.h"

#include <QFont>
#include <QObject>
#include <QPalette>
#include <QString>

class ORVAExternalWidgetControl;
class ORVAField;
class ORVAStyle;
class ORVATree;
class SoNode;

/// Base of the panel controls that plug-ins bring: one operation makes the widget, the others help it.
///
/// The control that wraps the adaptor owns it.
class ORVAGUICORE_EXPORT ORVAWidgetControlAdaptor : public QObject
{
    Q_OBJECT
public:
    ORVAWidgetControlAdaptor();
    ~ORVAWidgetControlAdaptor() override;

    virtual QWidget* createWidget(QWidget* parent) = 0;
    virtual void createChildren();
    virtual void styleChanged();

    /// The control factory owns the creator.
    static void addWidgetControlCreator(const QString& tagName, ORVAWidgetControlCreatorBase* creator);
    static ORVAWidgetControl* createWidgetControlForAdaptor(ORVAWidgetControlAdaptor* adaptor);

    // --- definition ---
    ORVATree* tree() const;
    QString treeValue() const;
    static QString treeName(ORVATree* tree);
    static QString treeValue(ORVATree* tree);
    static int treeCount(ORVATree* tree);
    static ORVATree* treeChild(ORVATree* tree, int index);
    /// Without a node, the control's own tags and those of its style prototype.
    ORVATree* findTree(ORVATree* tree, const QString& name) const;
    QString findValue(const QString& name, const QString& defaultValue = QString()) const;
    int findIntValue(const QString& name, int defaultValue = 0) const;
    int findScaledIntValue(const QString& name, int defaultValue = 0) const;
    float findFloatValue(const QString& name, float defaultValue = 0) const;

    // --- module and fields; an unknown field is reported ---
    QString fieldStringValue(const QString& name);
    QString fieldType(const QString& name);
    void setFieldStringValue(const QString& name, const QString& value);
    /// Calls the slot, a SLOT(...) with the arguments (QString name, QString value), on every change.
    void addFieldListener(const QString& name, const char* slot);
    /// The kernel module behind a module of the network; null when there is none.
    void* kxModulePtr(const QString& name);
    void* inventorModulePtr(const QString& name);
    void* fieldKXBaseValue(const QString& name);
    SoNode* fieldSoNodeValue(const QString& name);

    // --- style ---
    QPalette defaultPalette() const;
    QPalette boxPalette() const;
    QPalette tabPalette() const;
    QFont titleFont() const;
    QFont editFont(float factor = 1) const;
    QFont tabFont(float factor = 1) const;
    QFont boxFont(float factor = 1) const;

    // --- messages about the definition ---
    void printError(const QString& text) const;
    void printError(const QString& text, const QString& tagName) const;
    static void printError(const QString& text, ORVATree* tree);
    void printWarning(const QString& text) const;
    void printWarning(const QString& text, const QString& tagName) const;
    static void printWarning(const QString& text, ORVATree* tree);

protected:
    friend class ORVAExternalWidgetControl;
    void setWidgetControl(ORVAExternalWidgetControl* control) { _widgetControl = control; }

private:
    ORVAField* field(const QString& name, const char* caller);
    ORVAField* silentField(const QString& name);
    ORVAStyle* style() const;

    ORVAExternalWidgetControl* _widgetControl = nullptr;
};

/// The creator that a plug-in registers for its adaptor class.
template <class Adaptor> class ORVAExternalWidgetControlCreator : public ORVAWidgetControlCreatorBase
{
public:
    ORVAWidgetControl* createControl() override
    {
        return ORVAWidgetControlAdaptor::createWidgetControlForAdaptor(new Adaptor);
    }
};
