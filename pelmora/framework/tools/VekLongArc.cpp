/*
 * Finds the stretches of one curve arc that come near a box, by halving the arc and testing
 * bounding boxes. The parts form a binary tree whose root, parts_[0], is the whole arc. FindNear
 * refines it only where needed, and Halve keeps the new parts, so later searches reuse them.
 */
#include "VekLongArc.h"

#include <algorithm>
#include <utility>

#include "VekCrvLimits.h"
#include "VekCurve.h"

VekLongArc::VekLongArc(const VekCurve* curve, const VekArcStretch& whole) : curve_(curve), arc_(whole.arc) {
  parts_.push_back({whole.low, whole.high, whole.box});
}

bool VekLongArc::IsCoil() const {
  constexpr double kTwoRings = 3;
  // The length is estimated from the speed at the middle. A flat ring of radius 1 has a box size
  // of 4, so the bound is 12: one turn of about 6.3 stays below it, two turns of about 12.6 exceed
  // it.
  const double middle = 0.5 * (parts_[0].low + parts_[0].high);
  const double length =
      (parts_[0].high - parts_[0].low) * curve_->EvalFirstDeriv(curve_->CreateParam(middle, arc_)).Norm();
  return length > kTwoRings * GetSize(parts_[0].box);
}

std::vector<VekArcStretch> VekLongArc::FindNear(const VekMathBox& box, double distance, bool byTurn) {
  constexpr double kFine = 0.25, kFineTurns = 0.02;  // of the distance: shorter parts tell little more
  const double fine = std::max(GetSize(box), (byTurn ? kFineTurns : kFine) * distance);
  std::vector<VekArcStretch> near;
  std::vector<size_t> open = {0};
  while (!open.empty()) {
    const size_t i = open.back();
    open.pop_back();
    if (!parts_[i].box.IsIntersecting(box, distance)) continue;
    if (byTurn && parts_[i].box.SquareDistanceTo(box) > distance * distance) continue;
    if (GetSize(parts_[i].box) > fine && Halve(i)) {
      // The second half goes on the stack first, so the first is handled first and parts arrive in
      // rising order. The joining below depends on that.
      open.push_back(parts_[i].halves + 1), open.push_back(parts_[i].halves);
      continue;
    }
    const Part& part = parts_[i];
    // Neighbouring halves share the very same middle value, so a plain comparison detects a gap.
    if (near.empty() || near.back().high < part.low)
      near.push_back({arc_, part.low, part.high, part.box});
    else
      near.back().high = part.high, near.back().box.AddInside(part.box);
  }
  return near;
}

bool VekLongArc::Halve(size_t i) {
  constexpr double kLeast = 1e-5;  // of the arc
  if (parts_[i].halves > 0) return true;
  const double low = parts_[i].low, high = parts_[i].high, middle = 0.5 * (low + high);
  // The width halves at each level, so this stops the tree after 17 levels, even if a box never
  // gets small.
  if (high - low < kLeast * (parts_[0].high - parts_[0].low)) return false;
  // Index of the first half, with the second right behind it. Zero can mean "not halved", because
  // index 0 is the root.
  parts_[i].halves = parts_.size();
  for (const auto& [from, to] : {std::pair(low, middle), std::pair(middle, high)}) {
    Part half{from, to, {}};
    curve_->GetBoundingBox(VekCrvLimits(curve_->CreateParam(from, arc_), curve_->CreateParam(to, arc_)), half.box);
    parts_.push_back(half);
  }
  return true;
}

// The sum of the three side lengths, which is zero only for a box that is a single point.
double VekLongArc::GetSize(const VekMathBox& box) {
  double x[6];
  box.GetLimits(x);
  return x[1] - x[0] + x[3] - x[2] + x[5] - x[4];
}
