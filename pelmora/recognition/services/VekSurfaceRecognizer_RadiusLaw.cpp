// The radius of a variable fillet: where it has a value, where an offset folds, and its law.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekBisect.h"
#include "VekCurve.h"
#include "VekFilletSurface.h"
#include "VekFindPeak.h"
#include "VekHoldsBetween.h"
#include "VekMathConstants.h"
#include "VekOzmVersionLevels.h"
#include "VekSurface.h"
#include "VekSurfaceRecognizer_State.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/DistanceFactories.h"

// Samples the radius of a fillet along one direction and derives from it places, slopes, offset
// limits and a simple law. Measure cuts a section at a position and turns it into a radius and a
// centre, and most of the rest is built on that pair. FindRadius and FindOffset hand a function to
// Solve, which scans even steps and refines the hits. FindAnchors samples the radii, tests them
// for a constant law, lets FindCanonicity fit a line, an S shape or a cubic, and then places
// extrema and inflexions. Positions run from GetLow() to GetHigh(), whereas the helpers of the
// anchors work on shares from 0 to 1.
static constexpr int kLeastSteps = 80;

// At how many even steps to look for all waves of a law: some in each patch.
static int CountSteps(const VekRecognizedFace& face, int direction) {
  // A surface with 30 patches in the direction gets 120 steps; one with 10 patches would get 40
  // and is raised to 80.
  constexpr int kInPatch = 4;
  int patches[2];
  face.surface->GetNumberOfPatches(patches[0], patches[1]);
  return std::max(kLeastSteps, kInPatch * patches[direction]);
}

// At older levels only the search near a place is for balls.
VekSurfaceRecognizer::RadiusLaw::Measured VekSurfaceRecognizer::RadiusLaw::Choose(int level, int tool, int filletType) {
  // This test has to come before the others: at the level of the G2 law, a G2 fillet is measured
  // by its normals whatever the tool is.
  if (filletType == VariableG2 && level >= VekOzmVersionLevel_AdvFilletGeoRecognizer_G2RadiusLaw)
    return Measured::Normals;
  const bool isNew = level >= VekOzmVersionLevel_AdvFilletGeoRecognizer_NewRadiusLaw;
  return isNew || tool == VekSurfRecoExtractFromRadius ? Measured::Balls : Measured::Arcs;
}

// Gives back the radius and writes the centre that belongs to it, so that Eval and GetCentre
// cannot disagree about the way of measuring.
double VekSurfaceRecognizer::RadiusLaw::Measure(double position, VekMathPoint& centre) const {
  const std::vector<VekShapePoint> section = face_.GetSection(direction_, position);
  if (measured_ == Measured::Normals) {
    const VekNormalMeeting meeting(section, face_.angularTolerance);
    centre = meeting.centre;
    // The two sides may have different radii and signs; their mean size counts, so 4 and -6 give
    // 5.
    return 0.5 * (std::fabs(meeting.radii[0]) + std::fabs(meeting.radii[1]));
  }
  const VekContactBall ball(section);
  centre = measured_ == Measured::Balls ? ball.centre : ball.arcCentre;
  return measured_ == Measured::Balls ? std::fabs(ball.radius) : ball.arcRadius;
}

double VekSurfaceRecognizer::RadiusLaw::Eval(double position) const {
  VekMathPoint unused;
  return Measure(position, unused);
}

double VekSurfaceRecognizer::RadiusLaw::EvalSlope(double position) const {
  // A central difference over a small part of the range. At an end the outer place is clamped, so
  // the slope there is one-sided, and the division uses the distance that is left. For a range
  // from 0 to 10 the step is 0.001, and at 0 the slope is taken from 0 to 0.001.
  const double step = 1e-4 * (GetHigh() - GetLow());
  const double low = std::max(GetLow(), position - step), high = std::min(GetHigh(), position + step);
  return (Eval(high) - Eval(low)) / (high - low);
}

VekMathPoint VekSurfaceRecognizer::RadiusLaw::GetCentre(double position) const {
  VekMathPoint centre;
  Measure(position, centre);
  return centre;
}

