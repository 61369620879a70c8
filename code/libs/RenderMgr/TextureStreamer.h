#pragma once

// Gives meshes their large textures while the camera is near. A location's packs hold small ones; the file
// beside them, if there is one, holds others under the same names. Main thread only, but for Open and Close
// during a level load, when nothing is drawn.
class TextureStreamer
{
public:
    static void Init();
    static void Shutdown();

    // A missing file leaves the small textures in use.
    static void Open(const char* name);
    // Before the materials go.
    static void Close();

    // Off, all textures are the small ones.
    static void SetEnabled(bool on);
    static void Update(); // once a frame
};
