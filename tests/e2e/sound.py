"""What the unchanged game sends to the speakers. ToneData gives each sound a pitch of its own."""
import struct
import sys
import zlib

from harness import Session
from menus import SCREEN, Menus
from speakers import Speakers

MENU_AMBIENCE, PAUSE_AMBIENCE, MENU_MUSIC, ENGLISH, GERMAN, LEFT, FAR, CURSOR = 200, 300, 440, 600, 700, 900, 1000, 1200
MUSIC_VOLUME = 32  # its place in the settings

with Session(sys.argv[1], "sound", screen=SCREEN) as session, Speakers(session) as speakers:
    menus = Menus(session)
    data = session.folder / "data"
    data.mkdir()
    for program, *arguments in (("SampleData.exe", "."), ("ToneData.exe",)):
        session.check_equal(session.run(program, *arguments, cwd=data), (0, ""), f"{program} writes its data")

    def press_until(key, present, absent=()):
        """A key may come too early for a menu, and a short sound may fall into a gap."""
        for _ in range(20):
            session.key(key)
            if levels := speakers.wait_for(present, absent, timeout=0.5 if present == [CURSOR] else 6):
                return levels
        return None

    def close(game, what):
        session.xdotool("keydown", "alt+F4")
        session.check_equal((game.communicate(timeout=60)[0], game.returncode), ("", 0), what)
        session.xdotool("keyup", "alt+F4")

    def turn_music_off():
        path = next((session.prefix / "drive_c/users").glob("*/AppData/Local/Tarsiel/*/auto.sav"))
        save = bytearray(path.read_bytes())
        settings = 828 + sum(int.from_bytes(save[at:at + 4], "little") for at in (12, 820))
        struct.pack_into("<f", save, settings + MUSIC_VOLUME, 0)
        struct.pack_into("<I", save, 0, zlib.adler32(save[4:]))
        path.write_bytes(save)

    session.set_registry(r"HKLM\SOFTWARE\Tarsiel\Thornmere", "Locale", "ger_de")
    for pack in list(data.glob("data/bin/Game/WINPC/*_eng_gb.*")):  # its texts are not looked at
        pack.replace(pack.with_name(pack.name.replace("eng_gb", "ger_de")))

    game = session.start("Thornmere.exe", cwd=data, env=speakers.env)
    session.check(speakers.wait_for([MENU_MUSIC, MENU_AMBIENCE], [CURSOR]), "the menu has its music and ambience")
    menus.pass_title()
    menus.begin_new_game()
    levels = speakers.wait_for([LEFT, GERMAN], [MENU_MUSIC, MENU_AMBIENCE, ENGLISH, FAR])
    session.check(levels, "the location has its own sounds, in German, but for the emitter that is out of reach")
    session.check(levels and levels[LEFT][0] > 3 * levels[LEFT][1], "the emitter to the left is louder on the left")
    session.check(press_until("Escape", [PAUSE_AMBIENCE], [LEFT, GERMAN]), "the pause menu silences the world")
    menus.wait_for_page()
    menus.press("Down", "Down", "Down", "Down", "Return")
    menus.change_speakers()  # so that there is a save
    menus.press("Escape", "Escape")
    session.check(press_until("Escape", [LEFT, GERMAN], [PAUSE_AMBIENCE]), "the world goes on after it")
    close(game, "the game ends well")
    session.check(speakers.wait_for([], [LEFT, GERMAN]), "and is silent")

    turn_music_off()
    game = session.start("Thornmere.exe", cwd=data, env=speakers.env)
    session.check(speakers.wait_for([MENU_AMBIENCE], [MENU_MUSIC]), "a music volume of 0 takes only the music away")
    menus.pass_title()
    session.check(speakers.wait_for([], [CURSOR]) and press_until("Down", [CURSOR]), "a key adds the cursor's tone")
    speakers.unplug()
    close(game, "the game ends well when its speakers are gone")
