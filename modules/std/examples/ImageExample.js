// A window in real units, such as Hounsfield's. The voxels, and so the fields, are stored values.
function show(center, width)
{
    const image = ctx.module("load").field("output0");
    const slope = number(image, "RescaleSlope", 1), intercept = number(image, "RescaleIntercept", 0);
    ctx.field("center").value = (center - intercept) / slope;
    ctx.field("width").value = width / slope;
}

// A DICOM tag's first number.
function number(image, name, absent)
{
    const value = parseFloat(image.getDicomTagValueByName(name));
    return isNaN(value) ? absent : value;
}

// Slices, and the window that the scanner recommends, or else all values.
function imageLoaded()
{
    const image = ctx.module("load").field("output0");
    if (!image.isValid())
        return;
    const slice = ctx.field("slice");
    slice.setMaxValue(image.sizeZ() - 1);
    slice.value = Math.floor(image.sizeZ() / 2);
    ctx.field("timePoint").setMaxValue(image.sizeT() - 1);
    ctx.field("timePoint").value = 0;

    const lowest = image.minValue(), highest = image.maxValue();
    ctx.field("center").setMinMaxValue(lowest, highest);
    ctx.field("width").setMinMaxValue(1, Math.max(2, highest - lowest));
    const slope = number(image, "RescaleSlope", 1), intercept = number(image, "RescaleIntercept", 0);
    const center = number(image, "WindowCenter", (lowest + highest) / 2 * slope + intercept);
    const width = number(image, "WindowWidth", (highest - lowest) * slope);
    show(center, width);
}

function loadExample()
{
    ctx.field("filename").value = ctx.expandFilename("$(LOCAL)/HeadCT");
    imageLoaded();
}
