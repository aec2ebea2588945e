#pragma once

#include <memory>
#include <vector>

#include "VekBasicTypes.h"
#include "VekOzmVirtual.h"

// A tree whose nodes hold the caller's pointers; it never uses or deletes what they point to. One node is the current
// one: the tree is built and walked from there. Paths lead from the root to each leaf, the leftmost leaf first:
//
//   tree.Beginning();
//   while (tree.NextPath()) ... tree.GetPath(i) ...
//
// Beginning makes the root the current node. Nodes added later are not in the present path.
class PELMORA_EXPORT VekFrFNodeIterator : public VekOzmVirtual {
 public:
  VekFrFNodeIterator();
  explicit VekFrFNodeIterator(void* root, int maxSize = 0);  // null: without a root yet
  ~VekFrFNodeIterator() override;
  VekFrFNodeIterator(const VekFrFNodeIterator&) = delete;
  VekFrFNodeIterator& operator=(const VekFrFNodeIterator&) = delete;

  void* GetRoot() const;         // null without one
  void* GetCurrentNode() const;  // null without one
  // Each moves to that node, or returns 0 when there is none.
  uchar GoUp();
  uchar GoDown();  // to the first child
  uchar GoNext();
  uchar GoPrevious();
  void AddChild(void* data);  // becomes the last child of the current node, and then the current node
  void ReplaceData(void* data);

  int GetNumberOfPaths();  // leaves the walk at its end
  void Beginning();
  uchar NextPath();
  int GetMaxSize() const { return maxSize_; }  // an upper bound for the nodes of a path; 10 at first, or as given
  int GetNumberOfNodesInPath() const { return static_cast<int>(path_.size()); }
  void* GetPath(int index) const;  // 0: the root; null beyond the last node
  void GetPath(void** data) const;
  // A sub-path starts at each node of the path that has siblings. These return how many there are, and the index of the
  // n-th such node in the path, or 0 when there is none.
  int GetNumberOfSubPaths() const;
  int GetFirstElementOfSubPath(int n) const;

 private:
  struct VekFrFNode;
  static VekFrFNode* GetNeighbour(const VekFrFNode* node, int step);
  void Descend(VekFrFNode* node);  // appends the node and its first children
  uchar MoveTo(VekFrFNode* node);

  std::unique_ptr<VekFrFNode> root_;
  VekFrFNode* current_ = nullptr;
  std::vector<VekFrFNode*> path_;
  int maxSize_ = 10;
  bool isFirst_ = false;
};
