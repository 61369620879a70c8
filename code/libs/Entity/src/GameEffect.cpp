/*
 * Runs a particle effect together with its sound as one game entity. Init takes a definition,
 * registers the entity and its sound, and creates the effect; Update then moves it along its path,
 * rests it when it has faded out with distance, keeps the sound in place and ends it through Term.
 * Three flags steer this: m_playing is set from Start to Stop, m_started stays set after the first
 * Start, and m_heldOff keeps Update from restarting an effect that was stopped on purpose.
 * m_pEffect may be null while the entity lives on, for instance when its definition is disabled,
 * so the methods check for it.
 */
#include "Entity/GameEffect.h"

#include "AnimMgr/AnimResource.h"
#include "AnimMgr/Skeleton.h"
#include "Audio/AudioManager.h"
#include "Base/CommsMessageData.h"
#include "Entity/EntityRecord.h"
#include "GameAudio/EnvMgr.h"
#include "GameDB/EntityRef.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameGeometry.h"
#include "GameUtils/GameUtils.h"
#include "Pfx/PfxDefinition.h"
#include "Player/PlayerMgr.h"
#include "SoundEngine/SoundEngine.h"
#include "Vfx/CollisionImpactMgr.h"
#include "Vfx/VfxEffectHandle.h"
#include "Vfx/VfxMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "gfx/GfxMesh.h"

#include <string_view>
#include <utility>

