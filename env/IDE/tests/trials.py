#!/usr/bin/env python3
"""Long trials of the whole program, run by hand on a display of their own. They need openbox and xdotool.

    tools/with-display env/IDE/tests/trials.py random build/asan/bin/orvane SECONDS [SEED]
        Random clicks, drags and keys over all windows, then an orderly end. Fails on a crash or a sanitizer's finding.
    tools/with-display env/IDE/tests/trials.py kill build/release/bin/orvane ROUNDS [SEED]
        Kills the editor at random moments. Fails unless each next start restores all but the last seconds of work.

Random input saves, overwrites and deletes files, so this runs only as root, and the program then runs as "nobody".
"""

import os
import random
import shutil
import signal
import subprocess
import sys
import tempfile
import time
from pathlib import Path

MODULES = """SoCone SoSphere SoMaterial SoSeparator SoExaminerViewer SoRenderArea SoTransform SoText2 SoCalculator
    SoElapsedTime SoSwitch ImageLoad ImageSmooth ImageWindow ImageThreshold SoImageSlice ImageExample SceneExample
    ContrastDose""".split()
KEYS = """Return Escape Escape Tab Delete BackSpace Up Down Left Right space plus minus F1 F5 F8 alt+f alt+e alt+m alt+v
    alt+x alt+h ctrl+n ctrl+o ctrl+s ctrl+w ctrl+z ctrl+z ctrl+y ctrl+a ctrl+c ctrl+v ctrl+x ctrl+d ctrl+r ctrl+f
    ctrl+0 ctrl+1 ctrl+1 ctrl+2 1 7 9 period alt+d""".split()
STEPS = dict(click=25, double=12, menu=8, drag=20, wheel=3, close=2, key=24, module=8)
# No title bars, where a click would put the window away.
WINDOW_MANAGER = """<openbox_config xmlns="http://openbox.org/3.4/rc">
  <applications><application class="*"><decor>no</decor></application></applications>
  <keyboard><keybind key="A-F4"><action name="Close"/></keybind></keyboard>
  <mouse><context name="Client">
    <mousebind button="Left" action="Press"><action name="Focus"/><action name="Raise"/></mousebind>
  </context></mouse>
</openbox_config>"""
AUTO_SAVE_SECONDS = 3 + 2  # with room for a busy machine
ROOT = Path(__file__).resolve().parents[3]
LEAKS_OF_OTHERS = ROOT / "tools/leaks-of-others.txt"


def xdo(*arguments):
    return subprocess.run(["xdotool", *map(str, arguments)], capture_output=True, text=True).stdout


def windows(process):
    """Identifier, title and rectangle of each visible window."""
    found = []
    for window in xdo("search", "--onlyvisible", "--pid", process.pid).split():
        place = dict(line.split("=") for line in xdo("getwindowgeometry", "--shell", window).split())
        if place:
            rectangle = [int(place[key]) for key in ("X", "Y", "WIDTH", "HEIGHT")]
            found.append((window, xdo("getwindowname", window).strip(), rectangle))
    return found


def wait_for(condition, what, seconds=60):
    end = time.time() + seconds
    while not condition():
        if time.time() > end:
            sys.exit(f"FAILED: waited in vain for {what}; see {home}")
        time.sleep(0.1)


def start(*arguments):
    environment = dict(
        DISPLAY=os.environ["DISPLAY"], HOME=home, XDG_RUNTIME_DIR=home, TMPDIR=home, PATH=home / "bin", BROWSER="true",
        LSAN_OPTIONS=f"suppressions={LEAKS_OF_OTHERS}", UBSAN_OPTIONS="halt_on_error=1:print_stacktrace=1")
    process = subprocess.Popen(
        [program, "-nosplash", "-console", *arguments], env=environment, cwd=home, user="nobody", stdout=log, stderr=log)
    started.append(process)
    wait_for(lambda: windows(process), "the main window")
    time.sleep(1.5)
    return process


def add_module(name):
    xdo("key", "ctrl+f", "type", "--delay", 5, name)
    xdo("key", "Return")


def random_step(shown):
    left, top, width, height = random.choice(shown)[2]

    def point():
        # Modules lie around the middle.
        spread = random.choice([0.08, 0.2, None])
        share = (lambda: min(max(random.gauss(0.48, spread), 0), 1)) if spread else random.random
        return int(left + share() * width), int(top + share() * height)

    kind = random.choices(list(STEPS), STEPS.values())[0]
    if kind == "click":
        xdo("mousemove", *point(), "click", 1)
    elif kind == "double":
        xdo("mousemove", *point(), "click", "--repeat", 2, "--delay", 30, 1)
    elif kind == "menu":
        xdo("mousemove", *point(), "click", 3, "sleep", 0.2, "key", *["Down"] * random.randint(1, 9), "Return")
    elif kind == "drag":
        button = random.choice([1, 1, 1, 2])
        xdo("mousemove", *point(), "mousedown", button, "mousemove", *point(), "sleep", 0.03)
        if random.random() < 0.1:
            xdo("key", random.choice(KEYS))
        xdo("mousemove", *point(), "sleep", 0.03, "mouseup", button)
    elif kind == "wheel":
        xdo("mousemove", *point(), "click", "--repeat", random.randint(1, 3), "--delay", 10, random.choice([4, 5]))
    elif kind == "close":
        if xdo("getactivewindow", "getwindowname").strip() != "Orvane":
            xdo("key", "alt+F4")
    elif kind == "key":
        xdo("key", random.choice(KEYS))
    else:
        add_module(random.choice(MODULES))


