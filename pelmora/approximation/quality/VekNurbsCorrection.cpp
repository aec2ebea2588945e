/*
 * Repairs curves in three ways: removing arcs, lengthening end tangents that have almost vanished,
 * and replacing the surroundings of cusps by cubic arcs. The first two change a spline in place,
 * find arcs through its distinct knots and use SplitAt to get a control point on the curve where
 * they work. The third leaves its input alone and joins kept stretches and new arcs into another
 * curve.
 */
#include "VekNurbsCorrection.h"

#include <algorithm>
#include <cmath>

#include "VekBSpline.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekMathSetOfPoints.h"
#include "VekTolerance.h"

namespace {

// The distinct knots in increasing order: arc i runs from entry i to entry i + 1.
std::vector<double> GetBreaks(const VekBSpline& spline) {
  std::vector<double> breaks(spline.knots);
  breaks.erase(std::unique(breaks.begin(), breaks.end()), breaks.end());
  return breaks;
}

// Makes the spline run through a control point at a knot; returns which.
int SplitAt(VekBSpline& spline, double knot) {
  if (knot <= spline.knots.front()) return 0;
  if (knot >= spline.knots.back()) return spline.GetNumberOfPoles() - 1;
  // Raises the knot to the multiplicity of the degree, where a control point lies on the curve.
  spline.InsertKnot(knot, spline.degree - spline.GetMultiplicity(knot));
  // In a cubic with knots 0 0 0 0 1 1 1 2 2 2 2 the first 1 has index 4, and control point 3 is
  // the one at that knot.
  return static_cast<int>(std::lower_bound(spline.knots.begin(), spline.knots.end(), knot) - spline.knots.begin()) - 1;
}

}  // namespace

// Arcs count from 0 and may come unsorted or repeated. Returns 2 after a removal and 0 if there is
// nothing to remove or no arc would be left. Each pole row holds one or more points of `size`
// numbers, and the fourth of 4 is the weight.
int VekRemoveArcs(VekBSpline& spline, const std::vector<int>& arcs, int size) {
  std::vector<int> sorted(arcs);
  std::sort(sorted.begin(), sorted.end());
  sorted.erase(std::unique(sorted.begin(), sorted.end()), sorted.end());
  std::vector<double> breaks = GetBreaks(spline);
  const int count = static_cast<int>(breaks.size()) - 1;
  if (sorted.empty() || static_cast<int>(sorted.size()) >= count) return 0;
  const double start = breaks.front(), stop = breaks.back();
  for (size_t i = 0; i < sorted.size();) {
    // Arcs 2, 3 and 5 are handled as the run 2 to 3 and then 5 alone.
    size_t last = i;  // of neighbours that go together
    while (last + 1 < sorted.size() && sorted[last + 1] == sorted[last] + 1) ++last;
    const double low = breaks[sorted[i]], high = breaks[sorted[last] + 1];
    for (int k = sorted[i]; k <= sorted[last] + 1; ++k) SplitAt(spline, breaks[k]);
    // Asked only after all knots are in, because each insertion shifts the poles behind it.
    const int from = SplitAt(spline, low), to = SplitAt(spline, high);
    const bool atStart = sorted[i] == 0, atEnd = sorted[last] == count - 1;
    const int width = spline.width;
    double* const first = &spline.poles[static_cast<size_t>(from) * width];
    double* const end = &spline.poles[static_cast<size_t>(to) * width];
    if (size == 4) {  // a common factor of all weights changes nothing: what follows takes that of what comes before
      double weights[2] = {0, 0};
      for (int k = 3; k < width; k += size) weights[0] += first[k], weights[1] += end[k];
      const double factor = weights[0] / weights[1];
      std::for_each(end, spline.poles.data() + spline.poles.size(), [=](double& value) { value *= factor; });
    }
    // One pole replaces both borders of the gap. The curve's own first and last points stay where
    // they were, and an inner gap closes halfway.
    for (int k = 0; k < width; ++k) first[k] = atStart ? first[k] : atEnd ? end[k] : (first[k] + end[k]) / 2;
    spline.poles.erase(spline.poles.begin() + (from + 1) * width, spline.poles.begin() + (to + 1) * width);
    // Takes out both borders with all their repetitions. The insertion below puts one knot back,
    // with one repetition more at an end of the curve.
    const auto a = std::lower_bound(spline.knots.begin(), spline.knots.end(), low),
               b = std::upper_bound(spline.knots.begin(), spline.knots.end(), high);
    const auto at = spline.knots.erase(a, b);
    // What follows moves up: the other arcs keep their shape only if the spans between their knots stay in proportion.
    const auto moveUp = [=](double& knot) { knot -= high - low; };
    std::for_each(at, spline.knots.end(), moveUp);
    // The breaks move by the same subtraction as the knots, so later runs still find them by
    // value.
    std::for_each(breaks.begin() + sorted[last] + 2, breaks.end(), moveUp);
    spline.knots.insert(at, spline.degree + (atStart || atEnd), low);
    i = last + 1;
  }
  // Stretches the knots back to the old range: with 0 to 4 shortened to 0 to 3, each distance
  // grows by 4 / 3. The last knot is set directly to keep rounding out of it.
  const double end = spline.knots.back();
  for (double& knot : spline.knots)
    knot = knot == end ? stop : start + (knot - start) * ((stop - start) / (end - start));
  return 2;
}

