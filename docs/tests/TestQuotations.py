"""The code that the pages show is that of the files which the tests run."""

import difflib
import unittest
from textwrap import dedent

from pages import DOCS, blocks

SOURCE_LANGUAGES = {"cmake", "cpp", "js", "odl", "python"}


def has_lines(text, excerpt):
    lines, count = text.splitlines(keepends=True), excerpt.count("\n")
    return any(dedent("".join(lines[first:first + count])) == excerpt for first in range(len(lines)))


class TestQuotations(unittest.TestCase):
    def test_code_is_quoted_from_files(self):
        quotations = [block for page in sorted(DOCS.glob("*.md")) for block in blocks(page)
                      if block.language in SOURCE_LANGUAGES or block.marks.keys() & {"file", "from", "in"}]
        for block in quotations:
            with self.subTest(block.place):
                path = block.marks.get("file") or block.marks.get("from") or block.marks.get("in")
                self.assertTrue(path, "the block needs file=PATH or from=PATH behind its language")
                text = (DOCS / path).read_text(encoding="utf-8")
                if "from" in block.marks:
                    self.assertTrue(has_lines(text, block.text), path + " has no such lines")
                elif "in" in block.marks:
                    self.assertIn(block.text.strip(), text)
                elif block.text != text:
                    self.fail("\n".join(difflib.unified_diff(block.text.splitlines(), text.splitlines(), block.place,
                                                             path, lineterm="")))


if __name__ == "__main__":
    unittest.main()
