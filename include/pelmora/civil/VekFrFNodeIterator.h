#pragma once

#include <memory>
#include <vector>

#include "VekBasicTypes.h"
#include "VekOzmVirtual.h"

// A tree of pointers, which it never follows or deletes, with a current node to build it and walk it. Paths lead from
// the root to the leaves, the leftmost first:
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
  // Move the current node, or return 0.
  uchar GoUp();
  uchar GoDown();  // to the first child
  uchar GoNext();
  uchar GoPrevious();
  void AddChild(void* data);  // the last one of the current node, which it becomes
  void ReplaceData(void* data);

  int GetNumberOfPaths();  // leaves the walk at its end
  void Beginning();
  uchar NextPath();
  int GetMaxSize() const { return maxSize_; }  // above the nodes of any path met; 10 at first, or as given
  int GetNumberOfNodesInPath() const { return static_cast<int>(path_.size()); }
  void* GetPath(int index) const;  // 0: the root
  void GetPath(void** data) const;
  // The number of nodes in the path, without the root, that are not their parent's only child, and the index of the
  // n-th of them, or 0 when there is none.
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
