"""A user registers the product on the wizard's own pages: with a new account, then by logging in to it."""
import shutil
import sys
import xmlrpc.client

from harness import Session
from registration_server import RegistrationServer

TITLE = "Product Registration"
KEY = r"HKCU\Software\Trellwick\Enrolla\ORVO\THRN\Thornmere\0116"

with Session(sys.argv[1], "account") as session:
    server = RegistrationServer()
    folder = session.folder / "wizard"
    folder.mkdir()
    shutil.copy(session.bin / "Joinwell.exe", folder)
    server.configure(folder)

    def start(*arguments):
        return session.start("Joinwell.exe", "/language=EN", "/PRNM=Thornmere", "/WHPR=Thornmere", *arguments,
                             cwd=folder)

    def page(text):
        return session.wait_for_window(TITLE, text)

    def field(window, label):
        """The first control to the right of a label."""
        place = window.control(label)
        beside = [c for c in window["controls"] if c["class"] != "Static" and c["left"] > place["left"]
                  and abs(c["top"] + c["height"] // 2 - place["top"] - place["height"] // 2) < 8]
        return min(beside, key=lambda c: c["left"])

    def click_field(window, label):
        place = field(window, label)
        session.xdotool("mousemove", place["left"] + 20, place["top"] + 10, "click", 1)

    def fill(window, label, text):
        click_field(window, label)
        session.key("ctrl+a", "Delete")
        session.type(text)

    def choose(window, label, entry):
        """From a list, by its first letter as often as needed."""
        def shown():
            return field(page(label), label)["text"]

        click_field(window, label)
        while (before := shown()) != entry:
            session.key(entry[0].lower())
            session.wait_until(lambda: shown() != before, f"no {entry!r} in the list {label!r}")

    def expect_message(caption, text):
        box = session.wait_for_window(caption)
        session.check_equal([t for t in box.texts() if t != "OK"], [text], "stopped: " + text.partition("\n")[0])
        session.key("Return")
        session.wait_until_closed(caption)

    # Every wrong entry is stopped with the script's own message.
    wizard = start()
    window = page("Log In")
    session.click(window, "Log In")
    expect_message("Required", "Please enter your Email address.")
    fill(window, "Email*", "ann@example")
    session.click(window, "Log In")
    expect_message("Required", "A valid Email address is required.")
    fill(window, "Email*", "ann@example.org")
    session.click(window, "Log In")
    expect_message("Required", "Please enter your Password.")
    session.click(window, "Create Account")

    window = page("Confirm email*")
    session.check_equal(field(window, "Email*")["text"], "ann@example.org", "the address comes along")

    def expect_refusal(caption, text):
        session.click(window, "Create Account")
        expect_message(caption, text)

    expect_refusal("Required", "Please enter your Email address in the confirmation box.")
    fill(window, "Confirm email*", "ann@example.com")
    expect_refusal("Confirm email address", "Your confirmed email address does not match your email address.  "
                                            "Please re-enter your email address.")
    fill(window, "Confirm email*", "ann@example.org")
    expect_refusal("Required", "Please enter your Password.")
    fill(window, "Password*", "s3cret")
    fill(window, "Confirm password*", "secret")
    expect_refusal("Confirm password", "Your password does not match your confirmed password.  "
                                       "Please re-enter your password.")
    fill(window, "Confirm password*", "s3cret")
    expect_refusal("Required", "A selection must be made from the month list.")
    session.click(window, "Month")
    session.key(*4 * ["Down"], "Return")  # behind "Month"
    session.click(window, "Day")
    session.key(*8 * ["Down"], "Return")
    expect_refusal("Required", "A selection must be made from the year list.")
    session.click(window, "Year")
    session.key(*3 * ["Down"], "Right", "Up", "Return")  # the last of the nineties
    expect_refusal("Required", "A selection must be made from the Country list.")

    # Back and forth no value is lost, and no refusal.
    def check_entries_after_a_look_at_the_page_before():
        def entries(window):
            return [(c["text"], c["checked"]) for c in window["controls"] if c["class"] in ("Edit", "ComboBox", "Button")]

        before = entries(page("Confirm email*"))
        session.click(window, "I already have an account")
        session.click(page("Log In"), "Create Account")
        session.check_equal(entries(page("Confirm email*")), before, "the entries are there after a look at the page before")

    # Who wants mail depends on the country, until the user says so himself.
    mail = "Contact me about Orvo’s games, news, events and promotions."

    def wants_mail(country):
        return page(country).control(mail)["checked"]

    choose(window, "Region*", "United States")
    session.check(wants_mail("United States"), "in the United States the offer of mail is accepted")
    choose(window, "Region*", "Germany")
    session.check(not wants_mail("Germany"), "in Germany it is not")
    choose(window, "Region*", "Canada")
    session.check(wants_mail("Canada"), "in Canada it is again")
    session.click(window, mail)
    session.wait_until(lambda: not wants_mail("Canada"), "the offer cannot be refused")
    check_entries_after_a_look_at_the_page_before()
    choose(window, "Region*", "United States")
    session.check(not wants_mail("United States"), "whoever has refused it gets no mail in the United States either")
    choose(window, "Region*", "Germany")
    session.picture("create account")
    check_entries_after_a_look_at_the_page_before()

    session.click(window, "Create Account")
    window = page("Register Game")
    session.picture("register")
    account = server.calls[-1]
    session.check_equal(account, ("createUser", ({
        "email": "ann@example.org", "password": "s3cret", "dob": "1990-03-07", "country": "DE", "language": "DE",
        "globalOptin": "false", "thirdPartyOptin": "false"},)), "the account service is asked for an account")

    def register_game():
        window = page("Register Game")
        server.calls.clear()
        session.click(window, "Register Game")
        window = page("THANK YOU")
        session.check_equal([call[0] for call in server.calls], ["sendRegistration"], "the registration is sent once")
        text = server.calls[0][1][1].decode("utf-8")
        session.check("s3cret" not in text, "without the password")
        session.picture("thanks")
        session.click(window, "Close")
        session.check_equal(wizard.wait(30), 0, "the wizard ends")
        session.check(session.registry(KEY)["RegStatus"].startswith("R "), "the registry knows of the registration")
        return dict(part.split(":", 1) for part in text.split("\t") if part)

    fields = register_game()
    session.check_equal({tag: fields.get(tag) for tag in ("EMAL", "HBID", "CTRY", "BDOB", "NEMA", "WHPR", "PROD", "LANG")},
                        {"EMAL": "ann@example.org", "HBID": "4711", "CTRY": "DE", "BDOB": "3/7/1990", "NEMA": "0",
                         "WHPR": "Thornmere", "PROD": "THRN", "LANG": "EN"}, "with what the user has entered")

    stored = session.run("reg", "query", r"HKCU\Software\Trellwick", "/s")[1].encode()
    for file in session.prefix.glob("drive_c/users/*/AppData/**/Trellwick/**/*.*"):
        stored += file.read_bytes()
    session.check(b"ann@example.org" in stored and b"s3cret" not in stored, "the address is stored, but no password")

    # The next time the command line names a user too, but another one logs in. What the account says holds,
    # whatever was stored.
    wizard = start("/EMAL=ann@example.com", "/CTRY=US")
    window = page("Log In")
    session.check_equal(field(window, "Email*")["text"], "ann@example.com", "the wizard takes the command line's address")
    session.check_equal(field(window, "Password*")["text"], "", "and remembers no password")
    session.click(window, "Create Account")  # where the old address stands twice
    window = page("Confirm email*")
    session.check(not wants_mail("United States"), "but it remembers that mail was refused")
    choose(window, "Region*", "Uruguay")
    check_entries_after_a_look_at_the_page_before()
    session.click(window, "I already have an account")
    window = page("Log In")
    fill(window, "Email*", "bob@example.org")
    fill(window, "Password*", "wrong")
    server.answers["getUserInfo"] = xmlrpc.client.Fault(100, "INVALID_PASSWORD")
    session.click(window, "Log In")
    expect_message("Error", "Unable to verify Orvo Master Account info.  The error from the server was:  Incorrect password.")
    fill(window, "Password*", "s3cret")
    server.answers["getUserInfo"] = {"dob": "3/7/1990", "language": "fr", "country": "FR", "globalOptin": "true",
                                     "thirdPartyOptin": "false", "userId": "4712"}
    session.click(window, "Log In")
    session.check(any("Welcome, bob@example.org!" in text for text in page("Register Game").texts()), "he is greeted")
    age = fields["AGES"]  # that of the same birth date
    fields = register_game()
    session.check_equal({tag: fields.get(tag) for tag in ("HBID", "CTRY", "PLNG", "NEMA", "BDOB", "AGES")},
                        {"HBID": "4712", "CTRY": "FR", "PLNG": "FR", "NEMA": "1", "BDOB": "3/7/1990", "AGES": age},
                        "the account's data are sent")
    session.check(not any("ann@" in value for value in fields.values()), "no other address goes along")
    session.check(int(age) > 30, "with the user's age")
    server.close()
