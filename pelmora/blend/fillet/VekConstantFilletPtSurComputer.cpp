/*
 * Finds the tracks of a ball that passes through a fixed point while it touches a surface. One
 * equation in the two surface parameters describes the contact, so its solutions are curves that
 * have to be found before they can be marched. Run cuts the domain at creases and hands the parts
 * to MarchPart, which starts from the borders first and then from turning points inside and lines
 * beside poles. The parts share domain_, the equation with its fold settings, and tracks_, so Run
 * sets these before a march and restores domain and fold afterwards.
 */
#include "VekConstantFilletPtSurComputer.h"

#include <algorithm>
#include <cmath>

#include "SolveFunctionX.h"
#include "VekArcInterpol.h"
#include "VekConnectSupport.h"
#include "VekConstantFilletPtSurEquation.h"
#include "VekGeoFactory.h"
#include "VekMathBox.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathInterval2D.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSystemXY.h"
#include "VekPoint.h"
#include "VekRequireWholeMarch.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConstantFilletTool.h"

namespace {

// The equation along a straight line of the parameter plane, from 0 to 1.
class EquationOnLine : public VekMathFunctionX {
 public:
  EquationOnLine(VekConnectEquation& equation, const VekSurParam& from, const VekSurParam& to)
      : equation_(equation), from_(from), to_(to) {}
  using VekMathFunctionX::Eval;
  const char* IsA() const override { return "EquationOnLine"; }
  double Eval(const double& w) const override {
    double x[2], f;
    Locate(w, x);
    equation_.Eval(x, &f);
    return f;
  }
  VekMathFunctionX* Duplicate() const override { return new EquationOnLine(*this); }
  // Serves the evaluation and also turns a root back into a place: w = 0.25 between u = 2 and u =
  // 6 gives u = 3.
  void Locate(double w, double* x) const {
    x[0] = from_.GetParamU() + w * (to_.GetParamU() - from_.GetParamU());
    x[1] = from_.GetParamV() + w * (to_.GetParamV() - from_.GetParamV());
  }

 private:
  VekConnectEquation& equation_;
  const VekSurParam from_, to_;
};

// Where the contact turns back in one of its parameters, `turning`: there the equation does not change by the other
// one.
class TurnSystem : public VekMathSystemXY {
 public:
  // The tangent of a track is (-Fv, Fu), so u turns where Fv is zero. On the circle u * u + v * v
  // = 1, turning 0 gives the places (1, 0) and (-1, 0).
  TurnSystem(VekSoftwareConfiguration* configuration, VekConstantFilletPtSurEquation& equation, int turning,
             const VekTolerance& tolerance)
      : VekMathSystemXY(configuration, tolerance), equation_(equation), other_(1 - turning) {}
  const char* IsA() const override { return "TurnSystem"; }
  bool IsOption(int mask) const override { return (mask & ~0x33) == 0; }  // values and first derivatives
  using VekMathSystemXY::EvalF;
  using VekMathSystemXY::EvalG;
  double EvalF(double u, double v) const override {
    const double x[2] = {u, v};
    double f;
    equation_.Eval(x, &f);
    return f;
  }
  double EvalFirstDerivFX(double u, double v) const override { return EvalSlope(u, v, 0); }
  double EvalFirstDerivFY(double u, double v) const override { return EvalSlope(u, v, 1); }
  double EvalG(double u, double v) const override { return EvalSlope(u, v, other_); }
  double EvalFirstDerivGX(double u, double v) const override { return EvalSecond(u, v, 0); }
  double EvalFirstDerivGY(double u, double v) const override { return EvalSecond(u, v, 1); }

 private:
  double EvalSlope(double u, double v, int by) const {
    const double x[2] = {u, v};
    VekMathNxNFullMatrix J(2);
    equation_.EvalJacobian(x, &J);
    return J.GetCoef(0, by);
  }
  // The equation offers second derivatives only along a direction. The pure one is taken along its
  // axis; the mixed one comes from both diagonals, whose difference is four times it: for F = u *
  // v they give 2 and -2, hence 1.
  double EvalSecond(double u, double v, int by) const {
    if (by == other_) return EvalBend(u, v, by == 0, by == 1);
    return (EvalBend(u, v, 1, 1) - EvalBend(u, v, 1, -1)) / 4;
  }
  double EvalBend(double u, double v, double du, double dv) const {
    const double x[2] = {u, v}, way[2] = {du, dv};
    double bend = 0;
    equation_.EvalBend(x, way, &bend);
    return bend;
  }
  VekConstantFilletPtSurEquation& equation_;
  const int other_;
};

}  // namespace

