/*
 * Brings banks into the engine and takes them out again, either on the calling thread or through a
 * queue that the worker serves in order. A load runs in steps: Begin opens the file, charges the
 * pool and starts the read; Finish checks the bytes and installs the bank. The lock is taken only
 * for the short looks at the engine between those steps, not during file IO. A queued request
 * stays at the front of m_bankRequests until it is done, then moves to m_bankNotices with its
 * result. One queued load at a time is under way, and it survives between calls of
 * AdvanceBankRequests in s_queuedLoad.
 */
#include "BankLoads.h"

#include "Engine.h"
#include "Monitor.h"

#include <algorithm>

using namespace AK::Internal;

namespace
{
auto FindLoaded(Engine& engine, AkUniqueID id)
{
    return std::ranges::find(engine.m_banks, id,
                             [](const LoadedBank& loaded) { return loaded.m_pBank->GetId(); });
}

// One bank on its way from its file into the engine. Never under the engine's lock.
class BankLoad
{
public:
    BankLoad(AkUniqueID id, AkMemPoolId pool) : m_id(id), m_pool(pool) {}
    ~BankLoad()
    {
        // A charge is left here only when no installed bank has taken it over, so a refused or
        // abandoned load gives its room back.
        if (m_charge > 0)
            RefundPool(m_pool, m_charge);
    }

    // Returns nothing: a failure is kept in m_result or m_wasRead, and Finish turns it into the
    // result. So Finish follows in either case.
    void Begin(bool isSynchronous)
    {
        m_result = Open(isSynchronous);
        if (m_result != AK_Success)
            return;
        if (isSynchronous || !m_file.IsDeferred())
        {
            m_wasRead = m_file.Read(0, m_pBank->GetBuffer(), m_file.GetSize());
            return;
        }
        m_transfer.m_pBuffer = m_pBank->GetBuffer();
        // The device's callback finds the load by this address, so the object must not move or go
        // while the read is under way.
        m_transfer.m_pCookie = this;
        m_transfer.m_pfnCallback = [](AkAsyncIOTransferInfo* transfer, AKRESULT result)
        {
            BankLoad* const load = static_cast<BankLoad*>(transfer->m_pCookie);
            // Written before m_isReading is cleared: whoever sees that flag false may then read
            // m_wasRead.
            load->m_wasRead = result == AK_Success;
            load->m_isReading = false;
        };
        // Set before the read begins, because the callback may run before BeginRead returns. Set
        // afterwards, it would overwrite the callback's false, and the load would wait forever.
        m_isReading = true;
        if (!m_file.BeginRead(m_transfer))
            m_isReading = false;
    }

    bool IsReading() const { return m_isReading; }

    // Only when IsReading() is false, since the buffer is examined here. The file is closed on
    // each path, also after a failed Open.
    AKRESULT Finish()
    {
        m_file.Close();
        if (m_result != AK_Success)
            return m_result;
        if (const char* const damage = m_wasRead ? m_pBank->FindDamage() : "it cannot be read")
            return Refuse(AK_InvalidFile, damage);
        return WithEngine(AK_Fail, [&](Engine& engine) { return Install(engine); });
    }

    // Cancels before closing, because the cancellation needs the open file. The object itself
    // stays, with the buffer and the transfer that the device may still use.
    void Abandon()
    {
        if (m_isReading)
            m_file.CancelRead(m_transfer);
        m_file.Close();
    }

private:
    AKRESULT Refuse(AKRESULT result, const char* reason) const
    {
        ReportError(AK_Fail, AK_INVALID_GAME_OBJECT, "Bank %u.bnk is refused: %s", m_id, reason);
        return result;
    }

