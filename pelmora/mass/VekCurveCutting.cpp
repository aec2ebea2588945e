#include "VekCurveCutting.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekFollowEdgeCurves.h"
#include "VekFormulaBreaks.h"
#include "VekMathPoint.h"
#include "VekTolerance.h"

namespace {

// A jump of the speed, or of its direction, by more than this part of it counts: an integral across it would be off by
// some of it.
constexpr double kSpeedJump = 1e-5;
constexpr double kSlow = 0.1;  // of the segment's speed

// |1 - chord^2 / E|, E being Simpson's estimate of the length of the parameter interval times the integral of |C'|^2:
// by Cauchy and Schwarz chord^2 <= E, with equality for a straight segment at constant speed.
double GetDeviation(double h, const VekMathVector& chord, const VekMathVector& atStart, const VekMathVector& atMiddle,
                    const VekMathVector& atEnd, double smallest) {
  const double energy = h * h * ((atStart.SquareNorm() + atEnd.SquareNorm()) / 6.0 + 2.0 / 3.0 * atMiddle.SquareNorm());
  return energy <= smallest ? 0.0 : std::fabs(1.0 - chord.SquareNorm() / energy);
}

// Finds where a curve that is slow at an end of a segment is slowest. Right beside the end, the samples of an integral
// over the segment would miss that place. Returns false when it lies elsewhere.
bool FindStop(const VekCurve& curve, double end, double low, double high, double& stop) {
  constexpr double kBeside = 0.01, kSame = 1e-6;  // of the segment
  VekMathVector d1, d2;
  curve.Eval(curve.CreateParam(end), VekCrvEvalCommand::EvalUpToSecondDerivative, nullptr, &d1, &d2);
  if (d2.SquareNorm() == 0) return false;
  const double length = high - low;
  stop = end - (d1 * d2) / d2.SquareNorm();
  return std::fabs(stop - end) < kBeside * length && stop > low + kSame * length && stop < high - kSame * length;
}

}  // namespace

void VekCurveCutting::Set(const VekCurve* curve, double low, double high) {
  params.clear(), deviations.clear(), isBroken.clear(), isTurned.clear();
  curve = VekFollowEdgeCurves(curve);
  VekAddFormulaBreaks(curve, low, high, params);
  if (params.empty() && !curve->GetKnotVector()) return;
  params.push_back(low), params.push_back(high);
  std::sort(params.begin(), params.end());
  const VekTolerance& tolerance = curve->GetToleranceObject();
  constexpr double kSame = 1e-9;  // of the stretch: a short patch may hold a long way
  const double same = std::min(tolerance.Epsg(), kSame * (high - low));
  const auto merged = std::unique(params.begin(), params.end(), [&](double a, double b) { return b - a < same; });
  params.erase(merged, params.end());
  params.front() = low, params.back() = high;
  if (params.size() < 2) return params.clear();

  // Ends of segments are evaluated from inside, so that each side of a knot shows its own speed.
  constexpr double kInside = 1e-9;
  VekMathVector before;
  double stop;
  const size_t most = 3 * params.size();
  for (size_t i = 0; i + 1 < params.size();) {
    const double a = params[i], b = params[i + 1], margin = kInside * (b - a);
    VekMathPoint start, end;
    VekMathVector atStart, atMiddle, atEnd;
    curve->Eval(curve->CreateParam(a + margin), VekCrvEvalCommand::EvalUpToFirstDerivative, &start, &atStart);
    curve->Eval(curve->CreateParam(0.5 * (a + b)), VekCrvEvalCommand::EvalFirstDerivative, nullptr, &atMiddle);
    curve->Eval(curve->CreateParam(b - margin), VekCrvEvalCommand::EvalUpToFirstDerivative, &end, &atEnd);
    const double slow = kSlow * std::max({atStart.Norm(), atMiddle.Norm(), atEnd.Norm()});
    if (params.size() < most && ((atStart.Norm() < slow && FindStop(*curve, a + margin, a, b, stop)) ||
                                 (atEnd.Norm() < slow && FindStop(*curve, b - margin, a, b, stop)))) {
      params.insert(params.begin() + static_cast<std::ptrdiff_t>(i) + 1, stop);
      continue;
    }
    deviations.push_back(GetDeviation(b - a, end - start, atStart, atMiddle, atEnd, tolerance.SquareEpsg()));
    const double speed = atStart.Norm(), speedBefore = before.Norm(), jump = kSpeedJump * std::max(speed, speedBefore);
    isBroken.push_back(i > 0 && std::fabs(speed - speedBefore) > jump);
    isTurned.push_back(i > 0 && (atStart - before).Norm() > jump);
    before = atEnd;
    ++i;
  }
}

void VekCurveCutting::GetPieces(bool acrossCorners, std::vector<Piece>& pieces) const {
  pieces.clear();
  for (size_t i = 0; i < deviations.size(); ++i) {
    const bool joins = !pieces.empty() && pieces.back().deviation <= kQuiet && deviations[i] <= kQuiet &&
                       !isBroken[i] && (acrossCorners || !isTurned[i]);
    if (joins) {
      pieces.back().to = params[i + 1];
      pieces.back().deviation = std::max(pieces.back().deviation, deviations[i]);
    } else {
      pieces.push_back({params[i], params[i + 1], deviations[i]});
    }
  }
}
