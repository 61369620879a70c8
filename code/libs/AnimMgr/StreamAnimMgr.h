#pragma once

// Reads the blocks of long animations from the location's "_anim" pack as they are played.
class StreamAnimMgr
{
public:
    static void Init();
    static void Shutdown(); // after FlushAll

    // The pack of the location, which need not have one. After FlushAll, which closes the last one.
    static void Open(const char* name);
    static void Update();

    // Drops every block, waiting for reads in progress, and closes the pack: before a location's animations
    // are unloaded, since the blocks are filed inside them.
    static void FlushAll();
};
