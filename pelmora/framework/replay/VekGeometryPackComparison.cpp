/*
 * Compares a pack with a recorded one and writes the differences to a log, as errors or warnings.
 * Compare rejects unequal counts first, then has points, curves and surfaces checked in turn and
 * adds up what they find; the worst finding is the result. A point may match any recorded point,
 * and a curve is paired with its nearest recorded curve before derivatives and arc counts are
 * looked at, while a surface is held against the recorded one of the same rank. Tolerances come
 * from the factory of the recorded pack.
 */
#include "VekGeometryPackComparison.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekCurveDeviation.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPoint.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekUnicodeString.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekSwitchInteger.h"

namespace {
constexpr auto kSame = VekOzmOperator::VekCheckOK;
constexpr auto kWarning = VekOzmOperator::VekCheckWarning;
constexpr auto kError = VekOzmOperator::VekCheckError;

// Numbers of arcs and patches may grow a little before they count as different: (n + 1000) / (m + 1000) up to 1.003.
// Fewer than recorded always pass.
constexpr double kCountOffset = 1000, kLargestCountRatio = 1.003;
double GetCountRatio(int current, int recorded) { return (current + kCountOffset) / (recorded + kCountOffset); }
bool IsGoodCountRatio(double ratio) { return ratio > 0 && ratio <= kLargestCountRatio; }

// The factor of an element multiplies both of its distances. The collection counts from 1 while i
// counts from 0: with factors 2 and 10, the element i = 1 takes 10 and turns 0.005 into 0.05, and
// i = 2 lies past the end and keeps its distances. Null factors change nothing either.
VekGeometryPackComparison::Distances Scaled(VekGeometryPackComparison::Distances distances,
                                            const VekRawColldouble* factors, size_t i) {
  const double factor = factors && static_cast<int>(i) < factors->Size() ? (*factors)[static_cast<int>(i) + 1] : 1;
  return {distances.error * factor, distances.warning * factor};
}

// How many members of an edge curve are lines and circles of parameter planes.
struct CanonicalCounts {
  int lines = 0, circles = 0;
  explicit CanonicalCounts(const VekCurve* curve) {
    // Another kind of curve has no members to count and stays at 0 and 0, so two such curves
    // agree.
    if (!curve->IsATypeOf(VekEdgeCurve::kType)) return;
    const auto* edge = static_cast<const VekEdgeCurve*>(curve);
    for (const VekCurve* member = edge->GetNextCurve(nullptr); member; member = edge->GetNextCurve(member)) {
      lines += member->IsATypeOf(VekPLine::kType);
      circles += member->IsATypeOf(VekPCircle::kType);
    }
  }
  bool operator==(const CanonicalCounts&) const = default;
};
}  // namespace

VekGeometryPackComparison::Diagnostic VekGeometryPackComparison::Counts::GetDiagnostic() const {
  return errors > 0 ? kError : warnings > 0 ? kWarning : kSame;
}

// --- Packs

