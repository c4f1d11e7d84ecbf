#pragma once

#include "ORVAGUICoreExport.h"

#include <memory>
#include <QPair>
#include <QStack>
#include <QStringList>

class ORVAAutoLayout;

/// What travels down the definition tree while one panel is built.
class ORVAGUICORE_EXPORT ORVAWidgetControlContextInfo
{
public:
    ORVAWidgetControlContextInfo();
    /// A context for a panel inside this one: it takes scale, window and styles over and starts its own layout.
    ORVAWidgetControlContextInfo(const ORVAWidgetControlContextInfo& other);
    ORVAWidgetControlContextInfo& operator=(const ORVAWidgetControlContextInfo& other);
    ~ORVAWidgetControlContextInfo();

    int windowID() const { return _windowID; }
    void setWindowID(int id) { _windowID = id; }
    /// The flags that ORVAModule passes for the window being built.
    int windowFlags() const { return _windowFlags; }
    void setWindowFlags(int flags) { _windowFlags = flags; }
    const QString& stylePrefix() const { return _stylePrefix; }
    void setStylePrefix(const QString& prefix) { _stylePrefix = prefix; }
    const QString& styleFallbackPrefix() const { return _styleFallbackPrefix; }
    void setStyleFallbackPrefix(const QString& prefix) { _styleFallbackPrefix = prefix; }
    /// Whether the enclosing container puts its children side by side.
    bool isInRow() const { return _inRow; }
    void setInRow(bool on) { _inRow = on; }
    ORVAAutoLayout* layout() const { return _layout.get(); }
    float scale() const { return _scale; }
    void setScale(float scale) { _scale = scale; }
    /// The next control that registers does so as NAMELayout, without its initCommand.
    bool isSecondRun() const { return _secondRun; }
    void setSecondRun(bool on) { _secondRun = on; }

    /// The groups of all enclosing controls, the innermost on top.
    const QStack<QPair<QString, QString>>& widgetControlAlignGroupsStack() const { return _alignGroups; }
    void pushWidgetControlAlignGroups(const QString& groupX, const QString& groupY);
    void popWidgetControlAlignGroups() { _alignGroups.pop(); }

    /// Groups that containers offer to their children: appended before the children are built, removed afterwards.
    QStringList childAlignGroupsX;
    QStringList childAlignGroupsY;
    QStringList childAlignGroupsLabels;

private:
    QString _stylePrefix;
    QString _styleFallbackPrefix;
    int _windowID = 0;
    int _windowFlags = 0;
    bool _inRow = false;
    std::unique_ptr<ORVAAutoLayout> _layout;
    float _scale;
    bool _secondRun = false;
    QStack<QPair<QString, QString>> _alignGroups;
};
