/*
 * Lets members of a crowd stop in pairs to talk, and alarms all of them while there is a fight or
 * when the player casts too often. Each update sorts the members by their distance from the
 * origin, so that the searches for partners and for talking neighbours can stop early. Talks whose
 * time is over end in the same pass, and the alarm is looked at after it. Members are reached
 * through the handle, interface and settings that their owners keep, so these must last until
 * RemoveMember.
 */
#include "Entity/CrowdMgr.h"

#include "GameDB/GameDB.h"
#include "GameDB/NamedData.h"
#include "GameSys/GameTimer.h"
#include "Npc/FriendMgr.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float CalmingSeconds = 6;
constexpr float CastMemorySeconds = 4;
constexpr int HarmlessCasts = 3;
constexpr float NotRunning = -1;

struct CrowdMember
{
    const GDBHandle* m_pHandle;
    const CrowdMemberInterface* m_pInterface;
    // Null while he does not talk. It is set on both sides of a pair, or on neither.
    CrowdMember* m_pPartner;
    float m_talkEnd;  // of the present or the last one
    float m_distance; // from the origin: those who stand together lie near each other in its order

    const CrowdMemberSettings& GetSettings() const { return *m_pInterface->m_pSettings; }
    Vec3 GetPosition() const { return m_pInterface->m_pWorldMatrix->GetTranslation(); }
};

PooledList<CrowdMember> s_members; // sorted by distance in each update
bool s_alarmed;
float s_alarmEnd;
int s_casts;
float s_castsForgotten;

int CompareDistances(const CrowdMember& a, const CrowdMember& b)
{
    // Taking the difference as an int would make 0.4 and 0.9 equal.
    return (a.m_distance > b.m_distance) - (a.m_distance < b.m_distance);
}

void SetAlarm(bool on)
{
    for (const CrowdMember& member : s_members)
        member.m_pInterface->m_pfnSetAlarm(member.m_pInterface->m_pOwner, on);
    s_alarmed = on;
    // Any change stops the countdown, so a further cast during the alarm makes the calming begin
    // anew.
    s_alarmEnd = NotRunning;
}

void EndTalk(CrowdMember& member)
{
    // The list holds both pointers before the first round clears m_pPartner, so the partner is not
    // lost. Without a partner, only the member himself is told to stop.
    for (CrowdMember* talker : { &member, member.m_pPartner })
        if (talker)
        {
            talker->m_pInterface->m_pfnStopTalk(talker->m_pInterface->m_pOwner);
            talker->m_pPartner = nullptr;
        }
}

void StartTalk(CrowdMember& member, CrowdMember& partner, bool initiator, float end)
{
    const Vec3 way = partner.GetPosition() - member.GetPosition();
    // Two on the same spot have no direction between them, and a zero vector cannot be normalised.
    member.m_pInterface->m_pfnStartTalk(member.m_pInterface->m_pOwner, initiator,
                                        way.IsZero() ? way : way.Normalized());
    member.m_pPartner = &partner;
    member.m_talkEnd = end;
}

bool IsAvailable(const CrowdMember& member)
{
    const CrowdMemberSettings& settings = member.GetSettings();
    // The chance is rolled last and anew in each call, so it is one for each attempt and not for
    // each meeting.
    return settings.m_stopAndTalk && member.m_talkEnd + settings.m_restTime <= UnscaledNow() &&
           member.m_pInterface->m_pfnCanTalk(member.m_pInterface->m_pOwner) &&
           RandChance(settings.m_chanceOfTalking);
}

bool IsNeighbourTalking(CrowdMember* member)
{
    // The list is sorted, so each walk may end at the first one outside the window. With a window
    // of 2, a member at 10 looks at those from 8 to 12.
    const auto isNeighbour = [member](const CrowdMember* other)
    {
        return other &&
               std::fabs(other->m_distance - member->m_distance) <= member->GetSettings().m_neighbourWindow;
    };
    for (CrowdMember* other = member; isNeighbour(other); other = s_members.GetPrevious(other))
        if (other->m_pPartner)
            return true;
    for (CrowdMember* other = member; isNeighbour(other); other = s_members.GetNext(other))
        if (other->m_pPartner)
            return true;
    return false;
}

// What both can agree to.
CrowdMemberSettings GetCommonTerms(const CrowdMemberSettings& a, const CrowdMemberSettings& b)
{
    // The terms may contradict each other: distances of 2 to 5 and of 6 to 9 give a minimum of 6
    // and a maximum of 5, which LookForPartner turns down. A negative facing angle wins over any
    // other, and switches the test off for both.
    return { .m_talkDistanceMin = std::max(a.m_talkDistanceMin, b.m_talkDistanceMin),
             .m_talkDistanceMax = std::min(a.m_talkDistanceMax, b.m_talkDistanceMax),
             .m_facingAngle = std::min(a.m_facingAngle, b.m_facingAngle),
             .m_talkTimeMin = std::max(a.m_talkTimeMin, b.m_talkTimeMin),
             .m_talkTimeMax = std::min(a.m_talkTimeMax, b.m_talkTimeMax) };
}

