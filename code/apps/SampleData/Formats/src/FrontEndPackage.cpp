/*
 * Builds the records of a front end package in memory and writes them as one block. Until then,
 * links between records are noted in m_distances and links to other resources in m_references,
 * both under the address of the field concerned. Records hold names as indices into one shared
 * table. Write comes last: it lays out the records, then turns the noted addresses into offsets
 * and stores links as distances. A record must therefore stay at its address until it has been
 * written.
 */
#include "SampleData/Formats/FrontEndPackage.h"

#include "AnimMgr/Curve.h"
#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/CeTrack.h"
#include "gfx/GfxContext.h"

#include <algorithm>

FrontEndPackage::FrontEndPackage() : m_pHeader(New<CePackage>())
{
    m_pHeader->m_version = CePackage::Version;
    // Takes index 0 before another name can have it.
    GetName("");
}

std::int32_t FrontEndPackage::GetName(const std::string& text)
{
    // The next free index is offered, but a text that is already known keeps its old one, so
    // m_names and the map stay in step.
    const auto [entry, isNew] = m_nameIndices.try_emplace(text, static_cast<std::int32_t>(m_names.size()));
    if (isNew)
        m_names.push_back(text);
    return entry->second;
}

// Appends to a list without walking it. The map remembers, for the field that heads a list, the
// field where the next item belongs. With A and then B, the head is linked to A and A's next field
// to B. The distance counts from the linking field itself.
void FrontEndPackage::Link(const void* first, const void* item, const void* next)
{
    const void*& end = m_listEnds.try_emplace(first, first).first->second;
    m_distances[end] = { end, item };
    end = next;
}

// A null parent leaves the object outside the tree, unlike in PlaceInTree, where it means the top
// level.
void FrontEndPackage::InitObject(CeObject* object, CeObjectType type, CeObject* parent)
{
    object->m_rotation = QuatIdentity;
    object->m_size = { 1, 1, 1 };
    object->m_type = type;
    if (parent)
        PlaceInTree(object, parent);
}

void FrontEndPackage::PlaceInTree(CeObject* object, CeObject* parent)
{
    // Children keep the order in which they were added. Objects at the top level get no parent
    // link.
    Link(parent ? &parent->m_pChild : &m_pHeader->m_pTree, object, &object->m_pSibling);
    if (parent)
        Point(object->m_pParent, parent);
}

CeGameLink* FrontEndPackage::AddGameLink(std::int32_t kind, const std::string& entity, CeObject* parent)
{
    CeGameLink* const link =
        NewNamedObject(m_pHeader->m_pGameLinks, CE_OBJECT_MODEL, entity, nullptr, CeGameLink::MaxDataSize);
    link->m_kind = static_cast<CeLinkKind>(kind);
    PlaceInTree(link, parent);
    return link;
}

CeNamedObject* FrontEndPackage::AddLocator(const std::string& name, const Vec3& position, CeObject* parent)
{
    CeNamedObject* const locator =
        NewNamedObject(m_pHeader->m_pNamedObjects, CE_OBJECT_LOCATOR, name, nullptr);
    locator->m_position = position;
    PlaceInTree(locator, parent);
    return locator;
}

CeSpline* FrontEndPackage::AddSpline(const std::string& name, const std::vector<Vec3>& points)
{
    // Neighbouring segments share a point, so n segments take 3n + 1 points: 7 points make 2
    // segments.
    const std::size_t count = points.size() / 3;
    // The size passed comes on top of one record, which leaves room for the closing element
    // written below.
    CeSplineSegment* const segments = New<CeSplineSegment>(count * sizeof(CeSplineSegment));
    for (std::size_t i = 0; i < count; ++i)
        segments[i] = { points[3 * i], i + 1.0f, points[3 * i + 1], 0, points[3 * i + 2], 0 };
    // The closing element holds just the end point of the last segment.
    segments[count].m_start = points.back();

    CeSpline* const spline = NewNamedObject(m_pHeader->m_pSplines, CE_OBJECT_SPLINE, name, nullptr);
    spline->m_segmentCount = static_cast<float>(count);
    spline->m_pointCount = static_cast<std::int32_t>(4 * count);
    Point(spline->m_pSegments, segments);
    return spline;
}

const CeCurve* FrontEndPackage::AddCurve(const std::vector<CurvePoint>& points)
{
    CurveKey* const keys = New<CurveKey>(points.size() * sizeof(CurveKey));
    std::ranges::transform(points, keys, [](CurvePoint point) { return CurveKey{ point.x, point.y, 0 }; });
    CeCurve* const curve = New<CeCurve>();
    curve->m_keyCount = static_cast<std::int32_t>(points.size());
    // The working array is a temporary that lives until this statement ends.
    Math_BuildCurve(keys, curve->m_keyCount, std::vector<float>(points.size()).data());
    Point(curve->m_pKeys, keys);
    Append(m_pHeader->m_pCurves, curve);
    return curve;
}

CeEulerRecord* FrontEndPackage::AddEulerAngles(CeObject* object)
{
    CeEulerAngles* const angles = New<CeEulerAngles>();
    Point(angles->m_record.m_pRotation, &object->m_rotation);
    Append(m_pHeader->m_pEulerAngles, angles);
    // The result lies inside the new record. Links to it still work, because GetOffset accepts
    // addresses within a record.
    return &angles->m_record;
}

