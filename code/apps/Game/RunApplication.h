#pragma once

// Runs start-up, the main loop and shutdown; returns the exit code.
int RunApplication();
