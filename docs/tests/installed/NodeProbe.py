"""Waits until a viewer shows the edges of a CT."""

from itertools import groupby
from pathlib import Path

from stelmar import ORVA

PICTURE = Path.home() / "box.ppm"


def shown():
    ctx.callLater(0, "start")


def start():
    ctx.field("load.filename").value = ctx.expandFilename("$(HOME)/opt/orvane/OrvaModules/std/examples/HeadCT")
    ctx.module("viewer").showWindow("_viewer")
    look()


def look():
    ctx.module("viewer").showWindow("_viewer").createScreenshot(str(PICTURE))
    _, size, _, pixels = PICTURE.read_bytes().split(b"\n", 3)
    width, height = map(int, size.split())
    row = pixels[3 * width * (height // 2):][:3 * width:3]
    is_lit = [color > 0 for color, _ in groupby(row[width // 10:width * 9 // 10])]
    # From the front, two edges at either side lead up.
    if is_lit != [False, True] * 4 + [False]:
        ctx.callLater(0.2, "look")
        return
    print("the box is drawn")
    ORVA.exit(0)
