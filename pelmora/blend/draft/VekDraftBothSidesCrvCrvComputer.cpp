/*
 * Solves for two straight drafts, one from each curve, that share a point on a surface. The
 * formula sets five conditions on six unknowns, so a one-parameter family of sections is left to
 * march along. To find where marching can begin, one curve parameter is held while the draft angle
 * there is stepped: each step shoots a line at the surface, then joins the hit to the other curve.
 * A change of sign of the fifth condition between two steps gives a guess, which the start system
 * then converges. Formula, constraint and search all rely on the same order of unknowns.
 */
#include "VekDraftBothSidesCrvCrvComputer.h"

#include <algorithm>
#include <cmath>

#include "SolveFunctionX.h"
#include "VekBlendStartSystem.h"
#include "VekConnectEdge.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekDraftRulings.h"
#include "VekFormulaEquation.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathBasisFunctionX.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekSearchAttributes.h"
#include "VekSimpleDraftSurfaceCreationData.h"
#include "VekSurface.h"
#include "pelmora/blend/VekDraftBothSidesTool.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

// Unknowns 0 and 1 are the curve parameters, 2 and 3 the place on the surface, 4 and 5 the angles
// in radians. Code below indexes x by these offsets, so the layout has to change with them.
constexpr int kPlace = 2, kAngles = 4, kUnknownCount = 6;

const VekBlendLayout VekDraftBothSidesCrvCrvComputer::kLayout = {
    15, kUnknownCount, {{0, 6}, {1, 9}, {kPlace, 12}}, -1, -1, -1, {{0, 2}, {1, 2}}};

namespace {

struct Drafts {
  static constexpr int kUnknowns = kUnknownCount;
  VekBlendSides sides;
  VekMathVector directions[2];
  double least[2];  // angles
  bool isMaster;    // the first angle is the least one; else both share what is needed
  double mean, softness;

  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekTriple<Real> point = VekPlaceOnSurface(sides[2], x + kPlace).P;
    // An angle's excess is multiplied by the draft's length to make it a length. The softness
    // under the root keeps that factor above zero, and smooth, where the curve reaches the
    // surface.
    Real excess[2];  // over the least angles, as lengths at the common line
    for (int i = 0; i < 2; ++i) {
      const VekPlace<Real> curve = VekPlaceOnCurve(sides[i], x[i]);
      VekLeansBy(curve, point, VekMakeTriple<Real>(directions[i]), x[kAngles + i], f + 2 * i);
      const VekTriple<Real> way = curve.P - point;
      excess[i] = (x[kAngles + i] - Real(least[i])) * VekSqrt(way * way + Real(softness));
      // Negative least angles open the other way: with least -0.1 and angle -0.3 the difference is
      // -0.2, and turned round it counts as 0.2 too much.
      if (least[i] < 0) excess[i] = Real(0) - excess[i];
    }
    // As master, the first draft keeps exactly its least angle and the second takes whatever angle
    // reaches the common point. Otherwise both excesses enter one condition, with the mean as its
    // scale.
    f[4] = isMaster ? excess[0] : VekShares(excess[0], excess[1], mean);
  }
};

class Equation : public VekFormulaEquation<Drafts> {
 public:
  Equation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const Drafts& drafts,
           const VekConnectEdge* edges)
      : VekFormulaEquation(configuration, tolerance, drafts) {
    // Without edges, or without a curve on the first face, the side stays empty and the check of
    // the wanted side passes over it.
    for (int i = 0; i < 2; ++i)
      if (edges && edges[i].faces[0].curve)
        faces_[i] = drafts.sides[i].OnFace(edges[i].faces[0].curve, edges[i].faces[0].orientation);
  }

  // Drafts end where a curve reaches the surface.
  using VekConnectEquation::EvalConstraint;
  // Measures height along each pulling direction, not distance, and the lower draft decides.
  // Heights 5 and 0.2 with a mean of 0.5 give -0.3, which is past the end.
  void EvalConstraint(const double* x, double& g) override {
    const VekMathVector point = formula_.sides.EvalPoint(2, x);
    g = std::numeric_limits<double>::infinity();
    for (int i = 0; i < 2; ++i)
      g = std::min(g, std::fabs((formula_.sides.EvalPoint(i, x) - point) * formula_.directions[i]) - formula_.mean);
  }

  // Each draft leaves its face to the side of the normal, and to the other one where its least angle is negative.
  bool IsOnWantedSide(const double* x) const override {
    const VekMathVector point = formula_.sides.EvalPoint(2, x);
    for (int i = 0; i < 2; ++i) {
      if (!faces_[i].HasNormal()) continue;
      // Taking away the part of the normal along the direction leaves only its sideways part, so
      // the height of the draft has no influence on the sign. This needs the direction to have
      // unit length.
      const VekMathVector normal = faces_[i].EvalNormal(x + i) * faces_[i].GetSide(), &d = formula_.directions[i];
      const double aside = (normal - d * (normal * d)) * (point - formula_.sides.EvalPoint(i, x));
      if (aside * (formula_.least[i] < 0 ? -1 : 1) < 0) return false;
    }
    return true;
  }

 private:
  VekBlendSide faces_[2];
};

