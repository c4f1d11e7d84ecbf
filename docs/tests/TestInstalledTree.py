"""An installed tree is whole, and needs neither the clone nor the build folder."""

import os
import re
import shutil
import unittest
from pathlib import Path

from installation import BUILD, InstallationTest
from pages import DOCS, assert_no_complaint, blocks


def files_below(top):
    return {Path(folder, name).relative_to(top) for folder, _, names in os.walk(top, followlinks=True)
            for name in names if "__pycache__" not in folder}


class TestInstalledTree(InstallationTest):
    def test_nothing_is_left_behind(self):
        self.assertEqual(files_below(self.tree / "OrvaModules"), files_below(BUILD / "OrvaModules"))
        self.assertEqual(files_below(self.tree / "docs/examples"), files_below(DOCS / "examples"))
        further_names = [file.name for file in (BUILD / "lib").iterdir() if file.is_symlink() and file.exists()]
        self.assertEqual([name for name in further_names if not (self.tree / "lib" / name).exists()], [])

    def test_no_file_names_a_former_place(self):
        places = [re.compile(re.escape(str(place).encode(coding)) + rb"(?![\w.-])")
                  for place in (DOCS.parent, BUILD, self.first_place) for coding in ("utf-8", "utf-16-be")]
        for name in files_below(self.tree):
            file = self.tree / name
            self.assertTrue(file.resolve().is_relative_to(self.tree), name)
            content = file.read_bytes()
            # A clone in /src is not meant by /usr/src.
            found = [match[0] for place in places for match in place.finditer(content)
                     if not content[match.start() - 1:match.start()].isalnum()]
            self.assertEqual(found[:1], [], name)

    def test_help_came_along(self):
        for page, text in [("ImageSmoothFields.html", "Double"), ("odl/index.html", "classORVAModule.html"),
                           ("scripting/classORVAModule.html", "callLater")]:
            self.assertIn(text, (self.tree / "help" / page).read_text(encoding="utf-8"))
        definition = re.search(r'href="([^"]*\.def)"', (self.tree / "help/ImageSmoothBanner.html").read_text("utf-8"))
        self.assertTrue((self.tree / "help" / definition[1]).is_file())

    def test_every_library_serves_callers_outside(self):
        shutil.copytree(DOCS / "tests/callers", self.home / "callers")
        self.shell("cmake -S callers -B built -G Ninja -DCMAKE_PREFIX_PATH=\"$HOME/opt/orvane\"\n"
                   "cmake --build built\n"
                   "ctest --test-dir built -j 8 --timeout 100 --output-on-failure --no-tests=error")

    def test_programs_run(self):
        self.shell("~/opt/orvane/bin/slicefeeder -iad ~/opt/orvane/OrvaModules/std/examples/HeadCT converted")
        self.shell("echo 'Settings { UserModulePath = $(HOME)/modules }' > orvane.prefs")
        output = self.run_probe("ExamplesProbe")
        self.assertIn("converted slices: 14", output)
        self.assertIn("the volume is drawn", output)

    def test_own_modules_are_handed_on(self):
        commands = "".join(block.text for block in blocks(DOCS / "own-module.md") if "handed" in block.marks)
        self.shell("tree=$HOME/opt/orvane; HOME=$HOME/author\n"
                   "mkdir -p ~/opt ~/modules && cp -r \"$tree\" ~/opt && chmod -R u+w ~/opt\n"
                   "cd ~/opt/orvane/docs/examples\n"
                   "cp own-module/* ~/modules\n"
                   "grep -v filename first-network/first.orva > ~/modules/SliceViewer.orva\n" + commands)
        # Whoever gets it has a module path, too.
        output = self.shell("mv author/opt/orvane received && chmod -R a-w received && rm -r author\n"
                            "mkdir -p modules; echo 'Settings { UserModulePath = $(HOME)/modules }' > orvane.prefs\n"
                            "received/bin/orvane -console -runappbatch SliceViewer "
                            "received/OrvaModules/std/examples/HeadCT")
        assert_no_complaint(output)
        self.assertIn("measures 250 x 250 x 103 mm", output)


if __name__ == "__main__":
    unittest.main()
