/*
 * Offers the kernel as flat C functions over untyped handles. Handles are cast back to modules,
 * fields, sensors or objects, and a field's class is checked at run time before class-specific
 * work. Much of the work that can run module code goes through guarded(), which turns exceptions
 * into a report and a fallback result. Image queries share one path: find the output behind the
 * handle, bring its properties up to date, then read. KXInit() opens the default host that the
 * cache, thread and callback functions work on, and KXDestroy() closes it.
 */
#include "kxCAPI.h"

#include "kxBaseOp.h"
#include "kxErrorOutput.h"
#include "kxHost.h"
#include "kxImageRequest.h"
#include "kxRuntime.h"
#include "kxUtilsAPI.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <dlfcn.h>

namespace {

bool isUnloadingLibrary = false;

// The file and line reported are those of this helper, not of the place that threw, so the
// function name is what tells a reader which call failed.
void reportFailure(const char* function, int errorCode, const char* reason)
{
    kx::KXErrorOutput.printAndNotify(
        KX_FATAL, "KX", "Function=", function, reason, "", __FILE__, __LINE__, nullptr, nullptr, errorCode);
}

/// Runs what a flat function does. What a module throws is reported and becomes the fallback.
template <class Result, class Work>
Result guarded(const char* function, Result fallback, Work work, int errorCode = KX_UNKNOWN_EXCEPTION)
{
    // C callers cannot catch C++ exceptions, so both handlers are needed: the first keeps the text
    // of standard exceptions, the second stops whatever else is thrown.
    try {
        return work();
    } catch (const std::exception& error) {
        reportFailure(function, errorCode, error.what());
    } catch (...) {
        reportFailure(function, errorCode, "An exception left the module.");
    }
    return fallback;
}

// The same code is reported and returned, so a caller sees in the result what the error output
// shows.
template <class Work> int guardedCode(const char* function, Work work, int errorCode = KX_UNKNOWN_EXCEPTION)
{
    return guarded(function, errorCode, [&]() -> int { return work(); }, errorCode);
}

// A module handle is the address of the object's kx::Base part. A cast from void* does not adjust
// the address, so it has to name kx::Base first; only the second cast can move to the kx::BaseOp
// around it.
kx::BaseOp* moduleOf(void* handle)
{
    return static_cast<kx::BaseOp*>(static_cast<kx::Base*>(handle));
}

kx::Field* fieldOf(void* handle)
{
    return static_cast<kx::Field*>(handle);
}

// Gives null for a null handle as well as for a field of another class, because dynamic_cast
// passes null through. Callers use errorForField() to tell the two apart. The handle must be a
// field: a module handle would be misread before the check.
template <class F> F* fieldAs(void* handle)
{
    return dynamic_cast<F*>(fieldOf(handle));
}

int errorForField(void* handle)
{
    return handle ? KX_BAD_FIELD_TYPE : KX_BAD_POINTER_OR_0;
}

/// Sets a field of class F for a user.
template <class F, class Setter> int setField(const char* function, void* handle, Setter set)
{
    return guardedCode(function, [&] {
        F* const field = fieldAs<F>(handle);
        if (!field) {
            return errorForField(handle);
        }
        // The setter runs inside the field's own change function instead of being called directly,
        // so each typed setter here takes the same way into the field.
        field->changeFromOutside([&] { set(*field); });
        return KX_OK;
    });
}

/// The connector whose image a handle means; null when there is none.
kx::OutputConnector* imageOf(void* handle)
{
    // An output stands for itself, an input for the output it is connected to. Null can therefore
    // mean a null handle, a field that is no image, or an input without a source.
    if (const auto* output = fieldAs<kx::OutputConnectorField>(handle)) {
        return &output->getConnector();
    }
    const auto* input = fieldAs<kx::InputConnectorField>(handle);
    return input ? input->getConnector().getSource() : nullptr;
}

/// Calls read(image) when the handle means a valid image, else gives the error code.
template <class Reader> int withImage(const char* function, void* handle, Reader read)
{
    return guardedCode(
        function,
        [&]() -> int {
            kx::OutputConnector* const output = imageOf(handle);
            if (!output) {
                // An input that has no source is a state of the network rather than a wrong
                // handle, so it gets its own code.
                return fieldAs<kx::InputConnectorField>(handle) ? KX_OPERATOR_GRAPH_DISCONNECTED
                                                                : errorForField(handle);
            }
            // Comes before the reader, which would otherwise see properties from before the last
            // change. A code other than 0 ends the call and the reader never runs.
            if (const int code = kx::BaseOp::updateImageProps(output->getBaseOp(), output->getIndex())) {
                return code;
            }
            return read(output->getImage());
        },
        KX_PROPERTY_CALCULATION_ERROR_IN_MODULE);
}

int writeExtent(const kx::ImageVector& extent, int* const (&targets)[6])
{
    // Callers may pass null for sizes they do not need. Larger extents are cut to INT_MAX, as a
    // plain conversion to int could turn them into a wrong or negative size.
    for (int i = 0; i < 6; ++i) {
        if (targets[i]) {
            *targets[i] = int(std::min<KXint64>(extent[i], INT_MAX));
        }
    }
    return KX_OK;
}

int writeMatrix(const kx::Tmat4& matrix, float* target)
{
    if (!target) {
        return KX_BAD_POINTER_OR_0;
    }
    // The target must have room for 16 floats; they keep the order in which the matrix stores its
    // numbers.
    std::transform(matrix.data(), matrix.data() + 16, target, [](double number) { return static_cast<float>(number); });
    return KX_OK;
}

int mapPoint(const kx::Tmat4& matrix, float x, float y, float z, float* mappedX, float* mappedY, float* mappedZ)
{
    const kx::Tvec3 point = matrix.transformPoint(kx::Tvec3(x, y, z));
    float* const targets[] = {mappedX, mappedY, mappedZ};
    for (size_t i = 0; i < 3; ++i) {
        if (targets[i]) {
            *targets[i] = static_cast<float>(point[i]);
        }
    }
    return KX_OK;
}

// The last corner belongs to the box, hence the -1: first 10 and extent 5 give last 14. An extent
// of 0 puts the last corner before the first, which getTile() refuses as empty.
kx::SubImgBox boxOf(const kx::ImageVector& first, const kx::ImageVector& extent)
{
    return {first, first + extent + -1};
}

// The common end of the four tile functions, which differ only in the box and the mapping they
// build. Like withImage(), it reports an unconnected input separately, but an exception here
// counts as a failed page calculation instead of a failed property calculation.
int getTile(
    const char* function, void* handle, void** buffer, const kx::SubImgBox& box, int type,
    const kx::TScaleShiftData& mapping)
{
    return guardedCode(
        function,
        [&]() -> int {
            kx::OutputConnector* const output = imageOf(handle);
            if (!output) {
                return fieldAs<kx::InputConnectorField>(handle) ? KX_OPERATOR_GRAPH_DISCONNECTED
                                                                : errorForField(handle);
            }
            kx::BaseOp* const module = output->getBaseOp();
            if (const int error = kx::BaseOp::updateImageProps(module, output->getIndex())) {
                return error;
            }
            // The image box is only meaningful after the update above. A tile that reaches beyond
            // it is refused as a whole, neither cut nor padded: in an image 100 wide, x 90 with
            // size 20 is an error.
            if (box.isEmpty() || !module->getOutImg(output->getIndex())->getImageBox().contains(box)) {
                return KX_BAD_IMAGE_DIMENSION;
            }
            return kx::BaseOp::getTile(module, output->getIndex(), box, type, buffer, mapping);
        },
        KX_PAGE_CALCULATION_ERROR_IN_MODULE);
}

/// The folder of this very library, with a slash.
std::string libraryFolder()
{
    Dl_info info;
    // Looks up which loaded file contains the address of a function of this library. Without an
    // answer the folder is empty, and the caller's second attempt then uses the bare file name
    // again.
    if (!dladdr(reinterpret_cast<void*>(&KXLoadLibrary), &info) || !info.dli_fname) {
        return std::string();
    }
    const std::string file = info.dli_fname;
    // Keeps the slash, so "/opt/lib/a.so" gives "/opt/lib/". Without a slash rfind() returns npos,
    // which wraps to 0 when 1 is added, and the result is empty.
    return file.substr(0, file.rfind('/') + 1);
}

} // namespace

