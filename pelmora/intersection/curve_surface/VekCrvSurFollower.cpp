#include "VekCrvSurFollower.h"

#include <algorithm>
#include <cmath>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

namespace {

constexpr double kNoise = 1e-14;    // of a difference of coordinates, relative to them
constexpr double kNoPlane = 1e-10;  // sine between the tangents below which there is no tangent plane
constexpr double kAlmostNoPlane = 1e-4;
constexpr double kNeighbourhood = 1.5;  // tolerances up to which the curve is followed
constexpr double kFarEnough = 3;        // tolerances beyond which a last node says too little about the border of that
constexpr int kStepsOfAnArc = 4;        // at least
constexpr double kAlong = 0.01;         // sine of a slope up to which the curve runs along the surface
constexpr double kBesideCorner = 1e-9;  // of an arc: just before or behind a corner
constexpr double kShort = 0.01;         // tolerances up to which a step needs no proof: it may pass a corner
constexpr int kMostHalvings = 80;       // of a step

double Determinant(const VekMathVector& a, const VekMathVector& b, const VekMathVector& c) { return a * (b ^ c); }

}  // namespace

struct VekCrvSurFollower::Jet {
  VekMathPoint p;
  VekMathVector su, sv, suu, suv, svv;

  // Where the surface turns back at the edge of a fold, both tangents run along that.
  struct Edge {
    VekMathVector normal;  // just beside it
    double span[2];        // by how much u and v can change over a unit of length, within a distance
    VekMathVector along;   // the edge, and the way of (u, v) on it
    double way[2];
  };
  // False at places without a tangent plane, and where the edge is farther away than the noise.
  bool FindEdge(double noise, double distance, Edge& edge) const;
};

bool VekCrvSurFollower::Jet::FindEdge(double noise, double distance, Edge& edge) const {
  const double sizes[2] = {su.Norm(), sv.Norm()}, all = std::hypot(sizes[0], sizes[1]);
  if (!(sizes[0] > 0 && sizes[1] > 0)) return false;
  const double x = sizes[1] / all, y = std::copysign(sizes[0] / all, -(su * sv));  // the way on which it stands still
  const VekMathVector turn = x * x * suu + 2 * x * y * suv + y * y * svv,
                      skew = x * y * (svv - suu) + (x * x - y * y) * suv;
  edge.along = x * sv - y * su;
  edge.normal = turn ^ edge.along;
  const double growth = edge.normal.Norm();  // of the area between the tangents, on that way
  if (!(growth > kNoPlane * turn.Norm() * edge.along.Norm())) return false;
  const double away = (su ^ sv).Norm() / growth;
  if (!(0.5 * away * away * turn.Norm() <= noise)) return false;
  edge.normal = edge.normal / growth;
  const double aside = -((skew ^ edge.along) * edge.normal) / growth;
  edge.way[0] = aside * x - y, edge.way[1] = aside * y + x;
  const double reach = 1 / std::sqrt(distance * turn.Norm());
  edge.span[0] = 1 / sizes[0] + x * reach, edge.span[1] = 1 / sizes[1] + std::fabs(y) * reach;
  return true;
}

void VekCrvSurFollower::Set(const VekCurve& curve, const VekCrvLimits& limits, const VekSurface& surface,
                            const VekSurLimits& area, double tolerance) {
  curve_ = &curve, surface_ = &surface, tolerance_ = tolerance;
  limits.GetLocalExtremities(from_, to_, firstArc_, lastArc_);
  area.GetExtremities(low[0], low[1], high[0], high[1]);
  area_ = area, features_.reset();
  corneredArc_ = 0;
  const VekMathPoint start = curve.EvalPoint(limits.GetLow()), end = curve.EvalPoint(limits.GetHigh());
  double size = surface.GetToleranceObject().Scale();
  for (int c = 0; c < 3; ++c) size = std::max({size, std::fabs(start[c]), std::fabs(end[c])});
  noise_ = kNoise * size;
}

const VekSurfaceFeatures& VekCrvSurFollower::GetFeatures() {
  if (!features_) features_.emplace(*surface_, area_);
  return *features_;
}

void VekCrvSurFollower::GetRange(int arc, double& from, double& to) const {
  VekCrvLimits own;
  if (arc != firstArc_ || arc != lastArc_) curve_->GetArcLimits(arc, own);
  from = arc == firstArc_ ? from_ : own.IsEmpty() ? 0 : own.GetLow().GetLocalParam();
  to = arc == lastArc_ ? to_ : own.IsEmpty() ? from : own.GetHigh().GetLocalParam();
}

void VekCrvSurFollower::Place(VekCrvSurNode& node, int arc, double local) const {
  node.arc = arc, node.local = local;
  node.w = curve_->CreateParam(local, arc).GetParam();
}