namespace
{
constexpr std::uint32_t EndsItself = GAME_EFFECT_RANDOM_DURATION | GAME_EFFECT_PLAY_ONCE;

// The name of the effect definition that a file was made into.
class DefinitionName
{
public:
    explicit DefinitionName(const char* file)
    {
        std::string_view name = file ? file : "";
        if (name.ends_with(".lef"))
            name.remove_suffix(4);
        // copy returns the number of characters it wrote, which is where the terminator goes.
        // "fire.lef" ends up as "fire", a null file as an empty name, and a name that is too long
        // is cut to fit.
        m_text[name.copy(m_text, sizeof m_text - 1)] = '\0';
    }
    operator const char*() const { return m_text; }

private:
    char m_text[GameDB::MaxName];
};

PfxEffectDefinition* FindDefinition(const char* file)
{
    return GameDB::FindData<PfxEffectDefinition>(RESTYPE_EFFECT_DEFINITION, DefinitionName(file));
}

// A handle can exist without a definition behind it, so calls that need a real effect test this
// instead of m_pEffect alone.
bool IsBound(const GameEffect& effect)
{
    return effect.m_pEffect && !effect.m_pEffect->m_definition.IsNone();
}

// Decides both whether Init registers a sound object and whether Term unregisters it, so the
// answer must not change while the effect lives. The emitter flag is enough, even with no events.
bool HasSound(const GameEffectDef& def)
{
    return def.m_isEmitter || def.m_startEvent != 0 || def.m_stopEvent != 0;
}

// Of its path animation.
Matrix44 SamplePath(GameEffect& effect, float phase)
{
    effect.m_pathCtrl.SetPhase(phase, AnimCtrl::Loop, false);
    effect.m_pathPose.ResetPose();
    effect.m_pathPose.BlendAnim(effect.m_pathCtrl, 1);
    // The root is the identity, so the bone's matrix serves as the effect's world matrix as it is;
    // m_placement plays no part in it.
    effect.m_pathPose.BuildWorldMatrices(0, MatrixIdentity, 0);
    Matrix44 matrix = MatrixIdentity;
    for (int row = 0; row < 4; ++row)
        matrix.SetRow(row,
                      effect.m_pathPose.GetWorldMatrices()[effect.m_pDefinition->m_pathBone].GetRow(row));
    return matrix;
}

// Where its particles begin: only those that level data or a path places face the way their matrix does.
Matrix44 GetFirstMatrix(GameEffect& effect)
{
    const GameEffectDef& def = *effect.m_pDefinition;
    if (def.Has(GAME_EFFECT_PATH_ANIM))
        return SamplePath(effect, 0);
    // An effect that is created by a spell is turned half round even when level data placed it.
    const bool isPlaced = def.Has(GAME_EFFECT_LEVEL_PLACED) && !def.Has(GAME_EFFECT_BY_SPELL);
    return isPlaced ? effect.m_placement : TurnHalfRound(effect.m_placement);
}

void SetSortAndFade(GameEffect& effect, const GameEffectDef& def)
{
    VfxMgr::SetEffectSortMode(effect.m_pEffect, def.m_sortMode);
    VfxMgr::SetEffectFadeMode(effect.m_pEffect, def.m_fadeMode);
    VfxMgr::SetEffectFadeDistances(effect.m_pEffect, def.m_fadeStart, def.m_fadeEnd);
    // Remembered for Update, which does not rest an effect that fades by its bounds.
    effect.m_boxFade = def.m_fadeMode == PFX_FADE_BOUNDS_CENTRE || def.m_fadeMode == PFX_FADE_BOUNDS_NEAREST;
}

void SetRequests(GameEffect& effect)
{
    const GameEffectDef& def = *effect.m_pDefinition;
    VfxEffectHandle& handle = *effect.m_pEffect;
    // A Bezier path wins over a procedural curve. SetBezierPath is used here to raise the flag and
    // hand over the pointer on a handle that may be new.
    if (effect.m_pBezierPath)
        effect.SetBezierPath(effect.m_pBezierPath);
    else if (effect.m_pProceduralCurve)
    {
        handle.m_flags |= VFX_SPLINE_PATH;
        handle.m_pPath = effect.m_pProceduralCurve;
    }
    if (def.Has(GAME_EFFECT_FRONT_END))
        handle.m_flags |= VFX_FRONT_END;
    if (def.Has(EndsItself | GAME_EFFECT_PATH_ANIM | GAME_EFFECT_BEZIER_PATH | GAME_EFFECT_BY_SPELL))
        handle.m_flags |= VFX_WATCH_END;
    if (def.Has(GAME_EFFECT_SOUND_AT_LEAD_PARTICLE))
        handle.m_flags |= VFX_TRACK_PARTICLE;
}

// A new, stopped effect behind its handle. False when that file is not loaded.
bool Configure(GameEffect& effect, const char* file, const Matrix44& matrix)
{
    // Runs for a new handle, in Recreate and in LiveEdit, so everything the handle takes from the
    // definition is set again here. That includes blend and tint: values given later through
    // SetBlend or SetTint are replaced by the definition's own.
    const GameEffectDef& def = *effect.m_pDefinition;
    VfxEffectHandle* const handle = effect.m_pEffect;
    if (!VfxMgr::SetEffectDefinition(handle, DefinitionName(file)))
        return false;
    // Comes from ReadScreen: 0 for no screen, negative for behind it.
    handle->m_drawGroup = def.m_screen;
    if (def.Has(GAME_EFFECT_SORTED))
        handle->m_sortGroup = Gfx::NewSortGroup();
    VfxMgr::SetEffectUnscaledClock(handle, def.m_useSystemTimer);
    SetSortAndFade(effect, def);
    if (def.Has(GAME_EFFECT_CULLED))
        VfxMgr::SetEffectKeepBounds(handle);
    if (def.Has(GAME_EFFECT_PLAY_ONCE) && def.Has(GAME_EFFECT_BY_SPELL))
        VfxMgr::SetEffectSpellSort(handle);
    VfxMgr::SetEffectMatrix(handle, matrix);
    VfxMgr::SetEffectBlendParam(handle, def.m_blend);
    VfxMgr::SetEffectTint(handle, def.m_tint);
    SetRequests(effect);
    return true;
}

void CreateVfxEffect(GameEffect& effect, const Matrix44& matrix)
{
    const GameEffectDef& def = *effect.m_pDefinition;
    const PfxEffectDefinition* const definition = FindDefinition(def.m_pEffectFile);
    // A disabled definition leaves m_pEffect null; OnDisableGameEffects calls this again once it
    // is enabled.
    if (!definition || !(definition->m_flags & PFX_DEFINITION_ENABLED))
        return;
    effect.m_pEffect = VfxMgr::CreateEffect();
    VfxMgr::InitEffect(effect.m_pEffect);
    if (Configure(effect, def.m_pEffectFile, matrix) && def.Has(GAME_EFFECT_ON_BY_DEFAULT))
        effect.Start();
}

// Clears the pointer as it destroys, so a second call does nothing.
void DestroyVfxEffect(GameEffect& effect)
{
    if (effect.m_pEffect)
        VfxMgr::DestroyEffect(std::exchange(effect.m_pEffect, nullptr));
}

// So many microseconds from now, on both clocks.
void StopVfxEffect(GameEffect& effect, std::uint64_t delay)
{
    // Both end times are given because the effect may run on either clock, depending on
    // m_useSystemTimer.
    VfxMgr::StopEffect(effect.m_pEffect, g_gameClock.m_scaledTotalMicroseconds + delay,
                       g_realTimeClock.m_totalMicroseconds + delay);
}

void InitSound(GameEffect& effect, const Matrix44& matrix)
{
    AK::SoundEngine::RegisterGameObj(effect.m_handle.m_id, effect.m_pDefinition->m_name.GetText());
    if (effect.m_pDefinition->m_occludable)
        EnvMgr::AddOccludable(&effect.m_handle);
    // Row 2 is the facing direction and is normalized because the matrix may carry scale.
    AudioManager::SetPosition(matrix.GetRow(2).Normalized(), matrix.GetTranslation(), effect.m_handle.m_id);
}

// Must run while m_handle still has its id. The stop event is posted first, then StopAll cuts
// whatever is left on the object before its id is unregistered.
void TermSound(GameEffect& effect)
{
    if (!effect.m_soundOff)
        effect.StopSound();
    if (effect.m_pDefinition->m_occludable)
        EnvMgr::RemoveOccludable(&effect.m_handle);
    AK::SoundEngine::StopAll(effect.m_handle.m_id);
    AK::SoundEngine::UnregisterGameObj(effect.m_handle.m_id);
}

void StartSound(GameEffect& effect)
{
    // Without a start event the sound counts as off and nothing is posted.
    effect.m_soundOff = effect.m_pDefinition->m_startEvent == 0;
    if (!effect.m_soundOff)
        AK::SoundEngine::PostEvent(effect.m_pDefinition->m_startEvent, effect.m_handle.m_id);
}

// One that goes with the lead particle sounds only while there is one.
void UpdateSound(GameEffect& effect)
{
    const VfxEffectHandle* const handle = effect.m_pEffect;
    if (!handle || !HasSound(*effect.m_pDefinition))
        return;
    const bool followsParticle = effect.m_pDefinition->Has(GAME_EFFECT_SOUND_AT_LEAD_PARTICLE);
    if (followsParticle && !(handle->m_flags & VFX_PARTICLE_VALID))
    {
        // The exchange lets the stop go out once, on the first update without a particle, and not
        // again until StartSound has cleared the flag.
        if (!std::exchange(effect.m_soundOff, true))
            effect.StopSound();
        return;
    }
    const Matrix44& place = followsParticle ? handle->m_particleTransform : handle->m_worldMatrix;
    AudioManager::SetPosition({ 0, 0, 1 }, place.GetTranslation(), effect.m_handle.m_id);
    // Start leaves m_soundOff set for these effects, so the sound begins here, after its position
    // has been set to the particle's.
    if (followsParticle && effect.m_soundOff)
        StartSound(effect);
}

void FollowPathAnim(GameEffect& effect)
{
    const AnimResource& anim = *effect.m_pDefinition->m_pPathAnim;
    const std::int64_t elapsed = g_gameClock.m_scaledTotalMicroseconds - effect.m_startTime;
    const float frames = std::abs(elapsed * 1e-6f * anim.m_framesPerSecond);
    // Two seconds at 30 frames per second make 60 frames, which is phase 0.5 of a path with 120
    // keys. A path without keys counts as finished at once.
    const float phase = anim.m_keyCount > 0 ? frames / anim.m_keyCount : 1;
    // Holding it off keeps Update from starting the path afresh in the same call.
    if (phase > 0.9999f && effect.m_playing && !effect.m_pDefinition->Has(GAME_EFFECT_LOOP_PATH))
        effect.Stop(true);
    effect.SetMatrix(SamplePath(effect, phase));
}

// Zero means no limit. Otherwise the time counts down by the scaled step, and the update that
// brings it to zero or below reports the end, so an exact zero is not mistaken for no limit.
bool HasTimeRunOut(GameEffect& effect)
{
    if (effect.m_secondsLeft == 0)
        return false;
    effect.m_secondsLeft -= g_gameClock.m_scaledStepSeconds;
    return effect.m_secondsLeft <= 0;
}

// Once a frame's checks find that the time has run out, or that an effect which ends itself is
// over, Term is the last thing done, since it may free the effect. Other effects that finish keep
// their entity.
void Update(void* owner)
{
    GameEffect& effect = *static_cast<GameEffect*>(owner);
    const bool hasStarted = effect.m_pEffect && effect.m_started;
    const bool isOver = hasStarted && (!IsBound(effect) || !effect.IsPlaying());
    if (HasTimeRunOut(effect) || (isOver && effect.m_pDefinition->Has(EndsItself)))
    {
        // Unlinked first, while the object still exists; nothing may touch it after Term.
        CeFrontEndMgr::UnlinkGameObject(&effect);
        effect.Term();
        return;
    }
    if (hasStarted && !isOver && effect.m_pDefinition->Has(GAME_EFFECT_PATH_ANIM))
        FollowPathAnim(effect);

    // One that is too far away rests, unless its particles are what tells the distance.
    if (!effect.m_heldOff)
    {
        const bool rests = effect.m_pEffect && effect.m_pEffect->m_flags & VFX_FADED_OUT && !effect.m_boxFade;
        // Stop(false) leaves m_heldOff clear, so the branch below starts the effect again as soon
        // as it is no longer faded out.
        if (rests && effect.m_playing)
            effect.Stop(false);
        else if (!rests && !effect.m_playing)
            effect.Start();
    }
    UpdateSound(effect);
}

// Applies edited level data to a running effect whose name matches. The edit is read into a
// temporary, so m_pDefinition and the flags tested below stay as they were.
void LiveEdit(void* owner, NamedData* node)
{
    GameEffect& effect = *static_cast<GameEffect*>(owner);
    if (!node->StringEquals("Name", effect.m_pDefinition->m_name) || !IsBound(effect))
        return;
    GameEffectDef edited;
    edited.Init(node);
    const PfxEffectDefinition* const definition = FindDefinition(edited.m_pEffectFile);
    // Rebuilt only when the edit names another loaded definition, and at the place where the
    // effect stands. Configure reads the old definition, so the edited tint, sorting and fading
    // have to be applied after it.
    if (definition && definition != GameDB::GetData(&effect.m_pEffect->m_definition))
        Configure(effect, edited.m_pEffectFile, effect.m_pEffect->m_worldMatrix);
    effect.SetTint(edited.m_tint);
    SetSortAndFade(effect, edited);
    if (effect.m_pDefinition->Has(GAME_EFFECT_ON_BY_DEFAULT))
        effect.Start();
    if (effect.m_pDefinition->Has(GAME_EFFECT_PATH_ANIM | GAME_EFFECT_LEVEL_PLACED))
        effect.SetMatrix(ReadScaledPlacement(*node, &effect.m_scale));
}

// The tweak "DisableGameEffects": the name of a definition, and one of these words.
constexpr std::string_view Enable = "ENABLE";
// Six letters, as many as in Enable, so one length is enough to strip either word.
constexpr std::string_view Disable = "DISABL";

void OnDisableGameEffects(const CommsMessageData& message, void*)
{
    const char* const value = message.GetString("Value");
    std::string_view name = value ? value : "";
    // There must be a name before the word, and the value must fit the buffer below with its
    // terminator.
    if (name.size() <= Disable.size() || name.size() >= GameDB::MaxName)
        return;
    const bool disables = name.ends_with(Disable);
    name.remove_suffix(Disable.size());
    char file[GameDB::MaxName] = {};
    name.copy(file, name.size());
    // "fireDISABL" clears the enabled flag of "fire", and "fireENABLE" sets it. This comes before
    // the loop because CreateVfxEffect reads the flag.
    if (PfxEffectDefinition* const definition = FindDefinition(file))
        definition->m_flags =
            (definition->m_flags & ~PFX_DEFINITION_ENABLED) | (disables ? 0u : PFX_DEFINITION_ENABLED);

    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ENTITY))
    {
        if (entry.m_subtype != GameEffect::Kind)
            continue;
        GameEffect& effect = *static_cast<GameEffect*>(entry.m_pData);
        const char* const ownFile = effect.m_pDefinition->m_pEffectFile;
        // Compared by its beginning, since the effect's own file name may still end in ".lef".
        if (!ownFile || !std::string_view(ownFile).starts_with(name))
            continue;
        if (disables)
            DestroyVfxEffect(effect);
        else if (!effect.m_pEffect)
            CreateVfxEffect(effect, GetFirstMatrix(effect));
    }
}

