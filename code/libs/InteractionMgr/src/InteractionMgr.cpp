/*
 * Keeps the list of offers, gives the focus to at most one of them and shows its prompt. In each
 * frame SetHero stores where the hero stands, Update drops a focus that no longer holds and looks
 * for a better offer, and UpdatePrompt brings the screen in line with the prompt that Focus and
 * UnfocusCurrent left. The focus is kept as a handle and looked up at each use, because an offer's
 * callbacks may remove it.
 */
#include "InteractionMgr/InteractionMgr.h"

#include "Base/Log.h"
#include "Base/Utils.h"
#include "GameAudio/Subtitles.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysObj.h"
#include "Region/BaseRegion.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <cfloat>
#include <cstring>
#include <iterator>
#include <utility>

namespace
{
constexpr char PromptScreen[] = "ScreenPrompts_SCN";
constexpr int PromptPriority = 10;

struct TypeInfo
{
    const char* m_pName;
    const char* m_pPrompt;
    const char* m_pSecondPrompt = "";
};
// Indexed by InteractionType, so the rows must keep the order of the enum; the assertion below
// checks just their number.
constexpr TypeInfo Types[] = {
    { "IT_NONE", "<BAD TYPE>", "<BAD TYPE>" },
    { "IT_TALK", "GSBP_talk" },
    { "IT_SKIPTALK", "GSBP_skip" },
    { "IT_COLLECT", "GSBP_collct" },
    { "IT_MAKEPOTION", "GSBP_make_pot" },
    { "IT_CHOOSESPEL", "GSBP_choo_spll" },
    { "IT_SWITCH", "BTN_PLNT_CB", "CHP_5_M07A_CCBP" },
    { "IT_TRADE", "CHP_2_M03A_CEP" },
    { "IT_UNLOCK", "GSBP_unlock" },
    { "IT_CUSTOM", "CUSTOM_PROMPT" },
    { "IT_CASTFINITE", "GSBP_p_cst_Finite" },
    { "IT_EXAMINE", "GSBP_xmn" },
};
static_assert(std::size(Types) == IT_COUNT);

struct Offer
{
    const GDBHandle* m_pOwner;
    Interactable* m_pInteractable;
};

struct Hero
{
    bool m_known = false;
    Vec3 m_position = {};
    Vec3 m_forward = {};
    std::int32_t m_collisionGroup = COLLISION_GROUP_NONE;
    bool m_allowed = false;
};

struct Prompt
{
    InteractionType m_type = IT_NONE;
    const char* m_pCustomText = nullptr;
    bool m_alternate = false;

