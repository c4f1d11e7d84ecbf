#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

#include <QLabel>

/// A label that adapts its text to its width: shortens it when told how, else breaks it into lines.
class ORVACONTROLS_EXPORT ORVALabel : public QLabel
{
    Q_OBJECT
public:
    explicit ORVALabel(const QString& text, QWidget* parent);

    void setTrimMode(ORVAWidgetControl::_trim mode);
    /// text() is what is left of it.
    void setFullText(const QString& text);
    void setVisible(bool visible) override;
    /// That of the whole text, so a shortened label grows when there is room.
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    int heightForWidth(int width) const override;

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    /// A picture in place of the text is not.
    bool isTrimmed() const;
    void adaptText();
    void makeRoom();
    int textWidth(const QString& text) const { return fontMetrics().horizontalAdvance(text); }

    QString _fullText;
    ORVAWidgetControl::_trim _trimMode = ORVAWidgetControl::TrimNone;
};
