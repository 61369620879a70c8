#include "Entity/AnimLocator.h"
#include "Entity/AnimLocatorMgr.h"
#include "Entity/FacsSyncEditor.h"
#include "GameUtils/GameUtils.h"
#include "SampleData/Content/Person.h"
#include "SampleData/Content/Sounds.h"
#include "tests/scene/SceneTest.h"

#include <fstream>

namespace
{
class AnimToolScene : public SceneTest
{
protected:
    AnimToolScene() { m_yard.Floor(10, 10).Hero({}); }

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
    m_yard.Entity("Other", "AnimLocator");
    Enter(m_yard);

    AnimLocator& mark = *Find<AnimLocator>("Mark");
    EXPECT_NEAR(mark.m_worldMatrix.GetRow(2).z, 1, 1e-6f);
    mark.SetTransform(Matrix44(mark.m_worldMatrix), 7);
    EXPECT_NEAR(mark.m_worldMatrix.GetRow(2).z, -1, 1e-6f);
    EXPECT_EQ(mark.m_worldMatrix.GetTranslation(), (Vec3{ 1, 2, 3 }));
    KillEntity(false, "Mark");
    EXPECT_EQ(AnimLocatorMgr::GetLocators().GetCount(), 1);
}

TEST_F(AnimToolScene, TheEditorMatchesItsLineAndMayGoWhileItSpeaks)
{
    AddPerson(m_yard.m_pack, "Head");
    MakeSpeech("There you are", 1).Write(m_yard.m_pack, "lines/s7_gate-01");
    m_yard.Entity("Editor", "FacsSyncEditor", { 1, 0, 2 })
        .SetText("SkinMesh", "Head")
        .Set("AudioId", "s7_gate-01")
        .Set("timeOffset", 0.25f);
    m_yard.Add("Wordy").Set("EntityType", "FacsSyncEditor").Set("AudioId", std::string(300, 'a'));
    Enter(m_yard);
    FacsSyncEditor& editor = *FindEditor();
    EXPECT_STREQ(editor.m_audioEvent, "Play_s7_gate_01");
    EXPECT_STREQ(editor.m_animation, "lines/s7_gate-01");

    strcpy(editor.m_audioEvent, GetSpokenLines()[0].m_pId); // one that the sample has
    editor.Trigger();
    EXPECT_TRUE(RunUntil([&] { return editor.m_animationStarted; }, 1));
    TakePicture("facs-sync-editor");
    EXPECT_TRUE(RunUntil([&] { return !editor.m_animationStarted; }));
    editor.Trigger();
    editor.Trigger();
    EXPECT_EQ(CountHeard(GetSpokenLines()[0].m_pId), 2);
    GameDB::Terminate(&editor.m_handle);
    Run(0.5f);

    CreateEntity("Wordy");
    EXPECT_EQ(strlen(FindEditor()->m_audioEvent), 127u);
    Step();
}

TEST_F(AnimToolScene, TheOffsetFileHasOneLineThatCounts)
{
    const std::string path = GetDataFolder() + "offset.txt";
    float offset = 9;
    std::ofstream(path) << "volume 3\ntime_offset 1.5\n";
    FacsSyncEditor::ReadOffsetFile(path.c_str(), &offset);
    EXPECT_EQ(offset, 1.5f);

    ASSERT_TRUE(FacsSyncEditor::WriteOffsetFile(path.c_str(), -0.05f));
    std::string text;
    std::getline(std::ifstream(path), text, '\0');
    EXPECT_EQ(text, "time_offset -0.050000");
    remove(path.c_str());
    EXPECT_FALSE(FacsSyncEditor::WriteOffsetFile((path + "\\nowhere").c_str(), 0));
}
