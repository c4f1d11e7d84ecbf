function init()
{
    let wasInstalled = false;
    followPresence(isPresent => {
        const install = ctx.field("installDumpFunction");
        if (!isPresent)
            wasInstalled = install.value;
        install.value = isPresent && wasInstalled;
    });
}