void VekCrvSurFollower::PlaceAt(VekCrvSurNode& node, double w) const {
  const VekCrvParam param = curve_->CreateParam(w);
  node.arc = std::clamp(param.GetArc(), firstArc_, lastArc_);
  node.w = w;
  node.local = node.arc == param.GetArc() ? param.GetLocalParam() : node.arc == lastArc_ ? to_ : from_;
}

bool VekCrvSurFollower::StaysAt(const VekCrvSurNode& node, double w, double distance) const {
  constexpr double kShare = 0.4142135623731;  // of the way: a regular curve is not back there
  return node.w == w || curve_->EvalPoint(curve_->CreateParam(std::lerp(node.w, w, kShare)))
                                .DistanceTo(curve_->EvalPoint(curve_->CreateParam(node.w))) <= distance;
}

void VekCrvSurFollower::EvalSurface(VekCrvSurNode& node, Jet& jet, bool staysInPatch) {
  ++evaluations_;
  if (!staysInPatch) surface_->GetParamReference()->Locate(node.uv[0], node.uv[1], node.patch[0], node.patch[1]);
  double rows[3 * VekJetSize(2)];
  surface_->EvalJet(node.patch[0], node.patch[1], node.uv[0], node.uv[1], 2, rows);
  jet.p = VekMathPoint(rows);
  jet.su = VekMathVector(rows + 3), jet.sv = VekMathVector(rows + 6);
  jet.suu = 2 * VekMathVector(rows + 9), jet.suv = VekMathVector(rows + 12), jet.svv = 2 * VekMathVector(rows + 15);
}

double VekCrvSurFollower::GetLineBefore(int k, const int patch[2]) const {
  const VekSurLimits limits = surface_->GetPatchLimits(patch[0], patch[1]);
  return k == 0 ? limits.GetLow().GetParamU() : limits.GetLow().GetParamV();
}

namespace {

// How far a foot moves with the forces along the tangents of the surface. What is held does not move.
struct FootStep {
  double bend[3];  // half the second derivatives of the squared distance: uu, uv, vv
  bool isHeld[2] = {false, false};

  // Far from a minimum, steps by the tangents alone lead there.
  void KeepSteady(const double metric[3]) {
    if (!(bend[0] > 0.2 * metric[0] && bend[2] > 0.2 * metric[2] &&
          bend[0] * bend[2] - bend[1] * bend[1] > 0.05 * (metric[0] * metric[2] - metric[1] * metric[1])))
      std::copy(metric, metric + 3, bend);
  }
  void Solve(double x, double y, double out[2]) const {
    out[0] = out[1] = 0;
    const double determinant = bend[0] * bend[2] - bend[1] * bend[1];
    if (isHeld[0] && isHeld[1]) return;
    if (isHeld[0] || isHeld[1]) {
      const int free = isHeld[0] ? 1 : 0;
      if (bend[2 * free] > 0) out[free] = (free ? y : x) / bend[2 * free];
    } else if (determinant > 0) {
      out[0] = (x * bend[2] - y * bend[1]) / determinant;
      out[1] = (y * bend[0] - x * bend[1]) / determinant;
    }
  }
};

}  // namespace

