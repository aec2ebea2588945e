#pragma once

#include <unordered_set>
#include <utility>
#include <vector>

#include "VekGeometry.h"
#include "VekReferenceVisitor.h"

// The given objects and all they are built on, each once and after everything that it refers to. `leaveOut(object,
// isBasis)` excludes an object, and everything below it; it is called once for each object. Chains of any length.
template <class LeaveOut>
std::vector<const VekGeometry*> VekCollectClosure(const std::vector<const VekGeometry*>& roots, LeaveOut&& leaveOut) {
  struct Below final : VekReferenceVisitor {
    void Part(const VekGeometry* object) override {
      if (object) objects.emplace_back(object, false);
    }
    void Basis(const VekGeometry* object) override {
      if (object) objects.emplace_back(object, true);
    }
    std::vector<std::pair<const VekGeometry*, bool>> objects;
  };
  struct Step {
    const VekGeometry* object;
    bool isBasis, isLeft;  // left: everything below it is done
  };
  std::vector<const VekGeometry*> sorted;
  std::unordered_set<const VekGeometry*> met;
  std::vector<Step> stack;
  for (size_t i = roots.size(); i-- > 0;)
    if (roots[i]) stack.push_back({roots[i], false, false});
  while (!stack.empty()) {
    const Step step = stack.back();
    if (step.isLeft) {
      sorted.push_back(step.object);
      stack.pop_back();
      continue;
    }
    // An object may wait at several places of the stack; the highest one counts.
    if (!met.insert(step.object).second || leaveOut(step.object, step.isBasis)) {
      stack.pop_back();
      continue;
    }
    stack.back().isLeft = true;
    Below below;
    step.object->VisitReferences(below);
    for (size_t i = below.objects.size(); i-- > 0;)
      stack.push_back({below.objects[i].first, below.objects[i].second, false});
  }
  return sorted;
}
