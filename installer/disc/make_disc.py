#!/usr/bin/env python3
"""Makes the installation disc as a folder: make_disc.py FOLDER BIN

BIN is the folder of a build's programs. An earlier disc in FOLDER is replaced.
"""
import re
import shutil
import subprocess
import sys
from pathlib import Path

HERE = Path(__file__).resolve().parent
WINE = HERE.parent.parent / "tools" / "wine.sh"


def configuration():
    """The text of localization.ini, for changes by the caller."""
    return (HERE / "localization.ini").read_text("utf-8")


def write_configuration(folder, config):
    text = "\ufeff" + config.replace("\n", "\r\n")
    (folder / "Support" / "localization.ini").write_bytes(text.encode("utf-16-le"))


def make_disc(folder, bin_folder, config=None, game=None, env=None):
    """`config` is the text of localization.ini, `game` the program that the package installs in
    place of the game with its data."""
    folder, bin_folder = Path(folder), Path(bin_folder).resolve()
    shutil.rmtree(folder, ignore_errors=True)
    (folder / "Game").mkdir(parents=True)
    for name in "AutoRun", "Support":
        shutil.copytree(HERE / name, folder / name)
    shutil.copytree(HERE / "Support", folder / "Game" / "Support")  # for the menu of the installed game
    shutil.copy(HERE / "autorun.inf", folder)
    for name in "autorun.exe", "OrvoSetup.exe":
        shutil.copy(bin_folder / name, folder)
    shutil.copy(game or bin_folder / "Thornmere.exe", folder / "Game" / "Thornmere.exe")
    if not game:
        subprocess.run([WINE, bin_folder / "SampleData.exe", "Game"], cwd=folder, env=env, check=True)

    config = config or configuration()
    write_configuration(folder, config)

    languages = config.split("[LOCALES]")[1].split("[")[0]
    locales = re.findall(r"^[\w-]+=\d+$", languages, re.MULTILINE)
    subprocess.run([WINE, bin_folder / "MakePackage.exe", "autorun.dat", "Thornmere.exe", *locales],
                   cwd=folder, env=env, check=True)


if __name__ == "__main__":
    if len(sys.argv) != 3:
        sys.exit(__doc__)
    make_disc(sys.argv[1], sys.argv[2])
