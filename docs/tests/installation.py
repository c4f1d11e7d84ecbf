"""Orvane as its users have it: installed, then moved and made read-only. The variable BUILD names the build folder."""

import os
import shutil
import subprocess
import tempfile
import unittest
from pathlib import Path

from pages import DOCS, assert_no_complaint

BUILD = Path(os.environ["BUILD"])
NOBODY = 65534


class InstallationTest(unittest.TestCase):
    """`home` has a blank in its name, and `tree` is ~/opt/orvane. Root may write anywhere, so nobody works in its place."""

    @classmethod
    def setUpClass(cls):
        top = Path(cls.enterClassContext(tempfile.TemporaryDirectory(dir="/tmp")))
        top.chmod(0o755)
        os.umask(0o022)
        cls.first_place = top / "first"
        # With a component, the list of files that a real installation has left in the build folder stays as it is.
        subprocess.run(["cmake", "--install", BUILD, "--prefix", cls.first_place, "--component", "Unspecified"],
                       check=True)
        cls.home = top / "my home"
        (cls.home / "opt").mkdir(parents=True)
        cls.tree = cls.first_place.rename(cls.home / "opt/orvane")
        subprocess.run(["chmod", "-R", "a-w", cls.tree], check=True)
        cls.user = {"user": NOBODY, "group": NOBODY, "extra_groups": []} if os.getuid() == 0 else {}
        if cls.user:
            os.chown(cls.home, NOBODY, NOBODY)

    def shell(self, commands):
        """What the commands print, when run in the home folder. They must succeed."""
        environment = {"HOME": str(self.home), "PATH": "/usr/bin:/bin", "LC_ALL": "C.UTF-8",
                       "XDG_RUNTIME_DIR": str(self.home / ".run"), "DISPLAY": os.environ["DISPLAY"],
                       "LIBGL_ALWAYS_SOFTWARE": "1"}
        result = subprocess.run(["bash", "-ec", "mkdir -p -m 700 ~/.run\n" + commands], cwd=self.home, env=environment,
                                stdout=subprocess.PIPE, stderr=subprocess.STDOUT, text=True, **self.user)
        self.assertEqual(result.returncode, 0, commands + "\n" + result.stdout)
        return result.stdout

    def run_probe(self, name):
        """What a macro of installed/ prints as an application. There must be no complaint."""
        self.shell("mkdir -p modules")
        for file in (DOCS / "tests/installed").glob(name + ".*"):
            shutil.copy(file, self.home / "modules")
        output = self.shell("timeout 200 ~/opt/orvane/bin/orvane -console -runapp " + name)
        assert_no_complaint(output)
        return output
