#pragma once

struct CeScreen;

// The rolling credits, from the texts "CREDITS_1" to "CREDITS_10". Each line of them is a row, and its first
// characters choose among the row's five columns:
//
//     **a        b        *c        -d-e  or  ~d~e
class CreditsScreen
{
public:
    static void Init();
    static void Start();
    static void SetScreen(CeScreen* screen); // one that came up by itself, to be closed at the end
    static void Update();                    // they roll by frames, not by time
    static bool IsFinished();
    static void Close();

    static void OnEvent(const char* data, CeScreen* screen);
    static void NextLine();
};
