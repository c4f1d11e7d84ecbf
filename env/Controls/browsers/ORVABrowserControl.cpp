#include "ORVABrowserControl.h"

#include <QFileInfo>
#include <QLabel>
#include <QScrollBar>
#include <QVBoxLayout>

void ORVABrowserControl::setupMinimumSize(const Q3ListView* view, int characterWidth)
{
    const auto number = [this](const char* name, int absent) {
        const ORVATree* const tag = findLocal(QLatin1String(name));
        return tag ? tag->intValue() : absent;
    };
    _minimumSize = QSize(
        view->verticalScrollBar()->sizeHint().width() + number("minLength", 8) * characterWidth,
        number("visibleRows", 4) * view->fontMetrics().lineSpacing());
    _widget->setMinimumSize(_minimumSize);
}

void ORVABrowserControl::showNotice(const QString& text)
{
    if (!_notice) {
        QWidget* const viewport = static_cast<QAbstractScrollArea*>(_widget)->viewport();
        _notice = new QLabel(viewport);
        _notice->setAlignment(Qt::AlignCenter);
        _notice->setAutoFillBackground(true);
        _notice->setBackgroundRole(QPalette::Base);
        _notice->setWordWrap(true);
        auto* const layout = new QVBoxLayout(viewport);
        layout->setContentsMargins({});
        layout->setSizeConstraint(QLayout::SetNoConstraint);
        layout->addWidget(_notice);
    }
    _notice->setText(text);
    _notice->setVisible(!text.isNull());
    _notice->parentWidget()->layout()->activate();
    _notice->repaint();
}

bool ORVABrowserControl::checkDirectory(const QString& path)
{
    const bool isThere = QFileInfo(path).isDir();
    showNotice(isThere || path.isEmpty() ? QString() : tr("There is no such folder"));
    return isThere;
}

void ORVABrowserControl::postLayoutCall()
{
    if (_widget) {
        _widget->setMinimumSize(_minimumSize.expandedTo(_widget->minimumSize()).boundedTo(_widget->maximumSize()));
    }
    ORVAItemViewControl::postLayoutCall();
}
