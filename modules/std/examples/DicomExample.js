function pairBrowsers()
{
    ctx.control("tree").setTableView(ctx.control("table"));
    showFolder();
    ctx.control("tree").setPathBrowser(ctx.control("folders"));
}

// Without a folder it is that of the examples.
function showFolder()
{
    ctx.control("folders").setRootDir(ctx.field("folder").value || ctx.expandFilename("$(LOCAL)"));
}

// Beside the names of one folder no picture from another stays.
function forgetOthers(folder)
{
    if (!(ctx.field("filename").value + "/").startsWith(folder + "/"))
        ctx.field("filename").value = "";
}

function namePatient()
{
    const image = ctx.field("view.load.output0");
    ctx.field("patient").value = image.isValid() ? image.getDicomTagValueByName("PatientName") : "";
}

function showImage(file)
{
    ctx.field("filename").value = file;
    const place = placeInVolume(file);
    if (place) {
        ctx.field("slice").value = place.slice;
        ctx.field("timePoint").value = place.timePoint;
    }
}

// A file is loaded with its series: slices are ordered along their normal, and those at one place by their numbers.
// They are counted, for their distances may vary. Null when the volume is made in another way, as of a file with frames.
function placeInVolume(file)
{
    const samePosition = 0.01;
    const wanted = describe(file);
    const series = ctx.control("tree").siblingDatasets(file).map(describe).filter(other => other.kind === wanted.kind
        && other.orientation.every((value, i) => Math.abs(value - wanted.orientation[i]) < 0.001));

    const [ax, ay, az, bx, by, bz] = wanted.orientation;
    const normal = [ay * bz - az * by, az * bx - ax * bz, ax * by - ay * bx];
    const havePositions = series.every(image => image.position.length === 3);
    const heightOf = image => havePositions ? image.position.reduce((sum, value, i) => sum + value * normal[i], 0)
                                            : image.instance;
    const heights = series.map(heightOf).sort((a, b) => a - b)
        .filter((height, i, all) => i === 0 || height - all[i - 1] > samePosition);
    if (heights.length !== ctx.field("slice").maxValue() + 1)
        return null;

    const earlier = series.filter(other => other.instance < wanted.instance
        && Math.abs(heightOf(other) - heightOf(wanted)) <= samePosition);
    return {
        slice: heights.filter(height => height <= heightOf(wanted)).length - 1,
        timePoint: new Set(earlier.map(other => other.instance)).size
    };
}

function describe(file)
{
    const text = tag => ctx.control("tree").tagValue(file, tag);
    const numbers = tag => text(tag).split("\\").map(parseFloat).filter(isFinite);
    const orientation = numbers("ImageOrientationPatient");
    return {
        kind: [file.slice(0, file.lastIndexOf("/")), text("Rows"), text("Columns")].join(),
        instance: numbers("InstanceNumber")[0] || 0,
        position: numbers("ImagePositionPatient"),
        orientation: orientation.length === 6 ? orientation : [1, 0, 0, 0, 1, 0]
    };
}
