#pragma once

struct CanEntry;

// Builds a move tree from the editor's document and puts it in the place of the loaded one, whose players
// start again in its first state. Main thread, between the animation updates.
namespace MoveTreeBuilder
{
// The entry's value is part of the tree's name; nothing when no loaded tree has it. A faulty document leaves
// the old tree, and a message on the screen. An animation that is not loaded ends the program.
void ApplyDocument(const CanEntry& document);
}
