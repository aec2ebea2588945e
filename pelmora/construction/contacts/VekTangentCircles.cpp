/*
 * Finds the circles that touch given curves, pass through given points, with or without a
 * direction there, or have a given radius. The function at the end chooses a tolerance for the
 * parameter plane, swaps the curves for smooth ones, runs the finder and carries the parameters
 * back to the given curves. The finder takes canonical circles where it can. Otherwise it turns
 * the contacts into conditions on the angles of tangents and chords, lets the search solve these,
 * and then adds the circles at places where chords lose their direction. All steps collect in one
 * shared result, so their order matters: exact circles are added after the searched ones,
 * duplicates are removed after that, and sorting comes last.
 */
#include "VekTangentCircles.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

#include "VekCanonicalCircles.h"
#include "VekContactSearch.h"
#include "VekMathConstants.h"
#include "VekPCurve.h"
#include "VekPlacesInSpace.h"
#include "VekSmoothCurves.h"
#include "VekSmoothEdge.h"
#include "VekSurface.h"
#include "VekTangentLineTools.h"
#include "VekToleranceOf.h"
#include "pelmora/distance/VekInclusionPtPCrv.h"
#include "pelmora/factories/DistanceFactories.h"

namespace {

using Contacts = std::vector<VekCircleContact>;
using Search = VekContactSearch;

double AngleOf(const VekMathVector2D& v) { return std::atan2(v[1], v[0]); }

// Holds the tolerance by reference, so that object has to outlive the finder. The results gather
// in `found_`, which Run moves out at its end: take a new finder for another problem, as
// AddWithDirection does.
class Finder {
 public:
  // `plane`: the tolerance of the parameter plane.
  Finder(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekTolerance& plane,
         double largestRadius)
      : factory_(factory), configuration_(configuration), tolerance_(plane), largestRadius_(largestRadius) {}

  VekTangentCircles Run(const Contacts& contacts);

