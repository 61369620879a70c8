/*
 * Keeps typed attributes in records that share one header's storage, and finds them by name and
 * tag. Init gives a header fixed room; Begin starts a record at the header's next free element,
 * and the Add methods append there. A record's elements therefore lie in one run, and it must be
 * filled completely before another record of the same header begins. Texts, names, vectors and
 * quaternions sit in the header's tables with only an index in the element, while numbers, bools
 * and inline texts are held in the element's own 32-bit value. Setters change an existing
 * attribute of a fitting type and never add one.
 */
#include "GameDB/NamedData.h"

#include <algorithm>
#include <cstring>
#include <iterator>

static constexpr const char* Tag = "NamedDataHeader";

static void InitNames(NameTable& names, MemHeapId heap)
{
    names.Init(Tag, heap, 512, 1024, 1024, 1024);
    names.FindOrAdd("");
}

void NamedDataHeader::Init(int vectors, int quaternions, int elements)
{
    InitNames(m_names, HEAP_MAIN);

    // One allocation holds all three arrays in a row. With Init(4, 2, 12) the quaternions start
    // four Vec4 into the block and the elements two Quat after that. Only the block's start can be
    // given back to the heap.
    const std::size_t vectorBytes = vectors * sizeof(Vec4);
    const std::size_t quaternionBytes = quaternions * sizeof(Quat);
    auto* block = static_cast<std::byte*>(MemMgr::AllocChecked(
        vectorBytes + quaternionBytes + elements * sizeof(NamedDataElement), Tag, HEAP_MAIN));
    m_pBlock = block;
    // First and next pointers are equal while a table is empty. The searches in AddVector and
    // AddQuaternion run from the one to the other, so they see used slots only.
    m_pVectors = m_pNextVector = reinterpret_cast<Vec4*>(block);
    m_pQuaternions = m_pNextQuaternion = reinterpret_cast<Quat*>(block + vectorBytes);
    m_pElements = m_pNextElement = reinterpret_cast<NamedDataElement*>(block + vectorBytes + quaternionBytes);
    m_freeVectors = vectors;
    m_freeQuaternions = quaternions;
    m_freeElements = elements;
}

// The array pointers and free counts keep their old values, so no record of this header may be
// used afterwards until Init has run again.
void NamedDataHeader::Free()
{
    m_names.Free();
    if (m_pBlock)
        MemMgr::Free(m_pBlock, HEAP_MAIN);
    m_pBlock = nullptr;
}

// Hands out the slot at `next` and moves it on by one. The room is checked before anything
// changes, so a full table stops with its pointer and count as they were.
template<class T>
static T* TakeSlot(Ptr32<T>& next, std::int32_t& free)
{
    if (free <= 0)
        FATAL("%s: more data than it was made for\n", Tag);
    --free;
    T* slot = next;
    next = slot + 1;
    return slot;
}

// Returns the index of an equal vector if there is one, else of a new slot; w plays no part in the
// comparison. Adding (1,2,3), (1,2,3) and (1,2,4) to an empty table gives 0, 0 and 1.
int NamedDataHeader::AddVector(const Vec3& v)
{
    Vec4* slot = std::find_if(m_pVectors.Get(), m_pNextVector.Get(),
                              [&](const Vec4& used) { return ToVec3(used) == v; });
    // Without a match `slot` is the old end, which is the very slot that TakeSlot hands out before
    // it moves the end. The subtraction below is therefore right in both cases.
    if (slot == m_pNextVector)
        *TakeSlot(m_pNextVector, m_freeVectors) = ToVec4(v);
    return static_cast<int>(slot - m_pVectors);
}

// Shares slots as AddVector does, but by exact comparison of all four components: q and -q take
// two slots although they are the same rotation.
int NamedDataHeader::AddQuaternion(const Quat& q)
{
    Quat* slot = std::find_if(m_pQuaternions.Get(), m_pNextQuaternion.Get(),
                              [&](const Quat& used)
                              { return used.x == q.x && used.y == q.y && used.z == q.z && used.w == q.w; });
    if (slot == m_pNextQuaternion)
        *TakeSlot(m_pNextQuaternion, m_freeQuaternions) = q;
    return static_cast<int>(slot - m_pQuaternions);
}

