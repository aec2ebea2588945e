/*
 * Fills in what VekFilletComputer leaves open for a ball of one radius that rolls between two
 * surfaces: the equation to march, ways to find starts, and tests for places where the ball gets
 * stuck or a fillet would add nothing. A point x holds (u, v) on the first support, then (u, v) on
 * the second, so support i begins at x + 2 * i. Planes that meet have an equation and starts of
 * their own, both chosen by areMeetingPlanes_.
 */
#include "VekConstantFillet.h"

#include <cmath>

#include "VekArcInterpol.h"
#include "VekConnectInit.h"
#include "VekConnectSingularity.h"
#include "VekConnectSupport.h"
#include "VekConstantFilletEquation.h"
#include "VekConstantFilletEquationPlnPln.h"
#include "VekConstantFilletInit.h"
#include "VekConstantFilletInitPlnPln.h"
#include "VekFilletSurface.h"
#include "VekHoldsBetween.h"
#include "VekMProcRelationOzmConstantFilletInit.h"
#include "VekOzmStream.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConstantFilletTool.h"

// The base takes a radius for each support and gets the same one twice. The tool is cast without a
// check, so it must be a VekConstantFilletTool.
VekConstantFillet::VekConstantFillet(const VekBlendInput& input)
    : VekFilletComputer(VekArcInterpol::kSurSur, input,
                        static_cast<const VekConstantFilletTool*>(input.tool)->GetRadius(),
                        static_cast<const VekConstantFilletTool*>(input.tool)->GetRadius()),
      radius_(radii_[0]) {}

void VekConstantFillet::PrepareStreamInput(VekListPtrVekGeometry& objects, VekOzmStream& stream) const {
  const auto& tool = static_cast<const VekConstantFilletTool&>(*tool_);
  stream.WriteDouble(radius_);
  stream.WriteDouble(tool.GetConicParameter());
  stream.WriteLong(tool.GetSectionType());
  VekFilletComputer::PrepareStreamInput(objects, stream);
}

std::unique_ptr<VekConnectEquation> VekConstantFillet::CreateEquation(double part) const {
  const double radius = part * radius_;
  const int sides[2] = {supports_[0].orientation, supports_[1].orientation};
  if (areMeetingPlanes_)
    return std::make_unique<VekConstantFilletEquationPlnPln>(configuration_, surfaces_[0], sides[0], surfaces_[1],
                                                             sides[1], radius, radius, tolerance_);
  return std::make_unique<VekConstantFilletEquation>(configuration_, sides_.begin(), radius, tolerance_);
}

std::unique_ptr<VekConnectInit> VekConstantFillet::CreateBorderInit(int free, const VekSurLimits& limits) const {
  return std::make_unique<VekConstantFilletInit>(configuration_, sides_[free], limits, sides_[1 - free], radius_,
                                                 radius_);
}

bool VekConstantFillet::ComputeDirectInit(const VekSurLimits* limits, VekMathSetOfPointsND& starts) const {
  if (areMeetingPlanes_)
    VekConstantFilletInitPlnPln(sides_[0], sides_[1], radius_, radius_).ComputeInit(limits, starts);
  // True says that this way applies, even if it found no start; false leaves `starts` untouched.
  return areMeetingPlanes_;
}

bool VekConstantFillet::ComputeInitInTasks(const VekSurLimits* limits, const BorderTest& mayHoldStart,
                                           VekMathSetOfPointsND& places) const {
  // The tasks know the surfaces only: beside the shapes that these were meant to be, no march could begin exactly.
  if (supports_[0].meant || supports_[1].meant) return false;
  VekMProcRelationOzmConstantFilletInit tasks("VekMProcRelationOzmConstantFilletInit", "VekPelmora", factory_,
                                              surfaces_[0], limits[0], supports_[0].orientation, surfaces_[1],
                                              limits[1], supports_[1].orientation, radius_);
  tasks.SetSoftwareConfiguration(configuration_);
  tasks.SetBorderTest(mayHoldStart);
  return tasks.Run() == 0 && tasks.GetResults(places);
}

bool VekConstantFillet::MayBlockBall() const {
  // One support that cannot stop the ball settles the answer. Intervals 0 and 1 of the domain
  // belong to the first support, 2 and 3 to the second.
  for (int i = 0; i < 2; ++i)
    if (!VekConnectSingularity::MayBlock(sides_[i], radius_, domain_.GetInterval(2 * i),
                                         domain_.GetInterval(2 * i + 1)))
      return false;
  return true;
}

bool VekConstantFillet::IsAlmostBlocked(const double* x) const {
  constexpr double kAlmost = 0.01;  // of the curvature
  for (int i = 0; i < 2; ++i) {
    const VekBlendContact contact = sides_[i].Eval(x + 2 * i, true);
    const auto bendsLikeBall = [&](const VekMathVector& speed, const VekMathVector& turn) {
      // The curvature along `speed` times the radius, 1 where the surface bends like the ball. On
      // a sphere of radius 10 with outward normal and side -1, a ball of radius 9.95 gives 0.995
      // and passes, as 0.005 < 0.00995; radius 9 gives 0.9 and fails, and so does a plane with 0.
      const double bend = -sides_[i].GetSide() * radius_ * (turn * speed) / speed.SquareNorm();
      return std::fabs(bend - 1) < kAlmost * std::fabs(bend);
    };
    if (!bendsLikeBall(contact.Pu, contact.Nu) && !bendsLikeBall(contact.Pv, contact.Nv)) return false;
  }
  return IsSolution(x);
}