VekOzmOperator::VekCheckDiagnostic VekGeometryPack::Compare(VekGeometryPack* recorded, VekOzmOutput* out, double error,
                                                            double warning, VekRawColldouble* factors,
                                                            VekBoolean canonical) {
  if (VekReportIf(!recorded)) return kError;
  VekOzmOutput& log = out ? *out : VekOzmOutput::GetOut();
  Beginning();
  recorded->Beginning();
  log << "*****************************\n* Compare 2 VekGeometryPack *\n*****************************\n";
  // Equal counts are a precondition of what follows: curves and surfaces look up the recorded
  // element with the rank of the current one.
  if (GetNumberOfPoints() != recorded->GetNumberOfPoints() || GetNumberOfCurves() != recorded->GetNumberOfCurves() ||
      GetNumberOfSurfaces() != recorded->GetNumberOfSurfaces()) {
    log << "@@Number of geometries are different\n";
    return kError;
  }
  log << "@@Number of geometries : OK \n";
  if (GetNumberOfGeometry() == 0) return kSame;
  const VekGeoFactory* const reference = recorded->GetFactory();
  if (VekReportIf(!reference)) return kError;

  VekGeometryPackComparison::Distances distances{error, warning};
  // Zero asks for the default, which is set before factors are applied: with a resolution of
  // 0.001, errors start at 0.005 and warnings at 0.001.
  if (distances.error == 0) distances.error = 5 * reference->GetResolution();
  if (distances.warning == 0) distances.warning = reference->GetResolution();
  const VekGeometryPackComparison comparison(*this, *recorded, reference->GetToleranceObject(), log);
  VekGeometryPackComparison::Counts total;
  // Logs the counts of one kind and adds them to the total, unless counted is false: then they
  // show in the log but do not affect the result.
  const auto done = [&](const VekGeometryPackComparison::Counts& counts, bool counted = true) {
    log << "*************Done. " << counts.errors << " errors and " << counts.warnings << " warnings.\n";
    if (counted) total.errors += counts.errors, total.warnings += counts.warnings;
  };
  if (!points_.empty()) {
    log << "**Compare the points :\n";
    done(comparison.ComparePoints(distances, factors));
  }
  if (!curves_.empty()) {
    log << "**Compare the curves :\n";
    // factors points to consecutive collections: the first for points, the next for curves, the
    // third for surfaces. A caller that passes it for a pack with surfaces must therefore supply
    // three, even if some are empty.
    done(comparison.CompareCurves(distances, factors ? factors + 1 : nullptr, canonical != 0));
  }
  if (!surfaces_.empty()) {
    // Read once, when the first pack with surfaces gets here; a later change of the switch has no
    // effect in this process. The value 1 takes surfaces out of the result, but they are still
    // compared and logged.
    static const bool ignored = VekSwitchInteger("VekGeometryPack_SurfacesComparison_OFF") == 1;
    log << "**Compare the surfaces :\n";
    done(comparison.CompareSurfaces(distances, factors ? factors + 2 : nullptr), !ignored);
  }
  log << "***** The 2 VekGeometryPacks have been compared.\n** " << total.errors << " errors and " << total.warnings
      << " warnings.**\n";
  return total.GetDiagnostic();
}

VekGeometryPackComparison::Counts VekGeometryPackComparison::ComparePoints(Distances distances,
                                                                           const VekRawColldouble* factors) const {
  Counts counts;
  for (size_t i = 0; i < current_.points_.size(); ++i)
    counts.Add(ComparePoint(current_.points_[i], Scaled(distances, factors, i)));
  return counts;
}

VekGeometryPackComparison::Counts VekGeometryPackComparison::CompareCurves(Distances distances,
                                                                           const VekRawColldouble* factors,
                                                                           bool canonical) const {
  Counts counts;
  std::vector<VekMathBox> boxes(recorded_.curves_.size());
  for (size_t i = 0; i < boxes.size(); ++i)
    recorded_.curves_[i].curve->GetBoundingBox(recorded_.curves_[i].limits, boxes[i]);
  for (size_t i = 0; i < current_.curves_.size(); ++i)
    counts.Add(CompareCurve(i, boxes, Scaled(distances, factors, i), canonical));
  return counts;
}

VekGeometryPackComparison::Counts VekGeometryPackComparison::CompareSurfaces(Distances distances,
                                                                             const VekRawColldouble* factors) const {
  Counts counts;
  for (size_t i = 0; i < current_.surfaces_.size(); ++i) {
    const LimitedSurface& surface = current_.surfaces_[i];
    const LimitedSurface& reference = recorded_.surfaces_[i];
    // Just the error distance is passed on, as the sampled points either match or fail; the
    // warning distance plays no part for surfaces.
    const Diagnostic found = CompareSurface(surface, reference, Scaled(distances, factors, i).error);
    counts.Add(found);
    if (found == kSame)
      out_ << "@@" << VekGeoOpDebug::StringForID(surface.surface) << " matches with "
           << VekGeoOpDebug::StringForID(reference.surface) << "\n";
    else
      out_ << (found == kError ? "**error**" : "**warning**") << "@@No surface match with "
           << surface.surface->GetPersistentTag() << "\n";
  }
  return counts;
}

