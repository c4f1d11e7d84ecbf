"""Follows kernel-module.md: saves the files that it shows, runs the blocks marked "run", and tries the module."""

import unittest
from pathlib import Path

from installation import InstallationTest
from pages import DOCS, blocks

PAGE = DOCS / "kernel-module.md"


class TestKernelModulePage(InstallationTest):
    def test_module_is_built_and_works(self):
        script = ""
        for block in blocks(PAGE):
            if "run" in block.marks:
                script += block.text
            elif "file" in block.marks:
                name = Path(block.marks["file"]).name
                folder = "~" if name == "orvane.prefs" else "."
                script += "cat > %s/%s <<'END'\n%sEND\n" % (folder, name, block.text)
        self.shell(script)
        output = self.run_probe("LimitProbe")
        self.assertIn("limited to 0 1000", output)
        self.assertIn("limited to -20 100", output)
        self.assertIn("faults: 0", output)
        self.assertIn("the box is drawn", self.run_probe("NodeProbe"))

        leak = "new kx::SubImg;"
        self.assertIn(leak, PAGE.read_text(encoding="utf-8"))
        self.shell("cd modules/MyFilters; sed -i 's/handleNotificationOn/%s &/' *.cpp; cmake --build build" % leak)
        output = self.run_probe("LimitProbe")
        self.assertNotIn("faults: 0", output)
        self.assertIn("Memory Leak", output)


if __name__ == "__main__":
    unittest.main()
