#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

#include <QColor>
#include <QVariant>

#include <bitset>

class QMimeData;

/// The tag "EventFilter": hands the input events of other controls to a script before their widgets see them.
///
/// Slots that look at the current event only have an effect while the script runs.
class ORVACONTROLS_EXPORT ORVAEventFilterControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVAEventFilterControl();

    bool eventFilter(QObject* watched, QEvent* event) override;
    void setup(QWidget* parent) override;
    void postLayoutCall() override;

signals:
    /// A map with the event's "type", place, button, key and the like.
    void eventFilter(const QVariant& v);

public slots:
    /// True keeps the current event from the widget.
    void setEatEvent(bool flag);
    void setEatEventDefault(bool flag) { _eatDefault = flag; }
    void acceptEvent();
    void ignoreEvent();
    QObject* eventObject();
    ORVAWidgetControl* eventControl();
    /// With `children` also all widgets that the control's widget holds now.
    void addControl(ORVAWidgetControl* control, bool children);
    void removeControl(ORVAWidgetControl* control, bool children);
    bool canDecodeText();
    bool canDecodeImage();
    bool canDecodeFiles();
    bool canDecodeColor();
    bool canDecodeField();
    bool canDecodeObject();
    QString decodeText();
    QImage decodeImage();
    QPixmap decodePixmap();
    QColor decodeColor();
    QStringList decodeFiles();
    ORVAField* decodeField();
    QObject* decodeObject();

private:
    /// An event on its way. A script may cause further ones.
    struct Current
    {
        QObject* object;
        QEvent* event;
        bool eat;
    };

    void readEventNames(ORVATree* filter);
    void setAccepted(bool accepted);
    /// Of the drag that is going on; null for other events.
    const QMimeData* draggedData() const;

    static constexpr int eventTypes = 96;
    std::bitset<eventTypes> _filter;
    bool _debug = false;
    bool _eatDefault = false;
    Current* _current = nullptr;
};
