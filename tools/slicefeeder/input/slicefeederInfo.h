#pragma once

#include "FileIdentity.h"
#include "geoVector.h"
#include "TagwoodReader.h"
#include "TagwoodTree.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

/// The record of one input file: its tags without the pixels, and where its slice lies. Owned by the run.
class slicefeederInfo
{
public:
    /// Reads the file, or throws a Tagwood::Exception. Tags equal to those of `similar` are shared with that record,
    /// which may be null: most of a header is the same throughout a series.
    slicefeederInfo(const std::string& fileName, Tagwood::Reader& reader, const slicefeederInfo* similar);

    const std::string& fileName() const { return _fileName; }
    /// From before its tags were read.
    const FileIdentity& file() const { return _file; }
    bool isUnchanged() const { return _file.isAt(_fileName); }
    /// Neither the tree nor its tags are to be changed.
    Tagwood::Tree& tags() const { return *_tags; }

    /// Reads the geometry and relates it to a point. Malformed tags are reported and count as absent.
    void setReference(const geoVector& reference);
    // All of these are zero before that, and where the file doesn't say.
    const geoVector& position() const { return _position; }
    /// The directions of rows and columns.
    const geoVector& orientation(size_t i) const { return _orientation[i]; }
    geoVector normal() const { return _orientation[0].cross(_orientation[1]).normalized(); }
    /// False where the file doesn't say at which height its slice lies.
    bool isPlaced() const { return _isPlaced; }
    /// How far from it others may lie and still have its place, in mm.
    double samePlace() const { return _samePlace; }
    /// How far sideways others may lie and still be of its stack, in mm. Rounding moves oblique slices that way, too.
    double sameStack() const { return _sameStack; }
    /// From the reference point along the normal.
    double axialPosition() const { return _axialPosition; }
    /// From the line that runs through the reference point along the normal, or along the axis of its stack.
    double lateralDistance() const { return _lateralDistance; }
    double distanceFrom(const geoVector& axis) const { return (_position - axis * _position.dot(axis)).length(); }
    void setAxis(const geoVector& axis) { _lateralDistance = distanceFrom(axis); }
    bool isOrientedLike(const slicefeederInfo& other) const;

    bool hasPixels() const { return _hasPixels; }
    /// Reports, plans and presentation states go without, and so do the tag files of this program, whose output folder
    /// may lie in the input folder.
    bool needsPixels() const;
    /// What its type says. Slabs of a stack bear it, too.
    bool isProjectionImage() const;
    /// One of several views of an object from all sides. Nothing until that is decided.
    std::optional<bool> isView() const { return _isView; }
    void setView(bool isView) { _isView = isView; }
    /// Such as "Doe_Jane_12345": letters, digits and "_" only. Name and ID are each cut to `maxLength` unless that is
    /// 0, a short name to three characters.
    std::string patientIdName(size_t maxLength, bool shortName) const;
    /// The first of January of that year.
    std::string anonymisedBirthDate() const;

    /// Files that were taken out of the run as duplicates of this one.
    const std::vector<const slicefeederInfo*>& duplicates() const { return _duplicates; }
    void addDuplicate(const slicefeederInfo& duplicate);

    /// Its image is in a data set that was written without an error.
    bool isConverted() const { return _isConverted; }
    void setConverted() { _isConverted = true; }

private:
    void shareTagsWith(const slicefeederInfo& similar);
    geoVector readVector(uint32_t tagId, uint32_t retiredId, uint32_t first) const;

    std::string _fileName;
    FileIdentity _file;
    boost::shared_ptr<Tagwood::Tree> _tags;
    bool _hasPixels = false;
    geoVector _position;
    std::array<geoVector, 2> _orientation;
    bool _isPlaced = false;
    double _samePlace = 0;
    double _sameStack = 0;
    double _axialPosition = 0;
    double _lateralDistance = 0;
    std::optional<bool> _isView;
    std::vector<const slicefeederInfo*> _duplicates;
    bool _isConverted = false;
};
