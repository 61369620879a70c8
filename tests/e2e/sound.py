"""What the unchanged game sends to the speakers. ToneData gives each sound a pitch of its own."""
import sys

from harness import Session
from installation import MUSIC_VOLUME, Installation
from menus import SCREEN, Menus
from speakers import PLAIN, Speakers

MENU_AMBIENCE, PAUSE_AMBIENCE, MENU_MUSIC, ENGLISH, GERMAN, LEFT, FAR, CURSOR = 200, 300, 440, 600, 700, 900, 1000, 1200

with Session(sys.argv[1], "sound", screen=SCREEN) as session, Speakers(session) as speakers:
    menus = Menus(session)
    game = Installation(session, speakers, tones="yard")

    def press_until(key, present, absent=()):
        """A key may come too early for a menu, and a short sound may fall into a gap."""
        for _ in range(20):
            session.key(key)
            if levels := speakers.wait_for(present, absent, timeout=0.5 if present == [CURSOR] else 6):
                return levels
        return None

    session.set_registry(r"HKLM\SOFTWARE\Tarsiel\Thornmere", "Locale", "ger_de")
    for pack in list(game.folder.glob("data/bin/Game/WINPC/*_eng_gb.*")):  # its texts are not looked at
        pack.replace(pack.with_name(pack.name.replace("eng_gb", "ger_de")))

    game.start()
    session.check(speakers.wait_for([MENU_MUSIC, MENU_AMBIENCE], [CURSOR]), "the menu has its music and ambience")
    menus.pass_title()
    menus.begin_new_game()
    levels = speakers.wait_for([LEFT, GERMAN], [MENU_MUSIC, MENU_AMBIENCE, ENGLISH, FAR])
    session.check(levels, "the location has its own sounds, in German, but for the emitter that is out of reach")
    session.check(levels and levels[LEFT][0] > 3 * levels[LEFT][1], "the emitter to the left is louder on the left")

    def turn_on():
        session.xdotool("mousemove_relative", 30, 0)
        left, right = speakers.levels(LEFT)[LEFT]
        return right > 3 * left + PLAIN
    session.check(session.wait_until(turn_on, "the mouse does not turn him"), "turned by the mouse, he has it on his right")
    session.check(press_until("Escape", [PAUSE_AMBIENCE], [LEFT, GERMAN]), "the pause menu silences the world")
    menus.wait_for_page()
    menus.select(4)
    menus.change_speakers()  # so that there is a save
    menus.press("Escape", "Escape")
    session.check(press_until("Escape", [LEFT, GERMAN], [PAUSE_AMBIENCE]), "the world goes on after it")
    game.close_window("the game ends well")
    session.check(speakers.wait_for([], [LEFT, GERMAN]), "and is silent")

    game.write_setting(MUSIC_VOLUME, 0)
    game.start()
    session.check(speakers.wait_for([MENU_AMBIENCE], [MENU_MUSIC]), "a music volume of 0 takes only the music away")
    menus.pass_title()
    session.check(speakers.wait_for([], [CURSOR]) and press_until("Down", [CURSOR]), "a key adds the cursor's tone")
    speakers.unplug()
    game.close_window("the game ends well when its speakers are gone")
