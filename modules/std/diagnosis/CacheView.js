function lookAtCache()
{
    ctx.field("updateAll").touch();
}
