#pragma once

#include <memory>
#include <vector>

class Attachable;

// What happens to a window and can set off its attachments; the bits of an event mask.
struct WindowEvent
{
    static constexpr unsigned Attached = 0x01; // only to the attachment that is being hung on
    static constexpr unsigned Destroyed = 0x02;
    static constexpr unsigned PageShown = 0x04;
    static constexpr unsigned PageLeft = 0x08;
    static constexpr unsigned Changed = 0x10;
    static constexpr unsigned SendingFailed = 0x20;
    static constexpr unsigned Registered = 0x40;
    static constexpr unsigned Validating = 0x80;
};

// Behaviour that the page script defines under a name and hangs on windows.
class Attachment
{
public:
    virtual ~Attachment() = default;

    // False vetoes the event.
    virtual bool ExecuteSelf(Attachable& source, unsigned event) = 0;
};

// The base of every window of the wizard.
class Attachable
{
public:
    Attachable() = default;
    Attachable(const Attachable&) = delete;
    Attachable& operator=(const Attachable&) = delete;
    virtual ~Attachable();

    void Attach(const std::shared_ptr<Attachment>& attachment, unsigned eventMask);

    // Runs the attachments for the event in their order, up to the first veto (then false).
    bool FireEvent(unsigned event);

private:
    struct Entry
    {
        unsigned m_eventMask;
        std::weak_ptr<Attachment> m_pAttachment; // gone when its name was defined anew
    };
    std::vector<Entry> m_entries;
};
