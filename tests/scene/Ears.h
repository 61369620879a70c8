#pragma once

#include "tests/support/Recording.h"

#include <set>
#include <string>

// What a game in a scene sounds like. Its sound engine has no thread and no device: each frame pulls the mix
// of its own length, so sounds take game frames and not real time. Tests use it through Scene.
namespace Ears
{
void Listen(int milliseconds); // after a frame
void Clear();

int CountPosts(const char* event);
const Recording& GetRecording();
// What goes on until somebody ends it: the events of the loops that play, and the buses that are paused or
// muted. For comparing one moment with another.
std::multiset<std::string> GetLastingSounds();
}
