"""trees.py SOURCE TARGET: reads a binary tree file without Orvane's code and writes it again, big-endian."""
import struct
import sys

HEADER = b"BinaryTreeNodeFile 000.000.0000\0"
NUMBERS = {2: "i", 3: "I", 4: "d", 5: "q", 6: "Q"}


def block(size, form):
    raw = source.read(size)
    return struct.pack(">" + NUMBERS[form], *struct.unpack("<" + NUMBERS[form], raw)) if form in NUMBERS else raw


def record():
    words = _, data_size, tag_size, data_form, tag_form, children = struct.unpack("<3Q2qQ", source.read(48))
    own = struct.pack(">3Q2qQ", *words) + block(data_size, data_form) + block(tag_size, tag_form)
    return own + b"".join(record() for _ in range(children))


with open(sys.argv[1], "rb") as source, open(sys.argv[2], "wb") as target:
    assert source.read(40) == HEADER + struct.pack("<Q", 1)
    target.write(HEADER + struct.pack(">Q", 1) + record() + struct.pack(">Q", 4711))
    assert source.read() == struct.pack("<Q", 4711)