bool VekCrvSurFollower::Evaluate(VekCrvSurNode& node) {
  double rows[6];
  curve_->EvalLocal(node.arc, node.local, VekEvalUpToFirst, rows);
  const VekMathPoint p(rows);
  const VekMathVector along(rows + 3);
  node.speed = along.Norm();
  node.place = p;
  constexpr int kMost = 40;
  for (int k = 0; k < 2; ++k) node.uv[k] = std::clamp(node.uv[k], low[k], high[k]);
  double former = HUGE_VAL;
  // Outside a fold the foot would go to and fro between both patches: the fold holds it.
  int heldByFold = -1, lastPatch[2] = {0, 0};
  double lastStep[2] = {0, 0};
  for (int pass = 0; pass < kMost; ++pass) {
    Jet s;
    EvalSurface(node, s);
    const VekMathVector gap = p - s.p;
    const double metric[3] = {s.su * s.su, s.su * s.sv, s.sv * s.sv};
    const double pull[2] = {gap * s.su, gap * s.sv};
    FootStep foot{{metric[0] - gap * s.suu, metric[1] - gap * s.suv, metric[2] - gap * s.svv}};
    foot.KeepSteady(metric);
    bool* const isHeld = foot.isHeld;
    for (int k = 0; k < 2; ++k)
      isHeld[k] = k == heldByFold || (node.uv[k] <= low[k] && pull[k] <= 0) || (node.uv[k] >= high[k] && pull[k] >= 0);
    double step[2];
    foot.Solve(pull[0], pull[1], step);
    node.size[0] = std::sqrt(metric[0]), node.size[1] = std::sqrt(metric[2]);
    const double move = std::fabs(step[0]) * node.size[0] + std::fabs(step[1]) * node.size[1];
    // At the edge of a fold (u, v) may come nearer by halves only, while the foot stays where it is.
    constexpr int kMany = 10;
    const bool isStill = pass > kMany && (step[0] * s.su + step[1] * s.sv).Norm() <= noise_;
    const bool isDone = isStill || move <= 2 * noise_ || (pass > 5 && move <= 100 * noise_ && move >= 0.5 * former);
    bool isStopped = false;
    for (int k = 0; k < 2 && !isDone && heldByFold < 0; ++k) {
      isStopped = pass > 1 && std::abs(node.patch[k] - lastPatch[k]) == 1 && step[k] * lastStep[k] < 0 &&
                  std::fabs(step[k]) >= 0.9 * std::fabs(lastStep[k]);
      if (isStopped) {
        node.patch[k] = std::max(node.patch[k], lastPatch[k]);
        heldByFold = k, node.uv[k] = GetLineBefore(k, node.patch);
      }
      lastStep[k] = step[k], lastPatch[k] = node.patch[k];
    }
    if (isStopped) continue;
    if (!isDone) {
      former = move;
      bool moves = false;
      for (int k = 0; k < 2; ++k) {
        const double to = std::clamp(node.uv[k] + step[k], low[k], high[k]);
        moves = moves || to != node.uv[k];
        node.uv[k] = to;
      }
      if (moves) continue;
    }
    VekMathVector normal = s.su ^ s.sv;
    if (heldByFold >= 0) {
      // A curve that has left one of the two patches over the fold still runs along that one: the other patch tells.
      const auto runsAlong = [&](const VekMathVector& up) {
        return std::fabs(along * up) <= kAlong * node.speed * up.Norm();
      };
      VekCrvSurNode before = node;
      Jet other;
      --before.patch[heldByFold];
      EvalSurface(before, other, true);
      if (runsAlong(normal) && !runsAlong(other.su ^ other.sv)) normal = other.su ^ other.sv;
    }
    const double norm = normal.Norm(), area = node.size[0] * node.size[1];
    node.distance = gap.Norm();
    Jet::Edge edge;
    const bool isOnEdge = norm <= kAlmostNoPlane * area && heldByFold < 0 && s.FindEdge(noise_, tolerance_, edge);
    if (!isOnEdge && (!(norm > kNoPlane * area) || !(norm > 0))) return false;
    // Rounding may leave a tangent at a pole, too, and the foot beside it.
    constexpr double kRound = 100;
    for (int k = 0; k < 2; ++k)
      if (node.size[k] * (high[k] - low[k]) <= kRound * noise_) return false;
    node.span[0] = node.size[1] / norm, node.span[1] = node.size[0] / norm;
    normal = normal / norm;
    if (isOnEdge) normal = edge.normal, std::copy_n(edge.span, 2, node.span);
    node.height = gap * normal;
    node.rise = along * normal;
    node.drift = along * gap;
    node.beside = (gap - node.height * normal).Norm();
    if (node.beside <= 100 * noise_) node.beside = 0;
    for (int k = 0; k < 2; ++k)
      node.over[k] = isHeld[k] && k != heldByFold && node.beside > 0 && metric[2 * k] > 0 ? pull[k] / metric[2 * k] : 0;
    // A foot that just reaches a border has the speed with which the curve passes it.
    constexpr double kOnBorder = 0.01;  // tolerances beside the surface
    if (node.beside <= kOnBorder * tolerance_) isHeld[0] = isHeld[1] = false;
    foot.Solve(along * s.su, along * s.sv, node.slope);
    isHeld[0] = heldByFold == 0, isHeld[1] = heldByFold == 1;
    foot.Solve(along * s.su, along * s.sv, node.freeSlope);
    if (isOnEdge)
      for (int k = 0; k < 2; ++k)
        node.slope[k] = node.freeSlope[k] = along * edge.along / edge.along.SquareNorm() * edge.way[k];
    return true;
  }
  return false;
}

void VekCrvSurFollower::GetBend(const VekCrvSurNode& node, double bend[2]) {
  double rows[9];
  curve_->EvalLocal(node.arc, node.local, VekEvalSecond, rows);
  Jet s;
  VekCrvSurNode at = node;
  EvalSurface(at, s);
  const double* const d = node.slope;
  const VekMathVector turn =
      VekMathVector(rows + 6) - d[0] * d[0] * s.suu - 2 * d[0] * d[1] * s.suv - d[1] * d[1] * s.svv;
  const double e = s.su * s.su, f = s.su * s.sv, g = s.sv * s.sv, area = e * g - f * f;
  const double x = turn * s.su, y = turn * s.sv;
  bend[0] = area > 0 ? (x * g - y * f) / area : 0;
  bend[1] = area > 0 ? (y * e - x * f) / area : 0;
}

