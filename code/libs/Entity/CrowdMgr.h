#pragma once

// Bystanders who talk to each other and take fright together.
class CrowdMgr
{
public:
    static void Init();
    static void Shutdown();
    static void Update();
    static void OnPlayerCast();
};
