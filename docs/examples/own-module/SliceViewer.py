import lengths


def measure(*_):
    image = ctx.field("ImageLoad.output0")
    ctx.field("size").value = lengths.describe(image) if image.isValid() else "no image"


def run(arguments, directory):
    for series in arguments:
        ctx.field("filename").value = series
        print(series, "measures", ctx.field("size").value)
