#include "VekTakeKinksOut.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VekBSpline.h"
#include "VekCrvLimits.h"
#include "VekMathAxis.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsData.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

using Pole = std::array<double, 4>;  // weighted, with the weight

// The control points of a B-spline: of a curve, or whole rows of them along one direction of a surface.
class Rows {
 public:
  Rows(VekBSpline& rows, int coordinates, bool isRational, double resolution)
      : rows_(rows), coordinates_(coordinates), isRational_(isRational), resolution_(resolution) {}

  // Takes the kinks out that lie at the knots of these arcs, and returns whether there were any.
  bool TakeKinksOut(const VekKnotVector& knots) {
    const int degree = knots.GetDegree();
    bool isChanged = false;
    int before = degree + 1;  // knots before the next one, each counted as often as it stands there
    for (int rank = 2; rank < knots.GetNumberOfKnots(); before += knots.GetKnotMultiplicity(rank++)) {
      const auto row = static_cast<size_t>(before - 1);
      if (knots.GetKnotMultiplicity(rank) == degree) isChanged |= Straighten(row - 1, {row, row}, row + 1);
    }
    return isChanged;
  }
  // The same where the last arc meets the first.
  bool TakeKinkOutOfSeam() {
    const size_t last = static_cast<size_t>(rows_.GetNumberOfPoles()) - 1;
    return Straighten(last - 1, {last, 0}, 1);
  }

  // Where the end is a point and the next row lies around it in a plane, but for rounding, the surface was meant to
  // have one normal there. Returns whether it did not.
  bool FlattenPole(size_t end, size_t next) {
    const size_t count = static_cast<size_t>(rows_.width / GetDimension());
    const VekMathPoint pole = GetPoint(end, 0);
    VekMathVector area;
    double spread = 0, reach = 0, rise = 0;
    for (size_t i = 0; i < count; ++i) {
      spread = std::max(spread, GetPoint(end, i).DistanceTo(pole));
      if (spread > resolution_) return false;
      reach = std::max(reach, GetPoint(next, i).DistanceTo(pole));
      if (i > 0) area += (GetPoint(next, i - 1) - pole) ^ (GetPoint(next, i) - pole);
    }
    if (!(area.Norm() > 0)) return false;
    const VekMathVector normal = area * (1 / area.Norm());
    const auto getRise = [&](size_t i) { return (GetPoint(next, i) - pole) * normal; };
    for (size_t i = 0; i < count; ++i) rise = std::max(rise, std::fabs(getRise(i)));
    if (rise > 2 * resolution_ || rise > kSlight * reach ||
        !IsRounded(std::max(spread, rise), (pole - VekMathPoint()).Norm()))
      return false;
    for (size_t i = 0; i < count; ++i) Move(next, i, normal * -getRise(i)), Move(end, i, pole - GetPoint(end, i));
    return true;
  }

  // Of a curve that turns around an axis: where its end just misses that, or the second control point is not quite as
  // high, it was meant to end there, at a right angle. Returns whether it did not.
  bool EndOnAxis(size_t end, size_t next, const VekMathAxis& axis) {
    const VekMathPoint at = GetPoint(end, 0);
    const VekMathVector z = axis.GetThirdDirection(), way = at - axis.GetOrigin(), along = GetPoint(next, 0) - at;
    VekMathVector step = z * (way * z) - way;
    if (step.Norm() > resolution_) return false;
    const double rise = along * z;
    if (std::fabs(rise) <= 2 * resolution_ && std::fabs(rise) <= kSlight * along.Norm()) step += z * rise;
    if (!IsRounded(step.Norm(), (at - VekMathPoint()).Norm())) return false;
    Move(end, 0, step);
    return true;
  }

 private:
  // Replaces the row between two arcs, the last of one and the first of the other, by a mix of its neighbours, in which
  // both sides have one tangent plane. Returns whether that moves its points by so little that they were meant to lie
  // there, but by more than rounding.
  bool Straighten(size_t before, std::array<size_t, 2> joint, size_t behind) {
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
    std::vector<double> ratios[2];  // of weights: where they differ, the surface bends at the row
    double farthest = 0, size = 0, sums[2] = {0, 0};
    for (size_t i = 0; i < count; ++i) {
      const Pole a = Get(before, i), c = Get(behind, i);
      for (size_t k = 0; k < 4; ++k) mix[i][k] = std::lerp(a[k], c[k], share);
      for (const size_t side : {0, 1}) {
        const Pole b = Get(joint[side], i);
        for (size_t k = 0; k < 3; ++k) {
          farthest = std::max(farthest, std::fabs(mix[i][k] / mix[i][3] - b[k] / b[3]));
          size = std::max(size, std::fabs(b[k] / b[3]));
        }
        ratios[side].push_back(b[3] / mix[i][3]), sums[side] += ratios[side].back();
      }
    }
    for (size_t i = 0; i < count; ++i) {
      const double length = GetPoint(before, i).DistanceTo(GetPoint(behind, i));
      for (const size_t side : {0, 1})
        farthest =
            std::max(farthest, std::fabs(ratios[side][i] * static_cast<double>(count) / sums[side] - 1) * length);
    }
    if (!IsRounded(farthest, size) || !(farthest <= resolution_)) return false;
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

  VekMathPoint GetPoint(size_t row, size_t i) const {
    const Pole pole = Get(row, i);
    return VekMathPoint(pole[0] / pole[3], pole[1] / pole[3], pole[2] / pole[3]);
  }
  void Move(size_t row, size_t i, const VekMathVector& step) {
    const double weight = Get(row, i)[3];
    for (int k = 0; k < 3; ++k) rows_.poles[GetRank(row, i) + static_cast<size_t>(k)] += weight * step[k];
  }
  // `size`: of coordinates, as exact ones are less exact far from the origin.
  bool IsRounded(double moved, double size) const {
    constexpr double kLeast = 1e-8, kNoise = 1e-14;  // the former in resolutions: weights of eight digits leave 1e-7
    return moved > kLeast * resolution_ + kNoise * size;
  }

  static constexpr double kSlight = 0.01;  // a sine
  VekBSpline& rows_;
  const size_t coordinates_;  // of a point, before its weight
  const bool isRational_;
  const double resolution_;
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
  Rows rows(spline, data.GetCoordinates(), data.IsRational(), resolution);
  bool hasKinks = rows.TakeKinksOut(knots);
  if (isClosed) hasKinks |= rows.TakeKinkOutOfSeam();
  if (!hasKinks) return std::nullopt;
  VekNurbsData smooth = VekNurbsData::FromSpline(spline, data.GetCoordinates(), data.IsRational());
  smooth.GetKnots() = knots;  // with the arcs that an extension has added
  return smooth;
}

}  // namespace

