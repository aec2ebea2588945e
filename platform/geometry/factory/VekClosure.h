#pragma once

#include <unordered_set>
#include <utility>
#include <vector>

#include "VekGeometry.h"
#include "VekReferenceVisitor.h"

// The given objects and all they are built on, each once and after everything that it refers to. `leaveOut(object,
// isBasis)` keeps an object out, with what stands below it; it is asked once an object. Chains of any length.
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
  std::vector<const VekGeometry*> sorted;
  std::unordered_set<const VekGeometry*> met;
  std::vector<std::pair<const VekGeometry*, bool>> stack;  // true: everything below it is done
  const auto meet = [&](const VekGeometry* object, bool isBasis) {
    if (object && met.insert(object).second && !leaveOut(object, isBasis)) stack.emplace_back(object, false);
  };
  for (const VekGeometry* const root : roots) {
    meet(root, false);
    while (!stack.empty()) {
      const auto [object, done] = stack.back();
      if (done) {
        sorted.push_back(object);
        stack.pop_back();
        continue;
      }
      stack.back().second = true;
      Below below;
      object->VisitReferences(below);
      for (size_t i = below.objects.size(); i-- > 0;) meet(below.objects[i].first, below.objects[i].second);
    }
  }
  return sorted;
}
