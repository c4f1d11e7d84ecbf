// Called later, not by a list bound to the field: a new module has its name by then, and a network that is being loaded
// fills the list once.
function fillModuleList()
{
    ctx.control("modules").setItems(ctx.field("moduleList").value.split("\n"));
}

// A line is not a slot, since deleted modules leave gaps: a module's slot is its line or a later one. Modules inside
// macros may share a name, so the namesakes above the line are passed over.
function showModuleOfLine(line)
{
    const names = ctx.field("moduleList").value.split("\n");
    if (line < 0 || line >= names.length)
        return;
    const name = names[line];
    let namesakes = names.slice(0, line).filter(other => other == name).length;
    const mostSlots = 100000;
    ctx.field("moduleName").value = name;
    for (let slot = names.indexOf(name); slot < mostSlots; ++slot) {
        ctx.field("moduleIndex").value = slot;
        if (ctx.field("moduleState").value != "<no module>" && namesakes-- == 0)
            return;
    }
}
