"""A registration by modem: the number is chosen from a list, and the service also works the wizard."""
import re
import shutil
import sys

from harness import Session
from telephone_service import TelephoneService, command

TITLE = "Test Registration"
PRODUCT = r"HKCU\Software\Trellwick\Enrolla\ORVO\THRN\Test Game\0116"
SCRIPT = f""">LIST Modems
>WIND HOLD 0 0 400 330 0x400000 {TITLE}
>SETHEADER PRNM Test Game
>MODEMPAGE -MDM 0 0 400 330 0 {TITLE}
>GROUP ;MTH 10 10 180 24 5 0x800004
>RADIOBUTTON ;MDR 0 0 170 20 6 0 0 By modem
>ENDGROUP
>CAPTION -C01 10 50 80 20 First name
>EDIT FNAM 100 48 150 20 ModemDump
>CAPTION -C02 10 80 80 20 Last name
>EDIT LNAM 100 78 150 20 Иванова
>CAPTION -C03 10 110 80 20 Modem
>COMBO Modems _MDM 100 108 150 90 7 0 0x4 _
>CAPTION -C04 10 140 80 20 Number
>COUNTRYDIALER _CAL 100 138 150 145 8 0
>DATAHOLDER SRNM _
>PUSHBUTTON -REG 100 295 150 24 11 824 0x8 Register
>PAGE -BYB 0 0 400 330 0 {TITLE}
>CAPTION -CAP 10 10 300 20 Thank you
>EDIT SRNM 10 50 300 20 _
>PUSHBUTTON -CLS 10 90 150 24 11 2999 0x8 Close
>END
"""
NUMBERS = "Österreich\tWien\t+43 1 5550110\r\nCanada\tOttawa\t+1 613 5550121\r\n" \
    "Canada\tToronto\t+1 416 5550131\r\nCanada\tToronto\t+1 416 5550130"

with Session(sys.argv[1], "modem") as session:
    service = TelephoneService(session.folder / "line", command(b"GSNM", b"    ", "") +
                               command(b"SETF", b"SRNM", "№ 4711") + command(b"HIDF", b"-CAP", ""))
    session.add_serial_port(session.folder / "line")
    folder = session.folder / "wizard"
    folder.mkdir()
    shutil.copy(session.bin / "Joinwell.exe", folder)
    shutil.copy(session.bin / "telephone" / "tapi32.dll", folder)
    session.add_text(folder / "Joinwell.exe", "PAGESTST", SCRIPT.encode("utf-16"))
    session.add_text(folder / "Joinwell.exe", "X25NUMSTST", NUMBERS.encode("cp1252"))

    wizard = session.start("Joinwell.exe", "/language=TST", cwd=folder,
                           env={"WINEDLLOVERRIDES": "mscoree=;mshtml=;tapi32=n"})
    session.click(session.wait_for_window(TITLE), "By modem")
    window = session.wait_for_window(TITLE, "Test modem")
    for chosen, next_ in ("Österreich", "Canada"), ("Ottawa", "Toronto"), ("+1 416 5550131", "+1 416 5550130"):
        session.click(window, chosen)
        session.key("Down", "Return")
        window = session.wait_for_window(TITLE, next_)
    session.picture("page")
    session.check_equal(window.texts().count("+1 416 5550130"), 2, "the chosen number is the one to dial")

    service.start()
    session.click(window, "Register")
    service.join(60)
    session.check_equal(service.failure, None, "the service understands the wizard")
    session.check("Thank you" not in session.wait_for_window(TITLE, "№ 4711").texts(), "its commands are carried out")
    session.check_equal(session.registry(PRODUCT).get("RegStatus", "")[:1], "M", "registered by modem")

    kind, product, user = service.received
    session.check_equal(kind, {"TYPE": "Register"}, "it is a registration")
    session.check(service.writes >= 5, "two packets were sent again")
    session.check_equal((product.get("PROD"), product.get("PRNM")), ("THRN", "Test Game"), "the product arrives")
    session.check_equal((user.get("LNAM"), user.get("CmDv"), "_CAL" in user), ("Иванова", "Test modem", False),
                        "the user's fields arrive, but not the number")

    dump = (folder / "ModemDump.txt").read_bytes().decode("utf-16-le")
    traffic = bytes.fromhex("".join(f"{int(byte, 16):02x}" for line in re.findall(r"^ +\d+   (.*)     \|\|", dump, re.M)
                                    for byte in line.split()))
    session.check(b"SITA NETWORK" in traffic and "Иванова".encode() in traffic, "the dump shows the traffic")
    session.check(service.USER not in traffic and service.PASSWORD not in traffic, "but no secrets of the network")
