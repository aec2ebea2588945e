/*
 * Checks the knots, control points and weights of a B-spline surface, tells from its border points
 * whether a border shrinks to a point or meets the opposite one, and writes and reads the data.
 * Edits make a round trip: GetRows turns the grid into one curve of weighted rows, the caller
 * changes that curve, and SetRows puts knots, points and weights back. Both arrays run fastest in
 * v, so one step in u skips GetCountV() control points.
 */
#include "VekNurbsBiparData.h"

#include <algorithm>
#include <cmath>

#include "VekBSpline.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathPoint.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsData.h"

namespace {

void CheckKnots(const VekKnotVector& knots) {
  const int count = knots.GetNumberOfKnots(), degree = knots.GetDegree();
  if (count < 2 || degree < 1 || degree > VekNurbsData::kMaxDegree)
    VekGeometricObjectsInputError::Raise("A knot vector of a surface has no arc or a degree outside 1 to 30");
  for (int k = 0; k < count; ++k) {
    const double knot = knots.GetKnots()[k];
    // Equal neighbours fail too: a repeated knot has to be one entry with a multiplicity, not two
    // entries.
    if (!std::isfinite(knot) || (k > 0 && !(knot > knots.GetKnots()[k - 1])))
      VekGeometricObjectsInputError::Raise("The knots of a surface do not increase");
    // At both ends the two bounds meet, so an end knot needs exactly degree + 1. For degree 3 that
    // is 4 at the ends and 1 to 4 between them.
    const int multiplicity = knots.GetKnotMultiplicity(k + 1), least = k == 0 || k == count - 1 ? degree + 1 : 1;
    if (multiplicity < least || multiplicity > degree + 1)
      VekGeometricObjectsInputError::Raise("A knot of a surface has a multiplicity outside 1 to degree + 1");
  }
  if (!VekKnotVector::AreSoundOffsets(knots.GetIndexOffset(), knots.GetRightIndexOffset(), count - 1))
    VekGeometricObjectsInputError::Raise("The knots of a surface count more added patches than there are");
}

}  // namespace

VekNurbsBiparData::VekNurbsBiparData(const VekKnotVector& knotsU, const VekKnotVector& knotsV, int isRational,
                                     const VekMathSetOfPoints& set, const double* givenWeights)
    : u(knotsU), v(knotsV) {
  if (isRational && !givenWeights) VekGeometricObjectsInputError::Raise("A rational surface is given no weights");
  const size_t count = size_t(set.GetSize());
  points.resize(3 * count);
  for (size_t k = 0; k < count; ++k) set[int(k)].GetCoord(&points[3 * k]);
  // Weights passed for a surface that is not rational are dropped, because IsRational() goes only
  // by whether this array is empty.
  if (isRational) weights.assign(givenWeights, givenWeights + count);
  Check();
}

void VekNurbsBiparData::Check() const {
  CheckKnots(u);
  CheckKnots(v);
  // Multiplied as size_t, since two counts that fit an int may have a product that does not.
  const size_t count = size_t(u.GetNumberOfControlPoints()) * size_t(v.GetNumberOfControlPoints());
  if (points.size() != 3 * count || (IsRational() && weights.size() != count))
    VekGeometricObjectsInputError::Raise("The number of control points does not fit the knots of the surface");
  const auto isFinite = [](double x) { return std::isfinite(x); };
  if (!std::all_of(points.begin(), points.end(), isFinite) || !std::all_of(weights.begin(), weights.end(), isFinite))
    VekGeometricObjectsInputError::Raise("The control points of a surface are not all finite numbers");
}

// Stricter than Check, which accepts finite weights of 0 or below. A surface without weights
// passes.
void VekNurbsBiparData::CheckWeights() const {
  if (!std::all_of(weights.begin(), weights.end(), [](double weight) { return weight > 0; }))
    VekGeometricObjectsInputError::Raise("The weights of a surface are not all above 0");
}

// Compares the border with its first control point. The limit is half the length, so that any two
// of its points are at most the whole length apart. With 3 by 4 points, the high border in v
// starts at 3 with step 4 and visits 3, 7 and 11.
bool VekNurbsBiparData::IsPoint(int direction, bool isHigh, double length) const {
  const size_t nU = size_t(GetCountU()), nV = size_t(GetCountV()), step = direction == 1 ? 1 : nV,
               count = direction == 1 ? nV : nU,
               first = !isHigh          ? 0
                       : direction == 1 ? (nU - 1) * nV
                                        : nV - 1;
  const VekMathPoint start(&points[3 * first]);
  for (size_t i = 1; i < count; ++i)
    if (!(VekMathPoint(&points[3 * (first + i * step)]).DistanceTo(start) <= 0.5 * length)) return false;
  return true;
}

