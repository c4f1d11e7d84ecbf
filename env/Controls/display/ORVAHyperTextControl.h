#pragma once

#include "ORVAControlsExport.h"
#include "ORVAFieldObserver.h"
#include "ORVAFrameControl.h"

class ORVAActiveTextBrowser;
class QTextDocument;

/// The tag "HyperText": rich text from the definition, a file or a field, whose links run scripts and programs.
class ORVACONTROLS_EXPORT ORVAHyperTextControl : public ORVAFrameControl
{
    Q_OBJECT
public:
    explicit ORVAHyperTextControl(bool isLabel = false);

    void setupTypicalTags() override {}
    void setup(QWidget* parent) override;
    void setSizeHint(const QSize& size) override;
    void applyStyle() override;

signals:
    /// A link "usercmd:COMMAND" was clicked.
    void commandClicked(const QString& command);

public slots:
    void fieldChanged();
    void setText(const QString& title);
    void appendText(const QString& text);
    void setTextFile(const QString& abspath);
    void setTitle(const QString& title) override;
    void backward();
    void forward();
    void scrollToAnchor(const QString& name);
    /// New contents for all elements with that tag in the text that was last set as a whole.
    void replaceText(const QString& text, const QString& tag);
    QTextDocument* document();
    void scriptClicked(const QString& script);
    /// The link under the mouse; "tooltip:TEXT" shows the text.
    void highlighted(const QString& link);

private:
    void setBrowserText(const QString& text);

    bool _isLabel;
    ORVAActiveTextBrowser* _browser = nullptr;
    QString _currentText;
    ORVAFieldObserver _observer;
};

/// The tag "HyperLabel": the same as a label, which grows to the size of its text. Scripts see the same class.
class ORVACONTROLS_EXPORT ORVAHyperLabelControl : public ORVAHyperTextControl
{
public:
    ORVAHyperLabelControl() : ORVAHyperTextControl(true) {}
};
