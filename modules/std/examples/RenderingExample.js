function image()
{
    return ctx.module("load").field("output0");
}

// Hounsfield units as the image stores them.
function stored(units)
{
    const slope = parseFloat(image().getDicomTagValueByName("RescaleSlope")) || 1;
    const intercept = parseFloat(image().getDicomTagValueByName("RescaleIntercept")) || 0;
    return (units - intercept) / slope;
}

// What the user can't set follows the image. The volume is everything denser than air.
function followImage()
{
    if (!image().isValid())
        return;
    ctx.module("mask").field("size").setStringValue([image().sizeX(), image().sizeY(), image().sizeZ()].join(" "));
    ctx.field("threshold").setMinMaxValue(image().minValue(), image().maxValue());
    const table = ctx.module("table");
    table.field("alphaCenter").value = stored(-200);
    table.field("alphaWidth").value = stored(400) - stored(0);
    table.field("greyCenter").value = stored(-100);
    table.field("greyWidth").value = stored(500) - stored(0);
}

// The surface is the bone.
function imageLoaded()
{
    followImage();
    if (image().isValid())
        ctx.field("threshold").value = stored(400);
}

// The sliders are shares of the image's extents.
function cut()
{
    if (!image().isValid())
        return;
    const size = [image().sizeX(), image().sizeY(), image().sizeZ()];
    const half = size.map(extent => extent * ctx.field("cutSize").value / 2);
    const center = ["cutX", "cutY", "cutZ"].map((name, axis) => size[axis] * ctx.field(name).value);
    const mask = ctx.module("mask");
    mask.field("transform").setStringValue(
        [half[0], 0, 0, 0, 0, half[1], 0, 0, 0, 0, half[2], 0, center[0], center[1], center[2], 1].join(" "));
    mask.field("draw").touch();
}

// A saved network brings its own series and settings.
function loadExample()
{
    if (ctx.field("filename").value) {
        followImage();
    } else {
        ctx.field("filename").value = ctx.expandFilename("$(LOCAL)/HeadCT");
        imageLoaded();
    }
}
