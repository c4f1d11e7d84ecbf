function image()
{
    return ctx.module("load").field("output0");
}

// A DICOM tag's first number.
function number(name, absent)
{
    const value = parseFloat(image().getDicomTagValueByName(name));
    return isNaN(value) ? absent : value;
}

// Points of Hounsfield unit, red, green, blue and opacity.
function tissueTable()
{
    const skin = Math.pow(ctx.field("skin").value, 2), organs = Math.pow(ctx.field("organs").value, 2);
    const bone = ctx.field("bone").value;
    return [[-650, 0.95, 0.68, 0.55, 0], [-450, 0.95, 0.68, 0.55, skin], [-250, 0.95, 0.68, 0.55, skin],
            [-170, 0.95, 0.75, 0.5, 0], [0, 0.6, 0.12, 0.1, 0], [60, 0.72, 0.2, 0.15, organs],
            [bone - 30, 0.85, 0.35, 0.25, organs], [bone + 50, 0.95, 0.85, 0.68, 0.8], [bone + 500, 1, 0.98, 0.92, 1]];
}

function updateLook()
{
    if (!image().isValid())
        return;
    const mode = ctx.field("mode").value, volume = ctx.module("volume");
    volume.field("renderMode").value = mode == "Lit" ? "Illuminated" : "Direct";
    volume.field("blendMode").value = mode == "MIP" ? "MIP" : "Blend";

    // The voxels, and so the points, are stored values.
    const slope = number("RescaleSlope", 1), intercept = number("RescaleIntercept", 0);
    const table = mode == "MIP" ? [[-150, 0, 0, 0, 0], [900, 1, 1, 1, 1]] : tissueTable();
    const lines = table.map(point => [(point[0] - intercept) / slope].concat(point.slice(1)).join(" "));
    ctx.module("points").field("points").value = lines.join("\n");
}

// The middle of the image and half its extent, also of one that lies obliquely. In a patient, y runs to the back and z
// to the head.
function bounds()
{
    const size = image().size3D(), half = image().voxelToWorldMatrix().slice(0, 3).map(
        row => size.reduce((sum, count, axis) => sum + Math.abs(row[axis]) * count / 2, 0));
    return { center: image().mapVoxelToWorld(size.map(count => count / 2)), half: half };
}

function updateCut()
{
    if (!image().isValid())
        return;
    const box = bounds(), cut = ctx.field("cut").value, clip = ctx.module("clip");
    clip.field("plane").setStringValue("0 1 0 " + (box.center[1] + (2 * cut - 1) * box.half[1]));
    clip.field("on").value = cut > 0;

    // Within an organ the noise alone would decide how the light falls on the cut face.
    const volume = ctx.module("volume");
    volume.field("materialAmbient").value = cut > 0 ? 0.95 : 0.3;
    volume.field("materialDiffuse").value = cut > 0 ? 0 : 0.75;
    volume.field("materialSpecular").value = cut > 0 ? 0 : 0.35;
}

function lookFromTheFront()
{
    if (!image().isValid())
        return;
    // All of its front face is to be seen.
    const box = bounds(), camera = ctx.module("camera"), slope = Math.tan(camera.field("heightAngle").value / 2);
    const distance = box.half[1] + 1.04 * Math.max(box.half[0], box.half[2]) / slope;
    camera.field("position").setStringValue([box.center[0], box.center[1] - distance, box.center[2]].join(" "));
    camera.field("orientation").setStringValue("1 0 0 " + Math.PI / 2);
    camera.field("focalDistance").value = distance;
}

function imageLoaded()
{
    updateLook();
    updateCut();
    lookFromTheFront();
}

// Only this module knows where that is; whoever takes over the name finds the file, too.
function start()
{
    const name = ctx.field("filename").value;
    ctx.field("filename").value = name.replace("$(LOCAL)", () => ctx.expandFilename("$(LOCAL)"));
    imageLoaded();
}
