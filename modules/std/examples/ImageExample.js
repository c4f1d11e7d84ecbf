// A window in real units, such as Hounsfield's. The voxels, and so the fields, are stored values.
function show(center, width)
{
    const image = ctx.module("load").field("output0");
    const slope = number(image, "RescaleSlope", 1), intercept = number(image, "RescaleIntercept", 0);
    ctx.field("center").value = (center - intercept) / slope;
    ctx.field("width").value = width / Math.abs(slope);
}

// A DICOM tag's first number.
function number(image, name, absent)
{
    const value = parseFloat(image.getDicomTagValueByName(name));
    return isNaN(value) ? absent : value;
}

// The values from black to white. Colours are shown as they are. Of their 16 bits often only 12 are in use: DICOM files
// say so, unless they number the colours of a palette, which uses all bits. Others leave it to their highest value.
function range(image)
{
    const lowest = image.minValue(), highest = image.maxValue();
    const allBits = image.sizeC() >= 3 && {"unsigned int8": 8, "unsigned int16": 16}[image.dataType()];
    if (!allBits)
        return [lowest, highest];
    const hasPalette = image.getDicomTagValueByName("PhotometricInterpretation").startsWith("PALETTE");
    const neededBits = Math.max(8, 2 * Math.ceil(Math.log2(highest + 1) / 2));
    const bits = hasPalette ? allBits : number(image, "BitsStored", neededBits);
    return [0, Math.max(2 ** bits - 1, highest)];
}

// Where the sliders end.
function setLimits()
{
    const image = ctx.module("load").field("output0");
    if (!image.isValid())
        return;
    ctx.field("slice").setMaxValue(image.sizeZ() - 1);
    ctx.field("timePoint").setMaxValue(image.sizeT() - 1);
    const [lowest, highest] = range(image);
    ctx.field("center").setMinMaxValue(lowest, highest);
    ctx.field("width").setMinMaxValue(0, highest - lowest || 1);
}

// The middle slice, and the window that the scanner recommends, or else all values.
function imageLoaded()
{
    const image = ctx.module("load").field("output0"), isNew = isNewSeries();
    if (!image.isValid())
        return;
    setLimits();
    if (!isNew)
        return;
    ctx.field("slice").value = Math.floor(image.sizeZ() / 2);
    ctx.field("timePoint").value = 0;

    const [lowest, highest] = range(image);
    const slope = number(image, "RescaleSlope", 1), intercept = number(image, "RescaleIntercept", 0);
    const center = number(image, "WindowCenter", (lowest + highest) / 2 * slope + intercept);
    const width = number(image, "WindowWidth", (highest - lowest) * Math.abs(slope));
    show(center, width);
}

// Only this module knows where that is; whoever takes over the name finds the file, too.
function start()
{
    const name = ctx.field("filename").value;
    ctx.field("filename").value = name.replace("$(LOCAL)", () => ctx.expandFilename("$(LOCAL)"));
    setLimits();
    isNewSeries(); // From here on only another one changes what the user has set.
}
