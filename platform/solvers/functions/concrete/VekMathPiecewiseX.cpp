#include "VekMathPiecewiseX.h"

#include <algorithm>
#include <memory>

#include "VekMathBernstein.h"
#include "VekMathJets.h"

VekMathPiecewiseX::VekMathPiecewiseX(int nbPieces, const double* bounds, const VekMathFunctionX* const* pieces)
    : VekMathPiecewiseX(nbPieces, bounds, pieces, false) {}

VekMathPiecewiseX::VekMathPiecewiseX(int nbPieces, const double* bounds, const VekMathFunctionX* const* pieces,
                                     bool owned)
    : parts_(std::max(nbPieces, 1), nbPieces > 0 ? pieces : nullptr, owned),
      bounds_(nbPieces > 0 ? bounds : nullptr, std::max(nbPieces, 1) + 1) {
  native_ = parts_.NativeOptions();
}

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
  return static_cast<int>(std::upper_bound(inner, inner + parts_.Size() - 1, t) - inner);
}

void VekMathPiecewiseX::EvalJet(double t, int order, double* jet) const {
  const int i = FindPiece(t);
  VekMathJet::Of(parts_[i], t - bounds_[i], order, jet);
}

void VekMathPiecewiseX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  const int first = FindPiece(t.GetMin()), last = FindPiece(t.GetMax());
  for (int i = first; i <= last; ++i) {
    VekMathInterval part[4];
    const double low = i == first ? t.GetMin() : bounds_[i], high = i == last ? t.GetMax() : bounds_[i + 1];
    VekMathJet::Of(parts_[i], VekMathInterval::Outward(low - bounds_[i], high - bounds_[i]), order, part);
    for (int k = 0; k <= order; ++k)
      jet[k] = i == first ? part[k]
                          : VekMathInterval(std::min(jet[k].GetMin(), part[k].GetMin()),
                                            std::max(jet[k].GetMax(), part[k].GetMax()));
  }
}

VekMathFunctionX* VekMathPiecewiseX::Duplicate() const { return new VekMathPiecewiseX(*this); }

VekMathFunctionX* VekMathPiecewiseX::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  auto copy = std::make_unique<VekMathPiecewiseX>(*this);
  copy->parts_.OwnCopies(tolerance);
  return copy.release();
}

bool VekMathPiecewiseX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  const int i = FindPiece(interval.Middle());
  if ((i > 0 && interval.GetMin() < bounds_[i]) || (i + 1 < parts_.Size() && interval.GetMax() > bounds_[i + 1]))
    return false;
  return parts_[i].GetBernstein(VekMathInterval(interval.GetMin() - bounds_[i], interval.GetMax() - bounds_[i]), out);
}

const VekTolerance& VekMathPiecewiseX::GetTolerance() const { return parts_[0].GetTolerance(); }
