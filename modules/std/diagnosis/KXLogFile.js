let isInNetwork = true;

function init()
{
    followPresence(isPresent => {
        isInNetwork = isPresent;
        expandLogFile();
    });
    expandLogFile();
}

function expandLogFile()
{
    const name = ctx.field("logFile").value;
    ctx.field("trueLogFile").value = name && isInNetwork ? ctx.expandFilename(name) : "";
}