// Logs lines such as "fire:ENABLE". The type prefix is skipped in the stored name, and data() can
// be printed as text because both views cover whole literals.
void OnQueryGameEffects(const CommsMessageData&, void*)
{
    const std::size_t prefix = strlen(GameDB::GetPrefix(RESTYPE_EFFECT_DEFINITION));
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_EFFECT_DEFINITION))
    {
        const bool enabled =
            static_cast<PfxEffectDefinition*>(entry.m_pData)->m_flags & PFX_DEFINITION_ENABLED;
        LogHook("%s:%s\n", GameDB::GetName(entry.m_pOwner) + prefix, (enabled ? Enable : Disable).data());
    }
}

// Returns a value so that it can initialize a static in GameEffect::Init, which makes it run once
// however many effects there are.
bool RegisterTweaks()
{
    MessageHandlerTable::Register(OnDisableGameEffects, GameEffect::TweakName);
    MessageHandlerTable::Register(OnQueryGameEffects, GameEffect::TweakName);
    return true;
}
}

bool GameEffect::Create(const NamedData* node, GDBHandle* out)
{
    GameEffect* const effect = AllocEntity<GameEffect>("Entity:GameEffect");
    effect->m_ownDefinition.Init(node);
    // Has to follow the definition's Init, which overwrites the flags. It tells GameEffect::Init
    // to keep the scale read on the next line, and Term to free this memory.
    effect->m_ownDefinition.m_flags |= GAME_EFFECT_LEVEL_PLACED;
    effect->Init(ReadScaledPlacement(*node, &effect->m_scale), &effect->m_ownDefinition);
    if (out)
        *out = effect->m_handle;
    return true;
}

