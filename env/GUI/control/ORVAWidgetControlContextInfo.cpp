#include "ORVAWidgetControlContextInfo.h"

#include "ORVAAutoLayout.h"
#include "ORVAPrefs.h"

ORVAWidgetControlContextInfo::ORVAWidgetControlContextInfo()
    : _layout(std::make_unique<ORVAAutoLayout>()),
      _scale(orvaPrefs ? static_cast<float>(orvaPrefs->variableToDouble(QStringLiteral("GlobalScaleFactor"))) : 1)
{
}

ORVAWidgetControlContextInfo::ORVAWidgetControlContextInfo(const ORVAWidgetControlContextInfo& other)
    : _stylePrefix(other._stylePrefix), _styleFallbackPrefix(other._styleFallbackPrefix), _windowID(other._windowID),
      _windowFlags(other._windowFlags), _layout(std::make_unique<ORVAAutoLayout>()), _scale(other._scale)
{
}

ORVAWidgetControlContextInfo& ORVAWidgetControlContextInfo::operator=(const ORVAWidgetControlContextInfo& other)
{
    _scale = other._scale;
    _windowFlags = other._windowFlags;
    _windowID = other._windowID;
    _stylePrefix = other._stylePrefix;
    _styleFallbackPrefix = other._styleFallbackPrefix;
    return *this;
}

ORVAWidgetControlContextInfo::~ORVAWidgetControlContextInfo() = default;

void ORVAWidgetControlContextInfo::pushWidgetControlAlignGroups(const QString& groupX, const QString& groupY)
{
    _alignGroups.push({groupX, groupY});
}
