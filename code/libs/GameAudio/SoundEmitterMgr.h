#pragma once

class SoundEmitterMgr
{
public:
    static void Init();
    static void Reset();
    static void Update();
};

// The shared noises of creatures that come in numbers.
class CreatureGroupSFXMgr
{
public:
    static void Init();
    static void Update();
};