// Lets impact effects run as GameEffects in memory that the caller provides, of the two sizes
// given here. Their definition lies outside the effect, so Term cleans up but does not free that
// memory.
const CollisionImpactEffectType& GameEffect::GetImpactEffectType()
{
    static constexpr CollisionImpactEffectType Type = {
        .m_definitionSize = sizeof(GameEffectDef),
        .m_effectSize = sizeof(GameEffect),
        .m_pfnDefine =
            [](void* memory, const NamedData* node)
        {
            GameEffectDef* const definition = new (memory) GameEffectDef;
            definition->Init(node);
            return !definition->m_name.IsNone();
        },
        .m_pfnPlay =
            [](void* memory, const void* definition, const Matrix44& placement)
        {
            GameEffect* const effect = new (memory) GameEffect();
            effect->Init(placement, static_cast<const GameEffectDef*>(definition));
            effect->SetTransform(placement);
            // Init has already started an effect that is on by default; the others start here,
            // once they are in place.
            if (!effect->m_playing)
                effect->Start();
        },
        .m_pfnIsPlaying = [](const void* effect)
        { return static_cast<const GameEffect*>(effect)->IsPlaying(); },
        .m_pfnEnd = [](void* effect) { static_cast<GameEffect*>(effect)->Term(); },
    };
    return Type;
}

