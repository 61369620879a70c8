// The editor's messages to the animation manager.
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimLayers.h"
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/Skeleton.h"
#include "AnimMgr/src/LiveEdit/CanTextParser.h"
#include "AnimMgr/src/LiveEdit/MoveTreeBuilder.h"
#include "Base/CommsMessageData.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

static void AskForMore()
{
    // The reply lives on this stack frame, so the send has to be done with it on return.
    std::uint8_t memory[CommsMessageData::CommandCapacity];
    CommsMessageData reply(memory, sizeof memory);
    reply.AddText("More", "");
    g_hostLink.m_pfnSend(reply, nullptr, 0);
}

// No more than has come, whatever size the message claims. An editor that has more to send gets its answer.
static CanTextView ReceiveDocument(const CommsMessageData& message)
{
    const char* const text = message.GetString("String");
    if (text && message.FindField("More").m_pValue)
        AskForMore();
    const CommsField size = message.FindField("CanXSize");
    // A negative size counts as 0. The view points into the message, which has to outlive the
    // parser and its entries.
    return text && size.m_pValue ? CanTextView(text).substr(0, std::max(size.GetInt(), 0)) : CanTextView();
}

// Its lines read "bone=weight". Having no brackets, each is the block of the one before.
static void ApplyBoneMask(const CanEntry& mask, const Skeleton& skeleton, std::span<float> weights)
{
    // "Head=0.5" sets the weight of the bone Head to 0.5; bones that no line names keep theirs. A
    // line without an equals sign is passed over, but the lines below it still count.
    for (const CanEntry* line = mask.m_pFirstChild; line; line = line->m_pFirstChild)
    {
        const std::size_t equals = line->m_name.find('=');
        if (equals == CanTextView::npos)
            continue;
        const int bone = skeleton.FindBone(CanName(line->m_name.substr(0, equals)));
        if (bone >= 0 && bone < std::ssize(weights))
            weights[bone] = strtof(CanName(line->m_name.substr(equals + 1)), nullptr);
    }
}

void AnimMgr::HandleMoveTreeLiveTweak(const CommsMessageData& message, void*)
{
    // Replaces the earlier message with an empty one, so that what shows afterwards belongs to
    // this document.
    ShowMessage(0, "%s", "");
    CanTextParser parser(ReceiveDocument(message));
    for (const CanEntry& entry : CanEntry::Iterator{ parser.ParseBlock() })
        if (entry.m_name == "MoveTree")
            MoveTreeBuilder::ApplyDocument(entry);
}

void AnimMgr::HandleBoneMaskTweak(const CommsMessageData& message, void*)
{
    CanTextParser parser(ReceiveDocument(message));
    const CanEntry* const mask = parser.ParseBlock();
    if (!mask)
        return;
    CanName name(mask->m_name);
    // Mask names are looked up with forward slashes, whichever kind the editor sent.
    std::replace(name.m_text, name.m_text + strlen(name), '\\', '/');
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ANIMMGR_LAYERS))
    {
        const AnimLayersData& layerSet = *static_cast<AnimLayersData*>(entry.m_pData);
        // The index belongs to this layer set, so the name is looked up anew for the next one.
        const int index = layerSet.m_blendMaskNames.Find(name);
        const AnimMgrInfo* const info = layerSet.m_pInfo;
        // Bone names turn into indices through the skeleton, so a set without a loaded one is left
        // out.
        if (index < 0 || !info || !info->IsLoaded() || !info->m_pSkeleton)
            continue;
        // Several layers may use the mask; the weights are written through each of them.
        for (const AnimLayerDef& layer : layerSet.GetLayers())
            if (layer.m_blendMask == index)
                ApplyBoneMask(*mask, *info->m_pSkeleton, layer.GetBoneWeights());
    }
    ShowMessage(EditMessageSeconds, "Updated %s", name.m_text);
}
