#pragma once

#include "ORVAControlsExport.h"
#include "ORVASimpleWidgetControl.h"

class ORVAScreenshotGallery;

/// The tag "ScreenshotGallery".
class ORVACONTROLS_EXPORT ORVAScreenshotGalleryControl : public ORVASimpleWidgetControl
{
    Q_OBJECT
public:
    void setup(QWidget* parent) override;

public slots:
    /// Both empty the gallery.
    void setDirectory(const QString& dir);
    void setApplication(const QString& application);
    void clear();
    /// Shows all that the directory holds.
    void reload();

private:
    ORVAScreenshotGallery* _gallery = nullptr;
};
