/*
 * Brings up the engine and the game in MainInit and takes them down in MainShutdown. The order is
 * what matters: memory and files come first, then the configuration and the device, then streaming
 * with its resource handlers, then rendering, front end and sound, and at last the game's own
 * managers. Shutdown starts with the missions and ends with the heaps. The tables here connect
 * resource types, text tokens and game events with the code that serves them, so that packs and
 * front-end packages find their handlers when they load.
 */
#include "Game/StartUp.h"

#include "AnimMgr/AnimHandlers.h"
#include "AnimMgr/StreamAnimMgr.h"
#include "Audio/AudioManager.h"
#include "Base/AsyncFileMgr.h"
#include "Base/FileMgr.h"
#include "Base/StreamMgr.h"
#include "Base/SysMgr.h"
#include "BossBattles/BossBattleEvents.h"
#include "BossBattles/QTEManager.h"
#include "Camera/CameraMgr.h"
#include "Entity/EntityMgr.h"
#include "Entity/GameEffect.h"
#include "Game/AppStateStack.h"
#include "Game/FrontEnd.h"
#include "Game/FrontEndGameBindings.h"
#include "Game/Game.h"
#include "Game/GameLoad.h"
#include "Game/KeyBindings.h"
#include "Game/LoadingScreen.h"
#include "Game/OnlineFlow.h"
#include "Game/PauseRequests.h"
#include "Game/SystemMessageBox.h"
#include "GameAudio/AudioDataLoader.h"
#include "GameAudio/GameAudio.h"
#include "GameAudio/MusicConductor.h"
#include "GameAudio/Subtitles.h"
#include "GameSys/EngConfigMgr.h"
#include "GameSys/EventSys.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "GameUtils/CoverProbes.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/ItemList.h"
#include "GameUtils/Language.h"
#include "LevelMgr/LevelMgr.h"
#include "LevelMgr/SaveMgr.h"
#include "MissionMgr/ChallengeMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Npc/NpcAiEvents.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"
#include "Player/InventoryMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/TextureStreamer.h"
#include "SoundEngine/SoundEngine.h"
#include "Vfx/CollisionImpactMgr.h"
#include "Vfx/VfxMgr.h"
#include "VideoPlayer/VideoPlayer.h"
#include "ceFrontEnd/BmpFontMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CePackage.h"
#include "ceFrontEnd/GameEventManager.h"
#include "ceFrontEnd/ScreenMapper.h"
#include "gfx/Gfx.h"
#include "gfx/GfxContext.h"
#include "gfx/RenderTargets.h"

// In hertz; ReadProcessorSpeed sets it during MainInit.
std::uint64_t g_processorFrequency;

