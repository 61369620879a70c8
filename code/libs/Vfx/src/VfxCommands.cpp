// Handles, and the commands by which their owners reach the effects.
#include "Vfx/src/VfxLocal.h"

#include "Pfx/PfxEffect.h"
#include "RenderMgr/RenderMgrModel.h"

#include <cmath>

namespace
{
enum class CommandType
{
    Create,
    Destroy,
    Place,
    Start,
    Stop,
    Tint,
    Projection,
    Blend,
    Force,
    SortMode,
    KeepBounds,
    UnscaledClock,
    Target,
    UpdateMode,
    SpellSort,
    FadeMode,
    FadeDistances,
};

// The command's type tells which member holds: m_mode for SortMode, UpdateMode and FadeMode,
// m_vector for Force and Target. Place, KeepBounds and SpellSort read none.
union Arguments
{
    PfxClocks m_time;
    std::uint32_t m_colour;
    const Matrix44* m_pProjection;
    float m_blend;
    Vec3 m_vector;
    std::int32_t m_mode;
    bool m_on;
    PfxRange<float> m_distances;
};

struct VfxCommand
{
    VfxEffectHandle* m_pTarget;
    CommandType m_type;
    Arguments m_arguments;
};

PooledList<VfxCommand> s_commands;

void QueueCommand(VfxEffectHandle* handle, CommandType type, const Arguments& arguments = {})
{
    s_commands.PushBack({ handle, type, arguments });
}

// Changes the one bit and leaves the rest: with VFX_FINISHED, 0x04 becomes 0x0C when on, and 0x0C
// becomes 0x04 when off.
void SetFlag(std::uint32_t* flags, std::uint32_t flag, bool on)
{
    *flags = on ? *flags | flag : *flags & ~flag;
}

void Change(PfxEffect* effect, const VfxCommand& command)
{
    const Arguments& arguments = command.m_arguments;
    switch (command.m_type)
    {
    case CommandType::Place:
        // Read from the handle now, not from the command: after positions 1 and 2 in one frame,
        // both Place commands copy position 2.
        effect->m_world = command.m_pTarget->m_worldMatrix;
        break;
    case CommandType::Start:
        Pfx::StartEffect(effect, arguments.m_time);
        break;
    case CommandType::Stop:
        Pfx::StopEffect(effect, arguments.m_time);
        break;
    case CommandType::Tint:
        effect->m_tint = arguments.m_colour;
        break;
    case CommandType::Projection:
        effect->m_pProjection = arguments.m_pProjection;
        break;
    case CommandType::Blend:
        effect->m_blend = arguments.m_blend;
        break;
    case CommandType::Force:
        effect->m_force = arguments.m_vector;
        break;
    case CommandType::SortMode:
        effect->m_sortMode = static_cast<PfxSortMode>(arguments.m_mode);
        break;
    case CommandType::KeepBounds:
        effect->m_flags |= PFX_EFFECT_KEEP_BOUNDS;
        break;
    case CommandType::UnscaledClock:
        SetFlag(&effect->m_flags, PFX_EFFECT_UNSCALED_CLOCK, arguments.m_on);
        break;
    case CommandType::Target:
    {
        const Matrix44 target = MakeTranslation(arguments.m_vector);
        Pfx::SetEffectTarget(effect, target);
        break;
    }
    case CommandType::UpdateMode:
        // Any other mode leaves both flags alone; a valid one sets its own flag and clears the
        // other, so the two exclude each other.
        if (arguments.m_mode != VFX_UPDATE_SYNC && arguments.m_mode != VFX_UPDATE_THREAD)
            break;
        SetFlag(&effect->m_flags, PFX_EFFECT_SYNC_UPDATE, arguments.m_mode == VFX_UPDATE_SYNC);
        SetFlag(&effect->m_flags, PFX_EFFECT_THREAD_UPDATE, arguments.m_mode == VFX_UPDATE_THREAD);
        break;
    case CommandType::SpellSort:
        effect->m_flags |= PFX_EFFECT_SPELL_SORT;
        effect->m_sortMode = PFX_SORT_BOUNDS_CENTRE;
        break;
    case CommandType::FadeMode:
        effect->m_fadeMode = static_cast<PfxFadeMode>(arguments.m_mode);
        // The modes from PFX_FADE_PATH_CENTRE on need the bounds of a path. That is checked here
        // because the effect may not exist yet when the command is queued.
        if (effect->m_fadeMode >= PFX_FADE_PATH_CENTRE && !effect->Has(PFX_EFFECT_HAS_PATH_BOUNDS))
            effect->m_fadeMode = PFX_FADE_LOCATION;
        break;
    case CommandType::FadeDistances:
        effect->m_fadeStartDistance = arguments.m_distances.m_min;
        effect->m_fadeEndDistance = arguments.m_distances.m_max;
        break;
    case CommandType::Create:
    case CommandType::Destroy:
        break;
    }
}

// Runs one command against the handle as it is now. Create builds the new effect from the
// definition alone, so tint, placement and other settings queued earlier went to the old effect
// and have to be queued again after it.
void Execute(const VfxCommand& command)
{
    VfxEffectHandle* const handle = command.m_pTarget;
    if (command.m_type == CommandType::Create)
    {
        // Looked up now, so two known definitions set before one update both build the later one.
        // Without data the old effect stays.
        if (const void* const definition = GameDB::GetData(&handle->m_definition))
        {
            Pfx::KillEffect(handle->m_pEffect);
            handle->m_pEffect = Pfx::CreateEffect(static_cast<const PfxEffectDefinition*>(definition));
        }
    }
    else if (command.m_type == CommandType::Destroy)
    {
        Pfx::KillEffect(handle->m_pEffect);
        // The end of the handle's memory, so nothing may be queued for it after DestroyEffect.
        MemMgr::Free(handle, handle->m_heap);
    }
    else if (handle->m_pEffect)
        Change(handle->m_pEffect, command);
}

// Keeps an effect on its bone by queueing commands, so start, stop and placement take hold when
// the queue is next processed. While the bone is shown the handle's matrix is overwritten at each
// call, and one that the owner sets does not last.
void FollowBone(VfxEffectHandle* handle, const PfxClocks& time)
{
    const PfxPlayState state = handle->m_pEffect->m_playState;
    const int bone = *handle->m_pAttachBone;
    Matrix44 boneMatrix;
    // Both must hold: a draw weight above 0.0001 and a matrix. If either fails, an effect that
    // plays is stopped and its last placement stays.
    if (handle->m_pAttachModel->GetBoneDrawWeight(bone) > 0.0001f &&
        handle->m_pAttachModel->GetBoneMatrix(bone, &boneMatrix))
    {
        if (state == PfxPlayState::Stopped)
            VfxMgr::StartEffect(handle, time.m_game, time.m_unscaled);
        VfxMgr::SetEffectMatrix(handle, handle->m_attachOffset * boneMatrix);
    }
    else if (state == PfxPlayState::Playing)
        VfxMgr::StopEffect(handle, time.m_game, time.m_unscaled);
}
}

