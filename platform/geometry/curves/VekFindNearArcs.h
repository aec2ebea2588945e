#pragma once

#include <functional>
#include <vector>

#include "PelmoraExport.h"
#include "VekBoxTree.h"

struct VekMathBernstein;

// A run of arcs in a row that has boxes for them.
struct VekArcRow {
  const VekBoxTree& tree;
  int first, last;
  // Gives the coordinates of an arc over what its box holds. Returns false when they have no such form.
  std::function<bool(int i, VekMathBernstein forms[3])> getForms;
};

// The arcs of two rows that may come within a distance of each other, by the first and then the second row: those whose
// boxes do. Where boxes hold many others, as those of flat coils and slanted hatches, arcs that are apart are left out.
PELMORA_EXPORT std::vector<VekBoxTree::Pair> VekFindNearArcs(const VekArcRow& a, const VekArcRow& b, double distance);