namespace
{
constexpr char DataFolder[] = "data\\bin\\Game\\WINPC";

// Without the data folder everything is looked for in the working folder.
constexpr SearchPath WorkingFolder[] = { { "", FILES_GAME | FILES_SOUND | FILES_VIDEO } };

// What the stream manager calls when a resource of this type arrives from a pack and when it goes
// again.
struct ResourceHandlers
{
    GDBResType m_type;
    StreamMgr::Callback m_pfnLoad;
    StreamMgr::Callback m_pfnUnload;
};

constexpr ResourceHandlers Handlers[] = {
    { RESTYPE_BMPFONT, BmpFontMgr::OnFontLoad, BmpFontMgr::OnFontUnload },
    { RESTYPE_PLATIMGBUT, BmpFontMgr::OnButtonImagesLoad, BmpFontMgr::OnButtonImagesUnload },
    { RESTYPE_FRONTEND, CePackage::OnLoad, CePackage::OnUnload },
    { RESTYPE_HAL9000, BmpFontMgr::OnStringTableLoad, BmpFontMgr::OnStringTableUnload },
    { RESTYPE_CREATIONDATA, LevelMgr::OnCreationDataLoaded, LevelMgr::OnCreationDataUnloaded },
    { RESTYPE_FILE, LevelMgr::OnFileLoaded, LevelMgr::OnFileUnloaded },
    { RESTYPE_POLYSOUP, PhysicsMgr::OnPolySoupLoad, PhysicsMgr::OnPolySoupUnload },
    { RESTYPE_COMPOUNDOBJECTCD, PhysicsMgr::OnCompoundDataLoad, PhysicsMgr::OnCompoundDataUnload },
    { RESTYPE_MESH, RenderMgr::OnMeshLoad, RenderMgr::OnMeshUnload },
    { RESTYPE_TEXTURE, RenderMgr::OnTextureLoad, RenderMgr::OnTextureUnload },
    { RESTYPE_LIGHTANIM, RenderMgr::OnLightAnimLoad, RenderMgr::OnLightAnimUnload },
    { RESTYPE_SHADER, RenderMgr::OnShaderSetLoad, RenderMgr::OnShaderSetUnload },
    { RESTYPE_PORTAL, SpPortalMgr::OnPortalLoad, SpPortalMgr::OnPortalUnload },
    { RESTYPE_EFFECT_DEFINITION, VfxMgr::OnEffectDefinitionLoad, VfxMgr::OnEffectDefinitionUnload },
};

void RegisterResourceHandlers()
{
    // The animation types are not in the table; they register themselves.
    AnimHandlers::Register();
    for (const ResourceHandlers& handlers : Handlers)
        StreamMgr::RegisterLoadCallback(handlers.m_type, handlers.m_pfnLoad);
    for (const ResourceHandlers& handlers : Handlers)
        StreamMgr::RegisterUnloadCallback(handlers.m_type, handlers.m_pfnUnload);
    // Of the types in the table, meshes and textures also need a call when the streamer compacts
    // its memory, so that the renderer can follow data that has moved.
    StreamMgr::RegisterCompactFixupCallback(RESTYPE_MESH, RenderMgr::OnMeshCompact);
    StreamMgr::RegisterCompactFixupCallback(RESTYPE_TEXTURE, RenderMgr::OnTextureCompact);
}

// Texts that the game fills in where a bracketed word stands.
constexpr const char* TextTokens[] = {
    "[EXP]",       "[CURRENCY]", "[Number]",         "[NUMBER1]",          "[NUMBER2]",   "[StringTime]",
    "[NumPoints]", "[NumKills]", "[ALLIESUNLOCKED]", "[VILLAINSUNLOCKED]", "[MUSIC_CNT]", "[PC_KEY1]",
    "[PC_KEY2]",   "[PC_KEY3]",  "[PC_KEY4]",        "[PC_KEY5]",          "[PC_KEY6]",   "[PC_KEY7]",
    "[PC_KEY8]",   "[PC_KEY9]",  "[PC_KEY10]",       "[PC_KEY11]",         "[PC_KEY12]",  "[PC_KEY13]",
    "[PC_KEY14]",  "[PC_KEY15]",
};

// Events that front-end packages and scripts may fire before those who answer them are there.
constexpr const char* GameEvents[] = {
    "ChallengeSelectMenu",
    "CreditsScreen",
    "DEBUG_Menu",
    "PauseMenu",
    "StartMenu",
    "GameMenu",
    "ContinueLastSave",
    "RadioMenu",
    "MessageBoxScreen",
    "MessageBoxScreen2",
    "MessageBoxScreen3",
    "MessageBox",
    "PressABox",
    "Kinect",
    "LoadingScreen",
    "Main_Init",
    "Main_Back",
    "Scoreboard",
    "Scoreboard_Item_Selected",
    "MissionLog",
    "MissionLogConfirmationScreen",
    "ItemListToggleItem",
    "ItemListScreenInit",
    "ItemListSelectScroll",
    "ItemListSelectCheckScroll",
    "ItemListSelectBack",
    "PtnRcpe_ScreenMake",
    "SpellSelect_GUI",
    "SpellSelect_GUI2",
    "PotionSelect_GUI",
    "Audio",
    "SubtitlesOn",
    "StopMovie",
    "PressButton",
    "ShowScreen",
    "ToggleScreenBool",
    "EditScreenValue",
    "DynamoReset",
    "DynamoResetBindpose",
    "GameEffectKill",
    "GameEffectSetBezier",
    "SP2_EndGameplay",
    "SP4_EndGameplay",
    "SP6_EndGameplay",
    "BindEntityAnimatedObject",
    "MissionE3_StartFadeOut",
    "VideoPlayer",
    "ChallangeResult",
    "ClutterDeleteAndRepairNav",
};

// Returns whether a configuration could be read. If not, MainInit writes one, but only after the
// device is up.
bool ReadEngineConfiguration()
{
    wchar_t folder[MaxSavePath] = L"";
    wchar_t path[MaxSavePath] = L"";
    EngConfigMgr::Init(SaveMgr::MakeSavePath(L"config.txt", folder, path) ? path : L"");
    const bool isThere = EngConfigMgr::Read();
    // Runs even if nothing was read, so the values that Init has set go through it too.
    EngConfigMgr::NormaliseQuality();
    return isThere;
}

void ReadProcessorSpeed()
{
    // Stays 0 if the registry has no such value, and the frequency is then 0 as well.
    DWORD megahertz = 0;
    DWORD size = sizeof megahertz;
    RegGetValueA(HKEY_LOCAL_MACHINE, "HARDWARE\\DESCRIPTION\\System\\CentralProcessor\\0", "~MHz",
                 RRF_RT_REG_DWORD, nullptr, &megahertz, &size);
    // The ull makes this a 64-bit product: 4500 MHz gives 4,500,000,000, which 32 bits can't hold.
    g_processorFrequency = megahertz * 1000000ull;
}

void SetDefaultCamera()
{
    // The aspect ratio comes from the device, so Gfx::Init must have run.
    RenderMgr::SetProjection(1.309f, Gfx::GetAspectRatio(), 0.01f, 180);
    Gfx::SetClearValues(0xFF000000, 1);
}

// One round of the effects' thread, after which the first frame finds it idle.
void StartEffects()
{
    VfxMgr::Update(0, 0, nullptr);
    VfxMgr::WaitUntilIdle();
    VfxMgr::Kick();
    VfxMgr::WaitUntilIdle();
    // The main loop waits for the effects to be idle in every frame; this lets the first of those
    // waits return.
    VfxMgr::SignalIdle();
}

void ShowKeyNameInTexts(const char* tokenName, const char* keyName)
{
    // Keys whose token was not declared are passed over; nothing is added here.
    if (BmpFontToken* token = BmpFontMgr::FindToken(NameHash(tokenName)))
        *token = { BmpFontMgr::GetText(NameHash(keyName)), keyName };
}

void DeclareTextTokens()
{
    // A token starts without a text, and the code that knows the value fills it in later.
    for (const char* token : TextTokens)
        *BmpFontMgr::FindOrAddToken(NameHash(token)) = { nullptr, "" };
    // ShowKeyNameInTexts finds only tokens that exist, and UpdateKeyNames reports through the
    // callback. So the tokens come first, then the callback, then the update, or the key names
    // would be lost.
    Input::SetKeyNameCallback(ShowKeyNameInTexts);
    Input::UpdateKeyNames();
}
}