// Returns 1 for a matching interface and 0 for a mismatch, unlike the functions that return error
// codes. The host is opened in both cases.
int KXInit(int major, int minor, int flatInterface)
{
    kx::Host::getDefaultHost().open();
    return KXIsCAPILinkCompatible(major, minor, flatInterface) ? 1 : 0;
}

void KXDestroy()
{
    // There is no result to carry a failure, so an exception while closing shows up only in the
    // error output.
    guardedCode("KXDestroy()", [] {
        kx::Host::getDefaultHost().close();
        return KX_OK;
    });
}

void KXSendMessagesToCout(int on)
{
    kx::KXErrorOutput.sendMessagesToCout(on != 0);
}

int KXLoadLibrary(const char* name)
{
    // These names succeed without any file being looked for. The comparison is exact, including
    // upper and lower case.
    static const char* const builtIn[] = {"KX", "KXBase", "KXTools", "KXLUT", "KXCoordUtils1", "KXSystemInfo"};
    if (!name || !*name) {
        return KX_BAD_POINTER_OR_0;
    }
    for (const char* known : builtIn) {
        if (!std::strcmp(name, known)) {
            return KX_OK;
        }
    }
    return guardedCode("KXLoadLibrary()", [&] {
        // A name such as "Foo" becomes "libFoo.so". The first attempt leaves the search to the
        // system's loader, the second looks beside this library.
        const std::string file = std::string("lib") + name + ".so";
        // RTLD_NOW makes unresolved functions fail here rather than at their first call, and
        // RTLD_GLOBAL lets libraries loaded later use the symbols of this one.
        if (dlopen(file.c_str(), RTLD_NOW | RTLD_GLOBAL)) {
            return KX_OK;
        }
        // Must be read before the next dlopen(), since dlerror() only tells of the most recent
        // failure. The warning below can then give the reasons of both attempts.
        std::string reason = dlerror();
        if (dlopen((libraryFolder() + file).c_str(), RTLD_NOW | RTLD_GLOBAL)) {
            return KX_OK;
        }
        reason = reason + "; " + dlerror();
        kx::KXErrorOutput.printAndNotify(
            KX_WARNING, "KX", "Function=", "KXLoadLibrary()", KX_LIBRARY_LOAD_ERROR, reason, __FILE__, __LINE__);
        return KX_LIBRARY_LOAD_ERROR;
    });
}

