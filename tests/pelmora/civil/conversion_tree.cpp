/*
 * Builds a small tree by moving a cursor and then walks its paths from the root to each leaf.
 * AddChild also steps to the new node, so calls in a row make a chain, and a sibling needs GoUp
 * first.
 */
#include <gtest/gtest.h>

#include "pelmora/civil/VekFrFNodeIterator.h"

namespace {

TEST(NodeIterator, WalksNodesAndPaths) {
  char root, a, a1, a2, b;
  VekFrFNodeIterator tree(nullptr, 2);
  EXPECT_FALSE(tree.GetRoot());
  EXPECT_EQ(tree.GetNumberOfPaths(), 0);
  for (void* data : {&root, &a, &a1}) tree.AddChild(data);
  EXPECT_FALSE(tree.GoDown());
  EXPECT_TRUE(tree.GoUp());
  tree.AddChild(&a2);
  EXPECT_FALSE(tree.GoNext());
  EXPECT_TRUE(tree.GoPrevious());
  EXPECT_EQ(tree.GetCurrentNode(), &a1);
  tree.GoUp(), tree.GoUp();
  EXPECT_FALSE(tree.GoUp());
  // The cursor is back at the root, so b becomes a second child beside a.
  tree.AddChild(&b);

  EXPECT_EQ(tree.GetNumberOfPaths(), 3);
  tree.Beginning();
  std::vector<void*> leaves;
  while (tree.NextPath()) {
    leaves.push_back(tree.GetPath(tree.GetNumberOfNodesInPath() - 1));
    if (leaves.back() != &a2) continue;
    void* path[3];
    tree.GetPath(path);
    EXPECT_EQ(path[1], &a);
    EXPECT_EQ(tree.GetNumberOfSubPaths(), 2);
    EXPECT_EQ(tree.GetFirstElementOfSubPath(1), 1);
    EXPECT_EQ(tree.GetFirstElementOfSubPath(2), 2);
    EXPECT_EQ(tree.GetFirstElementOfSubPath(3), 0);
  }
  EXPECT_EQ(leaves, (std::vector<void*>{&a1, &a2, &b}));
  EXPECT_EQ(tree.GetMaxSize(), 4);
}

}  // namespace
