/*
 * Cuts the arc of a blend where a speed of its sections changes sign, judges the stretches between
 * the cuts by the signs in their middles, and joins twisted neighbours to zones. The speeds come
 * from functions that cover one interval between two rows of the arc, so a place is split into an
 * interval and an offset from its row. Which way is forward is chosen after the stretches are
 * known, since one that runs back as a whole looks regular by itself. Looking for a sound place
 * and for a fold all along first tries single sections, to spare the search. Bad shapes of
 * chamfers have their own function and cuts, but report the same causes.
 */
#include "VekBlendTwists.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "SolveFunctionX.h"
#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendSides.h"
#include "VekConstantFilletTwistFunctionX.h"
#include "VekMathInterval.h"
#include "VekSegmentTwistFunctionX.h"
#include "VekTolerance.h"

namespace {

using Function = VekTwistFunctionX;

// The arc with everything that defines its sections.
struct Blend {
  // The first four members are references: a Blend lives on the stack of a public function and
  // must not outlast its arguments.
  const VekBlendArc& arc;
  const VekBlendLayout& layout;
  const VekBlendSides& sides;
  const VekTolerance& tolerance;
  VekSoftwareConfiguration* configuration;
  std::optional<double> conicWeight;

  // The functions that build a Blend ask this before they create a function of speeds, since
  // straight sections need the normals of both sides.
  bool IsKnown() const { return layout.centre >= 0 || (sides[0].HasNormal() && sides[1].HasNormal()); }
  // The parameter of the result counts from the row `interval`, so callers subtract the parameter
  // of that row. The weight matters just for sections with a centre.
  std::unique_ptr<Function> CreateFunction(int interval) const {
    if (layout.centre >= 0)
      return std::make_unique<VekConstantFilletTwistFunctionX>(arc, layout, interval, tolerance, conicWeight);
    return std::make_unique<VekSegmentTwistFunctionX>(arc, layout, sides, interval, tolerance);
  }
};

// A stretch between two places where anything turns back.
struct Stretch {
  double start, end;
  // A VekBlendTwist. VekFindTwists may still change it once the forward sense is known.
  int kind;
  int sense = 0;             // in which the centre moves across the sections
  int contacts[2] = {0, 0};  // in which they do
};

// A ball that fits a support nearly stands still, with one contact, while the other one runs round it. Such a contact
// follows the unevenness of the support, so it does not show which way is forward.
struct Resting {
  bool contacts[2], centre;
};
Resting FindResting(const Blend& blend) {
  // The smaller limit holds. With a resolution of 0.001, a longest way of 5 gives min(0.01, 0.05)
  // = 0.01, and one of 0.5 gives 0.005, so that a tiny blend does not seem to rest as a whole.
  constexpr double kMostWay = 10, kMostPart = 0.01;  // in resolutions; of the longest way
  const VekBlendArc& arc = blend.arc;
  const int columns[3] = {blend.layout.contacts[0].point.GetOrNone(), blend.layout.contacts[1].point.GetOrNone(),
                          blend.layout.centre.GetOrNone()};
  double ways[3] = {0, 0, 0};
  // Takes the farthest distance from the first row, not the length of the path. The loop ends at a
  // missing column, so a layout without a centre measures its contacts alone.
  for (int i = 0; i < 3 && columns[i] >= 0; ++i)
    for (int k = 1; k < arc.GetNumberOfRows(); ++k)
      ways[i] = std::max(
          ways[i], (VekMathVector(arc.points[k] + columns[i]) - VekMathVector(arc.points[0] + columns[i])).Norm());
  const double most = std::min(kMostWay * blend.tolerance.Resolution(), kMostPart * *std::max_element(ways, ways + 3));
  return {{ways[0] <= most, ways[1] <= most}, columns[2] >= 0 && ways[2] <= most};
}

// The code of a stretch, judged in its middle. `isShort`: nothing moves there by more than the resolution.
int Judge(const Function& function, const Resting& resting, double middle, double length, double resolution,
          bool& isShort, int& centre, int* contacts) {
  VekSectionSpeeds speeds;
  // Where no speeds can be had the stretch counts as short, and FindStretches drops it. The senses
  // then keep the zeros of the caller.
  isShort = !function.EvalSpeeds(middle, speeds);
  if (isShort) return VekBlendNoTwist;
  // Speed times length estimates the way over the stretch. With a resolution of 0.001, a speed of
  // -0.2 over a length of 0.01 gives 0.002 and the sense -1, but over 0.004 it gives 0.0008 and 0.
  const auto sense = [=](double speed) { return std::fabs(speed) * length <= resolution ? 0 : speed < 0 ? -1 : 1; };
  for (int i = 0; i < 2; ++i) contacts[i] = resting.contacts[i] ? 0 : sense(speeds.contacts[i]);
  const int first = contacts[0], second = contacts[1];
  centre = resting.centre ? 0 : sense(speeds.centre);
  isShort = first == 0 && second == 0 && centre == 0;
  // Without a moving centre there is nothing to compare the contacts with. If they run against
  // each other something folds, but not which side.
  if (centre == 0) return first * second < 0 ? VekBlendTwistsSomehow : VekBlendNoTwist;
  // A sense of 0 never makes a product negative, so a resting contact is not blamed: centre 1 with
  // contacts -1 and 0 gives the first twist, with -1 and -1 both.
  if (first * centre < 0) return second * centre < 0 ? VekBlendBothTwist : VekBlendFirstTwists;
  if (second * centre < 0) return VekBlendSecondTwists;
  return speeds.isInside && sense(speeds.slowest) < 0 ? VekBlendTwistsInside : VekBlendNoTwist;
}

// By which the contacts are oriented.
double GetStart(const VekBlendArc& arc) {
  // The first and the last row do not count as a start. Of five rows, 1 to 3 are taken, while 0
  // and 4 lead to the middle of the arc.
  const bool hasStart = arc.initRow > 0 && arc.initRow + 1 < arc.GetNumberOfRows();
  return hasStart ? arc.GetParam(arc.initRow) : 0.5 * arc.GetLength();
}

// The stretch that shows which way is forward: that of the start, or the longest one when the blend is twisted there. A
// start between twists does not count when both ends and most of the blend run the other way.
const Stretch* FindForward(const VekBlendArc& arc, const std::vector<Stretch>& stretches) {
  const double start = GetStart(arc);
  const Stretch *first = nullptr, *last = nullptr, *ofStart = nullptr, *longest = nullptr;
  const auto getLength = [](const Stretch& stretch) { return stretch.end - stretch.start; };
  double balance = 0;  // what runs in the positive sense, less what runs in the negative one
  for (const Stretch& stretch : stretches) {
    // Twisted stretches, and those whose centre rests, have no say in the direction. If no others
    // exist the result is null, which callers must handle.
    if (stretch.kind != VekBlendNoTwist || stretch.sense == 0) continue;
    if (!first) first = &stretch;
    last = &stretch;
    balance += stretch.sense * getLength(stretch);
    if (!ofStart && stretch.start <= start && start <= stretch.end) ofStart = &stretch;
    if (!longest || getLength(stretch) > getLength(*longest)) longest = &stretch;
  }
  if (!ofStart) return longest;
  const int back = -ofStart->sense;
  // Lengths 4, 1, 4 with senses 1, -1, 1 and the start in the middle give a balance of 7, so the
  // first stretch wins. Lengths 1, 5, 1 give -3, and the stretch of the start stays.
  return first->sense == back && last->sense == back && balance * back > 0 ? first : ofStart;
}

// The cause of a zone whose parts have these causes.
int Merge(int a, int b) {
  // A vague cause gives way to a definite one. Two different definite ones, as first and second,
  // become both; of two vague ones the earlier stays.
  const auto isVague = [](int kind) { return kind == VekBlendTwistsInside || kind == VekBlendTwistsSomehow; };
  if (a == b || isVague(b)) return a;
  return isVague(a) ? b : VekBlendBothTwist;
}

std::vector<Stretch> FindStretches(const Blend& blend) {
  const VekBlendArc& arc = blend.arc;
  // Kept until the end, one for each interval in order, because the stretches are judged after the
  // cuts of the whole arc are sorted.
  std::vector<std::unique_ptr<Function>> functions;
  std::vector<double> cuts = {0, arc.GetLength()};
  for (int i = 0; i + 1 < arc.GetNumberOfRows(); ++i) {
    Function& function = *functions.emplace_back(blend.CreateFunction(i));
    VekMathSetOfPointsND roots(1);
    for (const auto mode : {Function::kFirstContact, Function::kSecondContact, Function::kCentre, Function::kSlowest}) {
      // Relies on the order of the modes: those from kCentre on need a centre, and leaving the
      // loop here skips the slowest point, too.
      if (mode >= Function::kCentre && !function.HasCentre()) break;
      function.SetEvaluationMode(mode);
      SolveFunctionX(function, VekMathInterval(0, arc.GetParam(i + 1) - arc.GetParam(i)), roots, nullptr, 1,
                     blend.configuration);
      for (int k = 0; k < roots.GetNumberOfPoints(); ++k) cuts.push_back(arc.GetParam(i) + roots[k][0]);
    }
  }
  // Equal cuts do no harm: nothing moves over a length of zero, so Judge calls that stretch short
  // and it is dropped.
  std::sort(cuts.begin(), cuts.end());

  const Resting resting = FindResting(blend);
  std::vector<Stretch> stretches;
  for (size_t k = 1; k < cuts.size(); ++k) {
    const double middle = 0.5 * (cuts[k - 1] + cuts[k]);
    // Rows are no cuts, so a stretch may span several intervals. That of its middle supplies the
    // function and the offset.
    const int interval = arc.GetInterval(middle);
    bool isShort;
    Stretch stretch{cuts[k - 1], cuts[k], VekBlendNoTwist};
    stretch.kind = Judge(*functions[size_t(interval)], resting, middle - arc.GetParam(interval), cuts[k] - cuts[k - 1],
                         blend.tolerance.Resolution(), isShort, stretch.sense, stretch.contacts);
    if (!isShort) stretches.push_back(stretch);
  }
  return stretches;
}

}  // namespace