int KXIsCurrentlyUnloadingLibrary()
{
    return isUnloadingLibrary;
}

void _KXSetCurrentlyUnloadingLibrary(int on)
{
    // Only stores what the caller says; KXIsCurrentlyUnloadingLibrary() hands it back. Nothing
    // here sets the flag by itself, so whoever switches it on has to switch it off again.
    isUnloadingLibrary = on != 0;
}

void KXCacheSetMaxSizeKB(int kb)
{
    kx::Host::getDefaultHost().getCache().setMaxCacheSizeKB(kb);
}

int KXCacheGetMaxSizeKB()
{
    // The cache counts in 64 bits, so sizes above INT_MAX kilobytes are reported as INT_MAX.
    return int(std::min<KXint64>(kx::Host::getDefaultHost().getCache().getMaxCacheSizeKB(), INT_MAX));
}

int KXCacheGetCurrentSizeKB()
{
    return int(std::min<KXint64>(kx::Host::getDefaultHost().getCache().getCurrentCacheSizeKB(), INT_MAX));
}

void KXCacheClear()
{
    kx::Host::getDefaultHost().getCache().clearCache();
}

int KXSetMaxNumThreads(int count)
{
    kx::Host::getDefaultHost().setMaxNumThreads(count);
    return KX_OK;
}

void KXHostSetProgressCB(void* user, void (*callback)(void*, const char*, const char*))
{
    kx::Host::getDefaultHost().setProgressCB(user, callback);
}

void KXHostSetBreakCheckCB(void* user, int (*callback)(void*, void**))
{
    kx::Host::getDefaultHost().setBreakCheckCB(user, callback);
}

void KXHostUpdateProgress(const char* source, const char* status)
{
    kx::Host::getDefaultHost().updateProgress(source, status);
}

void KXSetSoNodeReferenceCB(void (*ref)(void*), void (*unref)(void*))
{
    kx::SoNodeField::setReferenceCB(ref, unref);
}

void* KXCreateModuleFromName(const char* type)
{
    if (!type || !*type) {
        return nullptr;
    }
    return guarded("KXCreateModuleFromName()", static_cast<void*>(nullptr), [&]() -> void* {
        const kx::RuntimeType* found = kx::Runtime::fromName(type);
        // An unknown name and a type that is no module both give null without a report; an
        // exception from the constructor gives null with one. The new module is the caller's to
        // release with KXDeleteModule().
        return found && found->isDerivedFrom(kx::BaseOp::getClassTypeId()) ? found->createInstance() : nullptr;
    });
}

void KXDeleteModule(void* module)
{
    guardedCode("KXDeleteModule()", [&] {
        kx::BaseOp::destroy(moduleOf(module));
        return KX_OK;
    });
}