// --- Points

VekGeometryPackComparison::Diagnostic VekGeometryPackComparison::ComparePoint(const VekPoint* point,
                                                                              Distances distances) const {
  const VekMathPoint place = point->GetMathPoint();
  // Works on squares and takes one root at the end; the huge start value remains when nothing is
  // nearer, and so ends as an error.
  double least = VekMathInfinite * tolerance_.SquareScale();
  for (const VekPoint* other : recorded_.points_)
    least = std::min(least, place.SquareDistanceTo(other->GetMathPoint()));
  const double distance = std::sqrt(least);
  // The bounds belong to the worse side: with 0.001 and 0.005, a distance of 0.003 is a warning
  // and 0.005 already an error.
  const Diagnostic found = distance >= distances.error ? kError : distance >= distances.warning ? kWarning : kSame;
  if (found != kSame)
    out_ << "@@No point matches with  " << VekGeoOpDebug::StringForID(point) << "\nMinimal distance is greater than "
         << (found == kError ? distances.error : distances.warning) << ". **Error**\n";
  return found;
}

// --- Curves

VekGeometryPackComparison::Diagnostic VekGeometryPackComparison::CompareCurve(size_t rank,
                                                                              const std::vector<VekMathBox>& boxes,
                                                                              Distances distances,
                                                                              bool canonical) const {
  const LimitedCurve& curve = current_.curves_[rank];
  // The nearest recorded curve of the same nature, by the largest gap between the two. Of several that cover each
  // other, as both halves of a fold do, the one that runs the same way: closed ones start at one place, so their places
  // after a quarter are compared.
  const VekCurveDeviation deviation(curve.curve, curve.limits);
  const bool isEdge = curve.curve->IsATypeOf(VekEdgeCurve::kType);
  const LimitedCurve* best = nullptr;
  // gap is the deviation of the best curve so far, and apart the distance between its quarter
  // point and that of the current curve. apart matters once gap is below the warning distance, so
  // its initial 0 does not decide.
  double gap = VekMathInfinite * tolerance_.Scale(), apart = 0;
  const auto evalQuarter = [](const LimitedCurve& whole) {
    VekCrvParam quarter;
    quarter.SetParam(0.25, whole.limits);
    return whole.curve->EvalPoint(quarter);
  };
  const VekMathPoint quarter = evalQuarter(curve);
  const auto isSameNature = [isEdge](const LimitedCurve& reference) {
    return isEdge == (reference.curve->IsATypeOf(VekEdgeCurve::kType) != 0);
  };
  // Most packs have kept their order: curves that lie farther away than the one of the same rank are not measured.
  double reach = VekMathInfinite * tolerance_.Scale();
  // Gives a first bound for the search. It must not fall below the warning distance, or curves
  // that still count as alike, and may run the right way, would be skipped. If the curve of the
  // same rank has another nature, the bound stays huge and the boxes exclude next to nothing.
  if (const LimitedCurve& same = recorded_.curves_[rank]; isSameNature(same))
    reach = std::max(distances.warning, deviation.GetDistanceTo(VekCurveDeviation(same.curve, same.limits)));
  const VekMathPoint ends[] = {curve.curve->EvalPoint(curve.limits.GetLow()),
                               curve.curve->EvalPoint(curve.limits.GetHigh())};
  // Each end of the curve lies at most the largest gap away from a matching curve, and so from its
  // box. A box farther than reach from either end therefore cannot hold a better curve. With a
  // reach of 0.4 and a resolution of 0.001, boxes beyond 0.401 are skipped; the resolution leaves
  // room for rounding.
  const double square = std::pow(reach + tolerance_.Resolution(), 2);
  for (size_t i = 0; i < boxes.size(); ++i) {
    const LimitedCurve& reference = recorded_.curves_[i];
    if (!isSameNature(reference) || boxes[i].SquareDistanceTo(ends[0]) > square ||
        boxes[i].SquareDistanceTo(ends[1]) > square)
      continue;
    const double found = deviation.GetDistanceTo(VekCurveDeviation(reference.curve, reference.limits));
    const double between = quarter.DistanceTo(evalQuarter(reference));
    // Two curves within the warning distance count as equally near, and the quarter points decide.
    // With a warning distance of 0.001, a gap of 0.0006 at 0.1 apart replaces one of 0.0004 at 2
    // apart; otherwise the smaller gap wins.
    const bool isAlike = found < distances.warning && gap < distances.warning;
    if (isAlike ? between < apart : found < gap) gap = found, best = &reference, apart = between;
  }
  // A gap between the two distances returns a warning at once, so derivatives, arcs and canonical
  // members are examined for close matches alone.
  if (!best || gap >= distances.warning) {
    const bool fails = !best || gap >= distances.error;
    out_ << "@@No curve matches with " << VekGeoOpDebug::StringForID(curve.curve) << "\n Min of the max gaps = " << gap
         << " which is greater than " << (fails ? distances.error : distances.warning) << ". **Error**\n";
    return fails ? kError : kWarning;
  }

  Counts counts;
  Diagnostic derivatives = CheckDerivatives(curve, *best);
  if (derivatives == kError) {
    // The end of one curve may stand on the other side of a knot: a difference only there does not count.
    const auto shrink = [](const LimitedCurve& whole) {
      LimitedCurve shrunk = whole;
      VekCrvParam low, high;
      // The ratios trim the ends by a ten-millionth of the limits: 0 to 100 becomes 0.00001 to
      // 99.99999. Both are taken from the whole limits, before the copy is changed.
      low.SetParam(1e-7, whole.limits);
      high.SetParam(1 - 1e-7, whole.limits);
      shrunk.limits.SetExtremities(low, high);
      return shrunk;
    };
    // The second check writes to the log as well. Unless it finds an error again, the result
    // becomes no difference, even if it found a warning.
    if (CheckDerivatives(shrink(curve), shrink(*best)) != kError) {
      out_ << "**information**@@Compare CurveDerivatives tested on a smaller domain, to stabilize arc/patch switch !! "
              "\n";
      derivatives = kSame;
    }
  }
  counts.Add(derivatives);
  static const bool ignoresArcs = VekSwitchInteger("VekGeometryPack_CurvesComparison_ArcNbTst_OFF") != 0;
  if (!ignoresArcs) counts.Add(CompareArcsNumber(curve, *best));
  if (canonical && !(CanonicalCounts(curve.curve) == CanonicalCounts(best->curve))) {
    out_ << "@@Curve matched with " << VekGeoOpDebug::StringForID(curve.curve)
         << " is not of the same canonical type\n";
    ++counts.errors;
  }
  // Several findings on one curve become one result here, so the curve adds at most one error or
  // one warning to the total.
  const Diagnostic result = counts.GetDiagnostic();
  out_ << (result == kError     ? "**error**@@CompareCurves KO!! \n"
           : result == kWarning ? "**warning**@@CompareCurves KO!! \n"
                                : "@@CompareCurves OK!! \n");
  return result;
}

