/*
 * Tests a surface within its limits, counts the findings and writes them as text when an output is
 * set. Run clears the count, then compares equations, patch joints, precision and borders, with
 * more tests in advanced mode; each finding goes through Report. The outcome is the count, since
 * Run returns 0 in every case, and GetCheckResult turns it into that many error objects. The
 * function at the end wraps this sequence for VekGeometryChecker. Output and mode must therefore
 * be set before Run.
 */
#include "pelmora/analysis/VekCheckSurface.h"

#include <algorithm>
#include <cmath>

#include "VekCheckSurface_Report.h"
#include "VekFactoryTools.h"
#include "VekGeoObIntError.h"
#include "VekGeometryChecker.h"
#include "VekLocked.h"
#include "VekMathFunctionXY.h"
#include "VekOzmContainer.h"
#include "VekOzmOutput.h"
#include "VekReportIf.h"
#include "VekSurEvalCommand.h"
#include "VekSurEvalLocal.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/framework/VekSwitchInteger.h"

VekCheckSurface::VekCheckSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface)
    : VekGeoOperator(factory), surface_(surface), configuration_(configuration) {
  Initialize();
}
VekCheckSurface::~VekCheckSurface() = default;

// Reads the limits once, at construction; Run does not read them again. Without a surface they
// keep their default value.
void VekCheckSurface::Initialize() {
  count_ = 0;
  if (surface_)
    surface_->GetLimits(limits_);
  else
    VekOzmnull();
}

void VekCheckSurface::SetConsoleOutput() { out_ = &VekOzmOutput::GetOut(); }

int VekCheckSurface::Run() {
  count_ = 0;
  // This exit leaves the count at 0, so a missing factory or surface is not among the findings.
  if (VekReportIf(!GetFactory() || !VekIsGiven(surface_))) return 0;
  // Removing the borders made below would remove an implicit surface with them.
  const VekLocked<const VekSurface> locked(surface_);
  VekRequireFinite(*this, "VekSurLimits", limits_);
  // Empty limits are a finding in themselves and end the run, because the other checks need
  // parameters inside the limits.
  if (limits_.IsEmpty()) {
    Report("Empty Limits\n");
    return 0;
  }
  CheckEquations();
  CheckContinuity();
  CheckPrecision();
  CheckBorders();
  if (isAdvanced_) RunAdvanced();
  // The distortion is only written, not counted, and the method dereferences the output without a
  // test of its own.
  if (out_) TellDistortion();
  return 0;
}

// Checks that the coordinate functions agree with the evaluation, and the normal with the derivatives.
void VekCheckSurface::CheckEquations() {
  VekSurParam place;
  // A single sample stands for the whole surface, at 33% of the limits in both directions: with U
  // from 0 to 10 it lies at U = 3.3.
  place.SetParam(0.33, 0.33, limits_);
  const double u = place.GetParamU(), v = place.GetParamV();
  const VekTolerance& tolerance = surface_->GetToleranceObject();
  const VekMathPoint point = surface_->EvalPoint(place);
  // The surface stays locked for as long as the functions obtained from it are in use.
  const VekLocked<const VekSurface> locked(surface_);
  const VekMathFunctionXY* f[3] = {};
  surface_->GetEquation(f[0], f[1], f[2]);
  VekMathPoint byFunctions;
  VekMathVector Su, Sv;
  for (int i = 0; i < 3; ++i) {
    byFunctions[i] = f[i]->Eval(u, v);
    Su[i] = f[i]->EvalFirstDerivX(u, v);
    Sv[i] = f[i]->EvalFirstDerivY(u, v);
  }
  const double gap = point.DistanceTo(byFunctions);
  if (gap > tolerance.Epsg())
    Report("Evaluation of surface and equation are not coherent around point: (", u, ", ", v, "), gap is ", gap, "\n");

  VekMathVector cross = Su ^ Sv, normal(1, 0, 0);
  // Where the derivatives are parallel or vanish, their cross product has no usable direction, so
  // the normal is not compared and nothing is divided by a length near zero.
  if (cross.SquareNorm() <= tolerance.RelativeEpsilon()) return;
  cross.Normalize();
  surface_->EvalNormal(place, normal);
  // For unit vectors a small angle nearly equals the length of their difference, so squares can be
  // compared: 0.01 radians gives about 0.0001. Opposite normals give 4, so the orientation is
  // checked as well.
  if ((normal - cross).SquareNorm() > tolerance.SquareAngleEpsilon())
    Report("EvalNormal of surface and DU^DV are not coherent around point: (", u, ",", v, ").\nEvalNormal : ", normal,
           "\nDU^DV      : ", cross, "\n");
}

