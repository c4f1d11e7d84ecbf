#pragma once

#include <QMainWindow>

class ORVAActiveTextBrowser;

/// Shows the generated help, and other pages where no web browser can be started.
class ORVAHelpWindow : public QMainWindow
{
public:
    explicit ORVAHelpWindow(QWidget* parent);

    void showPage(const QUrl& page);

private:
    ORVAActiveTextBrowser* _browser;
};
