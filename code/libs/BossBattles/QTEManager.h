#pragma once

#include "GameDB/EntityRef.h"

#include <cstdint>

class NameTable;
struct CeMovie;
struct CeScreen;
struct QTEDescription;
struct SlowMotionControl;

enum class QTEResult
{
    None,
    Success,
    Failed,
};

struct QTEState
{
    enum State
    {
        IDLE,
        RUNNING,  // until the end of its window, also with a result
        COMPLETE, // until its movie ends
    };

    State m_state;
    QTEResult m_result;
    const QTEDescription* m_pDescription;
    int m_pressesDone;
    const char* m_pName;
    CeScreen* m_pScreen; // the prompt, while it is this event's
    const CeMovie* m_pOwner;
    EntityRef<SlowMotionControl> m_slowMotion;
    bool m_isSecondTurn; // of two buttons
};

// Quick-time events: buttons to press while a movie runs. Its tracks drive them. Main thread only.
class QTEManager
{
public:
    static constexpr int MaxEvents = 16;

    static void Init(); // after the front end

    // Starts, steps or ends the description's event, by the time. Null before its start, or without room.
    static QTEState* Update(const QTEDescription* description, float time, float windowStart, float windowEnd,
                            const NameTable& names, const CeMovie* owner);
    static void CancelOwner(const CeMovie* owner);

    static const QTEState* FindByName(const char* name); // null when none of that name is under way
    static bool IsAnyActive();

    static inline bool DebugDisplay; // a tweak
    static void DebugDraw();         // nothing while that is off
};

// Whether an event ran when the main loop last looked.
extern bool g_qteActive;
