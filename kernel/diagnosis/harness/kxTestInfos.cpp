/*
 * Keeps the findings of the testers twice: as entries, which can be counted, copied and put into a
 * tree, and as one text that grows with each of them. Every finding comes in through add, which
 * writes both; append also goes through it, so the two stay in step. The words come from two
 * static tables, one by importance and one by kind of message, and getMessageString puts the
 * arguments into the latter's texts. For the tree, addToTree sorts the entries by importance and
 * leaves the shape of each node to addMessageToTree.
 */
#include "kxTestInfos.h"

#include "kxMemoryTester.h"
#include "kxTreeNode.h"

#include <algorithm>

namespace kx {

namespace {

// The fixed words for one importance. Both strings bring their own line breaks, since add joins
// the parts without looking at how they end.
struct ImportanceTexts
{
    const char* header;
    const char* description;
};

// The importance is used as the index of a row, so the rows must stand in the order of the
// enumerators' values. A new enumerator in the middle needs its row at the same position, or all
// later ones get the words of their neighbour. The reference points into a static table and stays
// valid after the call.
const ImportanceTexts& textsOf(TestInfos::Importance importance)
{
    static const ImportanceTexts texts[] = {
        {"******** FATAL ERROR: ********\n",
         "This is an error which can have fatal\nconsequences. It must be fixed.\n"},
        {"******** INCOMPATIBILITY: ********\n",
         "Your code is incompatible now. Other\nmodules, macros or applications could\n"
         "fail if they are not adapted.\n"},
        {"******** WARNING: ********\n", "This change could be undesired or could lead to \nincompatibilities.\n"
                                         "Please check whether this is a really desired change.\n"},
        {"******** HINT: ********\n", "This message means that this behaviour\nof the code is not desired or the\n"
                                      "implementation is not efficient.\nIt is recommended to fix this.\n"},
        {"******** NOTICE: ********\n",
         "This is a change which usually is not\nproblematic. However in complex contexts\n"
         "it could appear as an incompatibility.\n"},
        {"******** ERROR: ********\n", "This is an error which could have fatal\nconsequences. It must be fixed.\n"},
        {"******** WARNING: ********\n", "It is recommended strongly to fix this behaviour.\n"},
        {"******** TIMEOUT: ********\n", "Test could not be completed since time has exceeded.\n"},
        {"", ""},
        {"******** UNKNOWN MESSAGE TYPE: ********\n", ""},
        {"******** MESSAGE: ********\n", ""},
    };
    // The table has eleven rows, so 0 to 10 are looked up directly and 11 or more gives the row of
    // Information. The cast to size_t also covers negative values: -1 becomes the largest size_t,
    // fails the comparison and takes the same row.
    return texts[size_t(importance) < std::size(texts) ? importance : TestInfos::Information];
}

/// %1 and %2 stand for the arguments.
const char* explanationOf(TestInfos::Messages kind)
{
    using T = TestInfos;
    // Found by comparing the kind, so the order of the rows is free, unlike in the table of
    // importances. In a text, a percent sign always starts a placeholder and must be followed by
    // its digit: getMessageString skips the sign and consumes the next character without checking
    // for the end of the string. A literal percent sign therefore cannot be written here.
    static const std::pair<T::Messages, const char*> explanations[] = {
        {T::BaseOpUnreadable, "BaseOp information could not be read from file.\nThis indicates probably a broken\n"
                              "or invalid test file. Please check this."},
        {T::ModuleNameChanged,
         "The name or the instance name of the module\nhave changed. This may cause incompatibilities\n"
         "when used in applications referencing e.g. the\ninstance name.\n"},
        {T::NumInputsChanged, "The number of module input changed.\nThis may cause incompatibilities when\n"
                              "the module is used in applications.\n"},
        {T::NumOutputsChanged, "The number of module outputs changed.\nThis may cause incompatibilities when\n"
                               "the module is used in applications or\nin networks.\n"},
        {T::ThreadSupportChanged, "The multithreading support of the module changed.\n"},
        {T::InplaceUnreadable, "InPlace information could not be read from file.\nThis indicates probably a broken\n"
                               "or invalid test file. Please check this."},
        {T::InplaceChanged, "InPlace paging of the module has\nchanged (at output %1).\n"},
        {T::OpenInputHandlingUnreadable,
         "Information about open input handling\ncould not be read from file.\nThis indicates probably a broken\n"
         "or invalid test file. Please check this."},
        {T::OpenInputHandlingChanged, "The handling of open inputs has\nchanged in this module. This usually\n"
                                      "creates an incompatibility for the\nusage of this module.\n"},
        {T::UndefinedInputHandlingUnreadable,
         "Information about undefined input\nhandling could not be read from file.\n"
         "This indicates probably a broken\nor invalid test file. Please check this."},
        {T::UndefinedInputHandlingChanged,
         "The handling of undefined inputs has\nchanged in this module. This usually\n"
         "creates an incompatibility for the\nusage of this module.\n"},
        {T::ImgPropsUnreadable, "Image property could not be read from file.\nThis indicates probably a broken\n"
                                "or invalid test file. Please check this."},
        {T::ImgDataUnreadable, "The output image data could not be read from file.\nThis indicates probably a broken\n"
                               "or invalid test file. Please check this."},
        {T::MinValueChanged, "The minimum voxel value of the image\nhas changed. This indicates a change\n"
                             "in the algorithmic behaviour and causes\na slight incompatibility.\n"},
        {T::MaxValueChanged, "The maximum voxel value of the image\nhas changed. This indicates a change\n"
                             "in the algorithmic behaviour and causes\na slight incompatibility.\n"},
        {T::DataTypeChanged, "The data type of the image has changed.\nThis indicates a change in the\n"
                             "algorithmic behaviour and causes\na slight incompatibility.\n"},
        {T::ImgDataChanged, "The output image data changed. This\nindicates an algorithmic incompatibility\n"
                            "but often does not mean incompatibilities\nin macro, network or application usage.\n"},
        {T::ImgExtChanged,
         "The size of the image has changed.\nThis indicates a change in the\nalgorithmic behaviour and could mean\n"
         "an undesired module incompatibility.\n"},
        {T::MedicalImgPropsUnreadable, "Paged image could not be read from file.\nThis indicates probably a broken\n"
                                       "or invalid test file. Please check this."},
        {T::VoxelSizeChanged, "The voxel size of the image has changed.\nThis could indicate a change in the\n"
                              "algorithmic behaviour and causes\na slight incompatibility.\n"},
        {T::DicomValidityChanged, "The dicom list validity of the image has\nchanged. This could indicate a change in\n"
                                  "the algorithmic behaviour and causes\na slight incompatibility.\n"},
        {T::MatrixValidityChanged,
         "The toWorldMatrix validity of the image\nhas changed. This could indicate a change\n"
         "in the algorithmic behaviour and causes\na slight incompatibility.\n"},
        {T::MatrixChanged, "The toWorldMatrix of the image has changed.\nThis could indicate a change in the\n"
                           "algorithmic behaviour and causes a slight\nincompatibility.\n"},
        {T::CDimInfosUnreadable,
         "cDimInfo of medical image properties could\nnot be read from file. This indicates probably a broken\n"
         "or invalid test file. Please check this."},
        {T::NumCDimInfosChanged, "The number of cDimInfo elements has changed.\nThis could indicate a change in the\n"
                                 "algorithmic behaviour and causes a slight\nincompatibility.\n"},
        {T::CDimInfoChanged,
         "The cDimInfo element %1\nhas changed. This could indicate a change\n"
         "in the algorithmic behaviour and causes a\nslight incompatibility to previous versions.\n"},
        {T::TDimInfosUnreadable,
         "tDimInfo of medical image properties could\nnot be read from file. This indicates probably a broken\n"
         "or invalid test file. Please check this."},
        {T::NumTDimInfosChanged, "The number of tDimInfo elements has changed. This could indicate a change in the\n"
                                 "algorithmic behaviour and causes a slight\nincompatibility.\n"},
        {T::TDimInfoChanged,
         "The tDimInfo element %1\nhas changed. This could indicate a change\n"
         "in the algorithmic behaviour and causes a\nslight incompatibility to previous versions.\n"},
        {T::UDimInfosUnreadable,
         "uDimInfo of medical image properties could\nnot be read from file.\nThis indicates probably a broken\n"
         "or invalid test file. Please check this."},
        {T::NumUDimInfosChanged,
         "The number of uDimInfo elements has changed.\nThis could indicate a change in the algorithmic\n"
         "behaviour and causes a slight incompatibility.\n"},
        {T::UDimInfoChanged,
         "The uDimInfo element %1\nhas changed. This could indicate a change\n"
         "in the algorithmic behaviour and causes a\nslight incompatibility to previous versions.\n"},
        {T::PagedImgUnreadable, "Paged image could not be read from file.\nThis indicates probably a broken\n"
                                "or invalid test file. Please check this."},
        {T::PageExtChanged, "The page extensions of the paged image have\nchanged.\n"},
        {T::PageSetExtChanged,
         "The extents of the page set have changed.\nThis probably results from an image or a\npage size change.\n"},
        {T::MemoryImgUnreadable, "Memory image could not be read from file.\nThis indicates probably a broken\n"
                                 "or invalid test file. Please check this."},
        {T::MemoryImgSizeChanged,
         "The memory allocated by the memory image\nhave changed. This could indicate a change\n"
         "in the algorithm or the resulting image.\nSo it could mean an incompatibility to\nprevious versions.\n"},
        {T::MemoryImgControlChanged,
         "Memory image control has changed. This is\na strong algorithmic change and could\n"
         "indicate incompatibilities in the module\nbehaviour, especially with regard to\n"
         "modules connected to the output.\n"},
        {T::MemoryImgValidityChanged,
         "The memory image validity has changed.\nThis could indicate an algorithmic change\n"
         "or indeterministic behaviour. At least\nin performance aspects it could mean a\ncertain incompatibility.\n"},
        {T::SubImgUnreadable, "Subimage could not be read from file.\nThis indicates probably a broken\n"
                              "or invalid test file. Please check this."},
        {T::SubImgBoxChanged, "Subimage location/size has changed. This\nmay have different consequences; it could\n"
                              "indicate an incompatibility to the previous\nversion.\n"},
        {T::SubImgStridesChanged,
         "Subimage strides have changed. This indicates\na different image organization which could\n"
         "indicate an incompatibility to the previous\nversion.\n"},
        {T::SubImgValidityChanged,
         "Subimage validity has changed. This may\nhave different consequences; it may indicate\n"
         "an incompatibility to the previous version\nor that image validity als has changed. This\n"
         "could indicate an incompatibility or an error.\n"},
        {T::FieldContainerUnreadable, "Field container could not be read from file.\nThis indicates probably a broken\n"
                                      "or invalid test file. Please check this."},
        {T::FieldsAdded, "Fields added to field container. Please\ncheck whether this additional field does\n"
                         "not change the previous properties of the\nmodule algorithm, especially default values.\n"},
        {T::FieldsRemoved, "One or more fields have been removed\nfrom field container. Applications or\n"
                           "networks/macros using these fields will\nnot work properly any longer. So please\n"
                           "check whether none of them uses these fields.\n"},
        {T::FieldRemoved,
         "Field has been removed (Name=%1).\nApplications/networks/macros using this\n"
         "field will not work properly any longer.\nSo please check whether none of them uses\nthis field.\n"},
        {T::FieldUnreadable, "Field could not be read from file.\nThis indicates probably a broken\n"
                             "or invalid test file. Please check this."},
        {T::FieldValueChanged, "Field value has changed (Name=%1)\nThis may cause incompatibilities with\n"
                               "applications using this field or the\nmodule may work differently as desired.\n"},
        {T::FieldValidityChanged,
         "Field validity has changed (Name=%1)\nThis may cause incompatibilities with\n"
         "applications using this field or the\nmodule may work differently as desired.\n"
         "Note that invalid fields are unusual; you\nshould check whether there is no other\nerror causing this.\n"},
        {T::FieldAttachmentsChanged,
         "Field attachment activity has changed\n(Name=%1). Note that changes\n"
         "of attachment activity may cause that\nfield changes are handled differently as\n"
         "before; this may make the module/field\ncompletely different in its behaviour and\n"
         "therefore incompatible with applications.\n"},
        {T::FieldNotificationsChanged,
         "Field notifications activity has changed\n(Name=%1). Note that changes\n"
         "of attachment activity may cause that field\nchanges are handled differently as before;\n"
         "this may make the module/field completely\ndifferent in its behaviour and therefore\n"
         "incompatible with applications.\n"},
        {T::FieldTypeChanged,
         "The type of the field (Name=%1).\nhas changed. So all applications/macros/programs\n"
         "using this field might not work properly any\nlonger. So please check whether none of them uses\n"
         "this field.\n"},
        {T::EnumItemsChanged,
         "The names of the entries of the enum field\n(Name=%1) have changed.\n"
         "Applications/networks/macros/program using this\nfield might not work properly any longer.\n"
         "So please check whether none of them uses\nthe field entries directly.\n"},
        {T::ClassTypeParentNameChanged, "Name of parent class type id has changed.\n"},
        {T::ClassTypeNameChanged, "Name of class type id has changed.\n"},
        {T::TypeParentNameChanged, "Type ID name of parent class has changed.\n"},
        {T::TypeNameChanged,
         "Type ID name of class has changed. This may\nlead to problems with applications/macros or\n"
         "value conversions etc relying on this type name.\n"},
        {T::ModuleWithoutType,
         "Module '%1': Error: This\nhas no valid type id. It's probably not registered\n"
         "correctly or the <ModuleName>::init function has not\nbeen called in dll or program initialization.\n"},
        {T::ModuleNotCreatable,
         "Module '%1': Warning: This\ncannot be reinstantiated. This limits strongly the\nusage of this module.\n"},
        {T::CreationFailed, "Module '%1': Warning: This\nmodule failed on reinstantiation.\n"},
        {T::FieldsWithoutType,
         "Module '%1': Error: The\nfollowing fields are probably not initialized\n"
         "correctly. Maybe the field is a user defined one\nand its class has not been initialized in the\n"
         "user library with 'userFieldType::initClass':\n%2.\n"},
        {T::FieldNamesInvalid, "Module '%1': Warning: The\nfollowing fields contain invalid characters\n"
                               "(e.g. brackets, spaces, tabs, newlines,\ncontrol characters):\n%2.\n"
                               "See also 'Compatibility to older KX Versions'\nin the KX Programming Guide.\n"},
        {T::FieldNamesTwice, "Module '%1': Warning: The\nfollowing fields have names occurring more than\nonce: %2.\n"
                             "This is generally not allowed and leads to\ninconsistencies.\n"},
        {T::FieldNamesDifferByCase,
         "Module '%1': Warning: The\nfollowing fields names differ only by\ncase sensitivity: %2.\n"
         "This is dangerous since case sensitivity is not\ngiven in all applications.\n"
         "Moreover this might confuse users.\nSee also 'Compatibility to older KX Versions'\n"
         "in the KX Programming Guide.\n"},
        {T::FieldNamesUntypical,
         "Module '%1': Warning: The\nfollowing fields are of untypical format:\n%2.\n"
         "This is old style and should not be used any more.\nSee also 'Compatibility to older KX Versions'\n"
         "in the KX Programming Guide.\nDo not start field names with capital letters or underscore.\n"
         "Field names should also be non empty.\n"},
        {T::FieldsWithReferences, "Module '%1': Warning: The\nfollowing fields reference external values:\n"
                                  "See also 'Compatibility to older KX Versions'\nin the KX Programming Guide.\n%2.\n"
                                  "This is old style and should not be used any more.\n"},
        {T::PageExtUnusual,
         "Module '%1': Page extents\nare changed to unusual values. It is recommended\n"
         "to use page extents where the page has more than\n4K and less than 128K voxels (typical is e.g.\n"
         "128x128x1x1x1x1 = 16384 Voxels.\nIn x and y direction recommended pages extents\n"
         "are not less than 16 and not more than 256 voxels.\nIn z,c,t,u dimensions the recommended page extents\n"
         "are 1.\nIt is also recommended that extents are always\npowers of 2.\n"
         "Anyway, for all dimensions page extents >= 1 are\npermitted and can be useful sometimes. However\n"
         "this could lead to performance loss or inefficient\ncaching or memory usage.\n"},
        {T::DeletionFailed, "Module '%1': Error: Deleting\na newly created instance of this module failed.\n"},
        {T::MemoryLeak, "%1"},
        {T::MemoryOverwritten, "%1"},
        {T::FieldTouchFailed, "Module '%1': Failure when calling\nnotifyAttachments() of field with name '%2'\n"},
        {T::FieldValueFailed, "Module '%1':\nSetting arbitrary values in field %2 caused module crash.'\n"},
        {T::FreeText, "%1\n"},
    };
    // A search from the top in which the first match wins, so a second row for the same kind would
    // have no effect. The texts are string literals, and the pointer handed out needs no release.
    for (const auto& [known, text] : explanations) {
        if (known == kind) {
            return text;
        }
    }
    // A kind without a row still gives a string that can be walked, not null. The entry is then
    // stored and reported with its header and place as usual, just without an explanation.
    return "";
}

} // namespace

// Entries and text have to be cleared together. If one were kept, the text would tell of findings
// that can no longer be counted or put into a tree, or the other way round.
void TestInfos::reset()
{
    _entries.clear();
    _result.clear();
}

void TestInfos::add(
    Messages kind, const std::string& place, Importance importance, std::string first, std::string second)
{
    // The store grows while a module is being tested. Without the sleep, the memory for entries
    // and text, which outlives the test, would look like memory that the module has not given
    // back.
    const MemoryTester::Sleep uncounted;
    // Copies, not moves: the caller's texts were counted and must be freed.
    _entries.push_back({kind, place, importance, first, second});
    // The text is put together in the order header, place, explanation, importance. A free text
    // "x" of importance Hint without a place gives the HINT header, then "x" and a line break from
    // the explanation's row, then "Importance:" after an empty line, and the description of a
    // hint.
    _result += textsOf(importance).header;
    // Without this test, a finding that has no place, such as the timeouts of GeneralTester, would
    // get an empty line under its header.
    if (!place.empty()) {
        _result += place + "\n";
    }
    _result += getMessageString(kind, first, second);
    // An entry of importance Info is plain information and gets no closing paragraph.
    // addMessageToTree makes the same distinction, so a change here probably belongs there too.
    if (importance != Info) {
        _result += "\nImportance:\n" + getImportanceDescription(importance) + "\n";
    }
}

// Repeats each entry of the other store through add, so that this store's text is extended along
// with its entries. What this store already holds stays in front, and the order of the added ones
// is kept. The other store's finished text is not copied but built anew from the entries.
void TestInfos::append(const TestInfos& other)
{
    // The other store may be this one.
    for (size_t i = 0, count = other._entries.size(); i < count; ++i) {
        // A copy, not a reference: add takes the place by reference and still reads it after its
        // push_back, which may move the entries when both stores are the same. The count is read
        // before the loop for the same reason. A store of three entries appended to itself ends
        // with six; with a count read anew each time, the loop would never end.
        const Entry entry = other._entries[i];
        add(entry.kind, entry.place, entry.importance, entry.first, entry.second);
    }
}

// Gives one entry its form in the tree. The importance itself is not written; it shows only in the
// tag, which the caller chooses. A null tag is allowed and is replaced by a default, which differs
// between the two forms below.
void TestInfos::addMessageToTree(unsigned index, TreeNode& node, const char* tag) const
{
    // The index counts the entries in the order in which they were added, from 0. One that is out
    // of range throws here, before the node has been changed.
    const Entry& entry = _entries.at(index);
    const std::string text = getMessageString(entry.kind, entry.first, entry.second);
    // Information is a single child that carries the text itself, and its place is left out. Any
    // other entry gets a child of its own with two children below it, the text and the place, so a
    // reader of the tree has to expect both forms.
    if (entry.importance == Info) {
        node.addChild(text.c_str(), tag ? tag : "<DEFAULT_TAG>");
        return;
    }
    TreeNode* child = node.addChild(tag ? tag : "Message");
    child->addChild(text.c_str(), "Message");
    // Written even when the place is empty, unlike the line in the running text, so that the node
    // has the same two children each time.
    child->addChild(entry.place.c_str(), "Place");
}

void TestInfos::addToTree(TreeNode& node) const
{
    // The order of the rows is the order in the tree, with fatal errors first. TestWarning and
    // Warning share a tag, yet they stay two groups with the timeouts between them. Each
    // importance stands here once, so no entry is written twice; one without a row does not reach
    // the tree, which is why a new importance needs a row here as well.
    static const std::pair<Importance, const char*> groups[] = {
        {Fatal, "Fatal"},         {TestError, "Error"}, {Incompatibility, "Incompatibility"},
        {TestWarning, "Warning"}, {Timeout, "Timeout"}, {Warning, "Warning"},
        {Hint, "Hint"},           {Notice, "Notice"},   {Info, "Info"},
        {Message, "Message"},
    };
    // One pass over all entries for each group, which keeps the order of adding within a group.
    // Entries of importance Hint, Fatal, Hint come out as the second, the first and the third.
    for (const auto& [importance, tag] : groups) {
        for (unsigned i = 0; i < _entries.size(); ++i) {
            if (_entries[i].importance == importance) {
                addMessageToTree(i, node, tag);
            }
        }
    }
}

// Gives the advice only, without the header. An importance outside the table gets the description
// of Information, so the call needs no check beforehand.
std::string TestInfos::getImportanceDescription(Importance importance) const
{
    return textsOf(importance).description;
}

// Copies the explanation character by character and puts an argument in place of each placeholder.
// InplaceChanged with "2" as first argument ends in "changed (at output 2)." Arguments for which
// the text has no placeholder are ignored, so callers may leave them empty for such kinds.
std::string TestInfos::getMessageString(Messages kind, std::string first, std::string second) const
{
    std::string text;
    // Only the explanation is searched for placeholders, not what has been put in. A field named
    // "a%2" therefore appears under just that name, where repeated replacing in the finished text
    // would tear it apart.
    for (const char* c = explanationOf(kind); *c; ++c) {
        if (*c == '%') {
            // The increment steps from the percent sign to the digit, and the loop's own increment
            // then steps past the digit. Only "1" selects the first argument; whatever else
            // follows the sign selects the second.
            text += *++c == '1' ? first : second;
        } else {
            text += *c;
        }
    }
    return text;
}

// Message serves as a wildcard here and counts all entries, whatever their importance. With one
// Fatal and two Hint entries, Hint gives 2, Timeout 0 and Message 3. The number of entries that
// have the importance Message themselves can therefore not be asked for on its own.
unsigned TestInfos::getNumberOfMessages(Importance importance) const
{
    return unsigned(std::count_if(_entries.begin(), _entries.end(), [importance](const Entry& entry) {
        return importance == Message || entry.importance == importance;
    }));
}

} // namespace kx
