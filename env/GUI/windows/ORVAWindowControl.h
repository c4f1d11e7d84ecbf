#pragma once

#include "ORVAVector2fField.h"
#include "ORVAWidgetControl.h"

#include <QRect>

class QDialog;
class QMainWindow;

/// A module's window: the control of a "Window" node.
///
/// Its top widget is a modal dialog, a main window of its own, a main window above its parent or a plain widget inside
/// it, as the window flags (ORVAModule::WindowFlags) say. Closing a window or dialog deletes it with its control.
class ORVAGUICORE_EXPORT ORVAWindowControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVAWindowControl();
    ~ORVAWindowControl() override;

    bool eventFilter(QObject* watched, QEvent* event) override;
    void setup(QWidget* parent) override;
    void setupChildren() override;

    /// Puts the content of an open panel into a window of the other form.
    void applyWindowMode(int mode);
    /// Runs updateField() of the widgets whose property waitsForApply is true: what was typed there may not count yet.
    void applyTyped();
    /// The same for a part that is about to go.
    static void applyTyped(const QWidget* part);
    /// Hides it. An editor that kept the keyboard would hand its text over while it ends.
    /// If the keyboard was in it, the window's property keyboardPassesOn lets a viewer that is built at once take it.
    static void hideForGood(QWidget* part);
    /// Whether a script has given it a width and a height, maybe before it is shown.
    bool hasOwnSize() const { return _hasOwnSize; }

signals:
    void windowClosing(ORVAWindowControl* window);
    /// A command bound to it may call setCloseAllowed(false).
    void shouldCloseCommand();
    void hiddenCommandRequest();

public slots:
    void setGeometry(const QRect& geometry);
    QRect geometry() const;
    void resize(const QSize& size);
    void resize(int w, int h);
    void setWidth(int width);
    void setHeight(int height);
    void resizeToMin();
    void resizeToHint();
    /// Lays the window out anew at its minimum size. The first argument has no effect.
    void updateFrame(bool minimum, bool center);
    void updateFrame(bool minimum);
    void updateFrame();
    QRect screenGeometry() const;
    void show();
    void hide();
    void close();
    void setCloseAllowed(bool flag);
    void center();
    /// Keeps the window within the free part of its screen. A content that needs more room gets scroll bars.
    void fitIntoScreen();
    /// Beside the control's widget; align takes Qt's alignment flags.
    void moveTo(ORVAWidgetControl* w, int align, int xdistance, int ydistance);
    void moveTo(ORVAWidgetControl* w, int align);
    void move(int x, int y);
    void showNormal();
    void showFullscreen();
    void showMaximized();
    void raise();
    void raiseWindow();
    void setTitle(const QString& title) override;
    QString title() const;
    void accept();
    void reject();
    void done(int result);
    /// Runs a modal dialog. The control may be gone when it returns.
    int exec();
    void setBackgroundImage(const QString& image);
    void setBackgroundImage(const QString& image, bool automask);
    void setBackgroundImage(const QString& image, bool automask, int resize);
    /// The button that drags the window: 0 left, 1 middle, 2 right, -1 none.
    void setEnableMouseMoving(int button);
    void startMouseMove();
    void stopMouseMove();
    /// The field receives the window's position during a drag.
    void setMouseMoveField(ORVAVector2fField* field);
    void setMinWidth(int s) override;
    void setMinHeight(int s) override;
    /// Null when the content is no tab view.
    ORVAWidgetControl* getTabViewControl();

protected slots:
    void updateTitle();

private:
    QWidget* createTopWidget();
    QMainWindow* createMainWindow(int mode, Qt::WindowFlags flags) const;
    void setupTitle();
    /// Drops what waits for its Apply button when the user has cancelled a dialog.
    bool checkShouldCloseCommand(bool isCancelled = false);
    void closeDialog(int result);
    bool handleClose(QEvent* event);
    /// Announces it, and ends the menus and dialogs above the window.
    void prepareToClose();
    bool handleMouseDrag(QEvent* event);
    void dragTo(const QPoint& position);

    int _windowFlags = 0;
    QMainWindow* _mainWindow = nullptr;
    QDialog* _dialog = nullptr;
    QWidget* _content = nullptr;
    QWidget* _scroller = nullptr; ///< Holds the content where the screen is too small for it.
    QPointer<QWidget> _parentWidget;
    QRect _savedGeometry;
    bool _isPanel = false;
    bool _hasOwnSize = false;
    bool _closeAllowed = true;
    bool _mouseMovingEnabled = false;
    bool _mouseMoving = false;
    Qt::MouseButton _mouseMoveButton = Qt::LeftButton;
    QPoint _lastMousePosition;
    QPointer<ORVAVector2fField> _mouseMoveField;
};
