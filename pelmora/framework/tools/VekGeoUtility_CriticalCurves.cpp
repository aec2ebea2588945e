/*
 * Finds the curves f(u, v) = 0 in a rectangle and turns them into p-splines on a surface or
 * splines in space. Zeros on the border of the rectangle are the starts: the implicit system is
 * marched from them, the tracks are interpolated with first and second derivatives, and the
 * creating functions build geometry from the result. The local variant shifts the rectangle and
 * the points between surface and patch parameters, while the variant for splines maps the points
 * through three functions.
 */
#include <memory>
#include <vector>

#include "VekGeoFactory.h"
#include "VekMathAttrList.h"
#include "VekMathAttrString.h"
#include "VekMathAttrTolObject.h"
#include "VekMathCleverInterpol.h"
#include "VekMathFunctionXY.h"
#include "VekMathFunctionXYToX.h"
#include "VekMathImplicitSystem.h"
#include "VekMathInterval.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekOzmnull.h"
#include "VekPSpline.h"
#include "VekReportIf.h"
#include "VekRequireWholeMarch.h"
#include "VekSplineCurve.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoUtility.h"

namespace {

// f(u, v) = 0, to be marched.
class VekCriticalCurveSystem : public VekMathImplicitSystem {
 public:
  // Keeps a reference to the function, which must outlive the system.
  VekCriticalCurveSystem(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                         const VekMathFunctionXY& f)
      : VekMathImplicitSystem(configuration, 2, tolerance), f_(f) {}
  using VekMathImplicitSystem::Eval;
  void Eval(const double* x, double* f) override { *f = f_.Eval(x[0], x[1]); }
  // One equation in two unknowns: a single row with the two partial derivatives.
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* jacobian) override {
    double fu, fv;
    f_.Eval(x[0], x[1], VekEvalFirst, nullptr, &fu, &fv, nullptr, nullptr, nullptr);
    jacobian->SetCoef(0, 0, fu);
    jacobian->SetCoef(0, 1, fv);
  }

 private:
  const VekMathFunctionXY& f_;
};

// Sees the marched points on the graph of the function.
class VekCriticalCurveInterpol : public VekMathCleverInterpol {
 public:
  VekCriticalCurveInterpol(VekSoftwareConfiguration* configuration, VekMathImplicitSystem* system,
                           const VekMathIntervalND& domain, const VekTolerance& tolerance, const VekMathFunctionXY& f)
      : VekMathCleverInterpol(configuration, 2, system, domain, tolerance.SquareEpsg(), 0, tolerance), f_(f) {}

 protected:
  using VekMathCleverInterpol::Get3DPosition;
  void Get3DPosition(const double* x, VekMathPoint& position) override {
    position.SetCoord(x[0], x[1], f_.Eval(x[0], x[1]));
  }

 private:
  const VekMathFunctionXY& f_;
};

struct CriticalCurve {
  // For each point the parameter along the track, the place (u, v), and the first and second
  // derivatives of that place by the parameter.
  VekMathSetOfPointsND params{1}, points{2}, d1{2}, d2{2};
};

// Where f vanishes on the border of the domain: the low u, low v, high u and high v side.
VekMathSetOfPointsND FindBorderZeros(const VekMathFunctionXY& f, const VekMathIntervalND& domain,
                                     const VekMathAttrList& attributes) {
  VekMathSetOfPointsND zeros(2), roots(1);
  for (const bool high : {false, true})
    for (int fixed = 0; fixed < 2; ++fixed) {
      double x[2];
      x[fixed] = high ? domain.GetMax(fixed) : domain.GetMin(fixed);
      // Holds one coordinate on the side and solves for the other. A zero in a corner lies on two
      // sides and can be listed twice.
      const VekMathFunctionXYToX onBorder(&f, x[fixed], fixed, VekGetDefaultTolerance());
      onBorder.Solve(domain.GetInterval(1 - fixed), roots, &attributes);
      for (int i = 0; i < roots.GetNumberOfPoints(); ++i) {
        x[1 - fixed] = roots[i][0];
        zeros.AddPoint(x);
      }
    }
  return zeros;
}

std::vector<CriticalCurve> FindCriticalCurves(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                              const VekMathFunctionXY* f, const double* domainCorners) {
  std::vector<CriticalCurve> curves;
  if (VekReportIf(!factory || !f)) return curves;
  const VekTolerance& tolerance = factory->GetToleranceObject();
  VekMathAttrTolObject withTolerance(tolerance);
  VekMathAttrString withVectors("WithVectors", 1);
  VekMathAttrList attributes;
  attributes.AddAttribute(withTolerance);
  attributes.AddAttribute(withVectors);

  VekMathIntervalND domain(2);
  // The corners come in the order low u, low v, high u, high v.
  for (int i = 0; i < 2; ++i) domain.SetInterval(i, VekMathInterval(domainCorners[i], domainCorners[i + 2]));
  const VekMathSetOfPointsND starts = FindBorderZeros(*f, domain, attributes);
  // A curve that closes inside the domain has no start: u^2 + v^2 - 1 from -2 to 2 in both
  // directions has no zero on the border and gives no curve.
  if (starts.GetNumberOfPoints() == 0) return curves;

  using Track = VekMathSetOfPointsNDWithVectors;
  VekCriticalCurveSystem system(configuration, tolerance, *f);
  int count = starts.GetNumberOfPoints();
  // The entries begin as null, so takeOver can run even if the march throws before it fills them.
  Track** found = new Track*[static_cast<size_t>(count)]();
  std::vector<std::unique_ptr<Track>> tracks;
  // Captures the count by reference and so uses the value it has after the march.
  const auto takeOver = [&] {
    for (int i = 0; i < count; ++i) tracks.emplace_back(found[i]);
    delete[] found;
  };
  try {
    system.SolveMultipleSolutions(domain, count, starts.GetNumberOfPoints(), starts, found, &attributes);
  } catch (...) {
    // Takes the tracks made so far before the exception goes on, or they would leak.
    takeOver();
    throw;
  }
  takeOver();
  // Comes after takeOver, so the tracks have an owner whatever happens here.
  VekRequireWholeMarch(system);

  VekCriticalCurveInterpol interpol(configuration, &system, domain, tolerance, *f);
  for (const auto& track : tracks) {
    // A curve needs at least two points, both before and after the interpolation; a track that is
    // null or a lone point gives none.
    if (!track || track->GetNumberOfPoints() < 2) continue;
    CriticalCurve curve;
    interpol.Run(*track, curve.params, curve.points, curve.d1, curve.d2);
    if (curve.params.GetNumberOfPoints() >= 2) curves.push_back(std::move(curve));
  }
  return curves;
}

