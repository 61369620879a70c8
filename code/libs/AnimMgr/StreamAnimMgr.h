#pragma once

#include <cstdint>

struct AnimFrame;
struct AnimResource;
struct FacsAnimResource;
struct FacsFrame;

// Reads the blocks of long animations from the location's "_anim" pack as they are played, and drops those
// that were used longest ago. Frames may be fetched on any thread.
class StreamAnimMgr
{
public:
    // In bytes. They are exceeded while more than that is being played.
    static constexpr std::uint32_t AnimBudget = 0x140000;
    static constexpr std::uint32_t FacsBudget = 0x20000;

    static void Init();
    static void Shutdown(); // after FlushAll

    // The pack of the location, which need not have one. After FlushAll, which closes the last one.
    static void Open(const char* name);
    static void Update(); // once per frame

    // Drops every block, waiting for reads in progress, and closes the pack: before a location's animations
    // are unloaded, since the blocks are filed inside them.
    static void FlushAll();

    // While the frame's block is on its way, the last frame before it that is there. It stays valid through
    // the next update.
    static AnimFrame* GetAnimFrame(AnimResource* anim, int frame);
    static FacsFrame* GetFacsFrame(FacsAnimResource* anim, int frame);

    // Of the blocks that are there or on their way.
    static std::uint32_t GetAnimBytes();
    static std::uint32_t GetFacsBytes();
};
