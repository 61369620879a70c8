"""The game's whole life on the sample data, and what it keeps between its runs."""
import sys
import time
import zlib

from harness import Session
from menus import SCREEN, Menus

SPEAKER_MODE = 48  # its place in the settings

with Session(sys.argv[1], "game", screen=SCREEN) as session:
    menus = Menus(session)
    data = session.folder / "data"
    data.mkdir()
    session.check_equal(session.run("SampleData.exe", ".", cwd=data), (0, ""), "the sample data is written")

    def start():
        """The game, and the page that it begins with."""
        game = session.start("Thornmere.exe", cwd=data)
        session.wait_for_window("Aldren Marwick and the Gravenly Threnlights – Demo")
        return game, menus.wait_for_page()

    def open_pause_menu(picture):
        menus.wait_for_scene()
        menus.press("Escape")
        session.picture(picture)

    def wait_for_end(game, what):
        session.check_equal((game.communicate(timeout=30)[0], game.returncode), ("", 0), what)

    def find_user_file(name):
        return next((session.prefix / "drive_c/users").glob(f"*/AppData/Local/Tarsiel/*/{name}"), None)

    def read_speaker_mode():
        """Of a save whose checksum is right, else None."""
        save = find_user_file("auto.sav").read_bytes()
        if zlib.adler32(save[4:]) != int.from_bytes(save[:4], "little"):
            return None
        settings = 828 + sum(int.from_bytes(save[at:at + 4], "little") for at in (12, 820))
        return save[settings + SPEAKER_MODE]

    def quit_game():
        """From the pause menu. Whether the main menu offers a saved game."""
        menus.press("Up", "Return", "Up")
        menus.leave()
        is_saved = menus.wait_for_page() != main_menu
        session.check((menus.press("Down") if is_saved else menus.look()) == main_menu, "Quit leads back to the menu")
        return is_saved

    def read_mission():
        page = menus.press("Down", "Return")
        menus.press("Escape", "Up")
        return page

    def click_quit(game, what):
        menus.point_at("Quit")
        session.xdotool("mousedown", 1)
        wait_for_end(game, what)
        session.xdotool("mouseup", 1)

    # From the menu to the first location and back, and to the second one.
    game, welcome = start()
    session.check(find_user_file("config.txt") is not None, "the display mode is noted")
    main_menu = menus.pass_title()
    session.picture("menu")
    session.check_equal(session.run("Thornmere.exe", cwd=data)[0], 245, "a second start ends at once")
    menus.begin_new_game()
    open_pause_menu("first location")
    first = read_mission()
    menus.press("Down", "Down", "Down", "Down", "Return")
    menus.change_speakers()
    menus.press("Escape", "Escape", "Up", "Up", "Up", "Up")
    is_saved = quit_game()
    menus.press("Down", "Return", *(["Up", "Return"] if is_saved else []), "Return")
    menus.leave()
    open_pause_menu("second location")
    session.check(read_mission() != first, "the story goes on in another location")
    quit_game()
    click_quit(game, "nothing is left of the locations, and the game ends well")
    session.check_equal(read_speaker_mode(), 2, "changed options are saved")

    # A process that ends while it writes leaves the last save or the new one.
    game, _ = start()
    menus.pass_title()
    menus.point_at("Options")
    menus.press("Return")
    menus.change_speakers()
    session.xdotool("keydown", "Escape")
    time.sleep(0.1)
    session.stop_all()
    session.xdotool("keyup", "Escape")
    session.check(read_speaker_mode() in (2, 0), "a save survives the end of the process")

    # Closed during a long load, which cannot be broken off.
    session.run("SampleData.exe", ".", "100", cwd=data)
    game, _ = start()
    is_saved = menus.pass_title() != main_menu
    menus.press(*(["Down", "Return", "Up"] if is_saved else []), "Return", "Return")
    menus.leave()
    time.sleep(1)
    session.picture("loading")
    session.xdotool("keydown", "alt+F4")
    wait_for_end(game, "closing the window ends the game")
    session.xdotool("keyup", "alt+F4")
    session.check(read_speaker_mode() in (2, 0), "the save is as good as before")

    # A damaged save is named, and stays until there is a new one.
    path = find_user_file("auto.sav")
    save = bytearray(path.read_bytes())
    save[2000] ^= 1
    path.write_bytes(save)
    game, message = start()
    session.picture("damaged save")
    session.check(message != welcome, "a damaged save is reported")
    menus.press("Return")
    session.check(menus.pass_title() == main_menu, "the game goes on without it")
    click_quit(game, "the game ends well")
    session.check(path.read_bytes() == save, "the damaged save was not touched")
