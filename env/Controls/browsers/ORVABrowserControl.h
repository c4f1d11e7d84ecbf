#pragma once

#include "ORVAItemViewControl.h"

class QLabel;

/// Base of the controls that browse the disk: a list with a least size in rows and characters.
class ORVACONTROLS_EXPORT ORVABrowserControl : public ORVAItemViewControl
{
public:
    void postLayoutCall() override;

protected:
    /// Reads "visibleRows" and "minLength".
    void setupMinimumSize(const Q3ListView* view, int characterWidth);
    /// In the place of the items and at once, also while no events are processed. A null text ends it.
    void showNotice(const QString& text);
    /// Says so when there is none. An empty path is none, and nothing is said.
    bool checkDirectory(const QString& path);

private:
    QSize _minimumSize;
    QPointer<QLabel> _notice;
};
