#include "registration/fields/Attachment.h"

Attachable::~Attachable()
{
    while (!m_entries.empty())
    {
        const Entry entry = m_entries.back();
        m_entries.pop_back();
        const std::shared_ptr<Attachment> attachment = entry.m_pAttachment.lock();
        if (attachment && (entry.m_eventMask & WindowEvent::Destroyed))
            attachment->ExecuteSelf(*this, WindowEvent::Destroyed);
    }
}

void Attachable::Attach(const std::shared_ptr<Attachment>& attachment, unsigned eventMask)
{
    std::erase_if(m_entries, [](const Entry& entry) { return entry.m_pAttachment.expired(); });
    m_entries.push_back({ eventMask, attachment });
    if (eventMask & WindowEvent::Attached)
        attachment->ExecuteSelf(*this, WindowEvent::Attached);
}

bool Attachable::FireEvent(unsigned event)
{
    // A copy: an attachment may hang others on this window meanwhile.
    for (const Entry& entry : std::vector(m_entries))
    {
        const std::shared_ptr<Attachment> attachment = entry.m_pAttachment.lock();
        if (attachment && (entry.m_eventMask & event) && !attachment->ExecuteSelf(*this, event))
            return false;
    }
    return true;
}
