#include "VekExtendSpline.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "VekBSpline.h"
#include "VekKnotVector.h"
#include "VekMathPoint.h"
#include "VekMathSmallLinear.h"
#include "VekMathVector.h"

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
    for (int at = 0; isRational && at < width; at += stride) {
      const int last = at + stride - 1;
      const double w = weighted[0][last], w1 = weighted[1][last], w2 = weighted[2][last];
      for (int c = at; c < last; ++c) {
        plain[0][c] = weighted[0][c] / w;
        plain[1][c] = (weighted[1][c] - w1 * plain[0][c]) / w;
        plain[2][c] = (weighted[2][c] - 2 * w1 * plain[1][c] - w2 * plain[0][c]) / w;
      }
    }
    if (orders < 2) return;
    // Where knots are close, the rounding of control points that lie on a line looks like a bend.
    constexpr double kRounding = 1e-14;  // relative
    const int coordinates = isRational ? stride - 1 : stride;
    for (int at = 0; at < width; at += stride) {
      double size = 0;
      for (int j = 0; j <= p; ++j)
        size +=
            std::fabs(basis[2 * (p + 1) + j]) * VekMathNorm(coordinates, &spline.poles[(span - p + j) * width + at]);
      if (isRational) size /= weighted[0][at + coordinates];
      if (VekMathNorm(coordinates, &plain[2][at]) > kRounding * size) continue;
      for (int c = at; c < at + coordinates; ++c) plain[2][c] = 0;
      if (!isRational) std::copy_n(&plain[2][at], coordinates, &weighted[2][at]);
    }
  }
  // Lets one of the points go straight on.
  void SetSlope(int at, int stride, bool isRational, const VekMathVector& slope) {
    const double weight = isRational ? weighted[0][at + stride - 1] : 1;
    for (int c = 0; c < stride; ++c) {
      const bool isWeight = isRational && c == stride - 1;
      plain[1][at + c] = isWeight ? 0 : slope[c];
      weighted[1][at + c] = plain[1][at + c] * weight;
      plain[2][at + c] = weighted[2][at + c] = 0;
    }
  }
};

// How a spline leaves an end at which it stands still: each of its points in the direction in which it got there, with
// its mean speed in the last arc.
class SteadyEnd {
 public:
  SteadyEnd(const VekBSpline& spline, int stride, bool isRational, bool atHighEnd)
      : spline_(spline),
        stride_(stride),
        isRational_(isRational),
        end_(atHighEnd ? spline.GetNumberOfPoles() - 1 : 0),
        inwards_(atHighEnd ? -1 : 1) {
    const int span = spline.FindSpan(atHighEnd ? spline.knots.back() : spline.knots.front());
    low_ = spline.knots[span], high_ = spline.knots[span + 1];
  }

  // `speed`: of the point that moves fastest.
  bool StandsStill(double speed) const {
    double most = 0;  // the way between control points is longer than the arc, and quickly measured
    for (int at = 0; at < spline_.width; at += stride_) {
      double way = 0;
      for (int j = 0; j < spline_.degree; ++j) way += GetPole(at, j).DistanceTo(GetPole(at, j + 1));
      most = std::max(most, way / (high_ - low_));
    }
    if (!VekStandsStill(speed, most)) return false;
    most = 0;
    for (int at = 0; at < spline_.width; at += stride_) most = std::max(most, GetMeanSpeed(at));
    return VekStandsStill(speed, most);
  }

  VekMathVector GetSlope(int at) const {
    double farthest = 0;
    for (int j = 1; j <= spline_.degree; ++j) farthest = std::max(farthest, GetPole(at, 0).DistanceTo(GetPole(at, j)));
    constexpr double kSame = 1e-3;  // of that: control points that are one but for rounding
    for (int j = 1; j <= spline_.degree; ++j)
      if (const VekMathVector out = GetPole(at, 0) - GetPole(at, j); out.Norm() > kSame * farthest)
        return out * (GetMeanSpeed(at) / out.Norm());
    return {};
  }

 private:
  VekMathPoint GetPlace(const double* row) const {
    const int coordinates = isRational_ ? stride_ - 1 : stride_;
    const double weight = isRational_ ? row[coordinates] : 1;
    return VekMathPoint(row[0] / weight, row[1] / weight, coordinates > 2 ? row[2] / weight : 0);
  }
  VekMathPoint GetPole(int at, int j) const {  // from the end inwards
    return GetPlace(&spline_.poles[static_cast<size_t>(end_ + inwards_ * j) * spline_.width + at]);
  }
  double GetMeanSpeed(int at) const {
    const int degree = spline_.degree, span = spline_.FindSpan(low_);
    std::vector<double> shares(degree + 1);
    return VekGetMeanSpeed(high_ - low_, [&](double share) {
      VekBSplineBasis(spline_.knots.data(), degree, span, std::lerp(low_, high_, share), 0, shares.data());
      double row[4] = {};
      for (int j = 0; j <= degree; ++j)
        for (int c = 0; c < stride_; ++c)
          row[c] += shares[j] * spline_.poles[static_cast<size_t>(span - degree + j) * spline_.width + at + c];
      return GetPlace(row);
    });
  }

