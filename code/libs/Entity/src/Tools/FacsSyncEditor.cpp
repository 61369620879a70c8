/*
 * A tool for matching a facial animation to its sound: it plays both on a head, lets the user
 * shift the animation's start and saves the shift to a text file. Create reads the settings and
 * makes the head. Trigger posts the sound, a marker in the sound sets m_soundStarted through
 * OnSoundEvent, and the next Update starts the animation. The end of the sound clears both flags
 * and the playing id, so that it can be triggered again.
 */
#include "Entity/FacsSyncEditor.h"

#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/FacsAnimResource.h"
#include "Base/Utils.h"
#include "Camera/CameraMgr.h"
#include "Entity/EntityRecord.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "GameUtils/DebugShapes.h"
#include "GameUtils/OnScreenText.h"
#include "RenderMgr/RenderMgrModel.h"
#include "gfx/GfxFont.h"

#include <cstdio>
#include <cstring>
#include <string>

namespace
{
constexpr char EditorName[] = "FacsSyncEditor";
constexpr char Poses[] = "character/models/aldren_autumn/master/cm_aldren_autumn_facsposes_add";
constexpr char ArtFolder[] = "x:\\data\\export\\art";
constexpr char OffsetKeyword[] = "time_offset";

// The animators' names have a hyphen before the take, where those of the sounds have an underscore.
std::string AsSoundName(std::string name)
{
    // Only the last hyphen is changed: "s7_a-b-01" becomes "s7_a-b_01".
    if (const std::size_t hyphen = name.rfind('-'); hyphen != std::string::npos)
        name[hyphen] = '_';
    return name;
}

const char* FindAnimation(const char* audioEvent)
{
    // The search goes by the part from "s7_" on, since what stands before it differs between sound
    // and animation. The first animation whose name contains that part wins.
    const char* const line = strstr(audioEvent, "s7_");
    if (!line)
        return "";
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_FACSANIM))
        if (const char* const name = GameDB::GetName(entry.m_pOwner);
            AsSoundName(name).find(line) != std::string::npos)
            return strchr(name, ':') + 1;
    return "";
}

std::string GetOffsetPath(const FacsSyncEditor& editor)
{
    return std::string(ArtFolder) + '\\' + editor.m_animation + ".txt";
}

void ReadSettings(FacsSyncEditor& editor, const NamedData& node)
{
    editor.m_name = node.GetStringOrNull("Name");
    // The order counts: the animation is sought by the audio event, and the path of the offset
    // file is made from the animation.
    const std::string id = node.GetText("AudioId");
    // An id that already starts with "Play_" is used as it is; any other gets that prefix and the
    // hyphen changed.
    const std::string event = id.starts_with("Play_") ? id : AsSoundName("Play_" + id);
    CopyText(editor.m_audioEvent, event.c_str());
    CopyText(editor.m_animation, FindAnimation(editor.m_audioEvent));
    editor.m_timeOffset = node.GetFloat("timeOffset");
    // A saved offset takes precedence over the node's. Without a file the value from the node
    // stays.
    FacsSyncEditor::ReadOffsetFile(GetOffsetPath(editor).c_str(), &editor.m_timeOffset);
}

void CreateHead(EntityModels& head, const NamedData& node)
{
    const char* const mesh = node.GetText("SkinMesh");
    if (!*mesh)
        return;
    head.CreateModel(mesh);
    if (Skeleton* const skeleton = EntityModels::FindSkeleton(mesh))
    {
        // The model and the head share one animation object. Without a skeleton there is none,
        // which is why Update tests for it.
        head.m_pModel->m_pAnimObj = head.m_pAnimObj = AnimMgr::CreateAnimObj(EditorName);
        head.m_pAnimObj->BindAnimCtrl(nullptr, skeleton, false);
        head.m_pAnimObj->BindFacs(Poses);
    }
    head.SetModelTransform(ReadPlacement(node));
}

void ApplyOffset(const FacsSyncEditor& editor)
{
    if (auto* const animation = GameDB::FindData<FacsAnimResource>(RESTYPE_FACSANIM, editor.m_animation))
        animation->m_startOffset = static_cast<std::int32_t>(editor.m_timeOffset * 1000);
}

void DrawStatus(const FacsSyncEditor& editor)
{
    constexpr int Left = 40;
    PlaceDebugText(Left, 100);
    GfxFont::Printf("AudioEvent: %s", editor.m_audioEvent);
    PlaceDebugText(Left, 120, *editor.m_animation ? 0xFFFFFFFF : 0xFFFF0000);
    GfxFont::Printf("AnimRes: %s", *editor.m_animation ? editor.m_animation : "No Anim Found");
    PlaceDebugText(Left, 140);
    GfxFont::Printf("AnimOffset: %.2f sec", editor.m_timeOffset);
    if (editor.m_soundStarted || editor.m_animationStarted)
    {
        PlaceDebugText(Left, 160);
        GfxFont::Printf("StartTime: %.3f sec", g_gameClock.m_totalSeconds - editor.m_startTime);
    }
    PlaceDebugText(Left, 400, 0xFFFF9B00);
    GfxFont::Printf("(Y) To Trigger");
    PlaceDebugText(Left, 420, 0xFF1900FF);
    GfxFont::Printf("(X) To Save");
    PlaceDebugText(Left, 440, 0xFF9B9B9B);
    GfxFont::Printf("DPAD Up/Down Change Offset");
}

