// Turns the distances in a package into pointers, and finds out whether it is damaged.
#include "AnimMgr/Curve.h"
#include "CeFrontEndLocal.h"
#include "CeStoredBlock.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxTexture.h"

#include <algorithm>
#include <type_traits>

namespace
{
// Limits the recursion down through children and node sets as well as the walk up through parents.
constexpr int MaxTreeDepth = 64;
// Siblings are walked in a loop and cost no depth, so a ring among them is found by counting.
constexpr int MaxSiblings = 100000;

// Any type will do for an object, but for those whose drawing reads more than its list has room for.
template<class Record>
bool FitsItsType(const Record& object)
{
    // Record is the type of the list that the object stands in, not what the object claims to be.
    // An object marked as text in the sprite list is a CeDrawable there and is refused.
    switch (object.m_type)
    {
    case CE_OBJECT_BUTTON:
        return std::is_same_v<Record, CeButton>;
    case CE_OBJECT_SPRITE:
        return std::is_base_of_v<CeDrawable, Record>;
    case CE_OBJECT_TEXT:
        return std::is_same_v<Record, CeText>;
    case CE_OBJECT_SCREEN:
        return std::is_same_v<Record, CeScreen>;
    case CE_OBJECT_MODEL:
        return std::is_same_v<Record, CeGameLink>;
    case CE_OBJECT_INSTANCE:
        return std::is_same_v<Record, CeInstance>;
    default:
        return true;
    }
}

template<class Record>
void ResolveObject(CeStoredBlock& block, Record& object)
{
    // The check below, and the casts that later rely on it, hold only as long as the type keeps
    // its value.
    block.Protect(object.m_type);
    block.Require(FitsItsType(object));
    block.Resolve(object.m_pSibling, object.m_pChild);
    block.Expect<CeTransform>(block.Follow(object.m_pParent)); // an object, or the package
}

template<class Record>
void ResolveNamed(CeStoredBlock& block, Record& object)
{
    ResolveObject(block, object);
    block.Resolve(object.m_pNames);
}

template<class Record>
void ResolveDrawable(CeStoredBlock& block, Record& object)
{
    using Owner = std::conditional_t<std::is_same_v<Record, CeScreen>, CePackage, NameTable>;
    // A screen's owner must be the package and the owner of other drawables a name table, which is
    // what Owner selects above.
    ResolveObject(block, object);
    block.Resolve(object.m_pParams, object.m_pMoreParams);
    block.Expect(static_cast<Owner*>(block.Follow(object.m_pOwner)));

    CeTextureBindings* const bindings = block.Follow(object.m_pTextures);
    // The header is claimed before its count is read, and the count decides how many entries are
    // claimed before the loop touches them. Having no bindings at all is allowed.
    if (!bindings || !block.Claim(bindings) || !block.Claim(bindings->begin(), bindings->m_count))
        return;
    block.Protect(bindings->m_count);
    for (CeTextureBindings::Entry& binding : *bindings)
    {
        block.Protect(binding.m_param);
        block.Resolve(binding.m_pReference);
    }
}

void ResolveNavLink(CeStoredBlock& block, CeNavLink& link)
{
    block.Resolve(link.m_pTarget, link.m_pMovie);
}

void ResolveButton(CeStoredBlock& block, CeButton& button)
{
    ResolveDrawable(block, button);
    block.ResolveList(button.m_pLinks, ResolveNavLink);
    block.Resolve(button.m_pShowMovie, button.m_pFocusMovie, button.m_pPressMovie, button.m_pDisabledMovie);
}

void ResolveText(CeStoredBlock& block, CeText& text)
{
    ResolveDrawable(block, text);
    // ResolveDrawable lets the owner be null, but a text must have one.
    block.Require(text.m_pOwner);
    block.Clear(text.m_text.m_pText, CeStoredBlock::TEXT_POINTER);
    block.Clear(text.m_pFont);
}

void ResolveVariable(CeStoredBlock& block, CeScreenVar& variable)
{
    block.Clear(variable.m_value.m_pText, CeStoredBlock::TEXT_POINTER);
}

void ResolveNodeSet(CeStoredBlock& block, CeNodeSet& set)
{
    ResolveNamed(block, set);
    block.Protect(set.m_count);
    // The entries lie behind the set, so they are claimed by its count before the loop goes over
    // them.
    if (block.Claim(set.begin(), set.m_count))
        for (Ptr32<CeObject>& node : set)
            block.Resolve(node);
}

void ResolveInstance(CeStoredBlock& block, CeInstance& instance)
{
    ResolveNamed(block, instance);
    block.Resolve(instance.m_pSet);
}

void ResolveSpline(CeStoredBlock& block, CeSpline& spline)
{
    constexpr int PointsPerSegment = 4;
    constexpr float MaxSegments = 1e6f;
    ResolveNamed(block, spline);
    block.Protect(spline.m_segmentCount, spline.m_pointCount);
    const CeSplineSegment* const segments = block.Follow(spline.m_pSegments);
    // The segment count is a float. The limit keeps the cast to int below within range, and a
    // value that is not a number fails the comparison too. A spline without segments is accepted
    // if its count is below 1.
    if (!block.Require(spline.m_segmentCount <= MaxSegments) || (!segments && spline.m_segmentCount < 1))
        return;
    // Tracks go by the one count, particles by the other.
    const std::uint64_t count = std::max(static_cast<int>(std::max(spline.m_segmentCount, 1.0f)),
                                         spline.m_pointCount / PointsPerSegment);
    // Room is asked for the larger count and one more start behind the last segment. With 2.5
    // segments and 16 points the counts are 2 and 4, so four segments and a start must be
    // readable. Counts below 1 are raised to 1.
    block.Mark(segments, count * sizeof *segments + sizeof segments->m_start, CeStoredBlock::READ);
}

std::size_t GetDataSize(CeLinkKind kind)
{
    // Gives the size of the data that follows a link directly in memory. Several kinds use just
    // the places of a CePlacedLink, and a kind not named here has no data to claim.
    switch (kind)
    {
    case CE_LINK_ANIMATED_OBJECT:
        return sizeof(CePlacedLink);
    case CE_LINK_PLAYER:
    case CE_LINK_BOSS:
    case CE_LINK_SPAWNED_SOLDIER:
    case CE_LINK_SOLDIER:
        return sizeof(CePlacedLink::m_places);
    case CE_LINK_EFFECT:
        return sizeof(CeEffectLink);
    case CE_LINK_CAMERA:
    case CE_LINK_OTHER_CAMERA:
        return sizeof(CeCameraLink);
    case CE_LINK_DEPTH_OF_FIELD:
        return sizeof(CeDepthOfFieldLink);
    case CE_LINK_TONE_MAPPING:
        return sizeof(CeToneMappingLink);
    case CE_LINK_BLOOM:
        return sizeof(CeBloomLink);
    case CE_LINK_LIGHT:
        return CeGameLink::LightDataSize;
    case CE_LINK_LENS_VIGNETTE:
        return sizeof(CeLensVignetteLink);
    case CE_LINK_KEY_LIGHT:
        return sizeof(CeKeyLightLink);
    case CE_LINK_FOG:
        return sizeof(CeFogLink);
    case CE_LINK_COLOUR_GRADING:
        return sizeof(CeColourGradingLink);
    case CE_LINK_FOLLOWER:
        return sizeof(CeFollowerLink);
    case CE_LINK_ANIM_LOCATOR:
        return sizeof(std::int32_t);
    case CE_LINK_SLOW_MOTION:
    case CE_LINK_LUT_CONTROL:
        return sizeof(CeAmountLink);
    default:
        return 0;
    }
}

void ResolveGameLink(CeStoredBlock& block, CeGameLink& link)
{
    ResolveNamed(block, link);
    // The kind decides how much data is claimed and how it is read below, so it must not change
    // after this.
    block.Protect(link.m_kind);
    block.Clear(link.m_pBound);
    block.Clear(link.m_pAnimRequests);
    // The data begins right behind the link and must be claimed before GetData reads it.
    if (!block.ClaimBytes(&link + 1, GetDataSize(link.m_kind)))
        return;
    if (link.m_kind == CE_LINK_EFFECT)
    {
        // The path stays a distance from the link and is not made into a pointer. The distance is
        // therefore protected, and what it leads to must be a spline.
        const CeOffset<CeSpline>& path = link.GetData<CeEffectLink>().m_path;
        block.Protect(path);
        block.Expect(path.From(&link));
    }
    else if (link.m_kind == CE_LINK_LENS_VIGNETTE)
        block.CheckReference(link.GetData<CeLensVignetteLink>().m_pTexture, RESTYPE_TEXTURE);
    else if (link.m_kind == CE_LINK_COLOUR_GRADING)
        block.CheckReference(link.GetData<CeColourGradingLink>().m_pTexture, RESTYPE_TEXTURE);
    else if (link.m_kind == CE_LINK_FOLLOWER)
        block.Protect(link.GetData<CeFollowerLink>().m_entityType);
}

// A camera stands in a list of named objects, which knows nothing of its lens.
void ResolveCamera(CeStoredBlock& block, Ptr32<CeCamera>& field)
{
    const CeCamera* const camera = block.Follow(field);
    block.Expect(camera);
    // The list vouches for the camera as a named object only, so the block must first be shown to
    // hold a whole camera from here on.
    if (camera && block.GetBytesFrom(camera) >= sizeof *camera)
        block.Mark(&camera->m_projection, sizeof camera->m_projection, CeStoredBlock::WRITTEN);
}

void ResolveScreen(CeStoredBlock& block, CeScreen& screen)
{
    ResolveDrawable(block, screen);
    block.ResolveList(screen.m_pLinks, ResolveNavLink);
    block.ResolveList(screen.m_pButtons, ResolveButton);
    block.ResolveList(screen.m_pSprites, ResolveDrawable<CeDrawable>);
    block.ResolveList(screen.m_pTexts, ResolveText);
    block.ResolveList(screen.m_pGameLinks, ResolveGameLink);
    block.ResolveList(screen.m_pNamedObjects, ResolveNamed<CeNamedObject>);
    block.ResolveList(screen.m_pNodeSets, ResolveNodeSet);
    block.ResolveList(screen.m_pInstances, ResolveInstance);
    block.ResolveList(screen.m_pVariables, ResolveVariable);
    ResolveCamera(block, screen.m_pCamera);
    block.Resolve(screen.m_pNames, screen.m_pCameraPlace, screen.m_pDefaultFocus);
    block.Resolve(screen.m_pShowMovie, screen.m_pIdleMovie, screen.m_pIntroMovie,
                  screen.m_pAlternativeIntroMovie, screen.m_pBackMovie, screen.m_pCloseMovie);
    // Both may come out of the resolving as null, which a screen may not have.
    block.Require(screen.m_pOwner && screen.m_pNames);
}

void ResolveMovie(CeStoredBlock& block, CeMovie& movie, const CePackage& package)
{
    block.Resolve(movie.m_pNames, movie.m_pPackage);
    // The movie must name this very package. CeMovies::ForgetPackage finds movies by that pointer,
    // and with a different one they would play on after the package is unloaded. The tracks are
    // loaded only once this holds.
    if (block.Require(movie.m_pNames == &package.m_names && movie.m_pPackage == &package))
        CeTracks::Load(block, &movie);
}

void ResolveCurve(CeStoredBlock& block, CeCurve& curve)
{
    block.Protect(curve.m_keyCount);
    // A negative count is taken as 0, and the product is formed in 64 bits so that a large count
    // cannot wrap round to a small size.
    block.Mark(block.Follow(curve.m_pKeys), std::uint64_t(std::max(curve.m_keyCount, 0)) * sizeof(CurveKey),
               CeStoredBlock::READ);
}

void ResolveEulerAngles(CeStoredBlock& block, CeEulerAngles& angles)
{
    block.Declare(&angles.m_record);
    block.Mark(block.Follow(angles.m_record.m_pRotation), sizeof(Quat), CeStoredBlock::WRITTEN);
}

void ResolveShaderParams(CeStoredBlock& block, CeShaderParams& params)
{
    block.CheckReference(params.m_pShader, RESTYPE_SHADER);
    block.Protect(params.m_entryCount);
    CeShaderParams::Entry* entry = params.GetFirstEntry();
    for (std::uint32_t i = 0; i < params.m_entryCount; ++i, entry = entry->GetNext())
    {
        // Entries vary in length, and each is found from the one before. The entry is claimed
        // before its value count is read, and then its values. If either fails, the place of the
        // next entry cannot be relied on and the walk ends.
        if (!block.Claim(entry) || !block.Claim(entry->GetValues(), entry->m_valueCount))
            return;
        block.Protect(*entry);
    }
}

void ResolveTextureRef(CeStoredBlock& block, CeTextureRef& reference)
{
    block.CheckReference(reference.m_pTexture, RESTYPE_TEXTURE);
    block.Protect(reference.m_created);
}

// These two go the ways of the drawing, which must end.
bool EndsBelow(const CeObject& object, int depth);

bool AllEndBelow(const CeObject* first, int depth)
{
    int count = 0;
    // Siblings share the depth of the first one. An empty list ends at once and is accepted.
    for (const CeObject* object = first; object; object = object->m_pSibling)
        if (++count > MaxSiblings || !EndsBelow(*object, depth))
            return false;
    return true;
}

bool EndsBelow(const CeObject& object, int depth)
{
    // A ring through children or node sets goes deeper each time round until it fails here.
    // Screens and the tree begin at 0, so an object at depth 64 still passes if nothing hangs
    // below it.
    if (depth > MaxTreeDepth)
        return false;
    // The cast relies on ResolveObject, which accepts the instance type for CeInstance records
    // alone.
    CeNodeSet* const set =
        object.m_type == CE_OBJECT_INSTANCE ? static_cast<const CeInstance&>(object).m_pSet.Get() : nullptr;
    // A set may have empty places; they end the way there.
    const auto ends = [depth](const CeObject* node) { return !node || EndsBelow(*node, depth + 1); };
    return (!set || std::ranges::all_of(*set, ends)) && AllEndBelow(object.m_pChild, depth + 1);
}

bool EndsAbove(const CeObject& object)
{
    int depth = 0;
    // The object counts itself, so it passes with 63 others above it and fails with 64. A ring of
    // parents stops at the limit in the same way.
    for (const CeObject* above = &object; above && depth <= MaxTreeDepth; above = above->m_pParent)
        ++depth;
    return depth <= MaxTreeDepth;
}

bool HasNoRings(const CeStoredBlock& block, const CePackage& package)
{
    for (const CeScreen& screen : CeList(package.m_pScreens))
        if (!EndsBelow(screen, 0))
            return false;
    for (const CeMovie& movie : CeList(package.m_pMovies))
        if (!CeTracks::NestingEnds(movie))
            return false;
    // The walks down start from the screens and the tree. The walk up is made from each object the
    // block knows, so objects that hang in neither are covered too.
    return AllEndBelow(package.m_pTree, 0) && block.AllOf<CeObject>(EndsAbove);
}
}

