/*
 * Answers questions about an image by passing them to the kernel, and keeps connections working
 * across proxy fields. Queries first call getInputKXField() and fall back to an empty answer when
 * it gives null, so nothing is cached here and answers follow the current connection. As there is
 * no value to copy, changes travel as touches. When a connection is made or ends, a recursive walk
 * over the proxies connects or disconnects the real inputs behind them directly with the kernel
 * output.
 */
#include "ORVAImageField.h"

#include "kxCAPI.h"
#include "ORVAMessage.h"
#include "sceneBridge.h"

#include <array>

namespace {

/// Extents in the order x, y, z, channel, time, user dimension; zeros without an image.
std::array<int, 6> extents(void* image, decltype(KXImageGetSize6D)* query = KXImageGetSize6D)
{
    std::array<int, 6> n{};
    if (image) {
        query(image, &n[0], &n[1], &n[2], &n[3], &n[4], &n[5]);
    }
    return n;
}

std::array<float, 3> voxelSizes(void* image)
{
    std::array<float, 3> size{};
    if (image) {
        KXImageGetVoxelSize(image, &size[0], &size[1], &size[2]);
    }
    return size;
}

template <class Numbers> QVariantList toList(const Numbers& numbers, size_t count)
{
    // The count must not exceed the number of entries; size3D() uses it to take x, y and z out of
    // six extents.
    QVariantList list;
    for (size_t i = 0; i < count; ++i) {
        list += numbers[i];
    }
    return list;
}

QString commaSeparated(const std::array<int, 6>& n)
{
    return QString::asprintf("%d,%d,%d,%d,%d,%d", n[0], n[1], n[2], n[3], n[4], n[5]);
}

QString typeName(int type)
{
    return QString::fromLatin1(KXNameFromDataType(type));
}

} // namespace

ORVAImageField::ORVAImageField(QObject* parent) : ORVAField(parent)
{
    // An image has no value of its own that could be set or saved as a parameter.
    setParameterField(false);
}

ORVAImageField::~ORVAImageField()
{
    // While this is still an image field, so that direct connections through it end. Nobody hears of it as a change.
    enableNotify(false);
    releaseFromAll();
}

void ORVAImageField::setStringValue(const QString&) {}

bool ORVAImageField::needsToBeStored()
{
    return false;
}

QString ORVAImageField::valueKey()
{
    return QString();
}

// ---- memory ----

qint64 ORVAImageField::usedPages()
{
    void* const image = getInputKXField();
    return image ? KXGetPageMemorySize(image) : 0;
}

qint64 ORVAImageField::usedMemImg()
{
    void* const image = getInputKXField();
    return image ? KXGetMemoryImgSize(image) : 0;
}

void ORVAImageField::clearPages()
{
    // The memory belongs to the output at the start of the chain, so clearing through an input
    // also affects other fields that use that output.
    if (void* const image = getInputKXField()) {
        KXClearPages(image);
    }
}

void ORVAImageField::clearMemImg()
{
    if (void* const image = getInputKXField()) {
        KXClearMemoryImg(image);
    }
}

void ORVAImageField::clear()
{
    if (void* const image = getInputKXField()) {
        KXClearPagesAndMemoryImg(image);
    }
}

// ---- properties ----

bool ORVAImageField::isValid()
{
    void* const image = getInputKXField();
    // State 0 is the only one that counts as valid.
    return image && KXGetImageState(image) == 0;
}

int ORVAImageField::sizeX()
{
    return extents(getInputKXField())[0];
}

int ORVAImageField::sizeY()
{
    return extents(getInputKXField())[1];
}

int ORVAImageField::sizeZ()
{
    return extents(getInputKXField())[2];
}

int ORVAImageField::sizeC()
{
    return extents(getInputKXField())[3];
}

int ORVAImageField::sizeT()
{
    return extents(getInputKXField())[4];
}

int ORVAImageField::sizeU()
{
    return extents(getInputKXField())[5];
}

QVariantList ORVAImageField::size3D()
{
    return toList(extents(getInputKXField()), 3);
}

QVariantList ORVAImageField::size6D()
{
    return toList(extents(getInputKXField()), 6);
}

QVariantList ORVAImageField::pageSize6D()
{
    return toList(extents(getInputKXField(), KXImageGetPageSize6D), 6);
}

QString ORVAImageField::dataType()
{
    void* const image = getInputKXField();
    int type = -1;
    int unused = 0;
    // A missing image, an error code and an unchanged or reported type of -1 all end in the same
    // answer.
    if (!image || KXImageGetType(image, &type, &unused) != 0 || type == -1) {
        return QStringLiteral("invalid");
    }
    return typeName(type);
}

