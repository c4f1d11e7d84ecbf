/*
 * Fills the bar from several sources: the caller chooses the hint, the diagnosis brings up the
 * error button, and an observed global field gives the cache text. The stop button comes with the
 * first sign of progress and hides itself again.
 */
#include "ORVAStatusBar.h"

#include "ORVADiagnosis.h"
#include "ORVAField.h"
#include "ORVAFieldList.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVANetwork.h"
#include "ORVASecureTimer.h"

#include <QLabel>
#include <QStyle>
#include <QToolButton>

namespace {

ORVAField* cacheField()
{
    // The field has to exist before a status bar is made, as the constructor already reads its
    // value.
    return ORVAFieldList::findGlobalField(QStringLiteral("globalCacheStatus"));
}

} // namespace

ORVAStatusBar::ORVAStatusBar(QWidget* parent)
    : QStatusBar(parent), _hint(new QLabel(this)), _errors(makeErrorButton(this)), _cache(new QLabel(this))
{
    setStyleSheet(QStringLiteral("QStatusBar::item { border: none }"));
    // With its width ignored, a long hint is cut off instead of widening the window.
    _hint->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    _hint->setIndent(4);
    addWidget(_hint, 1);

    addStopButton();

    addPermanentWidget(_errors);
    _errors->setVisible(ORVADiagnosis::self()->hadError());
    connect(_errors, &QToolButton::clicked, this, &ORVAStatusBar::messagesWanted);
    connect(ORVADiagnosis::self(), &ORVADiagnosis::message, this, [this] {
        // While the messages can be read, the button stays away.
        if (ORVADiagnosis::self()->hadError() && !_areMessagesVisible) {
            _errors->show();
        }
    });

    _cache->setToolTip(tr("Memory that holds computed images, and its limit"));
    addPermanentWidget(_cache);
    _observer.observe(cacheField(), [this] { updateCache(); });
    updateCache();
}

QToolButton* ORVAStatusBar::makeErrorButton(QWidget* parent)
{
    auto* const button = new QToolButton(parent);
    button->setText(tr("Show errors"));
    button->setIcon(button->style()->standardIcon(QStyle::SP_MessageBoxCritical));
    button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    button->setAutoRaise(true);
    return button;
}

void ORVAStatusBar::addStopButton()
{
    auto* const stop = new QToolButton(this);
    // The name lets clicks through to it while the program computes.
    stop->setObjectName(QStringLiteral("ORVANE_BREAK"));
    stop->setText(tr("Stop"));
    addPermanentWidget(stop);
    stop->hide();
    connect(ORVAGlobalEventFilter::self(), &ORVAGlobalEventFilter::progressed, stop, [stop] {
        // Progress is reported again and again; the test leaves it at one timer for each time the
        // button is shown.
        if (stop->isHidden()) {
            stop->show();
            // Such timers wait for the end of the computation.
            ORVASecureTimer::singleShot(0, static_cast<QWidget*>(stop), &QWidget::hide);
        }
    });
}

void ORVAStatusBar::updateCache()
{
    _cache->setText(tr("Cache: %1").arg(cacheField()->stringValue()));
}

void ORVAStatusBar::showHintFor(const ORVANetwork* network)
{
    if (!network) {
        // Without a network there is nothing to advise.
        _hint->clear();
    } else if (network->modules().isEmpty()) {
        _hint->setText(
            tr("Start typing to find a module, pick one from the Modules menu, or drop an image file here."));
    } else {
        _hint->setText(tr("Drag from an output on top of a module to an input below another. A double click opens a "
                          "module's panel."));
    }
}

void ORVAStatusBar::setMessagesVisible(bool visible)
{
    // Stores the new state and compares the old one, so a repeated call changes nothing. Hiding
    // the messages also clears the error state: errors that came while they were visible count as
    // read and do not bring the button back.
    if (std::exchange(_areMessagesVisible, visible) != visible) {
        _errors->hide();
        ORVADiagnosis::self()->clearErrorState();
    }
}

#include "moc_ORVAStatusBar.cpp"