std::unique_ptr<VekConnectEquation> VekConstantFillet::CreateBlockedEquation(const double* x,
                                                                             VekMathSetOfPointsND& starts,
                                                                             bool mayMove) const {
  auto blocked =
      std::make_unique<VekConnectSingularity>(configuration_, sides_[0], sides_[1], radius_, domain_, tolerance_);
  if (!blocked->Start(x, mayMove)) return nullptr;
  blocked->FindStarts(starts);
  return blocked;
}

// Whether the support follows the ball from one contact to the other.
bool VekConstantFillet::IsArcOnSupport(const double* x, int support) const {
  constexpr double kSameCurvature = 0.01;
  const VekBlendContact c = sides_[support].Eval(x + 2 * support, true);
  const VekMathVector arm = c.N * (-sides_[support].GetSide() * radius_), centre = c.P - arm;
  const VekMathVector other = sides_[1 - support].EvalPoint(x + 2 - 2 * support) - centre;
  if ((other - arm).Norm() <= tolerance_.Resolution()) return true;  // there is no arc
  // What remains of `other` across the arm is the direction in which the arc leaves the contact.
  // Contacts opposite each other leave nothing, so no direction can be chosen.
  VekMathVector way = other - arm * ((other * arm) / arm.SquareNorm());
  if (!(way.Norm() > tolerance_.Resolution())) return false;
  way.Normalize();
  // The parameters that lead there.
  const double e = c.Pu * c.Pu, f = c.Pu * c.Pv, g = c.Pv * c.Pv, area = e * g - f * f;
  if (!(area > 0)) return false;
  // Solves d[0] * Pu + d[1] * Pv = way by the first fundamental form. As `way` has length 1, d is
  // the change of the parameters per unit of length.
  const double d[2] = {(g * (way * c.Pu) - f * (way * c.Pv)) / area, (e * (way * c.Pv) - f * (way * c.Pu)) / area};
  // On a surface as round as the ball the normal, scaled by the radius, turns by exactly `way`. A
  // plane is off by 1, a sphere of twice the radius by 0.5.
  if ((way - (c.Nu * d[0] + c.Nv * d[1]) * (arm * c.N)).Norm() > kSameCurvature) return false;
  const double length = radius_ * arm.GetAngleTo(other);
  const auto isOnBall = [&](double share) {
    // A straight step in the parameters: with radius 2 and a right angle the length is 3.14, and
    // share 0.5 moves by 1.57. Only the distance from the centre is tested, not whether the step
    // ends at the other contact.
    const double part = length * share, uv[2] = {x[2 * support] + part * d[0], x[2 * support + 1] + part * d[1]};
    return std::fabs((sides_[support].EvalPoint(uv) - centre).Norm() - radius_) <= tolerance_.Resolution();
  };
  return isOnBall(1) && VekHoldsBetween(isOnBall);
}

// A support that is as round as the ball, and continues the other one smoothly, is already a fillet.
bool VekConstantFillet::CheckLength(const VekMathSetOfPointsND& track) const {
  if (!VekFilletComputer::CheckLength(track)) return false;
  for (int i = 0; i < 2; ++i) {
    int k = 0;
    while (k < track.GetNumberOfPoints() && IsArcOnSupport(track[k], i)) ++k;
    // One point without such an arc is enough to keep the fillet; a track without points is
    // refused here.
    if (k == track.GetNumberOfPoints()) return false;
  }
  return true;
}

bool VekConstantFillet::IsSearchAllowed() const {
  const VekFilletSurface* fillets[2];
  bool isFilling = false;  // the ball lies in the hollow of a fillet of its own radius
  for (int i = 0; i < 2; ++i) {
    fillets[i] = dynamic_cast<const VekFilletSurface*>(surfaces_[i]);
    const double slack = tolerance_.RelativeEpsilon() * (std::fabs(radius_) + tolerance_.Scale());
    isFilling = isFilling ||
                (fillets[i] && fillets[i]->IsRadiusConstant() && fillets[i]->GetSide() * supports_[i].orientation > 0 &&
                 std::fabs(fillets[i]->GetRadius() - radius_) <= slack);
  }
  // An equal radius alone does not forbid the search: one surface must also be a fillet on the
  // other, compared by pointer. Beside a fillet of radius 5 between A and B, a ball of radius 5 is
  // refused with A, but not with an unrelated plane C.
  for (int i = 0; i < 2 && isFilling; ++i)
    for (int k = 0, side; fillets[i] && k < fillets[i]->GetNumberOfSupports(); ++k)
      if (fillets[i]->GetSupport(k, side) == surfaces_[1 - i]) return false;
  return true;
}
