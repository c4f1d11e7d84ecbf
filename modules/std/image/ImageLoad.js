// A network and its images can be moved together. $(LOCAL) is the folder of the network with this module, even within
// another module; $(NETWORK) that of the outermost network that has a file.
function expandFilename()
{
    const name = ctx.field("filename").value;
    let expanded = "";
    if (name.startsWith("~/"))
        expanded = ctx.expandFilename("$(HOME)" + name.slice(1));
    else if (name.startsWith("$(LOCAL)"))
        expanded = ctx.expandFilename(name.replace("LOCAL", "NETWORK"));
    else if (name.startsWith("$("))
        expanded = outermostInFile().expandFilename(name);
    ctx.field("trueFilename").value = expanded;
}

function outermostInFile()
{
    let found = ctx;
    for (let module = ctx; module && module.owner(); module = module.parent()) {
        if (module.owner().filename())
            found = module;
    }
    return found;
}
