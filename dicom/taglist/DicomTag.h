#pragma once

#include "ElemdictExport.h"

#include <memory>
#include <string>
#include <string_view>

/// One DICOM attribute: key (group << 16 | element), value representation and the bytes of its value.
///
/// Texts are UTF-8 with "\" between values, binary numbers are in the machine's byte order. Nothing depends on the
/// locale. As a number, a representation has its first letter in the low byte. One thread at a time.
class ELEMDICT_EXPORT DicomTag
{
public:
    /// With the dictionary's representation. The value is read as by setString().
    DicomTag(int key, const char* value);
    /// Letters that name no representation become "??".
    DicomTag(int key, const char* vr, const char* value);
    /// 0 stands for the dictionary's representation.
    DicomTag(int key, int vr, const char* value);

    int getKey() const { return _key; }
    /// Null without a value.
    const unsigned char* getData() const { return _data; }
    /// In bytes; -1 for the deletion marker of a list.
    int getSize() const { return _size; }
    /// Two letters and no zero.
    void getVR(char* letters) const;
    std::string getVR() const;
    const char* getTagName() const { return getNameByKey(_key); }

    int getNumValues() const;
    bool isString() const;
    bool isNumeric() const;
    bool isInteger() const;
    /// The kernel's data type of one element.
    int getDataType() const;

    /// All values; empty for bytes and sequences.
    std::string getString() const;
    void getString(std::string& text) const { text = getString(); }
    /// Valid until the next call for any tag.
    const char* getTempString() const;
    /// One value of a text.
    std::string getString(int index) const { return std::string(textValue(index)); }
    /// INT_MAX when there is no such value.
    int getInteger(int index) const;
    /// DBL_MAX when there is no such value.
    double getDouble(int index) const;

    // These give false, and change nothing, when the representation can't hold the value.

    /// Null clears the value.
    bool setString(const char* text);
    bool setInteger(int count, const int* values);
    bool setInteger(int value) { return setInteger(1, &value); }
    bool setDouble(int count, const double* values);
    bool setDouble(double value) { return setDouble(1, &value); }

    void setData(int size, const unsigned char* data);
    void setStringDataFromLatin1(int size, const unsigned char* bytes);

    /// Below, at or above 0. Numbers go by value, real ones being equal within the relative tolerance; all else goes
    /// by its bytes.
    int compare(const DicomTag* other, double eps) const;
    void print() const;

    /// Null for a key that the dictionary doesn't know.
    static const char* getNameByKey(int key);
    static std::string getVRByKey(int key);
    /// 0 for a name that the dictionary doesn't know.
    static int getKeyByName(const char* name);
    /// From "(0010,0020)"; 0 for anything else.
    static int getKeyByATString(const char* text);

protected:
    /// Takes over an array made by new[].
    void attachData(int size, unsigned char* data);

private:
    friend class DicomTagList;

    std::string_view bytes() const;
    std::string_view text() const;
    std::string_view textValue(int index) const;
    bool setBytes(std::string_view bytes);

    int _key;
    int _size = 0;
    int _vr;
    /// Points into the own array, or into the values that the tag's list has read.
    const unsigned char* _data = nullptr;
    std::unique_ptr<unsigned char[]> _ownData;
};