bool VekCrvSurFollower::Cross(VekCrvSurNode& node, double inside) {
  // Beyond a corner the curve goes on straight: else the steps would find another crossing there.
  double ends[2];
  GetRange(node.arc, ends[0], ends[1]);
  const double beside = kBesideCorner * (ends[1] - ends[0]);
  ends[0] = -HUGE_VAL, ends[1] = HUGE_VAL;
  FindCorners(node.arc);
  for (const Corner& corner : corners_)
    corner.local <= inside ? ends[0] = corner.local + beside : ends[1] = std::min(ends[1], corner.local - beside);
  constexpr int kMost = 30;
  double former = HUGE_VAL;
  for (int pass = 0; pass < kMost; ++pass) {
    const double at = node.local < ends[0] ? ends[0] : std::min(node.local, ends[1]);
    double rows[6];
    curve_->EvalLocal(node.arc, at, VekEvalUpToFirst, rows);
    Jet s;
    EvalSurface(node, s, true);
    const VekMathVector along(rows + 3), gap = s.p - VekMathPoint(rows) - (node.local - at) * along;
    const double volume = Determinant(along, s.su, s.sv);
    const double size = along.Norm() * s.su.Norm() * s.sv.Norm();
    if (!(std::fabs(volume) > 1e-14 * size)) return false;
    const double dw = Determinant(gap, s.su, s.sv) / volume;
    const double du = -Determinant(along, gap, s.sv) / volume, dv = -Determinant(along, s.su, gap) / volume;
    const double move = std::fabs(dw) * along.Norm() + std::fabs(du) * s.su.Norm() + std::fabs(dv) * s.sv.Norm();
    const bool isDone = move <= 10 * noise_ || (pass > 4 && move <= 1e-3 * tolerance_ && move >= 0.5 * former);
    former = move;
    node.local += dw, node.uv[0] += du, node.uv[1] += dv;
    if (!std::isfinite(move)) return false;
    if (isDone) {
      Place(node, node.arc, node.local);
      return true;
    }
  }
  return false;
}

// Damped Gauss-Newton steps in (w, u, v), each of which shortens the distance.
bool VekCrvSurFollower::Descend(VekCrvSurNode& node) {
  constexpr int kMost = 60;
  const double ends[2] = {curve_->CreateParam(from_, firstArc_).GetParam(),
                          curve_->CreateParam(to_, lastArc_).GetParam()};
  double damping = 1e-6, best = HUGE_VAL;
  VekCrvSurNode at = node;
  PlaceAt(at, std::clamp(at.w, ends[0], ends[1]));
  for (int k = 0; k < 2; ++k) at.uv[k] = std::clamp(at.uv[k], low[k], high[k]);
  VekMathVector columns[3], gap;
  for (int pass = 0; pass < kMost; ++pass) {
    double rows[6];
    curve_->EvalLocal(at.arc, at.local, VekEvalUpToFirst, rows);
    Jet s;
    EvalSurface(at, s);
    const VekMathVector there = VekMathPoint(rows) - s.p;
    const double distance = there.Norm();
    if (distance < best) {
      const bool isLast = best - distance <= 1e-3 * noise_ || distance <= noise_;
      best = distance, node = at, node.distance = distance, gap = there;
      columns[0] = VekMathVector(rows + 3), columns[1] = -s.su, columns[2] = -s.sv;
      node.speed = columns[0].Norm(), node.size[0] = s.su.Norm(), node.size[1] = s.sv.Norm();
      damping *= 0.1;
      if (isLast) break;
    } else {
      damping = std::max(damping * 10, 1e-12);
      if (damping > 1e8) break;
    }
    const double x[3] = {node.w, node.uv[0], node.uv[1]};
    const double lows[3] = {ends[0], low[0], low[1]}, highs[3] = {ends[1], high[0], high[1]};
    double m[3][4];
    for (int i = 0; i < 3; ++i) {
      const double pull = -(columns[i] * gap);
      const bool isHeld = (x[i] <= lows[i] && pull <= 0) || (x[i] >= highs[i] && pull >= 0);
      for (int j = 0; j < 3; ++j) m[i][j] = columns[i] * columns[j];
      m[i][i] = m[i][i] * (1 + damping) + 1e-300, m[i][3] = pull;
      if (isHeld) m[i][3] = 0, m[i][i] = 1e300;
    }
    // Eliminated by hand: the matrix is symmetric and positive.
    for (int k = 0; k < 3; ++k)
      for (int i = k + 1; i < 3; ++i) {
        const double f = m[i][k] / m[k][k];
        for (int j = k; j < 4; ++j) m[i][j] -= f * m[k][j];
      }
    double step[3];
    for (int k = 2; k >= 0; --k) {
      double sum = m[k][3];
      for (int j = k + 1; j < 3; ++j) sum -= m[k][j] * step[j];
      step[k] = sum / m[k][k];
    }
    at = node;
    PlaceAt(at, std::clamp(x[0] + step[0], ends[0], ends[1]));
    for (int k = 0; k < 2; ++k) at.uv[k] = std::clamp(x[k + 1] + step[k + 1], low[k], high[k]);
  }
  return best < HUGE_VAL;
}

