#pragma once

#include "kxBase.h"
#include "kxConnectors.h"
#include "kxFieldContainer.h"

namespace kx {

/// Which of how many pages that are computed at the same time a calculation belongs to.
struct ThreadInfo
{
    int index = 0;
    int count = 1;
};

/// How voxel values change on their way into a tile: value * scale + shift.
struct KX_EXPORT TScaleShiftData
{
    double scale = 1;
    double shift = 0;

    TScaleShiftData() = default;
    /// Maps one range to another; a source range without width is only shifted.
    TScaleShiftData(double sourceMin, double sourceMax, double targetMin, double targetMax);
    bool isIdentity() const { return scale == 1 && shift == 0; }
};

/// A module: fields, and images that go in and are computed when somebody asks for them.
///
/// A module class creates its fields in its constructor between handleNotificationOff and handleNotificationOn, says
/// in calcOutImageProps what its output image is like, and fills one page of it in calcOutSubImage. A changed
/// parameter changes no image by itself: the module notifies the output connector's field when its image is a new one.
///
/// Every module has the fields "instanceName", "input0", "input1" ..., "output0", "output1" ... before its own.
class KX_EXPORT BaseOp : public Base
{
    KX_CLASS(BaseOp, Base)
public:
    enum InputState { INPUT_OPEN = 0, INPUT_UNDEFINED = 1 };
    enum InputHandling { INVALIDATE_OUTPUT = 0, ALLOW_INPUT = 1 };

    BaseOp(int numInputs, int numOutputs);
    ~BaseOp() override;
    BaseOp(const BaseOp&) = delete;
    BaseOp& operator=(const BaseOp&) = delete;
    /// For hosts: also safe while the module is at work, which it then finishes first.
    static void destroy(BaseOp* module);

    /// Whether an output can do without an input that is not connected, or whose image is invalid.
    virtual int handleInput(int input, int state) const;
    /// For hosts: restored values are set between these two. They nest, and the module hears of the outermost only.
    void beginLoadFields();
    void endLoadFields();

    /// A field was set or touched, maybe by the module itself.
    virtual void handleNotification(Field* field);
    /// Stored values are in the fields now. An override calls the container's activateAttachments.
    virtual void activateAttachments();
    virtual void deactivateAttachments();
    virtual void beginSaveFields();
    virtual void endSaveFields();

    FieldContainer& getFieldContainer() { return _fields; }
    const FieldContainer& getFieldContainer() const { return _fields; }
    /// The type name; the long form adds the instance name where there is one.
    std::string whoAmI(bool longForm = true) const;

    /// All modules of the process by slot; a free slot gives null.
    static int getNumBaseOps();
    static BaseOp* getBaseOp(int slot);

    int getInputNum() const { return int(_inputs.size()); }
    int getOutputNum() const { return int(_outputs.size()); }
    InputConnectorField* getInputField(int input) const;
    OutputConnectorField* getOutputField(int output) const;

    /// While off, handleNotification is not called. The calls nest.
    void handleNotificationOff() { ++_handlingOff; }
    void handleNotificationOn() { --_handlingOff; }
    bool isHandleNotificationOn() const { return _handlingOff <= 0; }

    /// The image at an input as it stands; `report` complains when there is none.
    PagedImg* getInImg(int input, bool report = false) const;
    /// The image at an input with its properties up to date; null when not connected or invalid.
    PagedImg* getUpdatedInImg(int input, bool report = false);
    PagedImg* getOutImg(int output) const;
    /// The module and its output that feed an input.
    BaseOp* getInOp(int input) const;
    int getInOpIndex(int input) const;
    /// The input whose page an output overwrites, -1 for none.
    int getOutImgInplace(int /*output*/) const { return -1; }
    /// How many pages may be computed at the same time; 0 or 1 for one.
    int getThreadSupport() const { return _threadSupport; }
    void setVoxelDataTypeSupport(int permittedTypes, int typeSet);

    /// Brings an output image's properties up to date, and everything that they depend on. Gives an error code.
    static int updateImageProps(BaseOp* module, int output);
    /// Fills *buffer with the voxels of a box, x fastest; voxels outside the image are 0. Gives an error code.
    static int getTile(
        BaseOp* module, int output, const SubImgBox& box, int dataType, void** buffer,
        const TScaleShiftData& mapping = TScaleShiftData());
    /// Without an output (-1) the module's calcOutSubImage sees the pages of an input's image one after another, all or
    /// those in a box; with one it computes all pages of that output. Gives an error code.
    virtual int processAllPages(int output = -1, int gridInput = 0, const SubImgBox& box = SubImgBox());
    /// Makes a page extent fit an image: within its extent, a multiple of `unit`, between `minExt` and `maxExt` (0 for
    /// no limit), and of a size that suits the cache.
    static void adaptPageExt(
        ImageVector& pageExt, int dataType, const ImageVector& outExt, const ImageVector& inExt,
        const ImageVector& minExt, const ImageVector& maxExt, const ImageVector& unit);

    /// For long calculations: the user wants them to stop.
    static bool shouldTerminate();
    /// For long calculations: a button that was pressed meanwhile, each press once, or null.
    static NotifyField* getPressedNotifyField();

protected:
    /// Describes the output image. It starts with the properties of the first valid input.
    virtual void calcOutImageProps(int output);
    /// The part of an input that a box of an output needs; may be empty.
    virtual SubImgBox calcInSubImageBox(int input, const SubImgBox& outBox, int output);
    /// May change the voxel type in which an input arrives, which is that of the output.
    virtual void calcInSubImageProps(int input, SubImg* inProps, int output);
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Woverloaded-virtual" // a module overrides the form that it needs
    /// Fills a page, which may reach beyond the image. `in` has one part for each input, without data where it is
    /// empty. Only read its voxels, which may be the source's own.
    virtual void calcOutSubImage(SubImg* out, int output, SubImg* in, const ThreadInfo& thread);
    virtual void calcOutSubImage(SubImg* out, int output, SubImg* in);
#pragma GCC diagnostic pop
    /// The first page since the image became a new one is about to be computed.
    virtual void notifyFirstCalcOutSubImage(int output);

    /// Allows that many pages at the same time, each on a thread of its own. calcOutSubImage then only reads the
    /// module.
    void setThreadSupport(int pages) { _threadSupport = pages; }

private:
    friend class Field;
    friend class FieldContainer;
    friend class ImageRequest;
    friend class InputConnector;
    friend class InputConnectorField;
    friend class ModuleUse;

    void hear(Field& field, bool isAnnounced);
    void hearInput(Field& field, bool isAnnounced);
    void invalidateOutputs();
    void unlink();

    FieldContainer _fields;
    StringField* _instanceName;
    std::vector<InputConnectorField*> _inputs;
    std::vector<OutputConnectorField*> _outputs;
    int _slot;
    int _loading = 0;
    int _handlingOff = 0;
    int _handling = 0;
    int _uses = 0;
    int _threadSupport = 0;
    bool _isDoomed = false;
};

/// A module without images.
class KX_EXPORT Engine : public BaseOp
{
    KX_CLASS(Engine, BaseOp)
public:
    Engine() : BaseOp(0, 0) {}
};

/// Keeps a module alive while it is at work, whatever its host does meanwhile.
class KX_EXPORT ModuleUse
{
public:
    explicit ModuleUse(BaseOp& module) : _module(module) { ++module._uses; }
    ~ModuleUse();
    ModuleUse(const ModuleUse&) = delete;
    ModuleUse& operator=(const ModuleUse&) = delete;

private:
    BaseOp& _module;
};

} // namespace kx
