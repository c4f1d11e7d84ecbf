#pragma once

#include "ORVAAccessibleSizeHint.h"
#include "ORVAControlsExport.h"
#include "ORVASimpleWidgetControl.h"
#include "ORVAWidgetControlContextInfo.h"

#include <optional>

/// The tag "DynamicFrame": shows a definition from a file or a text that scripts can exchange at any time.
class ORVACONTROLS_EXPORT ORVADynamicFrameControl : public ORVASimpleWidgetControl
{
    Q_OBJECT
public:
    void setup(QWidget* parent) override;
    void setupChildren() override;

public slots:
    void setSizeHint(const QSize& size) override;
    void setContentFile(const QString& file);
    void setContentString(const QString& string);

private:
    /// From a file, or else from a text.
    struct Source
    {
        QString file;
        QString text;
    };

    void setContent(const Source& source);
    void showContent(const Source& source);
    void removeContent();
    void buildContent();

    ORVAAccessibleSizeHintWidget* _container = nullptr;
    /// The content's widget, and what it has without one.
    QList<QPointer<QObject>> _content;
    ORVATreePtr _contentTree;
    ORVAWidgetControlContextInfo _contentContext;
    /// Asked for by the scripts of a content that is still being built.
    std::optional<Source> _next;
    bool _isExchanging = false;
    bool _building = false;
};
