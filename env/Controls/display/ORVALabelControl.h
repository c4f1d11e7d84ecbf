#pragma once

#include "ORVAFieldObserver.h"
#include "ORVAFrameControl.h"

class QLabel;

/// The tag "Label": a text or an image. The text is fixed, or follows the field that "titleField" names.
class ORVACONTROLS_EXPORT ORVALabelControl : public ORVAFrameControl
{
    Q_OBJECT
public:
    ORVALabelControl();
    void setupTypicalTags() override;
    void setup(QWidget* parent) override;
    void postLayoutCall() override;
    int labelIndent() override;
    void setLabelIndent(int indent) override;

    QLabel* label() const { return _label; }

public slots:
    void fieldChanged();
    void setTitle(const QString& title) override;
    /// What the label shows, so the shortened text when it was shortened.
    QString title() const;
    void setPixmapFile(const QString& filename);
    void setPixmap(const QPixmap& pixmap);

private:
    void setupAlignment();

    QLabel* _label = nullptr;
    QPointer<ORVAField> _titleField;
    ORVAFieldObserver _observer;
};
