#include "VekTakeKinksOut.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekBSpline.h"
#include "VekMathGridOfPoints.h"
#include "VekNurbsBiparData.h"
#include "VekTolerance.h"

namespace {

using Pole = std::array<double, 4>;  // weighted, with the weight

// The rows of control points along one direction of a surface.
class Rows {
 public:
  Rows(VekNurbsBiparData& data, int direction)
      : data_(data), direction_(direction), dimension_(data.IsRational() ? 4 : 3), rows_(data.GetRows(direction)) {}

  // Replaces the row between two patches by a mix of its neighbours, in which both sides have one tangent plane.
  // Returns whether that moves its points by so little that they were meant to lie there, but by more than rounding.
  bool Straighten(size_t row, double least, double most) {
    const size_t count = static_cast<size_t>(rows_.width / dimension_);
    double square = 0, product = 0, sum = 0;
    for (size_t i = 0; i < count; ++i) {
      const Pole a = Get(row - 1, i), b = Get(row, i), c = Get(row + 1, i);
      for (size_t k = 0; k < 3; ++k) {
        const double at = b[k] / b[3], before = a[k] - a[3] * at, behind = c[k] - c[3] * at;
        square += (behind - before) * (behind - before), product -= (behind - before) * before;
      }
    }
    const double share = product / square;  // of the row behind
    if (!(share > 0 && share < 1)) return false;
    std::vector<Pole> mix(count);
    double farthest = 0;
    for (size_t i = 0; i < count; ++i) {
      const Pole a = Get(row - 1, i), b = Get(row, i), c = Get(row + 1, i);
      for (size_t k = 0; k < 4; ++k) mix[i][k] = std::lerp(a[k], c[k], share);
      for (size_t k = 0; k < 3; ++k) farthest = std::max(farthest, std::fabs(mix[i][k] / mix[i][3] - b[k] / b[3]));
      sum += b[3] / mix[i][3];
    }
    if (farthest <= least || !(farthest <= most)) return false;
    for (size_t i = 0; i < count; ++i)
      for (size_t k = 0; k < static_cast<size_t>(dimension_); ++k)
        rows_.poles[GetRank(row, i) + k] = mix[i][k] * sum / static_cast<double>(count);
    return true;
  }

  void Store() {
    const VekKnotVector knots = data_.GetKnots(direction_);
    data_.SetRows(rows_, direction_);
    data_.GetKnots(direction_) = knots;  // with the patches that an extension has added
  }

 private:
  size_t GetRank(size_t row, size_t i) const {
    return row * static_cast<size_t>(rows_.width) + i * static_cast<size_t>(dimension_);
  }
  Pole Get(size_t row, size_t i) const {
    Pole pole{0, 0, 0, 1};
    std::copy_n(&rows_.poles[GetRank(row, i)], dimension_, pole.begin());
    return pole;
  }

  VekNurbsBiparData& data_;
  const int direction_, dimension_;
  VekBSpline rows_;
};

}  // namespace

VekTemporary<VekNurbsSurface> VekTakeKinksOut(VekGeoFactory* factory, const VekSurface& surface) {
  if (surface.GetType() != VekNurbsSurface::kType) return nullptr;
  constexpr double kLeast = 1e-6;  // in resolutions
  const double most = surface.GetToleranceObject().Resolution(), least = kLeast * most;
  VekNurbsBiparData data = static_cast<const VekNurbsSurface&>(surface).GetDefinition();
  bool isChanged = false;
  for (const int direction : {1, 2}) {
    const VekKnotVector knots = data.GetKnots(direction);
    const int degree = knots.GetDegree();
    if (knots.IsContinuousOnDomain(1, knots.GetFirstArc(), knots.GetLastArc())) continue;
    Rows rows(data, direction);
    bool isStraightened = false;
    int before = degree + 1;  // knots before the next one, each counted as often as it stands there
    for (int rank = 2; rank < knots.GetNumberOfKnots(); before += knots.GetKnotMultiplicity(rank++))
      if (knots.GetKnotMultiplicity(rank) == degree)
        isStraightened |= rows.Straighten(static_cast<size_t>(before - 1), least, most);
    if (isStraightened) rows.Store(), isChanged = true;
  }
  return isChanged ? VekMakeTemporary(factory, data) : nullptr;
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