VekGeometryPackComparison::Diagnostic VekGeometryPackComparison::CompareArcsNumber(
    const LimitedCurve& curve, const LimitedCurve& reference) const {
  const auto countArcs = [](const VekCrvLimits& limits) {
    double low, high;
    int first, last;
    limits.GetLocalExtremities(low, high, first, last);
    return last - first + 1;
  };
  const int arcs = countArcs(curve.limits), expected = countArcs(reference.limits);
  const double ratio = GetCountRatio(arcs, expected);
  const bool good = IsGoodCountRatio(ratio);
  out_ << "Arc_Candidate->" << arcs << ";Arc_Ref->" << expected << ";Tune Ratio->" << ratio << "\n"
       << "@@Number of arcs for Crv1 :" << arcs << "\n@@Number of arcs for Crv2 :" << expected
       << "\n@@tuneN :" << kCountOffset << "\n@@Tune_Ratio :" << ratio << "\n"
       << (good ? "@@Compare Arcs: OK!!\n" : "**error**:Compare Arcs: KO!!\n");
  return good ? kSame : kError;
}

namespace {
// What is printed about one end of the limits.
struct EndTexts {
  const char *angle, *angleValue, *speed, *speedOfCandidate, *speedOfReference, *curvature, *curvatureDifference,
      *curvatureTolerance;
};
// The texts are assigned by position and share one type, so a swapped pair would compile; kLow and
// kHigh must both follow the member order of EndTexts.
constexpr EndTexts kLow{
    "**error**:Angle between first derivative vectors at lower limit \n",
    "@@Angle between first derivative vectors of two curves at lower limit: ",
    "**warning**:Magnitude mismatch: first derivative at lower limit:Need to change the reference:\n",
    "@@Magnitude  of first deriv. vectors of candidate curve at the lower limit: ",
    "@@Magnitude  of first deriv. vectors of reference curve at the lower limit: ",
    "**error**:Candidate Curvature greater than Reference Curvature \n",
    "@@Difference in Curvature at lower limit of the two curves: ",
    "@@Tolerance for the Curvature at lower limit :"};
constexpr EndTexts kHigh{
    "**error**:Angle between first derivative vectors at higher limit\n",
    "@@Angle between first derivative vectors of two curves at higher limit: ",
    "**warning**:Magnitude mismatch: first derivative at higher limit:Need to change the reference:\n",
    "@@Magnitude of first deriv. vectors of candidate curve  at the higher limit: ",
    "@@Magnitude of first deriv. vectors of reference curve  at the higher limit: ",
    "**error**:Candidate Curvature greater than Reference Curvature\n",
    "@@Difference in Curvature at higher limit of the two curves: ",
    "@@Tolerance for the Curvature at higher limit :"};

// The derivatives of a curve at one end of its limits.
struct EndOfCurve {
  VekMathVector d1, d2;
  double speed2;  // the square of |d1|
  EndOfCurve(const VekCurve* curve, const VekCrvParam& param) {
    curve->Eval(param, VekCrvEvalCommand::EvalUpToSecondDerivative, nullptr, &d1, &d2);
    speed2 = d1 * d1;
  }
  // Curvature is |d1 x d2| / |d1|^3, written with squares so that one root is enough; it does not
  // depend on the speed. A circle of radius 2 at speed 2 has |d1| = |d2| = 2, which gives sqrt(16
  // / 4) / 4 = 0.5. speed2 must not be 0, so CheckDerivatives asks IsMoving first.
  double GetCurvature() const { return std::sqrt((d1 ^ d2).SquareNorm() / speed2) / speed2; }
};
}  // namespace

