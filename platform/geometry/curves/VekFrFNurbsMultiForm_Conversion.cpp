// NURBS forms back into curves, and arc polynomials into control points.

#include "VekBSpline.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekNurbsCurve.h"
#include "VekOzmnull.h"
#include "VekPNurbs.h"

namespace {
// Hands the form's limits to a newly made curve, but only if they are narrower than the knots, and
// returns the same pointer so that it can wrap the creation.
template <class Curve>
Curve* WithLimits(Curve* curve, const VekFrFNurbsMultiForm& form) {
  if (form.IsLimited()) {
    double low, high;
    form.GetLimits(low, high);
    curve->SetLimits(VekCrvLimits(low, high, curve->GetParamReference()));
  }
  return curve;
}

// Takes the data by value, so the knots are adjusted on a copy. The former knots must be those
// from before the extension.
VekNurbsData Extend(VekNurbsData data, const VekKnotVector& former) {
  data.GetKnots().FollowExtension(former);
  return data;
}
}  // namespace

// The data stay in a local variable because the pole and weight arrays passed on belong to them.
VekNurbsCurve* VekFrFNurbsMultiForm::ConvertToNurbsCurve(VekGeoFactory* factory) const {
  const VekNurbsData data = GetData(1, 3);
  return WithLimits(
      VekMakeGeometry<VekNurbsCurve>(factory, data.GetKnots(), data.IsRational(), data.GetPoles(), data.GetWeights()),
      *this);
}

// Works like ConvertToNurbsCurve, but with two coordinates per pole, the (u, v) of the surface.
VekPNurbs* VekFrFNurbsMultiForm::ConvertToPNurbs(VekGeoFactory* factory, VekSurface* surface) const {
  const VekNurbsData data = GetData(1, 2);
  return WithLimits(VekMakeGeometry<VekPNurbs>(factory, surface, data.GetKnots(), data.IsRational(), data.GetPoles(),
                                               data.GetWeights()),
                    *this);
}

VekNurbsCurve** VekFrFNurbsMultiForm::ConvertToC2NurbsCurves(VekGeoFactory* factory, int& n, double tol) const {
  const auto pieces = SplitAtBreaks(2, tol);
  n = static_cast<int>(pieces.size());
  auto** result = new VekNurbsCurve*[n];
  // The pieces are temporary and vanish on return; the curves made from them and the array remain.
  for (int i = 0; i < n; ++i) result[i] = pieces[i]->ConvertToNurbsCurve(factory);
  return result;
}

VekPNurbs** VekFrFNurbsMultiForm::ConvertToC2PNurbs(VekGeoFactory* factory, VekSurface* surface, int& n,
                                                    double tol) const {
  // The deformation is measured on the form's own control points, so for p-curves the tolerance
  // applies in the (u, v) plane, not in space.
  const auto pieces = SplitAtBreaks(2, tol);
  n = static_cast<int>(pieces.size());
  auto** result = new VekPNurbs*[n];
  for (int i = 0; i < n; ++i) result[i] = pieces[i]->ConvertToPNurbs(factory, surface);
  return result;
}

void VekFrFNurbsMultiForm::SetGlobalNurbsCurve(VekNurbsCurve* curve, int option) const {
  if (!curve) return VekOzmnull();
  curve->Redefine(GetData(1, 3));
  // Without the option the curve is opened to its whole new range. The limits of the form itself
  // are not passed on here, unlike in ConvertToNurbsCurve.
  if (!option) curve->SetLimits(curve->GetMaxLimits());
}

void VekFrFNurbsMultiForm::SetGlobalPNurbs(VekPNurbs* curve, int option) const {
  if (!curve) return VekOzmnull();
  curve->Redefine(GetData(1, 2));
  if (!option) curve->SetLimits(curve->GetMaxLimits());
}

void VekFrFNurbsMultiForm::ExtrapolANurbsCurve(VekNurbsCurve* curve) const {
  if (!curve) return VekOzmnull();
  // The curve's present knots are read while the argument is built, before Redefine replaces them.
  curve->Redefine(Extend(GetData(1, 3), *curve->GetKnotVector()));
}

void VekFrFNurbsMultiForm::ExtrapolAPNurbs(VekPNurbs* curve) const {
  if (!curve) return VekOzmnull();
  curve->Redefine(Extend(GetData(1, 2), *curve->GetKnotVector()));
}

void FromPolynomialBasisToNurbsBasis(const VekKnotVector& knots, const double* coefficients, int dim, double* poles) {
  // Each control point is the symmetric form of one arc's polynomial at the knots that it stands on. Of the arcs among
  // these the longest one is taken: it loses least.
  const int p = knots.GetDegree(), n = knots.GetNumberOfControlPoints();
  const std::vector<double> flat = knots.GetFlatKnots();
  for (int i = 0; i < n; ++i) {
    int best = -1;
    // Only spans from p to n - 1 belong to the curve's range, and empty ones have no polynomial.
    // Among equally long arcs the first wins.
    for (int span = i; span <= i + p; ++span)
      if (span >= p && span < n && flat[span + 1] > flat[span] &&
          (best < 0 || flat[span + 1] - flat[span] > flat[best + 1] - flat[best]))
        best = span;
    if (best < 0) VekGeometricObjectsInputError::Raise("The knots leave a control point without arc");
    int arc = 0;
    // Coefficients are stored for non-empty arcs only, so empty spans are skipped. In degree 2
    // with flat knots 0 0 0 1 1 2 2 2, span 4 is arc 1.
    for (int k = 0; k < best; ++k) arc += flat[k + 1] > flat[k];
    // Elementary symmetric sums of the arguments, counted from the arc's start.
    std::vector<double> sums(static_cast<size_t>(p) + 1, 0.0);
    sums[0] = 1;
    for (int k = 1; k <= p; ++k)
      for (int j = k; j > 0; --j) sums[j] += sums[j - 1] * (flat[i + k] - flat[best]);
    for (int c = 0; c < dim; ++c) {
      double value = 0, binomial = 1;
      for (int k = 0; k <= p; ++k) {
        // Each power k contributes its coefficient times the mean of the products of k arguments.
        // In degree 2 on [0, 1], the polynomial x gives the middle control point 1 * 1 / 2 = 0.5.
        value += coefficients[(static_cast<size_t>(arc) * (p + 1) + k) * dim + c] * sums[k] / binomial;
        binomial = binomial * (p - k) / (k + 1);
      }
      poles[static_cast<size_t>(i) * dim + c] = value;
    }
  }
}
