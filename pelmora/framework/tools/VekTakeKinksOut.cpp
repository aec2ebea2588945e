#include "VekTakeKinksOut.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VekBSpline.h"
#include "VekMathGridOfPoints.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsData.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

using Pole = std::array<double, 4>;  // weighted, with the weight

// The control points of a B-spline: of a curve, or whole rows of them along one direction of a surface.
class Rows {
 public:
  Rows(VekBSpline& rows, int coordinates, bool isRational)
      : rows_(rows), coordinates_(coordinates), isRational_(isRational) {}

  // Takes the kinks out that lie at the knots of these arcs, and returns whether there were any.
  bool TakeKinksOut(const VekKnotVector& knots, double resolution) {
    const int degree = knots.GetDegree();
    bool isChanged = false;
    int before = degree + 1;  // knots before the next one, each counted as often as it stands there
    for (int rank = 2; rank < knots.GetNumberOfKnots(); before += knots.GetKnotMultiplicity(rank++)) {
      const auto row = static_cast<size_t>(before - 1);
      if (knots.GetKnotMultiplicity(rank) == degree) isChanged |= Straighten(row - 1, {row, row}, row + 1, resolution);
    }
    return isChanged;
  }
  // The same where the last arc meets the first.
  bool TakeKinkOutOfSeam(double resolution) {
    const size_t last = static_cast<size_t>(rows_.GetNumberOfPoles()) - 1;
    return Straighten(last - 1, {last, 0}, 1, resolution);
  }

 private:
  // Replaces the row between two arcs, the last of one and the first of the other, by a mix of its neighbours, in which
  // both sides have one tangent plane. Returns whether that moves its points by so little that they were meant to lie
  // there, but by more than rounding.
  bool Straighten(size_t before, std::array<size_t, 2> joint, size_t behind, double resolution) {
    constexpr double kLeast = 1e-6;  // in resolutions
    const size_t count = static_cast<size_t>(rows_.width / GetDimension());
    double square = 0, product = 0;
    for (size_t i = 0; i < count; ++i) {
      const Pole a = Get(before, i), b = Get(joint[0], i), c = Get(behind, i);
      for (size_t k = 0; k < 3; ++k) {
        const double at = b[k] / b[3], from = a[k] - a[3] * at, to = c[k] - c[3] * at;
        square += (to - from) * (to - from), product -= (to - from) * from;
      }
    }
    const double share = product / square;  // of the row behind
    if (!(share > 0 && share < 1)) return false;
    std::vector<Pole> mix(count);
    double farthest = 0, sums[2] = {0, 0};
    for (size_t i = 0; i < count; ++i) {
      const Pole a = Get(before, i), c = Get(behind, i);
      for (size_t k = 0; k < 4; ++k) mix[i][k] = std::lerp(a[k], c[k], share);
      for (const size_t side : {0, 1}) {
        const Pole b = Get(joint[side], i);
        for (size_t k = 0; k < 3; ++k) farthest = std::max(farthest, std::fabs(mix[i][k] / mix[i][3] - b[k] / b[3]));
        sums[side] += b[3] / mix[i][3];
      }
    }
    if (farthest <= kLeast * resolution || !(farthest <= resolution)) return false;
    for (const size_t side : {0, 1})
      for (size_t i = 0; i < count; ++i)
        for (size_t k = 0; k < GetDimension(); ++k)
          rows_.poles[GetRank(joint[side], i) + k] =
              mix[i][k < coordinates_ ? k : 3] * sums[side] / static_cast<double>(count);
    return true;
  }

  size_t GetDimension() const { return coordinates_ + isRational_; }
  size_t GetRank(size_t row, size_t i) const { return row * static_cast<size_t>(rows_.width) + i * GetDimension(); }
  Pole Get(size_t row, size_t i) const {
    Pole pole{0, 0, 0, 1};
    const double* const from = &rows_.poles[GetRank(row, i)];
    std::copy_n(from, coordinates_, pole.begin());
    if (isRational_) pole[3] = from[coordinates_];
    return pole;
  }

  VekBSpline& rows_;
  const size_t coordinates_;  // of a point, before its weight
  const bool isRational_;
};

