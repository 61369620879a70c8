// Bodies for what others call already, until the spawners are here.
#include "Entity/Spawner2.h"

bool Spawner2Wave::AreAllMembersHealthZero() const
{
    return false;
}
bool Spawner2::IsFinished() const
{
    return m_finished;
}
