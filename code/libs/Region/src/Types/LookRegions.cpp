// Regions that change how the world looks.
#include "Entity/GameEffect.h"
#include "GameDB/EntityRef.h"
#include "GameDB/NamedDataItems.h"
#include "Region/RegionTypes.h"
#include "Region/src/RegionLocal.h"
#include "RenderMgr/RenderMgrComms.h"
#include "gfx/GfxLUT.h"

#include <algorithm>

namespace
{
// One effect with what to do to it. The name is read in Init, and m_effect is filled from it in
// PostCreate.
struct EffectAction
{
    NameKey m_effectName;
    NameKey m_action;
    bool m_oneShot = false;
    bool m_done = false;
    EntityRef<GameEffect> m_effect;

    // The action is a parameter because leaving the region sends "Off" to entries whose own action
    // may differ. Other action names, or an effect that is not there, change nothing in the world.
    void Perform(const NameKey& action)
    {
        // Set before the effect is looked up, so a one-shot entry is used up at its first call
        // whether or not the effect exists.
        m_done = m_oneShot;
        GameEffect* const effect = m_effect.Get();
        if (effect && action == "On")
            effect->Start();
        else if (effect && action == "Off")
            effect->Stop(true);
        else if (effect && action == "Kill")
            effect->Recreate();
    }
};

struct EffectActions : PooledList<EffectAction>
{
    // "Effect" gives the count, and the action and "OneShot" are taken at the same index. Items
    // with the action "None" are left out, so a position in this list need not match the one in
    // the data.
    void Read(const NamedData& node, const char* actionKey, const char* tag)
    {
        Init(tag, HEAP_MISSION, 8);
        for (int i = 0, count = CountItems(node, "Effect"); i < count; ++i)
            if (const NameKey action = ReadItem(node, actionKey, i); action != "None")
                PushBack({ ReadItem(node, "Effect", i), action, ReadItem(node, "OneShot", i) == "true" });
    }

    // Skips the one-shot entries that have already run.
    void Apply()
    {
        for (EffectAction& entry : *this)
            if (!entry.m_done)
                entry.Perform(entry.m_action);
    }
};

// Switches placed effects at entry and exit, and for the time between.
struct GameEffectTriggerRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:GameEffectTriggerRegion", REGIONS_GAME_EFFECT,
                                         SERVES_SET_TRIGGER };

    EffectActions m_lstEnter;
    EffectActions m_lstExit;
    EffectActions m_lstInside;

    // The same "Effect" items are read three times, each time with another action key, so one
    // effect can be in several lists.
    bool Init(const NamedData& node)
    {
        m_lstEnter.Read(node, "EnterAction", "Region:VFX_Enter");
        m_lstExit.Read(node, "ExitAction", "Region:VFX_Exit");
        m_lstInside.Read(node, "InsideAction", "Region:VFX_Inside");
        return true;
    }

    // Turns the names into references, which must happen before Update can affect an effect.
    void PostCreate()
    {
        for (EffectActions* const list : { &m_lstEnter, &m_lstExit, &m_lstInside })
            for (EffectAction& entry : *list)
                entry.m_effect = EntityRef<GameEffect>::Find(entry.m_effectName.GetText());
    }

    void Update()
    {
        BaseRegion::Update();
        if (m_entered)
        {
            m_lstEnter.Apply();
            // The inside actions also run once at entry, not at each update.
            m_lstInside.Apply();
        }
        else if (m_left)
        {
            m_lstExit.Apply();
            // Calls Perform directly, past the m_done test in Apply. A one-shot inside effect is
            // therefore still switched off at exit.
            for (EffectAction& entry : m_lstInside)
                entry.Perform("Off");
        }
    }

    // Gives back what the three lists took in Read.
    void Term()
    {
        for (EffectActions* const list : { &m_lstEnter, &m_lstExit, &m_lstInside })
            list->Reset();
    }
};

