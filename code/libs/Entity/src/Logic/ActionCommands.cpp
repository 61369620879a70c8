// The commands that do something to the world, and go on.
#include "BossBattles/BossEntity.h"
#include "Camera/CameraMgr.h"
#include "Entity/LogicCommands.h"
#include "GameAudio/MusicConductor.h"
#include "GameUtils/GameUtils.h"
#include "LogicLine.h"
#include "MissionMgr/MissionMgr.h"
#include "Region/EventRegion.h"
#include "SoundEngine/SoundEngine.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "gfx/GfxFont.h"

namespace
{
using AK::SoundEngine::GetIDFromString;

// Creates its objects in the order of the list, all in one update, and moves on without checking
// whether they were made.
struct SpawnObjectsLine : LogicLine
{
    LogicNames m_objects;

    explicit SpawnObjectsLine(const LogicArguments& in) : LogicLine(in, 0), m_objects(in, 1, "Spawn") {}

    LogicResult Update() override
    {
        for (int i = 0; i < m_objects.GetCount(); ++i)
            CreateEntity(m_objects[i]);
        return LogicResult::NEXT;
    }
    void Describe(bool) const override
    {
        GfxFont::Printf("Spawn: ");
        for (int i = 0; i < m_objects.GetCount(); ++i)
            GfxFont::Printf("%s", m_objects[i]);
    }
};

struct ShowTextLine : LogicLine
{
    static constexpr float UsualTime = -1;

    // Only a pointer is kept, so the script's text must outlive this line.
    const char* m_pTextId;
    bool m_isHint; // else the objective

    explicit ShowTextLine(const LogicArguments& in)
        : LogicLine(in, 2), m_pTextId(in.GetText(1)), m_isHint(in.GetInt(3))
    {
    }

    LogicResult Update() override
    {
        // Any number but 0 makes it a hint. Both ways hand over the same UsualTime.
        if (m_isHint)
            MissionMgr::ShowText(m_pTextId, UsualTime);
        else
            MissionMgr::SetObjectiveText(m_pTextId, UsualTime);
        return LogicResult::NEXT;
    }
    void Describe(bool) const override { GfxFont::Printf("Show Text %s", m_pTextId); }
};

// Unlike the camera command below, this one does not pass over a missing name: it answers STAY
// until the movie can be found. It does not wait for the movie to end.
struct StartTimelineLine : NamingLine
{
    static constexpr int PlayFlags = CE_PLAY_ONCE | CE_PLAY_IN_GAME_TIME;

    using NamingLine::NamingLine;

    LogicResult Update() override
    {
        CeMovie* const movie = CeFrontEndMgr::FindMovieAndBind(m_pName);
        if (!movie)
            return LogicResult::STAY;
        CeFrontEndMgr::PlayMovie(movie, PlayFlags, 0, false, nullptr);
        return LogicResult::NEXT_NOW;
    }
    void Describe(bool) const override { GfxFont::Printf("Start %s", m_pName); }
};

// Stops the movie if it is found, and makes finding it the condition for going on.
struct EndTimelineLine : NamingLine
{
    using NamingLine::NamingLine;

    LogicResult Update() override
    {
        CeMovie* const movie = CeFrontEndMgr::FindMovie(m_pName);
        if (movie)
            CeFrontEndMgr::StopMovie(movie);
        return NextIf(movie);
    }
    void Describe(bool) const override { GfxFont::Printf("Stop %s", m_pName); }
};

struct StartZoomCameraLine : NamingLine
{
    using NamingLine::NamingLine;

    LogicResult Update() override
    {
        // The handle exists only within this statement and is used only if the lookup succeeds. A
        // missing camera is passed over, and the script moves on.
        if (GDBHandle camera; FindEntityHandle(&camera, m_pName))
            CameraMgr::ActivateByHandle(&camera);
        return LogicResult::NEXT;
    }
    void Describe(bool) const override { GfxFont::Printf("ZoomCamera %s", m_pName); }
};

// A state of the whole game, or a switch of one entity's sound object.
struct SetWWiseStateLine : LogicLine
{
    const char* m_pGroup;
    const char* m_pValue;
    const char* m_pEntity;

    explicit SetWWiseStateLine(const LogicArguments& in)
        : LogicLine(in, 3), m_pGroup(in.GetText(1)), m_pValue(in.GetText(2)), m_pEntity(in.GetText(3))
    {
    }

    // An empty name and "None" both mean the whole game. Update and Describe share this test, so
    // the text shown matches what is done.
    bool IsGlobal() const { return !*m_pEntity || NameKey(m_pEntity) == "None"; }

    LogicResult Update() override
    {
        // Wwise knows groups and values by ids hashed from their names. A state holds for the
        // whole game, a switch only for one game object, here the one whose id is the entity's
        // m_id.
        if (IsGlobal())
            AK::SoundEngine::SetState(GetIDFromString(m_pGroup), GetIDFromString(m_pValue));
        else if (GDBHandle entity; FindEntityHandle(&entity, m_pEntity))
            AK::SoundEngine::SetSwitch(GetIDFromString(m_pGroup), GetIDFromString(m_pValue), entity.m_id);
        return LogicResult::NEXT;
    }
    void Describe(bool) const override
    {
        if (IsGlobal())
            GfxFont::Printf("SetWWise %s to %s", m_pGroup, m_pValue);
        else
            GfxFont::Printf("SetWWise Entity %s, %s to %s", m_pEntity, m_pGroup, m_pValue);
    }
};

struct MusicEventLine : NamingLine
{
    using NamingLine::NamingLine;