void VfxCommands::Init()
{
    s_commands.Init("Vfx:VfxCmdBuffer", HEAP_MAIN, 16384);
    s_commands.Release(s_commands.AllocNode()); // the first chunk is there before it is needed
}

void VfxCommands::Term()
{
    // Runs none of the commands still queued. Destroyed handles are freed only by ProcessCommands,
    // which therefore has to come first.
    s_commands.Reset();
}

void VfxCommands::ProcessCommands()
{
    for (const VfxCommand& command : s_commands)
        Execute(command);
    s_commands.RemoveAll();
}

// Takes over what the owner wrote into the handle and writes the answers back. Without an effect
// it returns at once, and the answer flags keep their last values.
void VfxCommands::UpdateEffectHandle(VfxEffectHandle* handle, const PfxClocks& time)
{
    PfxEffect* const effect = handle->m_pEffect;
    if (!effect)
        return;
    if (handle->m_pAttachModel && handle->m_pAttachBone && *handle->m_pAttachBone != -1)
        FollowBone(handle, time);

    // Copied at each call, since owners write m_pPath without a command. With both flags set the
    // Bezier path wins; with neither, the effect's paths stay as they were.
    if (handle->m_flags & VFX_BEZIER_PATH)
        effect->m_pBezierPath = static_cast<const PfxBezierPath*>(handle->m_pPath);
    else if (handle->m_flags & VFX_SPLINE_PATH)
        effect->m_pSplinePath = static_cast<const PfxSplinePath*>(handle->m_pPath);

    // Without the request the answer bit is left as it was, not cleared; the same goes for
    // VFX_PARTICLE_VALID below.
    if (handle->m_flags & VFX_WATCH_END)
        SetFlag(&handle->m_flags, VFX_FINISHED, Pfx::IsEffectFinished(effect));
    if (handle->m_flags & VFX_TRACK_PARTICLE)
        SetFlag(&handle->m_flags, VFX_PARTICLE_VALID,
                Pfx::GetParticleTransform(effect, &handle->m_particleTransform));
    SetFlag(&handle->m_flags, VFX_FADED_OUT, std::abs(effect->m_fade - 1) < 0.000797f);
}

VfxEffectHandle* VfxMgr::CreateEffect()
{
    VfxEffectHandle* const handle = static_cast<VfxEffectHandle*>(
        MemMgr::Alloc(16, sizeof(VfxEffectHandle), "VfxMgr::CreateEffect", HEAP_MISSION));
    *handle = { .m_heap = HEAP_MISSION };
    char name[GameDB::MaxName];
    GameDB::MakeResourceName(RESTYPE_VFXEFFECT, name, sizeof name, "Effect");
    GameDB::Add(&handle->m_handle, RESTYPE_VFXEFFECT, name, handle);
    return handle;
}