// Returns the first element whose name and tag both match, in the order of adding, whatever its
// type. Names are compared as table indices, so the text is looked up just once, and a name the
// table does not know ends the search at once.
NamedDataElement* NamedData::FindElement(const NameKey& key) const
{
    const int name = m_pHeader->m_names.Find(key.GetText());
    if (name == -1)
        return nullptr;
    for (std::uint32_t i = 0; i < m_elementCount; ++i)
        if (m_pElements[i].m_name == name && m_pElements[i].m_tag == key.m_tag)
            return &m_pElements[i];
    return nullptr;
}

// Only an attribute of this type counts.
static NamedDataElement* FindOfType(const NamedData* record, const NameKey& key, NamedDataType type)
{
    // The type is looked at only after the search, so a first element of another type hides a
    // later one that would fit.
    NamedDataElement* element = record->FindElement(key);
    return element && element->m_type == type ? element : nullptr;
}

// Here the type is part of the search, unlike in FindOfType. With a float "Target" followed by a
// name "Target", the float is passed over and the name is found.
const NamedDataElement* NamedData::FindTextElement(const NameKey& key) const
{
    // An unknown name needs no early exit: Add stores names as unsigned 16-bit numbers, so no
    // element can equal -1.
    const int name = m_pHeader->m_names.Find(key.GetText());
    for (std::uint32_t i = 0; i < m_elementCount; ++i)
    {
        const NamedDataElement& element = m_pElements[i];
        if (element.m_name == name && element.m_tag == key.m_tag &&
            (element.m_type == NAMED_DATA_STRING || element.m_type == NAMED_DATA_NAME ||
             element.m_type == NAMED_DATA_INLINE))
            return &element;
    }
    return nullptr;
}

NameKey NamedData::GetNameKeyDefault(const NameKey& key, const NameKey& defaultValue) const
{
    const NamedDataElement* element = FindTextElement(key);
    if (!element)
        return defaultValue;
    if (element->m_type != NAMED_DATA_INLINE)
        return NameKey(m_pHeader->m_names.GetText(static_cast<std::int32_t>(element->m_value)));
    // An inline text has no index. Its four bytes go into the key's pointer field as they are, and
    // the tag marks them as characters, so this field must not be followed as a pointer.
    NameKey text;
    text.m_pText = std::bit_cast<Ptr32<const char>>(element->m_value);
    text.m_tag = NameKey::InlineTag;
    return text;
}

// For an inline text the result points into the element itself, so it lives no longer than the
// element and changes when a setter writes there. The default is returned as given, even if it is
// null.
const char* NamedData::GetText(const NameKey& key, const char* defaultValue) const
{
    const NamedDataElement* element = FindTextElement(key);
    if (!element)
        return defaultValue;
    if (element->m_type == NAMED_DATA_INLINE)
        return reinterpret_cast<const char*>(&element->m_value);
    const char* text = m_pHeader->m_names.GetText(static_cast<std::int32_t>(element->m_value));
    return text ? text : "";
}

const char* NamedData::GetStringText(const NameKey& key) const
{
    const NamedDataElement* element = FindOfType(this, key, NAMED_DATA_STRING);
    return element ? m_pHeader->m_names.GetText(static_cast<std::int32_t>(element->m_value)) : nullptr;
}

// Compares table indices, not characters. A text that the table does not know cannot be the value
// of a name, hence the test for -1.
bool NamedData::StringEquals(const NameKey& key, const NameKey& text) const
{
    const int value = m_pHeader->m_names.Find(text.GetText());
    const NamedDataElement* element = FindElement(key);
    return value != -1 && element && element->m_value == static_cast<std::uint32_t>(value);
}

// Ints and bools are converted, so 3 reads as 3.0 and true as 1.0; texts and vectors give the
// default. Ints beyond 2^24 may be rounded: 16777217 becomes 16777216.
float NamedData::GetFloatDefault(const NameKey& key, float defaultValue) const
{
    const NamedDataElement* element = FindElement(key);
    if (!element)
        return defaultValue;
    switch (element->m_type)
    {
    case NAMED_DATA_FLOAT:
        return element->GetFloat();
    case NAMED_DATA_INT:
    case NAMED_DATA_BOOL:
        // The cast to signed comes first, or a stored -1 would read as about 4.29 billion.
        return static_cast<float>(static_cast<std::int32_t>(element->m_value));
    default:
        return defaultValue;
    }
}

