"""The disc that is made for the user installs the sample game, whole, and starts it."""
import sys

from harness import ROOT, Session
from installation import TITLE, choose_low_quality
from menus import SCREEN, Menus

sys.path.insert(0, str(ROOT / "installer" / "disc"))
from make_disc import make_disc  # noqa: E402

with Session(sys.argv[1], "installed", screen=SCREEN) as session:
    def list_files(folder):
        return {str(file.relative_to(folder)): file.stat().st_size for file in folder.rglob("*") if file.is_file()}

    def click_in_menu(button):
        autorun = session.start(r"D:\autorun.exe")
        session.click(session.wait_for_window("Thornmere", button), button)
        session.check_equal(autorun.wait(120), 0, f"{button} ends the disc's menu")

    disc = session.folder / "disc"
    make_disc(disc, session.bin, env=session.env)
    session.add_drive("d", disc)
    click_in_menu("Install")
    folder = session.host_path(session.registry(r"HKLM\Software\Tarsiel\Thornmere")["Install Dir"])
    session.check_equal(list_files(disc / "Game").items() - list_files(folder).items(), set(), "no file is missing")

    choose_low_quality(session)
    click_in_menu("Play")
    session.wait_for_window(TITLE)
    menus = Menus(session)
    menus.pass_title()
    menus.begin_new_game()
    menus.wait_for_scene()
    session.picture("castle")
    with session.holding("alt+F4"):
        session.wait_until_closed(TITLE)