 private:
  // A zero tangent means that no direction is known: AddCircle then neither starts from this place
  // nor gives it a side.
  struct Place {  // of a circle on a contact
    VekMathPoint2D point;
    VekMathVector2D tangent{0, 0};
    VekCrvParam param;
  };
  // `on` holds indices of contacts, the lower one first, and `place[k]` of a touch is a parameter
  // on the curve of contact `on[k]`.
  struct TouchingPair {
    size_t on[2];
    std::vector<VekTouch> touches;
  };
  std::vector<TouchingPair> FindTouchingPairs(const Contacts& contacts, bool* shareStretch = nullptr) const;
  std::array<double, 2> GetSlack(const VekCircleContact& contact) const;
  // `touching`: the pairs of curves that touch each other.
  void Solve(const Contacts& contacts, const std::vector<TouchingPair>& touching = {});
  void AddCurves(const Contacts& contacts, const std::vector<size_t>& curves, const std::vector<TouchingPair>& touching,
                 Search& search) const;
  void SolveRadius(const Contacts& contacts, size_t radius);
  void AddCircle(const Contacts& contacts, const std::vector<Place>& places);
  Contacts PutPointsOnCurves(Contacts contacts) const;
  std::vector<Contacts> CutAtPoints(const Contacts& contacts) const;
  void AddThroughPointsOnCurves(const Contacts& contacts);
  void AddWhereCurvesTouch(const Contacts& contacts);
  void LeaveOutGivenAndEqual(const Contacts& contacts);
  void AddWithDirection(const Contacts& contacts, size_t first, size_t second, const Place& place);

  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const configuration_;
  const VekTolerance& tolerance_;
  const double largestRadius_;
  // FindTouchingPairs sets this and Solve hands it to the search. It is not cleared in between, so
  // once one part of the contacts shares a stretch, the parts solved after it count as sharing
  // too.
  bool sharesStretch_ = false;
  VekTangentCircles found_;
};

// The circle by the tangent at one place and the place that is farthest from it, unless a side forbids it.
void Finder::AddCircle(const Contacts& contacts, const std::vector<Place>& places) {
  // The longest chord is taken because the radius is its square divided by its height over the
  // tangent: on a short chord, a small error of the tangent changes that height, and so the
  // circle, much more. Places that coincide have distance 0 and are not chosen.
  double largest = 0;
  const Place *from = nullptr, *to = nullptr;
  for (const Place& a : places)
    for (const Place& b : places)
      if (a.tangent.SquareNorm() > 0 && a.point.DistanceTo(b.point) > largest)
        largest = a.point.DistanceTo(b.point), from = &a, to = &b;
  if (!from) return;
  // The centre lies on the normal at a signed distance t from `from`, as far from `to` as from
  // `from`, which gives t = square / (2 * across). With the tangent (1, 0) at the origin and the
  // chord (1, 1), across is 1 and square is 2, so the centre is (0, 1) and the radius 1. The
  // tangent must have length 1 for this.
  const VekMathVector2D chord = to->point - from->point, normal(-from->tangent[1], from->tangent[0]);
  const double across = normal * chord, square = chord.SquareNorm();
  // Says that the radius is below the model size. It also turns away a chord along the tangent,
  // where `across` is 0 and the divisions below would fail.
  if (!(2 * std::fabs(across) * tolerance_.ModelSize() > square)) return;
  VekTangentCircle circle;
  circle.centre = from->point + normal * (0.5 * square / across);
  circle.radius = 0.5 * square / std::fabs(across);
  for (size_t i = 0; i < contacts.size(); ++i) {
    const VekMathVector2D& tangent = places[i].tangent;
    circle.contacts[i] = {places[i].point, places[i].param, 0};
    if (!(tangent.SquareNorm() > 0)) continue;
    // Positive where the centre lies to the left of the tangent: for the tangent (1, 0) and a
    // centre straight above the place, the side is 1.
    const double side = tangent ^ (circle.centre - places[i].point);
    circle.contacts[i].side = side > 0 ? 1 : -1;
    // An asked side of 0 makes the product 0 and so accepts both. One contact on the wrong side
    // drops the whole circle.
    if (contacts[i].side * side < 0) return;
  }
  found_.circles.push_back(circle);
}

// Two of the contacts are one place with a direction.
void Finder::AddWithDirection(const Contacts& contacts, size_t first, size_t second, const Place& place) {
  // The indices 0, 1 and 2 add up to 3, so first 0 and second 2 leave 1. This holds for exactly
  // three contacts, which Run checks before it calls the two methods that lead here.
  const size_t third = 3 - first - second;
  VekCircleContact directed;
  directed.point = place.point, directed.tangent = place.tangent;
  // A finder of its own keeps these circles apart from those in `found_`, as they have two
  // contacts, the directed place as 0 and the third as 1, and must be renumbered first. The asked
  // side of the third contact is already checked in there.
  Finder finder(factory_, configuration_, tolerance_, largestRadius_);
  finder.Solve({directed, contacts[third]});
  for (const VekTangentCircle& circle : finder.found_.circles) {
    VekTangentCircle whole = circle;
    whole.contacts[third] = circle.contacts[1];
    bool isAllowed = true;
    for (const size_t i : {first, second}) {
      whole.contacts[i] = {place.point, {}, 0};
      const VekCircleContact& contact = contacts[i];
      if (!contact.curve) continue;
      // Curves that touch may run against each other.
      const VekMathVector2D centre = circle.centre - place.point;
      // The place is looked up again on each of the two curves, because the side depends on the
      // curve's own tangent. One circle can thus be on side 1 of the first curve and on side -1 of
      // the second.
      std::unique_ptr<VekInclusionPtPCrv> inclusion(VekCreateInclusion(
          factory_, configuration_, contact.curve->GetSurface()->CreateParam(place.point[0], place.point[1]),
          contact.curve, tolerance_.Resolution(), contact.limits, VekSkillRunNow));
      inclusion->BeginningPoint();
      // The place is the same for all circles, so a curve that misses it does so at the first
      // circle, and the call ends before any is added.
      if (!inclusion->NextPoint()) return;
      VekMathVector2D tangent;
      VekSurParam unused;
      inclusion->GetParam(whole.contacts[i].param);
      contact.curve->EvalUV(whole.contacts[i].param, VekCrvEvalCommand::EvalUpToFirstDerivative, &unused, &tangent);
      whole.contacts[i].side = (tangent ^ centre) > 0 ? 1 : -1;
      isAllowed = isAllowed && contact.side * whole.contacts[i].side >= 0;
    }
    if (isAllowed) found_.circles.push_back(whole);
  }
  // A whole family touches the third curve only where this passes through the place, not elsewhere on the tangent.
  const VekCircleContact& other = contacts[third];
  if (!finder.found_.hasContinuum || !other.curve) return;
  std::unique_ptr<VekInclusionPtPCrv> inclusion(VekCreateInclusion(
      factory_, configuration_, other.curve->GetSurface()->CreateParam(place.point[0], place.point[1]), other.curve,
      tolerance_.Resolution(), other.limits, VekSkillRunNow));
  inclusion->BeginningPoint();
  if (inclusion->NextPoint()) found_.hasContinuum = true;
}

// A point that lies on a curve but for rounding is moved onto it: beside it, circles would touch the curve before and
// after the point, or miss it.
Contacts Finder::PutPointsOnCurves(Contacts contacts) const {
  for (VekCircleContact& contact : contacts) {
    if (contact.curve || contact.HasDirection() || contact.radius > 0) continue;
    // Shrinks to the distance of the best curve so far and is the reach of the next lookup, so a
    // later curve takes the point over only if it is about as near or nearer.
    double nearest = tolerance_.Resolution();
    // Distances are measured from the point as it was given. Measured from the moved one, the
    // point could wander from curve to curve by more than the resolution.
    const VekMathPoint2D given = contact.point;
    for (const VekCircleContact& other : contacts) {
      if (!other.curve) continue;
      std::unique_ptr<VekInclusionPtPCrv> inclusion(
          VekCreateInclusion(factory_, configuration_, other.curve->GetSurface()->CreateParam(given[0], given[1]),
                             other.curve, nearest, other.limits, VekSkillRunNow));
      inclusion->BeginningPoint();
      if (!inclusion->NextPoint()) continue;
      VekCrvParam param;
      inclusion->GetParam(param);
      const VekSurParam at = other.curve->GetSurParam(param);
      contact.point.SetCoord(at.GetParamU(), at.GetParamV());
      nearest = contact.point.DistanceTo(given);
    }
  }
  return contacts;
}

// The contacts with the curves cut where they pass through given points. Closer to such a point than the resolution,
// chords to it have no direction, and circles are those that touch the curve in the point itself.
std::vector<Contacts> Finder::CutAtPoints(const Contacts& contacts) const {
  std::vector<Contacts> parts{contacts};
  const auto cut = [&](size_t i, double low, double high) {
    std::vector<Contacts> shorter;
    for (const Contacts& part : parts) {
      const VekCrvLimits& limits = part[i].limits;
      // Within limits 0 to 10, a cut from 4 to 4.1 leaves 0 to 4 and 4.1 to 10. A cut from -0.1 to
      // 0.1 at the start leaves just 0.1 to 10, as the other range is empty and skipped below. A
      // part that the cut misses comes out once and unchanged.
      const double ranges[2][2] = {{limits.GetLowParam(), std::min(limits.GetHighParam(), low)},
                                   {std::max(limits.GetLowParam(), high), limits.GetHighParam()}};
      for (const auto& range : ranges) {
        if (!(range[0] < range[1])) continue;
        shorter.push_back(part);
        shorter.back()[i].limits = VekCrvLimits(range[0], range[1], limits.GetReference());
      }
    }
    parts = std::move(shorter);
  };
  for (size_t i = 0; i < contacts.size(); ++i)
    for (const VekCircleContact& other : contacts) {
      const VekPCurve* curve = contacts[i].curve;
      if (!curve || other.curve) continue;
      // A closed curve passes through its closing point at both ends.
      std::vector<VekCrvParam> params{contacts[i].limits.GetLow(), contacts[i].limits.GetHigh()};
      std::unique_ptr<VekInclusionPtPCrv> inclusion(
          VekCreateInclusion(factory_, configuration_, curve->GetSurface()->CreateParam(other.point[0], other.point[1]),
                             curve, tolerance_.Epsg(), contacts[i].limits, VekSkillRunNow));
      // The lookup may find an end that is already in the list. That does no harm: to cut the same
      // stretch out again changes nothing.
      for (inclusion->BeginningPoint(); inclusion->NextPoint();) inclusion->GetParam(params.emplace_back());
      for (const VekCrvParam& param : params) {
        VekSurParam at;
        VekMathVector2D tangent, change;
        curve->EvalUV(param, VekCrvEvalCommand::EvalUpToSecondDerivative, &at, &tangent, &change);
        // Beside a place where the curve stands still, its speed does not tell how far the resolution reaches.
        const double speed = tangent.Norm(), reach = tolerance_.Resolution() / speed;
        // The ends were listed without a look at where they lie, so the distance is tested here.
        // The second test asks that the speed cannot change by its own size within the reach.
        if (VekMathPoint2D(at.GetParamU(), at.GetParamV()).DistanceTo(other.point) <= tolerance_.Epsg() &&
            reach * change.Norm() < speed)
          cut(i, param.GetParam() - reach, param.GetParam() + reach);
      }
    }
  return parts;
}

// A circle through a point on a curve can touch that curve in the point itself. CutAtPoints takes
// the surroundings of such points out of the search, and this puts back the circles that belong
// there: curve and point become one place with the curve's tangent.
void Finder::AddThroughPointsOnCurves(const Contacts& contacts) {
  for (size_t i = 0; i < contacts.size(); ++i)
    for (size_t j = 0; j < contacts.size(); ++j) {
      const VekPCurve* curve = contacts[i].curve;
      if (!curve || contacts[j].curve) continue;
      const VekMathPoint2D& point = contacts[j].point;
      std::unique_ptr<VekInclusionPtPCrv> inclusion(
          VekCreateInclusion(factory_, configuration_, curve->GetSurface()->CreateParam(point[0], point[1]), curve,
                             tolerance_.Epsg(), contacts[i].limits, VekSkillRunNow));
      // A curve may pass through the point more than once, with another tangent each time, so
      // every passage is solved for itself.
      for (inclusion->BeginningPoint(); inclusion->NextPoint();) {
        Place place{point, {}, {}};
        VekSurParam unused;
        inclusion->GetParam(place.param);
        curve->EvalUV(place.param, VekCrvEvalCommand::EvalUpToFirstDerivative, &unused, &place.tangent);
        place.tangent.Normalize();
        AddWithDirection(contacts, i, j, place);
      }
    }
}

// Where two curves touch each other, if only but for rounding, one circle touches both: others beside it are the same.
void Finder::AddWhereCurvesTouch(const Contacts& contacts) {
  for (const TouchingPair& pair : FindTouchingPairs(contacts))
    for (const VekTouch& touch : pair.touches) {
      const VekPCurve* const curves[] = {contacts[pair.on[0]].curve, contacts[pair.on[1]].curve};
      // The search's circles beside the touch have to go before the exact one is added below, or
      // that would be removed with them.
      std::erase_if(found_.circles, [&](const VekTangentCircle& circle) {
        // Signed along the first curve of the pair: a circle of radius 4 on its right side has
        // -0.25.
        const double curvature = circle.contacts[pair.on[0]].side / circle.radius;
        const auto isBeside = [&](int i) {
          return VekIsNear(curves[i], circle.contacts[pair.on[i]].param, touch.place[i],
                           2 * touch.GetReach(i, curvature));
        };
        return isBeside(0) && isBeside(1);
      });
      // Point, tangent and parameter come from the first curve. AddWithDirection looks the place
      // up on the second one and finds the side there.
      Place place{{}, {}, touch.place[0]};
      VekSurParam at;
      curves[0]->EvalUV(place.param, VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &place.tangent);
      place.point.SetCoord(at.GetParamU(), at.GetParamV());
      place.tangent.Normalize();
      AddWithDirection(contacts, pair.on[0], pair.on[1], place);
    }
}

// Pairs of curves that touch each other, but do not share a stretch. `shareStretch`: whether others do.
std::vector<Finder::TouchingPair> Finder::FindTouchingPairs(const Contacts& contacts, bool* shareStretch) const {
  std::vector<TouchingPair> pairs;
  for (size_t i = 0; i < contacts.size(); ++i)
    for (size_t k = i + 1; k < contacts.size(); ++k) {
      const VekPCurve* const curves[] = {contacts[i].curve, contacts[k].curve};
      const VekCrvLimits limits[] = {contacts[i].limits, contacts[k].limits};
      TouchingPair pair{{i, k}, {}};
      if (!curves[0] || !curves[1]) continue;
      // One curve given twice counts as sharing a stretch, without a call that compares it with
      // itself.
      const bool areApart = curves[0] != curves[1] && VekFindTouches(factory_, curves, limits, pair.touches);
      // Only ever turned on, so the caller has to start it with false.
      if (shareStretch) *shareStretch = *shareStretch || !areApart;
      if (areApart && !pair.touches.empty()) pairs.push_back(std::move(pair));
    }
  return pairs;
}

// By how much of its parameter a curve may end before a contact: an end typed with few decimals may miss that.
std::array<double, 2> Finder::GetSlack(const VekCircleContact& contact) const {
  constexpr double kMost = 0.01;  // of the curve, which may stand still there
  const double most = kMost * (contact.limits.GetHighParam() - contact.limits.GetLowParam());
  std::array<double, 2> slack{};
  VekSurParam at[2];
  VekMathVector2D tangents[2];
  for (const size_t end : {0, 1}) {
    contact.curve->EvalUV(end ? contact.limits.GetHigh() : contact.limits.GetLow(),
                          VekCrvEvalCommand::EvalUpToFirstDerivative, &at[end], &tangents[end]);
    // With limits 0 to 5, at most 0.05 is allowed. At speed 2 and resolution 0.001 the slack is
    // 0.0005; at speed 0 the quotient is infinite and the 0.05 serves instead.
    slack[end] = std::min(tolerance_.Resolution() / tangents[end].Norm(), most);
  }
  // A smooth closed curve has no end: there a contact would be found twice.
  if (at[0].DistanceTo(at[1]) <= tolerance_.Resolution() && tangents[0] * tangents[1] > 0 &&
      tangents[0].IsParallel(tangents[1], VekTangentSine))
    return {};
  // Reached also by closed curves that come back at a corner or in the opposite direction: these
  // do have two ends, and each keeps its slack.
  return slack;
}

// Adds the curves to a search. Circles that touch two of them where these touch each other are added later.
void Finder::AddCurves(const Contacts& contacts, const std::vector<size_t>& curves,
                       const std::vector<TouchingPair>& touching, Search& search) const {
  const auto getParameters = [&](size_t i, const VekCrvParam& place) {
    return VekGetParametersOf(contacts[i].curve, contacts[i].limits, place);
  };
  // `parts` and `ranks` are indexed by contact, not by position in `curves`. The order within
  // `parts[i]` matters, since the index of a part is what LeaveOut is told.
  std::vector<std::vector<VekCrvLimits>> parts(contacts.size());  // around the touches
  std::vector<int> ranks(contacts.size());                        // in the search
  for (const size_t i : curves) {
    std::vector<double> places;
    for (const TouchingPair& pair : touching)
      for (const int k : {0, 1})
        if (pair.on[k] == i)
          for (const VekTouch& touch : pair.touches)
            for (const double place : getParameters(i, touch.place[k])) places.push_back(place);
    parts[i] = VekGetPartsAround(contacts[i].curve, contacts[i].limits, places);
    // The slack is a temporary array that lives until the end of this statement, so its pointer is
    // good for this call alone.
    ranks[i] = search.AddCurve(contacts[i].curve, contacts[i].limits, GetSlack(contacts[i]).data(), parts[i]);
  }
  const auto findParts = [&](size_t i, const VekCrvParam& place) {
    std::vector<std::array<int, 2>> found;
    for (const double at : getParameters(i, place)) {
      // Needs the parts in ascending order. It finds the first one that does not end before `at`;
      // as there are gaps between parts, its start is tested too. With parts 1 to 2 and 5 to 6, a
      // place at 5.5 gives index 1 and a place at 3 gives none.
      const auto part = std::partition_point(parts[i].begin(), parts[i].end(),
                                             [&](const VekCrvLimits& one) { return one.GetHighParam() < at; });
      if (part != parts[i].end() && part->GetLowParam() <= at)
        found.push_back({ranks[i], static_cast<int>(part - parts[i].begin())});
    }
    return found;
  };
  // Leaves out pairs of parts, not the parts themselves: either curve may still be touched there
  // together with another place of the other curve. The lower contact comes first, as in the
  // lookup of IsLeftOut.
  for (const TouchingPair& pair : touching)
    for (const VekTouch& touch : pair.touches)
      for (const auto& first : findParts(pair.on[0], touch.place[0]))
        for (const auto& second : findParts(pair.on[1], touch.place[1])) search.LeaveOut(first, second);
}

// Rests on one property of the circle: the angles of the tangents at two of its places add up to
// twice the angle of the chord between them, up to full turns. Contacts are split by kind first,
// because a curve brings an unknown tangent, a direction a known one, and a plain point none.
void Finder::Solve(const Contacts& contacts, const std::vector<TouchingPair>& touching) {
  std::vector<size_t> curves, points;
  size_t directed = contacts.size();
  for (size_t i = 0; i < contacts.size(); ++i) {
    if (contacts[i].curve)
      curves.push_back(i);
    else if (contacts[i].HasDirection())
      directed = i;
    else
      points.push_back(i);
  }
  const auto placeAtPoint = [&](size_t i) {
    Place place{contacts[i].point, contacts[i].tangent, {}};
    if (contacts[i].HasDirection()) place.tangent.Normalize();
    return place;
  };
  // With no curve there is nothing to search. One contact needs a direction here, or AddCircle
  // finds no place to start from and adds nothing.
  if (curves.empty()) {
    std::vector<Place> places;
    for (size_t i = 0; i < contacts.size(); ++i) places.push_back(placeAtPoint(i));
    AddCircle(contacts, places);
    return;
  }

  Search search(tolerance_);
  search.ExpectContinuum(sharesStretch_);
  search.SetLargestRadius(largestRadius_);
  AddCurves(contacts, curves, touching, search);
  const int n = static_cast<int>(curves.size());
  // Conditions name places by number, the curves from 0 to n - 1 and the points after them in the
  // order in which they are added. Another order here would attach the chords below to the wrong
  // places.
  for (const size_t i : points) search.AddPoint(contacts[i].point);
  if (directed < contacts.size()) search.AddPoint(contacts[directed].point);

  // Seen along circles of one sense, the tangent of a curve on the other side counts half a turn more. A search needs
  // to know only which curves are on one side; it finds the circles of both senses.
  const bool hasSides = directed < contacts.size() || n > 1;
  // The first curve is the reference, and bit k - 1 of `choice` tells whether number k lies on the
  // other side. For three curves there are four choices; choice 2 puts just the last one opposite.
  const int others = n + (directed < contacts.size()) - 1;
  for (int choice = 0; choice < (hasSides ? 1 << others : 1); ++choice) {
    std::vector<size_t> sided = curves;
    if (directed < contacts.size()) sided.push_back(directed);
    const auto isOpposite = [&](int k) { return k > 0 && (choice >> (k - 1) & 1); };
    bool isAsked = true;
    for (int i = 0; i <= others; ++i)
      for (int k = 0; k < i; ++k) {
        // If two contacts both have an asked side, the choice must agree on whether these differ.
        // With the sides 1, -1 and 0, choices 1 and 3 remain.
        const int product = contacts[sided[i]].side * contacts[sided[k]].side;
        isAsked = isAsked && (product == 0 || (product < 0) == (isOpposite(i) != isOpposite(k)));
      }
    if (!isAsked) continue;
    // The side that is asked of one curve tells it for all of them.
    std::array<int, Search::kRoom> sides = {};
    // Several contacts may tell the side, but they agree after the test above. With the sides 1,
    // -1 and 0, choice 1 gives 1, -1, 1 and choice 3 gives 1, -1, -1. If no side is asked, all
    // stay 0.
    for (int i = 0; i <= others; ++i)
      for (int k = 0; k < n; ++k)
        if (const int side = contacts[sided[i]].side; side != 0)
          sides[k] = (side > 0) == (isOpposite(i) == isOpposite(k)) ? 1 : -1;
    const auto turn = [&](int i, int k) { return isOpposite(i) != isOpposite(k) ? VekPI : 0; };

    std::vector<Search::Condition> conditions;
    if (n == 3) {
      // Each entry holds chords as from, to and factor, then the factors of the tangents, then the
      // constant that the sum must equal up to full turns. On a circle run counterclockwise,
      // places at 0 and 90 degrees have tangents at 90 and 180 and a chord at 135: 270 - 90 - 180
      // = 0. With the second curve reversed, the sum is 180, which is `turn`. The last three
      // entries are differences of the first three, so the same circles meet them.
      conditions = {{{{0, 1, 2}}, {-1, -1, 0}, turn(0, 1)},
                    {{{0, 2, 2}}, {-1, 0, -1}, turn(0, 2)},
                    {{{1, 2, 2}}, {0, -1, -1}, turn(1, 2)},
                    // Leaves out the chord between two curves that meet, which has no direction.
                    {{{0, 2, 2}, {1, 2, -2}}, {-1, 1, 0}, turn(0, 1)},
                    {{{0, 1, 2}, {2, 1, -2}}, {-1, 0, 1}, turn(0, 2)},
                    {{{1, 0, 2}, {2, 0, -2}}, {0, -1, 1}, turn(1, 2)}};
    } else if (n == 2) {
      // Place 2 is the point. Its tangent is unknown, so it appears just in the difference of two
      // chord conditions, where that tangent cancels out.
      conditions = {{{{0, 1, 2}}, {-1, -1, 0}, turn(0, 1)}, {{{0, 2, 2}, {1, 2, -2}}, {-1, 1, 0}, turn(0, 1)}};
    } else if (directed < contacts.size()) {
      // The tangent at place 1 is given, so its angle moves into the constant.
      conditions = {{{{0, 1, 2}}, {-1, 0, 0}, AngleOf(contacts[directed].tangent) + turn(0, 1)}};
    } else {
      // Two chord conditions are added, and the unknown tangents at the two points are replaced by
      // twice the angle of the chord between these. With the curve's place at 0 degrees of a
      // circle and the points at 90 and 180, this reads 270 + 360 - 180 = 450 = 2 * 225. Needs
      // exactly two points.
      const VekMathVector2D chord = contacts[points[1]].point - contacts[points[0]].point;
      conditions = {{{{0, 1, 2}, {0, 2, 2}}, {-2, 0, 0}, 2 * AngleOf(chord)}};
    }
    search.Run(conditions, sides);
    // Joined with what earlier choices and parts have found, since one of them is enough.
    found_.hasContinuum = found_.hasContinuum || search.HasContinuum();
    found_.gaveUp = found_.gaveUp || search.GaveUp();
    for (const Search::Solution& solution : search.GetSolutions()) {
      std::vector<Place> places(contacts.size());
      for (size_t i = 0; i < contacts.size(); ++i) places[i] = placeAtPoint(i);
      // Solutions count curves in the order of AddCurves, while AddCircle expects places in the
      // order of the contacts.
      for (int k = 0; k < n; ++k) places[curves[k]] = {solution[k].point, solution[k].tangent, solution[k].param};
      AddCircle(contacts, places);
    }
  }
}

// One or two curves.
void Finder::SolveRadius(const Contacts& contacts, size_t radius) {
  // The contact at `radius` carries a length and no place, so it is not added to the search, and
  // its entry in the circles stays as constructed.
  Search search(tolerance_);
  std::vector<size_t> curves;
  size_t point = contacts.size();
  for (size_t i = 0; i < contacts.size(); ++i)
    if (contacts[i].curve)
      curves.push_back(i), search.AddCurve(contacts[i].curve, contacts[i].limits, GetSlack(contacts[i]).data());
    else if (i != radius)
      point = i;
  if (point < contacts.size()) search.AddPoint(contacts[point].point);
  for (int choice = 0; choice < 1 << curves.size(); ++choice) {
    Search::Radius asked{contacts[radius].radius, {1, 1}};
    bool isAsked = true;
    for (size_t k = 0; k < curves.size(); ++k) {
      // Bit k of `choice` puts the centre to the right of curve k, so one curve takes two searches
      // and two take four, less those that an asked side rules out.
      asked.sides[k] = choice >> k & 1 ? -1 : 1;
      isAsked = isAsked && contacts[curves[k]].side * asked.sides[k] >= 0;
    }
    if (!isAsked) continue;
    search.Run(asked);
    found_.hasContinuum = found_.hasContinuum || search.HasContinuum();
    found_.gaveUp = found_.gaveUp || search.GaveUp();
    for (const Search::Solution& solution : search.GetSolutions()) {
      VekTangentCircle circle;
      const VekMathVector2D& tangent = solution[0].tangent;
      circle.radius = asked.radius;
      // The left normal, turned over for side -1: with the tangent (1, 0) at the origin and radius
      // 5, that side gives the centre (0, -5).
      circle.centre = solution[0].point + VekMathVector2D(-tangent[1], tangent[0]) * (asked.sides[0] * asked.radius);
      for (size_t k = 0; k < curves.size(); ++k)
        circle.contacts[curves[k]] = {solution[k].point, solution[k].param, asked.sides[k]};
      if (point < contacts.size()) circle.contacts[point].point = contacts[point].point;
      found_.circles.push_back(circle);
    }
  }
}

// A given circle that touches the others is no solution. Of equal ones, the search's own come first and are less exact.
void Finder::LeaveOutGivenAndEqual(const Contacts& contacts) {
  constexpr double kBeside = 0.01;  // of the radius, between their contacts
  std::vector<VekTangentCircle>& circles = found_.circles;
  const double resolution = tolerance_.Resolution();
  const auto liesOn = [&](const VekCircleContact& contact, double ratio, const VekTangentCircle& circle) {
    constexpr double kSameCurvature = 0.01;  // a short piece of another curve may come as near
    VekCrvParam param;
    VekSurParam at;
    VekMathVector2D tangent, bend;
    param.SetParam(ratio, contact.limits);
    contact.curve->EvalUV(param, VekCrvEvalCommand::EvalUpToSecondDerivative, &at, &tangent, &bend);
    const double distance = circle.centre.DistanceTo({at.GetParamU(), at.GetParamV()}), speed = tangent.Norm();
    // The usual curvature of a parametric curve. Times the radius it is 1 on the circle itself and
    // 0 on a straight line, which is therefore not taken for the circle however near it lies.
    const double curvature = std::fabs(tangent ^ bend) / (speed * speed * speed);
    return std::fabs(distance - circle.radius) <= resolution &&
           std::fabs(curvature * circle.radius - 1) <= kSameCurvature;
  };
  const auto isGiven = [&](const VekTangentCircle& circle) {
    // Three places are tested because two can lie on many circles. They keep away from the ends,
    // which coincide on a closed curve.
    return std::any_of(contacts.begin(), contacts.end(), [&](const VekCircleContact& contact) {
      return contact.curve && liesOn(contact, 0.1, circle) && liesOn(contact, 0.4, circle) &&
             liesOn(contact, 0.8, circle);
    });
  };
  const auto areEqual = [&](const VekTangentCircle& a, const VekTangentCircle& b) {
    // Centre and radius are not enough: the same circle may touch a curve at two places, and both
    // contacts are wanted. At radius 50, contacts up to 0.5 apart count as one.
    bool areNear = a.centre.DistanceTo(b.centre) <= resolution && std::fabs(a.radius - b.radius) <= resolution;
    for (size_t i = 0; i < contacts.size(); ++i)
      areNear = areNear && a.contacts[i].point.DistanceTo(b.contacts[i].point) <= kBeside * a.radius;
    return areNear;
  };
  std::erase_if(circles, isGiven);
  VekPlacesInSpace centres;  // of those that stay, the last ones first
  std::vector<VekTangentCircle> kept;
  // Goes backwards so that the exact circles, which were added last, are kept and the search's own
  // are dropped as their copies.
  for (size_t i = circles.size(); i-- > 0;) {
    const VekMathPoint centre(circles[i].centre[0], circles[i].centre[1], 0);
    bool isKnown = false;
    centres.VisitNear(centre, resolution, [&](size_t k) { isKnown = isKnown || areEqual(circles[i], kept[k]); });
    // Both lists grow together, so the number that VisitNear reports is also the index in `kept`.
    if (!isKnown) kept.push_back(circles[i]), centres.Add(centre);
  }
  circles.assign(kept.rbegin(), kept.rend());
}

VekTangentCircles Finder::Run(const Contacts& given) {
  const Contacts contacts = PutPointsOnCurves(given);
  const auto radius = std::find_if(contacts.begin(), contacts.end(), [](const auto& it) { return it.radius > 0; });
  // May fill `found_` with circles or with the note of a continuum. For a given radius that note
  // alone is not accepted, and the search starts from an empty result.
  const bool isCanonical = VekFindCanonicalCircles(contacts, tolerance_, found_);
  if (radius != contacts.end()) {
    // Only the search can decide whether families of circles lie within the limits.
    if (!isCanonical || found_.hasContinuum) {
      found_ = {};
      SolveRadius(contacts, static_cast<size_t>(radius - contacts.begin()));
    }
  } else if (!isCanonical) {
    const bool hasPoint =
        contacts.size() == 3 && std::any_of(contacts.begin(), contacts.end(), [](const auto& it) { return !it.curve; });
    // The touching pairs are found anew for each part, since its limits differ. This also sets
    // `sharesStretch_` before Solve begins, which reads it.
    for (const Contacts& part : hasPoint ? CutAtPoints(contacts) : std::vector<Contacts>{contacts})
      Solve(part, FindTouchingPairs(part, &sharesStretch_));
    const auto curves = std::count_if(contacts.begin(), contacts.end(), [](const auto& it) { return it.curve; });
    if (contacts.size() == 3 && curves < 3) AddThroughPointsOnCurves(contacts);
    // Has to follow Solve, whose circles it removes, and to precede the removal of equal ones,
    // which prefers what came last.
    if (contacts.size() == 3 && curves > 1) AddWhereCurvesTouch(contacts);
    LeaveOutGivenAndEqual(contacts);
  }
  std::vector<VekTangentCircle>& circles = found_.circles;
  // Several circles may touch a curve at one place. Rounding must not choose between them: the next curve does, then
  // the sides.
  const auto getRank = [&](const VekTangentCircle& circle) {
    constexpr double kSteps = 1e7;  // of the limits
    // The first three entries are parameters and the last three sides, compared in this order.
    // Within limits 0 to 2, the parameters 0.5 and 0.50000001 both round to 2500000, so the next
    // entry decides. Contacts without a curve have 0 in the first half.
    std::array<double, 6> rank = {};
    for (size_t i = 0; i < contacts.size(); ++i) {
      const VekCrvLimits& limits = contacts[i].limits;
      const double length = limits.GetHigh() - limits.GetLow();
      if (contacts[i].curve && length > 0)
        rank[i] = std::round(kSteps * (circle.contacts[i].param - limits.GetLow()) / length);
      rank[3 + i] = circle.contacts[i].side;
    }
    return rank;
  };
  std::stable_sort(circles.begin(), circles.end(),
                   [&](const VekTangentCircle& a, const VekTangentCircle& b) { return getRank(a) < getRank(b); });
  return std::move(found_);
}

}  // namespace

