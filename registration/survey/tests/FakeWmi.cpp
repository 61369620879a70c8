/*
 * Answers WMI queries from FakeWmi::m_answers through just enough COM for a synchronous query. The
 * constructor registers a Factory for CLSID_WbemLocator, so CoCreateInstance leads to a Locator,
 * its ConnectServer to a Services, ExecQuery to a FoundObjects and Next to a FoundObject, whose
 * Get yields a property. The answers are not copied on the way: these objects refer to the FakeWmi
 * or into its m_answers. They must therefore be released before the FakeWmi goes, and enumerators
 * and found objects before their answers are replaced.
 */
#include "registration/survey/tests/FakeWmi.h"

#include <algorithm>
#include <objbase.h>
#include <wbemcli.h>

namespace
{
// Reference counting for an object with one interface. The count starts at 1 for whoever called
// new, so a method that returns a new object through an out pointer hands over that reference
// without AddRef.
template<class Interface>
class ComObject : public Interface
{
public:
    // Release deletes through ComObject, so this must be virtual for the derived class to be
    // destroyed. Declared after the interface's own methods, it leaves their places in the vtable
    // as COM callers expect.
    virtual ~ComObject() = default;
    HRESULT STDMETHODCALLTYPE QueryInterface(REFIID id, void** object) override
    {
        if (id != IID_IUnknown && id != __uuidof(Interface))
            return E_NOINTERFACE;
        AddRef();
        *object = this;
        return S_OK;
    }
    ULONG STDMETHODCALLTYPE AddRef() override { return ++m_references; }
    ULONG STDMETHODCALLTYPE Release() override
    {
        // Kept in a local because m_references no longer exists after the delete.
        const ULONG left = --m_references;
        if (left == 0)
            delete this;
        return left;
    }

private:
    ULONG m_references = 1;
};

// Defines a method that the interface demands but the fake does not support. The arguments after
// the name are the parameter types. The override makes a mistyped signature fail to compile, and a
// pure virtual method left out would make the class abstract.
#define UNUSED(name, ...)                                                                                    \
    HRESULT STDMETHODCALLTYPE name(__VA_ARGS__) override                                                     \
    {                                                                                                        \
        return E_NOTIMPL;                                                                                    \
    }

class FoundObject : public ComObject<IWbemClassObject>
{
public:
    explicit FoundObject(const FakeWmi::Object& object) : m_object(object) {}

    HRESULT STDMETHODCALLTYPE Get(LPCWSTR name, LONG, VARIANT* out, CIMTYPE*, LONG*) override
    {
        // Names must match in case too, unlike in WMI itself.
        const auto found = m_object.find(name);
        if (found == m_object.end())
            return WBEM_E_NOT_FOUND;
        const FakeWmi::Value& value = found->second;
        // A number and a list are both kept in m_numbers, so m_isArray has to tell 73 from { 73 };
        // a text is known by its non-null pointer.
        if (value.m_text)
        {
            // The caller owns the string, as it does the array below, and frees it with
            // VariantClear.
            out->vt = VT_BSTR;
            out->bstrVal = SysAllocString(value.m_text);
        }
        else if (value.m_isArray)
        {
            out->vt = VT_ARRAY | VT_I4;
            out->parray = SafeArrayCreateVector(VT_I4, 0, static_cast<ULONG>(value.m_numbers.size()));
            // SafeArrayPutElement wants a non-const pointer but only copies from it. For { 73, 81
            // } this fills indexes 0 and 1; an empty list leaves an array without elements.
            for (LONG i = 0; i < static_cast<LONG>(value.m_numbers.size()); ++i)
                SafeArrayPutElement(out->parray, &i, const_cast<int*>(&value.m_numbers[i]));
        }
        else
        {
            out->vt = VT_I4;
            out->lVal = value.m_numbers[0];
        }
        return S_OK;
    }