// Arcs count from 1 here, and the sign picks the end: 3 means the end of the third arc, breaks[3],
// and -3 its start, breaks[2]. Returns 0 if nothing was mended, 2 if nothing failed besides, and 1
// for a mixture.
int VekMendNullTangents(VekBSpline& spline, const std::vector<int>& arcs, int size, double reach,
                        const VekMeasureWay& measure) {
  const std::vector<double> breaks = GetBreaks(spline);
  int mended = 0, failed = 0;
  for (const int arc : arcs) {
    const bool atStart = arc < 0;
    if (arc == 0 || std::abs(arc) >= static_cast<int>(breaks.size()) || spline.degree < 2) {
      ++failed;
      continue;
    }
    const int end = SplitAt(spline, breaks[atStart ? -arc - 1 : arc]), step = atStart ? 1 : -1;
    // The derivative at an end is the degree times w1 / w0 times the step to the next control
    // point. For a reach of 0.03 and a cubic, that step needs 0.01.
    const double longest = reach / spline.degree;
    for (int offset = 0; offset < spline.width; offset += size) {
      double* points[3];
      double p[3][3], w[3];
      for (int i = 0; i < 3; ++i) {
        points[i] = &spline.poles[static_cast<size_t>(end + i * step) * spline.width + offset];
        w[i] = size == 4 ? points[i][3] : 1;
        for (int k = 0; k < 3; ++k) p[i][k] = points[i][k] / w[i];
      }
      const VekMathPoint start(p[0]);
      const auto distance = [&](int i) {  // as the tangent counts it
        return measure(start, VekMathPoint(p[i]) - start) * w[1] / w[0];
      };
      // Long enough already, which counts neither as mended nor as failed.
      if (distance(1) > longest) continue;
      // The third point gives the new direction, so it has to lie clearly farther out than the
      // second.
      if (distance(2) <= 2 * distance(1) || distance(2) < 1e-3 * longest) {
        ++failed;
        continue;
      }
      // At most halfway to the third point. That is still farther than before, since the third is
      // more than twice as far away as the second.
      const double share = std::min(longest / distance(2), 0.5);
      // Poles are stored multiplied by their weight, so the weight goes back in and is itself
      // unchanged.
      for (int k = 0; k < 3; ++k) points[1][k] = (p[0][k] + share * (p[2][k] - p[0][k])) * w[1];
      ++mended;
    }
  }
  return mended == 0 ? 0 : failed == 0 ? 2 : 1;
}

