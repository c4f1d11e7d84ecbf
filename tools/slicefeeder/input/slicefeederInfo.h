#pragma once

#include "fileSystem.h"
#include "geoVector.h"
#include "TagwoodReader.h"
#include "TagwoodTree.h"

#include <array>

/// The record of one input file: its tags without the pixels, and where its slice lies. Owned by the run.
class slicefeederInfo
{
public:
    /// The directions of rows and columns.
    using Orientation = std::array<geoVector, 2>;

    /// Reads the file, or throws a Tagwood::Exception. Tags equal to those of `similar` are shared with that record,
    /// which may be null: most of a header is the same throughout a series.
    slicefeederInfo(const scanEntry& file, Tagwood::Reader& reader, const slicefeederInfo* similar);

    const scanEntry& file() const { return _file; }
    const std::string& fileName() const { return _file.path; }
    /// Neither the tree nor its tags are to be changed.
    Tagwood::Tree& tags() const { return *_tags; }

    /// Reads the geometry and relates it to a point. Malformed tags are reported and count as absent.
    void setReference(const geoVector& reference);
    // All of these are zero before that, and where the file doesn't say.
    const geoVector& position() const { return _position; }
    const Orientation& orientation() const { return _orientation; }
    const geoVector& orientation(size_t i) const { return _orientation[i]; }
    geoVector normal() const { return _orientation[0].cross(_orientation[1]).normalized(); }
    /// From the reference point along the normal.
    double axialPosition() const { return _axialPosition; }
    /// From the line that runs through the reference point along the normal.
    double lateralDistance() const { return _lateralDistance; }
    bool isOrientedLike(const Orientation& other) const;
    bool isOrientedLike(const slicefeederInfo& other) const { return isOrientedLike(other._orientation); }

    bool isProjectionImage() const;
    /// Such as "Doe_Jane_12345": letters, digits and "_" only. Name and ID are each cut to `maxLength` unless that is
    /// 0, a short name to three characters.
    std::string patientIdName(size_t maxLength, bool shortName) const;
    /// The first of January of that year.
    std::string anonymisedBirthDate() const;

    /// Files that were taken out of the run as duplicates of this one.
    const std::vector<scanEntry>& duplicates() const { return _duplicates; }
    void addDuplicate(const slicefeederInfo& duplicate);

    /// Its image is in a data set that was written without an error.
    bool isConverted() const { return _isConverted; }
    void setConverted() { _isConverted = true; }

private:
    void shareTagsWith(const slicefeederInfo& similar);
    geoVector readVector(uint32_t tagId, uint32_t retiredId, uint32_t first) const;

    scanEntry _file;
    boost::shared_ptr<Tagwood::Tree> _tags;
    geoVector _position;
    Orientation _orientation;
    double _axialPosition = 0;
    double _lateralDistance = 0;
    std::vector<scanEntry> _duplicates;
    bool _isConverted = false;
};