// Shares one record without values for each shader name. AddShader makes a new record on each call
// and does not enter it here.
CeShaderParams* FrontEndPackage::GetShader(const std::string& name)
{
    CeShaderParams*& params = m_shaders[name];
    if (!params)
        params = AddShader(name, {});
    return params;
}

CeShaderParams* FrontEndPackage::AddShader(const std::string& name,
                                           const std::map<std::string, std::vector<float>>& values)
{
    std::size_t words = 0;
    // One word for the head of an entry and one for each number: entries of 1 and 4 numbers take 7
    // words, or 28 bytes.
    for (const auto& [param, numbers] : values)
        words += 1 + numbers.size();
    CeShaderParams* const params = New<CeShaderParams>(4 * words);
    params->m_entryCount = static_cast<std::uint32_t>(values.size());
    CeShaderParams::Entry* entry = params->GetFirstEntry();
    for (const auto& [param, numbers] : values)
    {
        *entry = { static_cast<std::uint16_t>(GetName(param)), static_cast<std::uint8_t>(numbers.size()),
                   GFX_PARAM_FLOAT };
        std::ranges::copy(numbers, reinterpret_cast<float*>(entry + 1));
        // Called after the entry has been filled in, since entries differ in length.
        entry = entry->GetNext();
    }
    Refer(params->m_pShader, GameDB::GetPrefix(RESTYPE_SHADER) + name);
    Append(m_pHeader->m_pShaderParams, params);
    return params;
}

void FrontEndPackage::SetTexture(CeDrawable* object, const std::string& name)
{
    // Objects with the same texture name share one reference record.
    CeTextureRef*& reference = m_textures[name];
    if (!reference)
    {
        reference = New<CeTextureRef>();
        Refer(reference->m_pTexture, GameDB::GetPrefix(RESTYPE_TEXTURE) + name);
        Append(m_pHeader->m_pTextures, reference);
    }
    // Each object has bindings of its own: the load resolves them with it.
    CeTextureBindings* bindings = GetTarget(object->m_pTextures);
    // A second call for the same object reuses its bindings and replaces the texture.
    if (!bindings)
        bindings = New<CeTextureBindings>(sizeof(CeTextureBindings::Entry));
    bindings->m_count = 1;
    bindings->begin()->m_param = GetName("t_colour");
    Point(bindings->begin()->m_pReference, reference);
    Point(object->m_pTextures, bindings);
}

CeMovie* FrontEndPackage::FindMovie(const std::string& name) const
{
    CeMovie* movie = GetTarget(m_pHeader->m_pMovies);
    // An index of -1 means no name and must be ruled out before the lookup. The search ends with
    // null if nothing matches.
    while (movie && (movie->m_name == -1 || m_names[movie->m_name] != name))
        movie = GetTarget(movie->m_pNext);
    return movie;
}

// A duration of 0 means up to the end of the movie: a start of 4 and an end of 10 give 6. Done at
// writing time, so the end may be set after the tracks were added.
void FrontEndPackage::CompleteDurations()
{
    for (CeMovie* movie = GetTarget(m_pHeader->m_pMovies); movie; movie = GetTarget(movie->m_pNext))
        for (CeTrack* track = GetTarget(movie->m_pTracks); track; track = GetTarget(track->m_pNext))
            if (track->m_duration == 0)
                track->m_duration = movie->m_endTime - track->m_start;
}

DataBlock& FrontEndPackage::Write(PackWriter& pack, const std::string& name)
{
    CompleteDurations();
    DataBlock& data = pack.Add(RESTYPE_FRONTEND, name);
    for (const std::vector<std::byte>& record : m_records)
    {
        data.Align(4);
        // Remembers where the record went, for GetOffset. The names follow directly behind the
        // first record.
        m_offsets[record.data()] = data.AddCopy(record).m_offset;
        if (&record == &m_records.front())
            data.AddNames(m_names);
    }

    // Runs after the layout, when both ends have offsets. A link from 40 to 100 stores 60, and one
    // from 100 back to 40 wraps to 0xFFFFFFC4, which is -60.
    for (const auto& [field, distance] : m_distances)
        if (distance.m_pTarget)
            data[Place<std::uint32_t>{ GetOffset(field) }] =
                GetOffset(distance.m_pTarget) - GetOffset(distance.m_pFrom);
    // In the order of the data, so that the same package is always the same file.
    std::map<std::uint32_t, std::string> references;
    for (const auto& [field, fullName] : m_references)
        references[GetOffset(field)] = fullName;
    for (const auto& [offset, fullName] : references)
        data.Refer(data[Place<std::uint32_t>{ offset }], fullName);
    return data;
}

std::uint32_t FrontEndPackage::GetOffset(const void* address) const
{
    const auto* const byte = static_cast<const std::byte*>(address);
    // Finds the last record that starts at or before the address. A field 12 bytes into a record
    // written at 200 gives 212. The address must lie inside a record that Write has already
    // placed.
    const auto& [start, offset] = *std::prev(m_offsets.upper_bound(byte));
    return offset + static_cast<std::uint32_t>(byte - start);
}
