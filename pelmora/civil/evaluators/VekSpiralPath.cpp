#include "VekSpiralPath.h"

#include <algorithm>
#include <cmath>
#include <complex>

#include "VekSpiralThetaFunctionOfLength.h"
#include "VekTolerance.h"

namespace {

// The most by which the tangent turns on one piece, in radians: the series then ends below rounding.
constexpr double kTurn = 0.75;
// Laws with waves need as many pieces, whatever the turn.
constexpr int kLeastPieces = 8;
// Only searches try transitions of more turns than that, on their way to a sensible one.
constexpr int kMostPieces = 4096;

}  // namespace

void VekSpiralPath::Piece::Eval(double s, double xy[2]) const {
  const double t = (s - middle) / half, square = t * t;
  // Two sums of every second term, which a processor works out side by side.
  double even[2] = {terms[kTerms - 2][0], terms[kTerms - 2][1]};
  double odd[2] = {terms[kTerms - 1][0], terms[kTerms - 1][1]};
  for (int k = kTerms - 4; k >= 0; k -= 2)
    for (int i = 0; i < 2; ++i) {
      even[i] = even[i] * square + terms[k][i];
      odd[i] = odd[i] * square + terms[k + 1][i];
    }
  for (int i = 0; i < 2; ++i) xy[i] = even[i] + t * odd[i];
}

// The series of exp(i theta) follows from that of the curvature, for its derivative is i theta' times itself.
VekSpiralPath::Piece VekSpiralPath::MakePiece(const VekSpiralThetaFunctionOfLength& theta, double from, double to,
                                              const double start[2]) {
  Piece piece{0.5 * (from + to), 0.5 * (to - from), {}};
  double turn[kTerms];
  theta.ExpandCurvature(piece.middle, piece.half, kTerms, turn);
  std::complex<double> tangent[kTerms];
  const double angle = theta.Eval(piece.middle);
  tangent[0] = {std::cos(angle), std::sin(angle)};
  for (int n = 0; n + 1 < kTerms; ++n) {
    double re = 0, im = 0;
    for (int k = 0; k <= n; ++k) re += turn[k] * tangent[n - k].real(), im += turn[k] * tangent[n - k].imag();
    const double f = piece.half / (n + 1);
    tangent[n + 1] = {-im * f, re * f};
  }
  for (int n = 1; n < kTerms; ++n)
    piece.terms[n] = {tangent[n - 1].real() * piece.half / n, tangent[n - 1].imag() * piece.half / n};
  double first[2];
  piece.terms[0] = {0, 0};
  piece.Eval(from, first);
  piece.terms[0] = {start[0] - first[0], start[1] - first[1]};
  return piece;
}

void VekSpiralPath::Build(const VekSpiralThetaFunctionOfLength& theta) const {
  const double length = theta.GetLength();
  const double steepest = std::max(std::fabs(theta.GetStartCurvature()), std::fabs(theta.GetEndCurvature()));
  const double wanted = std::ceil(steepest * length / kTurn);
  int count = wanted < kMostPieces ? std::max(kLeastPieces, static_cast<int>(wanted)) : kMostPieces;
  count += count % 2;  // a law may change its formula in the middle
  perLength_ = count / length;
  pieces_.reserve(count);
  double end[2] = {0, 0};
  for (int i = 0; i < count; ++i) {
    pieces_.push_back(MakePiece(theta, length * i / count, length * (i + 1) / count, end));
    pieces_.back().Eval(length * (i + 1) / count, end);
  }
}

// The law continues before the start and behind the end.
void VekSpiralPath::Continue(const VekSpiralThetaFunctionOfLength& theta, double s, double xy[2]) const {
  double at = s < 0 ? 0 : theta.GetLength();
  (s < 0 ? pieces_.front() : pieces_.back()).Eval(at, xy);
  for (int i = 0; at != s && i < kMostPieces; ++i) {
    const double turn = std::max(std::fabs(theta.EvalFirstDeriv(at)), std::fabs(theta.EvalFirstDeriv(s)));
    const double most = std::min(1 / perLength_, turn > 0 ? kTurn / turn : HUGE_VAL);
    const double next = std::fabs(s - at) <= most ? s : at + std::copysign(most, s - at);
    const Piece piece = MakePiece(theta, at, next, xy);
    piece.Eval(next, xy);
    at = next;
  }
}

void VekSpiralPath::Eval(const VekSpiralThetaFunctionOfLength& theta, double s, double xy[2]) const {
  if (pieces_.empty()) {
    if (!(theta.GetLength() > theta.GetTolerance().Epsg())) {  // no transition: straight on
      xy[0] = s, xy[1] = 0;
      return;
    }
    Build(theta);
  }
  if (s < 0 || s > theta.GetLength()) return Continue(theta, s, xy);
  const size_t piece = std::min(static_cast<size_t>(s * perLength_), pieces_.size() - 1);
  pieces_[piece].Eval(s, xy);
}