// Takes the strongest bend towards the given side at evenly spread places across the fillet and
// gives the smallest or the largest of their radii of curvature. If no place bends to that side,
// the start value comes back: 0 for the largest, VekMathInfinite for the smallest. `place` may be
// null, and it is written only when a limit is found. face_.transverse must be positive, as it
// divides the way across.
double VekSurfaceRecognizer::RadiusLaw::GetOffsetLimit(double position, int side, bool isLargest,
                                                       VekSurParam* place) const {
  double limit = isLargest ? 0 : VekMathInfinite;
  for (int j = 0; j <= face_.transverse; ++j) {
    const VekSurParam here = face_.GetPlace(direction_, position, static_cast<double>(j) / face_.transverse);
    VekMathVector u, v, uu, uv, vv, normal;
    face_.surface->EvalFirstDeriv(here, u, v);
    face_.surface->EvalSecondDeriv(here, uu, uv, vv);
    if (!face_.surface->EvalNormal(here, normal)) continue;
    // Coefficients of the first and second fundamental forms. `side` flips the sign of the second
    // form, so that bending towards the chosen side counts as positive.
    const double E = u * u, F = u * v, G = v * v, L = side * (uu * normal), M = side * (uv * normal),
                 N = side * (vv * normal), det = E * G - F * F;
    // Where the two derivatives are parallel or vanish, the curvatures would need a division by
    // zero. The negated test also drops a determinant that is not a number.
    if (!(det > 0)) continue;
    // Mean and Gaussian curvature give the principal curvatures as mean ± sqrt(mean² - gauss). On
    // a cylinder of radius 5 that bends towards the side, mean is 0.1 and gauss 0, so the bend is
    // 0.2 and the limit 5. The root is clamped because rounding can make its argument slightly
    // negative where both curvatures are equal.
    const double mean = (E * N + G * L - 2 * F * M) / (2 * det), gauss = (L * N - M * M) / det;
    const double bend = mean + std::sqrt(std::max(0.0, mean * mean - gauss));  // the stronger towards that side
    if (bend > 0 && (isLargest ? 1 / bend > limit : 1 / bend < limit)) {
      limit = 1 / bend;
      if (place) *place = here;
    }
  }
  return limit;
}

template <class F>
std::vector<double> VekSurfaceRecognizer::RadiusLaw::Solve(const F& function, double value, double tolerance) const {
  // The scan sees a pair of solutions within one step only if the function touches or crosses the
  // value near a sample, so the steps follow the patches.
  const int steps = CountSteps(face_, direction_);
  std::vector<double> positions(steps + 1), misses(steps + 1), solutions;
  for (int k = 0; k <= steps; ++k) {
    positions[k] = GetLow() + (GetHigh() - GetLow()) * k / steps;
    misses[k] = function(positions[k]) - value;
  }
  // Solutions arrive in ascending order, so comparing with the last one is enough to drop a place
  // that was found twice, from two neighbouring steps for example.
  const auto add = [&](double position) {
    if (solutions.empty() || position - solutions.back() > 1e-6 * (GetHigh() - GetLow())) solutions.push_back(position);
  };
  for (int k = 0; k <= steps; ++k) {
    if (misses[k] == 0) {
      add(positions[k]);
      continue;
    }
    if (k < steps && misses[k] * misses[k + 1] < 0) {
      // Holds as long as the miss has the sign it has at sample k, which makes the crossing the
      // border for the bisection.
      const auto isBefore = [&](double position) { return (function(position) - value) * misses[k] > 0; };
      const double position = VekBisect(positions[k], positions[k + 1], isBefore).inside;
      // A sign change can also come from a function that leaps over the value; there the miss
      // stays large however close the bisection gets.
      if (std::fabs(function(position) - value) <= tolerance) add(position);  // no jump
      continue;
    }
    // An extremum that only touches the value; ends count.
    const bool isNear = (k == 0 || std::fabs(misses[k]) <= std::fabs(misses[k - 1])) &&
                        (k == steps || std::fabs(misses[k]) < std::fabs(misses[k + 1]));
    // The step before has already dealt with a crossing between k - 1 and k. Searching here again
    // would end at the same solution.
    const bool isCrossed = k > 0 && misses[k - 1] * misses[k] < 0;
    if (!isNear || isCrossed) continue;
    double a = positions[std::max(k - 1, 0)], b = positions[std::min(k + 1, steps)];
    // Each round drops the third next to the larger miss. After 60 rounds about 3e-11 of the
    // bracket is left, and its middle counts if it is within the tolerance.
    for (int i = 0; i < 60; ++i) {
      const double first = a + (b - a) / 3, second = b - (b - a) / 3;
      (std::fabs(function(first) - value) > std::fabs(function(second) - value) ? a : b) =
          std::fabs(function(first) - value) > std::fabs(function(second) - value) ? first : second;
    }
    if (std::fabs(function(0.5 * (a + b)) - value) <= tolerance) add(0.5 * (a + b));
  }

  // Where the function stays near the value from one solution to the next, rounding alone would tell how many there
  // are: at an extremum, and on a level stretch.
  const auto isLevel = [&](double from, double to) {
    return VekHoldsBetween(
        [&](double share) { return !(std::fabs(function(std::lerp(from, to, share)) - value) > tolerance); });
  };
  std::vector<double> distinct;
  // Joins a chain of neighbours as long as the stretch from one to the next is level, and puts the
  // middle of the chain in their place. Solutions at 2.0, 2.1 and 2.3 on one level stretch become
  // 2.15; a lone solution stays where it is.
  for (size_t i = 0, next; i < solutions.size(); i = next) {
    for (next = i + 1; next < solutions.size() && isLevel(solutions[next - 1], solutions[next]);) ++next;
    distinct.push_back(0.5 * (solutions[i] + solutions[next - 1]));
  }
  return distinct;
}

