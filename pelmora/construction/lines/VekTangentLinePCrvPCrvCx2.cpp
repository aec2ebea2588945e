/*
 * Finds the lines that touch two curves of a surface, working in the surface's parameter plane.
 * RunOperator picks the method: a line among the inputs can only yield the singular flag, two
 * circles are solved in closed form, and other curves are first searched for places where they
 * touch each other and then, cut at these, for the remaining tangents. Results are pairs of
 * parameters on the given curves, kept in solutions_. After a run, NextTangentLine must be called
 * before the getters, which create geometry for the current pair.
 */
#include "pelmora/construction/VekTangentLinePCrvPCrvCx2.h"

#include <algorithm>
#include <cmath>

#include "VekContactSearch.h"
#include "VekGeoFactory.h"
#include "VekLocked.h"
#include "VekOzmVersionLevels.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekSearchedPart.h"
#include "VekSmoothCurves.h"
#include "VekSurface.h"
#include "VekTangentLineTools.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRequireFinite.h"

VekTangentLinePCrvPCrvCx2::VekTangentLinePCrvPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekPCurve* curve1, const VekPCurve* curve2,
                                                     short checksSupports)
    : VekTangentLinePCrvPCrv(factory),
      configuration_(configuration),
      curves_{curve1, curve2},
      limits_{curve1->GetLimits(), curve2->GetLimits()},
      checksSupports_(checksSupports) {}

VekTangentLinePCrvPCrvCx2::~VekTangentLinePCrvPCrvCx2() = default;

void VekTangentLinePCrvPCrvCx2::SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) {
  // There is no break, so if one curve was given for both sides, both limits are replaced.
  for (int i = 0; i < 2; ++i)
    if (curve == curves_[i]) limits_[i] = limits;
}

int VekTangentLinePCrvPCrvCx2::RunOperator() {
  // A run starts from nothing, so the operator can be run again with other limits. The value -1 of
  // current_ stands for the place before the first solution.
  solutions_.clear(), places_.clear(), middles_ = {}, current_ = -1, isSingular_ = 0;
  const VekLocked<const VekCurve> locks[] = {curves_[0].Get(), curves_[1].Get()};
  VekRequireFinite(*this, "VekCrvLimits", limits_[0], limits_[1]);
  // The limits are overwritten, so whatever reads limits_ after a run sees the searched part and
  // not the limits that were set.
  for (int i = 0; i < 2; ++i) limits_[i] = VekGetSearchedPart(*curves_[i], limits_[i]);
  if (curves_[0]->IsATypeOf(VekPLine::kType) || curves_[1]->IsATypeOf(VekPLine::kType))
    RunOnPLines();
  else
    RunOnPCurves();
  // Solutions may have been added before the search turned out singular; a singular result reports
  // none of them.
  if (isSingular_) solutions_.clear();
  return 0;
}

// A line has one tangent only, itself: either it touches the other curve or there is none.
void VekTangentLinePCrvPCrvCx2::RunOnPLines() {
  VekSurParam starts[2];
  VekMathVector2D along[2];
  int line = -1, lines = 0;
  for (int i = 1; i >= 0; --i) {
    if (!curves_[i]->IsATypeOf(VekPLine::kType)) continue;
    VekSurParam end;
    static_cast<const VekPLine*>(curves_[i].Get())->GetStartPoint(starts[i]);
    static_cast<const VekPLine*>(curves_[i].Get())->GetEndPoint(end);
    along[i].SetCoord(end.GetParamU() - starts[i].GetParamU(), end.GetParamV() - starts[i].GetParamV());
    line = i, ++lines;
  }
  if (lines == 2) {
    // Lines from one start have the null vector between them, which is parallel to all.
    const VekMathVector2D between(starts[1].GetParamU() - starts[0].GetParamU(),
                                  starts[1].GetParamV() - starts[0].GetParamV());
    // Two lines are singular if they lie on one straight line. From (0,0) to (1,0) and from (2,0)
    // to (3,0), between is (2,0) and all are parallel; with the second line raised to v = 1,
    // between is (2,1) and there is no solution.
    isSingular_ = along[0].IsParallel(along[1]) && between.IsParallel(along[0]) && between.IsParallel(along[1]);
    return;
  }
  VekSmoothCurves smooth;
  const VekPCurve* const other = smooth.Get(curves_[1 - line]);
  // A line that passes a contact within the resolution touches the curve but for rounding.
  const auto isOnLine = [&](const VekCrvParam& contact, const VekMathVector2D& tangent) {
    constexpr double kNearly = 0.05;  // sine
    const VekSurParam at = other->GetSurParam(contact);
    const VekMathVector2D to(at.GetParamU() - starts[line].GetParamU(), at.GetParamV() - starts[line].GetParamV());
    // The cross product is the distance from the line times the length of along. For to = (3,
    // 0.001) and along = (10, 0) its size is 0.01, which is a distance of 0.001. The line counts
    // as endless here, since the position of the contact along it is not tested.
    return std::fabs(to ^ along[line]) <= VekGetResolutionUV(other) * along[line].Norm() &&
           tangent.IsParallel(along[line], kNearly);
  };
  std::vector<VekCrvParam> contacts;
  // If the line touches the curve, the tangent at the contact passes through the start of the
  // line, so the contacts of tangents through that start are the candidates. A false return means
  // that they could not be listed, which counts as singular too.
  isSingular_ = !VekFindTangentsThrough(*this, starts[line], other, limits_[1 - line], contacts) ||
                std::any_of(contacts.begin(), contacts.end(), [&](const VekCrvParam& contact) {
                  const VekMathVector2D tangent = VekGetTangentUV(other, contact);
                  // A null tangent has no direction to compare, so such a contact is passed over.
                  return tangent.SquareNorm() > 0 && (tangent.IsParallel(along[line]) || isOnLine(contact, tangent));
                });
}