void MainInit()
{
    // StartApplication pushes the first state once all of this is done.
    AppStateStack::Clear();
    RenderTargets::InstallHooks();

    SysMgr::Init();
    // The heaps must be there before anything allocates from them by name, as PauseRequests does
    // from HEAP_MAIN.
    MemMgr::InitHeaps();
    FileMgr::Init();
    // The path is relative, so this depends on the folder the game was started in.
    if (GetFileAttributesA(DataFolder) == INVALID_FILE_ATTRIBUTES)
        FileMgr::SetSearchPaths(WorkingFolder);
    AsyncFileMgr::Init();

    // Handlers are registered from the next line on, long before the other game events are
    // declared.
    GameEventManager::Init();
    GameEventManager::Register("LoadingScreen", LoadingScreen::OnEvent);
    GameLoad::Init();
    PauseRequests::Init();
    Game::RegisterDebugSwitches();

    const bool isConfigured = ReadEngineConfiguration(); // the device wants its resolution
    Gfx::Init();
    if (!isConfigured)
        EngConfigMgr::Write(); // with the display mode that was found
    g_realTimeClock.Init();

    GameDB::Init();
    StreamMgr::Init();
    TextureStreamer::Init();
    // Needs StreamMgr::Init before it, and must come before the first pack is loaded, or its
    // resources would find no handlers.
    RegisterResourceHandlers();
    ReadProcessorSpeed();

    RenderMgr::Init();
    VfxMgr::Init();
    BmpFontMgr::Init();
    // The front end looks up its texts through the font manager, which is why that one is set up
    // first.
    CeFrontEndMgr::Init(BmpFontMgr::GetTextByName);
    QTEManager::Init();
    FrontEndGameBindings::RegisterCommands();

    AudioDataLoader::InitLanguage(GetCurrentLanguage());
    GameEventManager::Register("Audio", GameAudio::OnAudioGameEvent);
    Subtitles::Init();
    StreamAnimMgr::Init();
    CollisionImpactMgr::Init(GameEffect::GetImpactEffectType());
    InventoryMgr::Init();
    EventSys::Init();
    EntityMgr::InitDebugSwitches();
    CameraMgr::RegisterDebugSwitches();
    InitCoverTweaks();
    MusicConductor::Init();

    Input::InitDefaults(); // its keys are those of the first settings
    Input::UpdatePads();
    SetDefaultCamera();
    g_realTimeClock.Resume();
    // The sound engine may only be called if the sound has come up.
    if (AudioManager::IsOn())
        AK::SoundEngine::SetListenerPipeline(0, true, true);
    // The effects' thread gets its first round here, after the effects and the renderer have been
    // initialised.
    StartEffects();

    DeclareTextTokens();
    // LoadingScreen and Audio already have their handlers at this point, and others get theirs
    // below. Declaring only makes the names known.
    for (const char* name : GameEvents)
        GameEventManager::Declare(name);
    GameEventManager::RegisterTable(BossBattleEvents::GetTable());
    NpcAiEvents::Declare();
    NpcAiEvents::Register();
    GameEventManager::Register("KeyMenu", KeyBindings::OnEvent);
    MessageBoxes::Init();

    AudioDataLoader::Init();
    g_gameClock.Init();
    // The player knows nothing of missions or subtitles; it reaches them through these callbacks.
    VideoPlayer::Init({ .m_pfnGetLanguage = GetCurrentLanguage,
                        .m_pfnOnVideoStarted = MissionMgr::OnVideoStarted,
                        .m_pfnUpdateSkip = MissionMgr::UpdateSkipMovie,
                        .m_pfnShowSubtitle = Subtitles::Show,
                        .m_pfnHideSubtitle = Subtitles::Hide });
    // Applied only now, since input, sound and video have to be up to take the settings.
    g_gameSettings.SetDefaults();
    g_gameSettings.Apply();

    LevelMgr::Init();
    ChallengeMgr::Init();
    MissionMgr::Init();
    PersistentDataMgr::Init();
    CommonList::Init();
    FrontEnd::RegisterMenus();
    OnlineFlow::Init();
}