// Pairs each control point of the low border with the one `across` it. With 3 by 4 points,
// direction 1 compares 0 with 8 up to 3 with 11, direction 2 compares 0 with 3, 4 with 7 and 8
// with 11.
bool VekNurbsBiparData::IsSeam(int direction, double length) const {
  const size_t nU = size_t(GetCountU()), nV = size_t(GetCountV()), step = direction == 1 ? 1 : nV,
               count = direction == 1 ? nV : nU, across = direction == 1 ? (nU - 1) * nV : nV - 1;
  for (size_t i = 0; i < count; ++i) {
    const size_t low = i * step, high = low + across;
    if (!(VekMathPoint(&points[3 * low]).DistanceTo(VekMathPoint(&points[3 * high])) <= length)) return false;
    // Equal points with unequal weights can still give different border curves, so the weights
    // must match exactly.
    if (IsRational() && weights[low] != weights[high]) return false;
  }
  return true;
}

VekBSpline VekNurbsBiparData::GetRows(int direction) const {
  const int nU = GetCountU(), nV = GetCountV(), dimension = IsRational() ? 4 : 3;
  VekBSpline rows;
  rows.degree = GetKnots(direction).GetDegree();
  rows.knots = GetKnots(direction).GetFlatKnots();
  const int count = direction == 1 ? nU : nV, across = direction == 1 ? nV : nU;
  // One pole holds a whole row: a rational grid of 3 by 4 gives 3 poles of 16 numbers along u, or
  // 4 poles of 12 along v.
  rows.width = dimension * across;
  rows.poles.reserve(size_t(count) * size_t(rows.width));
  for (int a = 0; a < count; ++a)
    for (int b = 0; b < across; ++b) {
      const size_t rank = direction == 1 ? size_t(a) * size_t(nV) + size_t(b) : size_t(b) * size_t(nV) + size_t(a);
      const double weight = IsRational() ? weights[rank] : 1;
      for (int c = 0; c < 3; ++c) rows.poles.push_back(points[3 * rank + size_t(c)] * weight);
      if (IsRational()) rows.poles.push_back(weight);
    }
  return rows;
}

void VekNurbsBiparData::SetRows(const VekBSpline& rows, int direction) {
  // `dimension` must equal the one GetRows used, so whether the surface is rational may not change
  // between the two calls.
  const int dimension = IsRational() ? 4 : 3, count = rows.GetNumberOfPoles(), across = rows.width / dimension;
  std::vector<double> knots;
  std::vector<int> multiplicities;
  // Turns the flat knots into distinct values with multiplicities: 0 0 0 1 2 2 2 becomes 0 1 2
  // with 3 1 3.
  for (const double knot : rows.knots)
    if (knots.empty() || knot != knots.back())
      knots.push_back(knot), multiplicities.push_back(1);
    else
      ++multiplicities.back();
  // Offsets and the initial degree are no business of the control points.
  GetKnots(direction).SetNonUniformKnotVector(rows.degree, static_cast<int>(knots.size()), knots.data(),
                                              multiplicities.data());
  // An edit along v may have changed the number of poles, so the row length comes from the rows.
  // GetCountU() is not reliable until `points` has its new size.
  const int nV = direction == 1 ? across : count;
  points.resize(3 * size_t(count) * size_t(across));
  if (IsRational()) weights.resize(size_t(count) * size_t(across));
  const double* pole = rows.poles.data();
  for (int a = 0; a < count; ++a)
    for (int b = 0; b < across; ++b, pole += dimension) {
      const size_t rank = direction == 1 ? size_t(a) * size_t(nV) + size_t(b) : size_t(b) * size_t(nV) + size_t(a);
      // A weight of 0 keeps the weighted point: there is no cartesian one.
      const double divisor = IsRational() && pole[3] != 0 ? pole[3] : 1;
      for (int c = 0; c < 3; ++c) points[3 * rank + size_t(c)] = pole[c] / divisor;
      if (IsRational()) weights[rank] = pole[3];
    }
}

void VekNurbsBiparData::Write(VekGeometryWriter& out) const {
  out.Knots(u);
  out.Knots(v);
  out.Int(IsRational());
  out.Points(points.data(), static_cast<int>(points.size() / 3));
  if (IsRational()) out.Numbers(weights.data(), static_cast<int>(weights.size()), VekGeometryWriter::kRatio);
}

// Takes the items in the order in which Write puts them out.
VekNurbsBiparData VekNurbsBiparData::Read(VekGeometryReader& in) {
  VekNurbsBiparData data;
  data.u = *in.Knots();
  data.v = *in.Knots();
  const int isRational = in.Int(0, 1);
  const long long count = static_cast<long long>(data.u.GetNumberOfControlPoints()) * data.v.GetNumberOfControlPoints();
  // The upper bound keeps 3 * count, the number of coordinates, within an int.
  in.Require(count > 0 && count < (1ll << 31) / 3, "number of control points");
  data.points = in.Numbers(3 * static_cast<int>(count));
  if (isRational) data.weights = in.Numbers(static_cast<int>(count));
  return data;
}

size_t VekNurbsBiparData::GetRank(int i, int j) const {
  if (i < 1 || j < 1 || i > GetCountU() || j > GetCountV())
    VekGeometricObjectsInputError::Raise("The surface has no control point of this rank");
  // With 4 points in v, control point (2, 3) has rank 1 * 4 + 2 = 6.
  return size_t(i - 1) * size_t(GetCountV()) + size_t(j - 1);
}
