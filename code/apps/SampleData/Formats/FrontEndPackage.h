#pragma once

#include "SampleData/Formats/PackWriter.h"
#include "ceFrontEnd/CePackage.h"

#include <cstddef>
#include <list>
#include <map>
#include <string>
#include <vector>

struct CeEulerRecord;

// Writes a front-end package out of the records that the game reads. They keep their addresses, so they can
// be filled in any order; their pointer fields are filled when the package is written, and stay null here.
// Screens and movies are put together by ScreenWriter and MovieWriter.
class FrontEndPackage
{
public:
    FrontEndPackage();
    FrontEndPackage(const FrontEndPackage&) = delete;

    CePackage* GetHeader() const { return m_pHeader; }

    // A zeroed record, with room behind it.
    template<class T>
    T* New(std::size_t moreBytes = 0)
    {
        return reinterpret_cast<T*>(m_records.emplace_back(sizeof(T) + moreBytes).data());
    }
    std::int32_t GetName(const std::string& text); // 0 is the empty text

    // Targets are records, or fields of records.
    template<class T>
    void Point(Ptr32<T>& field, const std::type_identity_t<T>* target)
    {
        m_distances[&field] = { &field, target };
    }
    template<class T>
    void Point(CeOffset<T>& field, const void* record, const std::type_identity_t<T>* target)
    {
        m_distances[&field] = { record, target };
    }
    template<class T>
    T* GetTarget(const Ptr32<T>& field) const
    {
        const auto found = m_distances.find(&field);
        return found == m_distances.end() ? nullptr
                                          : static_cast<T*>(const_cast<void*>(found->second.m_pTarget));
    }
    // To a resource of this pack or of one that is loaded before it.
    template<class T>
    void Refer(Ptr32<T>& field, const std::string& fullName)
    {
        m_references[&field] = fullName;
    }

    // Into a list that is linked through m_pNext.
    template<class T>
    void Append(Ptr32<T>& first, std::type_identity_t<T>* item)
    {
        Link(&first, item, &item->m_pNext);
    }
    template<class T>
    void Prepend(Ptr32<T>& first, std::type_identity_t<T>* item)
    {
        if (T* const former = GetTarget(first))
        {
            Point(item->m_pNext, former);
            Point(first, item);
        }
        else
            Append(first, item);
    }

    // An object of scale 1 in the tree below the parent; without one, outside any tree.
    template<class T>
    T* NewObject(CeObjectType type, CeObject* parent, std::size_t moreBytes = 0)
    {
        T* const object = New<T>(moreBytes);
        InitObject(object, type, parent);
        return object;
    }
    template<class T>
    T* NewNamedObject(Ptr32<T>& list, CeObjectType type, const std::string& name, CeObject* parent,
                      std::size_t moreBytes = 0)
    {
        T* const object = NewObject<T>(type, parent, moreBytes);
        Point(object->m_pNames, &m_pHeader->m_names);
        object->m_name = GetName(name);
        Append(list, object);
        return object;
    }

    // What movies stage in the game's world. Without a parent it stands at the top of the package's tree.
    CeGameLink* AddGameLink(std::int32_t kind, const std::string& entity, CeObject* parent = nullptr);
    CeNamedObject* AddLocator(const std::string& name, const Vec3& position, CeObject* parent = nullptr);
    // A start, then two control points and an end for each segment.
    CeSpline* AddSpline(const std::string& name, const std::vector<Vec3>& points);
    struct CurvePoint
    {
        float x;
        float y;
    };
    const CeCurve* AddCurve(const std::vector<CurvePoint>& points);
    CeEulerRecord* AddEulerAngles(CeObject* object);

    // The "SHDR:" resource with values for its float parameters.
    CeShaderParams* GetShader(const std::string& name);
    CeShaderParams* AddShader(const std::string& name,
                              const std::map<std::string, std::vector<float>>& values);
    // The "TEX:" resource as "t_colour".
    void SetTexture(CeDrawable* object, const std::string& name);

    CeMovie* FindMovie(const std::string& name) const;

    // Tracks without a duration last as long as their movie.
    DataBlock& Write(PackWriter& pack, const std::string& name);
    std::uint32_t GetOffset(const void* address) const; // of a record or field in what was written

private:
    struct Distance
    {
        const void* m_pFrom;
        const void* m_pTarget;
    };

    void Link(const void* first, const void* item, const void* next);
    void InitObject(CeObject* object, CeObjectType type, CeObject* parent);
    void PlaceInTree(CeObject* object, CeObject* parent);
    void CompleteDurations();

    std::list<std::vector<std::byte>> m_records; // the header first
    CePackage* m_pHeader;
    std::vector<std::string> m_names;
    std::map<std::string, std::int32_t> m_nameIndices;
    std::map<const void*, Distance> m_distances; // by field, as the next
    std::map<const void*, std::string> m_references;
    std::map<const void*, const void*> m_listEnds;       // the last item's link, by the list's first
    std::map<const std::byte*, std::uint32_t> m_offsets; // by record
    std::map<std::string, CeShaderParams*> m_shaders;
    std::map<std::string, CeTextureRef*> m_textures;
};
