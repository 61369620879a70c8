/*
 * Moves, plays and removes animated entities in a small yard, and checks what they leave behind. A
 * scene first writes its content and entities into m_yard, then calls Enter, and from there on
 * works with the live entities while Run and Step move time on. Several entities are removed in
 * mid-use, so the frames that follow would trip over anything that still held on to them. The last
 * scene never enters the yard and works on a plain text file.
 */
#include "AnimMgr/AnimObj.h"
#include "Entity/AnimLocator.h"
#include "Entity/AnimLocatorMgr.h"
#include "Entity/AnimatedObject.h"
#include "Entity/FacsSyncEditor.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/OnScreenText.h"
#include "SampleData/Content/Person.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeGameLink.h"
#include "tests/scene/SceneTest.h"

#include <fstream>

namespace
{
class AnimToolScene : public SceneTest
{
protected:
    AnimToolScene() { m_yard.Floor(10, 10).Hero({}); }

    // Searches by type instead of by name, so it finds whichever editor is alive at the moment.
    // Callers use the result unchecked, so an editor has to exist.
    static FacsSyncEditor* FindEditor()
    {
        GDBHandle editor;
        GameDB::Find("FacsSyncEditor", &editor);
        return EntityRef<FacsSyncEditor>(editor).Get();
    }

    Location m_yard;
};
}

TEST_F(AnimToolScene, ATrackTurnsALocatorHalfRound)
{
    m_yard.Entity("Mark", "AnimLocator", { 1, 2, 3 });
    // A second locator, so that the count of 1 at the end shows that just the killed one left the
    // manager's list.
    m_yard.Entity("Other", "AnimLocator");
    Enter(m_yard);

    AnimLocator& mark = *Find<AnimLocator>("Mark");
    EXPECT_NEAR(mark.m_worldMatrix.GetRow(2).z, 1, 1e-6f);
    // The mark is given a copy of its own matrix, so the flip of row 2 from z = 1 to z = -1 comes
    // from SetTransform alone, while the translation has to stay.
    mark.SetTransform(Matrix44(mark.m_worldMatrix), 7);
    EXPECT_NEAR(mark.m_worldMatrix.GetRow(2).z, -1, 1e-6f);
    EXPECT_EQ(mark.m_worldMatrix.GetTranslation(), (Vec3{ 1, 2, 3 }));
    KillEntity(false, "Mark");
    EXPECT_EQ(AnimLocatorMgr::GetLocators().GetCount(), 1);
}

TEST_F(AnimToolScene, ALocatorMayGoWhileAMovieMovesIt)
{
    m_yard.Entity("Mark", "AnimLocator");
    FrontEndPackage package;
    CeGameLink* const link = package.AddGameLink(CE_LINK_ANIM_LOCATOR, "Mark");
    // The keys lead from x = 0 at time 0 to x = 4 at time 4, which makes one unit a second: after
    // Run(1) the mark should be near x = 1.
    MovieWriter(package, "Glide").Animate(&link->m_position, { { 0, {} }, { 4, { 4, 0, 0 } } });
    package.Write(m_yard.m_pack, "scene");
    Enter(m_yard);

    CeMovie* const movie = CeFrontEndMgr::FindMovieAndBind("Glide");
    CeFrontEndMgr::PlayMovie(movie, CE_PLAY_ONCE, 0, false, nullptr);
    Run(1);
    AnimLocator* const mark = Find<AnimLocator>("Mark");
    EXPECT_NEAR(mark->m_worldMatrix.GetTranslation().x, 1, 0.1f);
    // The movie still has about three seconds to go here. Afterwards mark serves just as an
    // address to compare with and must not be followed.
    GameDB::Terminate(&mark->m_handle);
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_FRONTEND))
        for (const CeGameLink& bound : CeList(static_cast<CePackage*>(entry.m_pData)->m_pGameLinks))
            EXPECT_NE(bound.m_pBound.Get(), mark);
    // Lets the movie write to its link for another second, now that nothing is bound to it.
    Run(1);
}

