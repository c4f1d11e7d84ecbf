"""Uses what the program loads at run time: both script languages, VTK, image formats and the volume renderer."""

import ctypes
from pathlib import Path

from stelmar import ORVA

PICTURE = Path.home() / "volume.ppm"


def shown():
    ctx.callLater(0, "start")


def start():
    for library in Path.home().glob("opt/orvane/lib/*.so"):
        ctypes.CDLL(library)
    load = ctx.addModule("ImageLoad")
    load.field("filename").value = str(next(Path.home().glob("converted/**/*.tif")))
    print("converted slices:", load.field("output0").sizeZ())
    ctx.addModule("VTKExample").showWindow()
    ctx.addModule("VolumeExample").showWindow()
    look()


def look():
    ctx.module("VolumeExample").showWindow().createScreenshot(str(PICTURE))
    pixels = PICTURE.read_bytes().split(b"\n", 3)[3]
    # Skin and bone are the only warm colours in the window.
    if sum(red > blue + 30 for red, blue in zip(pixels[::3], pixels[2::3])) < 20000:
        ctx.callLater(0.2, "look")
        return
    print("the volume is drawn")
    ORVA.exit(0)
