"""Works the sample game's menus from outside, by what the display shows."""
import re
import subprocess
import time
import zlib

from harness import TIMEOUT

# Red, green and blue of what is gold, as headings and the thorns beside the focus are, or bright, as the
# focused texts; and of a stretch of the brown bar behind the focus.
MARKS = re.compile(rb"[\xfa-\xff](?:[\xd2-\xde][\x82-\x91]|[\xf0-\xfa][\xd6-\xe1])")
FOCUS = re.compile(rb"(?:[\x58-\x90][\x38-\x60][\x10-\x30]){24}")
SCREEN = "640x480x24"  # small, for quick frames
WIDTH = 448  # of what is looked at
ROW_HEIGHT = 24
PATIENCE = 12  # seconds, after which a key is taken to have come too early
LEAST_MARKS = 10  # fewer are a flame's

MAIN_MENU = ["Continue", "New game", "The duel", "Chapters", "Challenges", "Options", "Extras", "Quit"]


class Menus:
    def __init__(self, session):
        self.session = session

    def _read_display(self):
        """Without its edges, where the signs of saving and loading turn."""
        return subprocess.run(["import", "-window", "root", "-gravity", "center", "-crop", "70%x100%+0+0",
                               "-depth", "8", "rgb:-"], env=self.session.env, capture_output=True).stdout

    def look(self):
        """The page and its focus, as a number that any other changes; None without a menu."""
        pixels = self._read_display()
        middle = [pixels[3 * (y * WIDTH + x)] for y in range(150, 330, 6) for x in range(160, 290, 6)]
        if sum(red < 48 for red in middle) < len(middle) / 2:  # no page is in front of the lit castle
            return None
        places = [mark.start() for mark in MARKS.finditer(pixels) if mark.start() % 3 == 0]
        return zlib.crc32(repr(places).encode()) if len(places) >= LEAST_MARKS else None

    def wait_for_page(self, other_than=None, timeout=TIMEOUT):
        """The first look that stands still and is another one than this; None when the time is over."""
        end = time.monotonic() + timeout
        last = None
        while time.monotonic() < end:
            found = self.look()
            if found and found == last and found != other_than:
                return found
            last = found
            time.sleep(0.2)
        return None

    def read_ground(self):
        """The mean red, green and blue at the foot of the display."""
        foot = self._read_display()[-3 * WIDTH * 10:]
        return [sum(foot[channel::3]) * 3 / len(foot) for channel in range(3)]

    def wait_for_scene(self):
        """Until there is ground: under menus, loading screen and film it is black."""
        self.session.wait_until(lambda: sum(self.read_ground()) > 42, "there is no scene")

    def _tap(self, key, until):
        """Again when it came too early. A key that is held would repeat."""
        for _ in range(10):
            self.session.key(key)
            if result := until():
                return result
        raise TimeoutError(f"{key} changes nothing")

    def press(self, *keys):
        """Each leads to another page or focus; returns the last."""
        for key in keys:
            before = self.look()
            after = self._tap(key, lambda: self.wait_for_page(before, PATIENCE))
        return after

    def _find_focus(self):
        """How far down the display it is; None while it goes from one row to another."""
        rows = [mark.start() // (3 * WIDTH) for mark in FOCUS.finditer(self._read_display()) if mark.start() % 3 == 0]
        return (rows[0] + rows[-1]) / 2 if rows and rows[-1] - rows[0] < ROW_HEIGHT else None

    def move(self, rows):
        """The focus, by so many rows downwards. On a slow machine a key may repeat: that is made good."""
        def find_focus():
            return self.session.wait_until(self._find_focus, "nothing has the focus")
        goal = find_focus() + rows * ROW_HEIGHT
        while abs(distance := goal - find_focus()) > ROW_HEIGHT / 2:
            self.press("Down" if distance > 0 else "Up")

    def select(self, rows):
        """The entry so many rows below the focus; returns the page that it leads to."""
        self.move(rows)
        return self.press("Return")

    def leave(self, key="Return"):
        """Presses a key that takes the page away."""
        before = self.look()

        def is_gone():
            end = time.monotonic() + PATIENCE
            while self.look() == before and time.monotonic() < end:
                time.sleep(0.1)
            return self.look() != before
        self._tap(key, is_gone)

    def point_at(self, entry):
        """Of the main menu, once that is shown."""
        self.wait_for_page()
        for x in (185, 190):
            self.session.xdotool("mousemove", x, 197 + ROW_HEIGHT * MAIN_MENU.index(entry))
            time.sleep(0.5)
        return self.wait_for_page()

    def choose(self, entry):
        """Of the main menu, one that leads to another page."""
        self.point_at(entry)
        return self.press("Return")

    def pass_title(self):
        """From the first page to the main menu."""
        self.wait_for_page()
        return self.press("Return", "Return")

    def begin_new_game(self):
        """While there is no saved one."""
        self.press("Return", "Return")
        self.leave()

    def change_speakers(self):
        """From the overview of the options; their page stays open."""
        self.select(1)
        self.move(3)
        self.press("Right")