// Checks that neighbouring patches agree on their common border.
void VekCheckSurface::CheckContinuity() {
  // The switch is read on the first call and kept for the rest of the process.
  static const bool isSwitchedOff = VekSwitchInteger("VekDiscontinuitiesUncheck") != 0;
  if (isSwitchedOff) return;
  double u0, v0, u1, v1;
  int i0, j0, i1, j1;
  limits_.GetLocalExtremities(u0, v0, u1, v1, i0, j0, i1, j1);
  const VekTolerance& tolerance = surface_->GetToleranceObject();
  // Surfaces that were made to be smooth to the first derivative only.
  const bool checksSecond = !surface_->IsATypeOf(VekOffsetSurfaceType) && !VekOzmC1ModelerIsActive(GetFactory());
  // The titles follow the order of Corner::d, since one index k picks both the derivative and its
  // title.
  static constexpr const char* kTitles[] = {
      "C1 continuity problem along DU between patch (", "C1 continuity problem along DV between patch (",
      "C2 continuity problem along DU2 between patch (", "C2 continuity problem along DUV between patch (",
      "C2 continuity problem along DV2 between patch ("};
  struct Corner {
    VekMathPoint point;
    VekMathVector d[5];
  };
  VisitPatches([&](int i, int j) {
    const VekSurLimits patch = surface_->GetPatchLimits(i, j);
    if (patch.IsEmpty()) return;
    // The parameter stays at the high corner of patch (i, j) while AttachTo chooses which patch
    // evaluates it. Differences between the results are thus jumps at the joint, not the effect of
    // a move.
    const auto eval = [&](int a, int b) {
      VekSurParam place = patch.GetHigh();
      place.AttachTo(i + a, j + b);
      VekSurEvalLocal local;
      surface_->Eval(
          place, VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv | VekSurEvalCommand::EvalSecondDeriv,
          local);
      Corner corner;
      local.GetPoint(corner.point);
      local.GetFirstDeriv(corner.d[0], corner.d[1]);
      local.GetSecondDeriv(corner.d[2], corner.d[3], corner.d[4]);
      return corner;
    };
    const Corner own = eval(0, 0);
    // A patch is compared with its next neighbours in U, in V and across the corner. At the last
    // index of a direction that step is left out, so the last patch in U is compared only along V,
    // and the very last one with none.
    for (int a = 0; a <= (i < i1 ? 1 : 0); ++a)
      for (int b = 0; b <= (j < j1 ? 1 : 0); ++b) {
        if (a == 0 && b == 0) continue;
        const Corner other = eval(a, b);
        const auto report = [&](const char* title, double delta) {
          Report(title, i, ", ", j, ") and (", i + a, ", ", j + b, ")\nDelta is : ", delta, "\n");
        };
        const double gap = own.point.DistanceTo(other.point);
        if (gap > tolerance.Epsg()) report("C0 continuity problem between patch (", gap);
        for (int k = 0; k < (checksSecond ? 5 : 2); ++k) {
          const double delta = (own.d[k] - other.d[k]).Norm();
          // Long derivatives, of surfaces with small parameters, carry rounding errors of their own.
          constexpr double kRounding = 1e-9;
          // Index 0 and 1 are first derivatives, the rest second ones. With a first derivative of
          // length 1e5 the rounding share is 1e-4, which outweighs 1e-6, so a jump of 5e-5 passes.
          const double allowed = k < 2 ? 1e-6 : 1e-6 / tolerance.Scale();
          if (delta > std::max(allowed, kRounding * own.d[k].Norm())) report(kTitles[k], delta);
        }
      }
  });
}

