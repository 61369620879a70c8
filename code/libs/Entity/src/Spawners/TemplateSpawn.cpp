/*
 * Creates an entity from a template by changing the template's data for a moment and putting it
 * back afterwards. The constructor finds the node, the Give, Place and Override steps change it,
 * Create makes the entity from it, and the destructor restores it. So the changes have to come
 * before Create, and the object should live no longer than one spawn.
 */
#include "Entity/TemplateSpawn.h"

#include "GameAudio/DialogueController.h"
#include "GameAudio/GameAudio.h"
#include "GameSys/EntityFactory.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "Npc/Grimcloak2.h"

#include <cstdio>

TemplateSpawn::TemplateSpawn(const NameKey& name)
    : m_pNode(name.IsNone() ? nullptr : LevelMgr::FindActiveNamedData(name)), m_template(name), m_name(name)
{
}

TemplateSpawn::~TemplateSpawn()
{
    // Read before Restore, which would bring back the template's own objective. The soldier gets
    // it only if Create has set m_entity.
    const NameKey objective = m_pNode ? m_pNode->GetStringOrNull("ObjectivePosition") : NameKey();
    Restore();
    Grimcloak2* const soldier = EntityRef<Grimcloak2>(m_entity).Get();
    Vec3 position;
    Quat rotation;
    if (soldier && !objective.IsNone() && GetCreationTransform(objective, &position, &rotation))
        soldier->SetObjectivePosition(position, &rotation);
}

void TemplateSpawn::Restore()
{
    // Backwards, so that if a key was kept twice its oldest value is written last and remains.
    while (m_keptCount > 0)
    {
        const Kept& kept = m_kept[--m_keptCount];
        *kept.m_pElement = kept.m_old;
    }
    if (m_hasPosition)
        m_pNode->SetVector("Position", m_position);
    if (m_hasRotation)
        m_pNode->SetQuaternion("Rotation", m_rotation);
}

void TemplateSpawn::Keep(const NameKey& key)
{
    if (NamedDataElement* const element = m_pNode->FindElement(key))
        m_kept.at(m_keptCount++) = { element, *element };
}

void TemplateSpawn::GiveName()
{
    if (!m_pNode)
        return;
    constexpr unsigned Names = 0x1000;
    constexpr int Shift = 0x8C; // of the first character, away from all that level data uses
    static unsigned s_next;
    char text[4];
    GDBHandle other;
    do
    {
        // Three hex digits and the closing zero fill the array exactly. For 0x0A5 the text is
        // "0A5", and its first character goes from 0x30 to 0xBC.
        snprintf(text, sizeof text, "%03X", s_next++ % Names);
        text[0] = static_cast<char>(text[0] + Shift);
    } while (FindEntityHandle(&other, text));
    Keep("Name");
    m_pNode->SetInlineString("Name", text);
    m_name = m_pNode->GetStringOrNull("Name");
}

void TemplateSpawn::GiveVoice()
{
    if (m_pNode && m_pNode->StringEquals("EntityType", "Grimcloak2"))
        m_pNode->SetText("Character", GameAudio::PickEnemyVoice(m_pNode->GetText("SkinMesh"),
                                                                m_pNode->GetText("GrimcloakType")));
}

void TemplateSpawn::Place(const Vec3& position, const Quat& rotation)
{
    if (!m_pNode)
        return;
    // The old values are noted first, each with its own flag, so Restore writes back only what the
    // node had.
    m_hasPosition = m_pNode->GetVector("Position", &m_position);
    m_hasRotation = m_pNode->GetQuaternion("Rotation", &m_rotation);
    m_pNode->SetVector("Position", position);
    m_pNode->SetQuaternion("Rotation", rotation);
}

void TemplateSpawn::Override(const NameKey& key, const NameKey& text)
{
    // An empty text means no override, and the template's own value holds.
    if (!m_pNode || text.IsNone())
        return;
    Keep(key);
    m_pNode->SetString(key, text);
}

bool TemplateSpawn::Create(GDBHandle* out)
{
    if (!m_pNode || !EntityFactory::Create(m_pNode, out))
        return false;
    m_entity = *out;
    DialogueController::SetActorName(out, m_template);
    return true;
}
