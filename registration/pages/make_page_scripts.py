#!/usr/bin/env python3
"""Puts the page scripts of all languages together: make_page_scripts.py FOLDER

PAGESxx.txt has a language's texts: first single words (Name=text), then string tables and the countries. In
them and in Pages.txt, the part that all scripts have in common, the word takes the place of @Name@.
"""
import pathlib
import re
import sys

# The pages' titles have the wizard's own typeface or the system's. Face and height of a title:
OWN, SYSTEM = ("Quill_Sans_Black", "35"), ("MS_Shell_Dlg", "44")

# By code: the language as the registration server knows it, whose texts, and the titles' look.
SCRIPTS = {
    "CS": ("cs_CZ", "CS", SYSTEM),
    "DA": ("da_DK", "DA", OWN),
    "DE": ("de_DE", "DE", OWN),
    "EL": ("el_GR", "EL", SYSTEM),
    "EN": ("EN", "EN", OWN),
    "ES": ("es_ES", "ES", OWN),
    "FI": ("fi_FI", "FI", OWN),
    "FR": ("fr_FR", "FR", OWN),
    "FRB": ("fr_BE", "FR", OWN),
    "HU": ("hu_HU", "HU", OWN),
    "IT": ("it_IT", "IT", OWN),
    "NL": ("nl_NL", "NL", OWN),
    "NLB": ("nl_BE", "NL", OWN),
    "NO": ("no_NO", "NO", OWN),
    "PL": ("pl_PL", "PL", SYSTEM),
    "PT": ("pt_PT", "PT", OWN),
    "PTB": ("pt_BR", "PTB", OWN),
    "RU": ("ru_RU", "RU", SYSTEM),
    "SV": ("sv_SE", "SV", OWN),
}

here = pathlib.Path(__file__).parent
target = pathlib.Path(sys.argv[1])
target.mkdir(parents=True, exist_ok=True)
common = (here / "Pages.txt").read_text("utf-8")
for code, (locale, texts, (face, height)) in SCRIPTS.items():
    words, tables = (here / f"PAGES{texts}.txt").read_text("utf-8").split("\n\n", 1)
    values = dict(line.split("=", 1) for line in words.splitlines())
    values.update(Locale=locale, TitleFace=face, TitleHeight=height)
    script = re.sub("@(\\w+)@", lambda name: values[name[1]], f"{tables}\n{common}")
    head = f">CMNT Registration wizard Joinwell\n>CMNT {values['Language']}\n\n"
    (target / f"PAGES{code}.TXT").write_bytes(("\ufeff" + head + script).encode("utf-16-le"))
