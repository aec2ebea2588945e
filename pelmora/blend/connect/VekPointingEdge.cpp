/*
 * Measures points and contacts against the edge between two supports, by nearest-point
 * computations on the edge and on its curve on each support. These are created once without being
 * run; a query sets its point, runs one and reads the result. Queries therefore share state
 * although they are const, and two at a time on one object would disturb each other.
 */
#include "VekPointingEdge.h"

#include "VekBisect.h"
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
    // When both supports are one surface the edge is a seam with two curves on it, and the second
    // support takes the second. Where a curve is null, no computation is made for it.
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
double VekPointingEdge::GetParamScale() const { return VekBlendSide(edge_).WithLengths().GetParamScale(); }

void VekPointingEdge::GetContacts(double param, double* uv, VekMathVector2D* directions) const {
  for (int i = 0; i < 2; ++i) {
    VekCrvParam there;
    // The support's curve may have another parameter than the edge at the same place.
    edge_->GetEquivalentParam(edge_->CreateParam(param), edge_, curves_[i], there);
    VekSurParam place;
    VekMathVector2D direction;
    curves_[i]->EvalUV(there, VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &direction);
    place.GetParams(uv[2 * i], uv[2 * i + 1]);
    if (directions) directions[i] = direction;
  }
}

bool VekPointingEdge::FindTurn(double from, double to, double& turn) const {
  constexpr int kSteps = 64;
  // The angle between the normals, about the edge.
  const auto opening = [&](double param) {
    double uv[4];
    GetContacts(param, uv);
    VekMathVector normals[2];
    for (int i = 0; i < 2; ++i) {
      const VekBlendContact contact = supports_[i].Eval(uv + 2 * i, false);
      normals[i] = contact.N * supports_[i].GetSide();
    }
    // Zero where the normals are parallel; the sign tells to which side the supports open.
    return (normals[0] ^ normals[1]) * edge_->EvalFirstDeriv(edge_->CreateParam(param));
  };
  const double start = opening(from);
  const auto isBefore = [&](double param) { return opening(param) * start > 0; };
  double low = from;
  // Walking from `from` finds the nearest change first. From 0 to 32 a step is 0.5: if the sign is
  // lost at 5, the bisection runs between 4.5 and 5. `to` may also lie below `from`.
  for (int k = 1; k <= kSteps; ++k) {
    const double high = from + (to - from) * k / kSteps;
    if (!isBefore(high)) {
      turn = VekBisect(low, high, isBefore).outside;
      return true;
    }
    low = high;
  }
  return false;
}

double VekPointingEdge::GetDistance(int support, const double* uv, double& along) const {
  VekDistanceMinPtCrv& nearest = *onCurves_[support];
  const VekMathPoint contact = VekMathPoint() + supports_[support].EvalPoint(uv);
  nearest.SetPoint(contact);
  nearest.Run();
  const VekCrvParam foot = nearest.GetParam();
  along = foot.GetParam();
  // Compared in space, because in the parameters the seam of a closed support may run between both.
  const VekSurParam place = curves_[support]->GetSurParam(foot);
  const double at[2] = {place.GetParamU(), place.GetParamV()};
  const VekBlendContact beside = supports_[support].Eval(at, false);
  // With Pu along x, Pv along y and the curve running along x, a contact at y = -1 gives (-y ^ x)
  // * z = 1: positive, on the right. The bare product of Pu and Pv is used, so the blend's side
  // has no influence.
  const double side = ((contact - curves_[support]->EvalPoint(foot)) ^ curves_[support]->EvalFirstDeriv(foot)) *
                      (beside.Pu ^ beside.Pv);
  return side < 0 ? -nearest.GetDistance() : nearest.GetDistance();
}