double VekFindSoundPlace(const VekBlendArc& arc, const VekBlendLayout& layout, const VekBlendSides& sides,
                         const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                         std::optional<double> conicWeight) {
  const Blend blend{arc, layout, sides, tolerance, configuration, conicWeight};
  const double start = GetStart(arc);
  if (!blend.IsKnown()) return start;
  const auto look = [&](double at, VekSectionSpeeds& speeds) {
    const int interval = arc.GetInterval(at);
    return blend.CreateFunction(interval)->EvalSpeeds(at - arc.GetParam(interval), speeds);
  };
  // Products of zero pass, so a resting contact or centre does not make a section unsound.
  const auto isSound = [](const VekSectionSpeeds& speeds) {
    return speeds.contacts[0] * speeds.centre >= 0 && speeds.contacts[1] * speeds.centre >= 0 &&
           !(speeds.isInside && speeds.slowest < 0);
  };
  VekSectionSpeeds here, end;
  if (!look(start, here)) return start;
  // Overwrites `end` at each call. An end counts as running back just when it is sound itself,
  // since a twisted section does not show a direction.
  const auto runsBack = [&](double at) { return look(at, end) && isSound(end) && end.centre * here.centre < 0; };
  // Both ends must run back before a sound start is doubted; this is the cheap form of the test in
  // FindForward. Otherwise the start is returned without a search.
  if (isSound(here) && !(runsBack(0) && runsBack(arc.GetLength()))) return start;
  const std::vector<Stretch> stretches = FindStretches(blend);
  const Stretch* const forward = FindForward(arc, stretches);
  return forward ? 0.5 * (forward->start + forward->end) : start;
}

