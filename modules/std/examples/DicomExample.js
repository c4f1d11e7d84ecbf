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

function showImage(file)
{
    ctx.field("filename").value = file;
}