// Does not convert: a float or a bool reads as 0, just as an absent attribute does. Use
// FindElement where the difference matters.
std::int32_t NamedData::GetInt(const NameKey& key) const
{
    const NamedDataElement* element = FindOfType(this, key, NAMED_DATA_INT);
    return element ? static_cast<std::int32_t>(element->m_value) : 0;
}

bool NamedData::GetBoolDefault(const NameKey& key, bool defaultValue) const
{
    const NamedDataElement* element = FindOfType(this, key, NAMED_DATA_BOOL);
    return element ? element->m_value != 0 : defaultValue;
}

// `out` is written on success only, so a caller can put its default there beforehand.
bool NamedData::GetVector(const NameKey& key, Vec3* out) const
{
    const NamedDataElement* element = FindOfType(this, key, NAMED_DATA_VECTOR);
    if (!element)
        return false;
    const Vec4& v = m_pHeader->m_pVectors[element->m_value];
    *out = ToVec3(v);
    return true;
}

bool NamedData::GetQuaternion(const NameKey& key, Quat* out) const
{
    const NamedDataElement* element = FindOfType(this, key, NAMED_DATA_QUATERNION);
    if (!element)
        return false;
    *out = m_pHeader->m_pQuaternions[element->m_value];
    return true;
}

void NamedData::SetInt(const NameKey& key, std::int32_t value)
{
    if (NamedDataElement* element = FindOfType(this, key, NAMED_DATA_INT))
        element->m_value = value;
}

void NamedData::SetFloat(const NameKey& key, float value)
{
    if (NamedDataElement* element = FindOfType(this, key, NAMED_DATA_FLOAT))
        element->m_value = std::bit_cast<std::uint32_t>(value);
}

// Writes to the header's slot, which AddVector may have given to several attributes: all of them
// then read the new value.
void NamedData::SetVector(const NameKey& key, const Vec3& v)
{
    if (const NamedDataElement* element = FindOfType(this, key, NAMED_DATA_VECTOR))
    {
        Vec4& slot = m_pHeader->m_pVectors[element->m_value];
        // The w already in the slot is kept, since the caller supplies only three components.
        slot = { v.x, v.y, v.z, slot.w };
    }
}

void NamedData::SetQuaternion(const NameKey& key, const Quat& q)
{
    if (const NamedDataElement* element = FindOfType(this, key, NAMED_DATA_QUATERNION))
        m_pHeader->m_pQuaternions[element->m_value] = q;
}

// Names and inline texts may replace each other, so either type will do for SetString and
// SetInlineString. NAMED_DATA_STRING is left to SetText.
static NamedDataElement* FindNameElement(const NamedData* record, const NameKey& key)
{
    NamedDataElement* element = record->FindElement(key);
    const bool isName =
        element && (element->m_type == NAMED_DATA_NAME || element->m_type == NAMED_DATA_INLINE);
    return isName ? element : nullptr;
}

int NamedData::SetString(const NameKey& key, const NameKey& text)
{
    NamedDataElement* element = FindNameElement(this, key);
    if (!element)
        return -1;
    const int index = m_pHeader->m_names.FindOrAdd(text.GetText());
    // The type has to change along with the value: the element may have been inline, and its new
    // index would then be read as characters.
    element->m_type = NAMED_DATA_NAME;
    element->m_value = index;
    return index;
}

void NamedData::SetInlineString(const NameKey& key, const char* text)
{
    if (NamedDataElement* element = FindNameElement(this, key))
    {
        element->m_type = NAMED_DATA_INLINE;
        // Clearing all four bytes and copying at most three leaves a terminating zero. "abc" fits
        // whole, "long" becomes "lon", and after "Ox" nothing of the former value remains.
        element->m_value = 0;
        memcpy(&element->m_value, text, std::min<std::size_t>(strlen(text), 3));
    }
}

void NamedData::SetText(const NameKey& key, const char* text)
{
    if (NamedDataElement* element = FindOfType(this, key, NAMED_DATA_STRING))
        element->m_value = m_pHeader->m_names.FindOrAdd(text);
}

// Takes no room yet. If the header's earlier records hold five elements, this one starts at the
// sixth. Beginning a record again does not return its former elements.
void NamedData::Begin(NamedDataHeader* header)
{
    m_pHeader = header;
    m_elementCount = 0;
    m_pElements = header->m_pNextElement;
}

