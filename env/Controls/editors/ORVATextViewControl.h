#pragma once

#include "ORVAAccessibleSizeHint.h"
#include "ORVATextViewWidget.h"
#include "ORVAWidgetControl.h"

class ORVAParenthesisMatcher;

/// The tag "TextView": a text of many lines for the field that the tag's value names, or for scripts alone.
class ORVACONTROLS_EXPORT ORVATextViewControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVATextViewControl();
    void setupTypicalTags() override;
    void setup(QWidget* parent) override;
    void applyStyle() override;
    void setSizeHint(const QSize& size) override;

public slots:
    /// What scripts change reaches the field as typed text does.
    void setText(const QString& text);
    void appendText(const QString& text);
    QString text() const;
    void setCursorPosition(int para, int index);
    /// x is the paragraph, y the character in it.
    QPoint getCursorPosition() const;
    void insert(const QString& text);

private slots:
    void slotCursorPositionChanged();

private:
    bool isOn(const char* tag, bool defaultValue) const;
    /// In lower case; empty without the tag.
    QString word(const char* tag) const;
    bool setupHighlighter();
    void setupWrapping();

    ORVAWithSizeHint<ORVATextViewWidget>* _view = nullptr;
    ORVAParenthesisMatcher* _matcher = nullptr;
};