    AKRESULT Open(bool isSynchronous)
    {
        // Spares the file IO for a bank that is already there. The lock is released afterwards, so
        // Install has to look again.
        const auto isNew = [&](Engine& engine)
        { return FindLoaded(engine, m_id) == engine.m_banks.end() ? AK_Success : AK_BankAlreadyLoaded; };
        if (const AKRESULT result = WithEngine(AK_Fail, isNew); result != AK_Success)
            return result;

        AkFileSystemFlags flags = { .m_codec = AKCODECID_BANK,
                                    .m_isLanguageSpecific = true,
                                    .m_isAutomaticStream = isSynchronous };
        if (m_file.Open(m_id, flags) != AK_Success)
        {
            // The file for the language is tried first, then the one shared by all languages. Only
            // the second failure is reported.
            flags.m_isLanguageSpecific = false;
            if (const AKRESULT result = m_file.Open(m_id, flags); result != AK_Success)
            {
                ReportError(AK_InvalidParameter, AK_INVALID_GAME_OBJECT, "Bank %u.bnk is not there", m_id);
                return result;
            }
        }

        if (!ChargePool(m_pool, m_file.GetSize()))
            return Refuse(AK_Fail, "its pool has no room for it");
        // Noted only after the charge has succeeded, so the destructor never refunds what was not
        // taken.
        m_charge = m_file.GetSize();
        // This runs outside WithEngine, which would otherwise turn the exception into a failure.
        try
        {
            m_pBank = MakeShared<Bank>(m_id, m_file.GetSize());
        }
        catch (const std::bad_alloc&)
        {
            return Refuse(AK_Fail, "there is no memory for it");
        }
        return m_file.GetSize() > 0 ? AK_Success : Refuse(AK_InvalidFile, "it is empty");
    }

    AKRESULT Install(Engine& engine)
    {
        if (FindLoaded(engine, m_id) != engine.m_banks.end()) // another thread was faster
            return AK_BankAlreadyLoaded;
        // Only the record is replaced: a bus that is already known keeps its paused and muted
        // flags.
        for (const BankBus& bus : m_pBank->GetBuses())
            engine.m_buses[bus.m_id].m_record = bus;
        // Find walks from the front, so a record in this bank hides one with the same id in an
        // older bank.
        engine.m_banks.insert(engine.m_banks.begin(), { m_pBank, m_pool });
        m_charge = 0; // the unload refunds it
        return AK_Success;
    }

    const AkUniqueID m_id;
    const AkMemPoolId m_pool;
    std::uint32_t m_charge = 0;
    AKRESULT m_result = AK_Fail;
    File m_file;
    std::shared_ptr<Bank> m_pBank;
    // The device holds on to this during a deferred read, so it lives as long as the load does.
    AkAsyncIOTransferInfo m_transfer = {};
    bool m_wasRead = false;
    std::atomic<bool> m_isReading = false;
};

std::optional<BankLoad> s_queuedLoad; // of the first request; the worker's

AKRESULT Unload(Engine& engine, AkUniqueID id, AkMemPoolId* poolOut)
{
    const auto loaded = FindLoaded(engine, id);
    if (loaded == engine.m_banks.end())
        return AK_Fail;
    // The voices stay in the list and share the bank, so its bytes outlive the erasure below until
    // the last of them is gone.
    for (PlayingVoice& playing : engine.m_voices)
        if (playing.m_voice.GetSound().m_pBank == loaded->m_pBank && !playing.m_voice.IsStopping())
            playing.m_voice.Stop(0);
    for (const BankBus& bus : loaded->m_pBank->GetBuses())
        engine.m_buses.erase(bus.m_id);
    *poolOut = loaded->m_pool;
    // Before the erasure, which invalidates the iterator.
    RefundPool(loaded->m_pool, loaded->m_pBank->GetSize());
    engine.m_banks.erase(loaded);
    return AK_Success;
}

// Loads nothing: it succeeds when a loaded bank has the event.
AKRESULT Prepare(const Engine& engine, AkUniqueID event)
{
    return engine.Find(&Bank::FindEvent, event) ? AK_Success : AK_Fail;
}

// Success means only that the request is queued; its outcome is put into m_result later.
AKRESULT Queue(const BankRequest& request)
{
    return Change([&](Engine& engine) { engine.m_bankRequests.push_back(request); });
}

void FinishFirstRequest(Engine& engine, AKRESULT result)
{
    engine.m_bankRequests.front().m_result = result;
    // Splicing moves the node itself, so nothing is allocated and a finished request cannot get
    // lost for want of memory.
    engine.m_bankNotices.splice(engine.m_bankNotices.end(), engine.m_bankRequests,
                                engine.m_bankRequests.begin());
}

// Serves the requests that need no file. True when a load is the next.
bool SkipToNextLoad(Engine& engine, BankRequest* loadOut)
{
    while (!engine.m_bankRequests.empty())
    {
        BankRequest& request = engine.m_bankRequests.front();
        // The load stays at the front, and the caller gets a copy to use without the lock. Later
        // requests wait behind it, so an unload queued after a load finds that bank.
        if (request.m_kind == BankRequest::Load)
        {
            *loadOut = request;
            return true;
        }
        FinishFirstRequest(engine, request.m_kind == BankRequest::Unload
                                       ? Unload(engine, request.m_id, &request.m_pool)
                                       : Prepare(engine, request.m_id));
    }
    return false;
}
}

