/*
 * Edits the knots and degrees of a NURBS surface one direction at a time, 1 for u and 2 for v.
 * Most edits take the control points as rows of a B-spline, change that copy and write it back
 * with SetRows, so an error on the way leaves the surface as it was. Inserting knots and raising
 * the degree keep the shape; removing knots, lowering the degree or changing the knot vector may
 * move it. The last methods pass the data on to surfaces of a factory.
 */
#include "VekFrFNurbsBipar.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekBSpline.h"
#include "VekError.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeometricObjectsInputError.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsData.h"
#include "VekNurbsSurface.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"

namespace {

// The knot that a value means, or the value itself.
double FindKnot(const VekKnotVector& knots, double value, double epsilon) {
  // Returns the stored knot, not the value asked for, so that later comparisons can be exact.
  for (int k = 0; k < knots.GetNumberOfKnots(); ++k)
    if (std::fabs(knots.GetKnots()[k] - value) <= epsilon) return knots.GetKnots()[k];
  return value;
}

// Lays curves side by side as rows of control points. `other` holds the knots across them and
// needs one control point for each curve.
VekNurbsBiparData FromForms(const VekFrFNurbsMultiForm& forms, const VekKnotVector& other, int direction) {
  VekNurbsBiparData data;
  data.u = direction == 1 ? *forms.GetKnotVector() : other;
  data.v = direction == 1 ? other : *forms.GetKnotVector();
  if (forms.GetNumberOfForms() != other.GetNumberOfControlPoints() || forms.GetDimension() != 3)
    VekGeometricObjectsInputError::Raise("The curves do not fit the knots across them");
  const int nU = data.u.GetNumberOfControlPoints(), nV = data.v.GetNumberOfControlPoints();
  // The points are stored with v running fastest. Curves along u are asked for point i of form j,
  // curves along v for point j of form i.
  for (int i = 1; i <= nU; ++i)
    for (int j = 1; j <= nV; ++j) {
      VekMathPoint point;
      forms.GetOneControlPoint(direction == 1 ? i : j, direction == 1 ? j : i, point);
      for (int c = 0; c < 3; ++c) data.points.push_back(point[c]);
      if (forms.IsRational())
        data.weights.push_back(forms.GetOneWeight(direction == 1 ? i : j, direction == 1 ? j : i));
    }
  return data;
}

// A multiplicity of 0 or less drops the knot: 0, 1, 2 with multiplicities 3, 0, 3 give 0 0 0 2 2
// 2.
std::vector<double> Flat(const std::vector<double>& knots, const std::vector<int>& multiplicities) {
  std::vector<double> flat;
  for (size_t k = 0; k < knots.size(); ++k) flat.insert(flat.end(), size_t(std::max(multiplicities[k], 0)), knots[k]);
  return flat;
}

}  // namespace

VekFrFNurbsBipar::VekFrFNurbsBipar(const VekFrFNurbsMultiForm& forms, const VekKnotVector& other, int direction,
                                   const VekTolerance& tolerance)
    : VekMathNurbsBipar(FromForms(forms, other, direction), tolerance) {}

void VekFrFNurbsBipar::KnotInsertion(double value, int multiplicity, int direction) {
  MultipleKnotInsertion(&value, &multiplicity, 1, direction);
}

void VekFrFNurbsBipar::MultipleKnotInsertion(const double* values, const int* multiplicities, int n, int direction,
                                             double tol) {
  if (VekReportIf(n > 0 && !(values && multiplicities))) return;
  const VekKnotVector& knots = data_->GetKnots(direction);
  const double range = knots.GetKnots()[knots.GetNumberOfArcs()] - knots.GetKnots()[0];
  VekBSpline rows = data_->GetRows(direction);
  const size_t before = rows.knots.size();
  // The tolerance is at least 1e-12 of the domain, so that a value off by rounding means the knot
  // already there.
  if (!rows.RaiseMultiplicities(values, multiplicities, n, std::max(tol, 1e-12 * range)))
    VekGeometricObjectsInputError::Raise("A knot is inserted outside the surface");
  if (rows.knots.size() > before) SetRows(rows, direction);
}