// --- Along the surface

void VekCrvSurFollower::Between(const VekCrvSurNode& a, const VekCrvSurNode& b, double share,
                                VekCrvSurNode& node) const {
  node = a;
  Place(node, a.arc, a.local + share * (b.local - a.local));
  for (int k = 0; k < 2; ++k) node.uv[k] = a.uv[k] + share * (b.uv[k] - a.uv[k]);
}

bool VekCrvSurFollower::FindZero(const VekCrvSurNode& a, const VekCrvSurNode& b, bool ofRise, VekCrvSurNode& zero) {
  const auto get = [&](const VekCrvSurNode& node) { return ofRise ? node.rise : node.height; };
  double from = 0, to = 1, atFrom = get(a), atTo = get(b);
  zero = std::fabs(atFrom) < std::fabs(atTo) ? a : b;
  int side = 0;
  const double length = std::fabs(b.local - a.local) * std::max(a.speed, b.speed);
  for (int pass = 0; pass < kMostHalvings && (to - from) * length > noise_; ++pass) {
    // False position, with halvings where one end stays.
    double share = pass % 8 == 7 ? 0.5 * (from + to) : (from * atTo - to * atFrom) / (atTo - atFrom);
    if (!(share > from && share < to)) share = 0.5 * (from + to);
    VekCrvSurNode node;
    Between(a, b, share, node);
    if (!Evaluate(node)) return false;
    const double value = get(node);
    if (std::fabs(value) < std::fabs(get(zero)) || (value == 0)) zero = node;
    if (value == 0 || (!ofRise && std::fabs(value) <= 0.01 * noise_)) break;
    if ((value > 0) == (atTo > 0)) {
      to = share, atTo = value;
      if (side == 1) atFrom *= 0.5;
      side = 1;
    } else {
      from = share, atFrom = value;
      if (side == -1) atTo *= 0.5;
      side = -1;
    }
  }
  return true;
}

void VekCrvSurFollower::Follow(const VekCrvSurNode& start, Walk& walk) {
  walk.nodes.assign(1, start);
  walk.exits[0] = March(-1, walk.nodes, walk.covered[0]);
  std::ranges::reverse(walk.nodes);
  walk.exits[1] = March(1, walk.nodes, walk.covered[1]);
  for (const bool end : {true, false}) {  // the start may lie beyond the border
    if (walk.exits[end] == VekCrvSurExit::kBorder && LeaveBorder(walk.nodes)) {
      walk.exits[end] = VekCrvSurExit::kTip;
      walk.covered[end] = walk.nodes.back().w;
    }
    std::ranges::reverse(walk.nodes);
  }
}

// Whether the derivative of the curve leaps between two places.
bool VekCrvSurFollower::HasLeap(int arcA, double a, int arcB, double b, double& speed) const {
  constexpr double kStraight = 1e-6;  // of the speed
  double rows[2][6];
  curve_->EvalLocal(arcA, a, VekEvalUpToFirst, rows[0]);
  curve_->EvalLocal(arcB, b, VekEvalUpToFirst, rows[1]);
  const VekMathVector before(rows[0] + 3), behind(rows[1] + 3);
  speed = std::max(before.Norm(), behind.Norm());
  return (behind - before).Norm() > kStraight * before.Norm();
}

void VekCrvSurFollower::FindCorners(int arc) {
  if (corneredArc_ == arc) return;
  corneredArc_ = arc;
  corners_.clear();
  double from, to;
  GetRange(arc, from, to);
  std::vector<double> kinks;
  curve_->FindKinks(arc, 1, from, to, kinks);
  const double beside = kBesideCorner * (to - from);
  for (const double kink : kinks)
    if (double speed; HasLeap(arc, kink - beside, arc, kink + beside, speed)) corners_.push_back({kink, speed});
}

std::vector<double> VekCrvSurFollower::FindCorners() {
  std::vector<double> corners;
  bool isFirst = true;
  int before = 0;
  double end = 0;
  for (int arc = firstArc_; arc <= lastArc_; ++arc) {
    double from, to;
    GetRange(arc, from, to);
    if (!(to > from)) continue;
    if (double speed; !isFirst && HasLeap(before, end, arc, from, speed))
      corners.push_back(curve_->CreateParam(from, arc).GetParam());
    FindCorners(arc);
    for (const Corner& corner : corners_) corners.push_back(curve_->CreateParam(corner.local, arc).GetParam());
    isFirst = false, before = arc, end = to;
  }
  return corners;
}

bool VekCrvSurFollower::HasCorner(const VekCrvSurNode& a, const VekCrvSurNode& b) const {
  const auto corner = std::ranges::upper_bound(corners_, std::min(a.local, b.local), {}, &Corner::local);
  return corner != corners_.end() && corner->local < std::max(a.local, b.local);
}