// Null where a line from the point to the curve touches a cone about the direction.
class StationaryAngle : public VekMathBasisFunctionX {
 public:
  StationaryAngle(const VekTolerance& tolerance, const VekBlendSide& curve, const VekMathVector& point,
                  const VekMathVector& direction)
      : VekMathBasisFunctionX(tolerance, 2, 1), curve_(curve), point_(point), direction_(direction) {}
  const char* IsA() const override { return "VekInverseNeutralDraftEqn"; }
  bool IsOption(int options) const override { return (options & ~1) == 0; }
  using VekMathBasisFunctionX::Eval;
  double Eval(const double& t) const override {
    VekMathVector c[2];
    curve_.EvalCurve(t, c, 1);
    const VekMathVector way = point_ - c[0];
    // With w the way and c' the tangent, this is the derivative along the curve of w*d/|w|, the
    // cosine of the angle, multiplied by |w| cubed. It has the same zeros but needs no division,
    // so it stays finite where the way shrinks to nothing.
    return (way * direction_) * (way * c[1]) - way.SquareNorm() * (direction_ * c[1]);
  }
  VekMathFunctionX* Duplicate() const override { return new StationaryAngle(*_TolObject, curve_, point_, direction_); }

 private:
  const VekBlendSide curve_;
  const VekMathVector point_, direction_;
};

}  // namespace

VekDraftBothSidesCrvCrvComputer::VekDraftBothSidesCrvCrvComputer(const VekBlendInput& input)
    : VekConnectComputer(kLayout, input),
      drafts_(static_cast<const VekDraftBothSidesTool&>(*input.tool)),
      edges_(input.edges) {
  drafts_.GetDirections(directions_[0], directions_[1]);
  // Cosines and heights are later taken as plain products with these vectors, which holds only for
  // unit length.
  for (VekMathVector& direction : directions_) direction.Normalize();
  VekMathBox box, own;
  for (int i = 0; i < 2; ++i) supports_[i].curve->GetBoundingBox(supports_[i].GetCrvLimits(), own), box.AddInside(own);
  double bounds[6];
  box.GetLimits(bounds);
  // The diagonal of the box around both curves: sides of 3, 4 and 12 give 13.
  reach_ = std::hypot(bounds[1] - bounds[0], bounds[3] - bounds[2], bounds[5] - bounds[4]);
}

std::unique_ptr<VekConnectEquation> VekDraftBothSidesCrvCrvComputer::CreateEquation(double) const {
  Drafts drafts{sides_, {directions_[0], directions_[1]}, {}, false, 0, 0};
  drafts_.GetMinimumAngles(drafts.least[0], drafts.least[1]);
  drafts.isMaster = drafts_.GetMixingFunctionType() != VekDraftBothSidesTool::Ideal;
  // The lower bound keeps the softness positive even when the smooth parameter is zero.
  drafts.mean = std::max(drafts_.GetSmoothParameter(), tolerance_.Resolution());
  // Chosen so that at zero length, with both angles upright, the product of the two excesses is
  // the mean squared. With both least angles at 30 degrees, each excess there equals the mean.
  drafts.softness =
      drafts.mean * drafts.mean / ((VekPIBY2 - std::fabs(drafts.least[0])) * (VekPIBY2 - std::fabs(drafts.least[1])));
  return std::make_unique<Equation>(configuration_, tolerance_, drafts, edges_);
}