int VekFrFNurbsBipar::KnotRemoval(double value, int times, int direction) {
  const VekKnotVector& knots = data_->GetKnots(direction);
  const double range = knots.GetKnots()[knots.GetNumberOfArcs()] - knots.GetKnots()[0];
  const double knot = FindKnot(knots, value, 1e-12 * range);
  VekBSpline rows = data_->GetRows(direction);
  double allowed = GetRemovalTolerance();  // for all copies together
  int removed = 0;
  while (removed < times) {
    double error = 0;
    if (!rows.RemoveKnot(knot, allowed, &error)) break;
    // With a tolerance of 0.01 and an error of 0.004 for the first copy, 0.006 is left for the
    // second.
    allowed = std::max(0.0, allowed - error);
    ++removed;
  }
  if (removed > 0) SetRows(rows, direction);
  return removed;
}

void VekFrFNurbsBipar::IncreaseDegree(int by, int direction) {
  if (by <= 0) return;
  if (data_->GetKnots(direction).GetDegree() + by > VekNurbsData::kMaxDegree)
    VekGeometricObjectsInputError::Raise("The degree of a surface would exceed 30");
  VekBSpline rows = data_->GetRows(direction);
  rows.RaiseDegree(by);
  SetRows(rows, direction);
}

namespace {
// The knots of one direction with other multiplicities, ends clamped.
std::vector<double> WithMultiplicities(const VekKnotVector& knots, int degree, const std::vector<int>& inner) {
  std::vector<double> values(knots.GetKnots(), knots.GetKnots() + knots.GetNumberOfKnots());
  std::vector<int> multiplicities = inner;
  // Whatever `inner` holds for the ends is replaced: with degree + 1 copies the rows start and end
  // at their outermost control points.
  multiplicities.front() = multiplicities.back() = degree + 1;
  return Flat(values, multiplicities);
}
std::vector<int> MultiplicitiesOf(const VekKnotVector& knots) {
  std::vector<int> result;
  for (int k = 1; k <= knots.GetNumberOfKnots(); ++k) result.push_back(knots.GetKnotMultiplicity(k));
  return result;
}
}  // namespace

void VekFrFNurbsBipar::DecreaseDegreeU(int by, int left, int right) { DecreaseDegree(by, left, right, 1); }
void VekFrFNurbsBipar::DecreaseDegreeV(int by, int left, int right) { DecreaseDegree(by, left, right, 2); }

void VekFrFNurbsBipar::DecreaseDegree(int by, int left, int right, int direction) {
  const VekKnotVector& knots = data_->GetKnots(direction);
  const int degree = knots.GetDegree() - by;
  if (by <= 0) return;
  if (degree < 1) VekGeometricObjectsInputError::Raise("The degree of a surface would fall below 1");
  std::vector<int> multiplicities = MultiplicitiesOf(knots);
  // Taking the same number off degree and multiplicity keeps the continuity: degree 5 with a
  // triple knot and degree 3 with a simple one are both C2. A simple knot stays, and is less
  // smooth in the lower degree.
  for (int& multiplicity : multiplicities) multiplicity = std::clamp(multiplicity - by, 1, degree);
  SetRows(data_->GetRows(direction).Fit(degree, WithMultiplicities(knots, degree, multiplicities), left, right),
          direction);
}

void VekFrFNurbsBipar::ChangeKnotVector(const VekKnotVector& knots, int direction, int left, int right,
                                        VekError** error) {
  if (error) *error = nullptr;
  try {
    const VekKnotVector& own = data_->GetKnots(direction);
    const double low = own.GetKnots()[0], high = own.GetKnots()[own.GetNumberOfArcs()];
    if (knots.GetNumberOfKnots() < 2)
      VekGeometricObjectsInputError::Raise("A surface is given a knot vector without arcs");
    const double first = knots.GetKnots()[0], last = knots.GetKnots()[knots.GetNumberOfArcs()];
    // Inner knots keep their relative place: when 0..2 becomes 10..20, knot 1 goes to 15. The ends
    // are assigned instead of computed, so that rounding cannot move them off the new ends.
    VekBSpline rows = data_->GetRows(direction);
    // The surface takes over the new range before it is approximated on it.
    if (first != low || last != high)
      for (double& knot : rows.knots)
        knot = knot == low ? first : knot == high ? last : first + (knot - low) * ((last - first) / (high - low));
    const VekBSpline fitted = rows.Fit(knots.GetDegree(), knots.GetFlatKnots(), left, right);
    // Only local rows were changed up to here, so a Fit that fails leaves the surface as it was.
    data_->SetRows(fitted, direction);
    data_->GetKnots(direction) = knots;
    SetData(VekNurbsBiparData(*data_));
  } catch (VekError::ThrowSmartPtr& caught) {
    if (!error) throw;
    *error = caught.Detach();
  }
}