// The cusps come in pairs, from and to, in increasing order. Returns null if there are none or if
// a bridge would have to replace the whole curve.
std::unique_ptr<VekFrFNurbsMultiForm> VekBridgeCusps(const VekFrFNurbsMultiForm& curve,
                                                     const std::vector<double>& cusps, const VekMeasureWay& measure,
                                                     VekSoftwareConfiguration* configuration,
                                                     const VekTolerance& tolerance) {
  const VekKnotVector& knots = *curve.GetKnotVector();
  const double low = knots.GetKnots()[0], high = knots.GetKnots()[knots.GetNumberOfArcs()];
  const auto eval = [&](double t, VekMathPoint& point, VekMathVector& along) {
    int arc;
    double local;
    knots.SearchArcFromParameter(t, arc, local);
    curve.Eval(local, arc, VekCrvEvalCommand::EvalUpToFirstDerivative, &point, &along);
  };
  struct Zone {
    double from, to;
  };
  std::vector<Zone> zones;
  for (size_t i = 0; i + 1 < cusps.size(); i += 2) {
    // Wide enough for its ends to be two places, with a tangent each.
    double margin = std::max(cusps[i + 1] - cusps[i], 1e-4 * (high - low));
    Zone zone{cusps[i], cusps[i + 1]};
    // The margin grows by half until the ends are more than 5 resolutions apart. On a curve from 0
    // to 1 with a cusp at 0.5, the first zone runs from 0.4999 to 0.5001. Reaching both ends of
    // the curve stops the search.
    for (;; margin *= 1.5) {
      zone = {std::max(low, cusps[i] - margin), std::min(high, cusps[i + 1] + margin)};
      VekMathPoint a, b;
      VekMathVector ta, tb;
      eval(zone.from, a, ta);
      eval(zone.to, b, tb);
      if (zone.from == low && zone.to == high) return nullptr;
      if (measure(a, b - a) > 5 * tolerance.Resolution()) break;
    }
    // Zones that touch become one, so the stretches between them never overlap. Comparing with the
    // last zone suffices because of the order.
    if (!zones.empty() && zone.from <= zones.back().to)
      zones.back().to = std::max(zones.back().to, zone.to);
    else
      zones.push_back(zone);
  }
  if (zones.empty() || (zones.front().from == low && zones.front().to == high)) return nullptr;

  std::vector<std::unique_ptr<VekFrFNurbsMultiForm>> pieces;
  // Copies the stretch between two zones, and nothing where a zone begins at the start of the
  // curve or reaches its end.
  const auto keep = [&](double from, double to) {
    if (to <= from) return;
    pieces.push_back(std::make_unique<VekFrFNurbsMultiForm>(curve));
    const double ends[] = {from, to};
    pieces.back()->ActiveSplit(ends, 0);
  };
  double done = low;
  for (const Zone& zone : zones) {
    keep(done, zone.from);
    VekMathPoint a, b;
    VekMathVector ta, tb;
    eval(zone.from, a, ta);
    eval(zone.to, b, tb);
    // A curve that begins or ends close to its cusp leads away from the other end there.
    const VekMathVector chord(a, b);
    if (zone.from == low && ta * chord < 0) ta = -ta;
    if (zone.to == high && tb * chord < 0) tb = -tb;
    // Control points a third of the chord from each end, along the tangents, let the bridge leave
    // and arrive in the curve's directions. A tangent of length zero leaves its control point on
    // the end.
    const double handle = chord.Norm() / 3;
    const auto unit = [](const VekMathVector& v) { return v.Norm() > 0 ? v * (1 / v.Norm()) : v; };
    VekMathSetOfPoints points(4);
    points[0] = a, points[1] = a + unit(ta) * handle, points[2] = b - unit(tb) * handle, points[3] = b;
    const double ends[] = {zone.from, zone.to};
    // Both knots stand four times, which makes a single cubic arc over the parameters of the zone
    // it replaces.
    const int full[] = {4, 4};
    VekKnotVector cubic(3);
    cubic.SetNonUniformKnotVector(3, 2, ends, full);
    pieces.push_back(std::make_unique<VekFrFNurbsMultiForm>(configuration, points, 0, cubic, curve.GetDimension(), 1,
                                                            nullptr, tolerance));
    done = zone.to;
  }
  keep(done, high);
  // The pieces stand in the order of the parameter, end to start, ready to be joined. They stay
  // alive in the other list until the new curve is built.
  std::vector<const VekFrFNurbsMultiForm*> all;
  for (const auto& piece : pieces) all.push_back(piece.get());
  return std::make_unique<VekFrFNurbsMultiForm>(configuration, all.data(), static_cast<int>(all.size()),
                                                tolerance.Epsg(), tolerance);
}
