/*
 * Gives an entity its render models and the animation object that poses them. CreateModel or
 * CreateModels fills the main model and, for a costume, the outfit's parts; AttachAnimation then
 * hands one animation object to the models that exist by then, so it has to come second. Placement
 * and visibility are afterwards passed on to models and animation together, until ReleaseModels
 * lets go of both. Variations of a mesh share the skeleton of the base mesh, found by cutting the
 * suffix off the name.
 */
#include "Entity/EntityModels.h"

#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "GameDB/NamedData.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderMgrModel.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

static RenderMgrModel* CreatePartModel(const OutfitPart& part)
{
    RenderMgrModel* const model = RenderMgr::CreateModel(part.m_pMesh);
    model->SetMesh(part.GetShownMesh());
    return model;
}

// Searches just the last seven characters. For "guard_var_12" the search starts at 5, finds the
// suffix there and returns 5. "guard_var_0" keeps its full length of 11, because the number must
// be at least 1, and "guard_var_123" keeps 13, because the search starts at 6, past the first
// underscore.
int GetBaseMeshNameLength(const char* mesh)
{
    constexpr char Suffix[] = "_var_";
    constexpr int LongestSuffix = 7; // with two digits
    const int length = static_cast<int>(strlen(mesh));
    const char* const suffix = strstr(mesh + std::max(length - LongestSuffix, 0), Suffix);
    return suffix && atoi(suffix + strlen(Suffix)) >= 1 ? static_cast<int>(suffix - mesh) : length;
}

Skeleton* EntityModels::FindSkeleton(const char* mesh)
{
    char name[GameDB::MaxName];
    snprintf(name, sizeof name, "%.*s", GetBaseMeshNameLength(mesh), mesh);
    return GameDB::FindData<Skeleton>(RESTYPE_SKEL, name);
}

AnimObj* EntityModels::CreateSingleAnimation(const char* mesh, const char* name, bool loops)
{
    Skeleton* const skeleton = FindSkeleton(mesh);
    if (!skeleton)
        FATAL("AnimatedObj: Unable to find the skeleton SKL:%.*s", GetBaseMeshNameLength(mesh), mesh);
    // Without a usable name the animation goes by the mesh's full name, variation suffix included,
    // although the skeleton was found by the base name.
    if (!*name || NameKey(name).IsNone())
        name = mesh;
    AnimObj* const animation = AnimMgr::CreateAnimObj(name);
    animation->BindAnimCtrl(name, skeleton, loops);
    return animation;
}

void EntityModels::CreateModel(const char* mesh)
{
    m_pModel = CreatePartModel({ mesh });
}

// Returns false for an entity without a costume and leaves *scale as the caller set it; with one,
// returns true and writes the outfit's scale. anyCostume skips the check that the costume contains
// this mesh.
bool EntityModels::CreateModels(const NamedData& node, const char* mesh, float* scale, bool anyCostume)
{
    const NameKey costume = node.GetText("Costume", "None");
    if (costume.IsNone())
    {
        CreateModel(mesh);
        return false;
    }
    if (!anyCostume && !WardrobeMgr::CostumeHasPart(costume, mesh))
        FATAL("'%s' is not a valid costume for the animated object '%s'.", costume.GetText(),
              node.GetText("Name"));

    Outfit outfit = { .m_main = { mesh } };
    WardrobeMgr::BuildCostume(costume, mesh, &outfit);
    m_pModel = CreatePartModel(outfit.m_main);
    const char* const facsPoses = node.GetText("FacsPoses");
    for (int i = 0; i < outfit.m_partCount; ++i)
    {
        const OutfitPart& part = outfit.m_parts[i];
        m_pParts[i] = CreatePartModel(part);
        // Names clash only if both the part and the entity give one; an empty name on either side
        // goes with anything.
        if (*part.m_pFacsPoses && *facsPoses && strcmp(part.m_pFacsPoses, facsPoses) != 0)
            FATAL(
                "Costume and entity have elements requiring different FACS poses, can have at most one FACS "
                "pose");
    }
    *scale = outfit.m_scale;
    return true;
}

void EntityModels::AttachAnimation(AnimObj* animation, const NamedData& node, const char* mesh)
{
    m_pAnimObj = animation;
    ForEachModel([animation](RenderMgrModel& model) { model.m_pAnimObj = animation; });
    animation->BindCloth(node.GetText("Dynamo", mesh), animation->GetSkeleton());
    if (const char* poses = node.GetText("FacsPoses"); *poses)
    {
        char name[GameDB::MaxName];
        // Poses named "face" are bound as "face_add".
        snprintf(name, sizeof name, "%s_add", poses);
        animation->BindFacs(name);
    }
}

void EntityModels::ReleaseModels()
{
    // Models go first, since they still point to the animation object; the reset below then drops
    // the pointers to what was released.
    ForEachModel([](RenderMgrModel& model) { model.Release(); });
    if (m_pAnimObj)
        m_pAnimObj->Release();
    *this = {};
}

void EntityModels::EnterCell(int cell, const Matrix44& transform)
{
    ForEachModel(
        [&](RenderMgrModel& model)
        {
            model.SetTransform(transform);
            SpPortalMgr::AddObject(&model.m_handle, cell, transform);
        });
}

void EntityModels::SetModelTransform(const Matrix44& transform)
{
    ForEachModel([&](RenderMgrModel& model) { model.SetTransform(transform); });
    if (m_pAnimObj)
        m_pAnimObj->SetWorldMatrix(transform);
}

// A null facsAnim stops whatever plays on the track.
void EntityModels::Talk(const char* facsAnim, int track)
{
    if (m_pAnimObj && facsAnim)
        m_pAnimObj->PlayFacsAnim(facsAnim, true, track);
    else if (m_pAnimObj)
        m_pAnimObj->StopFacsAnim(track);
}

void EntityModels::SetVisible(bool visible)
{
    ForEachModel([visible](RenderMgrModel& model) { model.m_visible = visible; });
    if (m_pAnimObj)
        m_pAnimObj->m_enabled = visible;
}

// Switches the models' updates alone: unlike SetVisible, it leaves m_visible and the animation
// object as they are.
void EntityModels::SetCameraVisible(bool visible)
{
    ForEachModel([visible](RenderMgrModel& model) { model.m_updateEnabled = visible; });
}
