#pragma once

#include "DicomTag.h"
#include "FileIdentity.h"
#include "kxRefCounting.h"

#include <vector>

/// The tags of one DICOM file, without those inside sequences, by ascending signed key.
///
/// A list derived from another holds only its own additions and deletions, and shows them over the parent's tags.
/// Lists are shared by counted references. One thread at a time.
class ELEMDICT_EXPORT DicomTagList : public kx::RefCounting
{
public:
    enum TagListSubset {
        AllTags = 0,
        ChangedTags = 1, ///< all but those of the root
        OwnTags = 2
    };

    DicomTagList() = default;
    /// References the parent.
    explicit DicomTagList(const DicomTagList* parent);
    /// Reads the tags with those keys. Without keys it reads all, but not the values of the pixel data, of private tags
    /// in binary form and of very long tags. A file that can't be read leaves the list empty.
    DicomTagList(const char* fileName, int count, const int* keys);
    DicomTagList(const char* fileName, const std::vector<int>& keys);
    DicomTagList(const DicomTagList&) = delete;
    DicomTagList& operator=(const DicomTagList&) = delete;
    ~DicomTagList() override;

    /// Replaces an own tag of that key. The list owns the result.
    DicomTag* addTag(int key, const char* value) { return addTag(key, 0, value); }
    DicomTag* addTag(int key, const char* vr, const char* value);
    DicomTag* addTag(int key, int vr, const char* value);
    /// Hides a parent's tag, too.
    void deleteTag(int key);

    const DicomTag* byKey(int key, TagListSubset subset = AllTags) const;
    const DicomTag* byName(const char* name, TagListSubset subset = AllTags) const;
    DicomTag* byKeyOwned(int key) { return const_cast<DicomTag*>(byKey(key, OwnTags)); }
    DicomTag* byNameOwned(const char* name) { return const_cast<DicomTag*>(byName(name, OwnTags)); }
    int getNumTags(TagListSubset subset = AllTags) const { return int(getKeyList(subset).size()); }
    void getKeyList(std::vector<int>& keys, TagListSubset subset = AllTags, bool withDeleted = false) const;
    std::vector<int> getKeyList(TagListSubset subset = AllTags, bool withDeleted = false) const;

    /// The root's, as the system has it.
    const std::string& getFilename() const { return getRootList()->_fileName; }
    /// Whether that path still leads to the file that was read.
    bool isFileUnchanged() const { return getRootList()->_identity.isAt(getFilename()); }
    const DicomTagList* getParentList() const { return _parent; }
    const DicomTagList* getRootList() const { return _parent ? _parent->getRootList() : this; }

    /// As DicomTag::compare, key by key; a missing tag comes first.
    int compare(const DicomTagList* other, const std::vector<int>& keys, double eps) const;
    /// "Name_Id" in letters, digits and underscores. The limit holds for each of the two; 0 is none.
    std::string getPatientIdName(unsigned int lengthLimit = 0, bool shortName = false) const;
    /// The first of January of the year of birth.
    std::string getPatientsBirthDateAnon() const;
    void print(TagListSubset subset = AllTags) const;

protected:
    /// 0 or the image file library's error.
    int init(const char* fileName, int count, const int* keys);
    void clear();
    /// Takes the tag over.
    void addTag(DicomTag* tag);
    /// With those of the parents, and with deletion markers.
    size_t getNumEntries() const { return _tags.size() + (_parent ? _parent->getNumEntries() : 0); }

    enum SubsetFlag { Nothing = 0, OwnOnly = 1, OverParent = 2 };
    SubsetFlag getSubsetFlag(TagListSubset subset) const;

private:
    /// A search touches no tag but the one that it finds.
    struct Entry
    {
        int key;
        DicomTag* tag;
        /// Null for a tag of the file.
        std::unique_ptr<DicomTag> added;
    };
    class File;

    void readTags(const File& file, int count, const int* keys);
    size_t placeOf(int key) const;

    std::vector<Entry> _tags;
    /// One block each: a folder of thousands of files has a million tags.
    std::vector<DicomTag> _tagsOfFile;
    std::vector<unsigned char> _valuesOfFile;
    std::string _fileName;
    FileIdentity _identity;
    const DicomTagList* _parent = nullptr;
};
