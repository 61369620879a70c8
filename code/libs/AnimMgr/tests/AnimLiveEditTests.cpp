/*
 * Sends edited move trees and bone masks as text to the message handlers and checks what a playing
 * object then does and what the overlay says. SetUp packs two trees that loop a still clip, loads
 * them and lets an object play hero/body. Edit swaps one piece of Document for another and passes
 * the result through Send to the tree's handler. A good document replaces the loaded tree even
 * under an object that plays it; a faulty one leaves it as it was.
 */
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimLayers.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "AnimMgr/src/AnimOverlay.h"
#include "AnimMgr/src/LiveEdit/CanTextParser.h"
#include "AnimMgr/tests/AnimTest.h"
#include "SampleData/Formats/MoveTreeData.h"
#include "tests/support/HostMessage.h"

#include <algorithm>

namespace
{
// Writes the entries as one line of text: a quoted value starts with ', a bare one with <, and
// both end with >. An entry with a block gets brackets even if the block is empty, and one without
// gets ';', which tells the two apart.
std::string Describe(const CanEntry* first)
{
    std::string text;
    for (const CanEntry& entry : CanEntry::Iterator{ first })
    {
        text.append(entry.m_name).append(entry.m_type.empty() ? "" : ":").append(entry.m_type);
        for (const CanValue* value = entry.m_pFirstValue; value; value = value->m_pNext)
            text.append(value->m_quoted ? "'" : "<").append(value->m_text).append(">");
        text += entry.m_hasBlock ? "[" + Describe(entry.m_pFirstChild) + "]" : ";";
    }
    return text;
}

// With '|' for the ends of lines.
constexpr char Document[] = R"can(MoveTree("Body")|{
    Attributes|{|ControlParamArray|{|E|{|Name("P");|Value:float(0);|}|}|StateSwitchesArray|{|E|{|Name(Go);|Value:bool(F);|}|}|}
    Child|{
        E|{|Type(Comment);|}
        E|{|Type(State);|ID(20);|Value(Mixed);
            Markers|{|E|{|Attributes|{|UserEvent(Audio);|UserValue(New);|}|PositionPercent(0.5);|}|}
            Child|{
                E|{|Type(Output);|ID(1);|Looped(False);|}
                E|{|Type("Blend Array");|ID(2);|}
                E|{|Type(Animation);|ID(3);|Value("C:\Game\Export\Art\Hold\1.anm");|OverrideLength(2);|}
                E|{|Type(Animation);|ID(4);|Value("export/art/hold/3.anm");|}
                E|{|Type("Curve Param");|ID(5);|Value(0, 1, 1);|}
                E|{|Type("Control Named Param");|ID(6);|Value(P);|}
            }
            Links|{
                E|{|To(1);|From(2);|}|E|{|To(2);|ToPort(1);|From(4);|}|E|{|To(2);|ToPort(0);|From(3);|}
                E|{|To(2);|From(5);|}|E|{|To(5);|From(6);|}
            }
        }
        E|{|Type(State);|ID(10);|Value(Rest);|Child|{|E|{|Type(Output);|}|}|}
        E|{|Type(StateReference);|ID(30);|Value(Rest);|}
    }
    Links|{
        E|{|From(20);|To(10);|BlendRules|{|Rules(Always);|Priority(1);|SyncStartBlend(1);|}|}
        E|{|From(10);|To(20);|}
        E|{|From(20);|To(30);|BlendRules|{|Rules(IsTrue);|FlagToTest(Go);|Priority(5);|Duration(0.25);|EventOnExit(Audio);|}|}
    }
})can";

class AnimLiveEdit : public AnimTest
{
protected:
    void SetUp() override
    {
        AnimTest::SetUp();
        AnimInfoData info("info", "rig");
        info.AddParam("P");
        info.AddParam("Go");
        info.AddEvent("Audio");
        // Each clip holds its x from start to end, so a joint shows the weights of a blend. The
        // _add clips have ten times the x, which tells which kind was taken.
        for (const auto& [name, x] :
             { std::pair("hold/1", 1), { "hold/3", 3 }, { "hold/1_add", 10 }, { "hold/3_add", 30 } })
            MakeSlide(x, x).Write(m_pack, name);
        for (const char* name : { "hero/body", "hero/arms" })
        {
            MoveTreeData tree(info);
            tree.Loop("Packed", "hold/1");
            tree.Write(m_pack, name);
        }
        AnimLayersWriter layers(info);
        layers.AddTree("masks/arms", "hero/arms", { 1, 1 }, { .m_additive = true });
        layers.Write(m_pack, "layers");
        info.Write(m_pack);
        Load();
        m_pObject = AnimMgr::CreateAnimObj("figure");
        m_pObject->BindMoveTree("hero/body", nullptr);
    }

