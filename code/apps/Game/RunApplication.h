#pragma once

// Runs start-up, the main loop and shutdown; returns the exit code.
int RunApplication();
// Its three stretches.
void StartApplication();
void RunMainLoopFrame();
void EndApplication();

// The frame under way is the last. Main thread.
void RequestExit();
bool IsExitRequested();

// The device layer's call when the window is closed. Sound ends and a save under way is finished at once, in
// case Windows is shutting down, unless a load still needs them; the end of the program does the same.
void OnWindowClose();
