#pragma once

#include "ORVAScreenshotFile.h"
#include "Q3IconView.h"

class QMimeData;

/// The thumbnail of one screenshot in an ORVAThumbView, which owns it.
class ORVACONTROLS_EXPORT ORVAThumbViewItem : public Q3IconViewItem, public ORVAScreenshotFile
{
public:
    ORVAThumbViewItem(Q3IconView* parent, const QString& file);

    /// Its texts "Title", "Comment" and "TechInfo" describe the shot. Null when it could not be read.
    const QImage& thumbnail() const { return _thumbnail; }

private:
    QImage _thumbnail;
};

/// The thumbnails of the screenshot gallery. Their files can be dragged and copied to other programs.
class ORVACONTROLS_EXPORT ORVAThumbView : public Q3IconView
{
    Q_OBJECT
public:
    explicit ORVAThumbView(QWidget* parent);

    QSize sizeHint() const override { return {96, 96}; }
    QSize minimumSizeHint() const override { return sizeHint(); }
    /// In the order of the view.
    QStringList fileNames(bool onlySelected) const;
    void removeFile(const QString& file);

public slots:
    void copyToClipboard();

protected:
    QDrag* dragObject() override;

private:
    /// Null without a selection; the caller owns it.
    QMimeData* createSelectionData() const;
};
