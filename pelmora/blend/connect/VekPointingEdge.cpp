#include "VekPointingEdge.h"

#include "VekEdgeCurve.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/DistanceFactories.h"

VekPointingEdge::VekPointingEdge(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                 const VekEdgeCurve* edge, const short* forbidden, const VekBlendSide* supports)
    : edge_(edge), forbidden_{forbidden[0], forbidden[1]}, supports_{supports[0], supports[1]} {
  const VekMathPoint none;
  onEdge_.reset(VekCreateDistanceMin(factory, configuration, none, edge, VekSkillUnrun));
  for (int i = 0; i < 2; ++i) {
    const bool isSeam = i == 1 && supports[0].GetSurface() == supports[1].GetSurface();
    curves_[i] = edge->GetCurveOn(supports[i].GetSurface(), isSeam ? 2 : 1);
    if (curves_[i]) onCurves_[i].reset(VekCreateDistanceMin(factory, configuration, none, curves_[i], VekSkillUnrun));
  }
}

VekPointingEdge::~VekPointingEdge() = default;

double VekPointingEdge::FindNearest(const VekMathPoint& point, double& distance) const {
  onEdge_->SetPoint(point);
  onEdge_->Run();
  distance = onEdge_->GetDistance();
  return onEdge_->GetParam().GetParam();
}

double VekPointingEdge::GetLow() const { return edge_->GetLimits().GetLowParam(); }
double VekPointingEdge::GetHigh() const { return edge_->GetLimits().GetHighParam(); }

void VekPointingEdge::GetContacts(double param, double* uv, VekMathVector2D* directions) const {
  for (int i = 0; i < 2; ++i) {
    VekCrvParam there;
    edge_->GetEquivalentParam(edge_->CreateParam(param), edge_, curves_[i], there);
    VekSurParam place;
    VekMathVector2D direction;
    curves_[i]->EvalUV(there, VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &direction);
    place.GetParams(uv[2 * i], uv[2 * i + 1]);
    if (directions) directions[i] = direction;
  }
}

double VekPointingEdge::GetDistance(int support, const double* uv, double& along) const {
  VekDistanceMinPtCrv& nearest = *onCurves_[support];
  nearest.SetPoint(VekMathPoint() + supports_[support].EvalPoint(uv));
  nearest.Run();
  const VekCrvParam foot = nearest.GetParam();
  along = foot.GetParam();
  VekSurParam place;
  VekMathVector2D direction;
  curves_[support]->EvalUV(foot, VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &direction);
  const double side = (uv[0] - place.GetParamU()) * direction.GetY() - (uv[1] - place.GetParamV()) * direction.GetX();
  return side < 0 ? -nearest.GetDistance() : nearest.GetDistance();
}
