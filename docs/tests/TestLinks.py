"""Every link and picture of the documents leads to a file of the repository, and to a heading that is there."""

import re
import tempfile
import unittest
from pathlib import Path
from urllib.parse import unquote, urlsplit

ROOT = Path(__file__).resolve().parents[2]

FENCED = re.compile(r"^ *(```+|~~~+).*?^ *\1", re.M | re.S)
CODE = re.compile(r"`[^`\n]*`")
# [text](target "title"), [label]: target, and href or src in HTML.
TARGET = re.compile(r"""\]\(\s*(?:<([^>]*)>|([^)\s]*))|^ {0,3}\[[^\]^]+\]:\s*(\S+)|<\w[^>]*?(?:href|src)=["']([^"']*)""", re.M)


def prose(file):
    return FENCED.sub("", file.read_text(encoding="utf-8"))


def anchors(file):
    """Those of HTML, and those that viewers of Markdown make of headings."""
    text = prose(file)
    found = set(re.findall(r"""<\w[^>]*?(?:id|name)=["']([^"']*)""", text))
    for heading in re.findall(r"^#+ +(.*?) *$", text, re.M):
        heading = re.sub(r"\]\([^)]*\)", "", heading)
        stem = anchor = re.sub(r"[^\w\- ]", "", heading.lower()).replace(" ", "-")
        repeats = 0
        while anchor in found:
            repeats += 1
            anchor = f"{stem}-{repeats}"
        found.add(anchor)
    return found


def dead_links(file, root):
    for match in TARGET.finditer(CODE.sub("", prose(file))):
        link = match[match.lastindex]
        address = urlsplit(link)
        if address.scheme in ("http", "https", "mailto"):
            continue
        target = (file.parent / unquote(address.path)).resolve() if address.path else file
        in_clone = target.is_relative_to(root) and not target.is_relative_to(root / "build")
        if not link or not in_clone or not target.exists():
            yield link
        elif address.fragment and (target.suffix != ".md" or unquote(address.fragment) not in anchors(target)):
            yield link


class TestLinks(unittest.TestCase):
    def test_no_link_of_the_documents_is_dead(self):
        files = sorted([*ROOT.glob("*.md"), *ROOT.glob("docs/**/*.md")])
        self.assertIn(ROOT / "README.md", files)
        self.assertEqual([f"{f.relative_to(ROOT)}: {link}" for f in files for link in dead_links(f, ROOT)], [])

    def test_dead_links_are_found(self):
        with tempfile.TemporaryDirectory() as folder:
            root = Path(folder).resolve()
            page = root / "a b.md"
            page.write_text(
                "# What it doesn't `do`\n[a](#what-it-doesnt-do) [b](a%20b.md#none) ![c](gone.png 'c') `[d](code)`\n"
                '<img width=9 src="lost.png"> [e](..) [f](<a b.md>)\n```\n# none\n[g](quoted)\n```\n[h]: nowhere.md\n'
            )
            self.assertEqual(list(dead_links(page, root)), ["a%20b.md#none", "gone.png", "lost.png", "..", "nowhere.md"])


if __name__ == "__main__":
    unittest.main()
