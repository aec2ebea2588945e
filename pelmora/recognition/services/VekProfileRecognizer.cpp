/*
 * Turns a sequence of points into a closed profile of pieces of reference curves, with straight
 * lines where no curve fits. RunOperator walks along the points and takes from each place the
 * longest stretch that FollowCurve finds among the curves near by, or the point alone. Join then
 * trims neighbouring stretches to a common place, and AddStretch and AddLine write the pieces in
 * the order of travel, noting for each point the numbers of its pieces. The reference curves have
 * to be set before the run, and the two getters only read what the last run left behind.
 */
#include "pelmora/recognition/VekProfileRecognizer.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <memory>
#include <numeric>

#include "VekBoxTree.h"
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathSetOfPointsND.h"
#include "VekProfileRecognizerImp.h"
#include "VekReportIf.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"

VekProfileRecognizer::~VekProfileRecognizer() = default;

VEK_CLASS_RECORD(VekProfileRecognizer, VekGeoOperator)

VekProfileRecognizerImp::VekProfileRecognizerImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekMathSetOfPointsND* points)
    : VekProfileRecognizer(factory), configuration_(configuration), tolerance_(factory->GetResolution()) {
  for (int i = 0; i < points->GetNumberOfPoints(); ++i) points_.emplace_back((*points)[i]);
}

VekProfileRecognizerImp::~VekProfileRecognizerImp() = default;

void VekProfileRecognizerImp::SetReferenceCurves(const VekListPtrVekCurve& curves,
                                                 const VekListPtrVekCrvLimits& limits) {
  // Earlier references are dropped first, so lists of different lengths leave none at all.
  references_.clear();
  if (VekReportIf(curves.Size() != limits.Size())) return;
  for (int i = 1; i <= curves.Size(); ++i) {
    // The lists count from 1. A pair with a null in it gets no reference, so the numbers in
    // references_ may differ from those in the lists.
    if (!curves[i] || !limits[i])
      VekOzmnull();
    else
      references_.push_back({curves[i], *limits[i]});
  }
}

// Takes the nearest place within the limits of the curve and accepts it up to the tolerance. The
// parameter is written on success only, so callers must not read it after a false.
bool VekProfileRecognizerImp::Locate(const VekMathPoint& point, int curve, double& param) const {
  const Reference& reference = references_[curve];
  const std::unique_ptr<VekDistanceMinPtCrv> distance(
      VekCreateDistanceMin(GetFactory(), configuration_.Get(), point, reference.curve, VekSkillUnrun));
  distance->SetLimits(reference.limits);
  distance->Run();
  // Written as a negation so that a distance that is not a number counts as a miss, too.
  if (!(distance->GetDistance() <= tolerance_)) return false;
  param = distance->GetParam().GetParam();
  return true;
}

// Adds as many whole periods as bring the parameter within half a period of `near`. With a period
// of 10, param 1 and near 9.5 the rounded quotient is 1 and the result 11. A curve whose ends lie
// apart has no other turn and gets its parameter back unchanged.
double VekProfileRecognizerImp::TurnTo(int curve, double param, double near) const {
  const Reference& reference = references_[curve];
  const VekMathPoint start = reference.curve->EvalPoint(reference.limits.GetLow());
  if (start.DistanceTo(reference.curve->EvalPoint(reference.limits.GetHigh())) > GetFactory()->GetResolution())
    return param;
  const double period = reference.limits.GetHighParam() - reference.limits.GetLowParam();
  return param + period * std::round((near - param) / period);
}