// Takes one number for each knot, counted from 0. Those of the two ends must be there to keep the
// count, but are not read.
void VekFrFNurbsBipar::ReduceMultiplicities(const int* removedPerKnot, int direction) {
  const VekKnotVector& knots = data_->GetKnots(direction);
  std::vector<int> multiplicities = MultiplicitiesOf(knots);
  bool hasChanged = false;
  for (size_t k = 1; k + 1 < multiplicities.size(); ++k) {
    hasChanged = hasChanged || removedPerKnot[k] > 0;
    multiplicities[k] = std::max(0, multiplicities[k] - removedPerKnot[k]);  // 0: the knot goes
  }
  if (hasChanged)
    SetRows(data_->GetRows(direction).Fit(knots.GetDegree(),
                                          WithMultiplicities(knots, knots.GetDegree(), multiplicities), 0, 0),
            direction);
}

VekNurbsSurface** VekFrFNurbsBipar::ConvertToC2NurbsSurfaces(VekGeoFactory* factory, int& n) const {
  n = 0;
  if (VekReportIf(!factory)) return nullptr;
  std::vector<double> cuts[2];
  for (const int direction : {1, 2}) {
    const VekKnotVector& knots = data_->GetKnots(direction);
    // Cuts at inner knots with fewer than two continuous derivatives. In degree 3 a double knot is
    // cut and a simple one is not; in degree 2 even simple ones are.
    for (int k = 2; k < knots.GetNumberOfKnots(); ++k)
      if (knots.GetKnotMultiplicity(k) > knots.GetDegree() - 2) cuts[direction - 1].push_back(knots.GetKnots()[k - 1]);
  }
  const int nU = static_cast<int>(cuts[0].size()) + 1, nV = static_cast<int>(cuts[1].size()) + 1;
  VekNurbsSurface** const surfaces = new VekNurbsSurface*[size_t(nU) * size_t(nV)];
  // Strips are cut across v first, then each strip in u. This pointer frees just the array; each
  // strip and piece gets an owner of its own in the loops.
  const std::unique_ptr<VekMathNurbsBipar*[]> rows(Explode(cuts[1].data(), nV - 1, 2));
  for (int j = 0; j < nV; ++j) {
    const std::unique_ptr<VekMathNurbsBipar> row(rows[size_t(j)]);
    const std::unique_ptr<VekMathNurbsBipar*[]> pieces(row->Explode(cuts[0].data(), nU - 1, 1));
    for (int i = 0; i < nU; ++i) {
      const std::unique_ptr<VekMathNurbsBipar> piece(pieces[size_t(i)]);
      // Pieces are stored with u running fastest: one cut in u and two in v give 6, with piece (i,
      // j) at 2 * j + i.
      surfaces[n++] = piece->ConvertToNurbsSurface(factory);
    }
  }
  // The array is the caller's to free with delete[].
  return surfaces;
}

void VekFrFNurbsBipar::SetGlobalNurbsSurface(VekNurbsSurface* surface, int) const {
  if (!surface) return VekOzmnull();
  surface->SetDefinition(*data_);
}

void VekFrFNurbsBipar::ExtrapolANurbsSurface(VekNurbsSurface* surface) const {
  if (!surface) return VekOzmnull();
  VekNurbsBiparData longer = *data_;
  // Reads the definition that the surface still has, so both calls must come before SetDefinition
  // replaces it.
  longer.u.FollowExtension(surface->GetDefinition().u);
  longer.v.FollowExtension(surface->GetDefinition().v);
  surface->SetDefinition(std::move(longer));
}