// The step that leads to just before the next corner on this arc or, from there, to just behind it.
double VekCrvSurFollower::GetWayToCorner(const VekCrvSurNode& node, int way) const {
  auto corner = std::ranges::upper_bound(corners_, node.local, {}, &Corner::local);
  if (way > 0 ? corner == corners_.end() : corner == corners_.begin()) return HUGE_VAL;
  if (way < 0) --corner;
  constexpr double kBeside = 0.1;  // of a short step
  const double gap = std::fabs(corner->local - node.local), beside = kBeside * kShort * tolerance_ / corner->speed;
  return gap > 1.1 * beside ? gap - beside : gap + beside;
}

// Behind a corner the curve may run along the surface beyond a fold, while its foot would go back on this side. A short
// way ahead both can be told apart: there the walk goes on when it is nearer beyond the fold.
void VekCrvSurFollower::TurnOverFold(int way, VekCrvSurNode& node) {
  constexpr double kAhead = 2, kBeside = 4;  // in tolerances
  if (std::fabs(node.rise) <= kAlong * node.speed || node.distance > tolerance_) return;
  double from, to;
  GetRange(node.arc, from, to);
  const double ahead = kAhead * tolerance_ / node.speed;
  if (((way > 0 ? to : from) - node.local) * way <= ahead) return;
  VekCrvSurNode start = node;
  Place(start, node.arc, node.local + way * ahead);
  const VekSurLimits patch = surface_->GetPatchLimits(node.patch[0], node.patch[1]);
  double lines[2][2];
  patch.GetExtremities(lines[0][0], lines[1][0], lines[0][1], lines[1][1]);
  VekCrvSurNode here = start;
  double least = HUGE_VAL;
  for (int k = 0; k < 2; ++k)
    for (const int end : {0, 1}) {
      const double line = lines[k][end];
      if (line <= low[k] || line >= high[k] || std::fabs(line - node.uv[k]) * node.size[k] > kBeside * tolerance_)
        continue;
      if (least == HUGE_VAL && Evaluate(here)) least = 0.5 * here.distance;
      VekCrvSurNode beyond = start;
      beyond.uv[k] = line + (end ? 1 : -1) * kAhead * tolerance_ / node.size[k];
      if (Evaluate(beyond) && beyond.distance < least) least = beyond.distance, node = beyond;
    }
}

// Returns whether both nodes agree on the height and on the way of the foot.
bool VekCrvSurFollower::IsGoodStep(const VekCrvSurNode& a, const VekCrvSurNode& b) const {
  const double step = b.local - a.local, length = std::fabs(step) * std::max(a.speed, b.speed);
  if (length <= kShort * tolerance_) return true;
  // Half way between both nodes a corner looks like a bend, which would explain where they lie.
  if (HasCorner(a, b)) return false;
  // Over a whole patch the surface may leave the curve and come back.
  for (int k = 0; k < 2; ++k)
    if (std::abs(a.patch[k] - b.patch[k]) > 1) return false;
  // A curve that winds may look the same after whole or half turns.
  constexpr double kLeastWay = 0.25;  // of its length
  if (a.place.DistanceTo(b.place) < kLeastWay * length) return false;
  if (std::fabs(b.height - a.height - 0.5 * step * (a.rise + b.rise)) > 0.05 * tolerance_) return false;
  // A wave may cross the surface at both nodes, and in between, too: there it leaves the neighbourhood.
  if (0.125 * std::fabs(step * (a.rise - b.rise)) > kNeighbourhood * tolerance_) return false;
  double miss = 0;
  for (int k = 0; k < 2; ++k)
    miss += std::fabs(b.uv[k] - a.uv[k] - 0.5 * step * (a.slope[k] + b.slope[k])) * std::max(a.size[k], b.size[k]);
  if (miss > 0.05 * length + a.beside + b.beside) return false;
  return StaysOnItsSide(a, b, step);
}

// Whether the foot neither leaves the limits between two nodes and comes back, nor comes inside and leaves again.
bool VekCrvSurFollower::StaysOnItsSide(const VekCrvSurNode& a, const VekCrvSurNode& b, double step) const {
  // Towards a pole, a place far beyond a border comes near the border again.
  for (int k = 0; k < 2; ++k)
    if (std::max(std::fabs(a.over[k]), std::fabs(b.over[k])) * std::max(a.size[k], b.size[k]) >
        0.5 * tolerance_ + 2 * (a.beside + b.beside))
      return false;
  // Else the foot turns where the cubic between the nodes is level. There it may be off by this part of its bulge.
  constexpr double kDoubt = 0.1;
  for (int k = 0; k < 2; ++k) {
    const double from = a.uv[k] + a.over[k], way = b.uv[k] + b.over[k] - from, size = std::max(a.size[k], b.size[k]);
    const double p = step * a.freeSlope[k] - way, q = step * b.freeSlope[k] - way;
    const double x = 3 * (p + q), y = -2 * p - q, z = way + p;  // x t^2 + 2 y t + z = 0
    const double root = std::sqrt(std::max(y * y - x * z, 0.0)), sum = -(y + std::copysign(root, y));
    for (const double t : {sum / x, z / sum}) {
      if (!(t > 0 && t < 1)) continue;
      const double at = from + t * way + t * (1 - t) * ((1 - t) * p - t * q);
      const double doubt = kDoubt * std::min(std::fabs(at - from), std::fabs(at - from - way));
      const double outside = std::max(low[k] - at, at - high[k]);
      if ((outside + doubt) * size > 0.5 * tolerance_ + a.beside + b.beside) return false;
      if (a.over[k] * b.over[k] > 0 && (doubt - outside) * size > 0.5 * tolerance_) return false;
    }
  }
  return true;
}

