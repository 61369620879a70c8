"""The game's whole life on the sample data, and what it keeps between its runs."""
import sys
import time
import zlib

from harness import Session

SPEAKER_MODE = 48  # its place in the settings

with Session(sys.argv[1], "game") as session:
    data = session.folder / "data"
    data.mkdir()
    session.check_equal(session.run("SampleData.exe", ".", cwd=data), (0, ""), "the sample data is written")

    def start():
        """The game, and the text that it begins with."""
        game = session.start("Thornmere.exe", cwd=data)
        session.wait_for_window("Aldren Marwick and the Gravenly Threnlights – Demo")
        return game, session.wait_for_text()

    def open_pause_menu():
        session.wait_for_scene()
        return session.press("Escape")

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

    # From the menu to the first location, the second one and back.
    game, menu = start()
    session.check(find_user_file("config.txt") is not None, "the display mode is noted")
    session.picture("menu")
    session.check_equal(session.run("Thornmere.exe", cwd=data)[0], 245, "a second start ends at once")
    session.press("Return")
    first = open_pause_menu()
    session.picture("first location")
    session.press("Down")
    session.press("Return")  # other speakers
    session.press("Down")
    session.press("Return")
    second = open_pause_menu()
    session.picture("second location")
    session.check(len({menu, first, second}) == 3, "the story goes on in another location")
    session.press("Down")
    session.press("Return")
    session.check(session.wait_for_text() == menu, "Quit leads back to the menu")
    session.xdotool("keydown", "Escape")
    wait_for_end(game, "nothing is left of the locations, and the game ends well")
    session.xdotool("keyup", "Escape")
    session.check_equal(read_speaker_mode(), 2, "changed options are saved")

    # A process that ends while it writes leaves the last save or the new one.
    game, _ = start()
    session.press("Return")
    open_pause_menu()
    session.press("Down")
    session.xdotool("keydown", "Return")
    time.sleep(0.1)
    session.stop_all()
    session.xdotool("keyup", "Return")
    session.check(read_speaker_mode() in (2, 0), "a save survives the end of the process")

    # Closed during a long load, which cannot be broken off.
    game, _ = start()
    session.run("SampleData.exe", ".", "100", cwd=data)
    session.press("Return")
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
    session.check(message != menu, "a damaged save is reported")
    session.check(session.press("Return") == menu, "the game goes on without it")
    session.xdotool("keydown", "Escape")
    wait_for_end(game, "the game ends well")
    session.check(path.read_bytes() == save, "the damaged save was not touched")
