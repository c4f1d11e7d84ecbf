#pragma once

#include "ORVAGUICoreExport.h"

#include <QObject>
#include <QPointer>
#include <QWidget>

/// Keeps one widget at the size of another, within the first one's own limits. Neither is owned.
class ORVAGUICORE_EXPORT ORVAWidgetResizeEventFilter : public QObject
{
    Q_OBJECT
public:
    /// Which hints tighten the limits; the bits combine.
    enum SizeHintMode {
        IGNORE_SIZE_HINTS = 0,
        SIZE_HINT_AS_MINIMUM_SIZE = 1,
        SIZE_HINT_AS_MAXIMUM_SIZE = 2,
        MINIMUM_SIZE_HINT_AS_MINIMUM_SIZE = 4,
        MINIMUM_SIZE_HINT_AS_MAXIMUM_SIZE = 8
    };

    explicit ORVAWidgetResizeEventFilter(QObject* parent);
    ~ORVAWidgetResizeEventFilter() override;

    void setWidgetToResize(QWidget* widget) { _widgetToResize = widget; }
    void setWidgetToObserve(QWidget* widget);
    void setObservedWidgetsInsets(int left, int right, int top, int bottom);
    void setSizeHintMode(int mode) { _sizeHintMode = mode; }

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QPointer<QWidget> _widgetToResize;
    QPointer<QWidget> _widgetToObserve;
    int _horizontalInset = 0;
    int _verticalInset = 0;
    int _sizeHintMode = IGNORE_SIZE_HINTS;
};
