/*
 * Cuts a stretch of a curve into pieces at arc borders and patch crossings, and evaluates it by
 * the distance in parameter from its start, in either sense. The constructor collects the pieces
 * from low to high and turns them round for a reversed stretch. Eval then needs the number of a
 * piece and a place on it.
 */
#include "VekCurveStretch.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekFormulaBreaks.h"
#include "VekTolerance.h"

VekCurveStretch::VekCurveStretch(const VekCurve& curve, const VekCrvParam& start, const VekCrvParam& end)
    : curve_(curve),
      start_(start.GetParam()),
      end_(end.GetParam()),
      length_(std::fabs(end_ - start_)),
      sense_(end_ < start_ ? -1 : 1) {
  const bool isReversed = end < start;
  const VekCrvParam &low = isReversed ? end : start, &high = isReversed ? start : end;
  double lowLocal, highLocal;
  int first, last;
  VekCrvLimits(low, high).GetLocalExtremities(lowLocal, highLocal, first, last);

  std::vector<double> crossings;
  VekAddPatchCrossings(&curve, low.GetParam(), high.GetParam(), crossings);

  // In the sense of the curve, by global values; `end` is where a piece ends.
  const double same = curve.GetToleranceObject().MinLength();
  double from = low.GetParam();
  auto crossing = crossings.begin();
  for (int arc = first; arc <= last; ++arc) {
    // The global value of the arc's local 0; Eval subtracts it to get back to the local parameter.
    const double origin = curve.GetParamReference()->GetGlobalParam(0, arc);
    double to = high.GetParam();
    if (arc != last) {
      const VekCrvLimits span = curve.GetArcLimits(arc);
      if (span.IsEmpty()) continue;
      to = std::min(span.GetHighParam(), to);
    }
    for (; crossing != crossings.end() && *crossing < to - same; ++crossing)
      if (*crossing > from + same) pieces_.push_back({from = *crossing, origin, arc});
    // A stretch of no length still gets one piece, so the uses of back() below have something to
    // refer to.
    if (to > from + same || (arc == last && pieces_.empty()))
      pieces_.push_back({from = to, origin, arc});
    else if (arc == last)
      pieces_.back().end = to;
  }

  if (isReversed) {
    // A piece stores only its end, so reversing means shifting the ends. For 10 down to 0, ends 3,
    // 7, 10 become 0, 3, 7, then 7, 3, 0 after the reversal, and 3, 7, 10 as distances from the
    // start.
    for (size_t i = pieces_.size() - 1; i > 0; --i) pieces_[i].end = pieces_[i - 1].end;
    pieces_[0].end = end_;
    std::reverse(pieces_.begin(), pieces_.end());
  }
  for (Piece& piece : pieces_) piece.end = std::fabs(piece.end - start_);
  pieces_.back().end = length_;
}

// Returns end_ itself at the far end, so rounding in the sum cannot miss it.
double VekCurveStretch::GetParam(double place) const { return place >= length_ ? end_ : start_ + sense_ * place; }

void VekCurveStretch::Eval(int piece, double place, VekMathPoint& point, VekMathVector* d1, VekMathVector* d2) const {
  const auto i = static_cast<size_t>(piece);
  const Piece& on = pieces_[i];
  constexpr double kAside = 1e-12;  // the arc does not show on which side of a patch border a place lies
  const double aside = kAside * length_;
  if (i > 0 && pieces_[i - 1].arc == on.arc) place = std::max(place, pieces_[i - 1].end + aside);
  if (i + 1 < pieces_.size() && pieces_[i + 1].arc == on.arc) place = std::min(place, on.end - aside);
  const double local = GetParam(place) - on.origin;
  double rows[9];
  curve_.EvalArc(on.arc, &local, 1,
                 VekCrvEvalCommand(d2   ? VekEvalUpToSecond
                                   : d1 ? VekEvalUpToFirst
                                        : VekEvalValue),
                 rows);
  point.SetCoord(rows[0], rows[1], rows[2]);
  // Running backwards flips the first derivative; the second keeps its sign, as the sense enters
  // it twice.
  if (d1) d1->SetCoord(sense_ * rows[3], sense_ * rows[4], sense_ * rows[5]);
  if (d2) d2->SetCoord(rows[6], rows[7], rows[8]);
}