double ORVAImageField::voxelSizeX()
{
    return voxelSizes(getInputKXField())[0];
}

double ORVAImageField::voxelSizeY()
{
    return voxelSizes(getInputKXField())[1];
}

double ORVAImageField::voxelSizeZ()
{
    return voxelSizes(getInputKXField())[2];
}

QVariantList ORVAImageField::voxelSize()
{
    const std::array<float, 3> size = voxelSizes(getInputKXField());
    // The kernel's floats are widened, not rounded: a size of 0.1 arrives as about 0.1000000015.
    return {double(size[0]), double(size[1]), double(size[2])};
}

double ORVAImageField::minValue()
{
    double value = 0;
    if (void* const image = getInputKXField()) {
        KXImageGetMinValue(image, &value);
    }
    return value;
}

double ORVAImageField::maxValue()
{
    double value = 0;
    if (void* const image = getInputKXField()) {
        KXImageGetMaxValue(image, &value);
    }
    return value;
}

// ---- coordinates ----

QVariantList ORVAImageField::arrayToValueList(const float* matrix)
{
    QVariantList rows;
    // Needs 16 floats stored row by row, so the last column is at the indices 3, 7 and 11.
    for (const float* row = matrix; row < matrix + 16; row += 4) {
        // The row is wrapped in a QVariant because appending a bare list would splice its elements
        // in, giving 16 numbers instead of four rows.
        rows.append(QVariant(QVariantList{double(row[0]), double(row[1]), double(row[2]), double(row[3])}));
    }
    return rows;
}

QVariantList ORVAImageField::worldToVoxelMatrix()
{
    // Stays zero without an image, so the caller still gets four rows of four and not an empty
    // list.
    float matrix[16] = {};
    if (void* const image = getInputKXField()) {
        KXImageGetWorldToVoxelMatrix(image, matrix);
    }
    return arrayToValueList(matrix);
}

QVariantList ORVAImageField::voxelToWorldMatrix()
{
    float matrix[16] = {};
    if (void* const image = getInputKXField()) {
        KXImageGetVoxelToWorldMatrix(image, matrix);
    }
    return arrayToValueList(matrix);
}

QVariantList ORVAImageField::map(
    const QVariantList& vector, int (*kernelMap)(void*, float, float, float, float*, float*, float*), const char* name)
{
    // A list of the wrong length is refused silently, whereas a missing image is also reported
    // with the name of the calling method.
    if (vector.size() != 3) {
        return {};
    }
    void* const image = getInputKXField();
    if (!image) {
        orvaWarning(metaObject()->className()) << name << " can't find a valid input image to do mapping";
        return {};
    }
    float to[3] = {};
    // The kernel computes in float, so large coordinates lose digits: 16777217 is passed on as
    // 16777216.
    kernelMap(
        image, float(vector[0].toDouble()), float(vector[1].toDouble()), float(vector[2].toDouble()), &to[0], &to[1],
        &to[2]);
    return {double(to[0]), double(to[1]), double(to[2])};
}

QVariantList ORVAImageField::mapWorldToVoxel(const QVariantList& vector)
{
    return map(vector, KXImageMapWorldToVoxel, "mapWorldToVoxel");
}

QVariantList ORVAImageField::mapVoxelToWorld(const QVariantList& vector)
{
    return map(vector, KXImageMapVoxelToWorld, "mapVoxelToWorld");
}

// ---- texts ----

QString ORVAImageField::stringFromLong(qint64 size)
{
    // The unit is chosen before rounding: 1023 gives "1023 Bytes", 1536 gives "1.50 Kb", and
    // 1048575, one below the limit, gives "1024.00 Kb". Zero and negative sizes give "0".
    if (size >= 1024 * 1024) {
        return QString::asprintf("%.2f Mb", double(size) / (1024 * 1024));
    }
    if (size >= 1024) {
        return QString::asprintf("%.2f Kb", double(size) / 1024);
    }
    return size > 0 ? QStringLiteral("%1 Bytes").arg(size) : QStringLiteral("0");
}

