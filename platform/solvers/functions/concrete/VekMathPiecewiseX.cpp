/*
 * Evaluates a function made of pieces side by side, each in its own local variable. FindPiece
 * selects the piece, and the argument is shifted by its lower bound before the piece sees it. Over
 * an interval the result is the hull of the touched pieces, where a long run of whole pieces is
 * read from a tree of enclosures built once and shared between threads.
 */
#include "VekMathPiecewiseX.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekMathBernstein.h"
#include "VekMathImageTree.h"
#include "VekMathJets.h"

VekMathPiecewiseX::VekMathPiecewiseX(int nbPieces, const double* bounds, const VekMathFunctionX* const* pieces)
    : VekMathPiecewiseX(nbPieces, bounds, pieces, false) {}

// A count of 0 or less still gives one part and two bounds, with the given arrays ignored, so
// piece 0 can be looked up in any case.
VekMathPiecewiseX::VekMathPiecewiseX(int nbPieces, const double* bounds, const VekMathFunctionX* const* pieces,
                                     bool owned)
    : parts_(std::max(nbPieces, 1), nbPieces > 0 ? pieces : nullptr, owned),
      bounds_(nbPieces > 0 ? bounds : nullptr, std::max(nbPieces, 1) + 1) {
  native_ = parts_.NativeOptions();
}

// The kept images are not copied. DeepDuplicateWithTol needs this, since it exchanges the pieces
// after the copy.
VekMathPiecewiseX::VekMathPiecewiseX(const VekMathPiecewiseX& other)
    : VekMathAnalyticFunctionX(other), parts_(other.parts_), bounds_(other.bounds_) {}

VekMathPiecewiseX::~VekMathPiecewiseX() { delete images_.load(std::memory_order_relaxed); }

bool VekMathPiecewiseX::IsAKindOf(const char* name) const {
  return SameName(name, "VekMathPiecewiseX") || VekMathFunctionX::IsAKindOf(name);
}

int VekMathPiecewiseX::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  return parts_.Components(n, components);
}

const VekMathFunctionX* VekMathPiecewiseX::GetPiece(int i, VekMathInterval& interval) const {
  if (i < 0 || i >= parts_.Size()) return nullptr;
  interval = VekMathInterval(bounds_[i], bounds_[i + 1]);
  return &parts_[i];
}

int VekMathPiecewiseX::FindPiece(double t) const {
  const double* inner = bounds_.Data() + 1;
  // Only inner bounds are searched. With bounds 0, 1, 2, 3, t = 1 gives piece 1, t = -5 piece 0
  // and t = 9 piece 2.
  return static_cast<int>(std::upper_bound(inner, inner + parts_.Size() - 1, t) - inner);
}

void VekMathPiecewiseX::EvalJet(double t, int order, double* jet) const {
  const int i = FindPiece(t);
  VekMathJet::Of(parts_[i], t - bounds_[i], order, jet);
}

// Widens `jet`, so the caller must first fill it with the empty hull (HUGE_VAL, -HUGE_VAL) or
// earlier results.
void VekMathPiecewiseX::AddPart(int piece, double low, double high, int order, VekMathInterval* jet) const {
  VekMathInterval part[4];
  VekMathJet::Of(parts_[piece], VekMathInterval::Outward(low - bounds_[piece], high - bounds_[piece]), order, part);
  for (int k = 0; k <= order; ++k)
    jet[k] = VekMathInterval(std::min(part[k].GetMin(), jet[k].GetMin()), std::max(part[k].GetMax(), jet[k].GetMax()));
}

// Of value and two derivatives.
const VekMathImageTree& VekMathPiecewiseX::GetImages() const {
  if (const VekMathImageTree* const known = images_.load(std::memory_order_acquire)) return *known;
  auto fresh = std::make_unique<const VekMathImageTree>(parts_.Size(), 3, [&](int piece, VekMathInterval* jet) {
    AddPart(piece, bounds_[piece], bounds_[piece + 1], 2, jet);
  });
  const VekMathImageTree* expected = nullptr;
  // If another thread stored its tree first, `expected` receives that one and `fresh` is freed on
  // return. Otherwise images_ takes ownership until the destructor.
  return images_.compare_exchange_strong(expected, fresh.get(), std::memory_order_acq_rel) ? *fresh.release()
                                                                                           : *expected;
}

void VekMathPiecewiseX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  const int first = FindPiece(t.GetMin()), last = FindPiece(t.GetMax());
  const auto isEnd = [&](double value, int bound, int piece) {
    return std::fabs(value - bounds_[bound]) <= VekMathImageTree::kSliver * (bounds_[piece + 1] - bounds_[piece]);
  };
  // Pieces `from` to `to` are covered whole. With bounds 0 to 5 in steps of 1 and t = [0.5, 4],
  // piece 0 is evaluated on [0.5, 1], pieces 1 to 3 come from the tree, and piece 4 is evaluated
  // at 4 alone.
  const int from = isEnd(t.GetMin(), first, first) ? first : first + 1,
            to = isEnd(t.GetMax(), last + 1, last) ? last : last - 1;
  // The tree holds no third derivatives, so order 3 goes piece by piece.
  const bool isKept = from <= to && parts_.Size() >= VekMathImageTree::kWorthwhile && order <= 2;
  std::fill_n(jet, order + 1, VekMathInterval(HUGE_VAL, -HUGE_VAL));
  for (int i = first; i <= last; ++i)
    if (isKept && i >= from && i <= to)
      i = to;
    else
      AddPart(i, i == first ? t.GetMin() : bounds_[i], i == last ? t.GetMax() : bounds_[i + 1], order, jet);
  for (int k = 0; k <= order && isKept; ++k) GetImages().AddTo(jet[k], k, from, to);
}

VekMathFunctionX* VekMathPiecewiseX::Duplicate() const { return new VekMathPiecewiseX(*this); }

VekMathFunctionX* VekMathPiecewiseX::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  auto copy = std::make_unique<VekMathPiecewiseX>(*this);
  copy->parts_.OwnCopies(tolerance);
  return copy.release();
}

bool VekMathPiecewiseX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  const int i = FindPiece(interval.Middle());
  // The outer bounds are not checked because the end pieces continue beyond them.
  if ((i > 0 && interval.GetMin() < bounds_[i]) || (i + 1 < parts_.Size() && interval.GetMax() > bounds_[i + 1]))
    return false;
  return parts_[i].GetBernstein(VekMathInterval(interval.GetMin() - bounds_[i], interval.GetMax() - bounds_[i]), out);
}

const VekTolerance& VekMathPiecewiseX::GetTolerance() const { return parts_[0].GetTolerance(); }
