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
    if (!(ctx.expandFilename(ctx.field("filename").value) + "/").startsWith(folder + "/"))
        ctx.field("filename").value = "";
}

// A file is loaded with its series, which opens at its slice.
function showImage(file)
{
    ctx.field("filename").value = file;
    for (const name of ["slice", "timePoint"]) {
        const place = ctx.field("view.load." + name).value;
        if (place >= 0)
            ctx.field(name).value = place;
    }
}
