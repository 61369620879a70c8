#pragma once

struct NamedData;

// Music, dialogue and sounds that follow the state of the mission. Lives as long as the mission's heap. Main
// thread, or the loading thread while a location is loaded.
class MissionStateTrigger
{
public:
    static void Init();
    static void Shutdown();
    static void Update();

    static void Read(const NamedData& node); // keeps the node's texts
};
