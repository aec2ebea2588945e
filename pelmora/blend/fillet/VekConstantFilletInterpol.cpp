/*
 * Completes the rows of a fillet of constant radius and measures how well a row holds.
 * ComputeSection takes the motion of the two contacts, derives the centre of the ball and the
 * opening angle with their first and second derivatives, and writes them behind the unknowns.
 * MeasureSection reads such a row back and adds up squared lengths by which contacts, centre,
 * radius and angle disagree. Both find their places through layout_, so the tables and the
 * arithmetic must change together.
 */
#include "VekConstantFilletInterpol.h"

#include <algorithm>
#include <cmath>

#include "VekConnectEquation.h"
#include "VekMathConstants.h"

// Read with the row order, 14 values start with 4 unknowns: the contacts have parameters at 0 and
// 2 and points at 4 and 7, then the centre fills 10 to 12 and the angle 13.
const VekBlendLayout VekConstantFilletInterpol::kSurSur = {14, 4, {{0, 4}, {2, 7}, {}}, 10, 13};
const VekBlendLayout VekConstantFilletInterpol::kPtSur = {12, 2, {{-1, 2}, {0, 5}, {}}, 8, 11};
const VekBlendLayout VekConstantFilletInterpol::kCrvSur = {13, 3, {{0, 3}, {1, 6}, {}}, 9, 12};
// The centre at 2 lies below the 5 unknowns, which is how ComputeSection knows that it is marched
// and not derived.
const VekBlendLayout VekConstantFilletInterpol::kCrvCrv = {12, 5, {{0, 5}, {1, 8}, {}}, 2, 11};

VekConstantFilletInterpol::VekConstantFilletInterpol(VekSoftwareConfiguration* configuration,
                                                     const VekBlendLayout& layout, const VekBlendSides& sides,
                                                     double radius, VekConnectEquation* equation,
                                                     const VekMathIntervalND& domain, double length, double angle,
                                                     const VekTolerance& tolerance)
    : VekConnectInterpol(configuration, layout, sides, equation, domain, length, angle, tolerance), radius_(radius) {}

void VekConstantFilletInterpol::ComputeSection(const VekBlendMotion* points, const VekBlendMotion* normals, double* X,
                                               double* dX, double* d2X) {
  // Each surface gives the centre; between curves it is marched.
  const double share = sides_[0].GetSurface() && sides_[1].GetSurface() ? 0.5 : 1;
  VekBlendMotion centre, toContact[2];
  for (int i = 0; i < 2; ++i) {
    if (!sides_[i].GetSurface()) continue;
    // The signed offset from contact to centre, already weighted: with two surfaces, radius 4 and
    // side -1 it is -2, and the two halves add up to the mean of both centres.
    const double above = share * sides_[i].GetSide() * radius_;
    centre.value += points[i].value * share + normals[i].value * above;
    centre.first += points[i].first * share + normals[i].first * above;
    centre.second += points[i].second * share + normals[i].second * above;
  }
  if (layout_.centre < layout_.unknowns)
    centre = {VekMathVector(X + layout_.centre), VekMathVector(dX + layout_.centre),
              VekMathVector(d2X + layout_.centre)};
  centre.value.GetCoord(X + layout_.centre);
  centre.first.GetCoord(dX + layout_.centre);
  centre.second.GetCoord(d2X + layout_.centre);
  for (int i = 0; i < 2; ++i)
    toContact[i] = {points[i].value - centre.value, points[i].first - centre.first, points[i].second - centre.second};
  const VekBlendMotion &a = toContact[0], &b = toContact[1];
  // The scalar product of the arms and its derivatives by the product rule; the value is the
  // squared radius times the cosine of the opening angle.
  const double c[3] = {a.value * b.value, a.first * b.value + a.value * b.first,
                       a.second * b.value + 2 * (a.first * b.first) + a.value * b.second};
  const double radius[3] = {radius_, 0, 0};
  double angle[3];
  if (!VekSectionAngle(c, radius, angle)) {
    // Without a usable angle the sign of the product decides: arms that point the same way give 0,
    // opposite ones a half turn.
    angle[0] = c[0] > 0 ? 0 : VekPI, angle[1] = angle[2] = 0;
    // Where the supports touch, a section opens or closes as fast as its contacts part.
    if (c[0] > 0) angle[1] = GetEndSense(X) * (a.first - b.first).Norm() / radius_;
  }
  X[layout_.angle] = angle[0], dX[layout_.angle] = angle[1], d2X[layout_.angle] = angle[2];
}

void VekConstantFilletInterpol::MeasureSection(const double* X, const VekBlendContact* contacts, double& squareLength,
                                               VekMathVector* directions) const {
  const VekMathVector centre(X + layout_.centre);
  const double cosine = std::cos(X[layout_.angle]);
  VekMathVector arms[2];
  for (int i = 0; i < 2; ++i) {
    arms[i] = VekMathVector(X + layout_.contacts[i].point) - centre;
    // The ball touches the support: its centre stands above the contact.
    const double reach = arms[i].Norm() - radius_;
    // Zero for an exact ball: on a surface the arm cancels the offset along the normal, on a curve
    // or point only its length must equal the radius. The sum is added to, so the caller sets its
    // start.
    squareLength += sides_[i].GetSurface() ? (arms[i] + contacts[i].N * (sides_[i].GetSide() * radius_)).SquareNorm()
                                           : reach * reach;
    if (!sides_[i].GetCurve()) continue;
    VekMathVector derivatives[4];
    sides_[i].EvalCurve(X[layout_.contacts[i].param], derivatives);
    // How far the foot of the centre lies from the contact: farther, the more the curve bends like the ball. Where it
    // does to the last, that says nothing.
    constexpr double kLeastBend = 0.01;
    const double along = arms[i] * derivatives[1], square = derivatives[1].SquareNorm();
    // One Newton step towards the foot has the length along / (|C'| * bend). With an arm of 2
    // inside a circle of radius 4, bend is 0.5 and the distance doubles; values above 1 are not
    // allowed to shrink it.
    const double bend = std::max(std::fabs(1 + arms[i] * derivatives[2] / square), kLeastBend);
    squareLength += along * along / (square * std::min(bend * bend, 1.0));
  }
  // The arc's tangent at a contact, towards the other one. Its length is the sine of the angle, so
  // it fades as the section closes.
  for (int i = 0; i < 2; ++i) directions[i] = (arms[1 - i] - arms[i] * cosine) / radius_;
  const double opening = arms[0] * arms[1] / radius_ - cosine * radius_;
  squareLength += opening * opening;
  // The middle of the arc: near a half turn it strays much farther than what it is made from.
  constexpr double kLeastCosine = 1e-3;
  const double half = std::cos(0.5 * X[layout_.angle]);
  // The division below would blow up here, at about 0.002 radians from a half turn.
  if (half < kLeastCosine) return;
  // The sum of two true arms is 2 * radius * half long: with radius 2 and a quarter turn 2.828 /
  // 1.414 gives 2, and nothing is added.
  const double stray = (arms[0] + arms[1]).Norm() / (2 * half) - radius_;
  squareLength += stray * stray;
}
