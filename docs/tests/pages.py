"""The fenced blocks of the pages in docs/.

Words behind a block's language tie it to the repository; a Markdown viewer doesn't show them. Paths start at docs/.

    ```python file=examples/a.py     the block is that file
    ```python from=examples/a.py     the block is consecutive lines of that file, however deeply they are indented there
    ```text in=examples/a.orva       the block's one line occurs in that file
    ```sh run                        the page's test runs these commands
    ```text printed                  the commands before have printed lines that end like these
"""

import re
from collections import namedtuple
from pathlib import Path
from textwrap import dedent

DOCS = Path(__file__).resolve().parent.parent

Block = namedtuple("Block", "place language marks text")


def blocks(page):
    text = page.read_text(encoding="utf-8")
    for match in re.finditer(r"^( *)```(\S*)([^\n]*)\n(.*?)^\1```$", text, re.MULTILINE | re.DOTALL):
        place = "%s:%d" % (page.name, text.count("\n", 0, match.start()) + 1)
        marks = dict(word.partition("=")[::2] for word in match[3].split())
        yield Block(place, match[2], marks, dedent(match[4]))


def assert_no_complaint(output):
    # The X server, without a window manager, has complaints of its own.
    assert not re.search("(Error|Warning):(?!.*QXcbConnection)", output), output