int KXModuleGetNumFields(void* module)
{
    return module ? int(moduleOf(module)->getFieldContainer().getSize()) : 0;
}

void* KXModuleGetIndexedField(void* module, int index)
{
    return module ? moduleOf(module)->getFieldContainer().getField(index) : nullptr;
}

void* KXModuleGetField(void* module, const char* name)
{
    return module && name ? moduleOf(module)->getFieldContainer().getField(std::string(name)) : nullptr;
}

void KXBeginLoadFields(void* module)
{
    // A null module is skipped silently, as there is no result to report it with. The same holds
    // for the other three functions around loading and saving.
    if (module) {
        guardedCode("KXBeginLoadFields()", [&] {
            moduleOf(module)->beginLoadFields();
            return KX_OK;
        });
    }
}

void KXEndLoadFields(void* module)
{
    if (module) {
        guardedCode("KXEndLoadFields()", [&] {
            moduleOf(module)->endLoadFields();
            return KX_OK;
        });
    }
}

void KXBeginSaveFields(void* module)
{
    if (module) {
        guardedCode("KXBeginSaveFields()", [&] {
            moduleOf(module)->beginSaveFields();
            return KX_OK;
        });
    }
}

void KXEndSaveFields(void* module)
{
    if (module) {
        guardedCode("KXEndSaveFields()", [&] {
            moduleOf(module)->endSaveFields();
            return KX_OK;
        });
    }
}

const char* KXFieldGetName(void* field)
{
    return field ? fieldOf(field)->getName().c_str() : "";
}

const char* KXFieldGetType(void* field)
{
    return field ? fieldOf(field)->getTypeIdName() : "";
}

int KXFieldGetNumEnums(void* field)
{
    const auto* choice = fieldAs<kx::EnumField>(field);
    return choice ? choice->getNumItems() : 0;
}

const char* KXFieldGetEnumName(void* field, int index, int* value)
{
    const auto* choice = fieldAs<kx::EnumField>(field);
    // Covers fields that are no enumeration, too. A caller can therefore count upwards from 0
    // until null comes back, without asking for the number of items first.
    if (!choice || index < 0 || index >= choice->getNumItems()) {
        return nullptr;
    }
    // An item's value is its position in the list, so this returns the index that was passed in.
    if (value) {
        *value = index;
    }
    return choice->getItems()[size_t(index)].c_str();
}

// Returns the room the whole text needs with its final zero, even if the buffer was too small. A
// null buffer or size 0 therefore asks for the size only. "hello" with size 4 stores "hel" and
// returns 6. A result of 0 means there is no field or reading it failed.
int KXFieldGetValue(void* field, char* buffer, int size)
{
    // Done before anything can fail, so that the caller has a valid empty string even when 0 is
    // returned.
    if (buffer && size > 0) {
        *buffer = 0;
    }
    if (!field) {
        return 0;
    }
    return guarded("KXFieldGetValue()", 0, [&] {
        const std::string text = fieldOf(field)->getStringValue();
        if (buffer && size > 0) {
            // One byte is kept back for the final zero. The condition above guarantees a size of
            // at least 1, so the subtraction cannot wrap.
            const size_t length = std::min(text.size(), size_t(size) - 1);
            std::memcpy(buffer, text.data(), length);
            buffer[length] = 0;
        }
        return int(text.size()) + 1;
    });
}

int KXFieldGetNumbers(void* field, double* numbers, int size)
{
    return field && numbers ? fieldOf(field)->getNumbers(numbers, size) : 0;
}

int KXFieldSetValue(void* field, const char* text)
{
    if (!field || !text) {
        return KX_BAD_POINTER_OR_0;
    }
    return guardedCode("KXFieldSetValue()", [&] {
        fieldOf(field)->setFromOutside(text);
        return KX_OK;
    });
}

int KXFieldSetIntValue(void* field, int value)
{
    // Numbers are not converted for other kinds of field: a field that is not a kx::IntField gives
    // KX_BAD_FIELD_TYPE and stays as it is.
    return setField<kx::IntField>("KXFieldSetIntValue()", field, [&](kx::IntField& f) { f.setIntValue(value); });
}

int KXPointerFieldSetPtr(void* field, void* pointer)
{
    return setField<kx::PointerField>(
        "KXPointerFieldSetPtr()", field, [&](kx::PointerField& f) { f.setPointerValue(pointer); });
}