  const VekBSpline& spline_;
  const int stride_;
  const bool isRational_;
  const int end_, inwards_;  // the last control point, and the way to the next ones
  double low_, high_;        // the last arc
};

// The length over which the second derivative fades. It is so short that the first one changes by no more than a
// quarter. Nothing where the extension is straight.
std::optional<double> FindFade(const End& end, int stride, bool isRational, double speed, double length) {
  const int width = static_cast<int>(end.plain[0].size()), coordinates = isRational ? stride - 1 : stride;
  double fade = length;
  bool isStraight = true;
  for (int at = 0; at < width; at += stride) {
    const double slope = VekMathNorm(coordinates, &end.plain[1][at]),
                 bend = VekMathNorm(coordinates, &end.plain[2][at]);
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

// The lines of a surface across its border, from where they run straight.
struct Lines {
  Rows place, slope;
};

VekMathVector GetVector(const Rows& rows, size_t at) { return VekMathVector(&rows[at]); }

// Such lines at close places of the border, from those of its control points.
class Border {
 public:
  explicit Border(const VekSplineBorder& border) : degree_(border.knots.GetDegree()) {
    constexpr int kPlaces = 12;  // in each arc
    const std::vector<double> knots = border.knots.GetFlatKnots();
    const auto add = [&](std::vector<Place>& places, int span, double t) {
      places.push_back({span - degree_, std::vector<double>(degree_ + 1)});
      VekBSplineBasis(knots.data(), degree_, span, t, 0, places.back().shares.data());
    };
    const int last = static_cast<int>(knots.size()) - degree_ - 2;
    for (int span = degree_; span <= last; ++span)
      for (int i = 0; knots[span + 1] > knots[span] && i < kPlaces; ++i)
        add(places_, span, std::lerp(knots[span], knots[span + 1], double(i) / kPlaces));
    add(places_, last, knots[last + 1]);
    if (!border.kept) return;
    const double t = std::clamp(*border.kept, knots[degree_], knots[last + 1]);
    int span = degree_;
    while (span < last && knots[span + 1] <= t) ++span;
    add(kept_, span, t);
  }
  Lines Sample(const Lines& control) const { return {Eval(control.place, places_), Eval(control.slope, places_)}; }
  // The place or derivative of the line that neighbours share. Nothing where none is known.
  std::optional<VekMathVector> FindKept(const Rows& control) const {
    return kept_.empty() ? std::nullopt : std::optional(GetVector(Eval(control, kept_), 0));
  }

 private:
  struct Place {
    int first;                   // control point
    std::vector<double> shares;  // of this one and the next ones
  };
  Rows Eval(const Rows& control, const std::vector<Place>& places) const {
    Rows values;
    values.reserve(3 * places.size());
    for (const Place& place : places)
      for (int c = 0; c < 3; ++c) {
        double sum = 0;
        for (int j = 0; j <= degree_; ++j) sum += place.shares[j] * control[3 * (place.first + j) + c];
        values.push_back(sum);
      }
    return values;
  }
  int degree_;
  std::vector<Place> places_, kept_;
};

// Square to the surface between two neighbouring lines, after some way. Changes linearly on the way.
VekMathVector GetNormal(const Lines& lines, size_t at, double way) {
  const VekMathVector slopes[] = {GetVector(lines.slope, at), GetVector(lines.slope, at + 3)};
  return (slopes[0] + slopes[1]) ^
         (GetVector(lines.place, at + 3) - GetVector(lines.place, at) + (slopes[1] - slopes[0]) * way);
}

// Whether neighbours come so little closer to each other that none can cross.
bool StayApart(const Rows& place, const Rows& slope, double length) {
  constexpr double kShare = 0.25;  // of their distance
  for (size_t at = 0; at + 3 < place.size(); at += 3)
    if ((GetVector(slope, at + 3) - GetVector(slope, at)).Norm() * length >
        kShare * (GetVector(place, at + 3) - GetVector(place, at)).Norm())
      return false;
  return true;
}

// How far lines can go before two neighbours cross, and the surface turns its back. Negative when they have crossed.
double MeasureOpenWay(const Lines& border, const Lines& lines) {
  const auto measure = [&](size_t at) {
    return (GetVector(border.place, at + 3) - GetVector(border.place, at)).Norm();
  };
  double around = 0, least = HUGE_VAL;
  for (size_t at = 0; at + 3 < border.place.size(); at += 3) around += measure(at);
  constexpr double kNoise = 1e-9;  // of the border: lines so close to each other start at one point
  for (size_t at = 0; at + 3 < border.place.size(); at += 3) {
    if (measure(at) <= kNoise * around) continue;
    const VekMathVector normal = GetNormal(border, at, 0);
    const double now = GetNormal(lines, at, 0) * normal, change = GetNormal(lines, at, 1) * normal - now;
    if (now < 0) return -1;
    if (change < 0) least = std::min(least, -now / change);
  }
  return least;
}

// Derivatives of the lines that change evenly between the first and the last one.
Rows SpreadBetweenBorders(const Rows& place, const Rows& derivative) {
  std::vector<double> ways = {0};
  for (size_t at = 3; at < place.size(); at += 3)
    ways.push_back(ways.back() + (GetVector(place, at) - GetVector(place, at - 3)).Norm());
  Rows spread = derivative;
  const size_t last = spread.size() - 3;
  for (size_t at = 3; at < last; ++at) {
    const double share = ways.back() > 0 ? ways[at / 3] / ways.back() : 0;
    spread[at] = std::lerp(derivative[at % 3], derivative[last + at % 3], share);
  }
  return spread;
}

// A direction that leads away from the border everywhere, if there is one, and is close to that of the lines.
VekMathVector FindWayOut(const Lines& border, const Lines& lines) {
  std::vector<VekMathVector> away;
  for (size_t at = 0; at + 3 < border.place.size(); at += 3) {
    const VekMathVector out =
        (GetVector(border.place, at + 3) - GetVector(border.place, at)) ^ GetNormal(border, at, 0);
    if (const double size = out.Norm(); size > 0) away.push_back(out / size);
  }
  VekMathVector direction;
  for (size_t at = 0; at < lines.slope.size(); at += 3)
    if (const VekMathVector way = GetVector(lines.slope, at); way.Norm() > 0) direction = direction + way / way.Norm();
  constexpr double kLeast = 0.05;  // sine of the angle to the border
  constexpr int kTurns = 200;
  for (int i = 0; i < kTurns && direction.Norm() > 0; ++i) {
    direction.Normalize();
    const auto worst = std::min_element(away.begin(), away.end(), [&](const VekMathVector& a, const VekMathVector& b) {
      return a * direction < b * direction;
    });
    if (worst == away.end() || *worst * direction >= kLeast) break;
    direction = direction + *worst * (2 * kLeast - *worst * direction);
  }
  return direction;
}

// From a place, with its slope and second derivative, into others.
Piece MakeBend(const Rows& place, const Rows& first, const Rows& second, const Rows& newFirst, const Rows& newSecond,
               double length) {
  const double step = length / 4;
  Piece bend{length, 4, place};
  const auto add = [&](const Rows& slope, const Rows& change, double share) {
    const size_t before = bend.poles.size() - place.size();
    for (size_t c = 0; c < place.size(); ++c)
      bend.poles.push_back(bend.poles[before + c] + step * (slope[c] + share * length * change[c]));
  };
  add(first, second, 0), add(first, second, 1. / 3), add(newFirst, newSecond, -1. / 3), add(newFirst, newSecond, 0);
  return bend;
}

// The way of lines that would cross before they have their length. They turn aside and then follow others: both
// borders, the line that neighbours share, or else a common direction. `turn` is where their second derivative fades,
// if it does, and `lines` how they leave it. Nothing when they don't cross, or find no such way.
std::vector<Piece> FindWayAside(const Border& border, const End& end, const std::optional<Piece>& turn,
                                const Lines& lines, double length, double closest) {
  const Rows &place = end.plain[0], &first = end.plain[1], &second = end.plain[2], none(place.size());
  const Lines start = border.Sample({place, first}), natural = border.Sample(lines);
  const double fade = turn ? turn->length : 0, open = MeasureOpenWay(start, natural);
  if (fade + open >= length) return {};

  struct Lead {
    Rows slope;                                 // of all lines in the end
    std::function<Rows(const Rows&)> onTheWay;  // their derivatives from the natural ones, while the leaders still turn
  };
  const auto follow = [&](const VekMathVector& leader) {  // with their own speeds
    Rows derivative;
    for (size_t at = 0; at < place.size(); at += 3)
      for (int c = 0; c < 3; ++c) derivative.push_back(GetVector(lines.slope, at).Norm() * leader[c]);
    return derivative;
  };
  std::vector<Lead> leads;
  const auto addLead = [&](const std::function<Rows(const Rows&)>& lead) {
    leads.push_back({lead(lines.slope), lead});
  };
  addLead([&](const Rows& derivative) { return SpreadBetweenBorders(place, derivative); });
  if (const std::optional<VekMathVector> kept = border.FindKept(lines.slope); kept && kept->Norm() > 0)
    addLead([&, speed = kept->Norm()](const Rows& derivative) { return follow(*border.FindKept(derivative) / speed); });
  if (const VekMathVector out = FindWayOut(start, natural); out.Norm() > 0) leads.push_back({follow(out), nullptr});

  std::vector<Piece> pieces;
  const auto add = [&](Piece piece, const Rows& slope, double rest) {  // false when they cross all the same
    const Lines after{Rows(piece.poles.end() - slope.size(), piece.poles.end()), slope};
    if (MeasureOpenWay(start, border.Sample(after)) < rest) return false;
    pieces.push_back(std::move(piece));
    return true;
  };
  const auto getEnd = [&] { return Rows(pieces.back().poles.end() - place.size(), pieces.back().poles.end()); };
  const auto leave = [&](double rest) { return rest < closest ? 0 : rest; };
  for (const auto& [slope, onTheWay] : leads) {
    const auto finish = [&, &slope = slope](double rest) {
      if (rest > 0) pieces.push_back(MakeLine(getEnd(), slope, rest));
      return pieces;
    };
    // At best half way to where they would cross.
    const double rest = leave(length - fade - std::max(open, 0.)), half = (length - fade - rest) / 2;
    if (half > std::max(closest, fade / 4)) {
      if (turn) pieces = {*turn};
      pieces.push_back(MakeLine(lines.place, lines.slope, half));
      if (add(MakeBend(getEnd(), lines.slope, none, slope, none, half), slope, rest)) return finish(rest);
    }
    // Or as soon as it takes, while those that they follow still turn.
    constexpr double kShortest = 1. / 256;
    for (double over = fade; over > std::max(closest, kShortest * fade); over /= 2) {
      pieces.clear();
      const double straight = leave(length - fade);
      if (over == fade) {
        if (add(MakeBend(place, first, second, slope, none, fade), slope, straight)) return finish(straight);
        continue;
      }
      Rows thenFirst = first, thenSecond = second;
      for (size_t c = 0; c < place.size(); ++c) {
        thenFirst[c] += second[c] * over * (1 - over / (2 * fade));
        thenSecond[c] *= 1 - over / fade;
      }
      const Rows newFirst = onTheWay ? onTheWay(thenFirst) : slope, newSecond = onTheWay ? onTheWay(thenSecond) : none;
      if (add(MakeBend(place, first, second, newFirst, newSecond, over), newFirst, 0) &&
          add(MakeBend(getEnd(), newFirst, newSecond, slope, none, fade - over), slope, straight))
        return finish(straight);
    }
    pieces.clear();
  }
  return {};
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
                                   double closest, const VekSplineBorder* border) {
  End end(spline, stride, isRational, atHighEnd);
  const int coordinates = isRational ? stride - 1 : stride;
  double speed = 0, bend = 0;  // of the point that moves fastest
  const auto findFastest = [&] {
    for (int at = 0; at < spline.width; at += stride)
      if (const double own = VekMathNorm(coordinates, &end.plain[1][at]); own > speed)
        speed = own, bend = VekMathNorm(coordinates, &end.plain[2][at]);
  };
  findFastest();
  if (const SteadyEnd steady(spline, stride, isRational, atHighEnd); steady.StandsStill(speed)) {
    for (int at = 0; at < spline.width; at += stride) end.SetSlope(at, stride, isRational, steady.GetSlope(at));
    findFastest();
  }
  // A point that hardly moves would turn back before the second derivative can fade.
  if (!(speed > 2 * bend * closest)) return {};

  double fade = 0;
  std::optional<Piece> turn;
  Lines lines{end.weighted[0], end.weighted[1]};  // where the second derivative is gone
  if (const std::optional<double> wanted = FindFade(end, stride, isRational, speed, length)) {
    fade = std::max(*wanted, closest);
    if (length - fade < closest) fade = length;
    turn = MakeTurn(end, stride, isRational, closest, fade, lines.place, lines.slope);
  }
  std::vector<Piece> pieces;
  if (border && !isRational && !StayApart(end.plain[0], lines.slope, length))
    pieces = FindWayAside(Border(*border), end, turn, lines, length, closest);
  if (!pieces.empty()) {
    fade = pieces.back().degree > 1 ? length : length - pieces.back().length;
  } else {
    if (turn) pieces.push_back(std::move(*turn));
    if (fade < length) pieces.push_back(MakeLine(lines.place, lines.slope, length - fade));
  }

  int degree = spline.degree;
  for (const Piece& piece : pieces) degree = std::max(degree, piece.degree);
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

double VekGetExtensionSpeed(double speed, double bend, double length) {
  constexpr double kHardlyBent = 1e-3;  // of the speed: straight ends bend by their rounding, too
  const double loss = bend * length / 2;
  return speed - (loss < kHardlyBent * speed ? loss : speed / 4);
}