VekConstantFilletPtSurComputer::VekConstantFilletPtSurComputer(const VekBlendInput& input)
    : VekConnectComputer(VekArcInterpol::kPtSur, input),
      radius_(static_cast<const VekConstantFilletTool*>(input.tool)->GetRadius()) {
  CheckBall(radius_);
}

// The same condition for a ball of a share of the radius: part 0.5 of radius 4 gives a ball of 2.
std::unique_ptr<VekConnectEquation> VekConstantFilletPtSurComputer::CreateEquation(double part) const {
  return std::make_unique<VekConstantFilletPtSurEquation>(configuration_, sides_[0], sides_[1], part * radius_,
                                                          tolerance_);
}

// Marches part by part, and on a surface that may fold once for each sense of the fold, so that
// each march keeps to one of them.
int VekConstantFilletPtSurComputer::Run() {
  SetupRun();
  const VekMathIntervalND whole = domain_;
  auto& balls = static_cast<VekConstantFilletPtSurEquation&>(*system_);
  for (const VekMathIntervalND& part : CutAtCreases(whole)) {
    // Both domains shrink together, so that neither reaches across the crease into the next part.
    domain_ = extendedDomain_ = part;
    for (const int sense : {1, -1}) {
      if (sides_[1].MayFold()) balls.KeepFold(sense);
      // Without folds the second sense would only repeat the first.
      if (sense == 1 || sides_[1].MayFold()) MarchPart(balls);
    }
  }
  // The equation outlives the loop, so the last sense must not stay in force.
  balls.KeepFold(0);
  domain_ = extendedDomain_ = whole;
  return 0;
}

// Where a ball just fits, as one that is as wide as the pipe on which the point lies, rounding makes two solutions of
// one: between them the equation is never off by more than allowed.
bool VekConstantFilletPtSurComputer::IsDoubleRoot(VekConstantFilletPtSurEquation& equation, const double* x) const {
  constexpr double kOff = 4;  // times what a place may be off
  VekMathNxNFullMatrix J(2);
  VekBlendContact contact;
  equation.EvalJacobian(x, &J), sides_[1].Eval(x, false, contact);
  const double speeds[2] = {contact.Pu.Norm(), contact.Pv.Norm()};
  double steepest[2];
  // Dividing by the speed turns slopes by parameter into slopes by length on the surface; a
  // direction without speed, as on a pole, counts as flat.
  for (int k = 0; k < 2; ++k) steepest[k] = speeds[k] > 0 ? J.GetCoef(0, k) / speeds[k] : 0;
  const double slope = std::hypot(steepest[0], steepest[1]);
  if (!(slope > 0)) return true;
  // The curvature of the equation along the steepest direction, turned by an angle with this tangent.
  const auto evalBend = [&](double turn) {
    // turn is the tangent of the angle, so 1 and -1 look 45 degrees to either side. The direction
    // has unit length on the surface before the speeds bring it back to parameters.
    const double length = slope * std::hypot(1, turn);
    double way[2], bend = 0;
    for (int k = 0; k < 2; ++k)
      way[k] = speeds[k] > 0 ? (steepest[k] + (k == 0 ? -turn : turn) * steepest[1 - k]) / (length * speeds[k]) : 0;
    equation.EvalBend(x, way, &bend);
    return std::fabs(bend);
  };
  // On the double root itself rounding decides which direction is the steepest.
  if (slope <= std::max(evalBend(1), evalBend(-1)) * tolerance_.Epsg()) return true;
  // Along the steepest way the equation is a parabola whose extreme between its two roots is slope
  // * slope / (2 * bend). With bend 2 and a tolerance of 1e-6 a slope up to 0.004 passes, where
  // that extreme is 4e-6.
  return slope * slope <= 2 * evalBend(0) * kOff * tolerance_.Epsg();
}