VekTemporary<VekNurbsSurface> VekTakeKinksOut(VekGeoFactory* factory, const VekSurface& surface) {
  if (surface.GetType() != VekNurbsSurface::kType) return nullptr;
  const double resolution = surface.GetToleranceObject().Resolution();
  const VekNurbsBiparData& given = static_cast<const VekNurbsSurface&>(surface).GetDefinition();
  std::optional<VekNurbsBiparData> changed;
  for (const int direction : {1, 2}) {
    const VekKnotVector& knots = given.GetKnots(direction);
    const bool mayHaveKinks = !knots.IsContinuousOnDomain(1, knots.GetFirstArc(), knots.GetLastArc());
    const int n = given.GetCountU(), m = given.GetCountV(), last = direction == 1 ? n : m;
    const auto mayBePole = [&](int row) {
      const size_t first = direction == 1 ? given.GetRank(row, 1) : given.GetRank(1, row),
                   middle = direction == 1 ? given.GetRank(row, m / 2 + 1) : given.GetRank(n / 2 + 1, row);
      return VekMathPoint(&given.points[3 * first]).DistanceTo(VekMathPoint(&given.points[3 * middle])) <= resolution;
    };
    const bool arePoles[] = {mayBePole(1), mayBePole(last)};
    if (!mayHaveKinks && !arePoles[0] && !arePoles[1]) continue;
    VekBSpline poles = (changed ? *changed : given).GetRows(direction);
    Rows rows(poles, 3, given.IsRational(), resolution);
    bool isMended = mayHaveKinks && rows.TakeKinksOut(knots);
    if (arePoles[0]) isMended |= rows.FlattenPole(0, 1);
    if (arePoles[1]) isMended |= rows.FlattenPole(static_cast<size_t>(last - 1), static_cast<size_t>(last - 2));
    if (!isMended) continue;
    if (!changed) changed = given;
    changed->SetRows(poles, direction);
    changed->GetKnots(direction) = knots;  // with the patches that an extension has added
  }
  return changed ? VekMakeTemporary(factory, *changed) : nullptr;
}

VekTemporary<VekNurbsCurve> VekTakeKinksOut(VekGeoFactory* factory, const VekCurve& curve, const VekCrvLimits& limits,
                                            const VekMathAxis* axis) {
  if (curve.GetType() != VekNurbsCurve::kType) return nullptr;
  const VekTolerance& tolerance = curve.GetToleranceObject();
  double low, high;
  limits.GetExtremities(low, high);
  const VekNurbsData part = static_cast<const VekNurbsCurve&>(curve).GetData().Extract(low, high, tolerance.Epsg());
  std::optional<VekNurbsData> smooth = TakeKinksOut(part, tolerance.Resolution());
  if (axis) {
    VekBSpline spline = (smooth ? *smooth : part).ToSpline();
    Rows points(spline, 3, part.IsRational(), tolerance.Resolution());
    const size_t last = static_cast<size_t>(spline.GetNumberOfPoles() - 1);
    const bool starts = points.EndOnAxis(0, 1, *axis), ends = points.EndOnAxis(last, last - 1, *axis);
    if (starts || ends) smooth = VekNurbsData::FromSpline(spline, 3, part.IsRational());
  }
  if (!smooth) return nullptr;
  VekMathSetOfPoints poles(smooth->GetNumberOfControlPoints());
  for (int i = 0; i < smooth->GetNumberOfControlPoints(); ++i) poles.Set(i, VekMathPoint(smooth->GetPole(i + 1)));
  return VekTemporary<VekNurbsCurve>(factory->GetImplicitFactory()->CreateNurbsCurve(
      smooth->GetKnots(), smooth->IsRational(), poles, smooth->GetWeights()));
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
