#pragma once

#include "SampleData/Formats/MoveTreeData.h"

// Pieces of move trees that several figures share. The pack must have the animations that they name.

// Turns the head as LookAtCtrl wishes: a tree of one state, to be added to the layers below it.
void AddHeadTrackingTree(PackWriter& pack, AnimInfoData& info, const std::string& name);

// Once round by that parameter, from backwards over the left: "<prefix>180", "<prefix>225" and so on.
MoveNode BlendHeadings(const char* param, const std::string& prefix);

// The wand arm and all above the belt, towards "AimDir_LR" and "AimDir_DU".
MoveNode BlendAim();