// A null definition leaves an inert effect, on which Start, Stop and Term return at once.
// Otherwise the order matters: the entity's handle supplies the id for the sound, the path must be
// ready before its first matrix is sampled, and the sound object must exist before
// CreateVfxEffect, which may start the effect and post its event.
void GameEffect::Init(const Matrix44& placement, const GameEffectDef* definition)
{
    m_pDefinition = definition;
    m_pEffect = nullptr;
    m_playing = m_started = m_soundOff = m_boxFade = false;
    m_secondsLeft = 0;
    if (!definition)
        return;
    [[maybe_unused]] static const bool s_hasTweaks = RegisterTweaks();
    // For a level-placed effect, Create has already filled in the scale.
    if (!definition->Has(GAME_EFFECT_LEVEL_PLACED))
        m_scale = { 1, 1, 1 };
    m_startTime = 0;
    m_pProceduralCurve = nullptr;
    m_pBezierPath = definition->m_pBezierPath;
    m_placement = placement;
    m_tint = definition->m_tint;
    m_heldOff = !definition->Has(GAME_EFFECT_ON_BY_DEFAULT);
    EntityFactory::AddEntityByName(
        definition->m_name, Kind, [](void* effect) { static_cast<GameEffect*>(effect)->Term(); }, &m_handle,
        this);

    const bool hasPathAnim = definition->Has(GAME_EFFECT_PATH_ANIM);
    if (Skeleton* const skeleton = definition->m_pPathSkeleton; hasPathAnim)
    {
        m_pathCtrl.Init(definition->m_pPathAnim, 0, skeleton);
        m_pathPose.Init(false, HEAP_MISSION, skeleton->m_boneCount, skeleton, -1);
    }
    const Matrix44 matrix = GetFirstMatrix(*this);
    if (HasSound(*definition))
        InitSound(*this, hasPathAnim ? matrix : placement);
    CreateVfxEffect(*this, matrix);
    if (definition->m_objectiveMarker)
        PlayerMgr::AddObjectiveMarker(m_handle);
    m_callbacks = { .m_pfnUpdate = Update, .m_pfnLiveEdit = LiveEdit };
    FinishEntity(this, nullptr);
}