void VekTangentLinePCrvPCrvCx2::RunOnPCurves() {
  const VekTolerance& tolerance = GetModelTolerance();
  VekSmoothCurves smooth;
  const VekPCurve* const curves[] = {smooth.Get(curves_[0]), smooth.Get(curves_[1])};
  // An empty optional means that the closed form does not apply, and the general search follows.
  // An empty list is a final answer: these circles have no common tangent within their limits.
  if (const auto lines = VekFindTangentsOfCircles(curves, limits_)) {
    for (const Solution& line : *lines) Add(line);
    std::sort(solutions_.begin(), solutions_.end());
    return;
  }
  std::vector<VekTouch> touches;
  if (curves_[0] == curves_[1]) {
    VekCrvLimits common = limits_[0];
    common.SetToIntersection(limits_[1]);
    // On a stretch shared by both limits, each tangent touches the curve "twice", so there is no
    // finite list. Limits 0 to 4 and 3 to 8 share a length of 1 and are singular; 0 to 4 and 4 to
    // 8 share at most a point, and the search goes on.
    isSingular_ = !common.IsEmpty() && common.GetHighParam() - common.GetLowParam() > tolerance.Epsg();
  } else {
    isSingular_ = !VekFindTouches(GetFactory(), curves, limits_, touches);
  }
  if (isSingular_) return;
  // Where the curves touch, the common tangent is a solution whose two contacts coincide. It is
  // added here because the search below leaves out the surroundings of these places.
  for (const VekTouch& touch : touches) Add(touch.place);

  for (const auto& parts : VekCutAtTouches(curves, limits_, touches)) Search(curves, parts, touches);
  std::sort(solutions_.begin(), solutions_.end());
}

void VekTangentLinePCrvPCrvCx2::Search(const VekPCurve* const curves[2], const std::array<VekCrvLimits, 2>& parts,
                                       const std::vector<VekTouch>& touches) {
  if (isSingular_) return;
  VekContactSearch search(GetModelTolerance());
  for (const size_t i : {0, 1}) {
    const VekCrvLimits &part = parts[i], &whole = limits_[i];
    // Only an end of the whole curve may be overstepped. Ends made by cutting stay exact, or the
    // search would reach back into the piece around a touch that was cut out.
    const double slack[] = {part.GetLowParam() == whole.GetLowParam() ? VekGetSlack(curves[i], whole, 0) : 0,
                            part.GetHighParam() == whole.GetHighParam() ? VekGetSlack(curves[i], whole, 1) : 0};
    search.AddCurve(curves[i], part, slack);
  }
  // The chord runs along both tangents, which are parallel also where it has no direction.
  search.Run({{{{0, 1, 2}}, {-2, 0, 0}, 0}, {{{0, 1, 2}}, {0, -2, 0}, 0}, {{}, {2, -2, 0}, 0}});
  // Neither a continuum nor an abandoned search gives a complete list. Once the flag is set, the
  // calls of Search for the remaining parts return at once.
  isSingular_ = search.HasContinuum() || search.GaveUp();
  for (const VekContactSearch::Solution& found : search.GetSolutions()) {
    const auto isParted = [&](const VekTouch& touch) {  // by rounding, from the line where the curves touch
      // Both contacts have to be close to the same touch. A reach of zero removes nothing, because
      // VekIsNear compares strictly.
      return VekIsNear(curves[0], found[0].param, touch.place[0], 2 * touch.GetReach(0)) &&
             VekIsNear(curves[1], found[1].param, touch.place[1], 2 * touch.GetReach(1));
    };
    if (std::none_of(touches.begin(), touches.end(), isParted)) Add({found[0].param, found[1].param});
  }
}