bool StandsRight(const CrowdMember& member, const CrowdMember& other, const CrowdMemberSettings& terms)
{
    const Vec3 way = other.GetPosition() - member.GetPosition();
    const float distance = way.Length();
    // The dot product is the distance times the cosine, so nothing is divided: at 60 degrees and a
    // distance of 2 it must exceed 1. Two on the same spot fail, unless the angle is negative.
    const bool faces =
        terms.m_facingAngle < 0 || way.Dot(member.m_pInterface->m_pWorldMatrix->GetRow(2)) >
                                       distance * std::cos(terms.m_facingAngle * DegreesToRadians);
    return faces && distance >= terms.m_talkDistanceMin && distance <= terms.m_talkDistanceMax;
}

void LookForPartner(CrowdMember& member)
{
    // Those before him in the order have had their own turn in this pass.
    for (CrowdMember* other = s_members.GetNext(&member); other; other = s_members.GetNext(other))
    {
        if (other->m_pPartner)
            continue;
        // Two members are at least as far apart as their distances from the origin differ. With a
        // maximum of 3, a member at 10 can stop at one who is at 13, since all later ones are
        // further still. The reverse does not hold, so StandsRight measures the real way.
        if (other->m_distance - member.m_distance >= member.GetSettings().m_talkDistanceMax)
            return;
        const CrowdMemberSettings terms = GetCommonTerms(member.GetSettings(), other->GetSettings());
        if (!IsAvailable(*other) || terms.m_talkDistanceMin > terms.m_talkDistanceMax ||
            terms.m_talkTimeMin > terms.m_talkTimeMax)
            continue;
        // This gives up the search for this update, not just the one candidate.
        if (IsNeighbourTalking(other))
            return;
        if (!StandsRight(member, *other, terms))
            continue;
        // Both get the same end, and whichever is reached first after it ends the talk for the
        // two.
        const float end = UnscaledNow() + RandFloat(terms.m_talkTimeMin, terms.m_talkTimeMax);
        StartTalk(member, *other, true, end);
        StartTalk(*other, member, false, end);
        return;
    }
}

// A negative s_alarmEnd means that no countdown runs. If a fight ends at 100, the countdown is set
// to 106 and the alarm goes off in the first update past that; a new fight at 103 cancels it. An
// alarm raised by casts alone starts its countdown in the next update.
void UpdateAlarm(bool isFightOn)
{
    if (!s_alarmed)
    {
        if (isFightOn)
            SetAlarm(true);
        if (UnscaledNow() > s_castsForgotten)
            s_casts = 0;
    }
    else if (isFightOn)
        s_alarmEnd = NotRunning;
    else if (s_alarmEnd < 0)
        s_alarmEnd = UnscaledNow() + CalmingSeconds;
    else if (UnscaledNow() > s_alarmEnd)
    {
        SetAlarm(false);
        s_casts = 0;
    }
}
}

void CrowdMgr::Init()
{
    s_members.Init("CrowdMgr:m_lstMembers", HEAP_MAIN, 64, 32);
    s_alarmed = false;
    s_casts = 0;
    s_alarmEnd = s_castsForgotten = NotRunning;
}

void CrowdMgr::Shutdown()
{
    s_members.Reset();
}

void CrowdMgr::ReadSettings(CrowdMemberSettings* settings, const NamedData* node)
{
    *settings = {};
    if (!node)
        return;
    settings->m_chanceOfTalking = node->GetFloat("RandChanceOfTalking");
    settings->m_talkTimeMin = node->GetFloat("RandTalkTimeMin");
    settings->m_talkTimeMax = node->GetFloat("RandTalkTimeMax");
    settings->m_stopAndTalk = node->StringEquals("StopAndTalk", "Yes");
}

void CrowdMgr::AddMember(const GDBHandle* handle, const CrowdMemberInterface* member)
{
    if (!member || !member->m_pOwner || !member->m_pSettings)
        return;
    // The end of his last talk is set so that his rest is over at time 0: -30 + 30. He may talk at
    // once.
    s_members.PushBack({ handle, member, nullptr, -member->m_pSettings->m_restTime });
    if (s_alarmed)
        member->m_pfnSetAlarm(member->m_pOwner, true);
}

void CrowdMgr::RemoveMember(const GDBHandle* handle)
{
    for (CrowdMember& member : s_members)
        if (member.m_pHandle->m_id == handle->m_id)
        {
            // This must come before the removal, or the partner would keep a pointer to a member
            // who is gone.
            EndTalk(member);
            s_members.Remove(&member);
            return;
        }
}

void CrowdMgr::Update()
{
    PairTalkers();
    UpdateAlarm(FriendMgr::CountNPCs() > 0);
}

void CrowdMgr::OnPlayerCast()
{
    // Each cast renews the memory of those before it. Casts at 0, 3, 6 and 9 seconds count
    // together, and the fourth raises the alarm.
    s_castsForgotten = UnscaledNow() + CastMemorySeconds;
    if (++s_casts > HarmlessCasts)
        SetAlarm(true);
}

void CrowdMgr::PairTalkers()
{
    // Nobody can be left talking here, since RemoveMember ends the talk of the one who stays.
    if (s_members.GetCount() < 2)
        return;
    for (CrowdMember& member : s_members)
        member.m_distance = member.GetPosition().Length();
    s_members.Sort<CompareDistances>();

    for (CrowdMember& member : s_members)
    {
        if (member.m_pPartner)
        {
            if (UnscaledNow() > member.m_talkEnd)
                EndTalk(member);
        }
        else if (IsAvailable(member) && !IsNeighbourTalking(&member))
            LookForPartner(member);
    }
}