// The effect keeps its own copy of the definition, but without the level-placed flag, so Term
// leaves the memory to whoever holds it.
void GameEffect::InitFromNode(const Matrix44& placement, const NamedData* node)
{
    if (node)
        m_ownDefinition.Init(node);
    Init(placement, node ? &m_ownDefinition : nullptr);
}

// Takes down in turn the effect, the marker, the sound and the path pose, and only then the
// handle, whose id the marker and sound still need. A second call finds no definition and returns.
void GameEffect::Term()
{
    if (!m_pDefinition)
        return;
    DestroyVfxEffect(*this);
    if (m_pDefinition->m_objectiveMarker)
        PlayerMgr::RemoveObjectiveMarker(m_handle);
    if (HasSound(*m_pDefinition))
        TermSound(*this);
    if (m_pDefinition->Has(GAME_EFFECT_PATH_ANIM))
        m_pathPose.Term();
    EntityMgr::Delete(&m_handle);
    GameDB::Remove(&m_handle);
    m_handle = {};
    m_playing = false;
    // True just for effects made by Create, which allocated them; the object is gone after this
    // line.
    if (std::exchange(m_pDefinition, nullptr) == &m_ownDefinition &&
        m_ownDefinition.Has(GAME_EFFECT_LEVEL_PLACED))
        MemMgr::Free(this, HEAP_MISSION);
}

