#pragma once

#include "ORVAWidgetsExport.h"

#include <QTextBrowser>

/// Shows rich text whose links do things.
///
/// "orva_COMMAND:FILE" opens a file with one of the configured programs, "extfile:FILE" and addresses as the system
/// does, "js:" and "usercmd:" tell whoever listens, "whatsthis:" shows its text, and
/// "unfold:" puts its own in the link's place; other links are followed in the
/// browser. Files that did not come with the modules can't run anything. Ctrl+F searches.
class ORVAWIDGETS_EXPORT ORVAActiveTextBrowser : public QTextBrowser
{
    Q_OBJECT
public:
    explicit ORVAActiveTextBrowser(QWidget* parent);

    /// Each side counts when it is greater than 0.
    void setSizeHint(const QSize& size) { _sizeHint = size; }
    QSize sizeHint() const override;

    /// Rich text of the program's own; both are the same.
    void setText(const QString& text);
    void setHtml(const QString& text);
    /// Shows the file here, where setSource() might hand it to another program.
    void showFile(const QUrl& file) { navigate(file); }

signals:
    void scriptClicked(const QString& script);
    void commandClicked(const QString& script);

public slots:
    /// Does what a click on such a link would do.
    void setSource(const QUrl& url) override;

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    /// Files may lie in mounted archives.
    QVariant loadResource(int type, const QUrl& name) override;
    /// Shows a file or an anchor here.
    virtual void navigate(const QUrl& url);

protected slots:
    virtual void showSearchDialog();

private:
    void linkClicked(const QUrl& url);
    /// The link as it was written, and the address that it means here.
    void follow(const QString& link, const QUrl& url);
    bool mayRunPrograms(const QString& link) const;

    QSize _sizeHint;
    bool _showsOwnText = true;
};
