#include "VekExtendSpline.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "VekBSpline.h"

namespace {

using Rows = std::vector<double>;

// A Bezier piece on an arc of the extension, from the old end outwards.
struct Piece {
  double length;
  int degree;
  Rows poles;
};

void RaiseDegree(Piece& piece, int width, int degree) {
  for (; piece.degree < degree; ++piece.degree) {
    const int n = piece.degree + 1;
    Rows raised((n + 1) * width);
    for (int i = 0; i <= n; ++i)
      for (int c = 0; c < width; ++c) {
        const double before = i > 0 ? piece.poles[(i - 1) * width + c] : 0,
                     after = i < n ? piece.poles[i * width + c] : 0;
        raised[i * width + c] = (i * before + (n - i) * after) / n;
      }
    piece.poles = std::move(raised);
  }
}

double Norm(const double* v, int n) {
  double sum = 0;
  for (int k = 0; k < n; ++k) sum += v[k] * v[k];
  return std::sqrt(sum);
}

// Where a spline ends, by a parameter that runs outwards: rows as the spline has them, and the same without weights.
struct End {
  Rows weighted[3], plain[3];
  End(const VekBSpline& spline, int stride, bool isRational, bool atHighEnd) {
    const int width = spline.width, p = spline.degree;
    const double t = atHighEnd ? spline.knots.back() : spline.knots.front();
    const int span = spline.FindSpan(t), orders = std::min(p, 2);
    std::vector<double> basis((orders + 1) * (p + 1));
    VekBSplineBasis(spline.knots.data(), p, span, t, orders, basis.data());
    for (int k = 0; k < 3; ++k) {
      weighted[k].assign(width, 0.0);
      for (int j = 0; k <= orders && j <= p; ++j)
        for (int c = 0; c < width; ++c)
          weighted[k][c] += basis[k * (p + 1) + j] * spline.poles[(span - p + j) * width + c];
    }
    if (!atHighEnd)
      for (double& value : weighted[1]) value = -value;
    for (int k = 0; k < 3; ++k) plain[k] = weighted[k];
    if (!isRational) return;
    for (int at = 0; at < width; at += stride) {
      const int last = at + stride - 1;
      const double w = weighted[0][last], w1 = weighted[1][last], w2 = weighted[2][last];
      for (int c = at; c < last; ++c) {
        plain[0][c] = weighted[0][c] / w;
        plain[1][c] = (weighted[1][c] - w1 * plain[0][c]) / w;
        plain[2][c] = (weighted[2][c] - 2 * w1 * plain[1][c] - w2 * plain[0][c]) / w;
      }
    }
  }
};

// The length over which the second derivative fades. It is so short that the first one changes by no more than a
// quarter. Nothing where the extension is straight.
std::optional<double> FindFade(const End& end, int stride, bool isRational, double speed, double length) {
  const int width = static_cast<int>(end.plain[0].size()), coordinates = isRational ? stride - 1 : stride;
  double fade = length;
  bool isStraight = true;
  for (int at = 0; at < width; at += stride) {
    const double slope = Norm(&end.plain[1][at], coordinates), bend = Norm(&end.plain[2][at], coordinates);
    constexpr double kNoise = 1e-9;  // of the way that the extension goes
    if (bend * length <= kNoise * speed) continue;
    isStraight = false;
    if (slope > 1e-3 * speed) fade = std::min(fade, slope / (2 * bend));  // points that hardly move may turn
  }
  constexpr double kSameWeight = 1e-9;  // relative: weights that change by less on the way stay the same
  if (isRational)
    for (int at = coordinates; at < width; at += stride)
      isStraight &= std::fabs(end.weighted[1][at]) * length <= kSameWeight * end.weighted[0][at] &&
                    std::fabs(end.weighted[2][at]) * length * length <= kSameWeight * end.weighted[0][at];
  return isStraight ? std::nullopt : std::optional(fade);
}

Piece MakeLine(const Rows& place, const Rows& slope, double length) {
  Piece line{length, 1, place};
  for (size_t c = 0; c < place.size(); ++c) line.poles.push_back(place[c] + length * slope[c]);
  return line;
}

// The piece over which the second derivative fades, and where it ends. `fade` becomes less as long as a weight on the
// way would not be positive.
Piece MakeTurn(const End& end, int stride, bool isRational, double closest, double& fade, Rows& place, Rows& slope) {
  const int width = static_cast<int>(end.plain[0].size());
  place.resize(width), slope.resize(width);
  for (;; fade /= 2) {
    for (int c = 0; c < width; ++c) {
      slope[c] = end.plain[1][c] + end.plain[2][c] * fade / 2;
      place[c] = end.plain[0][c] + end.plain[1][c] * fade + end.plain[2][c] * fade * fade / 3;
    }
    if (!isRational) break;
    // From there on the weight stays constant.
    bool isPositive = true;
    for (int at = 0; at < width; at += stride) {
      const int last = at + stride - 1;
      const double w = end.weighted[0][last], w1 = end.weighted[1][last], w2 = end.weighted[2][last];
      place[last] = std::clamp(w + w1 * fade / 2, w / 2, 2 * w);
      slope[last] = 0;
      isPositive &= w + w1 * fade / 5 > w / 10 && w + 2 * w1 * fade / 5 + w2 * fade * fade / 20 > w / 10;
      for (int c = at; c < last; ++c) place[c] *= place[last], slope[c] *= place[last];
    }
    if (isPositive || fade < 2 * closest) break;
  }
  Piece turn{fade, isRational ? 5 : 3, {}};
  const auto add = [&](double a0, double a1, double a2, const Rows& r0, const Rows& r1, const Rows* r2) {
    for (int c = 0; c < width; ++c) turn.poles.push_back(a0 * r0[c] + a1 * r1[c] + (r2 ? a2 * (*r2)[c] : 0));
  };
  const auto& w = end.weighted;
  const double n = turn.degree;
  add(1, 0, 0, w[0], w[1], nullptr);
  add(1, fade / n, 0, w[0], w[1], nullptr);
  if (isRational) {
    add(1, 2 * fade / 5, fade * fade / 20, w[0], w[1], &w[2]);
    add(1, -2 * fade / 5, 0, place, slope, nullptr);
  }
  add(1, -fade / n, 0, place, slope, nullptr);
  add(1, 0, 0, place, slope, nullptr);
  return turn;
}

// The piece has the degree of the spline.
void Append(VekBSpline& spline, const Piece& piece, bool atHighEnd) {
  const int width = spline.width, degree = piece.degree;
  if (atHighEnd) {
    const double next = spline.knots.back() + piece.length;
    spline.knots.pop_back();
    spline.knots.insert(spline.knots.end(), degree + 1, next);
    spline.poles.insert(spline.poles.end(), piece.poles.begin() + width, piece.poles.end());
    return;
  }
  const double next = spline.knots.front() - piece.length;
  spline.knots.erase(spline.knots.begin());
  spline.knots.insert(spline.knots.begin(), degree + 1, next);
  Rows before;
  for (int i = degree; i > 0; --i)
    before.insert(before.end(), piece.poles.begin() + i * width, piece.poles.begin() + (i + 1) * width);
  spline.poles.insert(spline.poles.begin(), before.begin(), before.end());
}

}  // namespace

