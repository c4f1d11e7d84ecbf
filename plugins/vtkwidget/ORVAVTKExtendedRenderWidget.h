#pragma once

#include "ORVAVTKAdaptor.h"

/// The tag "vtkExtendedRenderWidget": hands the panel's widget to the module through "outputvtkKXQtParent", and shows
/// the window that the module then makes in it and offers in "outputvtkKXQtRenderWindow".
///
/// Either side may go first. Of two panels the later one has the module's window until it is closed.
class ORVAVTKRENDERWIDGET_EXPORT ORVAVTKExtendedRenderWidget : public ORVAVTKAdaptor
{
    Q_OBJECT
public:
    ~ORVAVTKExtendedRenderWidget() override;
    /// Null, with a line on standard error, when the module makes no window.
    QWidget* createWidget(QWidget* parent) override;

public slots:
    void fieldChanged(const QString& name, const QString& value);
    void structChanged(const QString& name, const QString& value);

private:
    static void manualPaintFunc(void* control);
    void offerParent(QWidget* parent);
    bool hasLostItsPicture() const;
    void _updateWindowAndInteractor();

    QPointer<QWidget> _parent;
    QPointer<kx::KXVTKParentWrapper> _parentWrapper;
    /// The control itself is making the module change its fields.
    bool _updating = false;
};
