"""Tells what ImageLimit makes of a CT, and what the Tester finds in it."""

from stelmar import ORVA

FAULTS = ["fatalInfos", "testErrorInfos", "testWarningInfos", "warningInfos"]


def shown():
    ctx.callLater(0, "start")


def print_range():
    ctx.field("sum.calculateChecksum").touch()
    print("limited to %g %g" % (ctx.field("sum.minimum").value, ctx.field("sum.maximum").value))


def start():
    ctx.field("load.filename").value = ctx.expandFilename("$(HOME)/opt/orvane/OrvaModules/std/examples/HeadCT")
    ctx.module("limit").showWindow()
    print_range()
    ctx.field("limit.lower").value = -20
    ctx.field("limit.upper").value = 100
    print_range()

    ctx.field("tester.getConnectedModules").touch()
    ctx.field("tester.startTesting").touch()
    print("faults:", sum(ctx.field("tester." + name).value for name in FAULTS))
    print(ctx.field("tester.reportView").value, ctx.field("tester.infoView").value)
    ORVA.exit(0)
