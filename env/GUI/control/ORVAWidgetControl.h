#pragma once

#include "ORVAField.h"
#include "ORVAGUICoreExport.h"
#include "ORVAModule.h"
#include "ORVASmartPtr.h"
#include "ORVAStyle.h"
#include "ORVATree.h"

#include <QIcon>
#include <QObject>
#include <QPointer>
#include <QSize>
#include <QWidget>

class ORVAWidgetControlContextInfo;
class QAbstractButton;

/// One element of a module panel: made for one node of the panel's definition, owning one widget.
///
/// The control factory creates it and calls createWidget(), which runs a fixed sequence of virtual steps. From then on
/// the control is a QObject child of its widget and dies with it. Public slots and signals are the script interface;
/// their order is part of it.
class ORVAGUICORE_EXPORT ORVAWidgetControl : public QObject
{
    Q_OBJECT
public:
    /// Where trimString shortens a text.
    enum _trim { TrimLeft, TrimCenter, TrimRight, TrimNone };

    /// Whose widths and heights a control shares inside its container, unless the definition names a group for it.
    enum class AlignsWith {
        Nobody,
        /// All that are one line high, like buttons and labels.
        Lines,
        Fields,
        VectorFields,
        Vectors,
        /// The heights of controls of the same class.
        OwnClass
    };

    ORVAWidgetControl();
    ~ORVAWidgetControl() override;

    /// Builds the widget, its children and its script bindings. Null when the class made no widget.
    QWidget* createWidget(
        ORVAWidgetControl* parentControl, QWidget* parent, ORVATree* tree, ORVAModule* module,
        ORVAWidgetControlContextInfo* contextInfo);

    // --- the steps of createWidget, in this order; control classes override them -------------------------------------

    /// Creates _widget.
    virtual void setup(QWidget* parent);
    /// Reads the tags that every control understands.
    virtual void setupControlTags();
    /// Reads the tags of the control class.
    virtual void setupTypicalTags();
    virtual void registerControl();
    virtual void deregisterControl();
    virtual void setupChildren();
    virtual void setupExplicitSizeTags();

    // --- automatic layout --------------------------------------------------------------------------------------------

    virtual int colSizeHint(int column);
    virtual int rowSizeHint(int row);
    /// True when the size changed something, which makes the layout go on.
    virtual bool setColSize(int column, int size);
    virtual bool setRowSize(int row, int size);
    virtual ORVAWidgetControl* childControl(int column, int row);
    /// Once the window is laid out.
    virtual void postLayoutCall();
    virtual void setSpacing(int spacing);
    virtual int spacing();
    virtual void setMargin(int margin);
    virtual int margin();
    virtual void setSizeHint(const QSize& size);
    virtual void postWakeupCommand();
    virtual int labelIndent();
    virtual void setLabelIndent(int indent);
    /// False, with a message, when an enclosing control uses one of the groups.
    virtual bool verifyThatParentsHaveDifferentAlignGroups(const QString& groupX, const QString& groupY);
    virtual void applyStyle();

    QString alignGroupX() const { return _alignGroupX; }
    QString alignGroupY() const { return _alignGroupY; }
    QString alignGroupLabels() const { return _alignGroupLabels; }
    void setAlignGroupX(const QString& group) { _alignGroupX = group; }
    void setAlignGroupY(const QString& group) { _alignGroupY = group; }
    void setAlignGroupLabels(const QString& group) { _alignGroupLabels = group; }
    QString childAlignGroupX() const { return _childAlignGroupX; }
    QString childAlignGroupY() const { return _childAlignGroupY; }
    int maxColIndex() const { return _maxColIndex; }
    int maxRowIndex() const { return _maxRowIndex; }
    int layoutXDepth() const { return _layoutXDepth; }
    int layoutYDepth() const { return _layoutYDepth; }
    void setLayoutXDepth(int depth) { _layoutXDepth = depth; }
    void setLayoutYDepth(int depth) { _layoutYDepth = depth; }
    AlignsWith alignsWith() const { return _alignsWith; }
    bool isContainer() const { return _isContainer; }
    bool needsPostLayout() const { return _needsPostLayout; }
    bool ignoreAutoLayout() const { return _ignoreAutoLayout; }

    // --- definition --------------------------------------------------------------------------------------------------

    /// A child of the control's node, else of its style prototype, else null.
    ORVATree* findLocal(const QString& name) const;
    ORVATree* findLocalNoCase(const QString& name) const;
    /// The name is what ORVATree::constString returned.
    ORVATree* constFindLocal(const QString* constName) const;
    /// The field that the node's value names. Null after a message when there is none, or when it is not of the class.
    ORVAField* lookupField(ORVATree* tree, const char* className = nullptr, bool reportTypeErrors = true);
    /// The prototype gives defaults for the tags that the node lacks; set before createWidget.
    void setPrototype(ORVATree* prototype) { _prototype = prototype; }
    /// From the tags "alignX" and "alignY"; containers place the control in its cell by them.
    Qt::Alignment getAlignmentFlags() const;