VekGeometryPackComparison::Diagnostic VekGeometryPackComparison::CheckDerivatives(const LimitedCurve& curve,
                                                                                  const LimitedCurve& reference) const {
  // Parameters are lengths, so speeds are numbers. Below this one (squared) a curve is at rest: its direction and its
  // curvature are noise, and are not compared.
  const double atRest = tolerance_.SquareResolution() / tolerance_.SquareScale();
  struct End {
    const EndTexts& texts;
    EndOfCurve candidate, expected;
    // With a resolution of 0.001 and a scale of 1000, atRest is 1e-12, a speed of one millionth.
    // If either curve is slower, there is nothing to compare the other with.
    bool IsMoving(double atRest) const { return candidate.speed2 >= atRest && expected.speed2 >= atRest; }
  };
  const End low{kLow, {curve.curve, curve.limits.GetLow()}, {reference.curve, reference.limits.GetLow()}};
  const End high{kHigh, {curve.curve, curve.limits.GetHigh()}, {reference.curve, reference.limits.GetHigh()}};

  Counts counts;
  for (const End* end : {&high, &low}) {
    if (!end->IsMoving(atRest)) continue;
    const double angle = end->candidate.d1.GetAngleTo(end->expected.d1);
    if (angle < tolerance_.UpperAngle()) continue;
    ++counts.errors;
    out_ << end->texts.angle << end->texts.angleValue << angle
         << "\n@@Tolerance for the Angle : " << tolerance_.UpperAngle() << "\n";
  }
  for (const End* end : {&low, &high}) {
    // Speeds themselves may differ: squared speeds of 1 and 4 pass. One curve at rest while the
    // other moves gives a warning.
    if ((end->candidate.speed2 < atRest) == (end->expected.speed2 < atRest)) continue;
    ++counts.warnings;
    out_ << end->texts.speed << end->texts.speedOfCandidate << end->candidate.speed2 << "\n"
         << end->texts.speedOfReference << end->expected.speed2 << "\n@@Lower limit for the Tolerance  : " << atRest
         << "\n";
  }
  for (const End* end : {&low, &high}) {
    if (!end->IsMoving(atRest)) {
      const double still = tolerance_.SquareRelativeEpsilon();
      // For ends that are too slow, a second limit decides. Both at or below it gives a log line
      // that is not counted; one alone is an error, so a candidate at 0 against a reference at 1
      // gets this error on top of the warning above.
      const bool stands = end->candidate.speed2 <= still, shouldStand = end->expected.speed2 <= still;
      if (stands && shouldStand) out_ << "**warning**:Curvature calculation not permissible :\n";
      if (stands != shouldStand) {
        ++counts.errors;
        out_ << "**error**:mismatch in the magnitude for calculation for curvature \n";
      }
      continue;
    }
    const double curvature = end->candidate.GetCurvature(), expected = end->expected.GetCurvature();
    const double difference = std::fabs(curvature - expected);
    // A change of radius by dr changes the curvature 1 / r by about dr / r^2, so the bound allows
    // a change of one resolution: for radius 10 and resolution 0.001, about 0.00001. The term with
    // the scale keeps the bound above zero where the reference is straight and its curvature 0.
    const double largest = (expected * expected + 1 / tolerance_.SquareScale()) * tolerance_.Resolution();
    if (difference <= largest) continue;
    ++counts.errors;
    out_ << end->texts.curvature << end->texts.curvatureDifference << difference << " ref=" << expected << "   "
         << curvature << "\n"
         << end->texts.curvatureTolerance << largest << "\n";
  }
  const Diagnostic result = counts.GetDiagnostic();
  if (result == kSame)
    out_ << "@@CurveDerivativesCheck OK!! \n";
  else
    out_ << "@@ ref = " << reference.curve->GetPersistentTag() << "  candidate = " << curve.curve->GetPersistentTag()
         << "\n@@CurveDerivativesCheck KO!! \n";
  return result;
}

