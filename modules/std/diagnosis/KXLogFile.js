function expandLogFile()
{
    const name = ctx.field("logFile").value;
    ctx.field("trueLogFile").value = name ? ctx.expandFilename(name) : "";
}
