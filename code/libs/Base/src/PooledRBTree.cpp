/*
 * Links and unlinks nodes in a red-black tree, whose longest path stays within twice its shortest.
 * Callers find the place for a new node and keep the nodes' memory; the code here changes links
 * and colours. One black m_nil stands for all missing children and for the root's parent, so the
 * loops need no null checks. Link and Unlink both repair the tree upwards with Rotate, which
 * relies on Replace.
 */
#include "Base/PooledRBTree.h"

#include <utility>

void RBTreeBase::Clear()
{
    // The links hold the address of this very object's m_nil, so a bytewise copy of a tree would
    // still point into the old one. The nodes themselves are not touched.
    m_nil = { &m_nil, &m_nil, &m_nil, false };
    m_pRoot = &m_nil;
}

// Changes the link from above; the children of `node` stay with it, and the caller must join them.
void RBTreeBase::Replace(RBNode* node, RBNode* with)
{
    if (node->parent == &m_nil)
        m_pRoot = with;
    else if (node == node->parent->left)
        node->parent->left = with;
    else
        node->parent->right = with;
    with->parent = node->parent; // for the nil node too: Unlink starts from there
}

// The child opposite the turn takes the node's place and must not be nil. Turning left, its left
// subtree becomes the node's right one, which keeps the sort order.
void RBTreeBase::Rotate(RBNode* node, bool toLeft)
{
    RBNode*& inner = toLeft ? node->right : node->left;
    RBNode* child = inner;
    RBNode*& grandchild = toLeft ? child->left : child->right;
    inner = grandchild;
    if (grandchild != &m_nil)
        grandchild->parent = node;
    // Must run before node->parent changes, as it reads the old parent.
    Replace(node, child);
    grandchild = node;
    node->parent = child;
}

void RBTreeBase::Link(RBNode* node, RBNode* parent, bool left)
{
    node->left = node->right = &m_nil;
    node->parent = parent;
    // A red node leaves the number of black nodes on each path alone, so the one rule it can break
    // is that a red node has no red parent.
    node->red = true;
    if (parent == &m_nil)
        m_pRoot = node;
    else if (left)
        parent->left = node;
    else
        parent->right = node;

    while (node->parent->red)
    {
        parent = node->parent;
        // A red parent is not the root, so the grandparent is a real node.
        RBNode* grandparent = parent->parent;
        const bool parentIsLeft = parent == grandparent->left;
        RBNode* uncle = parentIsLeft ? grandparent->right : grandparent->left;
        if (uncle->red)
        {
            parent->red = uncle->red = false;
            grandparent->red = true;
            node = grandparent;
            continue;
        }
        if (node == (parentIsLeft ? parent->right : parent->left))
        {
            // An inner child is first turned to the outside, so that the one rotation below
            // settles the case.
            Rotate(parent, parentIsLeft);
            std::swap(node, parent);
        }
        parent->red = false;
        grandparent->red = true;
        Rotate(grandparent, !parentIsLeft);
    }
    // Recolouring may have reached the root and made it red.
    m_pRoot->red = false;
}

void RBTreeBase::Unlink(RBNode* node)
{
    RBNode* removed = node; // the node whose place in the tree vanishes
    bool removedRed = removed->red;
    RBNode* child;
    if (node->left == &m_nil)
    {
        child = node->right;
        Replace(node, child);
    }
    else if (node->right == &m_nil)
    {
        child = node->left;
        Replace(node, child);
    }
    else
    {
        // With two children, the next node in order takes over the place and colour. Nodes are
        // relinked, not copied, so pointers to the others stay good.
        removed = node->right;
        while (removed->left != &m_nil)
            removed = removed->left;
        removedRed = removed->red;
        child = removed->right;
        // Needed even if the child is nil, since the repair below starts from its parent.
        if (removed->parent == node)
            child->parent = removed;
        else
        {
            Replace(removed, child);
            removed->right = node->right;
            removed->right->parent = removed;
        }
        Replace(node, removed);
        removed->left = node->left;
        removed->left->parent = removed;
        removed->red = node->red;
    }
    // Losing a red node changes no path's count of black nodes.
    if (removedRed)
        return;

    // The path through `child` lacks one black node.
    while (child != m_pRoot && !child->red)
    {
        RBNode* parent = child->parent;
        const bool childIsLeft = child == parent->left;
        RBNode* sibling = childIsLeft ? parent->right : parent->left;
        if (sibling->red)
        {
            // Gives the child a black sibling, which the cases below expect.
            sibling->red = false;
            parent->red = true;
            Rotate(parent, childIsLeft);
            sibling = childIsLeft ? parent->right : parent->left;
        }
        RBNode* outer = childIsLeft ? sibling->right : sibling->left;
        RBNode* inner = childIsLeft ? sibling->left : sibling->right;
        if (!outer->red && !inner->red)
        {
            // Both sides are now one short, so the lack moves up to the parent; if that is red,
            // blackening it after the loop makes it good.
            sibling->red = true;
            child = parent;
            continue;
        }
        if (!outer->red)
        {
            inner->red = false;
            sibling->red = true;
            Rotate(sibling, !childIsLeft);
            outer = sibling;
            sibling = inner;
        }
        // The sibling takes the parent's place and colour, and the parent adds the lacking black
        // node on the child's side.
        sibling->red = parent->red;
        parent->red = outer->red = false;
        Rotate(parent, childIsLeft);
        child = m_pRoot;
    }
    child->red = false;
}
