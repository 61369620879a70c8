/*
 * Gives long work a single call that moves the status display, handles waiting messages and
 * reports whether to stop.
 */
#include "appkit/Backgrounder.h"

#include "appkit/Application.h"

#include <utility>

bool g_isCancelled = false;

namespace
{
std::function<void()> s_tick;
}

void Backgrounder::SetTick(std::function<void()> tick)
{
    s_tick = std::move(tick);
}

bool Backgrounder::Pump()
{
    if (s_tick)
        s_tick();
    // Asked again after pumping, as a message handled there may have set it.
    return g_isCancelled || !Application::PumpWaiting() || g_isCancelled;
}
