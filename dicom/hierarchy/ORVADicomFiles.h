#pragma once

#include "ORVADicomExport.h"

#include <QString>

class DicomTagList;

/// What is done on disk to the file of a data set. Its companion, a TIFF file of the same name that holds the voxels,
/// always shares its fate. Paths are absolute; failures are reported as warnings.
namespace ORVADicomFiles {

/// Null when there is none.
ORVADICOM_EXPORT QString companionOf(const QString& file);

ORVADICOM_EXPORT QString pathOf(const DicomTagList& dataset);
/// False, with a warning, when something else has taken the place of the file that was read.
ORVADICOM_EXPORT bool isUnchanged(const DicomTagList& dataset);

/// True when both are known to be gone.
ORVADICOM_EXPORT bool remove(const QString& file);

/// Overwrites nothing: what is there already is left as it is, and where the name is taken by something else the copy
/// gets a free one, such as "IM0001_2".
ORVADICOM_EXPORT bool copy(const QString& file, const QString& directory);
/// The same, and removes the source once the copy has been compared with it.
ORVADICOM_EXPORT bool move(const QString& file, const QString& directory);
} // namespace ORVADicomFiles