// As far as the points lie on the curve and do not turn back. A closed curve goes on beyond its end.
VekProfileRecognizerImp::Stretch VekProfileRecognizerImp::FollowCurve(int curve, int first) const {
  const Reference& reference = references_[curve];
  const double low = reference.limits.GetLowParam(), high = reference.limits.GetHighParam(), period = high - low;
  const auto eval = [&](double t) { return reference.curve->EvalPoint(reference.curve->CreateParam(t)); };
  const bool isClosed = eval(low).DistanceTo(eval(high)) <= GetFactory()->GetResolution();
  Stretch stretch;
  // This is the answer for a failure as well: no curve, and the point itself as both start and
  // end.
  stretch.first = stretch.last = first;
  stretch.start = stretch.end = GetPoint(first);
  if (!Locate(GetPoint(first), curve, stretch.from)) return stretch;
  stretch.to = stretch.from;
  const int count = static_cast<int>(points_.size());
  double sense = 0, t;
  // The index runs up to the count itself, which GetPoint takes as point 0 again. So a stretch can
  // close the ring, and its `last` may equal the count.
  for (int i = first + 1; i <= count && Locate(GetPoint(i), curve, t); ++i) {
    t = TurnTo(curve, t, stretch.to);  // the short way round
    const double step = t - stretch.to;
    // The first step that is not zero sets the sense, so repeated points neither set nor break it.
    // On a closed curve the stretch ends before it covers more than one turn; the small slack
    // still admits exactly one.
    if (step * sense < 0 || (isClosed && std::fabs(t - stretch.from) > period * (1 + 1e-9))) break;
    if (sense == 0) sense = step;
    stretch.to = t, stretch.last = i;
  }
  // One point alone makes no stretch: the curve stays -1 even though the point lies on it.
  if (stretch.last > first) {
    stretch.curve = curve;
    stretch.start = eval(stretch.from);
    // Only the place is evaluated back inside the limits; `to` keeps its turn, which AddStretch
    // needs to see the seam. With limits 0 to 10, a `to` of 12 is evaluated at 2 and one of -3 at
    // 7.
    stretch.end = eval(isClosed && (stretch.to < low || stretch.to > high)
                           ? stretch.to - period * std::floor((stretch.to - low) / period)
                           : stretch.to);
  }
  return stretch;
}

void VekProfileRecognizerImp::Join(Stretch& before, Stretch& after) {
  const double resolution = GetFactory()->GetResolution();
  // Lone points have nothing to trim, and ends that meet already need nothing. Any gap left here
  // is bridged by a line in RunOperator.
  if (before.curve < 0 || after.curve < 0 || before.end.DistanceTo(after.start) <= resolution) return;
  double t;
  const bool isEndOnNext = Locate(before.end, after.curve, t);
  if (!isEndOnNext && !Locate(after.start, before.curve, t)) return;  // such curves may cross elsewhere
  if (isEndOnNext) {  // the first point may lie amid a curve that begins at the last one
    const VekMathPoint place =
        references_[after.curve].curve->EvalPoint(references_[after.curve].curve->CreateParam(t));
    t = TurnTo(after.curve, t, after.from);
    // The end of the one must coincide with a place on the next curve that comes before its start
    // in the sense of travel. Then the next stretch is simply lengthened backwards, and no
    // crossing is needed.
    if (place.DistanceTo(before.end) <= resolution && (after.from - t) * (after.to - after.from) > 0) {
      after.from = t, after.start = place;
      // The number is counted back past point 0: with 8 points a last of 7 becomes -1, which
      // AddStretch turns into 7 again.
      after.first = before.last - static_cast<int>(points_.size());
      return;
    }
  }
  const std::unique_ptr<VekIntersectionCrvCrv> crossing(
      VekCreateIntersection(GetFactory(), configuration_.Get(), references_[before.curve].curve,
                            references_[after.curve].curve, VekSkillUnrun));
  crossing->UseLimits(&references_[before.curve].limits, &references_[after.curve].limits);
  crossing->Run();
  // Near the end that lies on both, as the points are near their curves.
  const double reach = std::max(before.end.DistanceTo(after.start), tolerance_) * 2;
  // Crossings beyond the reach are passed over. When none is near enough, both stretches stay as
  // they are.
  double nearest = reach;
  // The loop works on copies, because each crossing is measured against the untrimmed ends and
  // turned towards the untrimmed parameters.
  Stretch trimmedBefore = before, trimmedAfter = after;
  for (crossing->BeginningPoint(); crossing->NextPoint();) {
    const VekCrvParam a = crossing->GetCurveParam(references_[before.curve].curve, 1);
    const VekCrvParam b = crossing->GetCurveParam(references_[after.curve].curve, 2);
    const VekMathPoint place = references_[before.curve].curve->EvalPoint(a);
    const double distance = place.DistanceTo(isEndOnNext ? before.end : after.start);
    if (distance > nearest) continue;
    nearest = distance;
    // The crossing reports parameters inside the limits, while a stretch may have gone over the
    // seam; TurnTo brings them back into the turn of the stretch.
    trimmedBefore.to = TurnTo(before.curve, a.GetParam(), before.to);
    trimmedAfter.from = TurnTo(after.curve, b.GetParam(), after.from);
    // Both ends get the very same place, so that AddLine finds no gap between them.
    trimmedBefore.end = trimmedAfter.start = place;
  }
  before = trimmedBefore, after = trimmedAfter;
}