// Blends a colour grading in, which fades towards its boundary.
struct LUTRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:Region_LUT", REGIONS_CONTROL };
    static constexpr int NoSlot = -1;

    NameKey m_texture;
    float m_amount = 0;
    float m_fadeRange = 0; // the outer share of its half size
    bool m_allowOverride = false;
    // Stays NoSlot until PostCreate adds the grading. Update and Term do nothing with the grading
    // while it is NoSlot.
    int m_slot = NoSlot;

    bool Init(const NamedData& node)
    {
        m_texture = node.GetStringText("Texture");
        m_amount = node.GetFloat("AmountToApply");
        m_fadeRange = node.GetFloat("FadeRange");
        m_allowOverride = node.GetBool("AllowOverride");
        return true;
    }

    void PostCreate()
    {
        // The slot test keeps a second call from adding the grading twice. If the texture is not
        // found, the region works on without a grading.
        if (GDBHandle texture;
            m_slot == NoSlot && GameDB::Find(RESTYPE_TEXTURE, m_texture.GetText(), &texture))
            m_slot = GfxLUT::AddLUT(m_allowOverride, static_cast<GfxTexture*>(GameDB::GetData(&texture)),
                                    m_amount, false);
    }

    // At a depth below the boundary, where the middle is half a size deep.
    float GetFade(float depth, float size) const
    {
        // With a size of 10 and a fade range of 0.4, the range is 2: a depth of 1 gives 0.5, and a
        // depth of 2 or more gives 1. A range of 0 gives full strength and avoids a division by
        // zero.
        const float range = m_fadeRange * size / 2;
        return range > 0 ? std::clamp(depth / range, 0.0f, 1.0f) : 1;
    }

    float GetFade() const
    {
        // For a sphere m_size.x is the diameter, so the depth is the radius less the distance from
        // the centre.
        if (m_shape == RegionShapeType::Sphere)
            return GetFade(m_size.x / 2 - Distance(m_triggerPosition, GetPosition()), m_size.x);
        FaceDistances depths = {};
        GetFaceDistances(&depths, m_triggerPosition);
        float fade = 1;
        // Entries axis and axis + 3 belong to opposite faces, so their sum is the size along that
        // axis. Distances of 1 and 9 give a depth of 1 in a size of 10. The lowest fade of the
        // three axes wins.
        for (int axis = 0; axis < 3; ++axis)
            fade = std::min(
                fade, GetFade(std::min(depths[axis], depths[axis + 3]), depths[axis] + depths[axis + 3]));
        return fade;
    }

    void Update()
    {
        BaseRegion::Update();
        // Outside the region the weight is set to 0, so the grading keeps its slot but adds
        // nothing.
        if (m_slot != NoSlot && !RegionMgr::IsDashProbeOn()) // else its colours would flash
            GfxLUT::SetWeight(m_slot, m_inside ? m_amount * GetFade() : 0);
    }

    void Term()
    {
        if (m_slot != NoSlot)
            GfxLUT::RemoveLUT(m_slot);
    }
};

// Makes a render info of the location the current one at each entry. Leaving changes nothing.
struct SwitchRenderInfoRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:SwithRenderInfoRegion", REGIONS_PLAIN, SERVES_SET_TRIGGER };
    static constexpr int DefaultRenderInfo = -1;

    // Keeps its default when the data names no render info, and that value is then what an entry
    // passes on.
    int m_renderInfo = DefaultRenderInfo;
    float m_duration = 0;

    bool Init(const NamedData& node)
    {
        if (const NameKey name = ReadName(node, "RenderInfoTriggered"); !name.IsNone())
            m_renderInfo = GameDB::GetNameId(name.GetText());
        m_duration = node.GetFloatDefault("SwitchDuration", 1);
        return true;
    }

    void Update()
    {
        BaseRegion::Update();
        // Sent at entry alone, so staying inside does not restart the switch.
        if (m_entered)
            RenderMgrComms::SetCurentRenderInfo(m_renderInfo, m_duration);
    }
};
}

bool CreateGameEffectTriggerRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<GameEffectTriggerRegion>(node, out);
}

bool CreateLUTRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<LUTRegion>(node, out);
}

bool CreateSwitchRenderInfoRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<SwitchRenderInfoRegion>(node, out);
}
