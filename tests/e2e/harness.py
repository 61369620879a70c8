"""What the end-to-end tests share: a Wine prefix and a display for each, programs, windows and pictures.

    with Session(sys.argv[1], "menu") as session:
        menu = session.start("autorun.exe", cwd=disc)
        window = session.wait_for_window("Thornmere")
        session.click(window, "Install")
        session.check(menu.wait(30) == 0, "the menu ends well")

A test ends with exit code 1 when a check failed. Its pictures and files stay in BUILD/e2e/NAME.
"""
import contextlib
import fcntl
import json
import os
import shutil
import subprocess
import sys
import time
from pathlib import Path

ROOT = Path(__file__).resolve().parent.parent.parent
WINE = ROOT / "tools" / "wine.sh"
TIMEOUT = 60  # seconds; what takes longer, on a busy machine too, hangs


class Window(dict):
    """A window as WindowProbe reports it: text, class, id, place, controls..."""

    def control(self, text_or_id):
        for control in self["controls"]:
            if text_or_id in (control["id"], control["text"].replace("&", "")):
                return control
        raise LookupError(f"no control {text_or_id!r} in {self.texts()}")

    def texts(self):
        return [c["text"].replace("&", "") for c in self["controls"] if c["text"]]

    def cut_off_texts(self):
        """The texts of controls that are too small for them."""
        margins = {"Button": 6, "Static": 0}
        cut = []
        for control in self["controls"]:
            margin = margins.get(control["class"])
            kind = control["style"] & 0xF if control["class"] == "Button" else 0
            if margin is None or kind == 7:  # a group box
                continue
            if kind in (2, 3, 4, 5, 6, 9):  # room for the check mark
                margin += 12
            if control["textWidth"] + margin > control["width"] or control["textHeight"] > control["height"] + 2:
                cut.append(control["text"])
        return cut


