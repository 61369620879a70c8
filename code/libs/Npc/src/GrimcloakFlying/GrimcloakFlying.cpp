/*
 * Sets up a flying enemy that chases the player along a path, and runs him frame by frame. Create
 * joins settings, model, states and callbacks, and registers him with the target, friend and
 * dialogue managers. Update takes in hits, tracks the target, runs the current state and only then
 * passes the outcome to animation and flight. PostAnimUpdate carries out the movement, and
 * PostPhysicsUpdate stores the wand matrix from which the next shot in Update is cast. Hits take
 * his health and lead to a flinch or to the dead state, which in the end asks for removal.
 */
#include "Npc/GrimcloakFlying.h"

#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "LevelMgr/LevelMgr.h"
#include "Player/PlayerMgr.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <iterator>

// ---- Set-up

bool GrimcloakFlying::Create(const NamedData* node, GDBHandle* out)
{
    // Counts up for as long as the program runs, so an index is not given out again after Destroy.
    // DebugDraw uses it to tell one of them from another.
    static std::int32_t s_count;
    GrimcloakFlying* const self = AllocEntity<GrimcloakFlying>("Entity:GrimcloakFlying");
    self->m_index = s_count++;
    self->ReadSettings(*node);
    // Has to come before the lines below: it fills in the handle and the animation object which
    // they use. Its result, whether there is a model, is not needed here, as the animation pointer
    // is tested instead.
    self->Init(*node, { .m_type = NPC_GRIMCLOAK_FLYING,
                        .m_agentRadius = 0.5f,
                        .m_bodySize = { 0.5f, 0.4f, 0.7f },
                        .m_health = ReadSetting(FindAttributes(*node), "Health", 30),
                        .m_pfnDestroy = Destroy,
                        .m_collisionGroup = COLLISION_GROUP_FLYING_SOLDIER,
                        .m_collisionMask = COLLISION_NOT_GROUND | COLLISION_CREATURE,
                        .m_pSoundKind = "Enemy",
                        .m_anyCostume = true });
    self->m_pfnOnHit = HandleMessage;
    self->StartStates(States, GRIMCLOAK_FLYING_STATE_IDLE);
    self->InitSenses(80, 100, true);
    self->m_sensor.m_useLineOfSight = self->m_sensor.m_perceptionOn = true;
    self->m_flight.m_smoothing = self->m_settings.m_sevenMarwicksType ? 0.5f : 1;

    AnimObj* const animation = self->m_pAnimObj;
    self->m_anim.Init(animation);
    // Without a model both indices are -1, and the matrix look-ups after animation and physics are
    // made with that.
    self->m_hipsBone = animation ? animation->GetBoneIndex("Hips") : -1;
    self->m_wandBone = animation ? animation->GetBoneIndex("accesory01_end") : -1;
    self->m_bodyEffect.InitFromNode(self->m_worldMatrix,
                                    LevelMgr::FindActiveNamedData(node->GetText("GcEffect")));
    self->m_castControl.Init(self->m_handle, animation, NPC_GRIMCLOAK_FLYING);

    const char* const voice = node->GetText("Character");
    self->m_speaker.m_voice = *voice ? AK::SoundEngine::GetIDFromString(voice) : 0;
    // The controller is given addresses inside this object, so Destroy has to take the entry out
    // before the memory is freed.
    DialogueController::AddEntity(&self->m_handle, &self->m_speaker);

    // Init has assigned the whole callback record, with the common functions for animation and
    // physics in it. Set any earlier, these four would be wiped out.
    self->m_callbacks.m_pfnUpdate = Update;
    self->m_callbacks.m_pfnPostAnimUpdate = PostAnimUpdate;
    self->m_callbacks.m_pfnPostPhysicsUpdate = PostPhysicsUpdate;
    self->m_callbacks.m_pfnDebugDraw = DebugDraw;
    // He counts only while he is in combat, not while he waits or dies. The lambda ignores its
    // second argument.
    self->RegisterFriend(
        [](void* data, bool)
        { return static_cast<GrimcloakFlying*>(data)->GetState() == GRIMCLOAK_FLYING_STATE_COMBAT; },
        GetTarget);
    // The category also decides whose hits he ignores, since HandleMessage drops those sent from
    // his own side.
    self->RegisterTarget(self->m_movingTurretAttack ? TargetCategory::Evil : TargetCategory::Good,
                         LevelMgr::FindActiveNamedData("Globals_GrimcloakFlying"));
    // RegisterTarget has just set this from the globals, so the order matters: here the node has
    // the last word, and he can be targeted unless it says FALSE.
    self->m_targetable.m_isTargetable = !node->StringEquals("Targetable", "FALSE");
    return FinishEntity(self, out);
}

