/*
 * Makes the game's sound effects out of synthesised tones and noises and enters them in sound
 * banks, with the events that play them. AddSoundEffects fetches the "Global" bank and passes it
 * to one function for each group of sounds; spells and footsteps get the whole package, because
 * they also fill banks of their own. Most sounds go through Effects, which wraps a bank and gives
 * the usual settings for menus, places in the world, loops and ambience. Where the same event must
 * sound different by speaker, floor or gait, the event plays a switch, whose rows refer to other
 * entries by name.
 */
#include "Base/Names.h"
#include "Entity/ClutterMotion.h"
#include "GameAudio/AudioDataLoader.h"
#include "GameAudio/GameAudio.h"
#include "SampleData/Content/Instruments.h"
#include "SampleData/Content/Sounds.h"
#include "Spells/SpellType.h"

namespace
{
// Each of these makes an event of that name.
class Effects
{
public:
    // Keeps only a reference, so an Effects may be made on the spot and passed about, as long as
    // its bank lives on.
    explicit Effects(SoundBank& bank) : m_bank(bank) {}

    void Menu(SoundId event, Samples samples) const
    {
        // Takes no range, unlike the sounds of the world: a menu has no place to be far from.
        m_bank.EventSound(event, "Menu", std::move(samples)).Gain(0.6f);
    }

    // At the place of the object that it is posted on.
    void World(SoundId event, Samples samples, float range = 30) const
    {
        m_bank.EventSound(event, "World", std::move(samples)).Range(range);
    }

    // "Play_<name>" starts it on an object, and "Stop_<name>" ends it there.
    void WorldLoop(const std::string& name, Samples loop, float range = 12) const
    {
        // The sound has the bare name and the events have the prefixes: "Water" gives "Play_Water"
        // and "Stop_Water". Whoever starts the loop has to post the second one, as it does not end
        // by itself.
        m_bank.Sound(name, "World", std::move(loop)).Range(range).Loop();
        m_bank.Event("Play_" + name).Play(name, 150);
        m_bank.Event("Stop_" + name).Stop(name, 300);
    }

    // For a location's "DefaultAmbienceBed", and its regions.
    void Bed(const std::string& name, Samples loop) const
    {
        // Its volume is tied to the parameter "AmbienceCrossFade". Unlike WorldLoop, this makes no
        // event to stop it.
        m_bank.Sound(name, "Ambience", std::move(loop)).Streamed().Loop().Volume("AmbienceCrossFade", 1);
        m_bank.Event("Play_" + name).Play(name, 1000);
    }