std::vector<double> VekSurfaceRecognizer::RadiusLaw::FindRadius(double radius, double tolerance) const {
  return Solve([this](double position) { return Eval(position); }, radius, tolerance);
}

std::vector<double> VekSurfaceRecognizer::RadiusLaw::FindOffset(double offset, bool isLargest, double tolerance) const {
  // The sign of the offset chooses the side, and its size is the radius of curvature to look for.
  const int side = offset > 0 ? 1 : -1;
  return Solve([&](double position) { return GetOffsetLimit(position, side, isLargest, nullptr); }, std::fabs(offset),
               tolerance);
}

// --- How it runs

namespace {

using Canonicity = VekSurfaceRecognizerTypes::LawCanonicity;

// The kinds of anchors of a law.
enum AnchorKind { kLeast, kLargest, kLow, kHigh, kFlat, kInflexion };

struct Anchor {
  double t;  // 0 to 1
  int kind;
};

// A polynomial of the way along the fillet that a law is near.
struct Polynomial {
  Canonicity kind = Canonicity::NoCanonicity;
  double inflexion = 0;  // a share of the range
  // Infinite until a fit succeeds, so a failed fit loses every comparison and lies outside any
  // finite band.
  double deviation = HUGE_VAL;
};

// `r`: radii; `shares`: how far along the fillet they are.
template <class F>
Polynomial Measure(Canonicity kind, double inflexion, const F& polynomial, const std::vector<double>& r,
                   const std::vector<double>& shares) {
  double deviation = 0;
  for (size_t k = 0; k < r.size(); ++k) {
    const double off = std::fabs(r[k] - polynomial(shares[k]));
    // Equal shares can make the divided differences of a cubic infinite or undefined. Such a fit
    // comes back as a failed one.
    if (!std::isfinite(off)) return {};
    deviation = std::max(deviation, off);
  }
  return {kind, inflexion, deviation};
}

// The line through both ends, or the cubic that starts and ends flat.
Polynomial FitEnds(const std::vector<double>& r, const std::vector<double>& shares) {
  // For radii from 2 to 6, the line has 3 at a quarter of the way and the flat-ended cubic 2.625.
  // With equal deviations the line wins.
  const double a = r.front(), change = r.back() - a;
  const Polynomial line = Measure(
      Canonicity::LinearLaw, 0, [&](double t) { return a + change * t; }, r, shares);
  const Polynomial flat = Measure(
      Canonicity::SShapeLaw, 0.5, [&](double t) { return a + change * t * t * (3 - 2 * t); }, r, shares);
  return line.deviation <= flat.deviation ? line : flat;
}

// The cubic through both ends and two places between, in Newton's form. It must bend to the other side.
Polynomial FitCubic(const std::vector<double>& r, const std::vector<double>& shares) {
  // With 81 radii these are the samples 0, 27, 54 and 80.
  const size_t at[] = {0, r.size() / 3, 2 * r.size() / 3, r.size() - 1};
  double t[4], c[4];
  for (const int i : {0, 1, 2, 3}) t[i] = shares[at[i]], c[i] = r[at[i]];
  // Divided differences in place. The inner loop runs downwards because c[i - 1] must still hold
  // the lower order when c[i] is worked out.
  for (int order = 1; order < 4; ++order)
    for (int i = 3; i >= order; --i) c[i] = (c[i] - c[i - 1]) / (t[i] - t[i - order]);
  // The zero of the second derivative of the Newton form. If c[3] is 0, the quotient is infinite
  // or undefined, and the negated test below refuses the fit, as it does for an inflexion at or
  // beyond an end.
  const double inflexion = (t[0] + t[1] + t[2]) / 3 - c[2] / (3 * c[3]);
  if (!(inflexion > 0 && inflexion < 1)) return {};
  const auto cubic = [&](double x) { return c[0] + (x - t[0]) * (c[1] + (x - t[1]) * (c[2] + (x - t[2]) * c[3])); };
  return Measure(Canonicity::CubicLaw, inflexion, cubic, r, shares);
}

// How often a law turns by more than the tolerance.
int CountTurns(const std::vector<double>& r, double tolerance) {
  // The first departure from the start counts as a turn too: radii 5, 6, 5 with a tolerance of 0.1
  // give two. Until then `last` stays at the first radius, so slow drift adds up instead of being
  // lost.
  int turns = 0, trend = 0;
  double last = r[0];  // the farthest value in the sense of the trend
  for (const double each : r) {
    const double change = each - last;
    if (trend * change > 0) {
      last = each;
    } else if (std::fabs(change) > tolerance) {
      trend = change > 0 ? 1 : -1, last = each, ++turns;
    }
  }
  return turns;
}

// Extrema and the ends of stretches that are level within the tolerance, in order. `r`: the radii at even distances.
template <class Radius>
std::vector<Anchor> FindExtrema(const Radius& radius, const std::vector<double>& r, double tolerance) {
  const int steps = static_cast<int>(r.size()) - 1;
  // Both ends, and the places between which the law only rises or only falls.
  std::vector<double> places;
  const double flat = 0.01 * tolerance;  // between neighbouring samples
  for (int k = 0; k <= steps;) {
    int last = k;
    while (last < steps && std::fabs(r[last + 1] - r[k]) <= flat) ++last;
    // Differences to the samples on either side of the run from k to last, whose radii equal r[k]
    // within `flat`. At an end of the law the missing neighbour counts as level.
    const double before = k > 0 ? r[k - 1] - r[k] : 0, after = last < steps ? r[last + 1] - r[last] : 0;
    const double from = static_cast<double>(k) / steps, to = static_cast<double>(last) / steps;
    // The bound grows with the number of steps, so a level run has to cover about the same share
    // of the fillet: more than 2 steps of 80, or more than 4 of 160. A long run gives both its
    // ends. A shorter one gives an end of the law, or a refined peak if both neighbours lie on the
    // same side: radii 4, 5, 4.2 give -1 and -0.8, hence a maximum.
    if (last - k > 2 * steps / kLeastSteps)
      places.insert(places.end(), {from, to});
    else if (k == 0 || last == steps)
      places.push_back(k == 0 ? 0 : 1);
    else if (before * after > 0)
      places.push_back(VekFindPeak([&](double t) { return before < 0 ? radius(t) : -radius(t); }, from - 1.0 / steps,
                                   to + 1.0 / steps, 60));
    k = last + 1;
  }

  std::vector<Anchor> anchors;
  const double least = *std::min_element(r.begin(), r.end()), largest = *std::max_element(r.begin(), r.end());
  // Neighbouring places whose radii lie within the tolerance of the first of them form one group,
  // so a ripple smaller than that yields no extrema of its own.
  for (size_t i = 0, next; i < places.size(); i = next) {
    const double level = radius(places[i]);
    const auto isLevel = [&](double t) { return std::fabs(radius(t) - level) <= tolerance; };
    for (next = i + 1; next < places.size() && isLevel(places[next]);) ++next;
    const double before = i > 0 ? radius(places[i - 1]) - level : 0,
                 after = next < places.size() ? radius(places[next]) - level : 0;
    // An end of the law has 0 on its open side and is judged by the other side alone: a law that
    // rises from its start has a least or low place there. A level stretch in the middle of a rise
    // or fall is flat.
    const int kind = before <= 0 && after <= 0   ? (level >= largest - tolerance ? kLargest : kHigh)
                     : before >= 0 && after >= 0 ? (level <= least + tolerance ? kLeast : kLow)
                                                 : kFlat;
    double from = places[i], to = places[next - 1];
    if (next > i + 1) {
      // A group is widened on both sides up to where the radius leaves the tolerance. The start
      // must not fall before the anchor put in last, or the anchors would be out of order; for i >
      // 0 there is such an anchor.
      if (i > 0) from = std::max(VekBisect(from, places[i - 1], isLevel).inside, anchors.back().t);
      if (next < places.size()) to = VekBisect(to, places[next], isLevel).inside;
      anchors.push_back({from, kind});
    }
    // A stretch gives two anchors of the same kind, a single place just this one.
    anchors.push_back({to, kind});
  }
  return anchors;
}

// Where a law bends from one side to the other between two places: there it is steepest, or flattest, but not level.
template <class Radius>
std::vector<double> FindInflexions(const Radius& radius, double from, double to) {
  constexpr int kSteps = 40;                     // more would take the ripples of approximated fillets for bends
  constexpr double kNoise = 0.1, kLevel = 0.01;  // of the largest slope
  std::vector<double> r, slope(kSteps);
  for (int k = 0; k <= kSteps; ++k) r.push_back(radius(std::lerp(from, to, static_cast<double>(k) / kSteps)));
  double steepest = 0;
  // Differences over two steps, not divided by their width, since they are only compared with one
  // another. The first and last samples have no such slope.
  for (int k = 1; k < kSteps; ++k) slope[k] = r[k + 1] - r[k - 1], steepest = std::max(steepest, std::fabs(slope[k]));

  std::vector<double> places;
  int trend = 0, best = 1;  // of the slope
  for (int k = 2; k < kSteps; ++k) {
    // `best` follows the slope as long as it moves with the trend. A move against it counts once
    // it exceeds a tenth of the steepest slope, and then `best` was an extremum of the slope. The
    // first clear move merely sets the trend.
    const double change = slope[k] - slope[best];
    const bool isClear = std::fabs(change) > kNoise * steepest;
    if (trend * change > 0) {
      best = k;
    } else if (isClear) {
      // A nearly zero slope at such an extremum means that the law is level there, which is not an
      // inflexion for this search.
      if (trend != 0 && std::fabs(slope[best]) > kLevel * steepest) {
        const double bend = slope[best - 1] - 2 * slope[best] + slope[best + 1];
        // The vertex of the parabola through three neighbouring slopes. Slopes 0.8, 1.0, 0.9 give
        // a bend of -0.3 and an offset of 1/6 of a step towards the higher neighbour.
        const double off = bend != 0 ? 0.5 * (slope[best - 1] - slope[best + 1]) / bend : 0;
        places.push_back(std::lerp(from, to, (best + std::clamp(off, -1.0, 1.0)) / kSteps));
      }
      trend = change > 0 ? 1 : -1, best = k;
    }
  }
  return places;
}

}  // namespace