// Given starts replace the search altogether. Otherwise the borders are marched first, so that a
// start found inside can be compared with tracks that already exist.
void VekConstantFilletPtSurComputer::MarchPart(VekConstantFilletPtSurEquation& equation) {
  VekMathSetOfPointsND starts(dimension_);
  const auto march = [&] {
    VekMathSetOfPointsND behind(dimension_);
    // Backwards, because removing a start moves up those behind it.
    for (int k = starts.GetNumberOfPoints() - 1; k >= 0; --k) {
      double g;
      equation.EvalConstraint(starts[k], g);
      // A start on an allowed stretch stays, unless it was computed and is a double root; given
      // starts are not put to that test.
      if (g >= 0 && (inputInits_ || !IsDoubleRoot(equation, starts[k]))) continue;
      double way[2];
      // A computed start where the constraint is negative is no start itself, but its track may
      // become allowed farther on. It is followed both ways before it is removed.
      if (g < 0 && !inputInits_ && equation.EvalTangent(starts[k], way) == VekMathOK)
        for (int sense = 0; sense < 2; ++sense) {
          FollowOverFolds(equation, starts[k], way, behind);
          for (double& t : way) t = -t;
        }
      starts.RemovePoint(k);
    }
    // Added only after the loop, so the new starts are not tested again.
    starts.AddSet(behind, 0);
    if (starts.GetNumberOfPoints() > 0) March(starts);
  };
  for (int k = 0; inputInits_ && k < inputInits_->GetNumberOfPoints(); ++k)
    if (domain_.ContainsPoint((*inputInits_)[k], tolerance_.Epsg()) && IsSolution((*inputInits_)[k]))
      starts.AddPoint((*inputInits_)[k]);
  if (!inputInits_) FindStartsOnBorders(starts);
  march();
  if (inputInits_) return;
  // The border starts have been marched; leaving them in would march them twice.
  starts.Reset();
  FindStartsInside(starts);
  FindStartsBesidePoles(starts);
  // Marks the end of the tracks from the borders, so that the later ones can be checked for
  // repeats.
  const size_t known = tracks_.size();
  march();
  // A start may seem to lie on no track, though one has passed it.
  for (size_t i = RemoveRepeats(known); i < tracks_.size(); ++i) KeepInnerStart(tracks_[i], starts);
}

// The solution leads on behind folds. Adds a place of each stretch there that counts.
void VekConstantFilletPtSurComputer::FollowOverFolds(VekConstantFilletPtSurEquation& equation, const double* x,
                                                     const double* direction, VekMathSetOfPointsND& starts) const {
  VekMathSetOfPointsNDWithVectors way(dimension_);
  equation.PassFolds(true);
  WithAttributes([&](const VekMathAttrList& attributes) { equation.Solve(domain_, x, direction, way, &attributes); });
  // The equation is shared with the ordinary marches, which must stop at folds again.
  equation.PassFolds(false);
  VekRequireWholeMarch(equation);
  // An allowed point counts only behind a refused one. If the constraint has the signs - - + + -
  // +, the third and the sixth point become starts.
  bool wasAllowed = true;
  for (int k = 0; k < way.GetNumberOfPoints(); ++k) {
    double g;
    equation.EvalConstraint(way[k], g);
    if (g > 0 && !wasAllowed) starts.AddPoint(way[k]);
    wasAllowed = g > 0;
  }
}

// The parts between creases, where the ball leaps: there each blend ends. They end a hair before.
std::vector<VekMathIntervalND> VekConstantFilletPtSurComputer::CutAtCreases(const VekMathIntervalND& whole) const {
  const VekSurface& surface = *supports_[1].surface;
  const double aside = 10 * tolerance_.Epsg();
  const VekSurLimits limits(whole.GetMin(0), whole.GetMin(1), whole.GetMax(0), whole.GetMax(1),
                            surface.GetParamReference());
  std::vector<VekMathIntervalND> parts = {whole};
  for (const auto& [along, at] : VekSurfaceFeatures(surface, limits).FindCreasesOfNormal(radius_))
    for (size_t k = 0, count = parts.size(); k < count; ++k) {
      // Only a crease well inside a part cuts it, otherwise one half would be empty or reversed.
      // With a gap of 0.001 a crease at 0.5 cuts 0 to 1 into 0 to 0.499 and 0.501 to 1.
      if (!(at - aside > parts[k].GetMin(along) && at + aside < parts[k].GetMax(along))) continue;
      // The loop's count was taken before, so the new half is not tried again with this crease,
      // but it is with the next ones.
      parts.push_back(parts[k]);
      parts[k].SetMax(along, at - aside), parts.back().SetMin(along, at + aside);
    }
  return parts;
}