void VekDraftBothSidesCrvCrvComputer::SetupDomain() {
  VekConnectComputer::SetupDomain();
  // The extended domain gets the same angle limits as the plain one, so extension never lets an
  // angle leave its range.
  for (VekMathIntervalND* const domain : {&domain_, &extendedDomain_})
    domain->SetInterval(kAngles, drafts_.GetAlphaLimits()), domain->SetInterval(kAngles + 1, drafts_.GetBetaLimits());
}

void VekDraftBothSidesCrvCrvComputer::CompleteUnknowns(double* x) const {
  const VekMathVector point = sides_.EvalPoint(2, x);
  const VekMathInterval limits[] = {drafts_.GetAlphaLimits(), drafts_.GetBetaLimits()};
  for (int i = 0; i < 2; ++i) {
    const VekMathVector way = sides_.EvalPoint(i, x) - point;
    // The absolute value makes the sense of the direction irrelevant, and the bound of 1 keeps
    // rounding from pushing the cosine outside the range of acos.
    const double angle = std::acos(std::min(1., std::fabs(way * directions_[i]) / way.Norm()));
    // The sign comes from the limits alone: in a range from -60 to -10 degrees, a measured 20
    // degrees is stored as -20.
    x[kAngles + i] = limits[i].Middle() < 0 ? -angle : angle;
  }
}

// --- Starts

struct VekDraftBothSidesCrvCrvComputer::Section {
  int sheet;  // on which side of the curve the line lies
  // The rest is the value of the last condition; its sign is what neighbouring angles are compared
  // by.
  double x[kUnknownCount], rest;
};

// Where the lines under an angle from a place of one curve meet the surface, and where lines from there reach the other
// curve. Only the last condition is left.
std::vector<VekDraftBothSidesCrvCrvComputer::Section> VekDraftBothSidesCrvCrvComputer::FindSections(
    int fixed, double t, double angle, const VekMathIntervalND& domain) const {
  std::vector<Section> found;
  const int other = 1 - fixed;
  VekMathBox box;
  supports_[2].surface->GetBoundingBox(supports_[2].GetSurLimits(), box);
  VekSimpleDraftSurfaceCreationData draft;
  draft.neutral = supports_[fixed].curve;
  directions_[fixed].GetCoord(draft.pulling);
  for (const int sheet : {1, -1}) {
    // The angle comes in as radians without sign, while the draft data takes degrees: 0.5 becomes
    // 28.6 on one sheet and -28.6 on the other.
    draft.angle = sheet * angle * 180 / VekPI;
    const std::unique_ptr<const VekDraftRulings> rulings = VekDraftRulings::Create(draft);
    const double own = t / sides_[fixed].GetParamScale();
    // Written as a negation so that a result that is not a number is skipped as well.
    if (!(rulings->EvalRoom(own) > 0)) continue;
    const VekRuling ruling = rulings->Expand(own);
    VekMathVector place, way;
    for (int k = 0; k < 3; ++k) place[k] = ruling.point.x[k].c[0], way[k] = ruling.direction.x[k].c[0];
    const VekMathPoint from = VekMathPoint() + place;
    double bounds[6], reach = 0;
    box.GetLimits(bounds);
    // The sum over all six bounds is at least the distance to the farthest corner, so with a way
    // of unit length the line crosses the whole box. For a unit cube at the origin and a start at
    // (3, 0, 0) it is 7, against 3.3 to that corner.
    for (int k = 0; k < 6; ++k) reach += std::fabs(bounds[k] - from[k / 2]);
    VekGeoFactory* const aside = factory_->GetImplicitFactory();
    VekLine* const line = aside->CreateLine(from - way * reach, from + way * reach);
    if (!line) continue;
    const std::unique_ptr<VekIntersectionCrvSur> meeting(
        VekCreateIntersection(factory_, configuration_, line, supports_[2].surface, VekSkillRunNow));
    for (meeting->BeginningPoint(); meeting->NextPoint();) {
      Section section{sheet, {}, 0};
      double* const x = section.x;
      x[fixed] = t, x[kPlace] = meeting->GetSurfaceParam().GetParamU(),
      x[kPlace + 1] = meeting->GetSurfaceParam().GetParamV();
      VekMathSetOfPointsND roots(1);
      const VekSearchAttributes attributes(tolerance_, 2);
      // Each root gives a section of its own, so one hit on the surface may yield several, or none
      // if the other curve has no such place in the domain.
      SolveFunctionX(StationaryAngle(tolerance_, sides_[other], sides_.EvalPoint(2, x), directions_[other]),
                     domain.GetInterval(other), roots, &attributes.list);
      for (int k = 0; k < roots.GetNumberOfPoints(); ++k) {
        x[other] = roots[k][0];
        // Needs both curve parameters and the surface place already in x, and must precede the
        // evaluation, which reads the angles.
        CompleteUnknowns(x);
        double f[kUnknownCount - 1];
        system_->Eval(x, f);
        section.rest = f[kUnknownCount - 2];
        found.push_back(section);
      }
    }
    // The line is only a helper in the implicit factory. Any exit added after its creation has to
    // remove it too.
    aside->Remove(line);
  }
  return found;
}

