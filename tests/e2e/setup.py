"""The setup program on a made disc, with stand-ins for msiexec and a prerequisite's installer."""
import shutil
import sys
from pathlib import Path

from harness import ROOT, Session

sys.path.insert(0, str(ROOT / "installer" / "disc"))
from make_disc import configuration, make_disc  # noqa: E402

PRODUCT = r"HKLM\Software\Tarsiel\Thornmere"
CONFIG = configuration().replace("[CONFIG]", "[CONFIG]\nInstallDotNet=1\nInstallDotNetVersion=3.5")


def log_lines(path):
    """The lines of an install log without their times."""
    lines = path.read_bytes().decode("utf-16").splitlines()
    return [line[10:] for line in lines if line[2:3] == ":"]


def calls(program):
    """The arguments of each start of a stand-in since the last look."""
    path = Path(f"{program}.calls")
    lines = path.read_text("utf-8").splitlines() if path.exists() else []
    path.unlink(missing_ok=True)
    return lines


with Session(sys.argv[1], "setup") as session:
    disc = session.folder / "disc"
    windows_disc = "Z:" + str(disc).replace("/", "\\")
    make_disc(disc, session.bin, CONFIG, env=session.env)
    system = session.host_path(r"C:\windows\system32")
    msiexec, shutdown, dot_net = system / "msiexec.exe", system / "shutdown.exe", disc / "DotNet" / "dotnetfx35.exe"
    planted = [disc / "msiexec.exe", disc / "shutdown.exe"]  # where Windows looks first for a bare name
    dot_net.parent.mkdir()
    for stand_in in msiexec, shutdown, dot_net, *planted:
        shutil.copy(session.bin / "StandIn.exe", stand_in)
    session.env["WINEDLLOVERRIDES"] = "mscoree=;mshtml=;msiexec.exe,shutdown.exe=n"  # not Wine's own

    def ends_with(program, code):
        Path(f"{program}.exit").write_text(str(code))

    # One whole run: every step in the log, in order, and msiexec told the language.
    ends_with(dot_net, 3010)
    logs = session.folder / "my logs"
    logs.mkdir()
    log = logs / "setup log.txt"
    code, _ = session.run("OrvoSetup.exe", "-langIndex", "2", "-orvosetuplogfile",
                          "Z:" + str(log).replace("/", "\\"), "-logfile", r"C:\my logs\msi.txt", cwd=disc)
    session.check_equal(code, 0, "a whole run ends with 0")
    arguments = rf'/l*v "C:\my logs\msi.txt" /i "{windows_disc}\autorun.dat" /norestart TRANSFORMS=:fr-fr.mst'
    session.check_equal(calls(msiexec), [arguments], "msiexec gets log, package and transform")
    session.check_equal(calls(dot_net), ["/norestart"], "the prerequisite is installed once")
    session.check_equal(log_lines(log), [
        "Started OrvoSetup logging",
        "Initializing setup config ...",
        rf"Verifying presence of: {windows_disc}\Support\localization.ini",
        "Finished initializing setup config.",
        "Starting redistributable install phase.",
        "DotNet 3.5 is not yet installed.",
        "Performing DotNet 3.5 install ...",
        rf"Verifying presence of: {windows_disc}\DotNet\dotnetfx35.exe",
        rf"Launching: {windows_disc}\DotNet\dotnetfx35.exe /norestart",
        "DotNet 3.5 install requires a reboot.  Exit code: (3010)",
        "DotNet 3.5 installed successfully.",
        "Finished redistributable install phase.",
        rf"Verifying presence of: {windows_disc}\autorun.dat",
        f"Launching MSI install: msiexec.exe  {arguments}",
        "MSI install finished with exit code: 0",
        "Finished installation",
        "Stopping OrvoSetup logging",
    ], "the log holds the steps in order")
    session.check_equal(session.registry(PRODUCT), {"DisplayName": "Thornmere"}, "the resume state is gone")

    # msiexec's exit codes. The host sees the low byte of a process's code.
    for result, expected, keeps_key in (
            (1602, 14, False), (1603, 1603, False), (1618, 1618, True), (1641, 0, True)):
        ends_with(msiexec, result)
        code, _ = session.run("OrvoSetup.exe", "-langIndex", "1", cwd=disc)
        session.check_equal(code, expected % 256, f"msiexec's {result} ends as {expected}")
        session.check_equal(bool(session.registry(PRODUCT)), keeps_key,
                            f"after {result} the product's key is {'kept' if keeps_key else 'removed'}")
    calls(msiexec)

    ends_with(msiexec, 3010)
    setup = session.start("OrvoSetup.exe", "-langIndex", "3", cwd=disc)
    session.click(session.wait_for_window("Thornmere", "Sie müssen das System neu starten"), 7)  # No
    session.check_equal(setup.wait(30), 0, "msiexec's 3010 asks for a restart; later will do")
    session.check_equal(calls(shutdown), [], "and nothing restarts")
    setup = session.start("OrvoSetup.exe", "-langIndex", "3", cwd=disc)
    session.click(session.wait_for_window("Thornmere", "Sie müssen das System neu starten"), 6)  # Yes
    session.check_equal((setup.wait(30), calls(shutdown)), (0, ["-r -t 0"]), "or Windows is restarted")
    calls(msiexec)

    # Silent runs: a switch of the setup program's own is no argument for msiexec.
    ends_with(msiexec, 1619)
    setup = session.start("OrvoSetup.exe", "-silent", "-child", "-langIndex", "1", cwd=disc)
    session.click(session.wait_for_window("Thornmere", "The error code is 1619."), 1)
    session.check_equal(setup.wait(30), 1619 % 256, "a silent run shows msiexec's error and passes it on")
    session.check_equal(calls(msiexec), [rf'/i "{windows_disc}\autorun.dat" /norestart /qn  TRANSFORMS=:en-us.mst'],
                        "a silent run without arguments passes none on")
    ends_with(msiexec, 0)
    session.run("OrvoSetup.exe", "-silent", r"INSTALLLOCATION=C:\Games", "-locale", "de_DE", cwd=disc)
    session.check(calls(msiexec)[0].endswith(r"/qn INSTALLLOCATION=C:\Games\ TRANSFORMS=:de.mst"),
                  "the folder of a silent run ends in a backslash")

    # Refusals.
    ends_with(dot_net, 5)
    setup = session.start("OrvoSetup.exe", "-langIndex", "4", cwd=disc)
    session.click(session.wait_for_window("Thornmere", "non è stato installato correttamente"), 1)
    session.check_equal(setup.wait(30), 15, "a failed prerequisite ends the setup")
    session.check_equal(calls(msiexec), [], "msiexec is not started then")
    ends_with(dot_net, 0)

    session.set_registry(PRODUCT, "Suppression Exe", "absent.exe,explorer.exe,OrvoSetup.exe")
    session.check_equal(session.run("OrvoSetup.exe", cwd=disc)[0], 13, "a listed program that runs ends the setup")
    session.run("reg", "delete", PRODUCT, "/f")

    shutil.copy(session.bin / "RunAsUser.exe", disc)
    code, _ = session.run("RunAsUser.exe", "OrvoSetup.exe", "-langIndex", "24", cwd=disc)
    session.check_equal(code, 1, "without an administrator's rights the setup re-starts itself")
    # Wine gives the copy no more rights than the first one had.
    session.click(session.wait_for_window("Thornmere", "rendszergazdai jogosultság"), 1)
    session.wait_until_closed("Thornmere")
    session.check_equal(session.registry(PRODUCT), {}, "a refused installation leaves no key")

    msiexec.unlink()
    setup = session.start("OrvoSetup.exe", "-langIndex", "1", cwd=disc)
    session.click(session.wait_for_window("Thornmere", "launch msiexec.exe."), 1)
    session.check_equal(setup.wait(30), 1603 % 256, "a missing msiexec is told and ends as 1603")
    session.check_equal([calls(program) for program in planted], [[], []], "only the programs of Windows were started")

    (disc / "Support" / "localization.ini").unlink()
    setup = session.start("OrvoSetup.exe", cwd=disc)
    session.click(session.wait_for_window(" ", "Please insert CD/DVD"), 2)  # Cancel
    session.click(session.wait_for_window(" ", "Are you sure you want to quit installation?"), 6)  # Yes
    session.check_equal(setup.wait(30), 12, "without its configuration the setup gives up")