// Draws on two sources: the attribute set, which is null if the node names none, and the node
// itself. Create calls it before the flight smoothing and the target category are chosen from its
// results.
void GrimcloakFlying::ReadSettings(const NamedData& node)
{
    const NamedData* const set = FindAttributes(node);
    const auto readPercent = [set](const char* key, float withoutSet)
    { return std::clamp(ReadSetting(set, key, withoutSet), 0.0f, 100.0f); };
    m_settings = { .m_accuracy = readPercent("Accuracy", 10),
                   .m_sevenMarwicksType = ReadSetting(set, "SevenMarwicksType", 1) == 1,
                   .m_movementSpeed = ReadSetting(set, "MovementSpeed", 10),
                   .m_xpKill = ReadSetting(set, "XpKill", 20) };

    m_isMovingTurret = node.GetFloat("IsMovingTurret") != 0;
    m_movingTurretAttack = node.GetFloat("MovingTurretAttack") != 0;
    m_carriesLight = m_settings.m_sevenMarwicksType || m_isMovingTurret;
    m_pathName = node.GetStringOrNull("Path");
    // Any other text, or none, means that he starts where he was placed.
    m_flyingStart = node.StringEquals("FlyingStart", "Behind")  ? FlyingStart::Behind
                    : node.StringEquals("FlyingStart", "Ahead") ? FlyingStart::Ahead
                                                                : FlyingStart::Here;

    // The two chances must leave a share of zero or more for flying level. With 30 and 20 that
    // share is 50; with 70 and 60 the sum is 130, so both become 50 and the share is 0.
    float behind = readPercent("FlyBehindChance", 0);
    float ahead = readPercent("FlyAheadChance", 0);
    if (behind + ahead > 100)
        behind = ahead = 50;
    // In the order of the actions: idle, level, behind, ahead, past. Idle weighs nothing, as it is
    // only the fallback in ChooseAction. For a moving turret, flying past weighs as much as the
    // middle three together, 100 against 100.
    m_actionChances = { 0, 100 - ahead - behind, behind, ahead, m_isMovingTurret ? 100.0f : 0 };
}

// What he holds beyond the common NPC parts is let go first, because Shutdown ends by freeing the
// object.
void GrimcloakFlying::Destroy(void* data)
{
    GrimcloakFlying* const self = static_cast<GrimcloakFlying*>(data);
    DialogueController::RemoveEntity(&self->m_handle);
    SpellsMgr::ReleaseSpell(&self->m_lightSpell);
    self->m_castControl.Shutdown();
    self->m_bodyEffect.Term();
    self->Shutdown();
}

// ---- The frame

void GrimcloakFlying::Update(void* data)
{
    GrimcloakFlying* const self = static_cast<GrimcloakFlying*>(data);
    // Hits are delivered in here, so a deadly one has already asked for the dead state when the
    // states run below.
    self->NPC::Update();
    self->TrackTarget();
    self->m_states.Update();
    // After the states, so that a death chosen in this frame is shown in this frame.
    self->m_anim.Update(self->m_worldMatrix, self->m_currentTarget.m_direction);
    // StateIdle has cleared his displacement, and flight does not run until he has left that
    // state.
    if (self->GetState() != GRIMCLOAK_FLYING_STATE_IDLE)
        self->m_flight.Move(self);
    self->m_castControl.Update(g_gameClock.m_scaledStepSeconds, 1);
    // Must stay the last step, since nothing of the object may be touched after Destroy.
    if (self->m_removeRequest)
        Destroy(self);
}

// In a chase he always knows where the hero is.
void GrimcloakFlying::TrackTarget()
{
    GDBHandle hero;
    // A hero in the sidecar is tracked directly, whatever the senses say. Any other player has to
    // be perceived through the sensor, and with no player at all the target keeps its last values.
    if (PlayerMgr::GetCurrentPlayer(&hero, PLAYER_SIDECAR))
        m_currentTarget.TrackEntity(hero, m_worldMatrix);
    else if (PlayerMgr::GetCurrentPlayer())
    {
        m_sensor.Update(GetCell());
        m_currentTarget.CopyFromSensor(m_sensor);
    }
}

void GrimcloakFlying::PostAnimUpdate(void* data)
{
    GrimcloakFlying* const self = static_cast<GrimcloakFlying*>(data);
    // Moves him and updates the animation's world matrix, so the hips have to be read after it.
    self->UpdateMovement();
    const Matrix44 hips = self->GetBoneMatrix(self->m_hipsBone);
    if (self->m_bodyEffect.IsPlaying())
        self->m_bodyEffect.SetTransform(hips);
    // The effect follows his hips only until he is hidden; then it stays where it last was.
    if (GameEffect* const takeOff = EntityRef<GameEffect>(self->m_takeOffEffect).Get();
        takeOff && self->m_isShown)
        takeOff->SetMatrix(hips);
}

