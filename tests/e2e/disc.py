"""From the disc's menu to the running game, with Windows' own installer."""
import sys

from harness import ROOT, Session

sys.path.insert(0, str(ROOT / "installer" / "disc"))
from make_disc import configuration, make_disc, write_configuration  # noqa: E402

with Session(sys.argv[1], "disc") as session:
    disc = session.folder / "disc"
    make_disc(disc, session.bin, game=session.bin / "StandIn.exe", env=session.env)
    session.add_drive("d", disc)
    logs = session.folder / "my logs"
    logs.mkdir()
    log = logs / "setup.txt"

    # The language dialog speaks the language that is selected, the menu the one that was chosen.
    autorun = session.start(r"D:\autorun.exe", "-forcelangselect", "-orvosetuplogfile",
                            "Z:" + str(log).replace("/", "\\"))
    dialog = session.wait_for_window("Thornmere: Choose Your Language")
    session.check(len(dialog.texts()) == 25, "the dialog offers 23 languages")
    session.check_equal(dialog.cut_off_texts(), [], "every language can be read")
    session.picture("languages")
    session.check_equal(session.run(r"D:\autorun.exe")[0], 0, "a second menu ends at once")
    session.click(dialog, "Français")
    dialog = session.wait_for_window("Thornmere : choisissez votre langue", "Suivant>")
    session.click(dialog, "Suivant>")

    menu = session.wait_for_window("Thornmere", "Installer")
    session.check_equal(menu.texts(), ["Installer", "Support technique", "Rechercher une mise à jour", "Site Web",
                                       "Afficher le fichier Lisez-moi", "Quitter"], "the menu is French")
    session.picture("menu")
    session.click(menu, "Installer")
    session.check_equal(autorun.wait(60), 0, "the menu waits for the setup program and ends")
    text = log.read_bytes().decode("utf-16") if log.exists() else ""
    session.check("MSI install finished with exit code: 0" in text, "the setup program logs to a path with a blank")
    product = session.registry(r"HKLM\Software\Tarsiel\Thornmere")
    session.check_equal(product.get("Locale"), "fr_fr", "the product is installed in the chosen language")

    # A log cannot stay on the disc.
    session.check_equal(session.run(r"D:\OrvoSetup.exe", "-silent", "-child", "-autologging")[0], 0,
                        "the installed product can be set up again")
    found = list((session.prefix / "drive_c" / "users").glob("*/Documents/OrvoInstallerLog/InstallLog_*.txt"))
    session.check_equal(sorted(f.name for f in found), ["InstallLog_MSI.txt", "InstallLog_OrvoSetup.txt"],
                        "the logs of a run from a disc go to the user's documents")

    # The installed product is played, in its own language.
    autorun = session.start(r"D:\autorun.exe")
    menu = session.wait_for_window("Thornmere", "Jouer")
    session.check_equal(menu.texts()[:2], ["Jouer", "Support technique"], "the help pages are installed too")
    session.click(menu, "Jouer")
    session.check_equal(autorun.wait(30), 0, "Play ends the menu")
    started = session.host_path(product["Install Dir"]) / "Thornmere.exe.calls"
    found = session.wait_for_file(started)
    session.check(found, "Play starts the installed game")

    # A disc may start the game without the menu, and leave out buttons.
    started.unlink(missing_ok=True)
    write_configuration(disc, configuration().replace("[CONFIG]", "[CONFIG]\nBypassAutorunToPlay=1"))
    session.run(r"D:\autorun.exe")
    found = session.wait_for_file(started)
    session.check(found, "a disc can start the installed game at once")

    session.run("msiexec", "/x", r"D:\autorun.dat", "/qn")
    write_configuration(disc, configuration().replace("\nweb=1", "\nweb=0").replace("checkforupdate=1", ""))
    autorun = session.start(r"D:\autorun.exe")
    menu = session.wait_for_window("Thornmere", "Install")
    session.check_equal(menu.texts(), ["Install", "Technical Support", "View the readme file", "Quit"],
                        "the menu shows only what the disc offers")
    session.click(menu, "Quit")
    session.check_equal(autorun.wait(30), 0, "Quit ends the menu")