// Returns whether there is a particle effect. Without one the sound still starts and m_playing is
// set, so Update does not try again each frame.
bool GameEffect::Start()
{
    if (!m_pDefinition)
        return false;
    if (m_pEffect)
    {
        if (m_pDefinition->m_updateThisFrame)
            KeepUpWithCamera();
        m_startTime = g_gameClock.m_scaledTotalMicroseconds;
        VfxMgr::StartEffect(m_pEffect, m_startTime, g_realTimeClock.m_totalMicroseconds);
        if (m_pDefinition->Has(GAME_EFFECT_RANDOM_DURATION))
        {
            // At least a microsecond: one that is stopped before it has played never counts as finished.
            const float seconds = RandFloat(m_pDefinition->m_minDuration, m_pDefinition->m_maxDuration);
            // A duration of 0.25 seconds becomes 250000 microseconds, and 0 becomes 1.
            StopVfxEffect(*this, static_cast<std::uint64_t>(std::max(seconds * 1e6, 1.0)));
        }
    }
    // The sound counts as off until StartSound says otherwise; with a lead particle that is left
    // to UpdateSound.
    m_playing = m_started = m_soundOff = true;
    if (!m_pDefinition->Has(GAME_EFFECT_SOUND_AT_LEAD_PARTICLE))
        StartSound(*this);
    return m_pEffect;
}

// Holding it off keeps Update from restarting the effect. Update ends it once it has finished,
// going by the play-once flag, which it sees if m_pDefinition points to m_ownDefinition.
void GameEffect::PlayOnce()
{
    m_ownDefinition.m_flags |= GAME_EFFECT_PLAY_ONCE;
    m_heldOff = true;
    // Configure has already run for this handle, so the request it would have made is added by
    // hand.
    if (m_pEffect)
        m_pEffect->m_flags |= VFX_WATCH_END;
    if (!m_playing)
        Start();
}

// holdOff says whether the effect must wait for an explicit Start; with false, Update starts it
// again as soon as it is not faded out.
void GameEffect::Stop(bool holdOff)
{
    if (!m_pDefinition)
        return;
    m_heldOff = holdOff;
    if (m_pEffect)
        StopVfxEffect(*this, 0);
    // Replaces the effect with a new, stopped one at the same place. Recreate stops the sound
    // itself.
    if (m_pEffect && m_pDefinition->Has(GAME_EFFECT_VISIBLE_KILL))
        Recreate();
    else
        StopSound();
    m_playing = false;
}

void GameEffect::Recreate()
{
    StopSound();
    if (m_pEffect)
        Configure(*this, m_pDefinition->m_pEffectFile, m_pEffect->m_worldMatrix);
    m_playing = false;
}

// Uses the stop event if there is one, or else stops what the start event set going on this
// object. m_soundOff is left to the callers.
void GameEffect::StopSound()
{
    if (!m_pDefinition)
        return;
    if (m_pDefinition->m_stopEvent != 0)
        AK::SoundEngine::PostEvent(m_pDefinition->m_stopEvent, m_handle.m_id);
    else if (m_pDefinition->m_startEvent != 0)
        AK::SoundEngine::ExecuteActionOnEvent(m_pDefinition->m_startEvent,
                                              AK::SoundEngine::AkActionOnEventType_Stop, m_handle.m_id);
}

// Stays true after Stop until the effect is flagged as finished, whereas IsRunning turns false at
// once.
bool GameEffect::IsPlaying() const
{
    return m_started && m_pEffect && !(m_pEffect->m_flags & VFX_FINISHED);
}

bool GameEffect::IsRunning() const
{
    return IsPlaying() && m_playing;
}

// For placements from game code, which are turned half round as in GetFirstMatrix; SetMatrix takes
// a matrix as it is.
void GameEffect::SetTransform(const Matrix44& matrix)
{
    SetMatrix(TurnHalfRound(matrix));
}

