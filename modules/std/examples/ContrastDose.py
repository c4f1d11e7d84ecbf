"""How much contrast agent a patient gets, and how fast."""

import re
from math import sqrt

from stelmar import ORVA

REMEMBERED = ["weight", "height", "concentration", "dose", "duration"]
CONCENTRATIONS = ["300", "350", "370", "400"]  # mg/ml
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


# Only the application remembers; a module's values are saved with its network.
def recall():
    for name in REMEMBERED:
        value = ORVA.storedValue("ContrastDose/" + name)
        if value:
            ctx.field(name).setStringValue(value)


def remember():
    if ctx.isRunningApplication() and not ctx.parent():
        for name in REMEMBERED:
            ORVA.setStoredValue("ContrastDose/" + name, ctx.field(name).stringValue())


def complaint(name, value):
    """What is wrong with an argument, or None. A field would take the nearest value that it allows."""
    if name not in REMEMBERED:
        return "the parameters are " + ", ".join(REMEMBERED)
    if name == "concentration":
        return None if value in CONCENTRATIONS else "it must be one of " + ", ".join(CONCENTRATIONS)
    lowest, highest = ctx.field(name).minValue(), ctx.field(name).maxValue()
    # The limits of a Float field are rounded to its precision.
    if re.fullmatch(r"[0-9]*\.?[0-9]+", value) and round(lowest, 6) <= float(value) <= round(highest, 6):
        return None
    return "it must be a number from %g to %g" % (lowest, highest)


def run(arguments, directory):
    """Arguments like weight=80 set parameters; the result goes to the log."""
    print("An example of scripting, not for use on patients.")
    recall()
    parameters = [argument.partition("=")[::2] for argument in arguments]
    for argument, (name, value) in zip(arguments, parameters):
        if reason := complaint(name, value):
            ORVA.logError("%s is refused: %s. This is an example, not for use on patients." % (argument, reason))
            return
    for name, value in parameters:
        ctx.field(name).setStringValue(value)
    calculate()
    print("%.1f ml at %.2f ml/s" % (ctx.field("volume").value, ctx.field("rate").value))
