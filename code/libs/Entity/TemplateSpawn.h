#pragma once

#include "GameDB/GameDB.h"
#include "GameDB/NamedData.h"

#include <array>

// Makes an entity from a template: creation data that is changed for this one entity, and is as before once
// this object ends. Nodes with the same placement share their numbers, so whatever else the new entity read
// of them meanwhile is to be read again afterwards; for a soldier's objective that is done here. Main thread,
// or the loading thread.
//
//     TemplateSpawn spawn("NME_Cover");
//     spawn.GiveName();
//     spawn.Place(position, rotation);
//     spawn.Create(&soldier);
class TemplateSpawn
{
public:
    explicit TemplateSpawn(const NameKey& name);
    ~TemplateSpawn();
    TemplateSpawn(const TemplateSpawn&) = delete;

    // Null without such data; nothing below does anything then.
    NamedData* GetNode() const { return m_pNode; }
    const NameKey& GetName() const { return m_name; } // the new entity's

    void GiveName();  // of three characters, which no entity has
    void GiveVoice(); // one of those that an enemy soldier of his kind has; nothing for others
    void Place(const Vec3& position, const Quat& rotation);
    void Override(const NameKey& key, const NameKey& text); // nothing for a text that is none
    bool Create(GDBHandle* out); // it speaks under the template's name in scripted dialogue

private:
    void Keep(const NameKey& key);
    void Restore();

    struct Kept
    {
        NamedDataElement* m_pElement;
        NamedDataElement m_old;
    };

    NamedData* m_pNode;
    NameKey m_template;
    NameKey m_name;
    GDBHandle m_entity; // that was made
    std::array<Kept, 6> m_kept = {};
    int m_keptCount = 0;
    bool m_hasPosition = false;
    Vec3 m_position = {};
    bool m_hasRotation = false;
    Quat m_rotation = QuatIdentity;
};
