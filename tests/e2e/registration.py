"""The registration wizard with a page script of this test: reminders, bad servers, updates, uninstalling."""
import base64
import os
import re
import shlex
import shutil
import sys
import time

from harness import Session
from registration_server import RegistrationServer

TITLE = "Test Registration"
KEY = r"HKCU\Software\Trellwick\Enrolla"
PRODUCT = KEY + r"\ORVO\THRN\Test Game\0116"

HEAD = f""">LIST Language
English^XE
Polski^XP
>WIND HOLD 0 0 400 300 0x400000 {TITLE}
>SETHEADER PRNM Test Game
>GETCOMMANDLINEHEADERS
>SETFIELD ;MTH ;RPC
"""


def pages(register, thanks):
    return f""">PAGE -RRG 0 0 400 300 0 {TITLE}
>EDIT EMAL 10 50 150 20 _
>DEFAULTFLAG 0x202
>EDIT PASS 10 80 150 20 _
>DEFAULTFLAG 0x0
>PUSHBUTTON -REG 10 120 150 24 11 824 0x8 {register}
>PUSHBUTTON -LTR 10 150 150 24 12 819 0 Later
>PUSHBUTTON -SKP 10 180 150 24 13 811 0 Skip
>COMBO Language -Lng 10 220 150 90 20 1002 0x4 _
>PAGE -BYB 0 0 400 300 0 {TITLE}
>CAPTION -CAP 10 10 300 20 {thanks}
>PUSHBUTTON -CLS 10 50 150 24 11 2999 0x8 Close
>END
"""


ENGLISH = HEAD + pages("Register", "Thank you")
POLISH = HEAD + pages("Zarejestruj grę", "Dziękujemy")
UPDATED = HEAD + ">RESUPDATE F\n>APPCLEANUP P\n" + pages("Зарегистрировать", "Спасибо")


def checksum(data):
    total = 0
    for byte in data:
        total = (total + byte) & 0xFFFFFFFF
        total = (total << 1 | total >> 31) & 0xFFFFFFFF
    return total - (1 << 32) if total >> 31 else total


