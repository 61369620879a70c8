/*
 * Measures the ticks the graphics processor spends between Begin and End of a timer, without
 * making the program wait for them. The timestamp queries form a ring of five rows, one per frame:
 * Begin and End issue into the current row, and Collect moves on to the next one, which is the
 * oldest, and reads it just before it is issued again. After frames 0 to 4 have filled rows 0 to
 * 4, Collect returns to row 0 and reads frame 0.
 */
#include "RenderMgr/src/RenderMgrLocal.h"

#include <d3d9.h>

namespace
{
constexpr int FrameCount = 5;

bool s_enabled;
int s_frame;
std::int32_t s_queries[FrameCount][GPU_TIMER_COUNT][2]; // begin and end; -1: none
std::uint64_t s_durations[GPU_TIMER_COUNT];

IDirect3DQuery9* GetQuery(RenderGpuTimer timer, int end)
{
    // The flag is tested first because the table is all zeros before Init, and 0 would pass for a
    // slot.
    const std::int32_t slot = s_enabled ? s_queries[s_frame][timer][end] : -1;
    return slot == -1 ? nullptr : Gfx::GetTimestampQuery(slot);
}

void Issue(RenderGpuTimer timer, int end)
{
    // A timestamp has no beginning of its own, so both ends of a timer are separate queries issued
    // with D3DISSUE_END.
    if (IDirect3DQuery9* query = GetQuery(timer, end))
        query->Issue(D3DISSUE_END);
}

// 0 while the result is not there.
std::uint64_t Read(RenderGpuTimer timer, int end)
{
    std::uint64_t time = 0;
    IDirect3DQuery9* const query = GetQuery(timer, end);
    // Without the flush flag GetData returns at once, and with S_FALSE while the result is
    // outstanding.
    return query && query->GetData(&time, sizeof time, 0) == S_OK ? time : 0;
}
}

void RenderMgrGpuTimers::Init()
{
    s_enabled = Gfx::GetTimestampFrequency() != 0;
    s_frame = 0;
    for (auto& frame : s_queries)
        for (auto& timer : frame)
            for (std::int32_t& query : timer)
                query = s_enabled ? Gfx::CreateTimestampQuery() : -1;
}

void RenderMgrGpuTimers::Term()
{
    for (auto& frame : s_queries)
        for (auto& timer : frame)
            for (std::int32_t& query : timer)
                if (query != -1)
                    Gfx::ReleaseTimestampQuery(query);
    // The table keeps its old slots, and the cleared flag stops GetQuery from handing them out.
    s_enabled = false;
}

void RenderMgrGpuTimers::Begin(RenderGpuTimer timer)
{
    Issue(timer, 0);
}

void RenderMgrGpuTimers::End(RenderGpuTimer timer)
{
    Issue(timer, 1);
}

void RenderMgrGpuTimers::Collect()
{
    s_frame = (s_frame + 1) % FrameCount;
    for (int i = 0; i < GPU_TIMER_COUNT; ++i)
    {
        const auto timer = static_cast<RenderGpuTimer>(i);
        const std::uint64_t begin = Read(timer, 0);
        const std::uint64_t end = Read(timer, 1);
        // A pass that this frame left out keeps the times of an earlier one.
        s_durations[i] = begin && end > begin ? end - begin : 0;
    }
}

std::uint64_t RenderMgrGpuTimers::GetDuration(RenderGpuTimer timer)
{
    return s_durations[timer];
}
