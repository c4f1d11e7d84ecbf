#pragma once

#include "ORVAControlsExport.h"
#include "ORVAFrameControl.h"

class ORVAImageView;

/// The tag "Image": a picture from a file or a script.
///
/// The view has the picture's size, times the panel's scale, or scales the picture to any size with "autoResize".
class ORVACONTROLS_EXPORT ORVAImageControl : public ORVAFrameControl
{
    Q_OBJECT
public:
    ORVAImageControl();

    void setupTypicalTags() override;
    void setup(QWidget* parent) override;

public slots:
    void setPixmapFile(const QString& filename);
    void setPixmap(const QPixmap& pixmap);
    void setImageFile(const QString& filename);
    void setImage(const QImage& image);
    void setSizeHint(const QSize& size) override;

protected:
    void updateSizeHint();

private:
    ORVAImageView* _view = nullptr;
    bool _autoResize = false;
};
