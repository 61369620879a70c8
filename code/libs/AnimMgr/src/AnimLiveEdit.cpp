// The editor's messages to the animation manager.
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimLayers.h"
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/Skeleton.h"
#include "AnimMgr/src/CanTextParser.h"
#include "AnimMgr/src/MoveTreeBuilder.h"
#include "Base/CommsMessageData.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

// No more than has come, whatever size the message claims.
static CanTextView GetDocument(const CommsMessageData& message)
{
    const char* const text = message.GetString("String");
    const CommsField size = message.FindField("CanXSize");
    // A negative size counts as 0, and a missing text or size gives an empty document, for which
    // the handlers find nothing to apply.
    return text && size.m_pValue ? CanTextView(text).substr(0, std::max(size.GetInt(), 0)) : CanTextView();
}

// Its lines read "bone=weight". Having no brackets, each is the block of the one before.
static void ApplyBoneMask(const CanEntry& mask, const Skeleton& skeleton, std::span<float> weights)
{
    for (const CanEntry* line = mask.m_pFirstChild; line; line = line->m_pFirstChild)
    {
        const std::size_t equals = line->m_name.find('=');
        if (equals == CanTextView::npos)
            continue;
        // The name is cut out first, because FindBone wants a string that ends there, and the view
        // runs on into the "=" and the weight.
        const int bone = skeleton.FindBone(CanName(line->m_name.substr(0, equals)));
        // "Hips=0.25" sets the weight of Hips to 0.25, and text that is no number gives 0. Unknown
        // bones, and those past the end of the weights, are passed over.
        if (bone >= 0 && bone < std::ssize(weights))
            weights[bone] = strtof(CanName(line->m_name.substr(equals + 1)), nullptr);
    }
}

void AnimMgr::HandleMoveTreeLiveTweak(const CommsMessageData& message, void*)
{
    ShowMessage(0, "%s", "");
    CanTextParser parser(GetDocument(message));
    for (const CanEntry& entry : CanEntry::Iterator{ parser.ParseBlock() })
        if (entry.m_name == "MoveTree")
            MoveTreeBuilder::ApplyDocument(entry);
}

void AnimMgr::HandleBoneMaskTweak(const CommsMessageData& message, void*)
{
    CanTextParser parser(GetDocument(message));
    const CanEntry* const mask = parser.ParseBlock();
    if (!mask)
        return;
    CanName name(mask->m_name);
    // The lookup below compares whole names, so a path that comes as a\b has to be turned into a/b
    // first.
    std::replace(name.m_text, name.m_text + strlen(name), '\\', '/');
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ANIMMGR_LAYERS))
    {
        const AnimLayersData& layerSet = *static_cast<AnimLayersData*>(entry.m_pData);
        const int index = layerSet.m_blendMaskNames.Find(name);
        if (index < 0 || !layerSet.m_pInfo || !layerSet.m_pInfo->m_pSkeleton)
            continue;
        // Several layers may share the mask, and each has weights of its own to change. Bones that
        // the mask does not list keep theirs.
        for (const AnimLayerDef& layer : layerSet.GetLayers())
            if (layer.m_blendMask == index)
                ApplyBoneMask(*mask, *layerSet.m_pInfo->m_pSkeleton, layer.GetBoneWeights());
    }
    ShowMessage(EditMessageSeconds, "Updated %s", name.m_text);
}
