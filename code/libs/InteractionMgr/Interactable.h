#pragma once

#include <cstdint>

struct BaseRegion;
struct Vec3;

enum InteractionType : std::int32_t
{
    IT_NONE, // takes the focus, but shows nothing and cannot be used
    IT_TALK,
    IT_SKIPTALK,
    IT_COLLECT,
    IT_MAKEPOTION,
    IT_CHOOSESPEL,
    IT_SWITCH,
    IT_TRADE,
    IT_UNLOCK,
    IT_CUSTOM,
    IT_CASTFINITE,
    IT_EXAMINE,
    IT_COUNT,
};

// What an entity offers the hero, in that entity's record. Any callback may be null, and may end the owner.
struct Interactable
{
    InteractionType m_type = IT_NONE;
    void* m_pOwner = nullptr; // handed to every callback
    const Vec3* m_pPosition = nullptr;
    float m_radius = 0;
    const BaseRegion* m_pRegion = nullptr; // if any, the hero must stand in it, whatever the radius
    const char* m_pCustomPrompt = nullptr; // a text id, for IT_CUSTOM and IT_CASTFINITE

    void (*m_pfnOnFocus)(void* owner) = nullptr;
    void (*m_pfnOnUnfocus)(void* owner) = nullptr;
    void (*m_pfnOnActivate)(void* owner) = nullptr;
    bool (*m_pfnCanFocus)(void* owner) = nullptr;
    bool (*m_pfnIsAvailable)(void* owner) = nullptr; // true: the prompt shows its type's second text
};