// --- Surfaces

VekGeometryPackComparison::Diagnostic VekGeometryPackComparison::CompareSurface(const LimitedSurface& surface,
                                                                                const LimitedSurface& reference,
                                                                                double distance) const {
  // The corners and the middle, wherever they lie on the other surface.
  static constexpr double kRatios[5][2] = {{0, 0}, {1, 1}, {0, 1}, {1, 0}, {0.5, 0.5}};
  // Each surface is sampled at ratios of its own limits, so that shifted or evenly stretched
  // parameters still give the same places.
  const auto sample = [](const LimitedSurface& limited, VekMathPoint points[5]) {
    for (int i = 0; i < 5; ++i) {
      VekSurParam param;
      param.SetParam(kRatios[i][0], kRatios[i][1], limited.limits);
      points[i] = limited.surface->EvalPoint(param);
    }
  };
  VekMathPoint points[5], expected[5];
  sample(surface, points);
  sample(reference, expected);
  // A point may match any of the five: with u reversed, the corner at (0, 0) meets the one at (1,
  // 0), and the surfaces still match. The test is strict, so a distance of 0 matches nothing.
  for (const VekMathPoint& point : points) {
    const bool found = std::any_of(expected, expected + 5, [&](const VekMathPoint& other) {
      return point.SquareDistanceTo(other) < distance * distance;
    });
    if (!found) return kError;
  }
  Counts counts;
  counts.Add(ComparePatchNumber(surface, reference));
  static const bool comparesParameters = VekSwitchInteger("VekGeometryPack_SurfacesComparison_Parametrization_ON") != 0;
  if (comparesParameters) counts.Add(CompareSurfParameter(surface, reference));
  return counts.GetDiagnostic();
}

