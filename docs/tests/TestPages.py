"""The commands of the first three pages do what the pages say. The variable BUILD names the build folder."""

import os
import subprocess
import tempfile
import unittest
from pathlib import Path

from pages import DOCS, assert_no_complaint, blocks


class TestPages(unittest.TestCase):
    def follow(self, page):
        """Runs the page's commands with an empty home folder, in a stand-in for the clone that takes what they write."""
        top = Path(self.enterContext(tempfile.TemporaryDirectory()))
        clone, home = top / "clone", top / "home"
        (clone / "build").mkdir(parents=True)
        home.mkdir(mode=0o700)
        links = {"build/release": os.environ["BUILD"], "docs": DOCS, "modules": DOCS.parent / "modules",
                 "orvane": DOCS / "tests/reader/orvane"}
        for name, target in links.items():
            (clone / name).symlink_to(target)
        environment = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")}
        environment.update(HOME=str(home), XDG_RUNTIME_DIR=str(home), LIBGL_ALWAYS_SOFTWARE="1")

        output = None
        for block in blocks(DOCS / page):
            if "run" in block.marks:
                result = subprocess.run(["timeout", "120", "bash", "-ec", block.text], cwd=clone, env=environment,
                                        stdout=subprocess.PIPE, stderr=subprocess.STDOUT, text=True)
                output = result.stdout
                self.assertEqual(result.returncode, 0, block.place + "\n" + output)
                assert_no_complaint(output)
            elif "printed" in block.marks:
                for line in block.text.splitlines():
                    self.assertIn(line + "\n", output, block.place)
        self.assertIsNotNone(output, "the page has no commands")

    def test_first_network(self):
        self.follow("first-network.md")

    def test_own_module(self):
        self.follow("own-module.md")

    def test_scanner_to_picture(self):
        self.follow("scanner-to-picture.md")


if __name__ == "__main__":
    unittest.main()
