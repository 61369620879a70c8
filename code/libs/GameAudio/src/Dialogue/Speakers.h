#pragma once

#include "GameAudio/DialogueController.h"

// The entities that take part in dialogue, and what their bodies do while they speak. They are known by their
// id; one that is not registered, or is gone, does nothing.
class Speakers
{
public:
    static void Init();
    static void Shutdown();

    static void Add(const GDBHandle* handle, DialogueEntityCallbacks* callbacks);
    static void Remove(std::uint32_t speaker);
    static DialogueEntityCallbacks* FindCallbacks(std::uint32_t speaker); // null when it is not registered
    static const GDBHandle* FindHandle(std::uint32_t speaker);            // the same
    static const GDBHandle* FindActor(const NameKey& actorName);          // the same

    // Once each for a dialogue, or for a line of a scripted one.
    static void StartTalking(std::uint32_t speaker);
    static void EndTalking();
    static void LookAtPlayer(); // who has started talking

    static void SetLipFlap(bool on);
    static void StartLips(std::uint32_t speaker); // unless lip-flap is off
    static void StopLips(std::uint32_t speaker);
    // Starts and stops the lips with the pauses of the speech.
    static void FollowVoiceLevel(std::uint32_t speaker);
};