    // Adds to an event: the pad shakes.
    void Rumble(const std::string& event, float strength, float seconds) const
    {
        // The suffix keeps the shaking apart from the event's audible sound. Both uses below first
        // make that sound with World under the same event name, and this adds a second thing for
        // the event to play.
        m_bank.Sound(event + "_Rumble", "Rumble", Tone(60, seconds, strength));
        m_bank.Event(event).Play(event + "_Rumble");
    }

private:
    SoundBank& m_bank;
};

void AddMenuSounds(SoundBank& global)
{
    const Effects add(global);
    add.Menu("PlayFE_CursorMove", Tick(Pitch("D6")));
    add.Menu("PlayFE_Select", Melody("A5 E6", 0.06f, Chime, 0.4f));
    add.Menu("PlayFE_Back", Melody("E5 A4", 0.06f, Chime, 0.35f));
    // Sums play together and After delays its part, so this is one tick followed by a lower one.
    add.Menu("PlayFE_Refused", Tick(220) + After(0.09f, Tick(196)));
    add.Menu("Play_ItemSpell", Echoed(Melody("D5 F#5 A5 D6 F#6", 0.08f)));
    add.Menu("Play_ItemPotion", Zap(400, 700, 0.1f) + After(0.1f, Chime(Pitch("A5"), 0.5f)));
    add.Menu("Play_ItemPickup", Melody("G5 D6", 0.07f, Chime, 0.6f));
    // An event may also be given by its number where no name is at hand; SoundId takes either.
    add.Menu(0x93ADC947, Echoed(Melody("E5 B5 E6", 0.1f)));                             // a symbol is found
    add.Menu(0x10EDC728, Rustle(2200, 0.25f) + After(0.15f, Chime(Pitch("G5"), 0.5f))); // a paper
    add.Menu(0xADD512F8, Rustle(3000, 0.15f) + After(0.1f, Melody("C5 E5 G5", 0.08f))); // a broadcast
    add.Menu("Play_ItemInvFull", Melody("F4 E4", 0.1f, Pluck, 0.3f));
    add.Menu("Play_Objective", Echoed(Melody("A4 D5", 0.15f)));

    global.Sound("PauseHum", "Menu", Hum(Pitch("D3"), 4) + Hum(Pitch("A3"), 4) * 0.5f).Gain(0.2f).Loop();
    // Stops the hum before it plays it, so that posting the event twice leaves one hum and not
    // two. The other way round, it would stop the one just started.
    global.Event("PlayFE_PauseMenuAmb").Stop("PauseHum", 400).Play("PauseHum", 400);
    global.Event("StopFE_PauseMenuAmb").Stop("PauseHum", 400);
}

void AddWorldSounds(const Effects& add)
{
    // Beds are named without a prefix here: these two answer to "Play_Wind" and
    // "Play_EveningWind".
    add.Bed("Wind", Wind(420) * 0.25f);
    add.Bed("EveningWind", Wind(260) * 0.3f);

    add.WorldLoop("Water", Trickle() * 0.6f, 9);
    add.WorldLoop("Fire", Crackle() * 0.6f, 8);
    add.WorldLoop("Hum", Hum(Pitch("A3")) * 0.4f, 8);

    // The thud comes at 0.95, just before the whoosh of 1.1 runs out, so that the gate seems to
    // strike home.
    add.World("Play_Gate", Whoosh(90, 160, 1.1f) + After(0.95f, Thud(60, 0.5f)));
    add.World("Play_Door", Tick(330) + After(0.1f, Whoosh(200, 320, 0.5f)) * 0.5f);
    add.World("Play_Impact", Thud(110, 0.2f));
    add.World("Play_Break", Thud(90) + Rustle(1400, 0.35f) + After(0.12f, Rustle(900, 0.3f, 2)) * 0.5f);
    add.World("Play_Collapse", Thud(65, 0.5f) + Rustle(450, 0.8f) + After(0.25f, Thud(85, 0.25f)) * 0.6f, 40);
    // Heard twice as far as the usual 30, and the next line adds the shaking to the same event.
    // The two names have to match.
    add.World("Play_Explosion", Blast(), 60);
    add.Rumble("Play_Explosion", 0.8f, 0.3f);
}

// Of loose props, whatever they are made of, and of some things that they may touch.
void AddClutterSounds(SoundBank& global)
{
    constexpr float Range = 25;
    // This and the next two get no event of their own. The dialogue below picks them by name, so a
    // new name must be changed in both places.
    global.Sound("Knock", "World", Thud(120, 0.18f) + Tick(260) * 0.6f).Range(Range);
    // Rolling goes on for as long as the prop does, so it loops, and its volume follows the
    // parameter that ClutterMotion names.
    global.Sound("Rolling", "World", Wind(130, 2))
        .Range(Range)
        .Loop()
        .Volume(ClutterMotion::RollingParameter, 40);
    global.Sound("Scrape", "World", Rustle(500, 0.3f)).Gain(0.4f).Range(Range);
    // A path has four places, of which only the last decides here. The first three take Any, so
    // what the prop is made of makes no difference.
    global.Dialogue(ClutterMotion::SoundEvent)
        .Path({ Any, Any, Any, "Impact" }, "Knock")
        .Path({ Any, Any, Any, "Rolling" }, "Rolling")
        .Path({ Any, Any, Any, "Scrape" }, "Scrape");
    // These are plain events for what a prop touches, apart from the dialogue above.
    const Effects add(global);
    add.World("Play_Clutter_Water", Rustle(1900, 0.35f), Range);
    add.World("Play_Clutter_Metal", Chime(310, 0.4f) * 0.5f, Range);
    add.World("Play_Clutter_Cloth", Rustle(350, 0.12f) * 0.5f, Range);
}

void AddHeroSounds(const Effects& add)
{
    add.World("Play_Player_Hit", Thud(95, 0.25f));
    // Weaker and shorter than the explosion's: 0.5 for 0.15 seconds against 0.8 for 0.3.
    add.Rumble("Play_Player_Hit", 0.5f, 0.15f);
    add.World("Play_Player_Death", Thud(60, 0.7f) + Zap(330, 110, 1) * 0.5f);
    add.World("Play_Flitstride", Whoosh(300, 2400, 0.3f) + After(0.2f, Chime(Pitch("A6"), 0.3f)) * 0.4f);
    add.World("Play_Flitstride_Refused", Zap(260, 180, 0.15f));
    // On and off have the same three notes, rising for one and falling for the other, so that they
    // can be told apart by ear.
    add.World("Play_TimedMode_On", Melody("D5 A5 D6", 0.07f));
    add.World("Play_TimedMode_Off", Melody("D6 A5 D5", 0.07f));
}

void AddSoldierSounds(const Effects& add)
{
    add.World("Play_Mist", Whoosh(250, 700, 0.6f) * 0.35f);
    // Arriving sweeps from 1500 down to 180 and ends in a thud. Leaving sweeps the same span
    // upwards, without one.
    add.World("Play_Soldier_Arrives", Whoosh(1500, 180, 0.45f) + After(0.3f, Thud(65, 0.4f)), 45);
    add.World("Play_Soldier_Leaves", Whoosh(180, 1500, 0.5f) + Zap(420, 140, 0.5f) * 0.4f, 45);
    add.World("Play_Soldier_Burns", Rustle(600, 0.7f) + Zap(700, 110, 0.8f) * 0.6f, 45);
    add.World("Play_Soldier_Flies", Whoosh(220, 900, 1.5f), 45);
    // Two seconds in which to take cover.
    add.World("Play_Soldier_Signal", Zap(300, 1500, 2) * 0.7f + Pad(Pitch("A5"), 2) * 0.6f, 60);
    add.World("Play_Petrify", Rustle(450, 0.8f) + Thud(60, 0.5f) + After(0.3f, Rustle(900, 0.4f, 3)) * 0.5f,
              40);
}

// Their animations play them.
void AddCreatureSounds(const Effects& add)
{
    // Ranges follow the size of the creature: 10 to 15 for the steps of spiders, 40 for a troll
    // and 70 for a giant. The small spider has the same set of sounds at higher pitches.
    add.World("Play_Spider_Step", Rustle(2200, 0.06f) * 0.25f, 15);
    add.World("Play_Spider_Hiss", Whoosh(3000, 5200, 0.5f) * 0.6f);
    add.World("Play_Spider_Bite", Tick(390) + Rustle(1300, 0.12f) * 0.7f);
    add.World("Play_SmallSpider_Step", Rustle(4200, 0.04f) * 0.15f, 10);
    add.World("Play_SmallSpider_Hiss", Whoosh(5200, 7600, 0.3f) * 0.4f);
    add.World("Play_SmallSpider_Bite", Tick(720) * 0.7f + Rustle(2600, 0.08f) * 0.5f);
    add.World("Play_SmallSpider_Death", Zap(2400, 500, 0.35f) * 0.4f + Rustle(2000, 0.2f) * 0.5f);

    add.World("Play_StoneKnight_Step", Thud(62, 0.3f) + Rustle(700, 0.35f) * 0.5f, 40);
    add.World("Play_StoneKnight_Strike", Thud(85, 0.25f) + Chime(280, 0.4f) * 0.3f + Rustle(900, 0.2f) * 0.5f,
              45);

    add.World("Play_Troll_Step", Thud(48, 0.35f) + Rustle(300, 0.15f) * 0.4f, 40);
    add.World("Play_Troll_Breath", Whoosh(220, 130, 1.1f) * 0.4f + Zap(70, 52, 1) * 0.3f, 20);
    add.World("Play_Troll_Roar", Zap(95, 62, 0.8f) * 0.8f + Whoosh(500, 260, 0.8f) * 0.6f, 50);

    add.World("Play_Dragon_Breath", Whoosh(110, 70, 2.4f) * 0.6f, 40);
    add.World("Play_Dragon_Roar", Zap(130, 58, 1.8f) * 0.9f + Whoosh(700, 240, 1.8f) * 0.8f, 90);
    add.World("Play_Dragon_Wings", Whoosh(90, 200, 0.6f) + After(0.5f, Thud(40, 0.5f)) * 0.6f, 60);
    // A loop among single sounds: it makes "Play_DragonFire" and "Stop_DragonFire", and the fire
    // is heard until the second is posted.
    add.WorldLoop("DragonFire", Crackle() + Wind(240, 4) * 0.8f, 50);

    add.World("Play_Giant_Step", Thud(38, 0.5f) + Rustle(240, 0.25f) * 0.5f, 70);
    add.World("Play_Giant_Grunt", Zap(85, 70, 0.5f) * 0.8f + Whoosh(420, 300, 0.5f) * 0.4f, 50);
    add.World("Play_Giant_Roar", Zap(120, 66, 1.5f) * 0.9f + Whoosh(560, 300, 1.5f) * 0.7f, 90);
    add.World("Play_Giant_Swing", Whoosh(90, 380, 0.5f), 50);
    add.World("Play_Giant_Club", Thud(45, 0.6f) + Rustle(420, 0.5f) * 0.7f, 70);

    add.World("Play_Sessith_Hiss", Whoosh(4200, 3000, 1.2f) * 0.5f);
    add.World("Play_Sessith_Bite", Whoosh(900, 2600, 0.15f) * 0.5f + After(0.08f, Thud(110, 0.2f)));
    add.World("Play_Sessith_Hurt", Whoosh(2600, 5600, 0.5f) * 0.7f + Zap(420, 260, 0.4f) * 0.3f);

    add.World("Play_Willow_Creak", Zap(150, 115, 0.7f) * 0.25f + Rustle(3200, 0.9f) * 0.15f, 15);
    add.World("Play_Willow_Groan", Zap(70, 110, 0.9f) * 0.7f + Rustle(500, 0.6f) * 0.4f, 40);
    // The delay encloses the sum, so the thud and the rustle land together, after the whoosh of
    // the lash has begun.
    add.World("Play_Willow_Lash",
              Whoosh(500, 2600, 0.35f) * 0.7f + After(0.18f, Thud(60, 0.4f) + Rustle(2400, 0.5f) * 0.5f), 50);

    add.World("Play_Wraithel_Moan", Echoed(Zap(150, 240, 1.4f) * 0.5f + Pad(Pitch("D4"), 1.4f) * 0.3f, 1),
              45);
    add.World("Play_Wraithel_Scream", Echoed(Zap(500, 1100, 0.5f) * 0.5f + Whoosh(900, 2600, 0.6f) * 0.6f),
              45);
    add.World("Play_Wraithel_Drain", Whoosh(1400, 500, 0.9f) * 0.4f + Pad(Pitch("Bb4"), 0.9f) * 0.2f);
    add.World("Play_Wraithel_Hurt", Echoed(Zap(1300, 350, 0.6f) * 0.6f), 45);

    // Many quiet sounds are scaled down in the samples themselves, as World sets a range but no
    // gain.
    add.World("Play_Pixlet_Buzz", Hum(Pitch("F4"), 0.5f) * 0.12f, 10);
    add.World("Play_Pixlet_Giggle", Melody("A6 C7 A6 D7 B6", 0.05f, Pluck, 0.12f) * 0.5f);
    add.World("Play_Pixlet_Bite", Tick(1100) * 0.7f);
    add.World("Play_Pixlet_Burst",
              Zap(2200, 700, 0.15f) * 0.5f + After(0.08f, Rustle(2400, 0.25f) + Thud(140, 0.15f)));
}

// Bosses, by their switch "Villain".
void AddVillainSounds(SoundBank& global)
{
    constexpr char Group[] = "Villain";
    // Each event comes with the syllables that are spoken for it. A further line for the bosses
    // needs only another entry here.
    const struct
    {
        const char* m_pEvent;
        const char* m_pText;
    } sounds[] = { { "Play_Villain_Laugh", "ha ha ha, ha ha" }, { "Play_Villain_Sneer", "ho" } };
    for (const auto& [event, text] : sounds)
    {
        // Gathers one row for each voice while its sound is made, then hands all of them to the
        // switch.
        std::vector<SoundBank::Row> voices;
        for (const auto& [name, hertz] :
             { std::pair("Sevrine", 215.0f), { "Kestrin", 140 }, { "Malgrith", 105 }, { "", 82 } })
        {
            const std::string sound = event + std::string(name);
            global.Sound(sound, "World", Murmur(hertz, text)).Range(45);
            voices.push_back({ *name ? SoundId(name) : Any, sound });
        }
        global.Switch(event, Group, voices);
        // The event plays the switch and not a sound, so who is speaking is settled by the value
        // of "Villain".
        global.Event(event).Play(event);
    }
}

// Two wands whose beams have met.
void AddWandDuelSounds(SoundBank& global)
{
    constexpr float Range = 60;
    // Made by hand and not with WorldLoop, because its events do not follow the pattern of "Play_"
    // and "Stop_".
    global
        .Sound("LinkedWands", "World",
               (Hum(Pitch("A3"), 4) + Hum(Pitch("E4"), 4) * 0.6f + Crackle() * 0.5f) * 0.5f)
        .Range(Range)
        .Loop();
    // Starts and stops the loop under one sound name, so that a duel that ends silences just what
    // it began.
    global.Event("LinkedWands_Loop").Play("LinkedWands", 500);
    global.Event("LinkedWands_Loop_STOP").Stop("LinkedWands", 500);
    const Effects add(global);
    add.World("LinkedWands_Attack", Zap(200, 900, 0.5f) + Whoosh(400, 1600, 0.6f) * 0.5f, Range);
    add.World("LinkedWands_Impact", Blast(0.7f) * 0.7f + Thud(70, 0.4f), Range);
    add.World("LinkedWands_Impact2", Thud(120, 0.25f) + Echoed(Chime(Pitch("D6"), 0.5f)) * 0.6f, Range);
}

// Enemies have deeper voices, for the spells that they cast: the pool has no room for more.
void AddIncantation(SoundBank& bank, const std::string& event, const char* spell)
{
    // "Incant_Torpex" gives "Incant_Torpex_Hero" and, where it is needed, "Incant_Torpex_Enemy".
    // The bare name remains for the switch and the event, so callers post the same one whoever
    // casts.
    const std::string enemy = event + "_Enemy", hero = event + "_Hero";
    bank.Sound(hero, "World", Murmur(150, spell) * 0.6f).Range(30);
    // Without a bank for enemies there is no second voice and no switch: the event plays the
    // hero's directly.
    if (SpellAudioBanks::Get(SpellTypeByName(NameKey(spell))).m_enemy == 0)
    {
        bank.Event(event).Play(hero);
        return;
    }
    bank.Sound(enemy, "World", Murmur(95, spell) * 0.7f).Range(40);
    // Enemies and other characters share the deep voice of 95 hertz. Whoever is of another kind
    // falls to the last row, the hero's at 150.
    bank.Switch(event, GameAudio::KindGroup,
                { { GameAudio::KindEnemy, enemy }, { GameAudio::KindNpc, enemy }, { Any, hero } });
    bank.Event(event).Play(event);
}

// "Play_<spell>" for the cast, "Play_<spell>_Hit" where it strikes.
void AddSpellSounds(SoundPackages& sound)
{
    // Looks up the bank in which the player's sounds for a spell belong. The Effects that it
    // returns refers to that bank and holds no copy.
    const auto ownBank = [&](SpellType spell)
    { return Effects(sound.Bank(SpellAudioBanks::Get(spell).m_player)); };
    // Keeps the pair of names in one place: "Torpex" gives "Play_Torpex", heard up to 40, and
    // "Play_Torpex_Hit", heard up to 50. Both Samples are moved on, so the caller's are used up.
    const auto addSpell = [](const Effects& add, const std::string& name, Samples cast, Samples hit)
    {
        add.World("Play_" + name, std::move(cast), 40);
        add.World("Play_" + name + "_Hit", std::move(hit), 50);
    };
    addSpell(ownBank(SPELL_TORPEX), "Torpex", Zap(900, 400, 0.25f) + Whoosh(1500, 600, 0.25f) * 0.5f,
             Thud(130, 0.2f) + Chime(660, 0.3f) * 0.4f);
    addSpell(ownBank(SPELL_DISARMIS), "Disarmis", Zap(400, 1200, 0.3f), Tick(880) + Chime(1320, 0.5f) * 0.6f);
    addSpell(ownBank(SPELL_IGNIVEX), "Ignivex", Whoosh(250, 900, 0.5f) + Zap(150, 300, 0.4f) * 0.6f, Blast());
    addSpell(ownBank(SPELL_DOLORIX), "Dolorix", Zap(1400, 800, 0.1f) * 0.7f, Rustle(1800, 0.08f) * 0.6f);
    addSpell(ownBank(SPELL_TARDIVIA), "Tardivia", Zap(700, 200, 0.7f), Echoed(Chime(Pitch("D4"), 0.8f)));
    addSpell(ownBank(SPELL_SAXIFEX), "Saxifex", Zap(300, 500, 0.3f) + Rustle(600, 0.3f) * 0.5f,
             Thud(70, 0.4f) + Rustle(500, 0.5f));

    // These spells share one bank instead of having one each.
    const Effects general(sound.Bank("Spell_General"));
    addSpell(general, "Hovrin", Whoosh(300, 1200, 0.6f), Melody("E5 B5", 0.08f));
    addSpell(general, "Bafflex", Zap(500, 560, 0.5f) + Zap(560, 500, 0.5f),
             Melody("B5 F5 B5", 0.07f, Chime, 0.4f));
    addSpell(general, "SnakeWhip", Whoosh(500, 3000, 0.25f), Rustle(2500, 0.06f) + Thud(140, 0.15f));
    // From here on come spells without a sound of striking, so they make their events directly and
    // keep the usual range of 30.
    general.World("Play_FourPoints", Echoed(Melody("D5 A5 E6 B5", 0.09f)));
    general.World("Play_Glimmen", Chime(Pitch("E6"), 0.8f));
    general.World("Play_Wardlight", Melody("A3 E4 A4 C#5", 0.05f, Pad, 1.4f));
    general.World("Play_Unveila", Whoosh(2400, 800, 0.7f) * 0.5f + Melody("G5 B5 D6", 0.12f));
    general.World("Play_Reseravo",
                  Chime(Pitch("C6"), 0.4f) + After(0.2f, Tick(440)) + After(0.28f, Tick(330)));

    general.World("Play_Wardlight_Wave", Whoosh(1800, 2600, 0.45f) * 0.25f + Pad(Pitch("E5"), 0.45f) * 0.3f);
    general.World("Play_Wardlight_Hit", Chime(Pitch("C#6"), 0.45f) * 0.25f);
    // A held charge, so it loops until "Stop_SpellCharge". Its range is the 12 that loops get by
    // default.
    general.WorldLoop("SpellCharge", (Hum(Pitch("A4"), 1) + Hum(Pitch("E5"), 1)) * 0.15f);
    sound.Bank("Spell_General").Event("Spell_RingOut"); // does nothing
    // Incantations go into "Global" and not into the bank of their spell. They are spoken from the
    // spell's own name, which also serves to look up its banks.
    for (const char* const spell : SpokenSpells)
        AddIncantation(sound.Bank("Global"), std::string("Incant_") + spell, spell);

    const Effects thrown(sound.Bank(0xF4420CAD));
    addSpell(thrown, "Potion", Whoosh(500, 300, 0.3f) * 0.6f,
             Rustle(3000, 0.2f) + Melody("E7 B6 G7", 0.03f, Chime, 0.2f) * 0.4f);

    // These three add only a sound of breaking. "Play_Potion" above is the one sound of a throw in
    // this bank.
    thrown.World("Play_VolatileFlask_Hit", Rustle(3000, 0.15f) * 0.6f + After(0.04f, Blast(1.2f)), 60);
    thrown.World("Play_GloomDust_Hit", Thud(70, 0.5f) + Whoosh(400, 120, 1) * 0.7f, 50);
    thrown.World("Play_StranguloGas_Hit", Tick(1760) + Whoosh(4000, 2500, 1.3f) * 0.6f, 50);

    const Effects defensive(sound.Bank(0x162D3556));
    addSpell(defensive, "Aegisca", Zap(220, 440, 0.3f), Chime(Pitch("A4"), 0.5f) + Thud(120, 0.15f) * 0.6f);
    // The shield while it is held, next to the single sounds of its cast and hit. It is heard up
    // to 20.
    defensive.WorldLoop("AegiscaHold", Hum(Pitch("E4")) * 0.3f, 20);

    // Allies and enemies cast with the hero's sounds: their own banks have nothing to add.
    for (int spell = 0; spell <= SPELL_SNAKEWHIP; ++spell)
        for (const AkUniqueID bank :
             { SpellAudioBanks::Get(spell).m_ally, SpellAudioBanks::Get(spell).m_enemy })
            if (bank != 0)
                sound.Bank(bank);
}

// A bank for each floor, named after its material, with a few steps so that no two in a row need be alike.
void AddFootsteps(SoundPackages& sound)
{
    // Stands in two places: as the row for floors that match no material, and as the number of the
    // plain step that is made at the end. Both must stay the same, or such floors fall silent.
    constexpr AkUniqueID StepWithoutBank = 0x3266639D;
    // Goes by position with FloorMaterials. The assertion below notices a different count but not
    // a different order, so a material that moves there must move here too.
    constexpr struct
    {
        float m_heel; // hertz, as the next
        float m_scuff;
        float m_scuffSeconds;
    } Floors[] = {
        { 150, 1500, 0.07f }, { 105, 600, 0.09f }, { 310, 2400, 0.1f }, { 75, 350, 0.1f }, { 90, 1900, 0.25f }
    };
    static_assert(std::size(Floors) == std::size(FloorMaterials));

    // This reference is used again after the loop has asked for more banks, so Bank has to leave
    // those it already gave out in place.
    SoundBank& global = sound.Bank("Global");
    std::vector<SoundBank::Row> floors = { { Any, StepWithoutBank } };
    for (std::size_t i = 0; i < std::size(Floors); ++i)
    {
        const std::string material = FloorMaterials[i];
        SoundBank& bank = sound.Bank(material);
        // Running is the same set of steps made louder, 0.4 against 0.25.
        for (const auto& [gait, gain] : { std::pair("Walk", 0.25f), std::pair("Run", 0.4f) })
        {
            std::vector<SoundId> steps;
            for (std::uint32_t variant = 0; variant < 4; ++variant)
            {
                // Gives 0.94, 0.98, 1.02 and 1.06, so a heel of 150 hertz sounds at 141, 147, 153
                // and 159. The scuff shifts by the same factor, which keeps heel and scuff in tune
                // with each other.
                const float tuning = 0.94f + 0.04f * variant;
                // The name joins material, gait and number, as the sounds of both gaits lie in one
                // bank and must not collide.
                steps.push_back(material + gait + std::to_string(variant));
                const Samples scuff =
                    Rustle(Floors[i].m_scuff * tuning, Floors[i].m_scuffSeconds, variant + 1);
                bank.Sound(steps.back(), "World", Thud(Floors[i].m_heel * tuning, 0.1f) + scuff * 0.5f)
                    .Gain(gain)
                    .Range(20);
            }
            // Chooses among the four steps under the name of material and gait, which is what the
            // next switch refers to.
            bank.Random(material + gait, steps);
        }
        // Only "Run" is asked for by name. Whatever else the speed may be, standing and turning
        // included, counts as walking.
        bank.Switch(material, "Movement_Speed", { { "Run", material + "Run" }, { Any, material + "Walk" } });
        // The row in "Global" leads by name into the material's own bank, to the switch just made
        // there.
        floors.push_back({ material, material });
    }
    // Waits until the loop has filled the rows. From here a step goes from "PlayFootstep" to the
    // floor, then to the gait, then to one of four sounds.
    global.Switch("Step", "Surface_Material", floors);
    global.Event("PlayFootstep").Play("Step");
    global.EventSound(StepWithoutBank, "World", Thud(120, 0.1f)).Gain(0.3f).Range(20);
}
}

void AddSoundEffects(SoundPackages& sound)
{
    // The groups below add to this one bank. Spells and footsteps ask the package for "Global"
    // again by name and rely on getting the same one.
    SoundBank& global = sound.Bank("Global");
    AddMenuSounds(global);
    AddWorldSounds(Effects(global));
    AddClutterSounds(global);
    AddHeroSounds(Effects(global));
    AddSoldierSounds(Effects(global));
    AddVillainSounds(global);
    AddWandDuelSounds(global);
    AddCreatureSounds(Effects(global));
    AddSpellSounds(sound);
    AddFootsteps(sound);
}