TEST_F(AnimToolScene, AnActorPlaysItsAnimationAndItsMovieUntilItGoes)
{
    AddPerson(m_yard.m_pack, "Actor");
    FrontEndPackage package;
    MovieWriter(package, "Backdrop").Length(0.5f);
    package.Write(m_yard.m_pack, "scene");
    // Returns the node, so that each caller can chain the settings in which the two actors differ.
    const auto addActor = [&](const char* name, float x) -> LevelData::Node&
    {
        return m_yard.Entity(name, "AnimatedObject", { x, 0, 2 })
            .SetText("SkinMesh", "Actor")
            .SetText("AnimatedGFF", "person/wave")
            .Set("Visible", 1);
    };
    addActor("Once", 1).Set("AnimationLooped", false).Set("Scale", Vec3{ 0.5f, 0.5f, 0.5f });
    addActor("Always", 2).Set("MovieName", "Backdrop").Set("MovieLooped", 1).Set("IsEmitter", 1);
    Enter(m_yard);
    // Both actors get the flag, so what keeps "Always" alive is that its animation was not set to
    // end, as that of "Once" was.
    Find<AnimatedObject>("Once")->m_removeWhenFinished = true;
    Find<AnimatedObject>("Always")->m_removeWhenFinished = true;
    const auto isMoviePlaying = []
    { return CeFrontEndMgr::IsMoviePlaying(CeFrontEndMgr::FindMovie("Backdrop")); };

    // Longer than the movie's 0.5 seconds, so a movie that still plays after this has started
    // again.
    Run(0.6f);
    TakePicture("animated-objects");
    EXPECT_TRUE(Exists("Once"));
    Run(4);
    EXPECT_TRUE(!Exists("Once") && Exists("Always") && isMoviePlaying());
    KillEntity(false, "Always");
    Step(2);
    EXPECT_FALSE(isMoviePlaying());
}

TEST_F(AnimToolScene, TheEditorMatchesItsLineAndMayGoWhileItSpeaks)
{
    AddPerson(m_yard.m_pack, "Head");
    MakeSpeech("There you are", 1).Write(m_yard.m_pack, "lines/s7_gate-01");
    m_yard.Entity("Editor", "FacsSyncEditor", { 1, 0, 2 })
        .SetText("SkinMesh", "Head")
        .Set("AudioId", "s7_gate-01")
        .Set("timeOffset", 0.25f);
    // Has to wait until the first editor is gone, because FindEditor could not tell the two apart;
    // CreateEntity brings it in at the end.
    m_yard.Add("Wordy").Set("EntityType", "FacsSyncEditor").Set("AudioId", std::string(300, 'a'));
    Enter(m_yard);
    FacsSyncEditor& editor = *FindEditor();
    // Both names come from the AudioId: the event gets a prefix and has its hyphen turned into an
    // underscore, while the animation's path keeps the hyphen.
    EXPECT_STREQ(editor.m_audioEvent, "Play_s7_gate_01");
    EXPECT_STREQ(editor.m_animation, "lines/s7_gate-01");

    // Six steps down from 0.25 end at -0.05, so a step is 0.05 and the offset may go below zero.
    editor.ChangeOffset(-6 * FacsSyncEditor::OffsetStep);
    EXPECT_NEAR(editor.m_timeOffset, -0.05f, 1e-6f);
    editor.Save(); // the art's folder is not there
    EXPECT_TRUE(OnScreenText::IsShown(OnScreenText::INFORMATION));

    strcpy(editor.m_audioEvent, GetSpokenLines()[0].m_pId); // one that the sample has
    editor.Trigger();
    EXPECT_TRUE(RunUntil([&] { return editor.m_animationStarted; }, 1));
    TakePicture("facs-sync-editor");
    EXPECT_TRUE(RunUntil([&] { return !editor.m_animationStarted; }));
    // Together with the call above these make three triggers, but two plays are expected: a second
    // call straight after the first adds none.
    editor.Trigger();
    editor.Trigger();
    EXPECT_EQ(CountHeard(GetSpokenLines()[0].m_pId), 2);
    GameDB::Terminate(&editor.m_handle);
    Run(0.5f);

    CreateEntity("Wordy");
    // The 300 letters and their prefix do not fit, so the name has to be cut to 127 characters
    // with its terminator in place.
    EXPECT_EQ(strlen(FindEditor()->m_audioEvent), 127u);
    Step();
}

TEST_F(AnimToolScene, TheOffsetFileHasOneLineThatCounts)
{
    const std::string path = GetDataFolder() + "offset.txt";
    // A value that the file does not contain, so a read that leaves the offset untouched is
    // noticed.
    float offset = 9;
    std::ofstream(path) << "volume 3\ntime_offset 1.5\n";
    FacsSyncEditor::ReadOffsetFile(path.c_str(), &offset);
    EXPECT_EQ(offset, 1.5f);

    ASSERT_TRUE(FacsSyncEditor::WriteOffsetFile(path.c_str(), -0.05f));
    std::string text;
    // With a null character as the delimiter the whole file is read at once, so a stray line break
    // would fail the comparison too.
    std::getline(std::ifstream(path), text, '\0');
    EXPECT_EQ(text, "time_offset -0.050000");
    remove(path.c_str());
    // The path leads through offset.txt, which has just been removed and is no folder, so the file
    // cannot be opened.
    EXPECT_FALSE(FacsSyncEditor::WriteOffsetFile((path + "\\nowhere").c_str(), 0));
}