// Does not look for duplicates: a second attribute of the same name and tag takes its own element,
// and FindElement goes on returning the first.
void NamedData::Add(const NameKey& key, NamedDataType type, std::uint32_t value)
{
    const auto name = static_cast<std::uint16_t>(m_pHeader->m_names.FindOrAdd(key.GetText()));
    *TakeSlot(m_pHeader->m_pNextElement, m_pHeader->m_freeElements) = { name, type, 0, key.m_tag, value };
    ++m_elementCount;
}

void NamedData::AddText(const NameKey& key, const char* text)
{
    // Uses the same name table as AddString. Only the type differs, and it decides which getters
    // and setters answer.
    Add(key, NAMED_DATA_STRING, m_pHeader->m_names.FindOrAdd(text));
}

void NamedData::AddString(const NameKey& key, const NameKey& text)
{
    Add(key, NAMED_DATA_NAME, m_pHeader->m_names.FindOrAdd(text.GetText()));
}

void NamedData::AddFloat(const NameKey& key, float value)
{
    Add(key, NAMED_DATA_FLOAT, std::bit_cast<std::uint32_t>(value));
}

void NamedData::AddVector(const NameKey& key, const Vec3& v)
{
    Add(key, NAMED_DATA_VECTOR, m_pHeader->AddVector(v));
}

void NamedData::AddQuaternion(const NameKey& key, const Quat& q)
{
    Add(key, NAMED_DATA_QUATERNION, m_pHeader->AddQuaternion(q));
}

void NamedData::AddInt(const NameKey& key, std::int32_t value)
{
    Add(key, NAMED_DATA_INT, value);
}

void NamedData::AddBool(const NameKey& key, bool value)
{
    Add(key, NAMED_DATA_BOOL, value);
}

static void DumpElement(const NamedDataHeader& header, const NamedDataElement& element,
                        decltype(LogHook) print)
{
    const auto getText = [&](std::uint32_t index)
    {
        // An index without a text prints as empty, because a null must not reach %s.
        const char* text = header.m_names.GetText(static_cast<std::int32_t>(index));
        return text ? text : "";
    };
    const char* name = getText(element.m_name);
    switch (element.m_type)
    {
    case NAMED_DATA_STRING:
        return print("String %s = \"%s\"\n", name, getText(element.m_value));
    case NAMED_DATA_FLOAT:
        return print("f32 %s = %f\n", name, element.GetFloat());
    case NAMED_DATA_VECTOR:
    {
        const Vec4& v = header.m_pVectors[element.m_value];
        return print("Vector %s = (%f,%f,%f)\n", name, v.x, v.y, v.z);
    }
    case NAMED_DATA_QUATERNION:
    {
        const Quat& q = header.m_pQuaternions[element.m_value];
        return print("Quaternion %s = (%f,%f,%f,%f)\n", name, q.x, q.y, q.z, q.w);
    }
    case NAMED_DATA_NAME:
        return print("Name %s = \"%s\"\n", name, getText(element.m_value));
    case NAMED_DATA_INT:
        return print("s32 %s = %d\n", name, static_cast<std::int32_t>(element.m_value));
    case NAMED_DATA_RAW:
        return print("Data %s\n", name);
    case NAMED_DATA_END:
        return print("END\n");
    case NAMED_DATA_BOOL:
        return print("Bool %s = %s\n", name, element.m_value ? "TRUE" : "FALSE");
    default:
        return print("UNKNOWN TYPE!\n");
    }
}

void NamedData::Dump(decltype(LogHook) print) const
{
    print("\n----------------------------------------------------\nNameData:\n");
    for (std::uint32_t i = 0; i < m_elementCount; ++i)
        DumpElement(*m_pHeader, m_pElements[i], print);
}

// Nobody gives it back, so it keeps out of the game's heaps: they go before it does.
NamedData* NamedData::ResetScratch()
{
    // One record serves all callers: each call empties it, and pointers from earlier calls see the
    // new contents. There is room for ten elements and none for vectors or quaternions.
    static NamedDataElement s_elements[10];
    static NamedDataHeader s_header;
    static NamedData s_record;
    // Drops the texts of the previous use. On the first call the table has not been set up yet, so
    // its Free has to accept that.
    s_header.m_names.Free();
    InitNames(s_header.m_names, HEAP_INTERNAL);
    s_header.m_pElements = s_header.m_pNextElement = s_elements;
    // Without this reset the count would run down across calls, and the eleventh attribute overall
    // would be fatal.
    s_header.m_freeElements = std::ssize(s_elements);
    s_record.Begin(&s_header);
    return &s_record;
}
