// From points of space back to parameters.

#include <algorithm>
#include <cmath>

#include "VekMathBox.h"
#include "VekMathInterval.h"
#include "VekPatchBlock.h"
#include "VekSurface.h"
#include "VekSurfaceInversion.h"
#include "VekTolerance.h"

namespace {

struct Candidate {
  double squareDistance, u, v;
  int i, j;
};

struct Range {
  double low[2], high[2];
};

// The best parameter in the rectangle from a start: Gauss-Newton steps with the bounds as an active set. For points
// near the surface it converges quadratically. It gives up where the surface will not come within reach of the point.
void Descend(const VekSurface& surface, const VekMathPoint& point, const Range& range, double reach, Candidate& best) {
  double x[2] = {best.u, best.v};
  double damping = 0;
  for (int step = 0; step < 40; ++step) {
    double jet[9];
    surface.EvalJet(best.i, best.j, x[0], x[1], 1, jet);
    const VekMathVector gap = VekMathPoint(jet) - point, Su(jet + 3), Sv(jet + 6);
    const double square = gap.SquareNorm();
    if (step == 0 || square <= best.squareDistance) {
      best.squareDistance = square, best.u = x[0], best.v = x[1];
      damping = damping < 1e-9 ? 0 : damping / 16;
    } else {  // too far: back to the best place with shorter steps
      x[0] = best.u, x[1] = best.v;
      damping = std::max(1e-3, damping * 8);
      if (damping > 1e9) return;
      surface.EvalJet(best.i, best.j, x[0], x[1], 1, jet);
    }
    const VekMathVector offset = VekMathPoint(jet) - point, tu(jet + 3), tv(jet + 6);
    const double gradient[2] = {tu * offset, tv * offset};
    double a = tu * tu, b = tu * tv, c = tv * tv;
    const double trace = a + c;
    a += damping * a + 1e-30 * trace, c += damping * c + 1e-30 * trace;
    // A variable at a bound that the descent would cross is held there.
    const auto isHeld = [&](int k) {
      return (x[k] <= range.low[k] && gradient[k] > 0) || (x[k] >= range.high[k] && gradient[k] < 0);
    };
    double move[2] = {0, 0};
    const bool held[2] = {isHeld(0), isHeld(1)};
    if (held[0] && held[1]) return;
    // As far as the slope could lead if it stayed the same.
    double fall = 0;
    for (int k = 0; k < 2; ++k) fall += held[k] ? 0 : std::fabs(gradient[k]) * (range.high[k] - range.low[k]);
    if (2 * fall < offset.SquareNorm() - reach * reach) return;
    const double determinant = a * c - b * b;
    if (held[0] || held[1] || determinant <= 1e-24 * a * c) {
      if (!held[0] && a > 0 && (held[1] || a >= c))
        move[0] = -gradient[0] / a;
      else if (!held[1] && c > 0)
        move[1] = -gradient[1] / c;
    } else {
      move[0] = (b * gradient[1] - c * gradient[0]) / determinant;
      move[1] = (b * gradient[0] - a * gradient[1]) / determinant;
    }
    bool isMoving = false;
    for (int k = 0; k < 2; ++k) {
      const double next = std::clamp(x[k] + move[k], range.low[k], range.high[k]);
      isMoving = isMoving || std::fabs(next - x[k]) > 2e-16 * (std::fabs(x[k]) + range.high[k] - range.low[k]);
      x[k] = next;
    }
    if (!isMoving) return;
  }
}

}  // namespace

