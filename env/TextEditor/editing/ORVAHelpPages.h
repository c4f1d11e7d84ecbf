#pragma once

#include <QString>

/// Opens a page of documentation. Where there is no address, or no file behind it, the status bar says so.
void orvaShowHelpPage(const QString& address);

/// The page below the address that a preference variable gives; empty when that is not set.
QString orvaHelpAddress(const QString& variable, const QString& page);
