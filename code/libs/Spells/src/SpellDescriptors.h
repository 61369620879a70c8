#pragma once

struct NamedData;

// The tables behind SpellsMgr's look-ups of descriptors.
class SpellDescriptors
{
public:
    static void Clear();
    // Of a node whose "Type" is "Spell". One that cannot be taken is logged.
    static void Add(const NamedData& node);
    static void Reload(const NamedData& node); // in place; a new one is added
};