int VekFinishInversion(const VekSurface& surface, const VekSurLimits& limits, VekSurParam& param) {
  double low[2], high[2], x[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  param.GetParams(x[0], x[1]);
  const double epsilon = surface.GetToleranceObject().Epsg();
  const double square = surface.GetToleranceObject().SquareResolution();
  const double squareEpsilon = surface.GetToleranceObject().SquareEpsg();
  const auto at = [&](double u, double v) { return surface.EvalPoint(surface.CreateParam(u, v)); };
  int answer = 1;
  for (int across = 1; across >= 0; --across) {  // the direction in which the value may stand on a border
    const int along = 1 - across;
    const bool isLow = std::fabs(x[across] - low[across]) <= epsilon;
    if (!isLow && std::fabs(x[across] - high[across]) > epsilon) continue;
    const auto onBorder = [&](double border, double t) { return across == 1 ? at(t, border) : at(border, t); };
    const double border = isLow ? low[across] : high[across];
    // A small step in the parameter may be a long one in the model.
    if (onBorder(border, x[along]).SquareDistanceTo(onBorder(x[across], x[along])) > squareEpsilon) continue;
    // A border that is one point: a pole or an apex.
    const VekMathPoint start = onBorder(border, low[along]);
    if (high[along] > low[along] && start.SquareDistanceTo(onBorder(border, high[along])) <= squareEpsilon &&
        start.SquareDistanceTo(onBorder(border, 0.5 * (low[along] + high[along]))) <= squareEpsilon &&
        start.SquareDistanceTo(onBorder(border, low[along] + 0.3 * (high[along] - low[along]))) <= squareEpsilon) {
      x[across] = border, x[along] = low[along];
      answer = 2;
      break;
    }
    // Two borders that coincide there: a seam, if the surface leaves it in between.
    const VekMathPoint one = onBorder(low[across], x[along]);
    if (high[across] > low[across] + epsilon && one.SquareDistanceTo(onBorder(high[across], x[along])) <= square &&
        one.SquareDistanceTo(onBorder(0.5 * (low[across] + high[across]), x[along])) > square) {
      x[across] = low[across];
      answer = 2;
    }
  }
  surface.CreateParam(x[0], x[1], param);
  return answer;
}

int VekSurface::InvertPoint(const VekMathPoint& point, VekSurParam& param) const {
  return InvertPoint(point, GetMaxLimits(), param);
}

int VekSurface::InvertPoint(const VekMathPoint& point, const VekSurLimits& limits, VekSurParam& param) const {
  if (limits.IsEmpty()) return 0;
  return InvertGeneral(point, limits, param);
}

namespace {

// The search for a point through the patches: those whose box cannot hold it are passed over, whole blocks at a time.
class PatchSearch {
 public:
  PatchSearch(const VekSurface& surface, const VekMathPoint& point, const VekSurLimits& limits)
      : surface_(surface), point_(point), resolution_(surface.GetToleranceObject().Resolution()) {
    limits.GetExtremities(all_.low[0], all_.low[1], all_.high[0], all_.high[1]);
    surface.GetMaxLimits().GetExtremities(max_.low[0], max_.low[1], max_.high[0], max_.high[1]);
    surface.GetLimits().GetExtremities(current_.low[0], current_.low[1], current_.high[0], current_.high[1]);
    double unused[4];
    limits.GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], first_[0], first_[1], last_[0], last_[1]);
    best.squareDistance = resolution_ * resolution_;
  }

  // Starts from a few places of each patch, or looks everywhere by halving.
  void Run(bool isThorough) { Visit(surface_.GetPatchBlock(), isThorough); }

  bool isFound = false;
  Candidate best{};
  // So near that a search for anything nearer is in vain.
  bool IsExact() const { return isFound && best.squareDistance <= 1e-4 * resolution_ * resolution_; }
  // Whether what was found is the foot of the point, and not just where a descent came to a halt.
  bool IsFoot() const {
    if (IsExact()) return true;
    if (!isFound) return false;
    double jet[9];
    surface_.EvalJet(best.i, best.j, best.u, best.v, 1, jet);
    const VekMathVector gap = VekMathPoint(jet) - point_;
    const auto isSquare = [&](const VekMathVector& d) { return std::fabs(gap * d) <= 1e-6 * gap.Norm() * d.Norm(); };
    return isSquare(VekMathVector(jet + 3)) && isSquare(VekMathVector(jet + 6));
  }

 private:
  // Of patches within the limits: those at the border go on up to the limits.
  Range GetRange(int i0, int j0, int i1, int j1) const {
    // Null where the only patch has no ends of its own.
    const VekSurPatchAxis* const u = surface_.GetParamReference()->GetAxisU();
    const VekSurPatchAxis* const v = surface_.GetParamReference()->GetAxisV();
    return {{i0 == first_[0] ? all_.low[0] : u->GetLow(i0), j0 == first_[1] ? all_.low[1] : v->GetLow(j0)},
            {i1 == last_[0] ? all_.high[0] : u->GetLow(i1 + 1), j1 == last_[1] ? all_.high[1] : v->GetLow(j1 + 1)}};
  }
  // The boxes do not cover the surface outside its definition.
  bool GoesOutside(const Range& range) const {
    return range.low[0] < max_.low[0] || range.low[1] < max_.low[1] || range.high[0] > max_.high[0] ||
           range.high[1] > max_.high[1];
  }
  void Visit(const VekPatchBlock& block, bool isThorough);
  void SearchPatch(int i, int j, const Range& range);
  void DividePatch(int i, int j, const Range& range);
  enum Verdict { kNothing, kOneFoot, kUnknown };
  Verdict Judge(int i, int j, const Range& part, double reach, Candidate& start) const;
  void Take(const Candidate& found) {
    if (found.squareDistance > resolution_ * resolution_) return;
    if (!isFound || found.squareDistance < best.squareDistance) best = found;
    isFound = true;
  }

  const VekSurface& surface_;
  const VekMathPoint& point_;
  const double resolution_;
  Range all_, max_, current_;
  int first_[2], last_[2];
};

