#pragma once

#include "Base/Math.h"
#include "Base/Names.h"
#include "Base/Ptr32.h"

#include <cstdint>

// The objects of a front-end package, used in place. They stand in a tree, which is drawn, and each in one
// list of its screen or package, through which its pointers are resolved. Names are indices in the package's
// name table. Colours are words with red in the lowest byte and alpha in the highest; 127 is full brightness.

struct GfxShaderSet;
struct GfxTexture;

// A list that is linked through m_pNext, for a range-for.
template<class T>
class CeList
{
public:
    struct Iterator
    {
        T* m_pItem;

        T& operator*() const { return *m_pItem; }
        void operator++() { m_pItem = static_cast<T*>(m_pItem->m_pNext.Get()); }
        bool operator==(const Iterator&) const = default;
    };

    explicit CeList(Ptr32<T> first) : m_pFirst(first) {}
    Iterator begin() const { return { m_pFirst }; }
    Iterator end() const { return { nullptr }; }

private:
    T* m_pFirst;
};

// The distance of a target from the record that holds this field; 0 for none. It is never resolved in place.
template<class T>
struct CeOffset
{
    std::int32_t m_bytes;

    T* From(const void* record) const
    {
        return m_bytes ? reinterpret_cast<T*>(reinterpret_cast<std::uintptr_t>(record) + m_bytes) : nullptr;
    }
};

enum CeObjectType : std::uint32_t
{
    CE_OBJECT_BUTTON = 1,
    CE_OBJECT_SPRITE = 2,
    CE_OBJECT_TEXT = 3,
    CE_OBJECT_SCREEN = 4,
    CE_OBJECT_GROUP = 5,
    CE_OBJECT_MODEL = 6, // a CeGameLink
    CE_OBJECT_SCALED_GROUP = 7,
    CE_OBJECT_ROOT = 8, // its children's world matrices leave it out
    CE_OBJECT_SPLINE = 9,
    CE_OBJECT_LOCATOR = 10,
    CE_OBJECT_HIDDEN = 11, // with all below it
    CE_OBJECT_INSTANCE = 12,
};

// Relative to the parent.
struct CeTransform
{
    Quat m_rotation;
    Vec3 m_position;
};

struct CeObject : CeTransform
{
    float m_unused28;
    Vec3 m_size; // the scale of texts, models and scaled groups; width and height of flat objects
    float m_unused44;
    CeObjectType m_type;
    Ptr32<CeObject> m_pSibling;
    Ptr32<CeObject> m_pChild;
    Ptr32<CeObject> m_pParent;
};
static_assert(sizeof(CeObject) == 64);

// A shader with values for its parameters.
struct CeShaderParams
{
    struct Entry
    {
        std::uint16_t m_param; // its name, from the load on its id
        std::uint8_t m_valueCount;
        std::uint8_t m_kind; // GfxParamKind

        const std::uint32_t* GetValues() const { return reinterpret_cast<const std::uint32_t*>(this + 1); }
        Entry* GetNext() { return this + 1 + m_valueCount; }
    };

    Ptr32<CeShaderParams> m_pNext;
    Ptr32<GfxShaderSet> m_pShader; // filled by the pack's load; may be null
    std::uint32_t m_entryCount;

    Entry* GetFirstEntry() { return reinterpret_cast<Entry*>(this + 1); }
};
static_assert(sizeof(CeShaderParams) == 12 && sizeof(CeShaderParams::Entry) == 4);

struct CeTextureRef
{
    Ptr32<CeTextureRef> m_pNext;
    std::uint32_t m_created; // from the load on: the package made the device's texture, and releases it
    std::uint32_t m_unused;
    Ptr32<GfxTexture> m_pTexture; // filled by the pack's load
};
static_assert(sizeof(CeTextureRef) == 16);

struct CeTextureBindings
{
    struct Entry
    {
        std::int32_t m_param; // its name, from the load on its id
        Ptr32<CeTextureRef> m_pReference;
    };

    std::uint32_t m_count;

    Entry* begin() { return reinterpret_cast<Entry*>(this + 1); }
    Entry* end() { return begin() + m_count; }
};

// A sprite, and what screens, buttons and texts begin with.
struct CeDrawable : CeObject
{
    std::uint32_t m_colour; // the alpha also fades all below it
    std::int32_t m_drawOrder;
    Ptr32<CeShaderParams> m_pParams; // without them it has no quad
    Ptr32<CeTextureBindings> m_pTextures;
    Ptr32<CeShaderParams> m_pMoreParams;
    Ptr32<CeDrawable> m_pNext;
    Ptr32<void> m_pOwner; // of a screen its package, else the package's names
};
static_assert(sizeof(CeDrawable) == 92);

struct CeNamedObject : CeObject
{
    Ptr32<CeNamedObject> m_pNext;
    Ptr32<NameTable> m_pNames;
    std::int32_t m_name;

    const char* GetName() const { return m_pNames ? m_pNames->GetText(m_name) : nullptr; }
};
static_assert(sizeof(CeNamedObject) == 76);

struct CeCamera : CeNamedObject
{
    float m_near;
    float m_far;
    float m_fieldOfView;   // across the width, in degrees
    Matrix44 m_projection; // as last drawn
};
static_assert(sizeof(CeCamera) == 152);

// A cubic piece of a spline; it ends at the start of the next one, so one more start follows the last.
struct CeSplineSegment
{
    Vec3 m_start;
    float m_endParameter; // those of all segments rise to their count
    Vec3 m_control1;
    float m_startRoll; // in degrees, as the next
    Vec3 m_control2;
    float m_endRoll;
};
static_assert(sizeof(CeSplineSegment) == 48);

struct CeSpline : CeNamedObject
{
    float m_segmentCount;
    std::int32_t m_pointCount; // four for each segment
    Ptr32<CeSplineSegment> m_pSegments;
};
static_assert(sizeof(CeSpline) == 88);

// Objects that are drawn only through instances.
struct CeNodeSet : CeNamedObject
{
    std::uint32_t m_count;

    Ptr32<CeObject>* begin() { return reinterpret_cast<Ptr32<CeObject>*>(this + 1); }
    Ptr32<CeObject>* end() { return begin() + m_count; }
};
static_assert(sizeof(CeNodeSet) == 80);

// Draws one object of a set in its own place.
struct CeInstance : CeNamedObject
{
    std::uint32_t m_index;
    std::int32_t m_drawOrder;
    std::uint32_t m_colour; // only its alpha counts
    Ptr32<CeNodeSet> m_pSet;
};
static_assert(sizeof(CeInstance) == 92);
