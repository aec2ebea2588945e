/*
 * Holds one NURBS curve as knots, cartesian control points and optional weights, and converts it
 * to and from a plain spline. The constructor copies the arrays; Check is the separate step that
 * rejects data that make no curve. Cutting out a part goes through ToSpline, the Extract of the
 * spline and FromSpline, after which the index offsets are carried over by hand. GetKeptRange
 * reads those offsets to find the range without the added arcs.
 */
#include "VekNurbsData.h"

#include <algorithm>
#include <cmath>

#include "VekGeometricObjectsInputError.h"

// The arrays must hold as many values as the knots ask for, since no lengths come with them. Null
// weights make the curve not rational.
VekNurbsData::VekNurbsData(const VekKnotVector& knots, int coordinates, const double* poles, const double* weights)
    : knots_(knots), coordinates_(coordinates) {
  const size_t n = static_cast<size_t>(knots.GetNumberOfControlPoints());
  if (!poles) VekGeometricObjectsInputError::Raise("A NURBS curve has no control points");
  poles_.assign(poles, poles + n * coordinates);
  if (weights) weights_.assign(weights, weights + n);
}

void VekNurbsData::Check() const {
  const int degree = knots_.GetDegree(), n = knots_.GetNumberOfKnots();
  if (degree < 1 || degree > kMaxDegree)
    VekGeometricObjectsInputError::Raise("The degree of a NURBS curve is out of range");
  if (n < 2) VekGeometricObjectsInputError::Raise("A knot vector needs two knots");
  for (int i = 0; i < n; ++i) {
    const double knot = knots_.GetKnots()[i];
    if (!std::isfinite(knot)) VekGeometricObjectsInputError::Raise("A knot is not a finite number");
    if (i > 0 && !(knot > knots_.GetKnots()[i - 1])) VekGeometricObjectsInputError::Raise("Knots do not increase");
    const int m = knots_.GetKnotMultiplicity(i + 1);
    // End knots need full multiplicity, inner ones at least 1 and at most that: for degree 3,
    // exactly 4 at the ends and 1 to 4 between.
    if (m < 1 || m > degree + 1 || ((i == 0 || i == n - 1) && m != degree + 1))
      VekGeometricObjectsInputError::Raise("The multiplicity of a knot does not suit a NURBS curve");
  }
  if (!VekKnotVector::AreSoundOffsets(knots_.GetIndexOffset(), knots_.GetRightIndexOffset(), n - 1))
    VekGeometricObjectsInputError::Raise("A knot vector counts more added arcs than it has");
  const auto isFinite = [](double x) { return std::isfinite(x); };
  if (!std::all_of(poles_.begin(), poles_.end(), isFinite))
    VekGeometricObjectsInputError::Raise("A control point is not finite");
  for (double w : weights_)
    if (!(w > 0) || !std::isfinite(w))
      VekGeometricObjectsInputError::Raise("The weight of a control point is not above 0");
}

const double* VekNurbsData::GetPole(int i) const {
  if (i < 1 || i > GetNumberOfControlPoints())
    VekGeometricObjectsInputError::Raise("There is no control point of that rank");
  return poles_.data() + static_cast<size_t>(i - 1) * coordinates_;
}

double VekNurbsData::GetWeight(int i) const {
  // Called only for its test of the rank.
  GetPole(i);
  return weights_.empty() ? 1.0 : weights_[i - 1];
}

// A rational pole is multiplied by its weight, which follows as a further coordinate: (2, 3, 1)
// with weight 2 becomes (4, 6, 2, 2). FromSpline divides again.
VekBSpline VekNurbsData::ToSpline() const {
  VekBSpline spline;
  spline.degree = knots_.GetDegree();
  spline.knots = knots_.GetFlatKnots();
  spline.width = coordinates_ + IsRational();
  if (!IsRational()) {
    spline.poles = poles_;
    return spline;
  }
  spline.poles.reserve(weights_.size() * spline.width);
  for (size_t i = 0; i < weights_.size(); ++i) {
    for (int c = 0; c < coordinates_; ++c) spline.poles.push_back(weights_[i] * poles_[i * coordinates_ + c]);
    spline.poles.push_back(weights_[i]);
  }
  return spline;
}

VekNurbsData VekNurbsData::FromSpline(const VekBSpline& spline, int coordinates, bool isRational) {
  std::vector<double> knots(spline.knots), poles, weights;
  // The flat knots must be in order, since unique removes only neighbours: 0, 0, 1, 1 leaves 0, 1.
  // The comparison is exact.
  knots.erase(std::unique(knots.begin(), knots.end()), knots.end());
  std::vector<int> multiplicities;
  for (double knot : knots) multiplicities.push_back(spline.GetMultiplicity(knot));
  VekKnotVector vector(spline.degree);
  vector.SetNonUniformKnotVector(spline.degree, static_cast<int>(knots.size()), knots.data(), multiplicities.data());
  for (int i = 0; i < spline.GetNumberOfPoles(); ++i) {
    const double* row = spline.poles.data() + static_cast<size_t>(i) * spline.width;
    const double w = isRational ? row[coordinates] : 1;
    for (int c = 0; c < coordinates; ++c) poles.push_back(isRational ? row[c] / w : row[c]);
    weights.push_back(w);
  }
  return VekNurbsData(vector, coordinates, poles.data(), isRational ? weights.data() : nullptr);
}

VekNurbsData VekNurbsData::Extract(double low, double high, double tolerance) const {
  const double* knots = knots_.GetKnots();
  const int n = knots_.GetNumberOfKnots();
  int droppedLow = 0, droppedHigh = 0;  // whole arcs
  for (int i = 0; i < n; ++i) {
    // An end within tolerance of a knot moves onto it, so that no sliver of an arc is left and the
    // counts below can compare exactly.
    if (std::fabs(knots[i] - low) <= tolerance) low = knots[i];
    if (std::fabs(knots[i] - high) <= tolerance) high = knots[i];
  }
  // Counts the arcs wholly outside the part: with knots 0, 1, 2, 3, low 1.5 drops one and high 2
  // drops one.
  for (int i = 1; i < n; ++i) droppedLow += knots[i] <= low, droppedHigh += knots[i - 1] >= high;
  VekNurbsData part = FromSpline(ToSpline().Extract(low, high), coordinates_, IsRational());
  // FromSpline starts from a new knot vector, so offsets and initial degree must be set again. An
  // offset falls below 0 when more arcs are dropped than it counted; GetKeptRange then takes it as
  // 0.
  part.knots_.SetIndexOffset(knots_.GetIndexOffset() - droppedLow);
  part.knots_.SetRightIndexOffset(knots_.GetRightIndexOffset() - droppedHigh);
  part.knots_.SetInitialDegree(knots_.GetInitialDegree());
  return part;
}

// With 5 arcs, index offset 1 and right offset 2, the range runs from knot 1 to knot 3, counted
// from 0.
void VekNurbsData::GetKeptRange(double& low, double& high) const {
  low = knots_.GetKnots()[std::max(knots_.GetIndexOffset(), 0)];
  high = knots_.GetKnots()[knots_.GetNumberOfArcs() - std::max(knots_.GetRightIndexOffset(), 0)];
}