void GrimcloakFlying::PostPhysicsUpdate(void* data)
{
    GrimcloakFlying* const self = static_cast<GrimcloakFlying*>(data);
    self->NPC::PostPhysicsUpdate();
    // FireShot reads this from within Update, so a shot leaves from where the wand was after the
    // last physics pass.
    self->m_wandMatrix = self->GetBoneMatrix(self->m_wandBone);
    const Vec3 direction = self->ComputeAim();
    // Holds addresses, one of them that of the local direction, so it is good only until this
    // function returns.
    const SpellAim aim = { &self->m_worldMatrix, &self->m_wandMatrix, &direction,
                           &self->m_currentTarget.m_position };
    self->m_castControl.UpdateSpells(aim);
    self->ShowWandLight(self->m_carriesLight && self->m_isShown, &self->m_lightSpell,
                        { &self->m_worldMatrix, &self->m_wandMatrix });
}

// ---- Hits

void GrimcloakFlying::HandleMessage(NPC* npc, HitMessage* hit)
{
    GrimcloakFlying* const self = static_cast<GrimcloakFlying*>(npc);
    // Nobody is there to hit while he waits.
    if (self->m_isMovingTurret || !self->m_isShown || !TargetMgr::FindTarget(&self->m_handle) ||
        hit->m_senderSide == self->m_category || self->m_health <= 0)
        return;
    // With 30 health, a hit of 12 leaves 18 and makes him flinch; a hit of 40 leaves 0, not -10,
    // and kills him.
    self->m_health = std::max(self->m_health - hit->m_bodyDamage, 0.0f);
    if (self->m_health > 0)
        return self->ChooseHitReaction(hit->m_direction);
    // From here on the test above turns further hits away, even others in the same frame, so the
    // kill is awarded once.
    TargetMgr::UnregisterTarget(&self->m_handle);
    self->AwardKill(*hit, static_cast<int>(self->m_settings.m_xpKill));
    self->m_states.SetState(GRIMCLOAK_FLYING_STATE_DEAD);
}

// Turning the direction by 45 degrees makes four quarters, centred on his axes, out of two sign
// tests. Positive along forward but not along right, for example, gives HitReactLeft. A dot
// product of exactly 0 counts as not positive, so a zero direction gives HitReactBack.
void GrimcloakFlying::ChooseHitReaction(const Vec3& direction)
{
    const Vec3 turned = RotateAboutVertical(direction, 45 * DegreesToRadians);
    const bool inFront = GetForward().Dot(turned) > 0;
    const bool atRight = m_worldMatrix.GetRow(0).Dot(turned) > 0;
    m_anim.m_reaction =
        inFront ? (atRight ? GrimcloakFlyingAnim::HitReactFront : GrimcloakFlyingAnim::HitReactLeft)
                : (atRight ? GrimcloakFlyingAnim::HitReactRight : GrimcloakFlyingAnim::HitReactBack);
    // An end still marked from the previous reaction would send this new one back to Idle at the
    // next Update.
    m_anim.m_hitEnded = false;
}

void GrimcloakFlying::DebugDraw(void* data)
{
    constexpr const char* StateNames[] = { "IDLE", "COMBAT", "DEAD" };
    // The assertions notice a missing name but not a changed order, which has to follow the
    // enumerators.
    static_assert(std::size(StateNames) == GRIMCLOAK_FLYING_STATE_COUNT);
    constexpr const char* ActionNames[] = { "IDLE", "FLY LEVEL", "FLY BEHIND", "FLY AHEAD", "FLY PAST" };
    static_assert(std::size(ActionNames) == GRIMCLOAK_FLYING_ACTION_COUNT);
    GrimcloakFlying* const self = static_cast<GrimcloakFlying*>(data);
    if (!self->DrawDebugViews(self->m_index, {}))
        return;
    int line = 0;
    self->PrintDebugLine(&line, "FGC %d %s", self->m_index, StateNames[self->GetState()]);
    self->PrintDebugLine(&line, "Action: %s", ActionNames[self->m_actions.m_action]);
    self->PrintDebugLine(&line, "Action time left: %.2f", self->m_actions.GetTimeLeft());
    self->PrintDebugLine(&line, "Speed: %.2f", self->m_flight.m_speed);
    self->PrintDebugLine(&line, "Accel: %.2f", self->m_flight.m_acceleration);
}
