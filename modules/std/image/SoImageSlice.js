// The sliders reach as far as the image does.
function updateLimits()
{
    const image = ctx.field("image");
    if (!image.isValid())
        return;
    ctx.field("slice").setMaxValue(image.sizeZ() - 1);
    ctx.field("timePoint").setMaxValue(image.sizeT() - 1);
}
