"""Opens a network or an application as a page says, presses its buttons, and ends when it has seen a picture."""

import os
from pathlib import Path

from stelmar import ORVA

PICTURE = Path.home() / "window.ppm"
BUTTONS = {"SliceViewer": ["showBone", "showSoftTissue"]}
PICTURES_AT_THE_RIGHT = ["DicomExample"]

window = None
column = 1  # of three: the middle


def run(arguments, _):
    ctx.callLater(0, "start", [arguments])


def start(arguments):
    global window
    try:
        window = open_application(*arguments[1:]) if arguments[0] == "-runapp" else open_network(*arguments)
    finally:
        ctx.callLater(0, "look")


def open_application(name, *arguments):
    global column
    column = 2 if name in PICTURES_AT_THE_RIGHT else 1
    application = ctx.addModule(name)
    application.runApplicationCommand(list(arguments), os.getcwd())
    for command in BUTTONS.get(name, []):
        application.call(command)
    return application.showWindow()


def open_network(file):
    assert ctx.network().loadFromFile(file)
    if "BrixVolumeSave" in Path(file).read_text():
        ctx.field("BrixVolumeSave.save").touch()
        return None
    return ctx.module("SoExaminerViewer").showWindow("_viewer")


def shades_of_the_picture():
    window.createScreenshot(str(PICTURE))
    _, size, _, pixels = PICTURE.read_bytes().split(b"\n", 3)
    width, height = map(int, size.split())
    return {pixels[3 * (y * width + x)] for y in range(height // 3, height * 2 // 3)
            for x in range(width * column // 3, width * (column + 1) // 3)}


def look():
    if window and len(shades_of_the_picture()) < 50:
        ctx.callLater(0.1, "look")
    else:
        ORVA.exit(0)
