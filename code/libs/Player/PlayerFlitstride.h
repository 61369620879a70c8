#pragma once

struct BaseRegion;
struct Matrix44;

// The hero's teleport dash. Main thread, or the loading thread while a location is loaded.
class PlayerFlitstride
{
public:
    static constexpr float DefaultDistance = 8;

    // For missions. PlayerMgr::Init restores them.
    static inline bool Enabled = false;
    static inline float Distance = DefaultDistance;

    // Raised by regions that he stands in, or that the probe of a dash passes; the hero clears them.
    static inline bool Forbidden = false;
    static inline bool Interrupted = false;

    static void Update(); // late in a frame: advances a dash, and lands it
    static bool IsDashing();
    // While he dashes: moves the view from where it was at the take-off along his way.
    static void DriveCamera(Matrix44* view);

    // Where a dash over a gap may land, and what no dash enters. Adding twice adds once. A region removes
    // itself before it goes, with or without a player.
    static void AddFlitstrideToRegion(const BaseRegion* region);
    static void AddNoFlitstrideRegion(const BaseRegion* region);
    static void RemoveFlitstrideToRegion(const BaseRegion* region);
    static void RemoveNoFlitstrideRegion(const BaseRegion* region);
};