with Session(sys.argv[1], "registration") as session:
    server = RegistrationServer()
    folder = session.folder / "My Wizard"
    folder.mkdir()
    server.configure(folder)

    def add_script(language, text):
        session.add_text(folder / "Joinwell.exe", "PAGES" + language, text.encode("utf-16"))

    shutil.copy(session.bin / "Joinwell.exe", folder)
    add_script("XE", ENGLISH)
    add_script("XP", POLISH)

    def start(*arguments):
        return session.start("Joinwell.exe", "/language=XE", *arguments, cwd=folder)

    def status():
        return session.registry(PRODUCT).get("RegStatus", "")[:1]

    # Remind me later: a shortcut that opens the wizard when it is time, not before.
    wizard = start("/LNAM=a \"b\" c\\")
    session.click(session.wait_for_window(TITLE), "Later")
    session.check_equal(wizard.wait(30), 0, "the wizard ends when the user wants to be reminded")
    session.check_equal(status(), "L", "the registry knows")
    links = list(session.prefix.glob("drive_c/users/*/AppData/Roaming/Microsoft/Windows/Start Menu/Programs/StartUp/*"))
    session.check_equal([link.name for link in links], ["Test Game Registration.lnk"], "there is a shortcut for the log-on")
    link = links[0]
    text = link.read_bytes()
    begin = text.index("/remind".encode("utf-16-le"))
    length = int.from_bytes(text[begin - 2:begin], "little")
    arguments = text[begin:begin + 2 * length].decode("utf-16-le").rstrip("\0")
    session.check_equal(arguments, r'/remind /language=XE /LNAM="a \"b\" c\\" /PRNM="Test Game"', "with the parameters of this start")
    session.run("reg", "export", PRODUCT, "C:\\product.reg", "/y")
    exported = session.host_path("C:\\product.reg").read_bytes().decode("utf-16")
    time_bytes = re.search(r'"RemindTime"=hex\(b\):([0-9a-f,]*)', exported)[1].replace(",", "")
    due = int.from_bytes(bytes.fromhex(time_bytes), "little") - time.time()
    session.check(abs(due - 14 * 24 * 3600) < 60, "due in 14 days")

    def start_by_shortcut():
        return session.start("Joinwell.exe", *shlex.split(arguments), cwd=folder)

    session.check_equal(start_by_shortcut().wait(30), 0, "before that time the shortcut opens nothing")
    session.set_registry(PRODUCT, "RemindTime", 1, "REG_DWORD")
    wizard = start_by_shortcut()
    window = session.wait_for_window(TITLE)

    # Bad servers. The window stays usable, and so does the reminder.
    session.type("ann@example.org")
    session.key("Tab")
    session.type("s3cret")
    for mode in "web page", "fault", "redirect", "longer than announced", "closed port", "no answer":
        server.mode = mode
        if mode == "closed port":
            server.close()
        session.set_registry(PRODUCT, "RegStatus", "")
        session.click(window, "Register")
        if mode == "no answer":
            dialog = session.wait_for_window("Status", "Sending")
            begin = time.monotonic()
            session.click(dialog, "Cancel")
            session.wait_until_closed("Status")
            session.check(time.monotonic() - begin < 5, "cancelling needs no answer of the server")
        else:
            notice = session.wait_for_window("Your Internet registration failed.")
            session.check("try again" in " ".join(notice.texts()), f"{mode}: the user is told")
            session.key("Return")
            session.wait_until_closed("Your Internet registration failed.")
        if mode == "closed port":
            server.open()
        window = session.wait_for_window(TITLE, "Register")
        session.check_equal((window["enabled"], status(), link.exists()), (True, "F", True),
                            f"{mode}: the wizard stays on its page, not registered")

    # A good server, except that it would like to start a program.
    server.mode = "good"
    server.calls.clear()
    server.answers["sendRegistration"] = r"newthanks:C:\windows\system32\notepad.exe"
    session.click(window, "Register")
    window = session.wait_for_window(TITLE, "Thank you")
    session.check_equal((status(), link.exists()), ("R", False), "registered, and no reminder any more")
    session.check_equal([call[0] for call in server.calls], ["sendRegistration"], "the server is told once")
    product, text = (value.decode("utf-8") for value in server.calls[0][1])
    fields = dict(field.split(":", 1) for field in text.split("\t") if field)
    session.check_equal((product, fields.get("EMAL"), fields.get("PRNM")), ("THRN", "ann@example.org", "Test Game"), "product and e-mail address are sent")
    session.check("PASS" not in fields and "s3cret" not in text, "the password is not")
    session.check_equal([w["text"] for w in session.windows()], [TITLE], "no program was started")
    session.click(window, "Close")
    session.check_equal(wizard.wait(30), 0, "the wizard ends")
    data_file = next(session.prefix.glob("drive_c/users/*/AppData/Roaming/Trellwick/Enrolla/Enrollo.dat"))
    stored = data_file.read_bytes()
    session.check(b"ann@example.org" in stored and b"s3cret" not in stored, "the data file has the address, but no password")

    # Another language.
    wizard = start()
    session.click(session.wait_for_window(TITLE), "English")
    session.key("Down")
    session.check("Zarejestruj grę" in session.wait_for_window(TITLE, "Polski").texts(), "the pages change their language")
    session.click(session.wait_for_window(TITLE), "Skip")
    session.click(session.wait_for_window("Product Registration"), "Exit registration")
    session.check_equal((wizard.wait(30), status()), (0, "N"), "who declines is not asked again")

    # A newer page script from the server.
    add_script("XU", ENGLISH.replace(">GETCOMMAND", ">RESUPDATE F\n>APPCLEANUP P\n>GETCOMMAND"))

    def update(script, text, caption, answer="Exit registration", error=0):
        data = script.encode("utf-16-le")
        server.answers |= {"appUpdateCheck": "script 7", "appUpdateDownload": data,
                           "appUpdateChecksum": checksum(data) + error}
        wizard = session.start("Joinwell.exe", "/language=XU", cwd=folder)
        dialog = session.wait_for_window("Checking for Updates", text)
        if text == "Update successful.":
            session.key("Escape")
        else:
            session.click(dialog, "OK")
        session.wait_until_closed("Checking for Updates")
        session.check(caption in session.wait_for_window(TITLE).texts(), f"{text} The pages say {caption!r}")
        session.key("Tab", "Tab", "Tab", "Tab", "Return")  # to the button that asks whether to go
        session.click(session.wait_for_window("Product Registration"), answer)
        wizard.wait(30)

    update(UPDATED, "Update verification failed.", "Register", error=1)
    update(HEAD, "Update failed.", "Register")  # no pages
    update(UPDATED, "Update successful.", "Зарегистрировать")
    update(HEAD, "Update failed.", "Зарегистрировать")
    updates = list(session.prefix.glob("drive_c/ProgramData/Trellwick/Enrolla/Updates/THRN/*/pagesXU.dat"))
    session.check_equal(len(updates), 1, "the script is stored")

    server.close()
    if os.geteuid() == 0:  # nobody else can give files away
        for foreign in updates[0], updates[0].parent:
            os.chown(foreign, 4711, -1)
            update(UPDATED, "Update failed.", "Register")
            os.chown(foreign, 0, -1)
    update(UPDATED, "Update failed.", "Зарегистрировать", "Remind me in 14 days")
    session.check(link.exists(), "and there is a reminder again")

    # Uninstalling leaves what belongs to others.
    session.set_registry(KEY + r"\ORVO\OTHR\Other Game\1", "RegStatus", "R 0812151430")
    session.check_equal(session.run("Joinwell.exe", "/language=XU", "/UNINSTALL", cwd=folder)[0], 0, "uninstalling ends well")
    session.check_equal((session.registry(PRODUCT), data_file.exists(), updates[0].exists(), link.exists()),
                        ({}, False, False, False), "keys, data file, stored scripts and reminder are gone")
    session.check(session.registry(KEY + r"\ORVO\OTHR\Other Game\1"), "another product's key is there")
    renamings = session.registry(r"HKLM\System\CurrentControlSet\Control\Session Manager")
    leaving = re.findall(r"C:\\[^\\]+(?:\\[^\\]+)*?\\PRG\w+\.tmp", renamings.get("PendingFileRenameOperations", ""))
    session.check(leaving and session.host_path(leaving[0]).exists() and not (folder / "Joinwell.exe").exists(),
                  "the program has gone out of the way, and goes for good when Windows starts the next time")

    shutil.copy(session.bin / "Joinwell.exe", folder)
    add_script("XU", ENGLISH)
    session.add_text(folder / "Joinwell.exe", "APPDELETER", (session.bin / "StandIn.exe").read_bytes(), "CODE")
    session.run("Joinwell.exe", "/language=XU", "/UNINSTALL", cwd=folder)
    calls = session.wait_until(lambda: next(session.prefix.glob("drive_c/users/*/**/PRG*.calls"), None), "no deleter")
    session.check(re.fullmatch(r"\d+ .*\\My Wizard\\Joinwell.exe\n", calls.read_text("utf-8")),
                  "or at once, where the wizard brings a program along that deletes it")
