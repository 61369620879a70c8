/*
 * Connects the engine's files with the host's IO. The host sets a resolver and fills up to four
 * device places; File::Open asks the resolver for a description, and the device named in it serves
 * all further calls on that file. The scheduler setting of the device decides which way of reading
 * applies: Read for blocking devices, BeginRead with a callback for the others.
 */
#include "File.h"

#include "BankLoads.h"

#include <iterator>

using namespace AK::Internal;
using namespace AK::StreamMgr;

namespace
{
struct Device
{
    IAkLowLevelIOHook* m_pHook; // null: the place is free
    AkDeviceSettings m_settings;
};

// They change only while the engine does not run.
bool s_created;
IAkFileLocationResolver* s_pResolver;
Device s_devices[4];

// Null for an id out of range as well as for a free place.
Device* FindDevice(AkDeviceID id)
{
    return id < std::size(s_devices) && s_devices[id].m_pHook ? &s_devices[id] : nullptr;
}
}

void AK::StreamMgr::GetDefaultSettings(AkStreamMgrSettings& settings)
{
    settings = { .m_memorySize = 64 << 10 };
}

void AK::StreamMgr::GetDefaultDeviceSettings(AkDeviceSettings& settings)
{
    settings = { .m_ioMemorySize = 2 << 20,
                 .m_granularity = 64 << 10,
                 .m_scheduler = AK_SCHEDULER_BLOCKING,
                 .m_maxConcurrentIO = 8 };
}

bool AK::StreamMgr::Create(const AkStreamMgrSettings&)
{
    s_created = true;
    return true;
}

void AK::StreamMgr::Destroy()
{
    // Frees the buffer of a read that was abandoned, so the host's device must be done with it
    // before this call.
    FreeAbandonedLoad();
    s_created = false;
    s_pResolver = nullptr;
    for (Device& device : s_devices)
        device = {};
}

void AK::StreamMgr::SetFileLocationResolver(IAkFileLocationResolver* resolver)
{
    s_pResolver = resolver;
}

IAkFileLocationResolver* AK::StreamMgr::GetFileLocationResolver()
{
    return s_pResolver;
}

AkDeviceID AK::StreamMgr::CreateDevice(const AkDeviceSettings& settings, IAkLowLevelIOHook* hook)
{
    if (!s_created || !hook || settings.m_granularity == 0)
        return AK_INVALID_DEVICE_ID;
    // The first free place is taken, so ids are used again: after device 1 of 0, 1 and 2 is
    // destroyed, the next one gets 1.
    for (AkDeviceID id = 0; id < std::size(s_devices); ++id)
        if (!s_devices[id].m_pHook)
        {
            s_devices[id] = { hook, settings };
            return id;
        }
    return AK_INVALID_DEVICE_ID;
}

AKRESULT AK::StreamMgr::DestroyDevice(AkDeviceID id)
{
    Device* const device = FindDevice(id);
    if (!device)
        return AK_Fail;
    *device = {};
    return AK_Success;
}

AKRESULT File::Open(AkFileID id, const AkFileSystemFlags& flags)
{
    if (!s_pResolver)
        return AK_Fail;
    bool syncOpen = true;
    const AKRESULT result = s_pResolver->Open(id, AK_OpenModeRead, &flags, syncOpen, m_description);
    if (result != AK_Success)
        return result;
    const Device* const device = FindDevice(m_description.m_device);
    if (!device)
        return AK_Fail;
    // Set before the size is checked, so that Close reaches the device if the size is refused.
    m_pDevice = device->m_pHook;
    m_granularity = device->m_settings.m_granularity;
    m_isDeferred = device->m_settings.m_scheduler != AK_SCHEDULER_BLOCKING;
    // The size must be in this range to fit the 32-bit sizes used for buffers and reads.
    if (m_description.m_fileSize < 0 || m_description.m_fileSize > INT32_MAX)
    {
        Close();
        return AK_Fail;
    }
    return AK_Success;
}

void File::Close()
{
    // Does nothing without a device, so closing twice or after a failed Open is allowed.
    if (m_pDevice)
        m_pDevice->Close(m_description);
    m_pDevice = nullptr;
}

std::uint64_t File::GetPosition(std::uint32_t offset)
{
    // Widened before the multiplication, which could overflow 32 bits. Sector 3 with blocks of
    // 2048 bytes and offset 100 gives 6244.
    return std::uint64_t(m_description.m_sector) * m_pDevice->GetBlockSize(m_description) + offset;
}

bool File::Read(std::uint32_t offset, void* buffer, std::uint32_t size)
{
    // The cast holds only for a blocking device, so the flag is tested first; a deferred one makes
    // the read fail.
    return !m_isDeferred && static_cast<IAkIOHookBlocking*>(m_pDevice)->Read(
                                m_description, buffer, { GetPosition(offset), size }) == AK_Success;
}

// Reads the whole file, and only on a deferred device. True means that the read was accepted; the
// transfer's callback tells how it ended.
bool File::BeginRead(AkAsyncIOTransferInfo& transfer)
{
    transfer.m_filePosition = GetPosition(0);
    transfer.m_requestedSize = GetSize();
    return static_cast<IAkIOHookDeferred*>(m_pDevice)->Read(m_description, transfer) == AK_Success;
}

// Needs the file still open, since Close forgets the device.
void File::CancelRead(AkAsyncIOTransferInfo& transfer)
{
    static_cast<IAkIOHookDeferred*>(m_pDevice)->Cancel(m_description, transfer, true);
}