// The length is that of the way of the balls.
std::vector<double> VekSurfaceRecognizer::RadiusLaw::GetSharesOfLength(int steps) const {
  // Sums the chords between neighbouring centres and divides by the total, giving steps + 1 shares
  // from 0 to 1. The result is empty if the centres do not move, as for a ball turning on the
  // spot.
  std::vector<double> lengths = {0};
  VekMathPoint before = GetCentre(GetLow());
  for (int k = 1; k <= steps; ++k) {
    const VekMathPoint here = GetCentre(std::lerp(GetLow(), GetHigh(), static_cast<double>(k) / steps));
    lengths.push_back(lengths.back() + here.DistanceTo(before));
    before = here;
  }
  const double whole = lengths.back();
  if (!(whole > 0)) return {};
  for (double& length : lengths) length /= whole;
  return lengths;
}

// Where a spine meets the plane of a section, near `t`.
double VekSurfaceRecognizer::RadiusLaw::FindOnPlaneOfSection(const VekCurve& spine, double position, double t) const {
  const std::vector<VekShapePoint> section = face_.GetSection(direction_, position);
  const VekMathPoint& on = section.front().place;
  // The normal of the plane through the first, middle and last points of the section. Its length
  // does not matter, as it cancels in the quotient below.
  const VekMathVector across = (section[section.size() / 2].place - on) ^ (section.back().place - on);
  // Newton's method on the distance of the spine from the plane. If the spine runs parallel to the
  // plane, or the three points lie on one line, the slope is 0 and the parameter reached so far is
  // kept.
  for (int i = 0; i < 10; ++i) {
    const VekCrvParam param = spine.CreateParam(t);
    const double slope = spine.EvalFirstDeriv(param) * across;
    if (slope == 0) break;
    t -= (spine.EvalPoint(param) - on) * across / slope;
  }
  return t;
}

