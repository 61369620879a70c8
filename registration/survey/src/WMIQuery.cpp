/*
 * Asks WMI about memory, clock rate, disks and graphics. A WMIQuery connects in its constructor;
 * if that fails it stays without services, and its queries then give null or empty results instead
 * of errors. The questions below build one for themselves, run their queries and walk the
 * enumerations with Next, whose result and object must both be tested. ComPtr and Variant release
 * what WMI hands out on all paths.
 */
#include "registration/survey/WMIQuery.h"

#include <cstdlib>
#include <optional>

namespace
{
// Owns what the VARIANT holds, such as a text or an array, and frees it at the end. Copying is
// forbidden because two copies would free the same content.
class Variant : public VARIANT
{
public:
    Variant() { VariantInit(this); }
    ~Variant() { VariantClear(this); }
    Variant(const Variant&) = delete;
    Variant& operator=(const Variant&) = delete;

    // Converts in place. It fails for a null property, which callers then treat like a missing
    // one.
    bool ChangeType(VARTYPE type) { return SUCCEEDED(VariantChangeType(this, this, 0, type)); }
};

bool Get(IWbemClassObject& object, const wchar_t* name, Variant& value)
{
    return SUCCEEDED(object.Get(name, 0, &value, nullptr, nullptr));
}

// No value when the object has no such property, or it has no text.
std::optional<std::wstring> GetString(IWbemClassObject& object, const wchar_t* name)
{
    Variant value;
    if (!Get(object, name, value) || !value.ChangeType(VT_BSTR))
        return {};
    return std::wstring(value.bstrVal, SysStringLen(value.bstrVal));
}

// False when the enumeration fails; at its end it succeeds without an object.
bool Next(IEnumWbemClassObject& objects, ComPtr<IWbemClassObject>& next)
{
    IWbemClassObject* object = nullptr;
    ULONG count = 0;
    const bool isOk = SUCCEEDED(objects.Next(WBEM_INFINITE, 1, &object, &count));
    // Takes over the reference and releases the object before it. After a failure or at the end
    // this leaves next empty.
    next.reset(object);
    return isOk;
}

// Whether these types of a main board's slot are just one, and that one is made for graphics cards.
bool IsGraphicsConnector(SAFEARRAY* types)
{
    LONG first, last;
    // Bounds are inclusive, so equal ones mean exactly one element.
    if (SafeArrayGetDim(types) != 1 || FAILED(SafeArrayGetLBound(types, 1, &first)) ||
        FAILED(SafeArrayGetUBound(types, 1, &last)) || first != last)
        return false;
    LONG type = 0;
    // The element is written into a LONG, so a larger one must be refused first. A smaller one
    // fills only the low bytes, which is why type starts at zero.
    if (SafeArrayGetElemsize(types) > sizeof type || FAILED(SafeArrayGetElement(types, &first, &type)))
        return false;
    return type == 73 || type == 81 || type == 82 || type == 123; // AGP, and its faster and longer kinds
}

// Whether a graphics slot is in use.
bool HasGraphicsCardInSlot(IEnumWbemClassObject& slots)
{
    constexpr USHORT InUse = 4;
    ComPtr<IWbemClassObject> slot;
    while (Next(slots, slot) && slot)
    {
        const std::optional<std::wstring> designation = GetString(*slot, L"SlotDesignation");
        Variant usage;
        if (!designation || !Get(*slot, L"CurrentUsage", usage) || !usage.ChangeType(VT_UI2))
            return false;
        // Free slots are skipped before their type is read, so a missing type there does no harm.
        if (usage.uiVal != InUse)
            continue;
        Variant types;
        if (!Get(*slot, L"ConnectorType", types) || !(types.vt & VT_ARRAY))
            return false;
        // Either sign is enough: the type of the connector or "AGP" in the slot's label.
        if (IsGraphicsConnector(types.parray) || designation->find(L"AGP") != designation->npos)
            return true;
    }
    return false;
}
}

// The steps depend on each other: COM, the locator, the connection, then the rights on its proxy.
// Whichever fails, m_services ends up empty, and ExecQuery relies on that.
WMIQuery::WMIQuery()
{
    // COM stays ready for the rest of the run.
    IWbemLocator* created = nullptr;
    if (FAILED(CoInitialize(nullptr)) ||
        FAILED(CoCreateInstance(CLSID_WbemLocator, nullptr, CLSCTX_INPROC_SERVER, IID_IWbemLocator,
                                reinterpret_cast<void**>(&created))))
        return;
    const ComPtr<IWbemLocator> locator(created);
    IWbemServices* services = nullptr;
    const BSTR name = SysAllocString(L"\\\\.\\root\\cimv2");
    const bool isConnected =
        SUCCEEDED(locator->ConnectServer(name, nullptr, nullptr, nullptr, 0, nullptr, nullptr, &services));
    // Freed before the result is looked at, so that the early return does not leak it.
    SysFreeString(name);
    if (!isConnected)
        return;
    m_services.reset(services);
    // WMI acts for the caller and needs permission to impersonate it. If that can't be set, the
    // connection is given up.
    if (FAILED(CoSetProxyBlanket(services, RPC_C_AUTHN_WINNT, RPC_C_AUTHZ_NONE, nullptr,
                                 RPC_C_AUTHN_LEVEL_CALL, RPC_C_IMP_LEVEL_IMPERSONATE, nullptr, EOAC_NONE)))
        m_services.reset();
}