std::vector<VekBlendTwistZone> VekFindTwists(const VekBlendArc& arc, const VekBlendLayout& layout,
                                             const VekBlendSides& sides, const VekTolerance& tolerance,
                                             VekSoftwareConfiguration* configuration,
                                             std::optional<double> conicWeight) {
  const Blend blend{arc, layout, sides, tolerance, configuration, conicWeight};
  if (!blend.IsKnown()) return {};
  std::vector<Stretch> stretches = FindStretches(blend);
  // Where whole sections run back, the blend lies on itself.
  const Stretch* const forward = FindForward(arc, stretches);
  // Zero when no stretch shows the direction. Then the products below are zero as well, and the
  // causes stay as Judge found them.
  const int sense = forward ? forward->sense : 0;
  for (Stretch& stretch : stretches) {
    if (stretch.sense * sense >= 0) continue;
    // The contacts go on while the centre runs back. For an envelope that is no twist and the
    // cause is cleared; for other layouts it stays.
    const bool isOnlyCentre = stretch.contacts[0] * sense > 0 && stretch.contacts[1] * sense > 0;
    if (stretch.kind == VekBlendNoTwist)
      stretch.kind = VekBlendBothTwist;
    else if (layout.isEnvelope && isOnlyCentre)
      stretch.kind = VekBlendNoTwist;
  }

  std::vector<VekBlendTwistZone> zones;
  bool isOpen = false;
  for (const Stretch& stretch : stretches) {
    const bool isTwisted = stretch.kind != VekBlendNoTwist;
    // A short stretch that was dropped between two twisted ones does not part them: the zone is
    // drawn over the gap to the end of the later one.
    if (isTwisted && isOpen)
      zones.back().end = stretch.end, zones.back().kind = Merge(zones.back().kind, stretch.kind);
    else if (isTwisted)
      zones.push_back({stretch.start, stretch.end, stretch.kind});
    isOpen = isTwisted;
  }
  return zones;
}

