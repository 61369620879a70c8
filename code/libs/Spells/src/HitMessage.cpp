/*
 * Takes messages from a receiver's mailbox until one is a hit, copies that out, and drops the
 * other kinds that came before it.
 */
#include "Spells/HitMessage.h"

#include <cstddef>

bool ReceiveHit(const GDBHandle* receiver, HitMessage* out)
{
    // Any kind of message may arrive, so the buffer has the largest size.
    alignas(HitMessage) std::byte bytes[EventSys::MaxMessageSize];
    const HitMessage* const message = reinterpret_cast<const HitMessage*>(bytes);
    while (EventSys::Receive(receiver, bytes))
        if (message->m_kind == MESSAGE_HIT)
        {
            *out = *message;
            return true;
        }
    return false;
}