// Roughly MainInit backwards. What holds resources lets go of them first, while the managers that
// own these resources still stand.
void MainShutdown()
{
    PauseRequests::Reset();
    ScreenMapper::Shutdown();
    MissionMgr::Shutdown();
    PersistentDataMgr::Reset();
    ChallengeMgr::Shutdown();

    // Unloading runs the callbacks of the Handlers table, which lead into rendering, physics,
    // effects and fonts. So the level data must go before any of those shut down.
    LevelMgr::UnloadFrontEndLocation();
    LevelMgr::UnloadGlobalData();
    LevelMgr::Shutdown();

    VideoPlayer::Shutdown();
    MusicConductor::Shutdown();
    AudioDataLoader::Term();
    OnlineFlow::Shutdown();
    GameEventManager::UnregisterTable(BossBattleEvents::GetTable());

    TextureStreamer::Shutdown(); // it holds on to materials of the packs
    // Before the effects and the renderer, for the same reason: what is still loaded is handed to
    // their unload callbacks.
    StreamMgr::Shutdown();
    StreamAnimMgr::FlushAll();
    StreamAnimMgr::Shutdown();
    VfxMgr::Term();
    RenderMgr::Shutdown();

    InventoryMgr::Shutdown();
    CommonList::Term();
    // The front end holds BmpFontMgr::GetTextByName, so it goes before the fonts.
    CeFrontEndMgr::Shutdown();
    GameEventManager::Shutdown();
    BmpFontMgr::Shutdown();
    CollisionImpactMgr::Term();
    Input::ReleaseKeyboard();
    EngConfigMgr::Shutdown();
    EventSys::Shutdown();

    FileMgr::Shutdown();
    GameDB::Shutdown();
    Gfx::Shutdown();
    AsyncFileMgr::Shutdown();
    SysMgr::Shutdown();
    // Last of all, as the others give their memory back to the heaps.
    MemMgr::Shutdown();
}