ComPtr<IEnumWbemClassObject> WMIQuery::ExecQuery(const std::wstring& query) const
{
    if (!m_services)
        return nullptr;
    IEnumWbemClassObject* objects = nullptr;
    const BSTR language = SysAllocString(L"WQL");
    const BSTR text = SysAllocString(query.c_str());
    // The enumeration can be walked once only, and the call does not wait for the results. An
    // error in the query may therefore show up only in Next.
    if (FAILED(m_services->ExecQuery(language, text, WBEM_FLAG_FORWARD_ONLY | WBEM_FLAG_RETURN_IMMEDIATELY,
                                     nullptr, &objects)))
        objects = nullptr;
    SysFreeString(text);
    SysFreeString(language);
    return ComPtr<IEnumWbemClassObject>(objects);
}

// Looks at the first object alone. An empty text can mean a failure, no object or an empty
// property.
std::wstring WMIQuery::GetProperty(const std::wstring& query, const wchar_t* property) const
{
    const ComPtr<IEnumWbemClassObject> objects = ExecQuery(query);
    ComPtr<IWbemClassObject> object;
    if (!objects || !Next(*objects, object) || !object)
        return {};
    return GetString(*object, property).value_or(L"");
}

std::wstring GetMemorySize()
{
    // WMI delivers 64-bit numbers as text. An empty answer reads as zero and leads to the system's
    // own figure below.
    std::uint64_t bytes = wcstoull(
        WMIQuery().GetProperty(L"SELECT * From Win32_ComputerSystem", L"TotalPhysicalMemory").c_str(),
        nullptr, 10);
    if (bytes == 0)
    {
        MEMORYSTATUSEX status = { sizeof status };
        GlobalMemoryStatusEx(&status);
        bytes = status.ullTotalPhys;
    }
    // Whole megabytes: 536870912 bytes give 512.
    return std::to_wstring(bytes >> 20);
}

std::uint32_t GetWmiClockSpeed()
{
    // No answer becomes zero, on which GetProcessorSpeed starts its own measurement. With several
    // processors the first one counts.
    return wcstoul(WMIQuery().GetProperty(L"select * from win32_processor", L"CurrentClockSpeed").c_str(),
                   nullptr, 10);
}

// Takes a local disk that lies on more than one partition as the sign of a RAID. A failure on the
// way ends the search with "No".
std::wstring IsRaidInUse()
{
    const WMIQuery wmi;
    const ComPtr<IEnumWbemClassObject> disks =
        wmi.ExecQuery(L"SELECT * FROM Win32_LogicalDisk WHERE DriveType=3");
    ComPtr<IWbemClassObject> disk;
    while (disks && Next(*disks, disk) && disk)
    {
        const std::optional<std::wstring> id = GetString(*disk, L"DeviceID");
        if (!id)
            break;
        const ComPtr<IEnumWbemClassObject> partitions =
            wmi.ExecQuery(L"ASSOCIATORS OF {Win32_LogicalDisk.DeviceID=\"" + *id +
                          L"\"} WHERE AssocClass = Win32_LogicalDiskToPartition");
        ComPtr<IWbemClassObject> first, second;
        // Both must succeed, but may come without an object. Only a second partition decides; a
        // disk with one leads on to the next disk.
        if (!partitions || !Next(*partitions, first) || !Next(*partitions, second))
            break;
        if (second)
            return L"Yes";
    }
    return L"No";
}

// Tries the slots first and compares counts only if they show no card. A query that can't be
// started gives "No".
std::wstring HasDedicatedGraphics()
{
    const WMIQuery wmi;
    const ComPtr<IEnumWbemClassObject> slots = wmi.ExecQuery(L"SELECT * FROM Win32_SystemSlot");
    if (!slots)
        return L"No";
    if (HasGraphicsCardInSlot(*slots))
        return L"Yes";

    // Without such a slot: more graphics controllers than the main board brings.
    const ComPtr<IEnumWbemClassObject> onBoard =
        wmi.ExecQuery(L"SELECT * FROM Win32_OnBoardDevice WHERE DeviceType=3 AND Enabled=TRUE");
    if (!onBoard)
        return L"No";
    ComPtr<IWbemClassObject> device;
    int onBoardCount = 0;
    // The count also ends at a device without a description.
    while (Next(*onBoard, device) && device && GetString(*device, L"Description"))
        ++onBoardCount;
    if (onBoardCount == 0)
        return L"Yes";

    const ComPtr<IEnumWbemClassObject> controllers = wmi.ExecQuery(L"SELECT * FROM Win32_VideoController");
    int controllerCount = 0;
    bool isOk = controllers != nullptr;
    // A failure in the middle would leave the count too low, so it is remembered and turns the
    // answer into "No".
    while (isOk && (isOk = Next(*controllers, device)) && device)
        ++controllerCount;
    // One controller on board and two in all mean an additional card; one and one do not.
    return isOk && onBoardCount < controllerCount ? L"Yes" : L"No";
}
