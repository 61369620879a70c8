#pragma once

// The steps of the story, which MissionMgr walks.
class StoryFlow
{
public:
    static void Init();
    static void Shutdown();
};