def end_in_order(process):
    """Closes dialogs and menus, asks for the end and answers each question with "Discard"."""
    for _ in range(8):
        xdo("key", "Escape", "sleep", 0.3, "key", "Escape", "sleep", 0.3, "key", "Escape")
        for window, title, rectangle in windows(process):
            if title == "Orvane" and rectangle[3] >= 250:
                xdo("windowactivate", window, "sleep", 0.5, "key", "ctrl+q")
        for _ in range(40):
            time.sleep(0.5)
            if process.poll() is not None:
                return
            xdo("key", "alt+d")
    sys.exit(f"FAILED: the program does not end; see {home}")


def random_trial(seconds):
    end = time.time() + seconds
    steps = starts = 0
    while time.time() < end:
        # Random input may quit, too.
        networks = [shutil.copy(example, home) for example in (ROOT / "modules/std/examples").glob("*.orva")]
        for network in networks:
            shutil.chown(network, "nobody")
        process = start(*networks)
        xdo("key", "ctrl+1")
        starts += 1
        while time.time() < end and process.poll() is None:
            shown = windows(process)
            # File dialogs are the toolkit's, and would keep most of the time.
            if any(title.startswith(("Open", "Save", "Load")) for _, title, _ in shown) and random.random() < 0.7:
                xdo("key", random.choice(["Escape", "Escape", "Return"]))
                continue
            for _ in range(6 if shown else 0):
                random_step(shown)
                steps += 1
                time.sleep(0.05)
        end_in_order(process)
        said = Path(log.name).read_text(errors="replace")
        if process.returncode != 0 or "Sanitizer" in said or "runtime error" in said:
            sys.exit(f"FAILED: exit code {process.returncode} after {steps} steps; see {log.name}")
    print(f"{steps} steps in {starts} start(s) without a finding")


def saved_modules():
    copies = list(home.glob("*.orva.auto")) + list(home.glob(".orvaAutoSave/*.auto"))
    return sum(copy.read_text().count("module SoCone") for copy in copies)


def kill_trial(rounds):
    for number in range(rounds):
        named = home / "work.orva"
        named.write_text("network {}\nconnections {}\n")
        shutil.chown(named, "nobody")
        process = start(named if number % 2 else "-nowelcome")
        times = []
        moment = time.time() + random.uniform(3.5, 10)
        while time.time() < moment:
            add_module("SoCone")
            times.append(time.time())
            time.sleep(max(0, min(random.uniform(0, 0.4), moment - time.time())))
        process.kill()
        process.wait()
        kept = saved_modules()
        if kept < sum(added < moment - AUTO_SAVE_SECONDS for added in times):
            sys.exit(f"FAILED: only {kept} of {len(times)} modules were auto-saved; see {home}")
        if kept:
            # What was restored shows in the copy that one more module leads to.
            process = start()
            xdo("key", "Return", "sleep", 1.5)
            add_module("SoCone")
            wait_for(lambda: saved_modules() == kept + 1 and len(list(home.glob("**/*.auto"))) == 1, "restored work", 20)
            end_in_order(process)
        print(f"{'named' if number % 2 else 'unnamed'}: {kept} of {len(times)} modules came back", flush=True)


if __name__ == "__main__":
    if len(sys.argv) < 4 or sys.argv[1] not in ("random", "kill") or os.getuid() != 0:
        sys.exit(__doc__)
    program = Path(sys.argv[2]).resolve()
    random.seed(sys.argv[4] if len(sys.argv) > 4 else None)
    home = Path(tempfile.mkdtemp(prefix="orvane-trial-"))
    shutil.chown(home, "nobody")
    log = open(home / "log.txt", "a")
    (home / "openbox.xml").write_text(WINDOW_MANAGER)
    started = [subprocess.Popen(["openbox", "--config-file", home / "openbox.xml"], stdout=subprocess.DEVNULL,
                                stderr=subprocess.DEVNULL)]
    signal.signal(signal.SIGTERM, lambda *_: sys.exit(1))
    time.sleep(1)
    try:
        (random_trial if sys.argv[1] == "random" else kill_trial)(int(sys.argv[3]))
        shutil.rmtree(home)
    finally:
        for each in started:
            each.kill()
