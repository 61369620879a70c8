#pragma once

#include "GameDB/GameDB.h"

// What a debug picture shows: while one of these lives, the game's debug views are on.
class DebugView
{
public:
    // Of one entity, or of all, with the regions and the logic scripts.
    explicit DebugView(const GDBHandle& entity);
    ~DebugView();

    void Draw(); // before each frame

    static void ForgetNames(); // that were looked for in vain

private:
    void DrawEntities();

    const GDBHandle m_entity;
};
