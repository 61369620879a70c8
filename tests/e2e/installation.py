"""The game on its sample data, and the files that it keeps for its user."""
import struct
import zlib

TITLE = "Aldren Marwick and the Gravenly Threnlights – Demo"
MUSIC_VOLUME, SPEAKER_MODE = (32, "<f"), (48, "<B")  # settings: the place among them, and the form


def choose_low_quality(session):
    """For quick frames. Before the game's first start."""
    folder = next((session.prefix / "drive_c/users").glob("*/AppData/Local")) / "Tarsiel" / TITLE
    folder.mkdir(parents=True)
    (folder / "config.txt").write_text("quality 2\n")


class Installation:
    """`tones` is what ToneData makes of the sounds."""

    def __init__(self, session, speakers=None, tones=None):
        self.session = session
        self.folder = session.folder / "data"
        self.folder.mkdir()
        self._env = speakers and speakers.env
        self.write_data("SampleData.exe", ".")
        if tones:
            self.write_data("ToneData.exe", tones)

    def write_data(self, program, *arguments):
        self.session.check_equal(self.session.run(program, *arguments, cwd=self.folder), (0, ""),
                                 f"{program} writes its data")

    def start(self):
        self._process = self.session.start("Thornmere.exe", cwd=self.folder, env=self._env)
        self.session.wait_until(lambda: any(w["class"] == "Game_Class" for w in self.session.windows()), "no game")

    def check_end(self, what):
        """The game ends with nothing to say: it would name every leak."""
        self.session.check_equal((self._process.communicate(timeout=60)[0], self._process.returncode), ("", 0), what)

    def close_window(self, what):
        with self.session.holding("alt+F4"):
            self.check_end(what)

    def find_user_file(self, name):
        return next((self.session.prefix / "drive_c/users").glob(f"*/AppData/Local/Tarsiel/*/{name}"), None)

    def read_save(self):
        """None unless there is one whose checksum is right."""
        path = self.find_user_file("auto.sav")
        save = bytearray(path.read_bytes() if path else b"")
        return save if save[:4] == struct.pack("<I", zlib.adler32(save[4:])) else None

    def read_setting(self, setting):
        save = self.read_save()
        return save and struct.unpack_from(setting[1], save, _find_settings(save) + setting[0])[0]

    def write_setting(self, setting, value):
        save = self.read_save()
        struct.pack_into(setting[1], save, _find_settings(save) + setting[0], value)
        struct.pack_into("<I", save, 0, zlib.adler32(save[4:]))
        self.find_user_file("auto.sav").write_bytes(save)


def _find_settings(save):
    return 828 + sum(struct.unpack_from("<I", save, at)[0] for at in (12, 820))