int KXFieldTouch(void* field)
{
    if (!field) {
        return KX_BAD_POINTER_OR_0;
    }
    return guardedCode("KXFieldTouch()", [&] {
        fieldOf(field)->touch();
        return KX_OK;
    });
}

namespace {

// Serves both connect functions. With notification the target is attached as a field, whatever its
// kind; without it only an image input can be linked to an image output.
int connectFields(const char* function, void* target, void* source, bool isNotified)
{
    if (!target || !source) {
        return KX_BAD_POINTER_OR_0;
    }
    return guardedCode(function, [&] {
        kx::Field* from = fieldOf(source);
        auto* const input = fieldAs<kx::InputConnectorField>(target);
        // An input stands for what it is connected to.
        if (const kx::OutputConnector* output = imageOf(source)) {
            // Connecting to an input that has a source means connecting to that source. An input
            // without one stays as it is and is refused by the check below.
            from = &output->getField();
        }
        auto* const image = dynamic_cast<kx::OutputConnectorField*>(from);
        // Either both ends are images or neither is, so an integer field cannot be fed by an image
        // output. Connecting without notification needs an image input, an output is never a
        // target, and an input left as source had nothing connected to it.
        if (!input != !image || (!input && !isNotified) || fieldAs<kx::OutputConnectorField>(target) ||
            dynamic_cast<kx::InputConnectorField*>(from)) {
            return KX_BAD_FIELD_TYPE;
        }
        // A field that fed itself would be its own source.
        if (from == fieldOf(target)) {
            return KX_BAD_PARAMETER;
        }
        // Happens only after all checks, so a refused call leaves the old connection in place.
        fieldOf(target)->detachSourceFields();
        if (isNotified) {
            fieldOf(target)->attachField(*from);
            return KX_OK;
        }
        // Two links are made: one between the fields and one between their connectors, the latter
        // being what imageOf() follows from an input to its image.
        input->linkTo(*image);
        input->getConnector().connect(&image->getConnector());
        return KX_OK;
    });
}

} // namespace

int KXFieldConnectFrom(void* target, void* source)
{
    return connectFields("KXFieldConnectFrom()", target, source, true);
}

int KXImageFieldConnectFromNoNotify(void* target, void* source)
{
    return connectFields("KXImageFieldConnectFromNoNotify()", target, source, false);
}

int KXFieldDisconnect(void* target)
{
    if (!target) {
        return KX_BAD_POINTER_OR_0;
    }
    return guardedCode("KXFieldDisconnect()", [&] {
        fieldOf(target)->detachSourceFields();
        return KX_OK;
    });
}

void* KXCreateFieldSensor(void* user, void (*callback)(void*, void*))
{
    // The sensor belongs to the caller until KXDeleteFieldSensor(). It is tied to no field yet;
    // KXFieldSensorAttach() does that.
    auto* const sensor = new kx::FieldSensor;
    sensor->user = user;
    sensor->cb = callback;
    return sensor;
}

int KXFieldSensorAttach(void* sensor, void* field)
{
    if (!sensor || !field) {
        return KX_BAD_POINTER_OR_0;
    }
    kx::SensorLink::attach(*static_cast<kx::FieldSensor*>(sensor), *fieldOf(field));
    return KX_OK;
}

int KXFieldSensorDetach(void* sensor)
{
    if (!sensor) {
        return KX_BAD_POINTER_OR_0;
    }
    kx::SensorLink::detach(*static_cast<kx::FieldSensor*>(sensor));
    return KX_OK;
}

void KXDeleteFieldSensor(void* sensor)
{
    // Detaching comes first so that no field keeps a link to freed memory. Null is harmless: the
    // detach function only returns an error code, which is ignored, and deleting null does
    // nothing.
    KXFieldSensorDetach(sensor);
    delete static_cast<kx::FieldSensor*>(sensor);
}

void* KXBaseFieldGetPtr(void* field)
{
    const auto* holder = fieldAs<kx::BaseField>(field);
    return holder ? holder->getBaseValue() : nullptr;
}

int KXBaseFieldSetPtr(void* field, void* object)
{
    // The object must be passed as the address of its kx::Base part, because a cast from void*
    // takes the address unchanged. KXBaseFieldGetPtr() returns it in the same form, ready for the
    // functions that take an object.
    return setField<kx::BaseField>(
        "KXBaseFieldSetPtr()", field, [&](kx::BaseField& f) { f.setBaseValue(static_cast<kx::Base*>(object)); });
}