// Measures progress by the parameter of the spine the fillet was made with. The result is empty if
// the surface is no fillet surface, has no usable spine, or if the parameters do not advance in
// one sense.
std::vector<double> VekSurfaceRecognizer::RadiusLaw::GetSharesOfSpine(int steps,
                                                                      VekSoftwareConfiguration* configuration) const {
  if (!face_.surface->IsATypeOf(VekFilletSurfaceType)) return {};
  const VekFilletDescription* const made = static_cast<const VekFilletSurface*>(face_.surface)->GetDescription();
  enum { kVariable = 0, kCircle = 3, kTangent = 6, kChord = 8 };
  const int kind = made ? made->GetKind() : -1;
  const bool hasOneSpine = kind == kVariable || kind == kTangent || kind == kChord;
  const VekCurve* const spine = hasOneSpine ? made->GetSpine() : kind == kCircle ? made->GetSecondCurve() : nullptr;
  if (!spine) return {};
  const VekCrvLimits whole = spine->GetLimits();
  const double turn = spine->IsClosed() ? whole.GetHighParam() - whole.GetLowParam() : 0;
  std::vector<double> shares;
  // Made once without running; the loop sets the point and runs it for each section.
  const std::unique_ptr<VekDistanceMinPtCrv> foot(
      VekCreateDistanceMin(face_.factory, configuration, VekMathPoint(), spine, VekSkillUnrun));
  for (int k = 0; k <= steps; ++k) {
    const double position = std::lerp(GetLow(), GetHigh(), static_cast<double>(k) / steps);
    foot->SetPoint(GetCentre(position));
    foot->Run();
    double t = foot->GetParam().GetParam();
    // The foot of the centre is the answer for the tangent kind, and for the others just the start
    // of the search in the plane of the section.
    if (kind != kTangent) t = FindOnPlaneOfSection(*spine, position, t);
    // Takes whole turns off until the parameter is nearest to the one before. With a turn of 10,
    // 0.1 after 9.8 becomes 10.1.
    if (turn > 0 && k > 0) t -= turn * std::round((t - shares.back()) / turn);  // either end of a closed spine
    shares.push_back(t);
  }
  const double from = shares.front(), range = shares.back() - from;
  if (range == 0) return {};
  // A spine that runs against the fillet has a negative range, and the shares still rise: from 5
  // to 1, the parameter 3 gives 0.5.
  for (double& share : shares) share = (share - from) / range;
  // FindCanonicity searches the shares by bisection, which needs them in order.
  return std::is_sorted(shares.begin(), shares.end()) ? shares : std::vector<double>();
}

