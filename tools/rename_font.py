#!/usr/bin/env python3
"""Gives a TrueType font another face name and height: rename_font.py INPUT OUTPUT "Face Name" ASCENT DESCENT

Lines reach that far above and below the base line, in thousandths of the font's size.

Free fonts may be changed and passed on under a name of one's own. Copyright and licence stay in the file.
"""
import struct
import sys

COPYRIGHT, FAMILY, STYLE, UNIQUE_ID, FULL_NAME, VERSION, POSTSCRIPT_NAME = range(7)
LICENCE, LICENCE_ADDRESS = 13, 14
WINDOWS = (3, 1, 0x409)  # platform, encoding, language


def read_tables(font):
    count = struct.unpack_from(">H", font, 4)[0]
    tables = {}
    for i in range(count):
        tag, _, offset, length = struct.unpack_from(">4sLLL", font, 12 + 16 * i)
        tables[tag] = font[offset : offset + length]
    return tables


def read_names(table):
    count, storage = struct.unpack_from(">HH", table, 2)
    names = {}
    for i in range(count):
        platform, encoding, language, name, length, offset = struct.unpack_from(">6H", table, 6 + 12 * i)
        if (platform, encoding, language) == WINDOWS:
            names[name] = table[storage + offset : storage + offset + length].decode("utf-16-be")
    return names


def write_names(names):
    records = storage = b""
    for name, text in sorted(names.items()):
        data = text.encode("utf-16-be")
        records += struct.pack(">6H", *WINDOWS, name, len(data), len(storage))
        storage += data
    return struct.pack(">3H", 0, len(names), 6 + len(records)) + records + storage


def checksum(data):
    data += b"\0" * (-len(data) % 4)
    return sum(struct.unpack(">%dL" % (len(data) // 4), data)) & 0xFFFFFFFF


def write_tables(tables):
    power = len(tables).bit_length() - 1
    search = 16 << power
    directory = struct.pack(">L4H", 0x00010000, len(tables), search, power, 16 * len(tables) - search)
    body = b""
    head = 0
    for tag, data in sorted(tables.items()):
        offset = 12 + 16 * len(tables) + len(body)
        if tag == b"head":
            head = offset
        directory += struct.pack(">4sLLL", tag, checksum(data), offset, len(data))
        body += data + b"\0" * (-len(data) % 4)
    font = bytearray(directory + body)
    struct.pack_into(">L", font, head + 8, (0xB1B0AFBA - checksum(bytes(font))) & 0xFFFFFFFF)
    return font


def set_line_height(tables, ascent, descent):
    units = struct.unpack_from(">H", tables[b"head"], 18)[0]
    above, below = (int(part) * units // 1000 for part in (ascent, descent))
    for tag, offset, form, *values in (
        (b"hhea", 4, ">3h", above, -below, 0),
        (b"OS/2", 68, ">3h", above, -below, 0),
        (b"OS/2", 74, ">2H", above, below),
    ):
        table = bytearray(tables[tag])
        struct.pack_into(form, table, offset, *values)
        tables[tag] = bytes(table)


def main(source, target, face, ascent, descent):
    with open(source, "rb") as file:
        tables = read_tables(file.read())
    tables.pop(b"DSIG", None)  # signs the old name
    tables[b"head"] = tables[b"head"][:8] + b"\0" * 4 + tables[b"head"][12:]  # the sum over the whole file
    kept = (COPYRIGHT, VERSION, LICENCE, LICENCE_ADDRESS)
    names = {name: text for name, text in read_names(tables[b"name"]).items() if name in kept}
    names.update({FAMILY: face, STYLE: "Regular", UNIQUE_ID: face, FULL_NAME: face})
    names[POSTSCRIPT_NAME] = face.replace(" ", "")
    tables[b"name"] = write_names(names)
    set_line_height(tables, ascent, descent)
    with open(target, "wb") as file:
        file.write(write_tables(tables))


main(*sys.argv[1:])