void* KXSoNodeFieldGetPtr(void* field)
{
    const auto* holder = fieldAs<kx::SoNodeField>(field);
    return holder ? holder->getSoNodeValue() : nullptr;
}

int KXSoNodeFieldSetPtr(void* field, void* node)
{
    return setField<kx::SoNodeField>(
        "KXSoNodeFieldSetPtr()", field, [&](kx::SoNodeField& f) { f.setSoNodeValue(node); });
}

const char* KXBaseGetType(void* object)
{
    return object ? static_cast<kx::Base*>(object)->getTypeIdName() : "";
}

int KXBaseIsDerivedFrom(void* object, const char* type)
{
    if (!object || !type || !*type) {
        return 0;
    }
    return guarded("KXBaseIsDerivedFrom()", 0, [&]() -> int {
        const kx::RuntimeType* own = static_cast<kx::Base*>(object)->getTypeId();
        return own && own->isDerivedFrom(kx::Runtime::fromName(type));
    });
}

const void* KXBaseGetTypeObject(void* object)
{
    // The type object serves as a handle for KXTypeGetName() and KXTypeGetParentType(). Both
    // accept null, so a walk up the parents needs no check before each call.
    return object ? static_cast<kx::Base*>(object)->getTypeId() : nullptr;
}

const void* KXTypeGetParentType(const void* type)
{
    return type ? static_cast<const kx::RuntimeType*>(type)->getParent() : nullptr;
}

const char* KXTypeGetName(const void* type)
{
    return type ? static_cast<const kx::RuntimeType*>(type)->getName() : "";
}

char* KXBaseFieldGetPersistentState(void* field)
{
    return guarded("KXBaseFieldGetPersistentState()", static_cast<char*>(nullptr), [&]() -> char* {
        const auto* object = static_cast<kx::Base*>(KXBaseFieldGetPtr(field));
        // Null stands for a field that holds no object, a handle that is no base field, and an
        // exception alike. A text that is returned goes back through
        // KXBaseFieldClearPersistentState().
        return object ? object->getPersistentState() : nullptr;
    });
}

void KXBaseFieldClearPersistentState(void* field, char* state)
{
    guardedCode("KXBaseFieldClearPersistentState()", [&] {
        // The object itself takes the text back, not this interface. The field must therefore
        // still hold the object that made it; with an empty field nothing is released.
        if (const auto* object = static_cast<kx::Base*>(KXBaseFieldGetPtr(field))) {
            object->clearPersistentState(state);
        }
        return KX_OK;
    });
}

int KXBaseFieldSetPersistentState(void* field, const char* state)
{
    return guardedCode("KXBaseFieldSetPersistentState()", [&]() -> int {
        auto* const object = static_cast<kx::Base*>(KXBaseFieldGetPtr(field));
        if (!object) {
            // Tells an empty base field from a handle that is no base field at all, because only
            // the first can be cured by setting an object.
            return fieldAs<kx::BaseField>(field) ? KX_BAD_CONTENT_IN_BASE_FIELD : errorForField(field);
        }
        object->setPersistentState(state);
        return KX_OK;
    });
}

int KXGetImageState(void* output)
{
    // The reader has nothing to read: the answer is the code that withImage() gets from finding
    // the image and updating its properties.
    return withImage("KXGetImageState()", output, [](const kx::PagedImg&) { return KX_OK; });
}

const char* KXGetImageStateString(void* output)
{
    const int code = KXGetImageState(output);
    // An empty text means that the image is valid, as only a code other than 0 is looked up.
    return code ? KXGetErrorCodeDescription(code) : "";
}

int KXImageGetSize6D(void* output, int* x, int* y, int* z, int* c, int* t, int* u)
{
    int* const targets[] = {x, y, z, c, t, u};
    // Fills the targets before the image is asked, so they hold defined numbers even if it turns
    // out to be invalid. KXImageGetPageSize6D() does the same.
    writeExtent(kx::ImageVector(), targets);
    return withImage("KXImageGetSize6D()", output, [&](const kx::PagedImg& image) {
        return writeExtent(image.getImgExt(), targets);
    });
}

int KXImageGetPageSize6D(void* output, int* x, int* y, int* z, int* c, int* t, int* u)
{
    int* const targets[] = {x, y, z, c, t, u};
    writeExtent(kx::ImageVector(), targets);
    return withImage("KXImageGetPageSize6D()", output, [&](const kx::PagedImg& image) {
        return writeExtent(image.getPageExt(), targets);
    });
}