std::vector<std::vector<double>> VekSurfaceRecognizer::RadiusLaw::GetShares(
    int steps, VekSoftwareConfiguration* configuration) const {
  // The even shares come first and are present at every level. The order matters, since
  // FindCanonicity keeps the earlier way when two fit equally well.
  std::vector<std::vector<double>> ways(1);
  for (int k = 0; k <= steps; ++k) ways[0].push_back(static_cast<double>(k) / steps);
  if (GetOzmLevel(configuration, "") < VekOzmVersionLevel_AdvFilletGeoRec_RLaw_WithNewParametrization) return ways;
  for (const std::vector<double>& shares : {GetSharesOfLength(steps), GetSharesOfSpine(steps, configuration)})
    if (!shares.empty()) ways.push_back(shares);
  return ways;
}

Canonicity VekSurfaceRecognizer::RadiusLaw::FindCanonicity(const std::vector<double>& r,
                                                           VekSoftwareConfiguration* configuration,
                                                           double& inflexion) const {
  const double band = 10 * face_.tolerance;  // approximated fillets keep to their law less closely than to their shape
  const std::vector<std::vector<double>> ways = GetShares(static_cast<int>(r.size()) - 1, configuration);
  // The cubic is tried only if neither the line nor the S shape keeps within the band along any of
  // the ways; otherwise it would win over simpler laws by its freedom alone.
  for (const auto& fit : {&FitEnds, &FitCubic}) {
    Polynomial best;
    for (const std::vector<double>& shares : ways) {
      const Polynomial law = fit(r, shares);
      if (law.deviation >= best.deviation) continue;
      best = law;
      // The fit gives the inflexion as a share of its own way, but the anchors need it on the even
      // scale. With shares 0, 0.2, 0.6, 1 and an inflexion at 0.5, `next` is the third share,
      // `part` is 0.75, and the result is 1.75 / 3 = 0.583. Leaving out both end shares keeps
      // `next` and its predecessor within the vector.
      const auto next = std::upper_bound(shares.begin() + 1, shares.end() - 1, law.inflexion);
      const double part = (law.inflexion - *(next - 1)) / (*next - *(next - 1));
      inflexion = (static_cast<double>(next - shares.begin()) - 1 + part) / static_cast<double>(r.size() - 1);
    }
    if (best.deviation <= band) return best.kind;
  }
  return NoCanonicity;
}

