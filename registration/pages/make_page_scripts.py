#!/usr/bin/env python3
"""Puts the page scripts of all languages together: make_page_scripts.py FOLDER

PAGESxx.txt has a language's texts: first single words (Name=text), then string tables and the countries. In
them and in Pages.txt, the part that all scripts have in common, the word takes the place of @Name@.
"""
import pathlib
import re
import sys

# By code: the language as the registration server knows it, whose texts, and the face of the pages' titles.
# The wizard's own typeface lacks letters of some languages.
OWN, SYSTEM = "Quill_Sans_Black", "MS_Shell_Dlg"
SCRIPTS = {
    "EN": ("EN", "EN", OWN),
}

here = pathlib.Path(__file__).parent
target = pathlib.Path(sys.argv[1])
target.mkdir(parents=True, exist_ok=True)
common = (here / "Pages.txt").read_text("utf-8")
for code, (locale, texts, face) in SCRIPTS.items():
    words, tables = (here / f"PAGES{texts}.txt").read_text("utf-8").split("\n\n", 1)
    values = dict(line.split("=", 1) for line in words.splitlines())
    values.update(Locale=locale, TitleFace=face)
    script = re.sub("@(\\w+)@", lambda name: values[name[1]], f"{tables}\n{common}")
    head = f">CMNT Registration wizard Joinwell\n>CMNT {values['Language']}\n\n"
    (target / f"PAGES{code}.TXT").write_bytes(("\ufeff" + head + script).encode("utf-16-le"))
