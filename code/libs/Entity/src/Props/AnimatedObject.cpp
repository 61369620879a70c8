/*
 * Makes a prop from a data node, either a skinned mesh with an animation or a plain mesh, with a
 * movie and a sound emitter if the data ask for them. Create settles scale and look first, then
 * the placement, and hooks up a callback that moves the sound after the animation update and may
 * end the object. SetTransform and SetVisible change the prop later, and Place joins the two. Bone
 * queries go through the animation object, so they fail for a prop that has none.
 */
#include "Entity/AnimatedObject.h"

#include "AnimMgr/AnimObj.h"
#include "Audio/AudioManager.h"
#include "Entity/EntityRecord.h"
#include "InteractionMgr/InteractionMgr.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

namespace
{
constexpr float JumpDistanceSquared = 0.2f; // a cloth does not trail behind a longer move

void Term(void* data)
{
    AnimatedObject* const object = static_cast<AnimatedObject*>(data);
    if (object->m_isEmitter)
    {
        AK::SoundEngine::StopAll(object->m_handle.m_id);
        AK::SoundEngine::UnregisterGameObj(object->m_handle.m_id);
    }
    CeFrontEndMgr::StopMovie(object->m_pMovie);
    InteractionMgr::Unregister(&object->m_handle);
    object->ReleaseModels();
    // Last, since the steps above still read the object.
    FreeEntity(object);
}

void PostAnimUpdate(void* owner)
{
    AnimatedObject* const object = static_cast<AnimatedObject*>(owner);
    if (object->m_isEmitter)
        AudioManager::SetPosition({ 0, 0, 1 }, object->m_matrix.GetTranslation(), object->m_handle.m_id);
    // Term frees the object, so nothing here may touch it afterwards.
    if (object->m_removeWhenFinished && object->m_pAnimObj && object->m_pAnimObj->m_animFinished)
        Term(object);
}

CeMovie* StartMovie(const NamedData& node)
{
    const char* const name = node.GetText("MovieName");
    const bool loops = node.GetFloat("MovieLooped") != 0;
    // Without a name there is no movie, and the object keeps a null pointer.
    if (!*name)
        return nullptr;
    if (node.StringEquals("Creation", "Immediate")) // the load is under way
        return CeFrontEndMgr::RequestMovieStart(name, loops);
    CeMovie* const movie = CeFrontEndMgr::FindMovieAndBind(name);
    CeFrontEndMgr::PlayMovie(movie, CE_PLAY_IN_GAME_TIME | (loops ? CE_PLAY_LOOPING : CE_PLAY_ONCE), 0, false,
                             nullptr);
    return movie;
}

void CreateAnimation(AnimatedObject* object, const NamedData& node, const char* mesh)
{
    object->AttachAnimation(EntityModels::CreateSingleAnimation(mesh, node.GetText("AnimatedGFF"),
                                                                node.GetBoolDefault("AnimationLooped", true)),
                            node, mesh);
}

void CreateLook(AnimatedObject* object, const NamedData& node)
{
    // RenderMesh wins when both are given; SkinMesh, and an animation with it, is used only when
    // RenderMesh is empty.
    const bool isSkinned = !*node.GetText("RenderMesh");
    const char* const mesh = node.GetText(isSkinned ? "SkinMesh" : "RenderMesh");
    if (!*mesh)
        return;
    // On success this replaces the Scale that Create has read, so it must run before Create scales
    // the matrix.
    if (float scale; object->CreateModels(node, mesh, &scale))
        object->m_scale = { scale, scale, scale };
    if (isSkinned)
        CreateAnimation(object, node, mesh);
    if (!node.GetBoolDefault("Culled", true))
        object->m_pModel->m_cullByFrustum = false;
}
}

bool AnimatedObject::Create(const NamedData* node, GDBHandle* out)
{
    AnimatedObject* const object = AllocEntity<AnimatedObject>("Entity:AnimatedObject");
    object->m_name = node->GetStringOrNull("Name");
    EntityFactory::AddEntity(node, object, &object->m_handle, Kind, Term);
    node->GetVector("Scale", &object->m_scale);
    CreateLook(object, *node);

    // A reference, so ScaleAxes changes the object's own matrix and the later steps see the scaled
    // one.
    Matrix44& matrix = object->m_matrix = ReadPlacement(*node);
    ScaleAxes(&matrix, object->m_scale);
    object->m_position = matrix.GetTranslation();
    object->m_cell = ReadCell(*node, matrix);
    object->SetModelTransform(matrix);
    object->EnterCell(object->m_cell, matrix);
    SpPortalMgr::UpdateObject(&object->m_handle, matrix);
    object->SetVisible(node->GetFloat("Visible") > 0);

    object->m_isEmitter = node->GetFloat("IsEmitter") != 0;
    if (object->m_isEmitter)
        AK::SoundEngine::RegisterGameObj(object->m_handle.m_id, object->m_name.GetText());
    object->m_callbacks.m_pfnPostAnimUpdate = PostAnimUpdate;
    FinishEntity(object, out);
    object->m_pMovie = StartMovie(*node); // last: its first keys act on the object at once
    return true;
}

void AnimatedObject::SetTransform(const Matrix44& matrix)
{
    // Measured before m_matrix is overwritten. The limit is a squared length: a move of 0.4 gives
    // 0.16 and leaves the cloth alone, while one of 0.5 gives 0.25 and settles it.
    const Vec3 move = matrix.GetTranslation() - m_matrix.GetTranslation();
    if (m_pAnimObj && move.LengthSquared() > JumpDistanceSquared)
        m_pAnimObj->SettleCloth();
    m_matrix = matrix;
    SetModelTransform(matrix);
}

void AnimatedObject::SetVisible(bool visible)
{
    if (visible == m_visible)
        return;
    m_visible = visible;
    EntityModels::SetVisible(visible);
}

void AnimatedObject::Place(const Matrix44& matrix, bool moves, bool shown)
{
    if (moves)
        SetTransform(matrix);
    SetVisible(shown);
}

bool AnimatedObject::FindBone(const char* name, int* cachedBone) const
{
    if (!m_pAnimObj)
        return false;
    // A negative cache means that the bone has not been found yet. The index is not checked
    // against the name again, so a caller needs a separate cache for each bone.
    if (*cachedBone < 0)
        *cachedBone = m_pAnimObj->GetBoneIndex(name);
    return *cachedBone >= 0;
}

bool AnimatedObject::GetBoneWorldMatrix(const char* name, Matrix44* out, int* cachedBone) const
{
    Matrix44 bone;
    // On failure the caller's matrix is left as it was. On success the bone's matrix, which is
    // relative to the model, is taken into the world by m_matrix.
    if (!FindBone(name, cachedBone) || !m_pAnimObj->GetBoneMatrix(&bone, *cachedBone))
        return false;
    *out = bone * m_matrix;
    return true;
}
