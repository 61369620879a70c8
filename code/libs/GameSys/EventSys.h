#pragma once

#include <cstdint>

struct GDBHandle;

struct EventSysMessage
{
    std::uint32_t m_kind;
    std::uint32_t m_size; // in bytes, these two words included; the payload follows
};

// Small messages between game objects. Main thread only.
//
// Messages to one receiver arrive in the order in which they were sent. Nothing checks that there is a
// receiver: what nobody reads expires.
class EventSys
{
public:
    static constexpr std::uint32_t MaxMessageSize = 128;

    static void Init();
    static void Shutdown();

    // Ends the frame for all mailboxes. An unread message lasts through the next frame, so a receiver may
    // update before or after its senders.
    static void Update();

    // Copies the message: it may live on the sender's stack. One that is too large is dropped.
    static void Send(const GDBHandle* receiver, const EventSysMessage* message);

    // Takes the oldest message into `out` (MaxMessageSize bytes); false when none is left.
    static bool Receive(const GDBHandle* receiver, void* out);
};