// Whether nothing is left of the way to the end of the arc. A curve that stands still, as at corners of drawings, may
// have all of it before it.
bool VekCrvSurFollower::HasArrived(const VekCrvSurNode& node, double end) const {
  const double way = std::fabs(end - node.local);
  if (way * node.speed > noise_) return false;
  constexpr double kBetween = 0.382;
  double rows[6];
  curve_->EvalLocal(node.arc, std::lerp(node.local, end, kBetween), VekEvalUpToFirst, rows);
  return way * VekMathVector(rows + 3).Norm() <= noise_;
}

VekCrvSurExit VekCrvSurFollower::March(int way, std::vector<VekCrvSurNode>& nodes, double& covered) {
  covered = nodes.back().w;
  double from, to;
  GetRange(nodes.back().arc, from, to);
  FindCorners(nodes.back().arc);
  double step = (to - from) / kStepsOfAnArc;
  // Where the curve stands still, as at corners of drawings, its derivative is rounding and does not rise.
  const auto levelWhereStill = [&](VekCrvSurNode& node) {
    if (node.speed * (to - from) <= 10 * noise_) node.rise = 0;
  };
  constexpr int kMost = 100000;
  const size_t given = nodes.size();
  for (int count = 0; count < kMost; ++count) {
    const VekCrvSurNode last = nodes.back();
    // Within the tolerance of a tip the foot would go round it.
    constexpr double kAround = 5;  // in tolerances
    for (int k = 0; k < 2; ++k)
      if (nodes.size() > given && last.size[k] * (high[k] - low[k]) <= kAround * tolerance_ &&
          last.size[k] < nodes[nodes.size() - 2].size[k] && ReachTip(nodes)) {
        covered = nodes.back().w;
        return VekCrvSurExit::kTip;
      }
    const double end = way > 0 ? to : from;
    if ((end - last.local) * way <= 0 || HasArrived(last, end)) {
      if (last.arc == (way > 0 ? lastArc_ : firstArc_)) return VekCrvSurExit::kEnd;
      VekCrvSurNode next = last;
      do {
        next.arc += way;
        GetRange(next.arc, from, to);
      } while (!(to > from) && next.arc != (way > 0 ? lastArc_ : firstArc_));
      Place(next, next.arc, way > 0 ? from : to);
      if (!Evaluate(next)) return VekCrvSurExit::kTip;
      levelWhereStill(next);
      next.w = last.w;
      TurnOverFold(way, next);
      nodes.push_back(next);
      FindCorners(next.arc);
      step = (to - from) / kStepsOfAnArc;
      continue;
    }
    VekCrvSurNode next = last;
    double length = std::min(step, (end - last.local) * way);
    if ((end - last.local) * way < 1.5 * length) length = (end - last.local) * way;
    const double toCorner = GetWayToCorner(last, way);
    const bool isCut = toCorner < length;
    if (isCut) length = toCorner;
    const double local = length == (end - last.local) * way ? end : last.local + way * length;
    Place(next, last.arc, local);
    for (int k = 0; k < 2; ++k) next.uv[k] = last.uv[k] + way * length * last.slope[k];
    const bool isFound = Evaluate(next);
    levelWhereStill(next);
    const bool isShort = length * std::max(last.speed, next.speed) <= kShort * tolerance_;
    if (!isFound && isShort) {
      if (ReachTip(nodes)) return VekCrvSurExit::kTip;
      // A wall over a curve that stands still at its end has no tangent plane there: the one just before it holds.
      if (local != end || next.distance > tolerance_) return VekCrvSurExit::kApart;
      nodes.push_back(next);
      covered = next.w;
      continue;
    }
    // Over a pole the foot leaps to the other side.
    constexpr double kLeap = 0.1;  // of the width
    for (int k = 0; k < 2; ++k)
      if (isShort && std::fabs(next.uv[k] - last.uv[k]) > kLeap * (high[k] - low[k]) && ReachTip(nodes))
        return VekCrvSurExit::kTip;
    const bool isOut = isFound && next.beside > tolerance_;
    if (!isFound || !IsGoodStep(last, next) ||
        (!isShort && next.distance > kFarEnough * tolerance_ && last.distance < kNeighbourhood * tolerance_)) {
      step = 0.5 * length;
      continue;
    }
    if (HasCorner(last, next)) TurnOverFold(way, next);
    nodes.push_back(next);
    covered = next.w;
    if (isOut) return VekCrvSurExit::kBorder;
    if (next.distance > kNeighbourhood * tolerance_) return VekCrvSurExit::kApart;
    step = std::min(2 * (isCut ? step : length), (to - from) / kStepsOfAnArc);
  }
  return VekCrvSurExit::kApart;
}

