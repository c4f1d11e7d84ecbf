function expectThisChecksum()
{
    ctx.field("controlCheckSum").value = ctx.field("checkSum").value;
}