QString ORVAImageField::additionalToolTipInfo()
{
    // Inputs and proxies pass the question to the start of their chain. The comparison with this
    // prevents endless recursion when the field is its own start; a null start, as in a ring of
    // proxies, also gives "no data".
    if (isInput() || isProxy()) {
        ORVAField* const start = chainStart();
        return start && start != this ? start->additionalToolTipInfo() : QStringLiteral("no data");
    }
    void* const image = KXField();
    if (!image) {
        return QStringLiteral("no info");
    }
    const std::array<int, 6> size = extents(image);
    // An x extent of 0 means that there is no usable image; the kernel's state text then tells
    // why, if it has one.
    if (size[0] == 0) {
        const QString state = QString::fromLatin1(KXGetImageStateString(image));
        return state.isEmpty() ? QStringLiteral("no data") : QStringLiteral("no data: ") + state;
    }
    int type = -1;
    int unused = 0;
    KXImageGetType(image, &type, &unused);
    return QLatin1String("size: ") + commaSeparated(size) + QLatin1String("\ntype: ") + typeName(type);
}

QString ORVAImageField::debugString()
{
    void* const image = getInputKXField();
    if (!image) {
        return objectName() + QLatin1String(" not KX");
    }
    // An existing output without extent gives an empty text, unlike a missing one, which is named
    // above.
    if (extents(image)[0] <= 0) {
        return QLatin1String("");
    }
    const std::array<float, 3> voxel = voxelSizes(image);
    QString text =
        QString::asprintf("voxelsize %g,%g,%g\npagesize ", double(voxel[0]), double(voxel[1]), double(voxel[2])) +
        commaSeparated(extents(image, KXImageGetPageSize6D)) +
        QString::asprintf("\nmin %g max %g\n", minValue(), maxValue());
    if (isProxy()) {
        text += QLatin1String("(proxy) ");
    }
    text += QLatin1String("pages ") + stringFromLong(usedPages());
    if (usedMemImg() > 0) {
        text += QLatin1String(" memimg ") + stringFromLong(usedMemImg());
    }
    return text;
}

// ---- connections ----

void ORVAImageField::setFromField(ORVAField*)
{
    // There is no value to take over from the other field; the touch only passes on that something
    // changed.
    touch();
}

void ORVAImageField::updateKXField()
{
    // Takes the place of writing a value: the kernel field is only told of a change.
    KXFieldTouch(KXField());
}

void ORVAImageField::updateInventorField()
{
    InvFieldTouch(inventorField());
}

void ORVAImageField::delegateConnected()
{
    // Connects first, so that whoever reacts to the touch already finds the direct connections in
    // place.
    doDirectConnect();
    touch();
}

void ORVAImageField::delegateDisconnected()
{
    touch();
}

void ORVAImageField::delegateDisconnecting()
{
    // Has to run while connectedField() still returns the source, since the walk finds the kernel
    // output through it. The touch follows in delegateDisconnected().
    doDirectDisconnect();
}

void ORVAImageField::forInputsBehindProxies(void (ORVAImageField::*operation)(void* output))
{
    // Only a field fed by a proxy needs the direct connection. In the chain output, proxy A, proxy
    // B, input, a walk from A skips A itself, whose source is no proxy, and then handles B and the
    // input.
    ORVAField* const source = connectedField();
    if (source && source->isProxy()) {
        if (void* const output = source->getInputKXField()) {
            (this->*operation)(output);
        }
    }
    // Proxies that are connected in a ring have no kernel output to offer.
    if (!isProxy() || !chainStart()) {
        return;
    }
    for (int i = 0; i < outputCount(); ++i) {
        // Outputs of other field types are skipped, together with everything behind them.
        if (auto* const output = qobject_cast<ORVAImageField*>(outputField(i))) {
            output->forInputsBehindProxies(operation);
        }
    }
}

void ORVAImageField::connectDirectly(void* output)
{
    if (isKXField()) {
        // Connects without notification; delegateConnected() touches the field on which the walk
        // began. A field that wraps neither a kernel nor a scene-graph field is left as it is.
        KXImageFieldConnectFromNoNotify(KXField(), output);
    } else if (isInventorField()) {
        InvKXImageFieldConnectFromKX(inventorField(), output);
    }
}

// The output is not needed, as each field ends its own connection; the parameter is there so that
// both operations fit forInputsBehindProxies().
void ORVAImageField::disconnectDirectly(void*)
{
    if (isKXField()) {
        KXFieldDisconnect(KXField());
    } else if (isInventorField()) {
        InvKXImageFieldDisconnectFromKX(inventorField());
    }
}

void ORVAImageField::doDirectConnect()
{
    forInputsBehindProxies(&ORVAImageField::connectDirectly);
}

void ORVAImageField::doDirectDisconnect()
{
    forInputsBehindProxies(&ORVAImageField::disconnectDirectly);
}

#include "moc_ORVAImageField.cpp"
