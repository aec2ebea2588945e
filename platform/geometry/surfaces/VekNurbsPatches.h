#pragma once

#include <atomic>
#include <cstddef>
#include <memory>
#include <mutex>
#include <vector>

#include "VekNurbsBiparData.h"
#include "VekSurParamReference.h"

class VekMathBox;
class VekMathInterval;
class VekMathPoint;
class VekMathVector;
struct VekSurPatchArea;

// A B-spline surface ready for evaluation; immutable. On first use each patch becomes polynomials about its middle, in
// one block with all coordinates side by side, so that one Horner pass gives the point and its derivatives. About the
// middle monomials lose few digits up to degree 9; above, points are computed from the basis functions. A patch that
// stands still on a border, as in a corner made of equal control points, is expanded there: its tangents keep their
// direction, however short they become. Rational coordinates are kept relative to a point of the patch, so that the
// division costs no digits of the position.
class VekNurbsPatches {
 public:
  static constexpr int kMaxPowerDegree = 9;

  explicit VekNurbsPatches(VekNurbsBiparData data);
  VekNurbsPatches(const VekNurbsPatches&) = delete;
  VekNurbsPatches& operator=(const VekNurbsPatches&) = delete;

  const VekNurbsBiparData& GetData() const { return data_; }
  bool StandsStill() const { return standsStill_; }  // on the border between two patches, as in a corner
  const VekSurPatchAxis* GetAxisU() const { return &axisU_; }
  const VekSurPatchAxis* GetAxisV() const { return &axisV_; }

  // Taylor coefficients as VekSurface::EvalJet gives them, in numbers and as enclosures.
  void EvalJet(int i, int j, double u, double v, int order, double* jet) const;
  void EvalJet(int i, int j, const VekMathInterval& u, const VekMathInterval& v, int order, VekMathInterval* jet) const;
  // Points with first derivatives at n local values of one patch: rows of 9.
  void EvalFirstDerivs(int i, int j, const double* localUV, int n, double* rows) const;
  // The range of S * direction, from the Bernstein form; false where that form does not bound it (high degrees, weights
  // of both signs).
  bool ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                      VekMathInterval* extents) const;
  // Of the control points of patches (i0, j0) to (i1, j1).
  void GetHullExtents(int i0, int j0, int i1, int j1, int n, const VekMathVector* directions,
                      VekMathInterval* extents) const;
  // The ranges of the coordinates of Su, and then of Sv, over the same patches, from the differences of control points.
  // False for rational surfaces.
  bool GetTangentHull(int i0, int j0, int i1, int j1, VekMathInterval tangents[6]) const;
  // Of the squared distance between a point and a part of a patch, in units that make the part the square [-1, 1]^2:
  // the Taylor coefficients to the third order in the middle, and enclosures of them over the whole part. They stay
  // tight where terms cancel, as about the centre of a sphere. Returns false where they are not available.
  bool ExpandSquareDistance(const VekSurPatchArea& area, const VekMathPoint& point, double terms[10],
                            VekMathInterval over[10]) const;
  // Power coefficients c[a * (q + 1) + b] of one coordinate about a place (x0, y0) of the patch, in local values;
  // only for surfaces that are not rational.
  bool GetPolynomial(int i, int j, int coordinate, double* c, double& x0, double& y0) const;

 private:
  // The head of one patch's block: the place that it is expanded about, and the origin of its coordinates. x, y, z, w
  // of every power follow.
  struct alignas(16) Patch {
    double originU, originV, origin[3];
    const double* GetCoefficients() const { return reinterpret_cast<const double*>(this + 1); }
    double* GetCoefficients() { return reinterpret_cast<double*>(this + 1); }
  };
  const Patch& GetPatch(int i, int j) const {
    i = axisU_.Clamp(i), j = axisV_.Clamp(j);
    std::atomic<const Patch*>& known = patches_[size_t(i - axisU_.first) * spansV_.size() + size_t(j - axisV_.first)];
    const Patch* const patch = known.load(std::memory_order_acquire);
    return patch ? *patch : AddPatch(i, j, known);
  }
  const Patch& AddPatch(int i, int j, std::atomic<const Patch*>& known) const;
  Patch* TakeBlock() const;
  int GetCountV() const { return static_cast<int>(flatV_.size()) - degreeV_ - 1; }  // of control points
  void MakePatch(int i, int j, Patch& patch) const;
  void EvalByBasis(int i, int j, double u, double v, int order, double* jet) const;
  // Powers about the middle of a rectangle, scaled by its half widths to [-1, 1]: x, y, z, w of power (a, b) at 4 * (a
  // * (q + 1) + b).
  void GetScaledPowers(int i, int j, double u, double v, double ru, double rv, double* powers, double origin[3]) const;
  void GetScaledPowers(const VekSurPatchArea& area, double* powers, double origin[3]) const;

  VekNurbsBiparData data_;
  bool standsStill_;
  int degreeU_, degreeV_;
  VekSurPatchAxis axisU_, axisV_;
  std::vector<double> flatU_, flatV_;
  std::vector<int> spansU_, spansV_;  // by patch: the index of its low knot in the flat vector
  // By row and by column of patches: what they are expanded about, the middle or a border on which they stand still,
  // and how many derivatives across vanish there.
  struct Origins {
    std::vector<double> at;
    std::vector<int> still;
  };
  Origins FindOrigins(int k) const;
  Origins originsU_, originsV_;
  // The basis functions there and all of their derivatives.
  std::vector<double> basesU_, basesV_;
  std::unique_ptr<std::atomic<const Patch*>[]> patches_;  // null where degrees are too high
  // Their blocks, in the order of first use. Most surfaces are asked about a few patches only, as those along a curve:
  // these lie on few pages of memory, and the others take none.
  size_t stride_ = 0;  // bytes of a block
  mutable std::mutex lock_;
  mutable std::vector<std::unique_ptr<std::byte[]>> memory_;
  mutable size_t made_ = 0, size_ = 0, room_ = 0;  // blocks: all, those of the last piece of memory, and its free ones
};
