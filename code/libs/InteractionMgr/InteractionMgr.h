#pragma once

#include "InteractionMgr/Interactable.h"

struct GDBHandle;
struct NameKey;
struct PhysObj;

// What the hero can do here, and the prompt that says so. Of the offers in his reach and sight one has the
// focus. Main thread, or the loading thread while a location is loaded.
class InteractionMgr
{
public:
    static void Init();
    static void Shutdown();

    // One offer an entity. Handle and offer stay where they are until Unregister.
    static void Register(const GDBHandle* owner, Interactable* offer);
    static void Unregister(const GDBHandle* owner);                // nothing when it offers nothing
    static Interactable* FindInteractable(const GDBHandle& owner); // null then
    static InteractionType ParseType(const NameKey& name);         // IT_NONE for an unknown one

    // The hero calls these two in every frame, and the next two when his button is pressed.
    static void SetHero(const Vec3& position, const Vec3& forward, const PhysObj* body, bool allowed);
    static void Update();
    static bool HasUsableFocus(); // on an offer that is not of IT_NONE
    static void ActivateCurrent();

    static void Focus(const GDBHandle& owner); // unless its offer refuses
    static void UnfocusCurrent();
    static const GDBHandle& GetFocus();

    static void UpdatePrompt();         // once a frame
    static const char* GetPromptText(); // the text id; null while no prompt is shown
};
