#pragma once

// Music and sounds that follow the state of the mission.
class MissionStateTrigger
{
public:
    static void Init();
    static void Shutdown();
    static void Update();
};