void VekProfileRecognizerImp::AddLine(const VekMathPoint& from, const VekMathPoint& to, int first, int last) {
  // Without this, stretches that meet would get a line of no length between them.
  if (from.DistanceTo(to) < GetFactory()->GetResolution()) return;
  VekCurve* const line = GetFactory()->CreateLine(from, to);
  profile_.push_back({line, line->GetLimits(), 1});
  // The line is in the profile already, so its size is the number of the line, counted from 1. The
  // remainder maps a `last` equal to the count to point 0.
  for (const int i : {first, last}) curvesOfPoints_[i % points_.size()].push_back(static_cast<int>(profile_.size()));
}

// Limits are stored ascending whatever the sense of travel, which the orientation carries instead:
// 1 forwards, -1 backwards.
void VekProfileRecognizerImp::AddStretch(const Stretch& stretch) {
  if (stretch.curve < 0) return;
  const Reference& reference = references_[stretch.curve];
  const double low = reference.limits.GetLowParam(), high = reference.limits.GetHighParam();
  const int orientation = stretch.to >= stretch.from ? 1 : -1;
  const auto add = [&](double a, double b) {
    // A stretch that begins or ends right on the seam would otherwise leave a piece without
    // length.
    if (b > a)
      profile_.push_back({reference.curve,
                          VekCrvLimits(reference.curve->CreateParam(a), reference.curve->CreateParam(b)), orientation});
  };
  const size_t before = profile_.size();
  const double a = std::min(stretch.from, stretch.to), b = std::max(stretch.from, stretch.to), period = high - low;
  // Over the seam of a closed curve in two pieces.
  if (a >= low && b <= high) {
    add(a, b);
  } else if (orientation > 0) {
    // Forwards with limits 0 to 10, from 8 to 12 gives 8 to 10 and then 0 to 2.
    add(a < low ? a + period : a, high);
    add(low, b > high ? b - period : b);
  } else {
    // Backwards the piece at the low end comes first: from 2 to -3 gives 0 to 2 and then 7 to 10,
    // both with orientation -1.
    add(low, b > high ? b - period : b);
    add(a < low ? a + period : a, high);
  }
  // Each point of the stretch gets the numbers of all its pieces, also when the seam parts it in
  // two. The size is added first since `first` may be negative after Join.
  for (size_t piece = before; piece < profile_.size(); ++piece)
    for (int i = stretch.first; i <= stretch.last; ++i)
      curvesOfPoints_[(i + points_.size()) % points_.size()].push_back(static_cast<int>(piece) + 1);
}

namespace {

// The reference curves near a point, found without asking all. They may come in any order: the tree has neighbours
// beside each other.
class Neighbours {
 public:
  Neighbours(const std::vector<VekMathBox>& boxes, double reach)
      : numbers_(Sort(boxes)), tree_(Arrange(boxes, numbers_)), squareReach_(reach * reach) {}

  std::vector<int> FindNear(const VekMathPoint& point) const {  // in their own order
    std::vector<int> found;
    // The tree knows the boxes by their arranged places only; numbers_ leads back to the
    // references.
    tree_.VisitNear(point, 0, tree_.GetSize() - 1, squareReach_, [&](int i) {
      found.push_back(numbers_[static_cast<size_t>(i)]);
      return true;
    });
    // RunOperator keeps the first of equally long stretches, so this order lets the lower
    // reference win whatever the tree looks like.
    std::sort(found.begin(), found.end());
    return found;
  }

 private:
  using Number = std::vector<int>::iterator;
  static std::vector<int> Sort(const std::vector<VekMathBox>& boxes) {
    std::vector<VekMathPoint> middles;
    for (const VekMathBox& box : boxes) middles.push_back(box.GetBoxCenter());
    std::vector<int> numbers(boxes.size());
    std::iota(numbers.begin(), numbers.end(), 0);
    Part(middles, numbers.begin(), numbers.end());
    return numbers;
  }
  // Across the longest side, where the tree parts them, too.
  static void Part(const std::vector<VekMathPoint>& middles, Number first, Number last) {
    const auto count = static_cast<size_t>(last - first);
    if (count < 3) return;
    const auto get = [&](int number) -> const VekMathPoint& { return middles[static_cast<size_t>(number)]; };
    VekMathBox all;
    for (Number it = first; it != last; ++it) all.AddInside(get(*it));
    VekMathPoint low, high;
    all.GetLow(low), all.GetHigh(high);
    int longest = 0;
    for (const int k : {1, 2})
      if (high[k] - low[k] > high[longest] - low[longest]) longest = k;
    // The first part gets the largest power of two below the count: 4 of 6, 4 of 8, 8 of 9. This
    // must agree with how the tree parts its range, or neighbours end up in different branches.
    const Number half = first + static_cast<std::ptrdiff_t>(std::bit_floor(count - 1));
    // A full sort is not needed: it is enough that nothing in the first part lies beyond anything
    // in the second along that side.
    std::nth_element(first, half, last, [&](int a, int b) { return get(a)[longest] < get(b)[longest]; });
    Part(middles, first, half), Part(middles, half, last);
  }
  static std::vector<VekMathBox> Arrange(const std::vector<VekMathBox>& boxes, const std::vector<int>& numbers) {
    std::vector<VekMathBox> arranged;
    for (const int number : numbers) arranged.push_back(boxes[static_cast<size_t>(number)]);
    return arranged;
  }