// Fills the parallel lists of the answer in ascending order and returns the kind of law. A
// constant law returns before anything is added.
int VekSurfaceRecognizer::RadiusLaw::FindAnchors(VekRecognizerService& answer,
                                                 VekSoftwareConfiguration* configuration) const {
  const double tolerance = face_.tolerance, low = GetLow(), width = GetHigh() - low;
  const auto radius = [&](double t) { return Eval(low + t * width); };
  const auto add = [&](double t, int kind) {
    const double position = low + t * width;
    answer.params.push_back(position), answer.kinds.push_back(kind), answer.anchorRadii.push_back(Eval(position));
    answer.centres.push_back(GetCentre(position));
    // An extremum within the range is taken as level, so its slope is set to 0 rather than
    // measured with noise.
    answer.slopes.push_back(t == 0 || t == 1 || kind == kInflexion ? EvalSlope(position) : 0);
  };
  const auto measure = [&](int steps) {
    std::vector<double> radii(steps + 1);
    for (int k = 0; k <= steps; ++k) radii[k] = radius(static_cast<double>(k) / steps);
    return radii;
  };
  std::vector<double> r = measure(kLeastSteps);
  // Finer steps show ripples of approximated fillets, too, so they are only taken for waves.
  if (std::vector<double> fine = measure(CountSteps(face_, direction_));
      CountTurns(fine, tolerance) > CountTurns(r, tolerance))
    r = std::move(fine);
  if (std::all_of(r.begin(), r.end(), [&](double each) { return std::fabs(each - r[0]) <= tolerance; }))
    return ConstantLaw;

  double inflexion = 0;
  const LawCanonicity canonicity = FindCanonicity(r, configuration, inflexion);
  const std::vector<Anchor> anchors = FindExtrema(radius, r, tolerance);
  for (size_t i = 0; i < anchors.size(); ++i) {
    add(anchors[i].t, anchors[i].kind);
    // A line has no inflexion, and the last anchor has no stretch after it.
    if (i + 1 == anchors.size() || canonicity == LinearLaw) continue;
    const double from = anchors[i].t, to = anchors[i + 1].t;
    // The inflexion of a fitted law goes between the two anchors that enclose it. Without such a
    // law it is searched for, but not between two anchors of one kind, such as the ends of a level
    // stretch.
    if (canonicity != NoCanonicity) {
      if (inflexion > from && inflexion < to) add(inflexion, kInflexion);
    } else if (anchors[i].kind != anchors[i + 1].kind) {
      for (const double t : FindInflexions(radius, from, to)) add(t, kInflexion);
    }
  }
  return canonicity;
}