// The walk has gone over a border: takes it back to where the foot reached that border. Beside another one it may have
// run all the way. Returns true where the border is one point.
bool VekCrvSurFollower::LeaveBorder(std::vector<VekCrvSurNode>& nodes) {
  const VekCrvSurNode end = nodes.back();
  const double over[2] = {end.over[0] * end.size[0], end.over[1] * end.size[1]};
  const int k = std::fabs(over[0]) > std::fabs(over[1]) ? 0 : 1;
  const auto getBeyond = [&](const VekCrvSurNode& node) {
    return over[k] == 0 ? node.beside : node.over[k] * over[k] > 0 ? std::fabs(node.over[k]) * node.size[k] : 0;
  };
  // A curve that was beyond that border from the start has only come near.
  if (std::ranges::none_of(nodes, [&](const VekCrvSurNode& node) { return getBeyond(node) == 0; })) return false;
  VekCrvSurNode outside = end;
  while (getBeyond(nodes.back()) > 0) {
    outside = nodes.back();
    nodes.pop_back();
  }
  const VekCrvSurNode inside = nodes.back();
  if (inside.arc != outside.arc) {
    nodes.push_back(outside);
    return false;
  }
  VekCrvSurNode border = outside, last = inside;
  double from = 0, to = 1, beyond = getBeyond(outside);
  double guess = 0.5;
  const double length = std::fabs(outside.local - inside.local) * outside.speed;
  for (int pass = 0; pass < kMostHalvings && (to - from) * length > 10 * noise_; ++pass) {
    VekCrvSurNode node;
    Between(inside, outside, guess, node);
    if (!Evaluate(node)) {
      to = guess, guess = 0.5 * (from + to);  // on a tip
    } else if (getBeyond(node) > 0) {
      // Outside, the distance grows evenly from the border on.
      const double zero = to - (to - guess) * beyond / (beyond - getBeyond(node));
      to = guess, beyond = getBeyond(node), border = node;
      guess = pass % 4 != 3 && zero > from && zero < to ? zero : 0.5 * (from + to);
    } else {
      from = guess, last = node;
      guess = pass % 4 == 3 ? 0.5 * (from + to) : from + 0.01 * (to - from);
    }
  }
  nodes.push_back(last);
  if (ReachTip(nodes)) {
    nodes.erase(nodes.end() - 2);
    return true;
  }
  // What rounding may have put beside the surface counts as on it. So the border lies as far before this place as that
  // is beside it.
  // But where the curve leaves the border at a small angle, what is beside tells nothing.
  const double growth = border.drift - border.rise * border.height;  // of half the square of what is beside
  constexpr double kClear = 0.1;                                     // sine
  if (VekCrvSurNode exact = border; std::fabs(growth) > kClear * border.beside * border.speed) {
    const auto [least, most] = std::minmax(inside.local, border.local);
    Place(exact, border.arc, std::clamp(border.local - border.beside * border.beside / growth, least, most));
    if (Evaluate(exact)) border = exact;
  }
  nodes.back() = border;
  return false;
}

// The foot runs into a border that is one point: ends the walk there.
bool VekCrvSurFollower::ReachTip(std::vector<VekCrvSurNode>& nodes) {
  const VekCrvSurNode last = nodes.back();
  for (int k = 0; k < 2; ++k)
    for (const double border : {low[k], high[k]}) {
      if (std::fabs(border - last.uv[k]) * last.size[k] > 10 * tolerance_ || last.size[k] == 0) continue;
      VekCrvSurNode tip = last;
      tip.uv[k] = border;
      Jet s;
      EvalSurface(tip, s);
      if ((k ? s.su : s.sv).Norm() > 1e-6 * (k ? s.sv : s.su).Norm()) continue;
      for (int pass = 0; pass < 10; ++pass) {
        double rows[6];
        curve_->EvalLocal(tip.arc, tip.local, VekEvalUpToFirst, rows);
        const VekMathVector along(rows + 3), gap = s.p - VekMathPoint(rows);
        double from, to;
        GetRange(tip.arc, from, to);
        tip.distance = gap.Norm();
        Place(tip, tip.arc, std::clamp(tip.local + gap * along / along.SquareNorm(), from, to));
      }
      if (tip.distance > tolerance_) continue;
      tip.height = tip.rise = tip.beside = 0;
      nodes.push_back(tip);
      return true;
    }
  return false;
}
