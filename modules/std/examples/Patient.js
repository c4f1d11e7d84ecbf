// Whose image "load" has. A saved path may lead to another patient's: that of the next disc in the drive.
function namePatient()
{
    const image = ctx.field("load.output0");
    ctx.field("patient").value = image.isValid() ? image.getDicomTagValueByName("PatientName") : "";
}

let lastSeries = "";

// False when "load" has only read the same images again, as it does when a network opens that passes on their name.
function isNewSeries()
{
    const image = ctx.field("load.output0");
    const series = !image.isValid() ? "" : [ctx.field("filename").value, ctx.field("status").value,
        image.getDicomTagValueByName("SeriesInstanceUID"), image.minValue(), image.maxValue()].join();
    const isNew = series != lastSeries;
    lastSeries = series;
    return isNew;
}