    UNUSED(GetQualifierSet, IWbemQualifierSet**)
    UNUSED(Put, LPCWSTR, LONG, VARIANT*, CIMTYPE)
    UNUSED(Delete, LPCWSTR)
    UNUSED(GetNames, LPCWSTR, LONG, VARIANT*, SAFEARRAY**)
    UNUSED(BeginEnumeration, LONG)
    UNUSED(Next, LONG, BSTR*, VARIANT*, CIMTYPE*, LONG*)
    UNUSED(EndEnumeration)
    UNUSED(GetPropertyQualifierSet, LPCWSTR, IWbemQualifierSet**)
    UNUSED(Clone, IWbemClassObject**)
    UNUSED(GetObjectText, LONG, BSTR*)
    UNUSED(SpawnDerivedClass, LONG, IWbemClassObject**)
    UNUSED(SpawnInstance, LONG, IWbemClassObject**)
    UNUSED(CompareTo, LONG, IWbemClassObject*)
    UNUSED(GetPropertyOrigin, LPCWSTR, BSTR*)
    UNUSED(InheritsFrom, LPCWSTR)
    UNUSED(GetMethod, LPCWSTR, LONG, IWbemClassObject**, IWbemClassObject**)
    UNUSED(PutMethod, LPCWSTR, LONG, IWbemClassObject*, IWbemClassObject*)
    UNUSED(DeleteMethod, LPCWSTR)
    UNUSED(BeginMethodEnumeration, LONG)
    UNUSED(NextMethod, LONG, BSTR*, IWbemClassObject**, IWbemClassObject**)
    UNUSED(EndMethodEnumeration)
    UNUSED(GetMethodQualifierSet, LPCWSTR, IWbemQualifierSet**)
    UNUSED(GetMethodOrigin, LPCWSTR, BSTR*)

private:
    const FakeWmi::Object& m_object;
};

class FoundObjects : public ComObject<IEnumWbemClassObject>
{
public:
    explicit FoundObjects(const std::vector<FakeWmi::Object>& objects) : m_objects(objects) {}

    HRESULT STDMETHODCALLTYPE Next(LONG, ULONG wanted, IWbemClassObject** out, ULONG* count) override
    {
        // The timeout is ignored, as the answers are at hand. With two objects left and five
        // wanted, *count becomes 2 and the result is WBEM_S_FALSE; the next call gives 0 and
        // WBEM_S_FALSE again.
        for (*count = 0; *count < wanted && m_position < m_objects.size(); ++*count)
            out[*count] = new FoundObject(m_objects[m_position++]);
        return *count == wanted ? WBEM_S_NO_ERROR : WBEM_S_FALSE;
    }

    UNUSED(Reset)
    UNUSED(NextAsync, ULONG, IWbemObjectSink*)
    UNUSED(Clone, IEnumWbemClassObject**)
    UNUSED(Skip, LONG, ULONG)

private:
    const std::vector<FakeWmi::Object>& m_objects;
    std::size_t m_position = 0;
};

// Security settings mean nothing within a process, but are asked for.
class Security : public ComObject<IClientSecurity>
{
public:
    HRESULT STDMETHODCALLTYPE SetBlanket(IUnknown*, DWORD, DWORD, OLECHAR*, DWORD, DWORD, void*,
                                         DWORD) override
    {
        return S_OK;
    }
    UNUSED(QueryBlanket, IUnknown*, DWORD*, DWORD*, OLECHAR**, DWORD*, DWORD*, void**, DWORD*)
    UNUSED(CopyProxy, IUnknown*, IUnknown**)
};

class Services : public ComObject<IWbemServices>
{
public:
    explicit Services(const FakeWmi& wmi) : m_wmi(wmi) {}

    HRESULT STDMETHODCALLTYPE QueryInterface(REFIID id, void** object) override
    {
        // CoSetProxyBlanket asks a proxy for IClientSecurity and fails without it. A separate
        // object with its own count provides it, since ComObject carries a single interface.
        if (id != IID_IClientSecurity)
            return ComObject::QueryInterface(id, object);
        *object = new Security;
        return S_OK;
    }
    HRESULT STDMETHODCALLTYPE ExecQuery(const BSTR, const BSTR query, LONG, IWbemContext*,
                                        IEnumWbemClassObject** out) override
    {
        // The whole text of the query is the key, so another case or spacing makes it fail. A
        // query listed with no objects succeeds and gives an empty enumeration.
        const auto answer = m_wmi.m_answers.find(query);
        if (answer == m_wmi.m_answers.end())
            return WBEM_E_INVALID_CLASS;
        *out = new FoundObjects(answer->second);
        return S_OK;
    }