bool VekIsFoldedAllAlong(const VekBlendArc& arc, const VekBlendLayout& layout, const VekBlendSides& sides,
                         const VekTolerance& tolerance, VekSoftwareConfiguration* configuration) {
  const Blend blend{arc, layout, sides, tolerance, configuration, std::nullopt};
  if (!blend.IsKnown()) return false;
  // The first section of most blends shows that they are sound, without a search.
  VekSectionSpeeds speeds;
  // Strictly positive, so that a resting contact does not pass for a sound one but leads to the
  // search.
  if (blend.CreateFunction(0)->EvalSpeeds(0, speeds) && speeds.contacts[0] * speeds.centre > 0 &&
      speeds.contacts[1] * speeds.centre > 0)
    return false;
  const std::vector<Stretch> stretches = FindStretches(blend);
  // Without the first test an arc with no stretches would count as folded, since all_of holds for
  // an empty range. One stretch of another kind is enough to deny the fold.
  return !stretches.empty() && std::all_of(stretches.begin(), stretches.end(), [](const Stretch& stretch) {
    return stretch.kind == VekBlendFirstTwists || stretch.kind == VekBlendSecondTwists ||
           stretch.kind == VekBlendBothTwist;
  });
}

std::vector<VekBlendTwistZone> VekFindBadShapes(const VekBlendArc& arc, const VekBlendLayout& layout,
                                                const VekBlendSides& sides, const VekTolerance& tolerance,
                                                VekSoftwareConfiguration* configuration) {
  std::vector<VekBlendTwistZone> zones;
  for (int i = 0; i + 1 < arc.GetNumberOfRows(); ++i) {
    VekSkewFunctionX function(arc, layout, sides, i, tolerance);
    const double start = arc.GetParam(i), length = arc.GetParam(i + 1) - start;
    constexpr Function::Mode kContacts[] = {Function::kFirstContact, Function::kSecondContact};
    std::vector<double> cuts = {0, length};
    VekMathSetOfPointsND roots(1);
    for (const Function::Mode contact : kContacts) {
      function.SetEvaluationMode(contact);
      SolveFunctionX(function, VekMathInterval(0, length), roots, nullptr, 1, configuration);
      for (int k = 0; k < roots.GetNumberOfPoints(); ++k) cuts.push_back(roots[k][0]);
    }
    std::sort(cuts.begin(), cuts.end());
    for (size_t k = 1; k < cuts.size(); ++k) {
      const double middle = 0.5 * (cuts[k - 1] + cuts[k]), part = cuts[k] - cuts[k - 1];
      // The value in the middle is weighed with the length. With an Epsg of 0.001, a value of -0.5
      // is bad over a length of 0.01 (-0.005), but not over 0.001 (-0.0005).
      const bool isBad = std::any_of(std::begin(kContacts), std::end(kContacts), [&](Function::Mode contact) {
        function.SetEvaluationMode(contact);
        return function.Eval(middle) * part < -tolerance.Epsg();  // a contact that rests has no direction
      });
      if (!isBad) continue;
      const int kind = function.FindSharperSupport(middle) == 0 ? VekBlendFirstTwists : VekBlendSecondTwists;
      // Within an interval both sums are formed from the same numbers, so they can be compared
      // exactly. Zones of different causes stay apart here, while VekFindTwists merges them.
      if (!zones.empty() && zones.back().end == start + cuts[k - 1] && zones.back().kind == kind)
        zones.back().end = start + cuts[k];
      else
        zones.push_back({start + cuts[k - 1], start + cuts[k], kind});
    }
  }
  return zones;
}
