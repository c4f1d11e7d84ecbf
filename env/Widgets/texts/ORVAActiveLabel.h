#pragma once

#include "ORVAActiveTextBrowser.h"

/// Rich text with active links that looks like a label and is as large as its text.
class ORVAWIDGETS_EXPORT ORVAActiveLabel : public ORVAActiveTextBrowser
{
    Q_OBJECT
public:
    explicit ORVAActiveLabel(QWidget* parent);
    ORVAActiveLabel(const QString& text, QWidget* parent);

    void init();
    QSize sizeHint() const override { return minimumSizeHint(); }
    QSize minimumSizeHint() const override;
    /// The text takes the palette's colour for labels; the parent shows through.
    virtual void setPalette(const QPalette& palette);
};
