"""Without its data the game says so and ends."""
import sys

from harness import Session

with Session(sys.argv[1], "missing_data") as session:
    folder = session.folder / "empty"
    folder.mkdir()
    code, output = session.run("Thornmere.exe", cwd=folder)
    message = "Failed to find global data file. Have you set Working dir to X:\\?"
    session.check_equal(output, message, "it names what is missing")
    session.check_equal(code, 1, "it fails")