void VekConstantFilletPtSurComputer::FindStartsOnBorders(VekMathSetOfPointsND& starts) {
  // The first corner comes again at the end, so that four neighbouring pairs close the border.
  constexpr int kCorners[5][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};
  const VekSurface& surface = *supports_[1].surface;
  const auto locate = [&](const int* corner) {
    return surface.CreateParam(corner[0] ? domain_.GetMax(0) : domain_.GetMin(0),
                               corner[1] ? domain_.GetMax(1) : domain_.GetMin(1));
  };
  for (int side = 0; side < 4; ++side) FindStartsOnLine(locate(kCorners[side]), locate(kCorners[side + 1]), starts);
  computedInits_[kBySystems - kByContinuation].AddSet(starts, 0);
}

// At least one on each loop, and on tracks that leave the domain beside the place where they entered it.
void VekConstantFilletPtSurComputer::FindStartsInside(VekMathSetOfPointsND& starts) {
  constexpr int kMaxTurns = 10000;
  const VekMathPoint point = VekMathPoint() + sides_[0].EvalPoint(nullptr);
  const VekSurface& surface = *supports_[1].surface;
  // The point and the contact lie on one ball, so they are at most a diameter apart: with radius
  // 3, a part whose box is more than 6 away, beyond the tolerance, cannot hold a contact.
  const auto isWithinReach = [&](const VekMathIntervalND& part) {
    VekMathBox box;
    surface.GetBoundingBox(
        VekSurLimits(part.GetMin(0), part.GetMin(1), part.GetMax(0), part.GetMax(1), surface.GetParamReference()), box);
    box.Inflate(2 * radius_ + tolerance_.Resolution());
    return box.IsContaining(point) != 0;
  };
  const VekSurLimits whole(domain_.GetMin(0), domain_.GetMin(1), domain_.GetMax(0), domain_.GetMax(1),
                           surface.GetParamReference());
  const std::vector<VekCrease> creases = VekSurfaceFeatures(surface, whole).FindCreasesOfCurvature(radius_);
  VekMathSetOfPointsND onCreases(dimension_);
  for (const VekMathIntervalND& part : CutForSamples(domain_, isWithinReach)) {
    for (const VekCrease& crease : creases)
      if (part.GetInterval(crease.k).Contains(crease.value)) FindTurnsOnCrease(crease, part, onCreases);
    // A closed loop has a largest and a smallest value in both parameters, so it shows up as a
    // root of these systems even if it meets no border.
    for (const int turning : {0, 1}) {
      TurnSystem turns(configuration_, static_cast<VekConstantFilletPtSurEquation&>(*system_), turning, tolerance_);
      turns.SetMaxNumberOfRoots(kMaxTurns);
      VekMathSetOfPointsND roots(2);
      turns.Solve(VekMathInterval2D(part.GetInterval(0), part.GetInterval(1)), roots);
      for (int k = 0; k < roots.GetNumberOfPoints(); ++k)
        if (!system_->IsSingularPoint(roots[k])) starts.AddPoint(roots[k]);
    }
  }
  starts.AddSet(onCreases, 0);
}

