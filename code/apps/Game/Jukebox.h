#pragma once

// The music that the player has found, to be heard again.
class Jukebox
{
public:
    static constexpr int TrackCount = 12;

    static void CollectTracks(); // from the location's data
    static void UpdateCountToken();
    static bool IsCollected(int track);

    static void SetOpen(bool open); // tracks play only while its list is open
    static void PlayTrack(int track);
    static void ResumeFrontEndMusic();
};
