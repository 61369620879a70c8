"""The sample game, played with keys and mouse. ToneData makes a few of its sounds tell how far it has come."""
import sys
import time

from harness import Session
from installation import Installation, choose_low_quality
from menus import SCREEN, Menus
from speakers import Speakers

GREETING, FIREBALL, FILM, FILM_END = 5000, 5500, 6500, 7000
LEFT_BUTTON = 1

with Session(sys.argv[1], "game", screen=SCREEN) as session, Speakers(session) as speakers:
    menus = Menus(session)
    game = Installation(session, speakers, tones="story")
    choose_low_quality(session)

    def walk_until(condition, what):
        with session.holding("w"):
            session.check(session.wait_until(condition, "not so: " + what), what)

    def cast():
        session.key("4")
        with session.holding(LEFT_BUTTON):
            time.sleep(0.3)
        time.sleep(0.3)

    def is_floor_wooden():
        _, green, blue = menus.read_ground()
        return green > blue

    def read_mission_and_quit(picture):
        """The page of the pause menu that tells the mission."""
        menus.wait_for_scene()
        session.picture(picture)
        menus.press("Escape")
        page = menus.select(1)
        menus.press("Escape")
        menus.select(6)
        menus.move(-1)  # yes
        menus.leave()
        session.check(menus.point_at("New game") == main_menu, "Quit leads back to the menu")
        return page

    def begin_duel_and_try_to_skip():
        """Whether the film was heard to its end."""
        menus.choose("The duel")
        menus.select(-1)  # over the saved game
        menus.press("Return")  # at the usual difficulty
        has_begun, has_ended = speakers.listen_for(FILM), speakers.listen_for(FILM_END)
        menus.leave()
        session.wait_until(has_begun, "there is no film")
        session.key("Escape")
        session.picture("film")
        menus.wait_for_scene()
        return has_ended()

    # A new game, up to its first checkpoint.
    game.start()
    menus.pass_title()
    session.picture("menu")
    session.check_equal(session.run("Thornmere.exe", cwd=game.folder)[0], 245, "a second start ends at once")
    menus.begin_new_game()
    menus.wait_for_scene()
    session.check(not is_floor_wooden(), "a new game begins on the stones of the gatehouse")
    walk_until(speakers.listen_for(GREETING), "the hero walks, and is greeted")
    is_cast = speakers.listen_for(FIREBALL)
    session.check(session.wait_until(lambda: cast() or is_cast(), "no spell is heard"), "a spell is chosen, cast and heard")
    walk_until(lambda: b"StoreroomCheckpoint" in (game.read_save() or b""), "he reaches a checkpoint, which is saved")
    session.picture("checkpoint")
    game.close_window("the game ends well in the middle of play")

    # The next run goes on from there.
    game.start()
    menus.pass_title()
    main_menu = menus.point_at("New game")
    menus.point_at("Continue")
    menus.leave()
    menus.wait_for_scene()
    session.picture("continued")
    session.check(is_floor_wooden(), "Continue leads to the storeroom")
    first_mission = read_mission_and_quit("first location")

    # More games in the same process.
    session.check(begin_duel_and_try_to_skip(), "a film that is seen for the first time cannot be skipped")
    session.check(read_mission_and_quit("second location") != first_mission, "the duel is in another location")
    session.check(not begin_duel_and_try_to_skip(), "the second time it can")
    read_mission_and_quit("second location again")
    menus.point_at("Quit")
    with session.holding(LEFT_BUTTON):
        game.check_end("nothing is left of the locations, and the game ends well")