    // Only queues the event by the id hashed from its name, and does not wait for the music to
    // react.
    LogicResult Update() override
    {
        MusicConductor::QueueEvent(GetIDFromString(m_pName));
        return LogicResult::NEXT;
    }
    void Describe(bool) const override { GfxFont::Printf("MusicEvent %s", m_pName); }
};

// The event's keys are array items of the script's node, under the number of this line.
struct RegionEventLine : LogicLine
{
    EventRecord m_event;

    explicit RegionEventLine(const LogicArguments& in) : LogicLine(in, 1)
    {
        EventRegion::ReadEvent(in.m_node, &m_event, in.m_lineIndex);
    }
    // The record belongs to this line from ReadEvent in the constructor until here. It is not used
    // up by Update, so a script that jumps back can trigger it again.
    ~RegionEventLine() override { m_event.Free(); }

    LogicResult Update() override
    {
        EventRegion::TriggerEvent(&m_event);
        return LogicResult::NEXT;
    }
};

struct SetNPCHealthLine : LogicLine
{
    const char* m_pNpc;
    float m_health;

    explicit SetNPCHealthLine(const LogicArguments& in)
        : LogicLine(in, 2), m_pNpc(in.GetText(1)), m_health(in.GetFloat(2))
    {
    }

    LogicResult Update() override
    {
        // Looked up when the line runs, not when it is parsed, so the NPC may be made by an
        // earlier line. The value is written as given, without a comparison with the maximum; a
        // missing NPC is passed over.
        if (NPC* const npc = EntityRef<NPC>::Find(m_pNpc).Get())
            npc->m_health = m_health;
        return LogicResult::NEXT;
    }
    void Describe(bool) const override
    {
        GfxFont::Printf("SetNPC Health: NPC %s Health %2.0f", m_pNpc, m_health);
    }
};

// The mode, any number of settings, and "Boss".
struct SetBossModeLine : LogicLine
{
    const char* m_pMode;
    const char* m_pBoss = "";
    const NamedDataHeader* m_pHeader;
    // A view into the script's own elements, not a copy, so those must outlive this line.
    std::span<const NamedDataElement> m_settings;

    explicit SetBossModeLine(const LogicArguments& in)
        : LogicLine(in, 1), m_pMode(in.GetText(1)), m_pHeader(in.m_node.m_pHeader)
    {
        // Starts behind the mode at place 1 and stops at the first match, so later commands in the
        // script are not searched.
        for (int place = 2; place <= std::ssize(in.m_elements); ++place)
            if (in.IsNamed(place, "Boss"))
            {
                m_pBoss = in.GetText(place);
                // Places count from 1, elements from 0. With "Boss" at place 4 the mode is element
                // 0, the settings are elements 1 and 2, and the name is element 3: subspan(1, 2).
                m_settings = in.m_elements.subspan(1, place - 2);
                // Replaces the count given to the base, which covered the mode alone.
                m_argumentCount = place;
                break;
            }
    }

    LogicResult Update() override
    {
        // The settings go over unread, together with the header of their node; this line does not
        // check them.
        if (BossEntity* const boss = EntityRef<BossEntity>::Find(m_pBoss).Get())
            boss->SelectMode(m_pMode, m_pHeader, m_settings);
        return LogicResult::NEXT;
    }
    void Describe(bool) const override { GfxFont::Printf("Give behaviour %s to %s", m_pMode, m_pBoss); }
};

struct StartChallengeTimerLine : LogicLine
{
    explicit StartChallengeTimerLine(const LogicArguments& in) : LogicLine(in, 0) {}

    LogicResult Update() override
    {
        MissionMgr::StartChallengeTimer();
        return LogicResult::NEXT;
    }
    void Describe(bool) const override { GfxFont::Printf("StartChallengeTimer"); }
};
}

namespace LogicCommands
{
// The line types above are local to this file, so other code reaches them through these parsers. A
// new command needs its struct and an entry here.
Parser SpawnObjects = ParseLine<SpawnObjectsLine>;
Parser ShowText = ParseLine<ShowTextLine>;
Parser StartTimeline = ParseLine<StartTimelineLine>;
Parser EndTimeline = ParseLine<EndTimelineLine>;
Parser StartZoomCamera = ParseLine<StartZoomCameraLine>;
Parser SetWWiseState = ParseLine<SetWWiseStateLine>;
Parser MusicEvent = ParseLine<MusicEventLine>;
Parser RegionEvent = ParseLine<RegionEventLine>;
Parser SetNPCHealth = ParseLine<SetNPCHealthLine>;
Parser SetBossMode = ParseLine<SetBossModeLine>;
Parser StartChallengeTimer = ParseLine<StartChallengeTimerLine>;
}