    static QString trimString(const QString& text, QWidget* widget, _trim mode);
    /// The control that made this widget; null when none did.
    static ORVAWidgetControl* findControlForWidget(const QWidget* widget);
    /// The same for the widget or its nearest ancestor with a control.
    static ORVAWidgetControl* findControlForWidgetUpwards(const QWidget* widget);

signals:
    void wakeupCommand();
    void droppedFileCommand(const QString& file);
    void droppedObjectCommand(QObject* object);
    void resizeCommand();
    void initCommand(ORVAWidgetControl* control);
    void destroyedCommand(ORVAWidgetControl* control);

public slots:
    void adjustSize();
    virtual void setEnabled(bool on);
    virtual void setVisible(bool on);
    virtual bool isVisible();
    virtual void setFocus();
    virtual bool hasFocus();
    virtual void setToolTip(const QString& text);
    virtual void setWhatsThis(const QString& text);
    virtual void setTitle(const QString& title);
    virtual QString windowHandle();
    void displayWhatsThis();
    void displayWhatsThis(const QString& text);
    QWidget* widget() const { return _widget; }
    virtual bool createScreenshot(const QString& filename);
    /// Saves the widget among the user's screenshots and announces it. The file's name, empty on failure.
    QString createGlobalScreenshot();
    QString applicationName();
    QSize size() const;
    int width() const;
    int height() const;
    int minWidth() const;
    int minHeight() const;
    int maxWidth() const;
    int maxHeight() const;
    virtual void setMinWidth(int width);
    virtual void setMinHeight(int height);
    void setMaxWidth(int width);
    void setMaxHeight(int height);
    QSize sizeHint() const;
    QSize minSize() const;
    QSize maxSize() const;
    void setMinSize(const QSize& size);
    void setMaxSize(const QSize& size);
    void updateLayout();
    int windowID() const { return _windowID; }
    float scaleFactor() const { return _scaleFactor; }
    ORVAModule* module() const { return _module; }
    ORVATree* tree() const { return _tree; }
    ORVAStyle* style() const { return _style; }
    bool expandX() const { return _expandX; }
    bool expandY() const { return _expandY; }
    ORVAWidgetControl* control(const QString& name);
    QString getType() const;
    QString getName() const { return objectName(); }
    bool acceptDrops() const;
    void setAcceptDrops(bool on);
    void raiseWidget();
    void debugLayout();
    void setStyle(ORVAStyle* style);
    /// Controls that don't expand never grow beyond their preferred size.
    void updateMaxSize();
    bool showODLFileForWidget(QWidget* widget);
    bool showHelpContextMenuForWidget(QWidget* widget);
    /// What the window shows there when nothing covers it; a width or height of -1 reaches the window's edge.
    bool createScreenshot(QWidget* widget, const QString& filename, int x = 0, int y = 0, int w = -1, int h = -1);

protected:
    ORVAField* lookupField(const QString& name, ORVATree* tree, const char* className, bool reportTypeErrors);
    static QString uniqueGroupString();
    void setupScaleFactor();
    void updateMaxSize(bool force);
    /// What a script has changed would only reach the sizes of the window with the next events.
    static void settleLayouts();
    static void applyPalette(QWidget* widget, const QPalette& palette);
    /// applyStyle of controls that show a value instead of a title.
    void applyEditStyle();
    /// The expand flag that a size-policy word stands for; false for a missing node.
    static bool shouldExpandCheck(ORVATree* tree);

    QString trimString(const QString& text, QWidget* widget) const { return trimString(text, widget, _trimMode); }
    /// Images that can't be read are reported and empty.
    QImage readImage(const QString& file, float scale);
    QImage readImage(ORVATree* tree, float scale);
    QPixmap readPixmap(const QString& file, float scale);
    QPixmap readPixmap(ORVATree* tree, float scale);
    QPixmap readPixmap(const QString& file) { return readPixmap(file, _scaleFactor); }
    QPixmap readPixmap(ORVATree* tree) { return readPixmap(tree, _scaleFactor); }
    /// Adds the image that the tag names to the icon; false without the tag.
    bool createIconSetPixmap(
        QIcon& icon, const char* tag, QIcon::Mode mode, QIcon::State state, bool useControlSize, QSize* size);
    /// From the tags "normalOnImage" to "disabledOffImage"; sizes the button to them.
    bool createIconSet(QIcon& icon, QAbstractButton* button, bool useControlSize);
    QSize defaultIconSize() const;

    bool _registered = false;
    /// Made from a node that an enclosing control was made from: commands, visibility, enabling, scale, sizes and the
    /// own alignment groups are that one's.
    bool _isSecondRun = false;
    bool _needsPostLayout = true;
    bool _ignoreAutoLayout = false;
    bool _isContainer = false;
    bool _expandX = false;
    bool _expandY = false;
    bool _iconsTakeControlSize = false;
    ORVATreePtr _tree;
    ORVATreePtr _prototype;
    ORVASmartPtr<ORVAStyle> _style;
    QWidget* _widget = nullptr;
    int _windowID = 0;
    float _scaleFactor = 1;
    /// Only while createWidget runs.
    ORVAWidgetControlContextInfo* _contextInfo = nullptr;
    /// Set in the constructor.
    AlignsWith _alignsWith = AlignsWith::Nobody;
    QString _alignGroupX;
    QString _alignGroupY;
    QString _alignGroupLabels;
    QString _childAlignGroupX;
    QString _childAlignGroupY;
    int _maxColIndex = 0;
    int _maxRowIndex = 0;
    int _layoutXDepth = 0;
    int _layoutYDepth = 0;
    QPointer<ORVAModule> _module;
    /// The field that a single-field control edits.
    QPointer<ORVAField> _field;
    _trim _trimMode = TrimNone;

private:
    void applyQtStyle();
    void inheritAlignGroups();
    void setupCommandTags();
    void setupFieldExpression(const char* tag, const char* slot);

    static int _uniqAlignGroupCounter;
};