// Where the curvature of the surface leaps the contact may turn back at once, and no equation vanishes.
void VekConstantFilletPtSurComputer::FindTurnsOnCrease(const VekCrease& crease, const VekMathIntervalND& part,
                                                       VekMathSetOfPointsND& starts) {
  double ends[2][2] = {{part.GetMin(0), part.GetMin(1)}, {part.GetMax(0), part.GetMax(1)}};
  // Both ends move onto the crease, which leaves a line across the part along it.
  ends[0][crease.k] = ends[1][crease.k] = crease.value;
  const VekSurface& surface = *supports_[1].surface;
  VekMathSetOfPointsND places(dimension_);
  FindStartsOnLine(surface.CreateParam(ends[0][0], ends[0][1]), surface.CreateParam(ends[1][0], ends[1][1]), places);
  const double aside = 10 * tolerance_.Epsg();
  for (int i = 0; i < places.GetNumberOfPoints(); ++i) {
    double x[2] = {places[i][0], places[i][1]};
    VekMathNxNFullMatrix before(2), behind(2);
    x[crease.k] = crease.value - aside, system_->EvalJacobian(x, &before);
    x[crease.k] = crease.value + aside, system_->EvalJacobian(x, &behind);
    // The slope by the crossing parameter decides which way the other one runs. With 0.3 before
    // and -0.2 behind it goes forth and then back, a turn; with equal signs it runs on and needs
    // no start here.
    if (before.GetCoef(0, crease.k) * behind.GetCoef(0, crease.k) > 0) continue;
    // The march begins a little behind the crease: on it, each way has a tangent of its own.
    constexpr double kStep = 0.01;  // of the radius
    // Square to the gradient just behind the crease, hence along the track there.
    double way[2] = {-behind.GetCoef(0, 1), behind.GetCoef(0, 0)};
    const VekBlendContact contact = sides_[1].Eval(x, false);
    // The sign of the step follows the crossing component, so the product always leads behind the
    // crease, whichever way the tangent points. With radius 5 the step is 0.05 long on the
    // surface.
    const double step = std::copysign(kStep * radius_ / contact.GetWay(way).Norm(), way[crease.k]);
    for (int k = 0; k < 2; ++k) x[k] += step * way[k];
    // The step leaves the track a little, so the place is corrected on the line through it square
    // to the tangent. If it left the part or no solution is found, the place on the crease has to
    // do.
    if (part.ContainsPoint(x) &&
        system_->SolveOnHyperPlane(part, way, -(way[0] * x[0] + way[1] * x[1]), x) == VekMathOK)
      starts.AddPoint(x);
    else
      starts.AddPoint(places[i]);
  }
}

// On a pole all places solve the equation, or none. A line beside it shows what passes through.
void VekConstantFilletPtSurComputer::FindStartsBesidePoles(VekMathSetOfPointsND& starts) {
  constexpr double kBeside = 1e-4;  // of the domain
  const VekSurface& surface = *supports_[1].surface;
  for (const int k : {0, 1})
    for (const double border : {domain_.GetMin(k), domain_.GetMax(k)}) {
      double on[2];
      // One place in the middle of the border stands for all of it: on a pole the contact is not
      // regular there.
      on[k] = border, on[1 - k] = domain_.GetInterval(1 - k).Middle();
      const VekBlendContact contact = sides_[1].Eval(on, false);
      if (contact.isRegular) continue;
      // Moves inwards from either border: with a domain from 0 to 2 the lines lie at 0.0001 and
      // 1.9999.
      on[k] = std::lerp(border, domain_.GetInterval(k).Middle(), kBeside);
      double ends[2][2] = {{on[0], on[1]}, {on[0], on[1]}};
      ends[0][1 - k] = domain_.GetMin(1 - k), ends[1][1 - k] = domain_.GetMax(1 - k);
      FindStartsOnLine(surface.CreateParam(ends[0][0], ends[0][1]), surface.CreateParam(ends[1][0], ends[1][1]),
                       starts);
    }
}

// Along a line the equation depends on one variable, so an ordinary root search finds where tracks
// cross it. Roots are added to the starts that are already there.
void VekConstantFilletPtSurComputer::FindStartsOnLine(const VekSurParam& from, const VekSurParam& to,
                                                      VekMathSetOfPointsND& starts) {
  const EquationOnLine function(*system_, from, to);
  VekMathSetOfPointsND roots(1);
  SolveFunctionX(function, VekMathInterval(0, 1), roots, nullptr, 1, configuration_);
  for (int k = 0; k < roots.GetNumberOfPoints(); ++k) {
    double x[2];
    function.Locate(roots[k][0], x);
    // At a singular point the equation gives the march no clear direction.
    if (system_->IsSingularPoint(x)) continue;
    starts.AddPoint(x);
  }
}

// The middle point by count, rounded down: of 7 points the one with index 3.
int VekConstantFilletPtSurComputer::GetInitIndex() const { return GetResult().points->GetNumberOfPoints() / 2; }
