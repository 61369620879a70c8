#pragma once

#include "AI/AIAgent.h"
#include "AI/AIRegion.h"
#include "AI/SpatialGrid.h"

enum class SightMode : std::uint32_t
{
    SeesCentre,
    Hidden,
    Any,
};

enum class SelectionMode : std::uint32_t
{
    NearestToOwner,
    FarthestFromOwner,
    NearestToCentre,
    FarthestFromCentre,
    AlongOwnerRight,   // seen from the centre, within 45 degrees of that axis of the owner's, either way
    AlongFrameForward, // the same within 60 degrees of the frame's forward
};

// In the NPC's record; he may change it every frame.
struct PositionSelectorSettings
{
    const Vec3* m_pCentre = nullptr; // mostly the target's position; null switches the selector off
    const Matrix44* m_pFrameTransform = nullptr;
    float m_minDistance = 0; // from the centre, and the next
    float m_maxDistance = 0;
    SightMode m_sightMode = SightMode::Any;
    bool m_commitToSpot = false;    // he walks on even when the place he has reached would do
    bool m_rechooseEnabled = false; // he leaves a good place after base + up to range seconds
    float m_rechooseBase = 0;
    float m_rechooseRange = 0;
    SelectionMode m_selectionMode = SelectionMode::NearestToOwner;
    std::int32_t m_maxCandidates = 1; // the spot is one of the best so many, at random
    float m_minOwnerDistance = 0;     // beyond his radius
    Squad* m_pSquad = nullptr;
    const AIRegion* m_pTether = nullptr;
    bool m_behindCheck = false; // no spot on the far side of the centre
};

enum class SelectorResult : std::int32_t
{
    NoSpot,
    KeepSpot,
    NewSpot,
};

// Chooses where an NPC should stand, so that he stays while his place is good and moves when it is not.
// Main thread only.
struct PositionSelector
{
    static constexpr int MaxCandidates = 10;

    const AIAgent* m_pAgent = nullptr;
    const Matrix44* m_pOwnerTransform = nullptr; // set by an owner who selects along his right
    GDBHandle m_owner;
    const PositionSelectorSettings* m_pSettings = nullptr;
    SpatialGridSettings m_gridSettings;
    float m_requiredHeadroom = 0;
    std::int32_t m_cell = -1; // the owner's portal cell
    std::int32_t m_centreCell = -1;

    bool m_currentValid = false;
    bool m_hasSpot = false;
    bool m_commit = false;
    Vec3 m_spot = {};
    float m_validTime = 0; // how long he has stood in a good place
    float m_rechooseTime = 0;

    SpatialGrid m_grid;
    Vec3 m_shortlist[MaxCandidates] = {}; // of the latest choice
    int m_shortlistCount = 0;

    // Agent and settings are kept by address.
    void Init(const AIAgent* agent, const PositionSelectorSettings* settings, const GDBHandle& owner,
              const SpatialGridSettings& gridSettings, float requiredHeadroom = 0);
    void Release(); // gives the grid's memory back

    SelectorResult Update(int cell);
    bool GetPosition(Vec3* out) const; // the spot, if there is one
    // False exactly when the selector holds him where he stands: it is on, his place is good, and he is not
    // committed to another.
    bool IsSettled() const;

    // `reason` may be null; it gets a label for the debug view.
    bool IsPositionValid(const Vec3& point, const char** reason = nullptr) const;
    bool IsCurrentPositionValid() const;
    bool SearchNewPosition(bool forced);

    void DebugDraw() const;

private:
    const char* FindFault(const Vec3& point, float margin, bool standsThere) const;
    bool PassesSightTest(const Vec3& point) const;
    bool HasRoomAt(const Vec3& point) const;
    void RejectCandidates();
    bool SelectPosition(SelectionMode mode, Vec3* out);
    template<class IsBetter, class FindWorst>
    void KeepBest(int count, IsBetter isBetter, FindWorst findWorst);
    void KeepNearest(const Vec3& reference, int count);
    void KeepFarthest(const Vec3& reference, int count);
    void KeepAlong(const Vec3& axis, float halfAngle, int count);
    void ResetRechooseTime();
};
