"""Listens to a program from outside: a sound server of the test's own, whose only output is a file.

An overloaded machine leaves gaps in what is heard, so tests judge order, pitch and ratios, and never times.
"""
import array
import cmath
import functools
import math
import operator
import os
import subprocess
import tempfile

RATE = 48000
FRAME_BYTES = 8  # left and right, as floats
WINDOW = RATE // 10
PLAIN, FAINT = 0.05, 0.005  # amplitudes of what is surely there, and of what is surely not


@functools.cache
def _probe(pitch):
    """A window's samples, weighed by these, add up to the amplitude of the pitch."""
    return [(1 - math.cos(2 * math.pi * i / WINDOW)) * cmath.exp(2j * math.pi * pitch * i / RATE) * 2 / WINDOW
            for i in range(WINDOW)]


class Speakers:
    """Programs that are started with `env` play here."""

    def __init__(self, session):
        self._session = session
        self._home = tempfile.TemporaryDirectory()  # the path of a socket must be short
        home = self._home.name
        self._path = session.folder / "heard.raw"
        self.env = {"PULSE_SERVER": f"unix:{home}/socket"}
        own = {**os.environ, **self.env, "HOME": home, "XDG_RUNTIME_DIR": home}
        form = ["format=float32le", f"rate={RATE}", "channels=2"]
        quiet = {"env": own, "stderr": subprocess.DEVNULL}
        self._processes = [subprocess.Popen(
            ["pulseaudio", "-n", "--daemonize=no", "--exit-idle-time=-1", "--use-pid-file=no",
             "-L", f"module-native-protocol-unix socket={home}/socket auth-anonymous=1",
             "-L", f"module-null-sink sink_name=ear norewinds=1 {' '.join(form)}"], **quiet)]
        try:
            session.wait_until(lambda: subprocess.run(["pactl", "info"], stdout=subprocess.DEVNULL, **quiet).returncode == 0,
                               "the sound server does not start")
            with open(self._path, "wb") as file:
                self._processes.append(subprocess.Popen(
                    ["parec", "-d", "ear.monitor", "--raw", "--latency-msec=20", *(f"--{f}" for f in form)],
                    stdout=file, **quiet))
            session.wait_until(lambda: self._path.stat().st_size > WINDOW * FRAME_BYTES, "nothing is recorded")
        except BaseException:
            self.unplug()
            raise

    def __enter__(self):
        return self

    def __exit__(self, *_):
        self.unplug()
        self._home.cleanup()
        self._path.unlink()

    def unplug(self):
        for process in self._processes:
            process.kill()
            process.wait()

    def now(self):
        """The place in the recording, in frames."""
        return self._path.stat().st_size // FRAME_BYTES

    def levels(self, *pitches, end=None):
        """Of each pitch its amplitudes left and right, in the tenth of a second before that place or now."""
        with open(self._path, "rb") as file:
            file.seek(((end or self.now()) - WINDOW) * FRAME_BYTES)
            samples = array.array("f", file.read(WINDOW * FRAME_BYTES))
        return {pitch: tuple(abs(sum(map(operator.mul, samples[side::2], _probe(pitch)))) for side in (0, 1))
                for pitch in pitches}

    def listen_for(self, pitch):
        """A function that tells whether the pitch has been heard from now on, however shortly."""
        end, is_heard = self.now(), False

        def was_heard():
            nonlocal end, is_heard
            while not is_heard and end + WINDOW <= self.now():
                end += WINDOW
                is_heard = max(self.levels(pitch, end=end)[pitch]) > PLAIN
            return is_heard
        return was_heard

    def wait_for(self, present, absent=(), timeout=60):
        """The levels, once those pitches are heard at one time and the others not; else None."""
        def heard():
            levels = self.levels(*present, *absent)
            fits = all(max(levels[p]) > PLAIN for p in present) and all(max(levels[p]) < FAINT for p in absent)
            return levels if fits else None

        try:
            return self._session.wait_until(heard, "", timeout)
        except TimeoutError:
            print("  heard:", self.levels(*present, *absent))
            return None