VekTangentCircles VekFindTangentCircles(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        const Contacts& contacts, double largestRadius) {
  const auto on = std::find_if(contacts.begin(), contacts.end(), [](const auto& it) { return it.curve != nullptr; });
  const VekTolerance& model = VekToleranceOf(factory);
  // Without a curve there is no parameter to convert, and the tolerance of the model serves as it
  // is.
  if (on == contacts.end()) return Finder(factory, configuration, model, largestRadius).Run(contacts);
  // Parameters may be much shorter or longer than the surface; where they are about lengths, the model's values serve.
  const double ratio = std::pow(10, std::round(std::log10(VekGetResolutionUV(on->curve) / model.Resolution())));
  // Owns the copies that `searched` points to, so it must live until the run is over. It gives the
  // same copy for the same curve, on which the comparison of pointers in FindTouchingPairs relies.
  VekSmoothCurves smooth;
  Contacts searched = contacts;
  for (VekCircleContact& contact : searched)
    if (contact.curve) contact.curve = smooth.Get(contact.curve);
  // The tolerance is a temporary that the finder refers to. It lives until this whole statement
  // ends, so construction and Run have to stay in one expression.
  VekTangentCircles found =
      Finder(factory, configuration, VekTolerance(ratio * model.Scale()), largestRadius).Run(searched);
  // The parameters still refer to the smooth copies, which end with this function, so they are
  // made anew on the given curves.
  for (VekTangentCircle& circle : found.circles)
    for (size_t i = 0; i < contacts.size(); ++i)
      if (VekCrvParam& at = circle.contacts[i].param; contacts[i].curve)
        at = VekSmoothCurves::GetPlaceOn(contacts[i].curve, at);
  return found;
}
