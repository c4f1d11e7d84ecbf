"""Opens a network or an application as a page says, presses its buttons, and ends when it has seen a picture."""

import os
from pathlib import Path

from stelmar import ORVA

PICTURE = Path.home() / "window.ppm"
BUTTONS = {"SliceViewer": ["showBone", "showSoftTissue"]}

window = None


def run(arguments, _):
    ctx.callLater(0, "start", [arguments])


def start(arguments):
    global window
    try:
        window = open_application(*arguments[1:]) if arguments[0] == "-runapp" else open_network(*arguments)
    finally:
        ctx.callLater(0, "look")


def open_application(name, *arguments):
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


def shades_in_the_middle():
    window.createScreenshot(str(PICTURE))
    _, size, _, pixels = PICTURE.read_bytes().split(b"\n", 3)
    width, height = map(int, size.split())
    return {pixels[3 * (y * width + x)] for y in range(height // 3, height * 2 // 3)
            for x in range(width // 3, width * 2 // 3)}


def look():
    if window and len(shades_in_the_middle()) < 50:
        ctx.callLater(0.1, "look")
    else:
        ORVA.exit(0)