    const char* GetText() const
    {
        // Without a custom text these two types fall back on the table, like the others.
        if (m_pCustomText && (m_type == IT_CUSTOM || m_type == IT_CASTFINITE))
            return m_pCustomText;
        // A type without a second text gives an empty string here.
        return m_alternate ? Types[m_type].m_pSecondPrompt : Types[m_type].m_pPrompt;
    }
};

PooledList<Offer> s_offers;
GDBHandle s_focus;
Hero s_hero;
Prompt s_prompt;
bool s_promptShown;
char s_shownText[256]; // the screen reads it while it closes, when the offer may be gone

Offer* FindOffer(const GDBHandle& owner)
{
    for (Offer& offer : s_offers)
        if (offer.m_pOwner->m_id == owner.m_id)
            return &offer;
    return nullptr;
}

bool IsInReach(const Interactable& offer, float* distance)
{
    if (!s_hero.m_known)
        LogHook("Position not set before use");
    *distance = Distance(*offer.m_pPosition, s_hero.m_position);
    return offer.m_pRegion ? offer.m_pRegion->ContainsPoint(s_hero.m_position) : *distance <= offer.m_radius;
}

bool HasLineOfSight(const Interactable& offer)
{
    constexpr float EyeHeight = 1.5f;
    constexpr float OfferHeight = 0.5f;
    // The ray runs from the hero's eyes to a little above the offer's position, so that low ground
    // between them does not block it.
    const Vec3 eye = s_hero.m_position + WorldUp * EyeHeight;
    const PhysFilter pastHimself =
        PhysFilter::ExceptGroups(s_hero.m_collisionGroup, s_hero.m_collisionGroup, COLLISION_HERO);
    RayQueryResult hit;
    return !PhysIntersect::RayTest(&hit, eye, *offer.m_pPosition + WorldUp * OfferHeight - eye, CELL_ANY,
                                   PHYS_ANY, pastHimself);
}

bool MayFocus(const Interactable& offer)
{
    return !offer.m_pfnCanFocus || offer.m_pfnCanFocus(offer.m_pOwner);
}

// An offer beats an earlier one only when it is both nearer and better faced.
GDBHandle ChooseOffer()
{
    GDBHandle best;
    float bestDistance = FLT_MAX;
    // The comparison is strict, so an offer exactly behind the hero, facing -1, is never taken;
    // one slightly to the side can be.
    float bestFacing = -1;
    for (const Offer& listed : s_offers)
    {
        const Interactable& offer = *listed.m_pInteractable;
        float distance;
        if (!IsInReach(offer, &distance) || !MayFocus(offer))
            continue;
        const float facing = s_hero.m_forward.Dot((*offer.m_pPosition - s_hero.m_position).Normalized());
        // Talking and trading need the other one in front of the hero; the other types work from
        // behind too.
        if (facing < 0 && (offer.m_type == IT_TALK || offer.m_type == IT_TRADE))
            continue;
        // The order of the list matters. An offer at distance 2 with facing 0.9 keeps its place
        // against a later one at distance 1 with facing 0.5; listed the other way round, the near
        // one stays. Sight comes last, so a ray is cast only for an offer that would win.
        if (distance < bestDistance && facing > bestFacing && HasLineOfSight(offer))
        {
            best = *listed.m_pOwner;
            bestDistance = distance;
            bestFacing = facing;
        }
    }
    return best;
}

void ClosePrompt()
{
    // The flag makes a repeated call harmless.
    if (std::exchange(s_promptShown, false))
        CeFrontEndMgr::CloseScreen(CeFrontEndMgr::FindScreen(PromptScreen));
}
}

void InteractionMgr::Init()
{
    s_offers.Init("InteractionMgr:Interactables_LST", HEAP_MISSION, 64, 32);
    s_focus = {};
    s_hero = {};
    s_prompt = {};
}

void InteractionMgr::Shutdown()
{
    // Needs the list still filled, to find the focused offer and tell it.
    UnfocusCurrent();
    ClosePrompt();
    s_offers.Reset();
}

void InteractionMgr::Register(const GDBHandle* owner, Interactable* offer)
{
    s_offers.PushBack({ owner, offer });
}

void InteractionMgr::Unregister(const GDBHandle* owner)
{
    // A copy, because the callback in UnfocusCurrent may end the owner and its handle with it. For
    // the same reason the offer is looked up only afterwards.
    const GDBHandle handle = *owner;
    if (!s_focus.IsNone() && s_focus.m_id == handle.m_id)
        UnfocusCurrent();
    if (Offer* const offer = FindOffer(handle))
        s_offers.Remove(offer);
}

Interactable* InteractionMgr::FindInteractable(const GDBHandle& owner)
{
    const Offer* const offer = owner.IsNone() ? nullptr : FindOffer(owner);
    return offer ? offer->m_pInteractable : nullptr;
}

InteractionType InteractionMgr::ParseType(const NameKey& name)
{
    for (int type = 0; type < IT_COUNT; ++type)
        if (name == Types[type].m_pName)
            return static_cast<InteractionType>(type);
    return IT_NONE;
}