void PatchSearch::Visit(const VekPatchBlock& block, bool isThorough) {
  int from[2], to[2];  // what the limits leave of it
  for (int k = 0; k < 2; ++k) {
    from[k] = std::max(block.GetFirst(k), first_[k]), to[k] = std::min(block.GetLast(k), last_[k]);
    if (from[k] > to[k]) return;
  }
  const Range range = GetRange(from[0], from[1], to[0], to[1]);
  const bool goesOutside = GoesOutside(range);
  if (!goesOutside && !block.GetHull().IsContaining(point_, resolution_)) return;
  if (!block.IsSinglePatch()) {
    for (const int half : {0, 1}) Visit(block.GetHalf(half), isThorough);
    return;
  }
  if (!goesOutside) {
    VekMathBox box;
    surface_.GetPatchBox(from[0], from[1], box);
    if (!box.IsContaining(point_, resolution_)) return;
  }
  isThorough ? DividePatch(from[0], from[1], range) : SearchPatch(from[0], from[1], range);
}

void PatchSearch::SearchPatch(int i, int j, const Range& range) {
  // Starts lie inside the current limits where these are but a small part of a patch without natural bounds.
  Range seeds = range;
  for (int k = 0; k < 2; ++k)
    if (range.high[k] - range.low[k] > 100 * (current_.high[k] - current_.low[k]) && current_.low[k] < range.high[k] &&
        current_.high[k] > range.low[k])
      seeds.low[k] = std::max(range.low[k], current_.low[k]), seeds.high[k] = std::min(range.high[k], current_.high[k]);
  constexpr int kStarts = 4, kDensity = 4;
  Candidate starts[kStarts + 1];
  int count = 0;
  for (int a = 0; a < kDensity; ++a)
    for (int b = 0; b < kDensity; ++b) {
      Candidate start{0, seeds.low[0] + (a + 0.5) / kDensity * (seeds.high[0] - seeds.low[0]),
                      seeds.low[1] + (b + 0.5) / kDensity * (seeds.high[1] - seeds.low[1]), i, j};
      double at[3];
      surface_.EvalJet(i, j, start.u, start.v, 0, at);
      start.squareDistance = point_.SquareDistanceTo(VekMathPoint(at));
      int place = count;
      while (place > 0 && starts[place - 1].squareDistance > start.squareDistance) --place;
      if (place >= kStarts) continue;
      std::copy_backward(starts + place, starts + count, starts + count + 1);
      starts[place] = start;
      count = std::min(count + 1, kStarts);
    }
  for (int k = 0; k < count && !IsExact(); ++k) {
    Descend(surface_, point_, range, resolution_, starts[k]);
    Take(starts[k]);
  }
}

