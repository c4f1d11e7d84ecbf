"""What Python itself makes of its own library, as JSON: for each file a letter for each character, and the outline."""

import ast
import glob
import io
import json
import keyword
import os
import sys
import tokenize

KINDS = {tokenize.STRING: "s", tokenize.COMMENT: "c", tokenize.NUMBER: "n"}


def kinds(text):
    lines = text.split("\n")
    marks = [[" "] * len(line) for line in lines]
    starts = []
    for token in tokenize.generate_tokens(io.StringIO(text).readline):
        kind = "k" if token.type == tokenize.NAME and keyword.iskeyword(token.string) else KINDS.get(token.type)
        (first, start), (last, end) = token.start, token.end
        # Since Python 3.12 a formatted string comes in parts. Within them the editor takes its own quote for its end.
        name = tokenize.tok_name[token.type]
        if kind == "s" and starts and token.string[-1] == starts[-1][1]:
            return None
        if name.endswith("STRING_START"):
            starts.append((token.start, token.string[-1]))
        elif name.endswith("STRING_END"):
            kind, ((first, start), _) = "s", starts.pop()
        for row in range(first, last + 1) if kind else ():
            left, right = start if row == first else 0, end if row == last else len(lines[row - 1])
            marks[row - 1][left:right] = kind * (right - left)
    # Blanks have no colour, and the editor counts characters beyond 16 bits twice.
    return [
        "".join(" " if c.isspace() else m * (2 if c > "\uffff" else 1) for c, m in zip(line, row))
        for line, row in zip(lines, marks)
    ]


def outline(node, depth=0):
    for child in ast.iter_child_nodes(node):
        defines = isinstance(child, (ast.ClassDef, ast.FunctionDef, ast.AsyncFunctionDef))
        if defines:
            yield f"{depth} {'class' if isinstance(child, ast.ClassDef) else 'def'} {child.name} {child.lineno}"
        yield from outline(child, depth + defines)


def describe(name):
    with open(name, encoding="utf-8") as file:
        text = file.read()
    return {"file": name, "kinds": kinds(text), "outline": list(outline(ast.parse(text)))}


files = [describe(name) for name in sorted(glob.glob(os.path.dirname(os.__file__) + "/*.py"))]
json.dump([file for file in files if file["kinds"]], sys.stdout)