  // Must stay declared before tree_, since members are initialised in this order and the tree is
  // built from the sorted numbers.
  const std::vector<int> numbers_;
  const VekBoxTree tree_;
  const double squareReach_;
};

}  // namespace

int VekProfileRecognizerImp::RunOperator() {
  profile_.clear();
  curvesOfPoints_.assign(points_.size(), {});
  const int count = static_cast<int>(points_.size());
  for (const VekMathPoint& point : points_) VekRequireFinite(*this, "VekMathPoint", point);
  std::vector<VekMathBox> boxes(references_.size());
  for (size_t k = 0; k < boxes.size(); ++k) references_[k].curve->GetBoundingBox(references_[k].limits, boxes[k]);
  // The boxes are searched a little wider than Locate accepts, so that rounding in a box does not
  // hide a curve. A negative tolerance counts as zero here.
  const Neighbours neighbours(boxes, std::max(0., tolerance_) + GetFactory()->GetResolution());
  std::vector<Stretch> stretches;
  for (int i = 0; i < count;) {
    // The longest stretch from here; one that begins where the last ended needs only one more point.
    Stretch best;
    best.first = best.last = i;
    best.start = best.end = GetPoint(i);
    const bool follows = !stretches.empty() && stretches.back().curve >= 0;
    // First from the last point of the stretch before, so that both share it and can meet there;
    // from the point itself only if that gives nothing. After a lone point there is no stretch to
    // continue.
    for (const int start : {i - 1, i}) {
      if (start < i && !follows) continue;
      for (const int curve : neighbours.FindNear(GetPoint(start))) {
        const Stretch stretch = FollowCurve(curve, start);
        // From i - 1 a stretch has to reach i, from i it has to reach i + 1. Once one is found,
        // only a longer one replaces it.
        if (stretch.curve >= 0 && stretch.last > best.last - (best.curve < 0 && start < i)) best = stretch;
      }
      if (best.curve >= 0) break;
    }
    stretches.push_back(best);
    // `last` is at least i, so the loop moves on by one point or more each time.
    i = best.last + 1;
  }
  // A single stretch holds all the points and is left open, without a closing line. Otherwise the
  // points form a ring, and the last stretch is joined to the first.
  const bool isOpen = stretches.size() == 1 && stretches[0].curve >= 0;
  // All joins come before the first piece is written, because each changes two stretches and the
  // last one changes the first again.
  for (size_t i = 0; i < stretches.size() && !isOpen; ++i) Join(stretches[i], stretches[(i + 1) % stretches.size()]);
  for (size_t i = 0; i < stretches.size(); ++i) {
    AddStretch(stretches[i]);
    const Stretch& next = stretches[(i + 1) % stretches.size()];
    // A lone point starts and ends at itself, so these lines run from point to point where no
    // curve fits.
    if (!isOpen) AddLine(stretches[i].end, next.start, stretches[i].last, next.first);
  }
  return 0;
}

// Appends to the lists without emptying them. Each piece gets newly allocated limits, while the
// curve is the reference curve itself or the line made for the gap.
void VekProfileRecognizerImp::GetProfile(VekListPtrVekCurve& curves, VekListPtrVekCrvLimits& limits,
                                         VekRawCollint& orientations) const {
  for (const Piece& piece : profile_) {
    curves.Append(piece.curve);
    limits.Append(new VekCrvLimits(piece.limits));
    orientations.Append(piece.orientation);
  }
}

// The point counts from 0, but the curves from 1, in the order of GetProfile. A point out of
// range, or any before the first run, leaves the list as it was.
void VekProfileRecognizerImp::GetPointCurves(int point, VekRawCollint& curves) const {
  if (point < 0 || point >= static_cast<int>(curvesOfPoints_.size())) return;
  curves.RemoveAll();
  for (const int curve : curvesOfPoints_[point]) curves.Append(curve);
}

VekProfileRecognizer* CreateProfileRecognizer(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                              const VekMathSetOfPointsND* points) {
  // Only points in space are accepted; without a factory or points the result is null as well.
  if (VekReportIf(!factory || !points || points->GetDimension() != 3)) return nullptr;
  return new VekProfileRecognizerImp(factory, configuration, points);
}
