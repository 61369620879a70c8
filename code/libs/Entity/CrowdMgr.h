#pragma once

#include "Base/Math.h"

struct GDBHandle;
struct NamedData;

struct CrowdMemberSettings
{
    float m_talkDistanceMin = 1.5f;
    float m_talkDistanceMax = 2;
    float m_neighbourWindow = 2;  // it starts no talk while another is under way so near
    float m_facingAngle = 90;     // in degrees, within which a partner must stand; negative: anywhere
    float m_chanceOfTalking = 50; // in each frame; 1 or more: always
    float m_talkTimeMin = 6;
    float m_talkTimeMax = 15;
    float m_restTime = 10; // after a talk
    bool m_stopAndTalk = false;
};

// In a member's record, as its settings are.
struct CrowdMemberInterface
{
    void* m_pOwner;
    const Matrix44* m_pWorldMatrix;
    const CrowdMemberSettings* m_pSettings;
    void (*m_pfnStartTalk)(void* owner, bool initiator, const Vec3& towardsPartner);
    void (*m_pfnStopTalk)(void* owner); // also when it is silent
    bool (*m_pfnCanTalk)(void* owner);
    void (*m_pfnSetAlarm)(void* owner, bool on);
};

// Bystanders who talk to each other, and take fright together: while NPCs fight, and when the hero casts four
// spells in a row. Times run on the game clock, unscaled. Main thread, or the loading thread while a location
// is loaded.
class CrowdMgr
{
public:
    static void Init();
    static void Shutdown();
    static void Update();
    static void OnPlayerCast();

    // The defaults; with a node, its four keys, a missing one as 0.
    static void ReadSettings(CrowdMemberSettings* settings, const NamedData* node);
    // Refused without an owner or settings.
    static void AddMember(const GDBHandle* handle, const CrowdMemberInterface* member);
    static void RemoveMember(const GDBHandle* handle); // ends its talk; nothing when absent

private:
    static void PairTalkers();
};