// Between two angles the last condition changes its sign.
void VekDraftBothSidesCrvCrvComputer::FindStartsAt(int fixed, double t, const VekMathIntervalND& domain,
                                                   VekMathSetOfPointsND& starts) {
  constexpr int kSteps = 24;
  const VekMathInterval angles = domain.GetInterval(kAngles + fixed);
  const bool isNegative = angles.Middle() < 0;
  // Nearest means closest to zero, which for a negative range is its maximum.
  const double nearest = isNegative ? angles.GetMax() : angles.GetMin(),
               steepest = isNegative ? angles.GetMin() : angles.GetMax();
  VekBlendStartSystem system(configuration_, *system_, fixed, t, tolerance_);
  std::vector<Section> before;
  for (int k = 0; k <= kSteps; ++k) {
    // Squaring gives, for 10 to 60 degrees, a first step of about 0.09 degrees and 22.5 degrees at
    // half the steps.
    const double ratio = double(k) / kSteps;  // closer together where angles are near their least
    std::vector<Section> sections =
        FindSections(fixed, t, std::fabs(std::lerp(nearest, steepest, ratio * ratio)), domain);
    for (const Section& now : sections) {
      const auto measure = [&](const Section& last) {
        // Sections on different sheets are infinitely far apart, so they are never paired while
        // one on the same sheet exists.
        return last.sheet == now.sheet ? MeasureMove(now.x, last.x) : std::numeric_limits<double>::infinity();
      };
      const auto last = std::min_element(before.begin(), before.end(),
                                         [&](const Section& a, const Section& b) { return measure(a) < measure(b); });
      // The sheet is tested again because the minimum still returns an element when all are
      // infinitely far. A product of zero goes on, so a root hit exactly at a step is not lost.
      if (last == before.end() || last->sheet != now.sheet || last->rest * now.rest > 0) continue;
      double x[kUnknownCount];
      // Rests of -1 and 3 give 0.25, a quarter of the way. Two zeros give no finite part, and the
      // earlier section is taken.
      const double part = last->rest / (last->rest - now.rest);
      for (int c = 0; c < kUnknownCount; ++c) x[c] = std::lerp(last->x[c], now.x[c], std::isfinite(part) ? part : 0);
      // The interpolated unknowns satisfy the conditions only roughly, so they count as a start
      // only after converging with the curve parameter held.
      if (system.Reconverge(domain, x) && IsGoodStart(x)) starts.AddPoint(x), KeepStart(kBySystems, x);
    }
    before = std::move(sections);
  }
}

void VekDraftBothSidesCrvCrvComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  // Holding each curve in turn, at its middle and both ends, also reaches tracks that cover only
  // part of one curve's range.
  for (int fixed = 0; fixed < 2; ++fixed)
    for (const double t : {domain.GetInterval(fixed).Middle(), domain.GetMin(fixed), domain.GetMax(fixed)})
      FindStartsAt(fixed, t, domain, starts);
}