void InteractionMgr::SetHero(const Vec3& position, const Vec3& forward, const PhysObj* body, bool allowed)
{
    s_hero = { true, position, forward, body ? body->m_collisionGroup : COLLISION_GROUP_NONE, allowed };
}

void InteractionMgr::Update()
{
    // Sight is not tested again: a focus once gained lasts while reach, the offer's consent and
    // the hero's permission do, unless a better offer is found.
    const Interactable* const focused = FindInteractable(s_focus);
    if (float distance;
        !focused || !IsInReach(*focused, &distance) || !MayFocus(*focused) || !s_hero.m_allowed)
        UnfocusCurrent();
    if (!s_hero.m_allowed)
        return;

    // The same offer again is left alone, so its focus callback runs once and not in every frame.
    if (const GDBHandle best = ChooseOffer(); !best.IsNone() && best.m_id != s_focus.m_id)
    {
        UnfocusCurrent();
        Focus(best);
    }
    // Asked in every frame, since the answer may change while the focus stays. It has to follow
    // Focus, which resets the flag.
    if (const Interactable* const offer = FindInteractable(s_focus))
        s_prompt.m_alternate = offer->m_pfnIsAvailable && offer->m_pfnIsAvailable(offer->m_pOwner);
}

bool InteractionMgr::HasUsableFocus()
{
    const Interactable* const offer = FindInteractable(s_focus);
    return offer && offer->m_type != IT_NONE;
}

void InteractionMgr::ActivateCurrent()
{
    const Interactable* const offer = FindInteractable(s_focus);
    if (!offer)
        UnfocusCurrent();
    else if (offer->m_pfnOnActivate)
        offer->m_pfnOnActivate(offer->m_pOwner);
}

void InteractionMgr::Focus(const GDBHandle& handle)
{
    // Any callback may end the owner, so the offer is looked up anew after each.
    const GDBHandle owner = handle;
    const Interactable* offer = FindInteractable(owner);
    if (!offer || owner.m_id == s_focus.m_id || !MayFocus(*offer))
        return;
    UnfocusCurrent();
    if ((offer = FindInteractable(owner)) && offer->m_pfnOnFocus)
        offer->m_pfnOnFocus(offer->m_pOwner);
    // The focus is set only after the callback. An owner that ended in it never gets the focus,
    // and so no unfocus call either.
    if ((offer = FindInteractable(owner)))
    {
        s_focus = owner;
        s_prompt = { offer->m_type, offer->m_pCustomPrompt };
    }
}

void InteractionMgr::UnfocusCurrent()
{
    // The focus is cleared before the callback runs, so an owner that unregisters in it does not
    // come here a second time.
    const Interactable* const offer = FindInteractable(std::exchange(s_focus, {}));
    s_prompt = {};
    if (offer && offer->m_pfnOnUnfocus)
        offer->m_pfnOnUnfocus(offer->m_pOwner);
}

const GDBHandle& InteractionMgr::GetFocus()
{
    return s_focus;
}

void InteractionMgr::UpdatePrompt()
{
    // Subtitles only hide the prompt: s_prompt stays, and the text returns when they end.
    if (Subtitles::IsShown() || s_prompt.m_type == IT_NONE)
        return ClosePrompt();
    const char* const text = s_prompt.GetText();
    // Compares as much as the buffer holds, 255 characters; a longer text would otherwise look new
    // in every frame.
    if (s_promptShown && strncmp(text, s_shownText, sizeof s_shownText - 1) == 0)
        return;

    s_promptShown = true;
    // The copy comes first, because the screen is given this buffer and not the offer's own text.
    CopyText(s_shownText, text);
    CeScreen* const screen = CeFrontEndMgr::FindScreen(PromptScreen);
    CeFrontEndMgr::SetScreenString(screen, "Objective", s_shownText, true);
    CeFrontEndMgr::DisplayScreen(screen, PromptPriority);
}

const char* InteractionMgr::GetPromptText()
{
    return s_promptShown ? s_shownText : nullptr;
}
