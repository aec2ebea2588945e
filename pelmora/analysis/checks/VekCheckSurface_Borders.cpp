// Borders that cross, borders that are no sound curves, boxes that are too small, and twists.

#include <memory>

#include "VekCartesianPoint.h"
#include "VekCheckSurface_Report.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekGuard.h"
#include "VekMathBox.h"
#include "VekSurface.h"
#include "VekTemporary.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekCheckCurve.h"
#include "pelmora/extension/VekTwistAnalysis.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"

using Border = VekTemporaryWithParts<VekCurve>;

// Makes a line of constant U for kind 1 or of constant V for kind 2, trimmed to the checked
// limits. Both a throw and a null from the surface come back as null, so callers must test the
// result. The curve is made in the implicit factory and is the caller's to remove, which Border
// takes care of here.
VekCurve* VekCheckSurface::CreateBorder(int kind, const VekSurParam& through) const {
  VekCurve* border = nullptr;
  const bool isDone =
      VekTry([&] { border = surface_->CreateIsoParametricCurve(kind, through, GetFactory()->GetImplicitFactory()); });
  if (!isDone || !border) return nullptr;
  VekCrvLimits checked;
  // The curve has its own parameter, so the checked limits of the surface are first translated to
  // it. When they share nothing with the curve's maximum limits, the curve keeps the limits it
  // came with.
  border->GetLimits().GetEquivalentLimits(surface_->GetLimits(), limits_, static_cast<VekIsoParameter>(kind), checked);
  if (checked.SetToIntersection(border->GetMaxLimits()) == 0) border->SetLimits(checked);
  return border;
}

void VekCheckSurface::CheckBorders() {
  const VekSurParam &low = limits_.GetLow(), &high = limits_.GetHigh();
  VekSurParam middle;
  middle.SetParam(0.5, 0.5, limits_);
  // The two borders of a closed surface are one line, so the second one is replaced by the line in the middle.
  const Border u[2] = {Border(CreateBorder(1, low)), Border(CreateBorder(1, surface_->IsClosedU() ? middle : high))};
  const Border v[2] = {Border(CreateBorder(2, low)), Border(CreateBorder(2, surface_->IsClosedV() ? middle : high))};
  // One missing border in each direction means that two neighbouring sides are missing. A gap in
  // one direction alone is accepted, and the loops below pass over the null borders.
  if ((!u[0] || !u[1]) && (!v[0] || !v[1])) {
    Report("\nLength too small for two consecutive edges of surface of Tag : ", surface_->GetPersistentTag(), "\n");
  }
  VekGeoFactory* const factory = GetFactory()->GetImplicitFactory();
  const auto intersect = [&](VekCurve* a, VekCurve* b) {
    std::unique_ptr<VekIntersectionCrvCrv> meeting(
        VekCreateIntersection(factory, configuration_.Get(), a, b, VekSkillUnrun));
    // The operator is created unrun so that this setting is in place before Run.
    meeting->Force3DCompute(true);
    // A throw is caught and counted here, so that the remaining pairs of borders are still
    // examined.
    if (!VekTry([&] { meeting->Run(); }))  // its error is a finding
      Report("\nSurface of Tag : ", surface_->GetPersistentTag(), " KO, fatal error on self-intersection check\n");
    return meeting;
  };
  const auto reportCrossing = [&] {
    Report("\nSurface ", VekGeoOpDebug::StringForID(surface_), " is self-intersecting\n");
  };
  const double resolution = GetFactory()->GetResolution();
  // Tells whether the point lies within the resolution of either end of the curve, measured in
  // space rather than in parameters.
  const auto isAtEnd = [&](const VekCurve& curve, const VekMathPoint& point) {
    return point.DistanceTo(curve.EvalPoint(curve.GetStartLimit())) <= resolution ||
           point.DistanceTo(curve.EvalPoint(curve.GetEndLimit())) <= resolution;
  };
  // Neighbours share one corner, where closed ones meet with both ends.
  for (const Border& a : u)
    for (const Border& b : v) {
      if (!a || !b) continue;
      const auto meeting = intersect(a.get(), b.get());
      VekMathPoint first;
      int count = 0;
      // The count rises only for points away from the first one, so repeated hits on one corner
      // count once. Points P, P and Q give counts of 1, 1 and 2, and the 2 is reported as a
      // crossing, once for the pair.
      for (meeting->BeginningPoint(); meeting->NextPoint();) {
        const VekMathPoint point = a->EvalPoint(meeting->GetCurveParam(a.get()));
        if (count == 0) first = point;
        if (count == 0 || point.DistanceTo(first) > resolution) ++count;
      }
      if (count > 1) reportCrossing();
    }
  // Opposite borders may only meet at their ends, where the border between them has shrunk to a point.
  for (const Border* const pair : {u, v}) {
    if (!pair[0] || !pair[1]) continue;
    const auto meeting = intersect(pair[0].get(), pair[1].get());
    for (meeting->BeginningPoint(); meeting->NextPoint();) {
      const VekMathPoint point = pair[0]->EvalPoint(meeting->GetCurveParam(pair[0].get()));
      // The point must be an end of both curves: an end of one that touches the inside of the
      // other is a crossing too. Each such point is a finding of its own.
      if (!isAtEnd(*pair[0], point) || !isAtEnd(*pair[1], point)) reportCrossing();
    }
  }
}

void VekCheckSurface::RunAdvanced() {
  CheckBorderCurves();
  CheckBoxes();
  // Twists are written but not counted, so without an output the analysis is not run at all.
  if (out_) TellTwists();
}

