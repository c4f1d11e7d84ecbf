// Whose image "load" has. A saved path may lead to another patient's: that of the next disc in the drive.
function namePatient()
{
    const image = ctx.field("load.output0");
    ctx.field("patient").value = image.isValid() ? image.getDicomTagValueByName("PatientName") : "";
}
