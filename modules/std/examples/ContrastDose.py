"""How much contrast agent a patient gets, and how fast."""

from math import sqrt

from stelmar import ORVA

REMEMBERED = ["weight", "height", "concentration", "dose", "duration"]
FASTEST_RATE = 5.0  # ml/s, what a common vein takes


def calculate(*_):
    weight = ctx.field("weight").value
    height = ctx.field("height").value
    iodine = weight * ctx.field("dose").value * 1000  # mg
    volume = iodine / float(ctx.field("concentration").stringValue())
    rate = volume / ctx.field("duration").value

    ctx.field("surface").value = round(sqrt(weight * height / 3600), 2)
    ctx.field("volume").value = round(volume, 1)
    ctx.field("rate").value = round(rate, 2)
    too_fast = rate > FASTEST_RATE
    ctx.field("advice").value = "Too fast for a common vein: inject longer." if too_fast else "Within the usual limits."


def recall():
    for name in REMEMBERED:
        value = ORVA.storedValue("ContrastDose/" + name)
        if value:
            ctx.field(name).setStringValue(value)
    calculate()


def remember():
    for name in REMEMBERED:
        ORVA.setStoredValue("ContrastDose/" + name, ctx.field(name).stringValue())


def run(arguments, directory):
    """Arguments like weight=80 set parameters; the result goes to the log."""
    for argument in arguments:
        name, _, value = argument.partition("=")
        if name not in REMEMBERED:
            raise ValueError("unknown parameter: " + argument)
        ctx.field(name).setStringValue(value)
    calculate()
    print("%.1f ml at %.2f ml/s" % (ctx.field("volume").value, ctx.field("rate").value))
