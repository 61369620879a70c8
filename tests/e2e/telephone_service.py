"""The registration service as a modem reaches it, on a serial port: the network's log-on, then packets."""
import os
import select
import threading
import time
import tty


def packet(number, kind, payload=b""):
    body = bytes([number]) + kind + payload
    return b"\1\0" + (len(payload) + 2).to_bytes(4, "big") + body + (sum(body) & 0xFFFF).to_bytes(2, "big")


def command(name, tag, text):
    data = tag + text.encode() + b"\0"
    return name + len(data).to_bytes(4, "big") + data


def fields(payload):
    """TAGS:value and a zero byte each, up to the field ZZZZ."""
    found = {}
    for field in payload.split(b"\0")[:-1]:
        tag, value = field[:4].decode(), field[5:].decode()
        if tag == "ZZZZ":
            break
        assert field[4:5] == b":" and tag not in found, field
        found[tag] = value
    return found


class TelephoneService(threading.Thread):
    """Takes one call. On a noisy line each side's first packet of some kinds gets damaged, and an
    acknowledgement gets lost."""

    USER = b"ORVOREG"
    PASSWORD = b"QUILLGATE"
    ADDRESS = b"5550142"

    def __init__(self, path, commands=b""):
        super().__init__(daemon=True)
        self._line, self._port = os.openpty()
        tty.setraw(self._port)
        os.symlink(os.ttyname(self._port), path)
        self._commands = commands
        self._input = b""
        self.received = []  # the fields of each packet
        self.writes = 0     # how many data packets came, repeated ones included
        self.failure = None

    def run(self):
        try:
            self.log_on()
            self.register()
        except Exception as error:  # for the test, which waits for this thread
            self.failure = repr(error)

    def read(self, count):
        while len(self._input) < count:
            self._input += os.read(self._line, 4096)
        data, self._input = self._input[:count], self._input[count:]
        return data

    def write(self, data):
        os.write(self._line, data)

    def expect(self, line):
        """The network repeats what is typed, but no passwords."""
        typed = b""
        while not typed.endswith(b"\r"):
            typed += self.read(1)
        assert typed == line + b"\r", typed
        if line != self.PASSWORD:
            self.write(typed + b"\n")

    def log_on(self):
        self.expect(b"...")
        self.write(b"WELCOME TO THE SITA NETWORK\r\n")
        self.expect(b"NUI " + self.USER)
        self.write(b"password: ")
        self.expect(self.PASSWORD)
        self.write(b"\r\nactive\r\n")
        for setting in (b"PROF 3", b"SET 6:1,4:2", b"SET 2:0", self.ADDRESS):
            self.expect(setting)
        self.write(self.ADDRESS + b" connected\r\n")

    def register(self):
        time.sleep(2)  # until the line is quiet
        self.write(packet(1, b"N"))
        while not select.select([self._line], [], [], 5)[0]:
            self.write(packet(1, b"N"))
        last = None
        while len(self.received) < 3:
            header = self.read(6)
            assert header[:2] == b"\1\0", header
            data = self.read(int.from_bytes(header[2:], "big") + 2)
            assert packet(data[0], data[1:2], data[2:-2]) == header + data and data[1:2] == b"D", data
            self.writes += 1
            if self.writes == 2:  # noise
                self.write(packet(1, b"N"))
                continue
            if data != last:
                self.received.append(fields(data[2:-2]))
            acknowledgement = packet(1, b"Y")
            self.write(acknowledgement if self.writes != 3 else acknowledgement[:-1] + b"?")
            last = data
        reply = packet(4, b"D", self._commands)
        damaged = reply[:12] + bytes([reply[12] ^ 1]) + reply[13:]
        for attempt in damaged, reply:
            self.write(attempt)
            answer = self.read(10)
            assert answer == packet(1, b"N" if attempt == damaged else b"Y"), answer