int KXImageGetVoxelSize(void* output, float* x, float* y, float* z)
{
    // The results go through a local array that starts at 1. The loop below runs whatever the code
    // is, so without a valid image the caller gets a size of 1 x 1 x 1 together with the error.
    float size[3] = {1, 1, 1};
    const int code = withImage("KXImageGetVoxelSize()", output, [&](const kx::PagedImg& image) {
        image.getVoxelSize(size[0], size[1], size[2]);
        return KX_OK;
    });
    float* const targets[] = {x, y, z};
    for (int i = 0; i < 3; ++i) {
        if (targets[i]) {
            *targets[i] = size[i];
        }
    }
    return code;
}

int KXImageGetType(void* output, int* type, int* bytesPerVoxel)
{
    return withImage("KXImageGetType()", output, [&](const kx::PagedImg& image) {
        // Each target is optional, so a caller can ask for the type or the voxel size alone. On an
        // error neither is written, unlike in the size functions above.
        if (type) {
            *type = image.getDataType();
        }
        if (bytesPerVoxel) {
            *bytesPerVoxel = KXSizeOf(image.getDataType());
        }
        return KX_OK;
    });
}

int KXImageGetMinValue(void* output, double* value)
{
    // A missing target is refused before the module has to calculate anything. Otherwise the value
    // is set to 0 first and stays 0 if the image is invalid; the maximum is handled alike.
    if (!value) {
        return KX_BAD_POINTER_OR_0;
    }
    *value = 0;
    return withImage("KXImageGetMinValue()", output, [&](const kx::PagedImg& image) {
        *value = image.getMinVoxelValue();
        return KX_OK;
    });
}

int KXImageGetMaxValue(void* output, double* value)
{
    if (!value) {
        return KX_BAD_POINTER_OR_0;
    }
    *value = 0;
    return withImage("KXImageGetMaxValue()", output, [&](const kx::PagedImg& image) {
        *value = image.getMaxVoxelValue();
        return KX_OK;
    });
}

int KXImageGetVoxelToWorldMatrix(void* output, float* matrix)
{
    return withImage("KXImageGetVoxelToWorldMatrix()", output, [&](const kx::PagedImg& image) {
        // Null for the matrix is noticed only in writeMatrix(), after the properties have been
        // updated, so an image error takes precedence over KX_BAD_POINTER_OR_0.
        return writeMatrix(image.getToWorldMatrix(), matrix);
    });
}

int KXImageGetWorldToVoxelMatrix(void* output, float* matrix)
{
    return withImage("KXImageGetWorldToVoxelMatrix()", output, [&](const kx::PagedImg& image) {
        // The inverse is only given out when the image calls its world matrix valid; otherwise the
        // caller's 16 floats are left untouched.
        return image.isToWorldMatrixValid() ? writeMatrix(image.getToVoxelMatrix(), matrix) : KX_CALCULATION_ERROR;
    });
}

int KXImageMapWorldToVoxel(void* output, float x, float y, float z, float* vx, float* vy, float* vz)
{
    // Writes a result made with a default matrix first, so the targets are set even when the image
    // is invalid. The code returned tells which of the two results they hold.
    mapPoint(kx::Tmat4(), x, y, z, vx, vy, vz);
    return withImage("KXImageMapWorldToVoxel()", output, [&](const kx::PagedImg& image) {
        return mapPoint(image.getToVoxelMatrix(), x, y, z, vx, vy, vz);
    });
}

int KXImageMapVoxelToWorld(void* output, float x, float y, float z, float* wx, float* wy, float* wz)
{
    mapPoint(kx::Tmat4(), x, y, z, wx, wy, wz);
    return withImage("KXImageMapVoxelToWorld()", output, [&](const kx::PagedImg& image) {
        return mapPoint(image.getToWorldMatrix(), x, y, z, wx, wy, wz);
    });
}

int KXImageGetFirstImagePropertyExtensionByType(void* output, const char* type, const void** extension)
{
    if (!extension) {
        return KX_BAD_POINTER_OR_0;
    }
    *extension = nullptr;
    // Having nothing to look for is no error here: the caller gets KX_OK with a null extension.
    // Only a missing place for the result is refused.
    if (!output || !type || !*type) {
        return KX_OK;
    }
    return withImage("KXImageGetFirstImagePropertyExtensionByType()", output, [&](const kx::PagedImg& image) {
        *extension = image.getImagePropertyExtensions().getFirstEntryOfType(kx::Runtime::fromName(type));
        return KX_OK;
    });
}