// Resets all but the database handle and the heap, which Destroy needs. The effect pointer becomes
// null without the effect being killed, so this belongs before the handle has an effect.
void VfxMgr::InitEffect(VfxEffectHandle* handle)
{
    *handle = { .m_attachOffset = MatrixIdentity,
                .m_handle = handle->m_handle,
                .m_sortGroup = -1,
                .m_worldMatrix = MatrixIdentity,
                .m_particleTransform = MatrixIdentity,
                .m_heap = handle->m_heap };
}

// The handle leaves the database at once, but its memory lives until the command runs, because
// commands queued earlier still read it.
void VfxMgr::DestroyEffect(VfxEffectHandle* handle)
{
    QueueCommand(handle, CommandType::Destroy);
    // A Create that is still queued reads this field when it runs, and so no longer refers to the
    // old definition.
    handle->m_definition = {};
    GameDB::Remove(&handle->m_handle);
}

// True means that the name is known, not that the effect exists: m_pEffect changes when the Create
// command runs. Commands queued after this call reach the new effect.
bool VfxMgr::SetEffectDefinition(VfxEffectHandle* handle, const char* name)
{
    if (!GameDB::Find(RESTYPE_EFFECT_DEFINITION, name, &handle->m_definition))
        return false;
    QueueCommand(handle, CommandType::Create);
    return true;
}

void VfxMgr::StartEffect(VfxEffectHandle* handle, std::uint64_t gameTime, std::uint64_t unscaledTime)
{
    QueueCommand(handle, CommandType::Start, { .m_time = { gameTime, unscaledTime } });
}

void VfxMgr::StopEffect(VfxEffectHandle* handle, std::uint64_t gameTime, std::uint64_t unscaledTime)
{
    QueueCommand(handle, CommandType::Stop, { .m_time = { gameTime, unscaledTime } });
}

void VfxMgr::SetEffectMatrix(VfxEffectHandle* handle, const Matrix44& matrix)
{
    handle->m_worldMatrix = matrix;
    QueueCommand(handle, CommandType::Place);
}

// Changes only the translation; the rest of the matrix stays as set before.
void VfxMgr::SetEffectPosition(VfxEffectHandle* handle, const Vec3& position)
{
    handle->m_worldMatrix.SetTranslation(position);
    QueueCommand(handle, CommandType::Place);
}

void VfxMgr::SetEffectTint(VfxEffectHandle* handle, std::uint32_t colour)
{
    QueueCommand(handle, CommandType::Tint, { .m_colour = colour });
}

void VfxMgr::SetEffectProjection(VfxEffectHandle* handle, const Matrix44* projection)
{
    QueueCommand(handle, CommandType::Projection, { .m_pProjection = projection });
}

void VfxMgr::SetEffectBlendParam(VfxEffectHandle* handle, float blend)
{
    QueueCommand(handle, CommandType::Blend, { .m_blend = blend });
}

void VfxMgr::SetEffectForce(VfxEffectHandle* handle, const Vec3& force)
{
    QueueCommand(handle, CommandType::Force, { .m_vector = force });
}

void VfxMgr::SetEffectSortMode(VfxEffectHandle* handle, PfxSortMode mode)
{
    QueueCommand(handle, CommandType::SortMode, { .m_mode = mode });
}

void VfxMgr::SetEffectKeepBounds(VfxEffectHandle* handle)
{
    QueueCommand(handle, CommandType::KeepBounds);
}

void VfxMgr::SetEffectUnscaledClock(VfxEffectHandle* handle, bool on)
{
    QueueCommand(handle, CommandType::UnscaledClock, { .m_on = on });
}

void VfxMgr::SetEffectTarget(VfxEffectHandle* handle, const Vec3& target)
{
    QueueCommand(handle, CommandType::Target, { .m_vector = target });
}

// The value is not checked here; Change ignores one that is neither mode.
void VfxMgr::SetEffectUpdateMode(VfxEffectHandle* handle, int mode)
{
    QueueCommand(handle, CommandType::UpdateMode, { .m_mode = mode });
}

void VfxMgr::SetEffectSpellSort(VfxEffectHandle* handle)
{
    QueueCommand(handle, CommandType::SpellSort);
}

void VfxMgr::SetEffectFadeMode(VfxEffectHandle* handle, PfxFadeMode mode)
{
    QueueCommand(handle, CommandType::FadeMode, { .m_mode = mode });
}

// The range carries start as m_min and end as m_max, and Change reads them back in that sense.
void VfxMgr::SetEffectFadeDistances(VfxEffectHandle* handle, float start, float end)
{
    QueueCommand(handle, CommandType::FadeDistances, { .m_distances = { start, end } });
}
