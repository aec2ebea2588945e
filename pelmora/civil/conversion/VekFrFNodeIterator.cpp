/*
 * Builds a tree of borrowed data pointers and walks it path by path from root to leaf. Adding and
 * moving work on a current node, while the walk keeps a path of its own. Beginning sets up the
 * first path and NextPath moves on until it returns 0; call Beginning again after the tree
 * changes.
 */
#include "pelmora/civil/VekFrFNodeIterator.h"

struct VekFrFNodeIterator::VekFrFNode {
  void* data;
  VekFrFNode* parent;
  int index;  // among the children of the parent
  std::vector<std::unique_ptr<VekFrFNode>> children;
};

VekFrFNodeIterator::VekFrFNodeIterator() = default;

VekFrFNodeIterator::VekFrFNodeIterator(void* root, int maxSize) {
  if (maxSize > 0) maxSize_ = maxSize;
  if (root) AddChild(root);
}

VekFrFNodeIterator::~VekFrFNodeIterator() = default;

void* VekFrFNodeIterator::GetRoot() const { return root_ ? root_->data : nullptr; }
void* VekFrFNodeIterator::GetCurrentNode() const { return current_ ? current_->data : nullptr; }

VekFrFNodeIterator::VekFrFNode* VekFrFNodeIterator::GetNeighbour(const VekFrFNode* node, int step) {
  if (!node || !node->parent) return nullptr;
  const auto& siblings = node->parent->children;
  const int index = node->index + step;
  return index >= 0 && index < static_cast<int>(siblings.size()) ? siblings[index].get() : nullptr;
}

// A move that is not possible leaves the current node in place and returns 0.
uchar VekFrFNodeIterator::MoveTo(VekFrFNode* node) {
  if (node) current_ = node;
  return node != nullptr;
}

uchar VekFrFNodeIterator::GoUp() { return MoveTo(current_ ? current_->parent : nullptr); }
uchar VekFrFNodeIterator::GoDown() {
  return MoveTo(current_ && !current_->children.empty() ? current_->children.front().get() : nullptr);
}
uchar VekFrFNodeIterator::GoNext() { return MoveTo(GetNeighbour(current_, 1)); }
uchar VekFrFNodeIterator::GoPrevious() { return MoveTo(GetNeighbour(current_, -1)); }

// The new node becomes the current one, so siblings need a GoUp between them. Pointers to nodes
// stay valid as children grows, because it holds the nodes by unique_ptr.
void VekFrFNodeIterator::AddChild(void* data) {
  const int index = current_ ? static_cast<int>(current_->children.size()) : 0;
  std::unique_ptr<VekFrFNode> node(new VekFrFNode{data, current_, index, {}});
  auto& place = current_ ? current_->children.emplace_back() : root_;
  place = std::move(node);
  current_ = place.get();
}

void VekFrFNodeIterator::ReplaceData(void* data) {
  if (current_) current_->data = data;
}

// Follows first children down to a leaf. maxSize_ then doubles until it exceeds the path: 4
// becomes 8 for a path of 5.
void VekFrFNodeIterator::Descend(VekFrFNode* node) {
  for (; node; node = node->children.empty() ? nullptr : node->children.front().get()) path_.push_back(node);
  while (maxSize_ <= GetNumberOfNodesInPath()) maxSize_ *= 2;
}

void VekFrFNodeIterator::Beginning() {
  path_.clear();
  Descend(root_.get());
  current_ = root_.get();
  isFirst_ = true;
}

uchar VekFrFNodeIterator::NextPath() {
  if (isFirst_) {
    isFirst_ = false;
    return !path_.empty();
  }
  // Looks from the leaf upwards for a node with a next sibling. If R has the children A and B, and
  // A has A1 and A2, the path R A A2 is cut to R and goes on with B.
  for (size_t k = path_.size(); k-- > 0;)
    if (VekFrFNode* const next = GetNeighbour(path_[k], 1)) {
      path_.resize(k);
      Descend(next);
      return 1;
    }
  return 0;
}

// Uses up the walk and puts the current node back at the root; call Beginning before walking
// again.
int VekFrFNodeIterator::GetNumberOfPaths() {
  int count = 0;
  for (Beginning(); NextPath();) ++count;
  return count;
}

void* VekFrFNodeIterator::GetPath(int index) const {
  return index >= 0 && index < GetNumberOfNodesInPath() ? path_[index]->data : nullptr;
}

// The caller must give room for GetNumberOfNodesInPath entries.
void VekFrFNodeIterator::GetPath(void** data) const {
  for (const VekFrFNode* node : path_) *data++ = node->data;
}

int VekFrFNodeIterator::GetNumberOfSubPaths() const {
  int count = 0;
  for (const VekFrFNode* node : path_) count += node->parent && node->parent->children.size() > 1;
  return count;
}

// Here n counts from 1 over the nodes of the path that have siblings; the result is 0 if there are
// fewer. The loop skips the root, which has no parent.
int VekFrFNodeIterator::GetFirstElementOfSubPath(int n) const {
  for (int k = 1; n > 0 && k < GetNumberOfNodesInPath(); ++k)
    if (path_[k]->parent->children.size() > 1 && --n == 0) return k;
  return 0;
}