    // Returns what the screen then says.
    static std::string Send(MessageHandlerTable::Handler handler, std::string text,
                            std::int32_t size = 1 << 30)
    {
        std::ranges::replace(text, '|', '\n');
        HostMessage message = { { "String", text } };
        message.AddField(COMMS_INTEGER, "CanXSize", &size, sizeof size);
        handler(message, nullptr);
        return AnimOverlay::GetShownMessage();
    }

    // Replaces the first occurrence only. An empty from is found at 0 with length 0 and leaves the
    // document whole; one that does not occur makes replace throw std::out_of_range, so a misspelt
    // case cannot pass unnoticed.
    static std::string Edit(const std::string& from = {}, const std::string& to = {})
    {
        std::string text = Document;
        return Send(AnimMgr::HandleMoveTreeLiveTweak, text.replace(text.find(from), from.size(), to));
    }

    AnimObj* m_pObject = nullptr;
};
}

TEST_F(AnimLiveEdit, ParsesTheCanFormat)
{
    // In the last row the open quote ends with its line, so that B is still read as an entry of
    // its own.
    const std::pair<const char*, const char*> cases[] = {
        { "A(1,2);\r\n\r\n\tB : float ( 3 ) ;", "A<1><2>;B:float<3>;" },
        { "A(1)\n{\n B();\n}\nC:t\n{\n}\nD;\n{\nE();\n}", "A<1>[B;]C:t[]D[]" },
        { "A(\"x, y\",\"a//b\" 3); // \"", "A'x, y>'a//b><3>;" },
        { "A(1 ,2);\nB(1, 2);", "A<1><><2>;B<1><2>;" },
        { "// A();\nB(); // b\nC();// c\nD();", "B;C[D;]" },
        { "A\n{\nB();\n<stop\nC();", "A[]C;" },
        { "A(\"open);\nB(\"x\");", "A'open);>;B'x>;" },
    };
    for (const auto& [text, entries] : cases)
        EXPECT_EQ(Describe(CanTextParser(text).ParseBlock()), entries);

    // A line that does not end in ';' can take the next one into its block, as C takes D above, so
    // this could nest 30000 deep; the parser must return instead of exhausting the stack.
    std::string bottomless;
    for (int line = 0; line < 30000; ++line)
        bottomless += "A\n";
    EXPECT_TRUE(CanTextParser(bottomless).ParseBlock());
}

TEST_F(AnimLiveEdit, ADocumentTakesThePlaceOfAPlayingTree)
{
    const AnimOutput pose = *m_pObject->GetAnimOutput();
    EXPECT_EQ(Edit(), "Updated body");
    EXPECT_EQ(Edit(), "Updated body"); // and of its own
    EXPECT_EQ(m_pObject->GetAnimOutput()->m_pPalettes[0], pose.m_pPalettes[0])
        << "the renderer may be reading it";
    const MoveTree& tree = *Find<MoveTree>(RESTYPE_ANIMMGR_MOVETREE, "hero/body");
    EXPECT_EQ(m_pObject->GetMoveTreeCtrl(0)->GetTree(), &tree);
    const MoveTree::State& mixed = tree.m_pStates[0];
    ASSERT_EQ(mixed.m_numTransitions, 2);
    const MoveTreeTransition& urgent = tree.m_pTransitions[mixed.m_firstTransition];
    // Priority 5 puts this transition first though it is written last. Its target, ID 30, is a
    // reference to Rest, which is state 1 because the comment node yields no state. Go is
    // parameter 1, 0.25 s become 250 ms and Audio is event 0.
    EXPECT_EQ(
        std::tuple(urgent.m_to, urgent.m_rule, urgent.m_flagParam, urgent.m_durationMs, urgent.m_eventOnExit),
        std::tuple(1, MOVETREE_RULE_ISTRUE, 1, 250u, 0));
    EXPECT_EQ(tree.m_pGraph[1], mixed.m_firstTransition + 1);
    // SetUp registers no value named New: unlike a parameter or an event, a marker's value may
    // come with the edit.
    EXPECT_STREQ(tree.m_pInfo->m_valueNames.GetText(mixed.m_pMarker[0].m_value), "New");

    m_pObject->SetParamValue(0, 0.75f);
    Step(175);
    // P at 0.75 gives hold/3 a weight of 0.25: 1 * 0.75 + 3 * 0.25 = 1.5. The lengths, 2 s by
    // OverrideLength and 1 s, blend the same way into 1.75 s, of which 175 ms are a tenth.
    EXPECT_NEAR(GetJoint(m_pObject, BODY).x, 1.5f, 1e-5f);
    EXPECT_NEAR(m_pObject->GetMoveTreeCtrl(0)->GetPhase(), 0.1f, 1e-5f);
    for (int frame = 0; frame < 3; ++frame)
        Step(2000);
    EXPECT_STREQ(m_pObject->GetCurrentStateName(0), "Rest");
    EXPECT_STREQ(AnimOverlay::GetShownMessage(), "");
}

