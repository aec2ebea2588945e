/*
 * Cuts a limited curve into short segments, groups them in boxes, and measures how far the samples
 * of one such curve lie from another. The constructor fills segments_ and blocks_, which the const
 * methods then only read. GetDistanceTo runs over the samples of both curves; for each sample,
 * GetSquareDistance rejects blocks and segments by cheap bounds, so that Project evaluates the
 * curve just for those that could still be nearer.
 */
#include "VekCurveDeviation.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekCurveSearch.h"
#include "VekMathChord.h"
#include "VekMathVector.h"

namespace {
constexpr int kSegmentsOfACurve = 32;  // at least, over all arcs
constexpr int kSegmentsOfAnArc = 4;    // at least
constexpr size_t kSegmentsOfABlock = 32;

}  // namespace

VekCurveDeviation::VekCurveDeviation(const VekCurve* curve, const VekCrvLimits& limits) : curve_(curve) {
  VekCrvLimits ordered = limits;
  if (limits.GetHigh() < limits.GetLow()) ordered.SetExtremities(limits.GetHigh(), limits.GetLow());
  double lowLocal = 0, highLocal = 0;
  int lowArc = 1, highArc = 1;
  ordered.GetLocalExtremities(lowLocal, highLocal, lowArc, highArc);
  // One arc gets 32 segments; with 10 arcs, 32 / 10 gives 3, which is raised to 4.
  const int segments = std::max(kSegmentsOfACurve / std::max(highArc - lowArc + 1, 1), kSegmentsOfAnArc);
  for (int arc = lowArc; arc <= highArc; ++arc) {
    // Local values start at 0 in each arc, so only the first arc takes lowLocal and only the last
    // one highLocal.
    double high = highLocal;
    if (arc != highArc) {
      const VekCrvLimits span = curve->GetInternalArcLimits(arc);
      high = span.GetHighParam() - span.GetLowParam();
    }
    AddArc(arc, arc == lowArc ? lowLocal : 0, high, segments);
  }
  for (size_t first = 0; first < segments_.size(); first += kSegmentsOfABlock) {
    Block block{first, std::min(first + kSegmentsOfABlock, segments_.size()), {}};
    for (size_t i = block.first; i < block.last; ++i) {
      VekMathBox box(segments_[i].ends[0], segments_[i].ends[1]);
      box.AddInside(segments_[i].middle);
      box.Inflate(segments_[i].sag);
      block.box.AddInside(box);
    }
    blocks_.push_back(block);
  }
}

void VekCurveDeviation::AddArc(int arc, double low, double high, int segments) {
  // A segment needs two ends and a middle, and neighbours share an end: 4 segments take 9 samples,
  // each with 6 numbers for point and derivative.
  std::vector<double> local(2 * segments + 1), rows(6 * local.size());
  for (size_t i = 0; i < local.size(); ++i) local[i] = low + (high - low) * static_cast<double>(i) / (2 * segments);
  local.back() = high;
  curve_->EvalArc(arc, local.data(), static_cast<int>(local.size()), VekCrvEvalCommand::EvalUpToFirstDerivative,
                  rows.data());
  const auto point = [&](int i) { return VekMathPoint(rows[6 * i], rows[6 * i + 1], rows[6 * i + 2]); };
  const auto tangent = [&](int i) { return VekMathVector(rows[6 * i + 3], rows[6 * i + 4], rows[6 * i + 5]); };
  for (int i = 0; i < 2 * segments; i += 2) {
    Segment segment{arc,          local[i], local[i + 2], {point(i), point(i + 2)}, {tangent(i), tangent(i + 2)},
                    point(i + 1), 0};
    segment.sag = VekDistanceToChord(segment.middle - segment.ends[0], segment.ends[1] - segment.ends[0]);
    segments_.push_back(segment);
  }
}

double VekCurveDeviation::GetDistanceTo(const VekCurveDeviation& other) const {
  // Both directions are needed: a short curve lying on a longer one is at distance 0 from it, but
  // not the reverse.
  return std::max(other.GetLargestDistance(*this), GetLargestDistance(other));
}

double VekCurveDeviation::GetLargestDistance(const VekCurveDeviation& from) const {
  double largest = 0;
  size_t near = 0;  // the samples follow each other, and so do their projections
  for (const Segment& segment : from.segments_) {
    largest = std::max(largest, GetSquareDistance(segment.ends[0], near));
    largest = std::max(largest, GetSquareDistance(segment.middle, near));
  }
  largest = std::max(largest, GetSquareDistance(from.segments_.back().ends[1], near));
  return std::sqrt(largest);
}

double VekCurveDeviation::GetSquareDistance(const VekMathPoint& point, size_t& near) const {
  size_t nearest = near;
  // The guess is projected first: the smaller best is at the start, the more blocks and segments
  // the tests below can skip.
  double best = Project(point, segments_[near]);
  for (const Block& block : blocks_) {
    if (block.box.SquareDistanceTo(point) >= best) continue;
    for (size_t i = block.first; i < block.last; ++i) {
      const Segment& segment = segments_[i];
      if (i == near) continue;
      const double toHalves = std::min(VekDistanceToChord(point - segment.ends[0], segment.middle - segment.ends[0]),
                                       VekDistanceToChord(point - segment.middle, segment.ends[1] - segment.middle));
      // A lower bound for the distance: with 5 to the halves and a sag of 1 it is 4, and 16 rules
      // the segment out when best is 9. Without the clamp, 1 - 3 = -2 would square to 4 and could
      // reject a near segment.
      const double least = std::max(toHalves - segment.sag, 0.);
      if (least * least >= best) continue;
      const double square = Project(point, segment);
      if (square < best) best = square, nearest = i;
    }
  }
  near = nearest;
  return best;
}

double VekCurveDeviation::Project(const VekMathPoint& point, const Segment& segment) const {
  double best = std::min({point.SquareDistanceTo(segment.ends[0]), point.SquareDistanceTo(segment.middle),
                          point.SquareDistanceTo(segment.ends[1])});
  if ((segment.ends[0] - point) * segment.tangents[0] > 0 || (segment.ends[1] - point) * segment.tangents[1] < 0)
    return best;  // nearest at an end
  // The derivative of the squared distance changes its sign inside.
  VekSolveInBracket(segment.low, segment.high, true, [&](double t, double& slope, double& bend) {
    double rows[9];
    curve_->EvalArc(segment.arc, &t, 1, VekCrvEvalCommand::EvalUpToSecondDerivative, rows);
    const VekMathVector offset = VekMathPoint(rows[0], rows[1], rows[2]) - point;
    const VekMathVector d1(rows[3], rows[4], rows[5]), d2(rows[6], rows[7], rows[8]);
    best = std::min(best, offset * offset);
    // Half the first and second derivatives of the squared distance. Since best keeps the smallest
    // value met, the result belongs to an evaluated point of the curve wherever the search stops.
    slope = offset * d1, bend = d1 * d1 + offset * d2;
  });
  return best;
}
