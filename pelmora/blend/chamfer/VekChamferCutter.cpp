#include "VekChamferCutter.h"

#include <cmath>

#include "VekBlendLayout.h"
#include "VekConnectInterpol.h"
#include "VekGeoFactory.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekSplineCurve.h"
#include "VekSurface.h"
#include "VekTemporary.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

// Where a contact passes through the other support, by the arc's parameter. One that just touches it needs no section
// there, and may have none: a ball that fits both touches these in more than one place.
std::vector<double> VekChamferCutter::FindCrossings(const VekBlendArc& arc, int contact) const {
  const int point = computer_.GetLayout().contacts[contact].point;
  const VekTemporary<VekSplineCurve> curve(factory_->GetImplicitFactory()->CreateSpline(
      arc.params, arc.points, arc.d1, arc.d2, point, point + 1, point + 2));
  const VekSurface* const other = computer_.GetSides()[1 - contact].GetSurface();
  const std::unique_ptr<VekIntersectionCrvSur> meeting(
      VekCreateIntersection(factory_, configuration_, curve.get(), other, VekSkillRunNow));
  std::vector<double> places;
  constexpr double kTouching = 1e-3;  // sine
  for (meeting->BeginningPoint(); meeting->NextPoint();) {
    const VekCrvParam at = meeting->GetCurveParam();
    const VekMathVector way = curve->EvalFirstDeriv(at);
    VekMathVector normal;
    if (!other->EvalNormal(meeting->GetSurfaceParam(), normal) || std::fabs(way * normal) > kTouching * way.Norm())
      places.push_back(at.GetParam());
  }
  return places;
}

void VekChamferCutter::FinishArcs() {
  if (GetOzmLevel(configuration_, "VekChamferCutterSurSur::Run") <
      VekOzmVersionLevel_ChamferCutter_InsertSupportIntSolution)
    return;
  const std::unique_ptr<VekConnectInterpol> sections = CreateInterpolator();
  // A contact that arrives at the other support where the chamfer ends may seem to pass through it a little before.
  constexpr double kApart = 10;  // resolutions
  const double slack = kApart * factory_->GetResolution();
  for (VekBlendArc& arc : arcs_)
    for (const int contact : {0, 1})
      for (const double place : FindCrossings(arc, contact)) {
        int row = arc.GetInterval(place);
        if (place - arc.GetParam(row) > slack && arc.GetParam(row + 1) - place > slack &&
            sections->AddPointAtParam(row, place - arc.GetParam(row), arc.params, arc.points, arc.d1, arc.d2))
          arc.initRow += arc.initRow >= row;
      }
}