// Nothing when a curve has no kinks. Corners of polylines are meant.
std::optional<VekNurbsData> TakeKinksOut(const VekNurbsData& data, double resolution) {
  const VekKnotVector& knots = data.GetKnots();
  const double *const first = data.GetPole(1), *const last = data.GetPole(data.GetNumberOfControlPoints());
  const bool isClosed = std::equal(first, first + data.GetCoordinates(), last,
                                   [&](double a, double b) { return std::fabs(a - b) <= resolution; });
  if (knots.GetDegree() < 2 || (!isClosed && knots.IsContinuousOnDomain(1, knots.GetFirstArc(), knots.GetLastArc())))
    return std::nullopt;
  VekBSpline spline = data.ToSpline();
  Rows rows(spline, data.GetCoordinates(), data.IsRational());
  bool hasKinks = rows.TakeKinksOut(knots, resolution);
  if (isClosed) hasKinks |= rows.TakeKinkOutOfSeam(resolution);
  if (!hasKinks) return std::nullopt;
  VekNurbsData smooth = VekNurbsData::FromSpline(spline, data.GetCoordinates(), data.IsRational());
  smooth.GetKnots() = knots;  // with the arcs that an extension has added
  return smooth;
}

}  // namespace

VekTemporary<VekNurbsSurface> VekTakeKinksOut(VekGeoFactory* factory, const VekSurface& surface) {
  if (surface.GetType() != VekNurbsSurface::kType) return nullptr;
  VekNurbsBiparData data = static_cast<const VekNurbsSurface&>(surface).GetDefinition();
  bool isChanged = false;
  for (const int direction : {1, 2}) {
    const VekKnotVector knots = data.GetKnots(direction);
    if (knots.IsContinuousOnDomain(1, knots.GetFirstArc(), knots.GetLastArc())) continue;
    VekBSpline poles = data.GetRows(direction);
    if (!Rows(poles, 3, data.IsRational()).TakeKinksOut(knots, surface.GetToleranceObject().Resolution())) continue;
    data.SetRows(poles, direction);
    data.GetKnots(direction) = knots;  // with the patches that an extension has added
    isChanged = true;
  }
  return isChanged ? VekMakeTemporary(factory, data) : nullptr;
}

VekTemporary<VekPNurbs> VekTakeKinksOut(const VekPCurve& curve) {
  if (curve.GetType() != VekPNurbs::kType || !curve.GetFactory()) return nullptr;
  // Parameters may be much shorter or longer than the surface.
  VekMathVector u, v;
  curve.GetSurface()->EvalFirstDeriv(curve.GetSurParam(curve.GetLimits().GetLow()), u, v);
  const double speed = std::max(u.Norm(), v.Norm()), resolution = curve.GetToleranceObject().Resolution();
  const std::optional<VekNurbsData> smooth =
      TakeKinksOut(static_cast<const VekPNurbs&>(curve).GetData(), speed > 0 ? resolution / speed : resolution);
  if (!smooth) return nullptr;
  return VekTemporary<VekPNurbs>(curve.GetFactory()->GetImplicitFactory()->CreatePNurbs(
      smooth->GetKnots(), smooth->IsRational(), smooth->GetPoles(), smooth->GetWeights(), curve.GetSurface()));
}

VekTemporary<VekNurbsSurface> VekMakeTemporary(VekGeoFactory* factory, const VekNurbsBiparData& data) {
  VekMathGridOfPoints poles(data.GetCountU(), data.GetCountV());
  std::vector<double> weights;
  for (int j = 0; j < data.GetCountV(); ++j)
    for (int i = 0; i < data.GetCountU(); ++i) {
      const size_t rank = data.GetRank(i + 1, j + 1);
      poles(i, j) = VekMathPoint(&data.points[3 * rank]);
      if (data.IsRational()) weights.push_back(data.weights[rank]);
    }
  return VekTemporary<VekNurbsSurface>(factory->GetImplicitFactory()->CreateNurbsSurface(
      data.u, data.v, data.IsRational(), poles, data.IsRational() ? weights.data() : nullptr));
}
