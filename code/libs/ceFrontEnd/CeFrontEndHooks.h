#pragma once

#include "Base/Math.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <cstdint>

class NameTable;
struct CeBoneAttachTrack;
struct CeLookAtTrack;
struct QTEDescription;

// What tracks ask of the game's characters. Requests last until the next update.

struct CeBoneRequest
{
    Quat m_rotation; // relative to the bone, as the position
    Vec3 m_position;
    float m_weight;
    CeObject* m_pModel;
    CeObject* m_pAttached;
    CeBoneAttachTrack* m_pTrack;
    const char* m_pBoneName; // may be null
};

struct CeLookAtRequest
{
    Quat m_rotation;
    Vec3 m_point; // in the game's space
    float m_weight;
    CeObject* m_pModel;
    CeLookAtTrack* m_pTrack;
    const NameTable* m_pNames;
};

// All that the front end knows of the game. Each slot may be null.
struct CeFrontEndHooks
{
    CeFrontEndMgr::TextLookup m_pfnTextLookup;
    const char* (*m_pfnRemapScreenName)(const char* name);
    void (*m_pfnPointerFocus)(CeButton* button, CeScreen* screen);

    void (*m_pfnResolveLink)(CeGameLink* link);
    void (*m_pfnReleaseLink)(CeGameLink* link); // its screen is removed
    // For each link that a frame shows; the alpha runs to 255.
    void (*m_pfnApplyLink)(CeGameLink* link, const Matrix44& world, float alpha);
    void (*m_pfnBindToBone)(const CeBoneRequest& request);
    void (*m_pfnLookAt)(const CeLookAtRequest& request);

    bool m_hasCameras;                              // camera animations run only then
    void (*m_pfnMovieEnd)(CePlayingMovie* playing); // of one that holds a camera
    void (*m_pfnLoadRenderParams)(const char* fullName);

    void (*m_pfnUpdateQte)(const QTEDescription* description, float time, float windowStart, float windowEnd,
                           const NameTable& names, const CeMovie* owner);
    void (*m_pfnCancelQtes)(const CeMovie* owner);
};
