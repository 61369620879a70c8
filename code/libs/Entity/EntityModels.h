#pragma once

#include "Base/Math.h"
#include "WardrobeMgr/WardrobeMgr.h"

struct AnimObj;
struct NamedData;
struct RenderMgrModel;
struct Skeleton;

// What is seen of a figure: a main model, the other parts of its costume, and the animation that moves them
// all. Any of them may be missing; every operation takes that. Part of an entity's record.
struct EntityModels
{
    RenderMgrModel* m_pModel = nullptr;
    RenderMgrModel* m_pParts[Outfit::MaxParts] = {}; // up to the first null
    AnimObj* m_pAnimObj = nullptr;

    // The mesh alone, or with the node's "Costume"; one that lacks the mesh ends the program, unless any will
    // do. True, with the costume's scale, when there is a costume.
    bool CreateModels(const NamedData& node, const char* mesh, float* scale, bool anyCostume = false);
    void CreateModel(const char* mesh);
    // Takes over an object that is bound, and gives it the node's cloth and face.
    void AttachAnimation(AnimObj* animation, const NamedData& node, const char* mesh);
    void ReleaseModels();

    void EnterCell(int cell, const Matrix44& transform);
    void SetModelTransform(const Matrix44& transform);
    void Talk(const char* facsAnim, int track = 0); // until called with null: the mouth rests
    // An animation that is not seen stands still, and its bones give wrong places.
    void SetVisible(bool visible);
    // For a camera that has come too near. It never shows what SetVisible hides.
    void SetCameraVisible(bool visible);

    // The variants of a mesh, "<name>_var_1" and so on, share the skeleton of the bare name. Null when it is
    // not loaded.
    static Skeleton* FindSkeleton(const char* mesh);
    // Plays that animation, or without one that of the mesh's name. A missing skeleton ends the program.
    static AnimObj* CreateSingleAnimation(const char* mesh, const char* animation, bool loops);

    template<class Visit>
    void ForEachModel(Visit visit) const
    {
        if (m_pModel)
            visit(*m_pModel);
        for (int i = 0; i < Outfit::MaxParts && m_pParts[i]; ++i)
            visit(*m_pParts[i]);
    }
};

// The length of a mesh's name without the number of its variant.
int GetBaseMeshNameLength(const char* mesh);
