#include "GaugeAdaptor.h"

#include "TestGaugeExport.h"

#include <QLabel>

QWidget* GaugeAdaptor::createWidget(QWidget* parent)
{
    _label = new QLabel(findValue(QStringLiteral("prefix"), QStringLiteral("-")), parent);
    _label->setFont(titleFont());
    _label->setMinimumWidth(findScaledIntValue(QStringLiteral("gaugeWidth"), 10));
    addFieldListener(treeValue(), SLOT(show(QString, QString)));
    return _label;
}

void GaugeAdaptor::show(const QString& name, const QString& value)
{
    _label->setText(name + QLatin1Char(':') + value);
}

extern "C" TESTGAUGE_EXPORT void initORVAPlugin()
{
    ORVAWidgetControlAdaptor::addWidgetControlCreator(
        QStringLiteral("Gauge"), new ORVAExternalWidgetControlCreator<GaugeAdaptor>);
}

#include "moc_GaugeAdaptor.cpp"
