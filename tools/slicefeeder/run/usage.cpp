#include "usage.h"

#include <iostream>

void printUsage(const char* program)
{
    std::cout << "Usage: " << program << R"usage( [+f <option-file>] [options] [<in-dir> [<out-dir>]]

Description:
 to consistently sort DICOM files and construct 2d, 3d, and
 4d (time series of 3d images) images on output. Image data
 is stored in a TIFF file (*.tif), supplementary information
 summarized in a DICOM file with same filename (*.dcm).
 Missing slices are bridged with empty slices up to a maximum
 gap size (i. e. number of missing slices).

Option File:
 If "+f" is given as first argument, another argument <option-file> must
 follow naming a valid text file. This file must contain a white-space
 separated list of options and is read before parsing the rest of command line.

General Options:
 -v<0|1|2>   set verbose mode; if the digit is omitted, <1> is used
             e.g.: "-v" (="-v1"), "-v0" (default), "-v2" (full verbose)
 -help       show this help
 -l          list only (do not convert or delete files)
 -r          recursively read all sub-directories of <in-dir>
 -i <file>   add <file> to the list of input files
 -id <dir>   use <dir> as <in-dir>
 -od <dir>   use <dir> as <out-dir>
 -2          convert also datasets from less than 3 input files (default: at
             least 3 files in order to dismiss 2d files and scout images)
 -dt t       leaves blocks untouched that contain files newer than
             <t> seconds, e.g.: "-dt 120"
 -ignore (gggg,tttt)   ignore user defined tag (by hexadecimal DICOM
             group and tag id) for image partitioning and sorting,
             e.g.: "-ignore (0010,0010)" for ignoring PatientsName
 -rules      show list of dicom tags used for image partitioning and sorting

Output Options:
 -anon       anonymize output (patient name and birthdate)
 -t          TIFF only to <out-dir> (no *.dcm file)
 -p          write uncompressed tiff files
 -pxxx       write compressed tiff files (e.g. "-ppcb": Packbits)
 -sp         suppress private DICOM tags
 -dn         use DICOM UID as filename (instead of patientinfo)
 -delete     delete converted files from <in-dir>
 -deleteall  delete converted and ignored (duplicate or 2d) files from
             <in-dir> but not files that are untouched due to "-dt"
 -fp         Create subfolders per patient name and ID
 -fs         Create subfolders per DICOM Study Date/Time (can be
             combined with "-fp")
 -fsi        Create subfolders per DICOM Study Instance UID (can be
             combined with "-fp" and/or "-fs")
 -fi         Create subfolders per DICOM SOP Instance UID (can be combined
             with "-fp", "-fsi", and/or "-fs")

Image Partitioning Options:
 -4          convert first (large) 4d block found, overrides "-3"
             (default: search for 4d sub-blocks)
 -3          try to split time series into single time points
 -mtp t      split time series with less than <t> time points
             into single time points
 -s          force separate processing of different DICOM series
 -iad        ignore axial slice distance within 3d/4d blocks
 -iss        ignore DICOM spacing between slices and slice thickness
 -iio        ignore DICOM image orientation (patient)
 -iat        ignore DICOM acquisition date/time
 -ian        ignore DICOM acquisition number
 -ist        ignore DICOM series date/time
 -isn        ignore DICOM series number
 -nmip       do NOT group projection images into a time series
 -wp         weak partitioning (no check of StudyInstanceUID and
             FrameOfReferenceUID)
 -part (gggg,tttt)   add user defined tag (by hexadecimal DICOM
             group and tag id) for image partitioning,
             e.g.: "-part (0018,0081)" for EchoTime separation

Image Geometry/Sorting Options:
 -m          do not assess image min and max grey level (use 0...4095
             instead), for speedup, does not change image contents)
 -gt x       set geometry tolerance to <x> micron
             (default: a quarter of a voxel, at most x=10, i.e. 0.01 mm), e.g.: "-gt 10"
 -bm n       set maximum missing slices per gap that shall be bridged
             to <n> (default: n=5), e.g.: "-bm 10"
 -g          ignore geometry check (no right-handed
             orientation, no 4d)
 -ict        ignore DICOM content date/time
 -iin        ignore DICOM instance number
 -sort (gggg,tttt)   add user defined tag (by hexadecimal DICOM
             group and tag id) for image sorting,
             e.g.: "-sort (0018,1314)" for FlipAngle sorting
)usage";
}
