#pragma once

namespace Tagwood_OFFIS {

/// Hands DCMTK's remarks about files to Tagwood's logging handler instead of the standard error stream.
///
/// What makes a file unreadable is in the exception anyhow.
void takeOverLog();
} // namespace Tagwood_OFFIS