void AK::Internal::AdvanceBankRequests()
{
    BankRequest request;
    while (WithEngine(false, [&](Engine& engine) { return SkipToNextLoad(engine, &request); }))
    {
        // Empty unless an earlier call left a read under way; then that load belongs to the
        // request still at the front. With load A, unload B and load C on a deferred device, one
        // call begins A, and a later one finishes A, unloads B and begins C.
        if (!s_queuedLoad)
            s_queuedLoad.emplace(request.m_id, request.m_pool).Begin(false);
        if (s_queuedLoad->IsReading())
            return;
        const AKRESULT result = s_queuedLoad->Finish();
        // Refunds the charge if the bank was not installed, and makes room for the next load.
        s_queuedLoad.reset();
        Change([&](Engine& engine) { FinishFirstRequest(engine, result); });
    }
}

void AK::Internal::AbandonLoad()
{
    if (s_queuedLoad)
        s_queuedLoad->Abandon();
}

void AK::Internal::FreeAbandonedLoad()
{
    s_queuedLoad.reset();
}

AKRESULT AK::SoundEngine::LoadBank(AkUniqueID bank, AkMemPoolId pool)
{
    // Checked and counted under one lock, so no load can slip in once m_isEnding is set. The
    // increment makes the count positive, hence true.
    if (!WithEngine(false, [](Engine& engine) { return !engine.m_isEnding && ++engine.m_synchronousLoads; }))
        return AK_Fail;
    AKRESULT result;
    {
        // The inner block destroys the load, with its file and any refund, before the count goes
        // down. So a count of zero means that no such load is left.
        BankLoad load(bank, pool);
        load.Begin(true);
        result = load.Finish();
    }
    Change([](Engine& engine) { --engine.m_synchronousLoads; });
    return result;
}

AKRESULT AK::SoundEngine::LoadBank(AkUniqueID bank, AkBankCallbackFunc callback, void* cookie,
                                   AkMemPoolId pool)
{
    return Queue({ BankRequest::Load, bank, pool, callback, cookie });
}

AKRESULT AK::SoundEngine::UnloadBank(AkUniqueID bank)
{
    AkMemPoolId pool;
    return WithEngine(AK_Fail, [&](Engine& engine) { return Unload(engine, bank, &pool); });
}

AKRESULT AK::SoundEngine::UnloadBank(AkUniqueID bank, AkBankCallbackFunc callback, void* cookie)
{
    return Queue({ BankRequest::Unload, bank, AK_INVALID_POOL_ID, callback, cookie });
}

AKRESULT AK::SoundEngine::PrepareEvent(PreparationType, AkUniqueID event)
{
    return WithEngine(AK_Fail, [&](Engine& engine) { return Prepare(engine, event); });
}

AKRESULT AK::SoundEngine::PrepareEvent(PreparationType, AkUniqueID event, AkBankCallbackFunc callback,
                                       void* cookie)
{
    return Queue({ BankRequest::Prepare, event, AK_INVALID_POOL_ID, callback, cookie });
}