VekGeometryPackComparison::Diagnostic VekGeometryPackComparison::ComparePatchNumber(
    const LimitedSurface& surface, const LimitedSurface& reference) const {
  struct Patches {
    int u, v;
    explicit Patches(const VekSurLimits& limits) {
      double ends[4];
      int firstU, firstV, lastU, lastV;
      limits.GetLocalExtremities(ends[0], ends[1], ends[2], ends[3], firstU, firstV, lastU, lastV);
      u = lastU - firstU + 1, v = lastV - firstV + 1;
    }
  };
  const Patches patches(surface.limits), expected(reference.limits);
  const double ratioU = GetCountRatio(patches.u, expected.u), ratioV = GetCountRatio(patches.v, expected.v);
  // Directions are not exchanged here: 1 x 40 patches against 40 x 1 fail in V with 1040 / 1001 =
  // 1.039, though swapped directions pass the point test.
  const bool good = IsGoodCountRatio(ratioU) && IsGoodCountRatio(ratioV);
  out_ << "Candidate Surface Patch::U Dir->" << patches.u << "  V Dir->" << patches.v << "\n"
       << "Reference Surface Patch::U Dir->" << expected.u << "  V Dir->" << expected.v << "\n"
       << "@@Tune Ratio in U Dir : " << ratioU << "\n@@Tune Ratio in V Dir : " << ratioV << "\n"
       << (good ? "@@Compare Patch: OK!!\n" : "**error**:Compare Patch: KO!!\n");
  return good ? kSame : kError;
}

VekGeometryPackComparison::Diagnostic VekGeometryPackComparison::CompareSurfParameter(
    const LimitedSurface& surface, const LimitedSurface& reference) const {
  struct Domain {
    double u0, v0, u1, v1;
    VekMathPoint middle;
    explicit Domain(const LimitedSurface& limited) {
      limited.limits.GetExtremities(u0, v0, u1, v1);
      VekSurParam param;
      param.SetParam(0.5, 0.5, limited.limits);
      middle = limited.surface->EvalPoint(param);
    }
  };
  const Domain domain(surface), expected(reference);
  // Ten times the resolution, whatever distances the caller gave; with 0.001 the middles may lie
  // 0.01 apart.
  const double largest = 10 * tolerance_.Resolution();
  const bool good = domain.middle.SquareDistanceTo(expected.middle) <= largest * largest;
  if (!good)
    out_ << "Candidate Surface Evaluation::PTMID1->[" << domain.middle << "  PTMID2  " << expected.middle << "] \n";

  // Spans that differ are only reported.
  const double spans[2] = {domain.u1 - domain.u0, domain.v1 - domain.v0};
  const double expectedSpans[2] = {expected.u1 - expected.u0, expected.v1 - expected.v0};
  // Allows about a tenth either way: against 100, spans above 90.9 and up to 110 are close.
  const auto isClose = [&](int i) { return spans[i] * 1.1 > expectedSpans[i] && spans[i] <= 1.1 * expectedSpans[i]; };
  if (!isClose(0) || !isClose(1)) {
    const auto write = [&](const char* name, const Domain& d) {
      out_ << name << " Surface Patch::U Dir->[" << d.u0 << "  ::  " << d.u1 << "]    V Dir->[" << d.v0
           << "  ::  " << d.v1 << "] \n";
    };
    write("Candidate", domain);
    write("Reference", expected);
    for (int i = 0; i < 2; ++i)
      out_ << (i == 0 ? "@@Tune RatioP in U Dir : " : "@@Tune RatioP in V Dir : ") << spans[i] / expectedSpans[i] << " "
           << expectedSpans[i] << " " << spans[i] << "\n";
    out_ << "@@Compare Patch: WARNING !!\n";
  }
  return good ? kSame : kError;
}
