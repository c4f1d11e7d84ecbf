function init()
{
    followPresence(() => {
        if (ctx.field("isTracingActive").value)
            ctx.field("startStopTracing").touch();
    });
}

// The module's own list has six lines for a change, and its colons and line ends cannot be told from those of a value.
function fillTable()
{
    const record = /^(\d+):BaseOp Name:(.*):\S+\n:Field Name:(.*):\S+\n:Field Value:([\s\S]*?):\n:Type Name:(.*):$/gm;
    const longestValue = 200;
    const list = ctx.field("notificationList").value;
    const rows = ["#\tModule\tField\tType\tValue"];
    for (let found = record.exec(list); found; found = record.exec(list)) {
        const value = found[4].length > longestValue ? found[4].slice(0, longestValue) + "..." : found[4];
        rows.push([found[1], found[2], found[3], found[5], value.replace(/\s/g, " ")].join("\t"));
    }
    ctx.field("table").value = rows.join("\n");
}
