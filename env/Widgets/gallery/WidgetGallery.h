#pragma once

#include "WidgetEnvironment.h"

#include <QWidget>

class QLabel;
class QTabWidget;

/// All widgets of the library on a few pages. Those that tell what the user does have object names, and the line at the
/// bottom shows what they told last. One at a time.
class WidgetGallery : public QWidget
{
public:
    WidgetGallery();
    ~WidgetGallery() override;

    QTabWidget* pages() const { return _pages; }
    QString lastTold() const;

private:
    QWidget* textPage();
    QWidget* workspacePage();
    QWidget* valuesPage();
    QWidget* listsPage();
    QWidget* picturesPage();
    QWidget* windowsPage();
    void tell(const QString& text);

    WidgetEnvironment _environment;
    QTabWidget* _pages;
    QLabel* _told;
};