void GameEffect::SetMatrix(const Matrix44& matrix)
{
    if (m_pEffect)
        VfxMgr::SetEffectMatrix(m_pEffect, matrix);
}

void GameEffect::SetPosition(const Vec3& position)
{
    if (IsBound(*this))
        VfxMgr::SetEffectPosition(m_pEffect, position);
}

// Leaves *out untouched when there is no effect.
void GameEffect::GetPosition(Vec3* out) const
{
    if (m_pEffect)
        *out = m_pEffect->m_worldMatrix.GetTranslation();
}

// Multiplies the current matrix in place, so it belongs after a fresh SetTransform, as in Place;
// with a scale of 2, a second call would give 4.
void GameEffect::ApplyScale()
{
    if (m_pEffect)
        ScaleAxes(&m_pEffect->m_worldMatrix, m_scale);
}

void GameEffect::KeepUpWithCamera()
{
    if (m_pEffect)
        VfxMgr::SetEffectUpdateMode(m_pEffect, VFX_UPDATE_SYNC);
}

void GameEffect::SetBlend(float blend)
{
    if (IsBound(*this))
        VfxMgr::SetEffectBlendParam(m_pEffect, blend);
}

void GameEffect::SetTint(std::uint32_t colour)
{
    m_tint = colour;
    if (IsBound(*this))
        VfxMgr::SetEffectTint(m_pEffect, colour);
}

// The path is kept even without an effect, and SetRequests hands it to the handle when one is
// created.
void GameEffect::SetBezierPath(const PfxBezierPath* path)
{
    m_pBezierPath = path;
    if (!m_pEffect)
        return;
    m_pEffect->m_flags |= VFX_BEZIER_PATH;
    m_pEffect->m_pPath = path;
}

GDBHandle GameEffect::Play(const NamedData* node, const Matrix44& place)
{
    GDBHandle handle;
    CreateEntityFromNode(node, place, &handle);
    if (GameEffect* const effect = EntityRef<GameEffect>(handle).Get())
    {
        Place(handle, place);
        // Its sound begins now, and would follow it only from its first update on.
        AudioManager::SetPosition({ 0, 0, 1 }, place.GetTranslation(), handle.m_id);
        if (!effect->m_playing)
            effect->Start();
    }
    return handle;
}

void GameEffect::Place(const GDBHandle& handle, const Matrix44& place)
{
    if (GameEffect* const effect = EntityRef<GameEffect>(handle).Get())
    {
        effect->SetTransform(place);
        effect->ApplyScale();
    }
}

// Takes the handle away from the caller and lets the effect die out: after FadeTime seconds Update
// ends it. A handle that no longer leads to an effect is just cleared.
void GameEffect::Fade(GDBHandle* handle)
{
    if (GameEffect* const effect = EntityRef<GameEffect>(std::exchange(*handle, {})).Get())
    {
        effect->Stop(true);
        effect->m_secondsLeft = FadeTime;
    }
}

void GameEffect::HandleEvent(const NameKey& event)
{
    if (event == "Activate")
    {
        if (!m_playing)
            Start();
    }
    else if (event == "Deactivate")
    {
        if (m_playing)
            Stop(true);
    }
    else
        FATAL("GameEffect::HandleEvent - Unknown event %s!\n", event.GetText());
}

// Sets the whole state in one call; a null matrix or path leaves the present one. Stopping comes
// first and starting last, so an effect that is switched on begins with its new place, colour and
// path.
void GameEffect::Drive(const Matrix44* matrix, float blend, std::uint32_t tint, bool on,
                       const PfxBezierPath* path)
{
    if (!IsBound(*this))
        return;
    if (!on && m_playing)
        Stop(true);
    if (path)
        SetBezierPath(path);
    if (matrix)
        SetMatrix(*matrix);
    SetBlend(blend);
    SetTint(tint);
    if (on && !m_playing)
        Start();
}