// Adds each line once. Lines are compared by their contacts in space.
void VekTangentLinePCrvPCrvCx2::Add(const Solution& found) {
  // The search may have run on the curves from VekSmoothCurves, so the parameters are first
  // brought back to the given curves, on which the getters evaluate them.
  const Solution solution = {VekSmoothCurves::GetPlaceOn(curves_[0], found[0]),
                             VekSmoothCurves::GetPlaceOn(curves_[1], found[1])};
  const double resolution = GetModelTolerance().Resolution();
  const std::array<VekMathPoint, 2> place = {curves_[0]->EvalPoint(solution[0]), curves_[1]->EvalPoint(solution[1])};
  const VekMathPoint middle = place[0] + 0.5 * (place[1] - place[0]);
  bool isKnown = false;
  // If both contacts of two lines agree within the resolution, so do their middles, so looking
  // near the middle is enough. The ends must still be compared: the two inner tangents of circles
  // of radius 1 with centres 4 apart cross halfway and share one middle.
  middles_.VisitNear(middle, resolution, [&](size_t i) {
    isKnown = isKnown ||
              (places_[i][0].DistanceTo(place[0]) <= resolution && places_[i][1].DistanceTo(place[1]) <= resolution);
  });
  // places_ and middles_ grow together, so that an index from VisitNear fits places_. The later
  // sorting moves solutions_ alone, after which its indices no longer match the other two.
  if (!isKnown && IsOnSurface(solution)) solutions_.push_back(solution), places_.push_back(place), middles_.Add(middle);
}

// A circle may leave its surface; then the contact does not count.
bool VekTangentLinePCrvPCrvCx2::IsOnSurface(const Solution& solution) const {
  if (GetOzmLevel(configuration_.Get(), "VekTangentLinePCrvPCrvCx2::RunOperator") <
      VekOzmVersionLevel_TangnetLinePCrvPCrv_PCirclePCircle)
    return true;
  const int circle = curves_[0]->IsATypeOf(VekPCircle::kType) ? 0 : 1;
  if (!curves_[circle]->IsATypeOf(VekPCircle::kType)) return true;
  const VekSurParam at = curves_[circle]->GetSurParam(solution[circle]);
  // The surface limits are widened by the resolution, so that a contact on the border is not lost
  // to rounding.
  return curves_[circle]->GetSurface()->GetLimits().IsContaining(at, VekGetResolutionUV(curves_[circle]));
}

bool VekTangentLinePCrvPCrvCx2::NextTangentLine() {
  // Stepping past the last solution goes back to the place before the first, so the next call
  // starts a new round.
  if (++current_ < GetNumberOfTangentLines()) return true;
  current_ = -1;
  return false;
}

auto VekTangentLinePCrvPCrvCx2::GetCurrent(const char* getter) const -> const Solution& {
  if (current_ < 0) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextTangentLine", getter);
  return solutions_[static_cast<size_t>(current_)];
}

VekPointOnCurve* VekTangentLinePCrvPCrvCx2::GetPointOnPCurve(const VekPCurve* curve, short& singular, short& confused) {
  singular = confused = 0;
  const Solution& solution = GetCurrent("GetPointOnPCurve");
  const int i = curve == curves_[0] ? 0 : 1;
  // Index 1 was only assumed for a curve other than the first; a foreign curve is refused here.
  if (curve != curves_[i])
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekPCurve", "GetPointOnPCurve", "VekTangentLinePCrvPCrv");
  const VekTolerance& tolerance = GetModelTolerance();
  confused = curves_[0]->EvalPoint(solution[0]).DistanceTo(curves_[1]->EvalPoint(solution[1])) < tolerance.Resolution();
  // The contact is singular where the curve's first derivative nearly vanishes, for there the
  // tangent has no dependable direction.
  singular = curve->EvalFirstDeriv(solution[i]).Norm() < tolerance.Resolution() / tolerance.Scale();
  return GetFactory()->CreatePointOnCurve(solution[i], const_cast<VekPCurve*>(curve));
}

VekPLine* VekTangentLinePCrvPCrvCx2::GetPLine() {
  const Solution& solution = GetCurrent("GetPLine");
  const VekSurParam other = curves_[1]->GetSurParam(solution[1]);
  // The line runs from the contact on the first curve to that on the second. If they coincide,
  // VekCreateTangentPLine takes the direction from the first curve.
  return VekCreateTangentPLine(GetFactory(), curves_[0], solution[0], other, true);
}

// The line in space joins the two ends directly, so between them it may leave a curved surface.
VekLine* VekTangentLinePCrvPCrvCx2::GetLine() { return VekCreateLineBetweenEnds(GetFactory(), GetPLine()); }
