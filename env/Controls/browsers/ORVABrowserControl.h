#pragma once

#include "ORVAItemViewControl.h"

/// Base of the controls that browse the disk: a list with a least size in rows and characters.
class ORVACONTROLS_EXPORT ORVABrowserControl : public ORVAItemViewControl
{
public:
    void postLayoutCall() override;

protected:
    using ORVAItemViewControl::ORVAItemViewControl;

    /// Reads "visibleRows" and "minLength".
    void setupMinimumSize(const Q3ListView* view, int characterWidth);

private:
    QSize _minimumSize;
};