bool CePackage::Relocate(CeStoredBlock& block)
{
    // Declared so that pointers from movies and drawables to the name table find a target of the
    // right type.
    block.Declare(&m_names);
    block.Protect(m_names, m_version, m_handle);
    block.Declare(reinterpret_cast<const CeTransform*>(this)); // it begins as an object does, to be a parent

    block.ResolveList(m_pScreens, ResolveScreen);
    block.ResolveList(m_pMovies,
                      [this](CeStoredBlock& own, CeMovie& movie) { ResolveMovie(own, movie, *this); });
    block.ResolveList(m_pCameras, ResolveNamed<CeNamedObject>);
    block.ResolveList(m_pCurves, ResolveCurve);
    block.ResolveList(m_pEulerAngles, ResolveEulerAngles);
    block.ResolveList(m_pGameLinks, ResolveGameLink);
    block.ResolveList(m_pNamedObjects, ResolveNamed<CeNamedObject>);
    block.ResolveList(m_pSplines, ResolveSpline);
    block.ResolveList(m_pShaderParams, ResolveShaderParams);
    block.ResolveList(m_pTextures, ResolveTextureRef);
    block.Resolve(m_pTree, m_pParent);
    block.Follow(m_pSibling);
    block.Follow(m_pNext);
    // The search for rings follows pointers, so it may run only after the block has been found
    // sound. The order of the two conditions matters.
    return block.IsSound() && block.Require(HasNoRings(block, *this));
}
