/*
 * Tries out smoother copies of a NURBS surface and keeps the one that moves least. Run calls
 * Smooth with 0 to 6 refinements, measures each copy against the borrowed original and stops at
 * the first within the budget; the result and its deformation can be asked for afterwards. Order
 * and sampling have to be set before Run, which reads them.
 */
#include "VekFrFBiparOptimiseContinuity.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "VekFrFNurbsBipar.h"
#include "VekGeometricObjectsInputError.h"
#include "VekKnotVector.h"
#include "VekNurbsMaxDistance.h"

namespace {

// Lowers the multiplicity of every knot that breaks the continuity and fits the surface on what is left. Where the
// change is too large, simple knots close to the break give the fit more room there: a corner is rounded over a shorter
// stretch.
class OptimiseContinuity : public VekFrFBiparOptimiseContinuity {
 public:
  OptimiseContinuity(VekFrFNurbsBipar* surface, double budget) : surface_(surface), budget_(budget) {
    if (!surface) VekGeometricObjectsInputError::Raise("The continuity of no surface can be improved");
  }
  void SetObjective(int order) override { order_ = std::clamp(order, 0, 3); }
  void SetOption(int) override {}
  void SetSampling(int u, int) override { samples_ = std::clamp(u, 3, 50); }
  int Run() override;
  // Each call makes another copy, so result_ stays with the optimiser. It is null before the first
  // Run; after a Run that returned 1 it is the best try.
  VekFrFNurbsBipar* GetResult() override { return result_ ? new VekFrFNurbsBipar(*result_) : nullptr; }
  double GetDeformation() const override { return deformation_; }

 private:
  std::unique_ptr<VekFrFNurbsBipar> Smooth(int refinements) const;

  VekFrFNurbsBipar* surface_;
  double budget_, deformation_ = 0;
  int order_ = 2, samples_ = 5;
  std::unique_ptr<VekFrFNurbsBipar> result_;
};

std::unique_ptr<VekFrFNurbsBipar> OptimiseContinuity::Smooth(int refinements) const {
  auto smooth = std::make_unique<VekFrFNurbsBipar>(*surface_);
  for (const int direction : {1, 2}) {
    const auto knotsOf = [direction](const VekFrFNurbsBipar& of) {
      return direction == 1 ? of.GetKnotVectorU() : of.GetKnotVectorV();
    };
    // The smallest degree that has room for the order between simple knots.
    if (knotsOf(*smooth)->GetDegree() <= order_)
      smooth->IncreaseDegree(order_ + 1 - knotsOf(*smooth)->GetDegree(), direction);
    const VekKnotVector knots = *knotsOf(*smooth);
    // A knot of multiplicity m in degree p leaves p - m continuous derivatives. For degree 3 and
    // order 2 one copy is allowed, so a double knot is a break.
    const int allowed = knots.GetDegree() - order_;
    std::vector<double> breaks, inserted;
    for (int k = 2; k < knots.GetNumberOfKnots(); ++k) {
      if (knots.GetKnotMultiplicity(k) <= allowed) continue;
      // k counts from 1, the array from 0. The loop leaves out both ends, so at[-1] and at[1]
      // exist.
      const double* const at = knots.GetKnots() + k - 1;
      breaks.push_back(*at);
      // Each step goes to a quarter of the distance before: with the next knot 1 away, 0.25, then
      // 0.0625.
      for (int r = 1; r <= refinements; ++r)
        for (const int side : {-1, 1}) inserted.push_back(*at + std::ldexp(at[side] - *at, -2 * r));
    }
    if (breaks.empty()) continue;
    const std::vector<int> simple(inserted.size(), 1);
    smooth->MultipleKnotInsertion(inserted.data(), simple.data(), static_cast<int>(inserted.size()), direction);
    // Read again, because the insertion shifts the numbers of the knots behind it.
    const VekKnotVector finer = *knotsOf(*smooth);
    std::vector<int> removed(size_t(finer.GetNumberOfKnots()), 0);
    for (int k = 2; k < finer.GetNumberOfKnots(); ++k)
      removed[size_t(k) - 1] = std::max(0, finer.GetKnotMultiplicity(k) - allowed);
    smooth->ReduceMultiplicities(removed.data(), direction);
  }
  return smooth;
}

int OptimiseContinuity::Run() {
  result_.reset();
  constexpr int kRefinements = 6;
  for (int refinements = 0; refinements <= kRefinements; ++refinements) {
    std::unique_ptr<VekFrFNurbsBipar> smooth = Smooth(refinements);
    VekNurbsMaxDistance distance(surface_, 0);
    distance.SetIsoparametricalMaxDistanceComputation(static_cast<const VekMathNurbsBipar*>(smooth.get()), samples_, 0,
                                                      0);
    distance.Run();
    // The first try is taken at any distance, since result_ was reset; a later one has to be
    // closer.
    if (!result_ || distance.GetMaxDistance() < deformation_)
      result_ = std::move(smooth), deformation_ = distance.GetMaxDistance();
    if (deformation_ <= budget_) return 0;
  }
  return 1;
}

}  // namespace

VekFrFBiparOptimiseContinuity* CreateBiparOptimiseContinuity(VekFrFNurbsBipar* surface, double budget) {
  return new OptimiseContinuity(surface, budget);
}