class Session:
    def __init__(self, build, name, screen="1280x720x24"):
        self.bin = Path(build).resolve() / "bin"
        self.folder = Path(build).resolve() / "e2e" / name
        shutil.rmtree(self.folder, ignore_errors=True)
        self.folder.mkdir(parents=True)
        self.prefix = self.folder / "wine"
        self.failures = 0
        self._started = []
        self._probe = None
        self._start_display(screen)
        self.env = {**os.environ, "WINEPREFIX": str(self.prefix), "DISPLAY": self.display}
        self._copy_prefix(Path(build).resolve() / "e2e" / "template")

    def _start_display(self, screen):
        read, write = os.pipe()
        self._server = subprocess.Popen(
            ["Xvfb", "-displayfd", str(write), "-screen", "0", screen, "-nolisten", "tcp", "-noreset"],
            pass_fds=[write], stderr=subprocess.DEVNULL)
        os.close(write)
        with os.fdopen(read) as pipe:
            self.display = ":" + pipe.readline().strip()

    def _copy_prefix(self, template):
        """Making a prefix takes seconds, copying one does not."""
        with open(str(template) + ".copying", "w") as lock:
            fcntl.flock(lock, fcntl.LOCK_EX)
            if not (template / "complete").exists():
                shutil.rmtree(template, ignore_errors=True)
                env = {**self.env, "WINEPREFIX": str(template)}
                # Wine draws the frames: there is no window manager, and Wine would wait for one.
                subprocess.run([WINE, "reg", "add", r"HKCU\Software\Wine\X11 Driver", "/v", "Managed", "/d", "N"],
                               env=env, check=True, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
                self._stop_wine(env)
                for link in (template / "drive_c" / "users").glob("*/*"):
                    if link.is_symlink():  # "Documents" and others would be the home folder of whoever runs the tests
                        link.unlink()
                        link.mkdir()
                (template / "complete").touch()
        subprocess.run(["cp", "-a", "--reflink=auto", template, self.prefix], check=True)

    def _stop_wine(self, env):
        files = subprocess.run(["dpkg", "-L", "wine64"], capture_output=True, text=True).stdout.split()
        server = next(f for f in files if f.endswith("/wineserver64") or f.endswith("/wineserver"))
        subprocess.run([server, "-k"], env=env, stderr=subprocess.DEVNULL)
        subprocess.run([server, "-w"], env=env, stderr=subprocess.DEVNULL)
        self._probe = None

    def __enter__(self):
        return self

    def __exit__(self, kind, error, trace):
        if error and not isinstance(error, SystemExit):
            self.picture("failure")
            print(f"FAILED: {kind.__name__}: {error}\n  windows: {self.windows()}", flush=True)
        self._stop_wine(self.env)
        for process in self._started:
            process.wait(10)
        self._server.terminate()
        self._server.wait()
        shutil.rmtree(self.prefix, ignore_errors=True)
        if self.failures and not error:
            sys.exit(1)

    def check(self, condition, what):
        """Reports a fault and goes on."""
        print(("ok:     " if condition else "FAILED: ") + what, flush=True)
        self.failures += not condition

    def check_equal(self, found, expected, what):
        self.check(found == expected, what if found == expected else f"{what}\n  found:    {found!r}\n  expected: {expected!r}")

    # Programs -------------------------------------------------------------------------------------------

    def start(self, program, *arguments, cwd=None, env=None):
        """A program in the folder `cwd`, by its path, or one of the build. Arguments go as they are."""
        path = next((p for p in (Path(cwd or ".") / program, self.bin / program) if p.exists()), program)
        process = subprocess.Popen([WINE, str(path), *arguments], cwd=cwd, env={**self.env, **(env or {})},
                                   stdout=subprocess.PIPE, stderr=subprocess.DEVNULL, text=True)
        self._started.append(process)
        return process

    def run(self, program, *arguments, **options):
        """The exit code (its low byte) and what the program printed."""
        process = self.start(program, *arguments, **options)
        output, _ = process.communicate(timeout=TIMEOUT)
        return process.returncode, output

    def stop_all(self):
        """Ends every process at once, as a power cut would."""
        self._stop_wine(self.env)

    def wait_for_file(self, path, timeout=TIMEOUT):
        end = time.monotonic() + timeout
        while not path.exists() and time.monotonic() < end:
            time.sleep(0.2)
        return path.exists()

    def wait_until(self, condition, what, timeout=TIMEOUT):
        """What the condition returns, once it is something."""
        end = time.monotonic() + timeout
        while not (result := condition()):
            if time.monotonic() > end:
                raise TimeoutError(what)
            time.sleep(0.2)
        return result

    def host_path(self, windows_path):
        """The file behind a path like C:\\Program Files."""
        drive, rest = windows_path[:2].lower(), windows_path[2:].replace("\\", "/").strip("/")
        return self.prefix / "dosdevices" / drive / rest

    def add_drive(self, letter, folder, kind="cdrom"):
        """Puts a folder in as a drive. Programs are started there by their Windows path."""
        (self.prefix / "dosdevices" / f"{letter}:").symlink_to(folder)
        self.set_registry(r"HKLM\Software\Wine\Drives", f"{letter}:", kind)
        self._restart_for_devices()

    def add_serial_port(self, device):
        """Puts a Unix device in as COM1."""
        self.set_registry(r"HKLM\Software\Wine\Ports", "COM1", device)
        self._restart_for_devices()

    def _restart_for_devices(self):
        """Drives and ports come from a service that reads them when Wine starts. Wine gives it up after 10 s,
        which a busy machine may need: there is no port then, and every drive is a hard disk."""
        self.set_registry(r"HKLM\System\CurrentControlSet\Control", "ServicesPipeTimeout", TIMEOUT * 1000)
        self._stop_wine(self.env)

    def add_text(self, program, name, data, kind="TEXT"):
        """Puts a resource, such as a page script, into a copy of a program."""
        path = self.folder / name
        path.write_bytes(data)
        if self.run("AddText.exe", str(program), name, str(path), kind)[0] != 0:
            raise OSError(f"{program} does not take {name}")

    # The registry ---------------------------------------------------------------------------------------

    def set_registry(self, key, name, value, kind="REG_SZ"):
        self.run("reg", "add", key, "/v", name, "/t", kind, "/d", str(value), "/f")

    def registry(self, key):
        """The values of a key; empty when there is none."""
        lines = self.run("reg", "query", key)[1].splitlines()
        fields = [line.strip().split("    ", 2) for line in lines if line.startswith("    ")]
        return {f[0]: f[2] if len(f) > 2 else "" for f in fields}

    # Windows --------------------------------------------------------------------------------------------

    def windows(self):
        if not self._probe:  # it stays, since Wine takes long to start a program
            self._probe = subprocess.Popen([WINE, self.bin / "WindowProbe.exe"], env={**self.env, "LIVE_OUTPUT": "1"},
                                           stdin=subprocess.PIPE, stdout=subprocess.PIPE, stderr=subprocess.DEVNULL,
                                           text=True)
            self._started.append(self._probe)
        print(file=self._probe.stdin, flush=True)
        return [Window(w) for w in json.loads(self._probe.stdout.readline())]

    def wait_for_window(self, title, with_text="", timeout=TIMEOUT):
        """The visible window of this title that shows the text, if one is given."""
        return self.wait_until(
            lambda: next((w for w in self.windows()
                          if w["text"] == title and (not with_text or any(with_text in t for t in w.texts()))), None),
            f"no window {title!r} {with_text!r}", timeout)

    def wait_until_closed(self, title, timeout=TIMEOUT):
        self.wait_until(lambda: all(w["text"] != title for w in self.windows()), f"{title!r} stays open", timeout)

    def click(self, window, control):
        """Clicks on the middle of a control, named by its text or id."""
        place = window.control(control)
        self.xdotool("mousemove", place["left"] + place["width"] // 2, place["top"] + place["height"] // 2,
                     "click", 1)

    def key(self, *keys):
        self.xdotool("key", *keys)

    @contextlib.contextmanager
    def holding(self, control):
        """A key by its name, or a mouse button by its number."""
        kind = "key" if isinstance(control, str) else "mouse"
        self.xdotool(kind + "down", control)
        try:
            yield
        finally:
            self.xdotool(kind + "up", control)

    def type(self, text):
        self.xdotool("type", text)

    def xdotool(self, *arguments):
        subprocess.run(["xdotool", *map(str, arguments)], env=self.env, check=True)

    def picture(self, name):
        """Writes the display to NAME.png in the test's folder."""
        path = self.folder / f"{name}.png"
        subprocess.run(["import", "-window", "root", str(path)], env=self.env)
        return path