VekSplineExtension VekExtendSpline(VekBSpline& spline, int stride, bool isRational, bool atHighEnd, double length,
                                   double closest) {
  const End end(spline, stride, isRational, atHighEnd);
  const int coordinates = isRational ? stride - 1 : stride;
  double speed = 0, bend = 0;  // of the point that moves fastest
  for (int at = 0; at < spline.width; at += stride)
    if (const double own = Norm(&end.plain[1][at], coordinates); own > speed)
      speed = own, bend = Norm(&end.plain[2][at], coordinates);
  // A point that hardly moves would turn back before the second derivative can fade.
  if (!(speed > 2 * bend * closest)) return {};

  double fade = 0;
  std::vector<Piece> pieces;
  if (const std::optional<double> wanted = FindFade(end, stride, isRational, speed, length)) {
    fade = std::max(*wanted, closest);
    if (length - fade < closest) fade = length;
    Rows place, slope;  // where the second derivative is gone
    pieces.push_back(MakeTurn(end, stride, isRational, closest, fade, place, slope));
    if (fade < length) pieces.push_back(MakeLine(place, slope, length - fade));
  } else {
    pieces.push_back(MakeLine(end.weighted[0], end.weighted[1], length));
  }

  const int degree = std::max(spline.degree, pieces[0].degree);
  spline.RaiseDegree(degree - spline.degree);
  std::vector<double> joints;
  for (Piece& piece : pieces) {
    RaiseDegree(piece, spline.width, degree);
    joints.push_back(atHighEnd ? spline.knots.back() : spline.knots.front());
    Append(spline, piece, atHighEnd);
  }
  // Sets the multiplicities of the knots by how smooth the joints are, up to rounding.
  double size = 0;
  for (const double value : spline.poles) size = std::max(size, std::fabs(value));
  for (const double joint : joints)
    for (int k = 0; k < std::min(2, degree - 1); ++k)
      if (!spline.RemoveKnot(joint, 1e-12 * size)) break;
  return {static_cast<int>(pieces.size()), fade};
}
