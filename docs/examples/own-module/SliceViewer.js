function showSoftTissue() { setWindow(40, 400); }
function showBone() { setWindow(500, 2000); }

function setWindow(center, width)
{
    ctx.field("ImageWindow.center").value = center;
    ctx.field("ImageWindow.width").value = width;
}
