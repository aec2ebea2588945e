// Which body lies in which, when no outlines meet. One place of each body decides that.

#include "VekBoxTree.h"
#include "VekClash2DImp.h"

void VekClash2DImp::ComputeContainment() {
  const size_t n = bodies_.size();
  const auto isActive = [](const auto& body) { return body->IsActive(); };
  if (classification_ != NoClash && classification_ != Contained) return;
  if (std::count_if(bodies_.begin(), bodies_.end(), isActive) < 2) return;

  std::vector<VekMathBox> boxes;
  for (const auto& body : bodies_) boxes.push_back(body->IsActive() ? body->GetBox() : VekMathBox());
  const VekBoxTree tree(boxes);
  std::vector<std::vector<size_t>> around(n);
  for (const VekBoxTree::Pair& pair : VekBoxTree::FindNear(tree, tree, 0)) {
    const auto outer = static_cast<size_t>(pair.first), inner = static_cast<size_t>(pair.second);
    if (outer == inner || !boxes[outer].IsContaining(boxes[inner])) continue;
    const VekClashEdge& edge = *bodies_[inner]->GetEdges()[0];
    const VekMathPoint2D place = edge.EvalPoint2D(edge.GetFrom());
    // Only pairs that a filter has excluded can touch.
    if (bodies_[outer]->IsNearLoop(place, context_.tolerance->Epsg())) return;
    if (bodies_[outer]->IsInLoop(place)) around[inner].push_back(outer);
  }
  // Of the bodies around one, the innermost has most others around itself.
  for (size_t i = 0; i < n; ++i) {
    const auto innermost = std::max_element(around[i].begin(), around[i].end(),
                                            [&](size_t a, size_t b) { return around[a].size() < around[b].size(); });
    containment_.push_back(!bodies_[i]->IsActive()        ? -2
                           : innermost == around[i].end() ? -1
                                                          : bodies_[*innermost]->GetTag());
  }
}

bool VekClash2DImp::GetContainmentData(VekRawCollint& values) const {
  values.RemoveAll();
  if (!wantsContainment_ || containment_.empty()) return false;
  for (const int value : containment_) values.Append(value);
  return true;
}
