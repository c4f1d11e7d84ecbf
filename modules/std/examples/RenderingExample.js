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
    showMillimetres();
    lookAtAll();
    const table = ctx.module("table");
    table.field("alphaCenter").value = stored(-200);
    table.field("alphaWidth").value = stored(400) - stored(0);
    table.field("greyCenter").value = stored(-100);
    table.field("greyWidth").value = stored(500) - stored(0);
}

// The axes lie in voxels, with a tick and its number at every 50 or 100 mm.
function showMillimetres()
{
    const voxel = image().voxelSize(), size = image().size3D(), axes = ctx.module("axes");
    const lengths = size.map((count, i) => count * voxel[i]), longest = Math.max(...lengths);
    const inVoxels = length => voxel.map(edge => length / edge).join(" ");
    axes.field("axisVolumeSize").setStringValue(size.join(" "));
    axes.field("axisNumScale").setStringValue(voxel.join(" "));
    axes.field("axisStepSizes").setStringValue(inVoxels(longest > 250 ? 100 : 50));
    axes.field("axisMarkerLength").setStringValue(inVoxels(longest / 40));
    axes.field("axisWingLength").setStringValue(inVoxels(longest / 60));
}

// The image is turned about the axes X and Z, and the camera looks along -z.
function lookAtAll()
{
    const size = image().size3D();
    const first = image().mapVoxelToWorld([0, 0, 0]), last = image().mapVoxelToWorld(size);
    const [x, y, z] = first.map((value, i) => (value + last[i]) / 2);
    const tilt = ctx.module("tilt").field("angle").value, turn = ctx.module("turn").field("angle").value;
    const across = x * Math.cos(turn) - y * Math.sin(turn), along = x * Math.sin(turn) + y * Math.cos(turn);
    const distance = 4.8 * Math.hypot(...first.map((value, i) => (last[i] - value) / 2)), camera = ctx.module("camera");
    camera.field("position").setStringValue([across, along * Math.cos(tilt) - z * Math.sin(tilt),
        along * Math.sin(tilt) + z * Math.cos(tilt) + distance].join(" "));
    camera.field("orientation").setStringValue("0 0 1 0");
    camera.field("focalDistance").value = distance;
}

// The surface is the bone.
function imageLoaded()
{
    followImage();
    if (isNewSeries() && image().isValid())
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

// Only this module knows where that is; whoever takes over the name finds the file, too.
function start()
{
    const name = ctx.field("filename").value;
    ctx.field("filename").value = name.replace("$(LOCAL)", () => ctx.expandFilename("$(LOCAL)"));
    followImage();
    isNewSeries(); // From here on only another one changes what the user has set.
}
