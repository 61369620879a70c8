"""What the game keeps between its runs, however they end."""
import sys
import time

from harness import Session
from installation import SPEAKER_MODE, Installation
from menus import SCREEN, Menus

with Session(sys.argv[1], "saves", screen=SCREEN) as session:
    menus = Menus(session)
    game = Installation(session)

    def start():
        """The page that the game begins with."""
        game.start()
        return menus.wait_for_page()

    def change_speakers():
        menus.choose("Options")
        menus.change_speakers()

    def quit_game(what):
        menus.point_at("Quit")
        with session.holding("Return"):
            game.check_end(what)

    welcome = start()
    session.check(game.find_user_file("config.txt") is not None, "the display mode is noted")
    main_menu = menus.pass_title()
    change_speakers()
    menus.press("Escape", "Escape")
    quit_game("the game ends well")
    session.check_equal(game.read_setting(SPEAKER_MODE), 2, "changed options are saved")

    # A process that ends while it writes leaves the last save or the new one.
    start()
    menus.pass_title()
    change_speakers()
    with session.holding("Escape"):
        time.sleep(0.1)
        session.stop_all()
    session.check(game.read_setting(SPEAKER_MODE) in (2, 0), "a save survives the end of the process")

    # Closed during a long load, which cannot be broken off.
    game.write_data("SampleData.exe", ".", "100")
    start()
    menus.pass_title()
    menus.begin_new_game()
    time.sleep(1)
    session.picture("loading")
    game.close_window("closing the window ends the game")
    session.check(game.read_setting(SPEAKER_MODE) in (2, 0), "the save is as good as before")

    # A damaged save is named, and stays until there is a new one.
    path = game.find_user_file("auto.sav")
    save = game.read_save()
    save[2000] ^= 1
    path.write_bytes(save)
    message = start()
    session.picture("damaged save")
    session.check(message != welcome, "a damaged save is reported")
    menus.press("Return")
    session.check(menus.pass_title() == main_menu, "the game goes on without it")
    quit_game("the game ends well")
    session.check(path.read_bytes() == save, "the damaged save was not touched")