void VekCheckSurface::CheckBorderCurves() {
  const double resolution = GetFactory()->GetResolution();
  // All four borders are made anew, including the second one of a closed surface, which
  // CheckBorders replaces by the middle line.
  for (const int kind : {1, 2})
    for (const VekSurParam* const corner : {&limits_.GetLow(), &limits_.GetHigh()}) {
      const Border border(CreateBorder(kind, *corner));
      if (!border) continue;
      const VekCrvLimits limits = border->GetLimits();
      if (VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), limits.GetLow(), limits.GetHigh(),
                                       border.get(), resolution, 0))
        continue;
      // The curve check writes its own details to the same output, yet however many errors it has,
      // they add one finding to the surface.
      VekCheckCurve check(GetFactory(), configuration_.Get(), border.get());
      if (out_) check.SetOutput(*out_);
      check.SetAdvancedMode();
      check.Run();
      if (check.GetNumberOfErrors() > 0)
        Report("+ Surface INVALID > Isopar ",
               kind == 1 ? "U=" : "V=", kind == 1 ? corner->GetParamU() : corner->GetParamV(), " is NOT VALID\n");
    }
}

void VekCheckSurface::CheckBoxes() {
  const double resolution = GetFactory()->GetResolution(), epsilon = surface_->GetToleranceObject().Epsg();
  const double scale = surface_->GetToleranceObject().Scale();
  // This is compared with a squared distance from the origin, so a model size of 1000 gives about
  // 1414214, a distance of some 1189. Samples farther out are not judged.
  const double reach = 1.4142135623730951 * GetFactory()->GetModelSize() * GetFactory()->GetModelSize();
  // Calls visit(place, point, isError) for the samples of the limits outside the box; false ends a row.
  const auto findOutside = [&](const VekSurLimits& limits, const VekMathBox& box, const auto& visit) {
    // The samples form a grid of 10 by 10, at ratios from 0 to 0.9 of the limits in each
    // direction.
    for (int i = 0; i < 10; ++i)
      for (int j = 0; j < 10; ++j) {
        VekSurParam place;
        place.SetParam(0.1 * i, 0.1 * j, limits);
        const VekMathPoint point = surface_->EvalPoint(place);
        // Two tolerances grade the result. If epsilon were 0.0001 and the resolution 0.001, a
        // point 0.0005 outside the box would be a warning and one 0.002 outside an error.
        if (point.SquareDistanceTo(VekMathPoint()) >= reach || box.IsContaining(point, epsilon)) continue;
        if (!visit(place, point, !box.IsContaining(point, resolution))) break;
      }
  };
  VekMathBox box = surface_->GetBoundingBox(limits_);
  findOutside(limits_, box, [&](const VekSurParam& place, const VekMathPoint&, bool isError) {
    const char* const limit = isError ? "Resolution" : "VekEpsg";
    Report(isError ? "\nERROR" : "\nWARNING", " : + SURFACE INVALID > BoundingBox3DTooSmall at ", limit,
           "\n\nParameter U=", place.GetParamU(), ", V=", place.GetParamV(), " is not  in BoundingBox3D at ", limit,
           "\n");
    // With an output, a row ends at its first finding, which keeps the text to 10 messages.
    // Without one every sample outside counts, up to 100, so the count depends on the output.
    return !out_;
  });
  VisitPatches([&](int i, int j) {
    VekSurLimits patch = surface_->GetPatchLimits(i, j);
    if (patch.IsEmpty() || patch.SetToIntersection(limits_) != 0) return;
    // The box of the whole surface is no longer needed, so its variable is refilled for each patch
    // before the samples are compared with it.
    surface_->GetPatchBox(i, j, box);
    findOutside(patch, box, [&, i, j](const VekSurParam&, const VekMathPoint& point, bool isError) {
      double b[6];
      box.GetLimits(b);
      VekMathBox shown;
      // Point and box are both divided by the scale, so the two can be compared in the text.
      shown.SetExtremities(b[0] / scale, b[1] / scale, b[2] / scale, b[3] / scale, b[4] / scale, b[5] / scale);
      Report(isError ? "ERROR " : "WARNING ", " Surface ", surface_->GetPersistentTag(), "  type =", surface_->IsA(),
             ": Patch U =", i, ", V =", j, " BoundingBox3DTooSmall at ", isError ? "Resolution " : "VekEpsg ",
             " point(scaled) ", VekMathPoint(point[0] / scale, point[1] / scale, point[2] / scale),
             " not in Box(scaled) ", shown, "\n");
      return true;
    });
  });
}

void VekCheckSurface::TellTwists() const {
  const std::unique_ptr<VekTwistAnalysis> twists(
      VekCreateTwistAnalysis(GetFactory(), configuration_.Get(), surface_, limits_));
  // The threshold is the curvature of a circle with the resolution as its radius: 0.001 gives
  // 1000. It must be set before Run.
  twists->SetCurvatureThreshold(1 / GetFactory()->GetResolution());
  twists->SetSearchAllTwist(true);
  twists->Run();
  if (!twists->IsTwisted()) return;
  bool filled;
  VekRawColldouble uv;
  twists->GetTwistUVs(filled, uv);
  // The former precision is kept and restored at the end, because the output belongs to the
  // caller.
  const int precision = out_->SetPrecision(12);
  // The list starts at 1 and holds U and V in turn: with 4 values, i takes 1 and 3 and prints two
  // twists.
  for (int i = 1; i < uv.Size(); i += 2)
    *out_ << "WARNING : twist detected by VekTwistAnalysis at U = " << uv[i] << " V = " << uv[i + 1] << "\n";
  out_->SetPrecision(precision);
}