TEST_F(AnimLiveEdit, AnAdditiveLayerGetsAdditiveAnimationsAlsoWhileNobodyPlaysIt)
{
    EXPECT_EQ(Edit("Body", "arms"), "Updated arms");
    AnimObj* const layered = AnimMgr::CreateAnimObj("layered");
    layered->BindAnimLayers("layers", nullptr);
    Step(10);
    // P is 0 here, which gives hold/3 all the weight; 30 rather than 3 shows that its additive
    // clip was taken.
    EXPECT_EQ(GetJoint(layered, BODY).x, 30);

    // Nose is no bone of the rig and one line has no '='; neither may keep Body's weight from
    // arriving. The mask is found in spite of the backslash.
    EXPECT_EQ(Send(AnimMgr::HandleBoneMaskTweak, "masks\\arms|Nose=1|no weight|Body=0.5|Tip=1"),
              "Updated masks/arms");
    EXPECT_EQ(Find<AnimLayersData>(RESTYPE_ANIMMGR_LAYERS, "layers")->m_pLayers->m_pBoneWeights[BODY], 0.5f);
}

TEST_F(AnimLiveEdit, AnEditorThatHasMoreToSendGetsAnAnswer)
{
    // Static because the lambda is stored without captures; it keeps its value if the test is
    // repeated, hence the reset.
    static int s_answers;
    s_answers = 0;
    g_hostLink.m_pfnSend = [](const CommsMessageData& reply, void*, std::int32_t) -> std::int32_t
    {
        EXPECT_STREQ(reply.GetString("More"), "");
        return ++s_answers;
    };
    for (const auto handler : { AnimMgr::HandleMoveTreeLiveTweak, AnimMgr::HandleBoneMaskTweak })
    {
        handler(HostMessage{ { "String", "A" } }, nullptr);
        handler(HostMessage{ { "More", "" } }, nullptr);
        handler(HostMessage{ { "String", "A" }, { "More", "" } }, nullptr);
    }
    g_hostLink = {};
    EXPECT_EQ(s_answers, 2);
}

TEST_F(AnimLiveEdit, AFaultyDocumentLeavesTheTreeAndSaysWhy)
{
    // Each row gives a piece, its replacement and the message. Legs names no tree, so nothing is
    // said. "Type(Output);|}" fits only the node in Rest, as an ID follows the one in Mixed.
    const char* const cases[][3] = {
        { "Body", "Legs", "" },
        { "Value:float(0);", "", "Failed to find a value for P" },
        { "float", "bool", "Control name param P is not a float" },
        { "bool", "int", "State switche Go is not a bool" },
        { "\"P\"", "Q", "You can't add the new control param Q without building the game data" },
        { "Name(Go)", "Name(Q)", "You can't add the new state switch Q without building the game data" },
        { "Type(Comment);", "", "No type found!" },
        { "Comment", "Animation", "Only use states/comments in the first layer!" },
        { "UserEvent(Audio)", "UserEvent(Q)", "You can't add the event Q without building the game data" },
        { "Exit(Audio)", "Exit(R)", "You can't add the event R without building the game data" },
        { "ID(30);|Value(Rest)", "ID(30);|Value(Q)", "Invalid Transition" },
        { "ToPort(1)", "ToPort(9)", "State Mixed: you are blending between more than 9 animations!\n" },
        { "ToPort(1)", "ToPort(-1)", "State Mixed: you are blending between more than 9 animations!\n" },
        { "Type(Output);|}", "Type(Random);|}", "State Rest: you need to set an output node!\n" },
        { "To(5);|From(6)", "To(5);|From(5)", "A move tree needs a state, and no node may feed itself!" },
    };
    for (const auto& [from, to, message] : cases)
    {
        EXPECT_EQ(Edit(from, to), message);
        EXPECT_STREQ(m_pObject->GetCurrentStateName(0), "Packed");
    }
    EXPECT_EQ(Send(AnimMgr::HandleMoveTreeLiveTweak, Document, 5), "");

    EXPECT_EQ(Edit("ToPort(0)", "ToPort(2)"), "Updated body"); // its first input refers to nothing
    // With P at 1 the whole weight is on input 0, which has no node: the body stands at 0, not at
    // 1 or 3.
    m_pObject->SetParamValue(0, 1);
    Step(10);
    EXPECT_EQ(GetJoint(m_pObject, BODY).x, 0);
}
