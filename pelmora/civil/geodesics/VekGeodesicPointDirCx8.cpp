/*
 * Computes one geodesic from a start in a direction and makes a curve on the surface of it. Run
 * builds a chart over the limits, shoots a path in it, keeps its end and interpolates it into
 * result_; the getters only read what Run left. A run that finds no geodesic raises no error but
 * leaves result_ empty. The factories at the end check their pointers, set the tolerance and may
 * run at once.
 */
#include "VekGeodesicPointDirCx8.h"

#include <cmath>

#include "VekFactoryTools.h"
#include "VekMathSetOfLongs.h"
#include "VekSeamLeap.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/factories/CivilFactories.h"
#include "pelmora/framework/VekFrFOpeInputError.h"

void VekGeodesicPointDirCx8::Run() {
  if (isComputed_) return;
  // Put this way round, the test stops NaN as well. It comes before isComputed_ is set, so a bad
  // length raises again on the next Run.
  if (!(length_ >= 0 && std::isfinite(length_)))
    VekRaiseFrF(VekFrFOpeInputError::InvalidInputValue, "VekGeodesicPointDir");
  result_.reset();
  // Set before the early returns below: a run without a geodesic counts as done, too, until
  // SetLimits.
  isComputed_ = true;

  const VekTolerance& tolerance = VekToleranceOf(factory_);
  VekSurLimits limits = limits_;
  if (limits.IsEmpty()) surface_->GetLimits(limits);
  const VekGeodesicChart chart(*surface_, limits, start_);
  // A start just outside is moved onto the border.
  VekSurParam start = VekBringInside(*surface_, limits, start_);
  double xy[2], low[2], high[2];
  chart.FromParam(start, xy);
  chart.GetDomain(low, high);
  for (int i = 0; i < 2; ++i) {
    // Farther out than one resolution, or with NaN, there is no result. With a low border of 0 and
    // a resolution of 0.001, a start at -0.0005 moves to 0, and one at -0.002 ends the run.
    if (!(xy[i] >= low[i] - tolerance.Resolution() && xy[i] <= high[i] + tolerance.Resolution())) return;
    if (xy[i] < low[i] || xy[i] > high[i]) {
      xy[i] = xy[i] < low[i] ? low[i] : high[i];
      // The path is shot from the parameter, not from xy, so the moved place has to be turned back
      // into one.
      start = chart.ToParam(xy);
    }
  }
  // Errors of single steps add up.
  constexpr double kStepPart = 0.005, kDefaultStep = 1e-5, kDefaultDistance = 0.1;
  // A tolerance of 0.01 allows 0.00005 to a step and, below, 0.005 to the interpolation. Zero
  // counts as unset, like a negative value: both errors then follow from the resolution.
  const VekGeodesicPath::Options options{
      tolerance_ > 0 ? kStepPart * tolerance_ : kDefaultStep * tolerance.Resolution(), safeLastStep_};
  const std::unique_ptr<VekGeodesicPath> path =
      VekGeodesicPath::Shoot(chart, start, direction_, length_, nullptr, options, tolerance, configuration_.Get());
  if (!path) return;
  end_ = path->GetEnd();
  VekMathSetOfPointsND places(1);
  path->GetNodes(places);
  result_ = std::make_unique<VekGeodesicResultCx8>(
      chart, *path, places, tolerance_ > 0 ? tolerance_ / 2 : kDefaultDistance * tolerance.Resolution(), false,
      tolerance, configuration_.Get());
}

void VekGeodesicPointDirCx8::SetLimits(const VekSurLimits* limits) {
  limits_ = limits ? *limits : VekSurLimits();
  isComputed_ = false;
}

void VekGeodesicPointDirCx8::GetEndPoint(VekSurParam& end, VekMathVector& tangent, double& length) const {
  // Without a result the arguments keep their values.
  if (result_) end = end_.param, tangent = end_.tangent, length = end_.length;
}

VekListPtrVekPCurve VekGeodesicPointDirCx8::GetGeodesic() {
  VekMathSetOfLongs diagnostics;
  return GetGeodesicAndDiagnostic(diagnostics);
}

VekListPtrVekPCurve VekGeodesicPointDirCx8::GetGeodesicAndDiagnostic(VekMathSetOfLongs& diagnostics) {
  VekListPtrVekPCurve curves;
  diagnostics.Reset();
  // Without a result both lists stay empty. With one, a diagnostic is added even when no curve
  // came of it, and tells why.
  if (!result_) return curves;
  VekGeodesicResultCx8::Diagnostic diagnostic;
  if (VekPCurve* const curve = result_->CreatePCurve(factory_, diagnostic)) curves.Append(curve);
  diagnostics.AddElement(diagnostic);
  return curves;
}

// --- Factories

VekGeodesic* CreateGeodesicPointDir(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                    const VekSurface* surface, const VekSurParam* start, const VekMathVector* direction,
                                    double length, double tolerance, VekSkillValue skill) {
  const char* const missing = VekIsMissing(surface)   ? "VekSurface"
                              : !start                ? "VekSurParam"
                              : !direction            ? "VekMathVector"
                              : VekIsMissing(factory) ? "VekGeoFactory"
                                                      : nullptr;
  if (missing) VekRaiseFrF(VekFrFOpeInputError::NULLPointer, "VekGeodesic", missing);
  // Held here until the release, so that it is freed if Run throws; after that it belongs to the
  // caller.
  auto geodesic = std::make_unique<VekGeodesicPointDirCx8>(factory, configuration, surface, *start, *direction, length);
  geodesic->SetTolerance(tolerance);
  if (skill == VekSkillRunNow) geodesic->Run();
  return geodesic.release();
}

VekGeodesic* CreateGeodesicPointDir(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                    const VekSurface* surface, const VekSurParam* start, const VekMathVector* direction,
                                    double length, VekSkillValue skill) {
  return CreateGeodesicPointDir(factory, configuration, surface, start, direction, length, -1.0, skill);
}

VekGeodesic* CreateGeodesicPointDir(VekGeoFactory* factory, const VekSurface* surface, const VekSurParam* start,
                                    const VekMathVector* direction, double length, VekSkillValue skill) {
  return CreateGeodesicPointDir(factory, nullptr, surface, start, direction, length, -1.0, skill);
}

VekGeodesic* CreateGeodesicPointDir(VekGeoFactory* factory, const VekSurface* surface, const VekSurParam* start,
                                    const VekMathVector* direction, double length, double tolerance,
                                    VekSkillValue skill) {
  return CreateGeodesicPointDir(factory, nullptr, surface, start, direction, length, tolerance, skill);
}