int KXImageGetDicomTagList(void* output, void** list)
{
    if (!list) {
        return KX_BAD_POINTER_OR_0;
    }
    *list = nullptr;
    // The list is handed out as it is, with no reference added by this function. The const is cast
    // away only because the interface passes plain void pointers.
    return withImage("KXImageGetDicomTagList()", output, [&](const kx::PagedImg& image) {
        *list = const_cast<kx::RefCounting*>(image.getDicomTagList());
        return KX_OK;
    });
}

int KXImageGetTile3D(void* output, void** buffer, int x, int y, int z, int sx, int sy, int sz, int type)
{
    // The three upper dimensions are fixed at position 0 and extent 1, so a 3D tile comes from the
    // first c, t and u. Other positions need the 6D functions.
    return getTile(
        "KXImageGetTile3D()", output, buffer, boxOf({x, y, z, 0, 0, 0}, {sx, sy, sz, 1, 1, 1}), type,
        kx::TScaleShiftData());
}

int KXImageGetScaledTile3D(
    void* output, void** buffer, int x, int y, int z, int sx, int sy, int sz, int type, double sourceMin,
    double sourceMax, double targetMin, double targetMax)
{
    return getTile(
        "KXImageGetScaledTile3D()", output, buffer, boxOf({x, y, z, 0, 0, 0}, {sx, sy, sz, 1, 1, 1}), type,
        kx::TScaleShiftData(sourceMin, sourceMax, targetMin, targetMax));
}

int KXImageGetTile6D(
    void* output, void** buffer, int x, int y, int z, int c, int t, int u, int sx, int sy, int sz, int sc, int st,
    int su, int type)
{
    return getTile(
        "KXImageGetTile6D()", output, buffer, boxOf({x, y, z, c, t, u}, {sx, sy, sz, sc, st, su}), type,
        kx::TScaleShiftData());
}

int KXImageGetScaledTile6D(
    void* output, void** buffer, int x, int y, int z, int c, int t, int u, int sx, int sy, int sz, int sc, int st,
    int su, int type, double sourceMin, double sourceMax, double targetMin, double targetMax)
{
    return getTile(
        "KXImageGetScaledTile6D()", output, buffer, boxOf({x, y, z, c, t, u}, {sx, sy, sz, sc, st, su}), type,
        kx::TScaleShiftData(sourceMin, sourceMax, targetMin, targetMax));
}

int KXImageIsTileCached(
    void* output, int x, int y, int z, int c, int t, int u, int sx, int sy, int sz, int sc, int st, int su)
{
    // Unlike getTile(), this asks without updating the image properties first. A handle without an
    // image counts as not cached, so 0 is no sign of an error.
    const kx::OutputConnector* const image = imageOf(output);
    return image && kx::ImageRequest::isTileCached(
                        *image->getBaseOp(), image->getIndex(), boxOf({x, y, z, c, t, u}, {sx, sy, sz, sc, st, su}));
}

long long KXGetPageMemorySize(void* output)
{
    kx::OutputConnector* const image = imageOf(output);
    return image ? static_cast<long long>(image->getImage().getPageMemorySize()) : 0;
}

long long KXGetMemoryImgSize(void* output)
{
    kx::OutputConnector* const image = imageOf(output);
    if (!image) {
        return 0;
    }
    const kx::SubImg& whole = image->getImage().getMemoryImg().getSubImg();
    // The cast comes before the multiplication so that the product has 64 bits: 2048 x 2048 x 1024
    // voxels of 2 bytes are 8589934592 bytes, more than an int can hold.
    return static_cast<long long>(whole.getNumVoxels()) * whole.getVoxelByteSize();
}

int KXClearPages(void* output)
{
    kx::OutputConnector* const image = imageOf(output);
    if (!image) {
        // An input without a source ends here as well and gives KX_BAD_FIELD_TYPE, not the code
        // for a disconnected graph that the image queries use.
        return errorForField(output);
    }
    image->getImage().clearPages();
    return KX_OK;
}

int KXClearMemoryImg(void* output)
{
    kx::OutputConnector* const image = imageOf(output);
    if (!image) {
        return errorForField(output);
    }
    image->getImage().getMemoryImg().clear();
    return KX_OK;
}

int KXClearPagesAndMemoryImg(void* output)
{
    const int code = KXClearPages(output);
    // The memory image is cleared only if the pages could be. Both steps look up the image for
    // themselves, so a bad handle is reported by the first.
    return code ? code : KXClearMemoryImg(output);
}