void AppendPSplines(VekGeoFactory* factory, VekSurface* surface, const std::vector<CriticalCurve>& found,
                    VekListPtrVekGeometry& curves) {
  // A p-spline that the factory does not make is left out. Entries already in the list stay.
  for (const CriticalCurve& curve : found)
    if (VekPSpline* const pcurve =
            factory->CreatePSpline(curve.params, curve.points, curve.d1, curve.d2, 0, 1, surface))
      curves.Append(pcurve);
}

}  // namespace

void VekGeoUtility::CreateCriticalPSplines(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           VekSurface* surface, const VekMathFunctionXY* f, const VekSurLimits& limits,
                                           VekListPtrVekGeometry& curves) {
  // The function is checked later, in FindCriticalCurves, which gives no curves for null.
  if (!factory || !surface) return VekOzmnull();
  double domain[4];
  limits.GetExtremities(domain[0], domain[1], domain[2], domain[3]);
  AppendPSplines(factory, surface, FindCriticalCurves(factory, configuration, f, domain), curves);
}

void VekGeoUtility::CreateCriticalPSplinesLocal(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                VekSurface* surface, const VekMathFunctionXY* f,
                                                const VekSurLimits& limits, VekListPtrVekGeometry& curves) {
  if (!factory || !surface) return VekOzmnull();
  double domain[4];
  limits.GetExtremities(domain[0], domain[1], domain[2], domain[3]);
  const VekSurParam& corner = limits.GetLow();
  // The function expects parameters that count from the origin of the patch with the low corner;
  // this one origin serves the whole of the limits.
  const VekSurParam origin = surface->CreateParam(0, corner.GetPatchU(), 0, corner.GetPatchV());
  const double shift[2] = {origin.GetParamU(), origin.GetParamV()};
  // Even indices are u, odd ones v. With the origin at (10, 20), the limits 12, 21, 15, 26 become
  // 2, 1, 5, 6.
  for (int i = 0; i < 4; ++i) domain[i] -= shift[i % 2];
  std::vector<CriticalCurve> found = FindCriticalCurves(factory, configuration, f, domain);
  // Moves the points back to parameters of the surface. The derivatives stay as they are, since a
  // shift does not change them.
  for (CriticalCurve& curve : found)
    for (int i = 0; i < curve.points.GetNumberOfPoints(); ++i)
      for (int k = 0; k < 2; ++k) curve.points.SetCoordAtPoint(i, k, curve.points[i][k] + shift[k]);
  AppendPSplines(factory, surface, found, curves);
}

void VekGeoUtility::CreateCriticalSplines(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                          const VekMathFunctionXY* f, const double domain[4],
                                          const VekMathFunctionXY* const xyz[3], VekListPtrVekGeometry& curves) {
  if (!xyz[0] || !xyz[1] || !xyz[2]) return VekOzmnull();
  // A null factory gives no curves, so the loop below never uses it.
  for (const CriticalCurve& curve : FindCriticalCurves(factory, configuration, f, domain)) {
    const int count = curve.params.GetNumberOfPoints();
    VekMathSetOfPointsND points(3, count), d1(3, count), d2(3, count);
    for (int i = 0; i < count; ++i) {
      const double *const p = curve.points[i], *const t = curve.d1[i], *const s = curve.d2[i];
      double image[3], first[3], second[3];
      for (int k = 0; k < 3; ++k) {
        double x, xu, xv, xuu, xuv, xvv;
        xyz[k]->Eval(p[0], p[1], VekEvalUpToSecond, &x, &xu, &xv, &xuu, &xuv, &xvv);
        image[k] = x;
        first[k] = t[0] * xu + t[1] * xv;
        // The chain rule for a function along a track. For x = u * v at (2, 3) with t = (1, 1) and
        // s = (0, 0), the first derivative is 3 + 2 = 5 and the second 2 * 1 * 1 * 1 = 2, as for
        // (2 + w)(3 + w) at w = 0.
        second[k] = t[0] * t[0] * xuu + 2 * t[0] * t[1] * xuv + t[1] * t[1] * xvv + s[0] * xu + s[1] * xv;
      }
      points.AddPoint(image);
      d1.AddPoint(first);
      d2.AddPoint(second);
    }
    if (VekSplineCurve* const spline = factory->CreateSpline(curve.params, points, d1, d2, 0, 1, 2))
      curves.Append(spline);
  }
}