// Decides whether a part of a patch has no place within reach of the point, one foot at most, or is undecided. `start`
// is where the part comes nearest when it is taken for flat.
PatchSearch::Verdict PatchSearch::Judge(int i, int j, const Range& part, double reach, Candidate& start) const {
  const VekMathInterval u(part.low[0], part.high[0]), v(part.low[1], part.high[1]);
  const double ru = 0.5 * u.Length(), rv = 0.5 * v.Length();
  VekMathInterval over[18];
  surface_.EvalJet(i, j, u, v, 2, over);
  double apart = 0;  // from the box of the part
  for (int c = 0; c < 3; ++c) {
    const double d = std::max({0., over[c].GetMin() - point_[c], point_[c] - over[c].GetMax()});
    apart += d * d;
  }
  start = {0, u.Middle(), v.Middle(), i, j};
  if (apart > reach * reach) return kNothing;
  if (surface_.GetContinuityInPatch(i, j) < 1) return kUnknown;
  // From here on the part runs over [-1, 1] in both directions. It leaves the parallelogram that touches it in the
  // middle by no more than half of its second derivatives together.
  double jet[9], second[3];
  surface_.EvalJet(i, j, u.Middle(), v.Middle(), 1, jet);
  const double scales[3] = {2 * ru * ru, ru * rv, 2 * rv * rv};
  for (int k = 0; k < 3; ++k) {
    double square = 0;
    for (int c = 9 + 3 * k; c < 12 + 3 * k; ++c) {
      const double most = std::max(std::fabs(over[c].GetMin()), std::fabs(over[c].GetMax()));
      square += most * most;
    }
    second[k] = scales[k] * std::sqrt(square);
  }
  const double bend = 0.5 * (second[0] + 2 * second[1] + second[2]), allowed = reach + bend;
  const VekMathVector gap = point_ - VekMathPoint(jet), along = VekMathVector(jet + 3) * ru,
                      across = VekMathVector(jet + 6) * rv, normal = along ^ across;
  const double length = normal.Norm(), a = along * along, b = along * across, c = across * across;
  if (!(length > 1e-12 * std::sqrt(a * c))) return kUnknown;
  if (std::fabs(gap * normal) > allowed * length) return kNothing;
  // The coordinates of the foot in the plane, and how much a length there may change them.
  const VekMathVector onU = (across ^ normal) / (length * length), onV = (normal ^ along) / (length * length);
  const double s = gap * onU, t = gap * onV;
  if (std::fabs(s) > 1 + allowed * onU.Norm() || std::fabs(t) > 1 + allowed * onV.Norm()) return kNothing;
  start.u = std::clamp(u.Middle() + s * ru, part.low[0], part.high[0]);
  start.v = std::clamp(v.Middle() + t * rv, part.low[1], part.high[1]);
  // The squared distance is convex where the tangents outweigh what the second derivatives make of the gap.
  const double least = std::sqrt(std::max(0., 0.5 * (a + c) - std::hypot(0.5 * (a - c), b)));
  const double tangent = least - std::hypot(second[0] + second[1], second[1] + second[2]);
  const double farthest = gap.Norm() + std::sqrt(a) + std::sqrt(c) + bend;
  return tangent > 0 && tangent * tangent > 2 * bend * farthest ? kOneFoot : kUnknown;
}

void PatchSearch::DividePatch(int i, int j, const Range& range) {
  constexpr int kDepth = 40, kMostParts = 3000, kBoldParts = 6;  // bold: a descent may succeed without a proof
  Range stack[kDepth + 2];
  stack[0] = range;
  int top = 0;
  for (int parts = 0; top >= 0 && parts < kMostParts && !IsExact(); ++parts) {
    const Range part = stack[top--];
    Candidate start;
    const Verdict verdict = Judge(i, j, part, isFound ? std::sqrt(best.squareDistance) : resolution_, start);
    if (verdict == kNothing) continue;
    // Halved across its longer side, unless it is nearly a point.
    double jet[9];
    surface_.EvalJet(i, j, start.u, start.v, 1, jet);
    const double lengths[2] = {VekMathVector(jet + 3).Norm() * (part.high[0] - part.low[0]),
                               VekMathVector(jet + 6).Norm() * (part.high[1] - part.low[1])};
    const int side = lengths[1] > lengths[0];
    const double middle = 0.5 * (part.low[side] + part.high[side]);
    const bool isLast = verdict == kOneFoot || top + 2 > kDepth + 1 ||
                        !(middle > part.low[side] && middle < part.high[side]) || lengths[side] <= 0.1 * resolution_;
    if (isLast || parts < kBoldParts) {
      Descend(surface_, point_, part, resolution_, start);
      Take(start);
    }
    if (isLast) continue;
    stack[++top] = part, stack[top].low[side] = middle;
    stack[++top] = part, stack[top].high[side] = middle;
  }
}

}  // namespace

int VekSurface::InvertGeneral(const VekMathPoint& point, const VekSurLimits& limits, VekSurParam& param) const {
  double u0, v0, u1, v1;
  limits.GetExtremities(u0, v0, u1, v1);
  const VekSurLimits own(u0, v0, u1, v1, GetParamReference());
  PatchSearch search(*this, point, own);
  search.Run(false);
  if (!search.IsFoot()) search.Run(true);
  if (!search.isFound) return 0;
  CreateParam(search.best.u, search.best.v, param);
  return VekFinishInversion(*this, own, param);
}