    using Context = IWbemContext*;
    using Result = IWbemCallResult**;
    using Sink = IWbemObjectSink*;
    UNUSED(OpenNamespace, const BSTR, LONG, Context, IWbemServices**, Result)
    UNUSED(CancelAsyncCall, Sink)
    UNUSED(QueryObjectSink, LONG, IWbemObjectSink**)
    UNUSED(GetObject, const BSTR, LONG, Context, IWbemClassObject**, Result)
    UNUSED(GetObjectAsync, const BSTR, LONG, Context, Sink)
    UNUSED(PutClass, IWbemClassObject*, LONG, Context, Result)
    UNUSED(PutClassAsync, IWbemClassObject*, LONG, Context, Sink)
    UNUSED(DeleteClass, const BSTR, LONG, Context, Result)
    UNUSED(DeleteClassAsync, const BSTR, LONG, Context, Sink)
    UNUSED(CreateClassEnum, const BSTR, LONG, Context, IEnumWbemClassObject**)
    UNUSED(CreateClassEnumAsync, const BSTR, LONG, Context, Sink)
    UNUSED(PutInstance, IWbemClassObject*, LONG, Context, Result)
    UNUSED(PutInstanceAsync, IWbemClassObject*, LONG, Context, Sink)
    UNUSED(DeleteInstance, const BSTR, LONG, Context, Result)
    UNUSED(DeleteInstanceAsync, const BSTR, LONG, Context, Sink)
    UNUSED(CreateInstanceEnum, const BSTR, LONG, Context, IEnumWbemClassObject**)
    UNUSED(CreateInstanceEnumAsync, const BSTR, LONG, Context, Sink)
    UNUSED(ExecQueryAsync, const BSTR, const BSTR, LONG, Context, Sink)
    UNUSED(ExecNotificationQuery, const BSTR, const BSTR, LONG, Context, IEnumWbemClassObject**)
    UNUSED(ExecNotificationQueryAsync, const BSTR, const BSTR, LONG, Context, Sink)
    UNUSED(ExecMethod, const BSTR, const BSTR, LONG, Context, IWbemClassObject*, IWbemClassObject**, Result)
    UNUSED(ExecMethodAsync, const BSTR, const BSTR, LONG, Context, IWbemClassObject*, Sink)

private:
    // Read at each ExecQuery, so a test may change the answers between two queries on one
    // connection.
    const FakeWmi& m_wmi;
};

class Locator : public ComObject<IWbemLocator>
{
public:
    explicit Locator(const FakeWmi& wmi) : m_wmi(wmi) {}
    HRESULT STDMETHODCALLTYPE ConnectServer(const BSTR, const BSTR, const BSTR, const BSTR, LONG, const BSTR,
                                            IWbemContext*, IWbemServices** out) override
    {
        *out = new Services(m_wmi);
        return S_OK;
    }

private:
    const FakeWmi& m_wmi;
};

class Factory : public ComObject<IClassFactory>
{
public:
    explicit Factory(const FakeWmi& wmi) : m_wmi(wmi) {}
    HRESULT STDMETHODCALLTYPE CreateInstance(IUnknown*, REFIID, void** out) override
    {
        *out = new Locator(m_wmi);
        return S_OK;
    }
    UNUSED(LockServer, BOOL)

private:
    const FakeWmi& m_wmi;
};
}

FakeWmi::FakeWmi()
{
    CoInitialize(nullptr);
    Factory* const factory = new Factory(*this);
    // COM finds a class object registered in the process before it looks for the system's own
    // server. REGCLS_MULTIPLEUSE lets one registration serve repeated creations.
    CoRegisterClassObject(CLSID_WbemLocator, factory, CLSCTX_INPROC_SERVER, REGCLS_MULTIPLEUSE,
                          &m_registration);
    // COM holds its own reference by now, so this gives up the one from new, and the Factory lives
    // until it is revoked.
    factory->Release();
}

FakeWmi::~FakeWmi()
{
    // Revoking releases the Factory and has to come while COM is still initialized. CoUninitialize
    // balances the constructor's CoInitialize, so both must run on the same thread.
    CoRevokeClassObject(m_registration);
    CoUninitialize();
}
