#include "VekConnectCanonicalSurSurCx2.h"

#include <algorithm>

#include "VekBlendSide.h"
#include "VekConnectCanonicalPlnCylCx2.h"
#include "VekConnectCanonicalPlnPlnCx2.h"
#include "VekConnectComputer.h"
#include "VekConstantFilletInit.h"
#include "VekConstantFilletInitPlnPln.h"
#include "VekGeoFactory.h"
#include "VekIPGMConnectTool.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/framework/VekSwitchInteger.h"

static const bool areSuppressed = VekSwitchInteger("SuppressCanonics") != 0;

VekConnectSurSurCx2* VekConnectSurSurCx2::Create(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekSurface* surface1, int side1, VekSurface* surface2, int side2,
                                                 VekIPGMConnectTool* tool, bool genericOnly) {
  const int level = GetOzmLevel(configuration, "Canonical_Plane_Plane_Fillet");
  const auto* const behind = static_cast<const VekConnectTool*>(VekOzmItfProtectedServices::GetHandledObject(tool));
  if (!genericOnly && !areSuppressed && behind && behind->GetType() == VekConstantFilletToolType) {
    if (level >= VekOzmVersionLevel_Canonical_Plane_Plane_Fillet &&
        VekConstantFilletInitPlnPln::IsPossible(*surface1, *surface2))
      return new VekConnectCanonicalPlnPlnCx2(factory, configuration, surface1, side1, surface2, side2, tool);
    if (level >= VekOzmVersionLevel_Canonical_Plane_Cylinder_Fillet && behind->GetSectionType() == 0 &&
        VekConnectCanonicalPlnCylCx2::IsPossible(*surface1, *surface2,
                                                 level >= VekOzmVersionLevel_CanonicalConnect_PlnCylWithSphereResult))
      return new VekConnectCanonicalPlnCylCx2(factory, configuration, surface1, side1, surface2, side2, tool);
  }
  return new VekConnectSurSurCx2(factory, configuration, surface1, side1, surface2, side2, tool);
}

VekConnectComputer* VekConnectCanonicalSurSurCx2::CreateComputer() {
  if (!VekConnectSurSurCx2::CreateComputer()) return nullptr;
  computer_->SetExactTrack(ComputeTrack());
  return computer_.get();
}

bool VekConnectCanonicalSurSurCx2::ReportInit(VekGeometry* on, int support, double* point, double& param,
                                              uchar& unmoved, const VekCrvLimits* limits) {
  const auto* const curve = dynamic_cast<const VekPCurve*>(on);
  if (!curve || !point) {
    VekOzmnull();
    return false;
  }
  const int free = support == 0 ? 1 : 0, fixed = 1 - free;
  const VekBlendSide freeSide(supports_[free]), fixedSide(supports_[fixed]);
  const VekCrvLimits stretch = limits ? *limits : curve->GetLimits();
  const VekSurLimits freeLimits = supports_[free].GetSurLimits(), fixedLimits = supports_[fixed].GetSurLimits();
  VekConstantFilletInit finder(configuration_.Get(), freeSide, freeLimits, fixedSide, GetDistance());
  VekSupportLine line{nullptr, nullptr, stretch.GetLowParam(), stretch.GetHighParam()};
  curve->GetEquationUV(line.u, line.v);
  finder.SetLine(line);
  double uvw[3] = {point[2 * free], point[2 * free + 1], param};
  if (!finder.Reconverge(uvw)) return false;

  const double resolution = GetFactory()->GetResolution(), slack = GetFactory()->GetToleranceObject().Epsg();
  const auto hasMoved = [=](const VekMathVector& way) { return way.SquareNorm() >= resolution * resolution; };
  unmoved = !hasMoved(freeSide.EvalPoint(uvw) - freeSide.EvalPoint(point + 2 * free)) &&
            !hasMoved(curve->EvalPoint(curve->CreateParam(uvw[2])) - curve->EvalPoint(curve->CreateParam(param)));
  VekSurParam place;
  curve->GetSurParam(curve->CreateParam(uvw[2]), place);
  place.GetParams(point[2 * fixed], point[2 * fixed + 1]);
  std::copy_n(uvw, 2, point + 2 * free);
  param = uvw[2];
  if (!fixedLimits.IsContaining(place, slack) ||
      !freeLimits.IsContaining(supports_[free].surface->CreateParam(uvw[0], uvw[1]), slack))
    return false;
  VekMathSetOfPointsND start(4);
  start.AddPoint(point);
  SetStartingPoints(&start, VekIntersectionSignUnknown, false);
  return true;
}

double VekConnectCanonicalSurSurCx2::GetDistance() const {
  return static_cast<const VekConstantFilletTool*>(tool_)->GetRadius();
}
