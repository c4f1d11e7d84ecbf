#pragma once

#include "ORVAVTKAdaptor.h"

/// The tag "vtkRenderWidget": shows the renderer of the module's field "outputRenderer" in a window of its own.
///
/// A renderer is in one window at a time: of two panels, the one that heard of the field last shows it.
class ORVAVTKRENDERWIDGET_EXPORT ORVAVTKRenderWidget : public ORVAVTKAdaptor
{
    Q_OBJECT
public:
    /// Null for a second call.
    QWidget* createWidget(QWidget* parent) override;

public slots:
    void fieldChanged(const QString& name, const QString& value);

private:
    static void manualPaintFunc(void* control);
};