// Checks that tiny steps move the point no farther than the derivatives predict.
void VekCheckSurface::CheckPrecision() {
  const VekTolerance& tolerance = surface_->GetToleranceObject();
  VisitPatches([&](int i, int j) {
    const VekSurLimits patch = surface_->GetPatchLimits(i, j);
    if (patch.IsEmpty()) return;
    const double high[2] = {patch.GetHigh().GetParamU(), patch.GetHigh().GetParamV()};
    // Adding the scale keeps the step above zero when the parameter is 0, and the parameter's own
    // size keeps the step from being lost in rounding.
    const double steps[2] = {(std::fabs(high[0]) + tolerance.Scale()) * tolerance.RelativeEpsilon(),
                             (std::fabs(high[1]) + tolerance.Scale()) * tolerance.RelativeEpsilon()};
    const auto place = [&](int a, int b) {
      // The steps go from the high corner into the patch, and the attachment keeps the neighbour
      // from evaluating the corner itself.
      VekSurParam param = surface_->CreateParam(high[0] - a * steps[0], high[1] - b * steps[1]);
      param.AttachTo(i, j);
      return param;
    };
    const VekMathPoint corner = surface_->EvalPoint(place(0, 0));
    double square = 0;
    for (const auto& [a, b] : {std::pair(1, 0), std::pair(0, 1), std::pair(1, 1)})
      square = std::max(square, corner.SquareDistanceTo(surface_->EvalPoint(place(a, b))));
    if (square <= tolerance.SquareEpsg()) return;
    VekMathVector Su, Sv;
    surface_->EvalFirstDeriv(place(0, 0), Su, Sv);
    // These are squared lengths, so the factor 1e-6 means that the point moved over 1000 times
    // farther than the derivatives predict. Moves within the tolerance have already left above.
    if (Su.SquareNorm() * steps[0] * steps[0] + Sv.SquareNorm() * steps[1] * steps[1] < square * 1e-6)
      Report("Imprecise surface, SquareDist = ", square, "\n");
  });
}

void VekCheckSurface::TellDistortion() const {
  // The levels go from worst to mildest and the first one exceeded ends the search. A speed of 200
  // passes SEVERE, whose upper bound is 1000, and is told as STRONG, whose bound is 100.
  static constexpr struct {
    double least, most;
    const char* title;
  } kLevels[] = {{0.001, 1000, "SEVERE"}, {0.01, 100, "STRONG"}, {0.1, 10, "MODERATE"}};
  bool isFirst = true;
  VisitPatches([&](int i, int j) {
    VekSurLimits patch = surface_->GetPatchLimits(i, j);
    // A nonzero result means that the patch has no part inside the limits, so it has no middle to
    // evaluate.
    if (patch.IsEmpty() || patch.SetToIntersection(limits_) != 0) return;
    VekSurParam middle;
    middle.SetParam(0.5, 0.5, patch);
    VekMathVector Su, Sv;
    surface_->EvalFirstDeriv(middle, Su, Sv);
    const double speeds[2] = {Su.Norm(), Sv.Norm()};
    for (const auto& level : kLevels) {
      if (std::min(speeds[0], speeds[1]) >= level.least && std::max(speeds[0], speeds[1]) <= level.most) continue;
      if (isFirst) *out_ << "\nWARNING : + SURFACE Distorted\n";
      isFirst = false;
      *out_ << level.title << " ParamDistortion at parameter (U,V) = (" << middle.GetParamU() << ", "
            << middle.GetParamV() << ")\n";
      // The bounds are those of the mildest level, so whichever level was exceeded, the speed that
      // caused it is shown.
      const bool marks[2] = {speeds[0] < 0.1 || speeds[0] > 10, speeds[1] < 0.1 || speeds[1] > 10};
      if (marks[0]) *out_ << "Norm of tangent in U direction: " << speeds[0];
      if (marks[1]) *out_ << (marks[0] ? ", in V direction: " : "Norm of tangent in V direction: ") << speeds[1];
      *out_ << "\n";
      return;
    }
  });
}

// The caller owns the array and the errors in it, and gets null for a count of 0. The errors are
// all alike: what each finding was is told only by the text output.
VekError** VekCheckSurface::GetCheckResult(int& count) const {
  count = count_;
  if (count < 1) return nullptr;
  auto** const errors = new VekError*[count];
  std::generate(errors, errors + count, [] { return new VekGeoObIntError(13, "GeoObIntBadGeometry"); });
  return errors;
}

VekCheckSurface* VekCreateCheckSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekSurface* surface) {
  if (VekReportMissing(factory, surface)) return nullptr;
  return new VekCheckSurface(factory, configuration, const_cast<VekSurface*>(surface));
}

// Called by packs of geometry.
static VekGeometryChecker::Findings Check(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                          VekSurface* surface, VekOzmOutput& out, bool advanced) {
  VekCheckSurface check(factory, configuration, surface);
  check.SetOutput(out);
  if (advanced) check.SetAdvancedMode();
  check.Run();
  int count;
  VekError** const errors = check.GetCheckResult(count);
  // Flush takes the errors one by one; the array is freed apart from them, and delete[] accepts
  // the null of an empty result.
  for (int i = 0; i < count; ++i) Flush(errors[i]);
  delete[] errors;
  return {count, 0};
}
// The checker is built during static initialization, with the cast settling which function type
// Check is passed as.
static const VekGeometryChecker checker(static_cast<VekGeometryChecker::CheckSurface>(&Check));
