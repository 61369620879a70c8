#pragma once

#include "Base/Names.h"
#include "Base/PooledList.h"
#include "GameDB/GameDB.h"
#include "SoundEngine/SoundEngine.h"

// A conversation out of the level data: its lines in turn, and what the player may not do meanwhile.
class ScriptedDialogue
{
public:
    // Posts a line on its speaker; false when it cannot be played.
    using PlayLineFunction = bool (*)(AkUniqueID event, std::uint32_t speaker);

    bool Init(const NameKey& name, PlayLineFunction playLine); // false when there is none of that name
    void Start();                                              // stays finished when an actor is missing
    void NextLine();                                           // or finishes
    void Finish();
    void Free();

    bool IsFinished() const { return m_isFinished; }
    void CancelAfterThisLine() { m_isCancelDeferred = true; }

    const GDBHandle* GetCurrentActor() const; // null unless a line is under way
    bool HasActor(const GDBHandle& handle);

    // The player, who always is, aside.
    static bool AreActorsInRange(float distance, const Vec3& position, const NameKey& name);

private:
    struct Line
    {
        NameKey m_actor;
        GDBHandle m_handle;
        AkUniqueID m_speech; // 0: passed over
    };

    void SetPlayerPermissions(bool allowed) const;

    PooledList<Line> m_Lines;
    Line* m_pCurrentLine = nullptr;
    PlayLineFunction m_pfnPlayLine = nullptr;
    bool m_isFinished = true;
    bool m_isCancelDeferred = false;

    bool m_playerWalks = false;
    bool m_playerFreezes = false;
    bool m_playerCastsNoSpells = false;
    float m_companionPause = 0;
};

inline constexpr char PlayerActor[] = "Player_Actor";
