"""Registrations on paper: a reader of other makers gets the fields out of the printed symbols."""
import base64
import re
import shutil
import subprocess
import sys

from harness import Session

TITLE = "Test Registration"
PRODUCT = r"HKCU\Software\Trellwick\Enrolla\ORVO\THRN\Test Game\0116"
FIELDS = {"FNAM": "Анна", "LNAM": "Иванова-Šťastná", "ADR1": "ул. Пушкина, дом 7, квартира 42", "CITY": "Αθήνα",
          "ADR2": "длинный " * 20 + "адрес", "ADR3": "длинный " * 20 + "адрес"}

def script(method):
    edits = "".join(f">EDIT {tag} 10 {20 + 25 * i} 300 20 {value}\n" for i, (tag, value) in enumerate(FIELDS.items()))
    return f""">WIND HOLD 0 0 400 300 0x400000 {TITLE}
>SETHEADER PRNM Test Game
>SETFIELD ;MTH {method}
>PAGE -RRG 0 0 400 300 0 {TITLE}
{edits}>PUSHBUTTON -REG 10 200 150 24 11 824 0x8 Register
>PAGE -BYB 0 0 400 300 0 {TITLE}
>CAPTION -CAP 10 10 300 20 Thank you
>PUSHBUTTON -CLS 10 50 150 24 11 2999 0x8 Close
>END
"""


def read_symbols(page):
    """The fields in all symbols on the page."""
    data = subprocess.run(["ZXingReader", "-format", "PDF417", "-bytes", page], capture_output=True).stdout
    text = re.fullmatch(rb"\n\[BeginBase64Fields]\n(.*)\[EndBase64Fields]\n", data, re.S)[1].decode()
    return {tag: base64.b64decode(value).decode() for tag, value in re.findall(r"\[(\w{4}):([^]]*)]\n", text)}


with Session(sys.argv[1], "paper") as session:
    folder = session.folder / "wizard"
    folder.mkdir()
    assert session.run("AddPrinter.exe")[0] == 0, "no printer"
    shutil.copy(session.bin / "Joinwell.exe", folder)
    for method, letter in (";FMR", "X"), (";BRR", "B"):
        session.add_text(folder / "Joinwell.exe", "PAGESTST", script(method).encode("utf-16"))
        wizard = session.start("Joinwell.exe", "/language=TST", cwd=folder)
        for button, text, status in ("Cancel", "Register", "F"), ("OK", "Thank you", letter):
            session.click(session.wait_for_window(TITLE), "Register")
            session.click(session.wait_for_window("Print"), button)
            session.wait_until_closed("Print")
            window = session.wait_for_window(TITLE, text)
            session.check_equal(session.registry(PRODUCT).get("RegStatus", "")[:1], status, f"{method} {button}: {text}")
        session.click(window, "Close")
        wizard.wait(30)
        page = session.folder / f"{letter}.png"
        subprocess.run(["gs", "-q", "-dBATCH", "-dNOPAUSE", "-sDEVICE=pnggray", "-r200", f"-sOutputFile={page}",
                        folder / "printed.ps"], check=True)
        printed = read_symbols(page)
        session.check_equal({tag: printed.get(tag) for tag in FIELDS}, FIELDS, "the symbols hold what the user entered")
        session.check_equal((printed.get("PROD"), ";MTH" in printed), ("THRN", False), "and the product, but nothing internal")
