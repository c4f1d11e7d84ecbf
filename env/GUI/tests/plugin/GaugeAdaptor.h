#pragma once

#include "ORVAWidgetControlAdaptor.h"

class QLabel;

/// A plug-in's control for tests: shows the field that it names, and reads tags of its own while it is made.
class GaugeAdaptor : public ORVAWidgetControlAdaptor
{
    Q_OBJECT
public:
    QWidget* createWidget(QWidget* parent) override;

public slots:
    void show(const QString& name, const QString& value);

private:
    QLabel* _label = nullptr;
};