void Update(void* owner)
{
    FacsSyncEditor& editor = *static_cast<FacsSyncEditor*>(owner);
    DrawStatus(editor);
    if (Input::IsActionPressed(ACTION_FACS_TRIGGER))
        editor.Trigger();
    // Waits for the marker and not for the button, as the sound may begin some time after it was
    // posted. The second flag keeps the animation from starting anew in each frame.
    if (editor.m_soundStarted && !editor.m_animationStarted && *editor.m_animation)
    {
        // The offset must be in the resource before the animation starts.
        ApplyOffset(editor);
        if (editor.m_head.m_pAnimObj)
            editor.m_head.m_pAnimObj->PlayFacsAnim(editor.m_animation, false, 0);
        editor.m_animationStarted = true;
    }
    if (Input::IsActionPressed(ACTION_FACS_SAVE))
        editor.Save();
    if (Input::IsActionPressed(ACTION_FACS_LATER))
        editor.ChangeOffset(FacsSyncEditor::OffsetStep);
    else if (Input::IsActionPressed(ACTION_FACS_EARLIER))
        editor.ChangeOffset(-FacsSyncEditor::OffsetStep);
}

void LiveEdit(void* owner, NamedData* node)
{
    FacsSyncEditor& editor = *static_cast<FacsSyncEditor*>(owner);
    // Nodes with another name are left alone. For its own, all settings are read again, so an
    // offset that wasn't saved is lost.
    if (node->StringEquals("Name", editor.m_name))
        ReadSettings(editor, *node);
}

void OnSoundEvent(AudioObjectId, void* owner, AkCallbackType type, AkCallbackInfo*)
{
    FacsSyncEditor& editor = *static_cast<FacsSyncEditor*>(owner);
    if (type == AK_EndOfEvent)
    {
        // With the id back at 0, Trigger will post the sound again.
        editor.m_playingId = 0;
        editor.m_soundStarted = editor.m_animationStarted = false;
    }
    else if (type == AK_Marker)
    {
        // A further marker in the same sound sets the time anew but doesn't restart the animation,
        // since m_animationStarted is still set.
        editor.m_startTime = g_gameClock.m_totalSeconds;
        editor.m_soundStarted = true;
    }
}

void Terminate(void* owner)
{
    FacsSyncEditor* const editor = static_cast<FacsSyncEditor*>(owner);
    editor->m_head.ReleaseModels();
    // The callback holds a pointer to the editor, so it is cancelled before the sound is stopped
    // and the editor freed.
    AK::SoundEngine::CancelEventCallback(editor->m_playingId);
    AK::SoundEngine::StopAll(editor->m_handle.m_id);
    AK::SoundEngine::UnregisterGameObj(editor->m_handle.m_id);
    FreeEntity(editor);
}
}

bool FacsSyncEditor::Create(const NamedData* node, GDBHandle* out)
{
    FacsSyncEditor* const editor = AllocEntity<FacsSyncEditor>("Entity:FacsSyncEditor");
    GameDB::Add(&editor->m_handle, RESTYPE_ENTITY, EditorName, editor, Kind, Terminate);
    ReadSettings(*editor, *node);
    CreateHead(editor->m_head, *node);
    // The sound engine has to know the object before Trigger can post an event on it.
    AK::SoundEngine::RegisterGameObj(editor->m_handle.m_id, EditorName);
    // Just the two kinds of callback that OnSoundEvent handles are asked for.
    editor->m_soundCallback = { OnSoundEvent, editor, AK_EndOfEvent | AK_Marker };
    editor->m_callbacks = { .m_pfnUpdate = Update, .m_pfnLiveEdit = LiveEdit };
    g_cameraSwitches.m_hideOverlays = true;
    return FinishEntity(editor, out);
}

void FacsSyncEditor::Trigger()
{
    // By the id, not by the first marker: a second event would call back after the editor's end.
    if (!m_playingId)
        m_playingId = AudioManager::PostEventByName(m_audioEvent, &m_soundCallback, m_handle.m_id);
}

void FacsSyncEditor::ChangeOffset(float seconds)
{
    m_timeOffset += seconds;
    // Put into the resource at once, so it counts the next time the animation is played, saved or
    // not.
    ApplyOffset(*this);
}

void FacsSyncEditor::Save() const
{
    const bool saved = WriteOffsetFile(GetOffsetPath(*this).c_str(), m_timeOffset);
    OnScreenText::ShowObjective(OnScreenText::INFORMATION, saved ? "File Saved!" : "Saved FAILED!", 2);
}

void FacsSyncEditor::ReadOffsetFile(const char* path, float* offset)
{
    FILE* const file = fopen(path, "r");
    if (!file)
        return;
    // Each line is looked at, so the last one with the keyword decides. From "time_offset 0.25"
    // the first word is skipped and 0.25 read; if no number follows, the offset keeps its value.
    for (char line[64]; fgets(line, sizeof line, file);)
        if (char word[sizeof line]; sscanf(line, "%63s", word) == 1 && StartsWith(word, OffsetKeyword))
            sscanf(line, "%*s %f", offset);
    fclose(file);
}

bool FacsSyncEditor::WriteOffsetFile(const char* path, float offset)
{
    // Opening for writing empties the file, so the old offset is gone even if the next step fails.
    FILE* const file = fopen(path, "w");
    if (!file)
        return false;
    const bool written = fprintf(file, "%s %f", OffsetKeyword, offset) > 0;
    // Closing stands first so that it happens even when the write failed. Its result matters too,
    // as buffered text may reach the disk only then.
    return fclose(file) == 0 && written;
}
