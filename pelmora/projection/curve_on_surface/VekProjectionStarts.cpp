#include "VekProjectionStarts.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekFindFoot.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMeasureWay.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSteadyTangents.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/framework/VekPieceExtent.h"

namespace {

constexpr long kMaxVisits = 4000000;
constexpr long kMoreVisits = 20;  // for each pair with a block: curves and surfaces of many arcs need more
constexpr double kFine = 200;     // resolutions: smaller pieces come last, as there may be very many beside a pole
constexpr double kCrossing = 10;  // resolutions: pieces of this size may hold a crossing of branches
constexpr double kSmallBesidePole = 0.01;  // of the distance from the pole: coarser pieces miss short branches
constexpr double kBeside = 10;             // resolutions: places so close to a region of solutions belong to it

// About how long the arcs of a curve are on average.
double GetLengthOfArcs(const VekCurve& curve, const VekCrvLimits& limits) {
  const double length = VekMeasureWay(16, [&](double share) {
    return curve.EvalPoint(curve.CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), share)));
  });
  return length / (1 + limits.GetHigh().GetArc() - limits.GetLow().GetArc());
}

// How far the curve may be from the surface on which its feet are looked for.
double GetReach(const VekProjectionPair& pair, double maxDistance) {
  return maxDistance < 0 ? maxDistance : maxDistance + pair.footDistance;
}

}  // namespace

VekProjectionStarts::VekProjectionStarts(const VekProjectionPair& pair, double maxDistance, bool seesOutline)
    : outline(pair),
      pair_(pair),
      maxDistance_(GetReach(pair, maxDistance)),
      seesOutline_(seesOutline && pair.direction),
      surfacePieces_(*pair.footSurface->GetBasicSurface(), pair.onSurface) {
  if (pair.direction) {
    const VekMathVector& d = *pair.direction;
    VekMathVector axis(0, 0, 0);
    axis[std::fabs(d[0]) < 0.6 * d.Norm() ? 0 : 1] = 1;
    across_[0] = d ^ axis;
    across_[0].Normalize();
    across_[1] = d ^ across_[0];
    across_[1].Normalize();
  }
  curvePieces_.Set(*pair.curve, pair.onCurve);
  if (curvePieces_.IsEmpty()) return;
  const VekSurface& basic = *pair.footSurface->GetBasicSurface();
  if (pair.direction ? RunsAlongDirection(basic) : VekClosedFeet::Has(basic)) {
    if (!pair.direction) SearchAlongCurve(VekClosedFeet(basic, pair.onAxis));
    return;
  }
  if (basic.IsATypeOf(VekRevolutionSurface::kType)) turned_ = static_cast<const VekRevolutionSurface*>(&basic);
  double low[2], high[2];
  pair.onSurface.GetExtremities(low[0], low[1], high[0], high[1]);
  surfacePieces_.Cover(low, high);
  surfacePieces_.SetLengthOfOthers(GetLengthOfArcs(*pair.curve, pair.onCurve));
  surfacePieces_.Prepare();
  waiting_.push_back({VekCurvePieces::kAll, VekSurfacePieces::kAll});
  long most = kMaxVisits;
  for (long visits = 1; !waiting_.empty() || !late_.empty(); ++visits) {
    if (waiting_.empty()) waiting_.assign(late_.rbegin(), late_.rend()), late_.clear(), isLate_ = true;
    VekMathInterruption::Check();
    // A search that takes long may have met a region of solutions. That is checked now and then, and always after it
    // was found once.
    mayBeFilled_ = isFilled_ || (visits % 16 == 0 && std::has_single_bit(static_cast<unsigned long>(visits / 1024)));
    if (visits > most) {
      isComplete = false;
      TakeRest();
      if (waiting_.empty()) break;
    }
    const Pair next = waiting_.back();
    waiting_.pop_back();
    if (next.curve < 0 || next.surface < 0) most += kMoreVisits;
    Treat(next);
  }
  // Beside a touch, equations that hold but for a trace are met for some way.
  constexpr double kTrace = 1e-4, kWay = 100;  // resolutions
  for (const VekProjectionPlace& touch : touches_)
    std::erase_if(places, [&](const VekProjectionPlace& place) {
      return pair.GetLengthOnSurface(place.x, touch.x) <= kWay * pair.resolution &&
             pair.GetMiss(place.x) > kTrace * pair.resolution;
    });
  places.insert(places.end(), touches_.begin(), touches_.end());
  if (outline.pair) {
    for (auto* const list : {&places, &this->beside})
      std::erase_if(
          *list, [&](const VekProjectionPlace& place) { return outline.Holds(place.x, VekProjectionOutline::kPlace); });
  }
  if (!isFilled_) return;
  double beside[3];
  for (int k = 0; k < 3; ++k) beside[k] = kBeside * pair.resolution / pair.speed[k];
  for (auto* const list : {&places, &this->beside})
    std::erase_if(*list, [&](const VekProjectionPlace& place) {
      double x[3];
      std::copy_n(place.x, 3, x);
      return FindManifold(place.x, beside, x);
    });
}

// Whether the surface turns about the line on which a piece of the curve lies: then every foot is one of a whole
// circle.
bool VekProjectionStarts::IsOnAxis(const VekCurvePieces::Cell& piece) const {
  if (pair_.direction || !turned_) return false;
  const VekMathAxis axis = turned_->GetAxis();
  const VekMathVector along = axis.GetThirdDirection();
  const auto getAway = [&](const VekMathVector& from) { return (from ^ along).Norm(); };
  return getAway(piece.c - axis.GetOrigin()) + getAway(piece.a) + getAway(piece.b) + getAway(piece.d) + piece.rest <=
         pair_.onAxis;
}

// Whether the direction lies in all tangent planes: then every foot is one of a whole line.
bool VekProjectionStarts::RunsAlongDirection(const VekSurface& basic) const {
  const double same = pair_.tolerance.RelativeEpsilon();
  const auto isAlong = [&](const VekMathVector& lines) {
    return (lines ^ *pair_.direction).Norm() <= same * lines.Norm();
  };
  if (basic.IsATypeOf(VekPlane::kType)) {
    VekMathPoint origin;
    VekMathVector axes[2];
    static_cast<const VekPlane&>(basic).GetAxis(origin, axes[0], axes[1]);
    return std::fabs((axes[0] ^ axes[1]) * *pair_.direction) <= same;
  }
  if (basic.IsATypeOf(VekCylinder::kType)) {
    VekMathAxis axis;
    static_cast<const VekCylinder&>(basic).GetAxis(axis);
    return isAlong(axis.GetThirdDirection());
  }
  if (!basic.IsATypeOf(VekTabulatedCylinder::kType)) return false;
  VekMathVector lines;
  static_cast<const VekTabulatedCylinder&>(basic).GetDirection(lines);
  return isAlong(lines);
}

// One try for each pair of cells that is left. Pairs with a block go on waiting: whole arcs were not searched yet.
void VekProjectionStarts::TakeRest() {
  constexpr double kMiddle[3] = {0, 0, 0};
  waiting_.insert(waiting_.end(), late_.begin(), late_.end());
  late_.clear();
  std::erase_if(waiting_, [&](const Pair& pair) {
    if (pair.curve < 0 || pair.surface < 0) return false;
    AddPlace(curvePieces_.GetCell(pair.curve), surfacePieces_.GetCell(pair.surface), kMiddle);
    return true;
  });
}

void VekProjectionStarts::Halve(const Pair& pair, bool curve) {
  int parts[2];
  const int count = curve ? curvePieces_.Split(pair.curve, parts) : surfacePieces_.Split(pair.surface, parts);
  for (int k = 0; k < count; ++k) waiting_.push_back(curve ? Pair{parts[k], pair.surface} : Pair{pair.curve, parts[k]});
}

// By the boxes of blocks: seen along the direction, or by the largest distance allowed. A curve that is larger than the
// block is apart from it when its halves are, by a margin: else one across a large surface would be compared with every
// patch.
bool VekProjectionStarts::AreApart(const Pair& pair, double margin) {
  if (!pair_.direction && maxDistance_ < 0) return false;
  const VekCurvePieces::Hull hull =
      pair.curve < 0 ? curvePieces_.GetBlock(pair.curve).hull : curvePieces_.GetCell(pair.curve).hull;
  if (pair.surface >= 0) {
    if (maxDistance_ < 0) return false;
    const VekSurfacePieces::Cell& cell = surfacePieces_.GetCell(pair.surface);
    double reach = cell.a.Norm() + cell.b.Norm() + cell.e.Norm() + cell.f.Norm() + cell.g.Norm() + cell.GetRest(),
           square = 0;
    for (const VekMathVector& cubic : cell.cubic) reach += cubic.Norm();
    for (int c = 0; c < 3; ++c) {
      const double gap = std::max(0., std::fabs(cell.c[c] - hull.middle[c]) - hull.half[c]);
      square += gap * gap;
    }
    return std::sqrt(square) > reach + maxDistance_ + pair_.resolution;
  }
  const VekSurfacePieces::Block& block = surfacePieces_.GetBlock(pair.surface);
  const double modelSize = pair_.tolerance.ModelSize();
  const auto isGap = [&](const VekMathVector& direction, double allowed) {
    auto [middle, reach] = VekGetExtent(surfacePieces_, pair.surface, direction, modelSize);
    for (int c = 0; c < 3; ++c)
      middle -= direction[c] * hull.middle[c], reach += std::fabs(direction[c]) * hull.half[c];
    return std::fabs(middle) > reach + allowed;
  };
  const double near = pair_.resolution + margin;
  if (pair_.direction && (isGap(across_[0], near) || isGap(across_[1], near))) return true;
  if (maxDistance_ >= 0 && std::any_of(block.axes, block.axes + 3,
                                       [&](const VekMathVector& axis) { return isGap(axis, maxDistance_ + near); }))
    return true;
  double size = 0;
  for (int c = 0; c < 3; ++c) size = std::max(size, 0.5 * (block.high[c] - block.low[c]));
  if (!block.hasBox || !(VekMathVector(hull.half).Norm() > size)) return false;
  int parts[2];
  const int count = curvePieces_.Split(pair.curve, parts);
  return count > 0 && std::all_of(parts, parts + count, [&](int part) { return AreApart({part, pair.surface}, size); });
}

// Whether no perpendicular of a block of patches reaches a piece of the curve. Pieces larger than the block are not
// checked: their halves will be.
bool VekProjectionStarts::HasNoFeet(int curve, int block) {
  const VekCurvePieces::Hull hull = curve < 0 ? curvePieces_.GetBlock(curve).hull : curvePieces_.GetCell(curve).hull;
  const double radius = VekMathVector(hull.half).Norm();  // infinite where nothing is known
  if (surfacePieces_.HasNoFeet(block, VekMathPoint(hull.middle), radius)) return true;
  const VekSurfacePieces::Block& box = surfacePieces_.GetBlock(block);
  double size = 0;
  for (int c = 0; c < 3; ++c) size = std::max(size, 0.5 * (box.high[c] - box.low[c]));
  if (!box.hasBox || !(radius > size)) return false;
  int parts[2];
  const int count = curvePieces_.Split(curve, parts);
  return count > 0 && std::all_of(parts, parts + count, [&](int part) { return HasNoFeet(part, block); });
}

// Large pieces bend so much that expansions exclude little. The ranges of the way to the curve and of the tangents
// often show that they are nowhere orthogonal.
bool VekProjectionStarts::HasNoFeet(const VekCurvePieces::Hull& hull, const VekSurfacePieces::Cell& cell) const {
  double ways[3][2], size = 0;
  for (int c = 0; c < 3; ++c) {
    ways[c][0] = hull.middle[c] - hull.half[c] - cell.box[c][1];
    ways[c][1] = hull.middle[c] + hull.half[c] - cell.box[c][0];
    size += std::max(-ways[c][0], ways[c][1]);
  }
  for (const auto& tangent : cell.tangents) {
    double low = 0, high = 0, length = 0;
    for (int c = 0; c < 3; ++c) {
      const double products[4] = {ways[c][0] * tangent[c][0], ways[c][0] * tangent[c][1], ways[c][1] * tangent[c][0],
                                  ways[c][1] * tangent[c][1]};
      low += std::min(std::min(products[0], products[1]), std::min(products[2], products[3]));
      high += std::max(std::max(products[0], products[1]), std::max(products[2], products[3]));
      length += std::max(-tangent[c][0], tangent[c][1]);
    }
    const double beside = (kVekBesideFoot * size + 2 * pair_.resolution) * length;
    if (low > beside || high < -beside) return true;
  }
  return false;
}

// Where the curve runs along the normal of a pole, its only foot nearby is the pole itself.
bool VekProjectionStarts::IsOnPole(const Pair& pair) const {
  if (pair_.uprights.empty() || pair.curve < 0 || pair.surface < 0) return false;
  const VekSurfacePieces::Cell& cell = surfacePieces_.GetCell(pair.surface);
  const VekCurvePieces::Cell& arc = curvePieces_.GetCell(pair.curve);
  if (std::max(cell.a.Norm(), cell.b.Norm()) > kFine * pair_.resolution) return false;
  const double w = pair_.curve->CreateParam(arc.middle, arc.arc).GetParam();
  return std::any_of(pair_.uprights.begin(), pair_.uprights.end(), [&](const VekProjectionPair::Upright& stretch) {
    return w > stretch.low && w < stretch.high && cell.low[stretch.k] <= stretch.border &&
           cell.high[stretch.k] >= stretch.border;
  });
}

// Where the lines of a surface run together in a pole, one of its tangents vanishes, and with it one of the equations.
// So pieces there cannot be decided however small they are. Most poles are smooth, though: around them all
// perpendiculars are nearly one, and miss most of the curve.
bool VekProjectionStarts::IsApartFromPole(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2,
                                          const double sizes[2]) const {
  constexpr double kSmallCap = 0.05;  // of the way to the curve: so close to the pole a few normals represent all
  constexpr double kSure = 4;         // times the turn that these show
  if (pair_.direction) return false;
  const VekMathVector gap = on1.c - on2.c;
  const double away = gap.Norm();
  if (!(sizes[1] <= kSmallCap * away) ||
      std::none_of(pair_.poles.begin(), pair_.poles.end(), [&](const VekProjectionPair::Pole& pole) {
        return on2.c.DistanceTo(pole.point) <= 2 * sizes[1] + pair_.resolution;
      }))
    return false;
  VekMathVector first;
  double turn = 0;
  for (int i = 0; i < 9; ++i) {  // the middle, then corners and sides
    constexpr int kPlaces[9][2] = {{0, 0}, {-1, -1}, {-1, 1}, {1, -1}, {1, 1}, {-1, 0}, {1, 0}, {0, -1}, {0, 1}};
    double at[2];
    for (int k = 0; k < 2; ++k)
      at[k] = std::clamp(on2.middle[k] + kPlaces[i][k] * on2.half[k], pair_.domain.GetMin(k), pair_.domain.GetMax(k));
    VekMathVector normal;
    if (!pair_.footSurface->EvalNormal(pair_.footSurface->CreateParam(at[0], at[1]), normal)) return false;
    if (i == 0) first = normal;
    turn = std::max(turn, (normal - first).Norm());
    if ((gap ^ first).Norm() <= kSure * (sizes[0] + sizes[1] + away * turn)) return false;
  }
  return true;
}

// A patch between control points that were drawn twice is a line, which the next patches hold, too. All its places are
// feet of the same points.
bool VekProjectionStarts::HasNoWidth(const VekSurfacePieces::Cell& cell, int k) const {
  constexpr double kNone = 1e-3;  // resolutions
  double speed = 0;
  for (const auto& range : cell.tangents[k]) speed += std::max(std::fabs(range[0]), std::fabs(range[1]));
  return speed * pair_.domain.GetInterval(k).Length() <= kNone * pair_.resolution;
}

void VekProjectionStarts::Treat(const Pair& pair) {
  if (pair.surface >= 0) {  // what the limits leave out
    const VekSurfacePieces::Cell& cell = surfacePieces_.GetCell(pair.surface);
    for (int k = 0; k < 2; ++k)
      if (cell.high[k] <= pair_.domain.GetMin(k) || cell.low[k] >= pair_.domain.GetMax(k) || HasNoWidth(cell, k))
        return;
  }
  if (AreApart(pair) || IsOnPole(pair)) return;
  if (pair.surface < 0) {
    if (pair_.direction || !HasNoFeet(pair.curve, pair.surface)) Halve(pair, false);
    return;
  }
  if (pair.curve < 0) {
    // As if the curve could be anywhere in a ball: most of it has no feet on this piece.
    const VekCurvePieces::Hull& hull = curvePieces_.GetBlock(pair.curve).hull;
    VekCurvePieces::Cell ball{};
    double unused[5];
    ball.c = VekMathPoint(hull.middle[0], hull.middle[1], hull.middle[2]);
    ball.rest = std::hypot(hull.half[0], hull.half[1], hull.half[2]);
    if (Judge(ball, surfacePieces_.GetCell(pair.surface), true, unused, unused + 3) != Verdict::kNone)
      Halve(pair, true);
    return;
  }
  const VekCurvePieces::Cell& on1 = curvePieces_.GetCell(pair.curve);
  const VekSurfacePieces::Cell& on2 = surfacePieces_.GetCell(pair.surface);
  if (IsOnAxis(on1) || (!pair_.direction && HasNoFeet(on1.hull, on2))) return;
  double start[3], influence[2];
  const double middle[3] = {on2.middle[0], on2.middle[1], pair_.curve->CreateParam(on1.middle, on1.arc).GetParam()};
  const double half[3] = {on2.half[0], on2.half[1], on1.half};
  Verdict verdict = Judge(on1, on2, true, start, influence);
  bool isBeyondFold = false;
  if (verdict != Verdict::kNone && HasFold(on2)) {
    double own[3], ownInfluence[2];
    const Verdict inside = Judge(on1, on2, false, own, ownInfluence);
    isBeyondFold = inside == Verdict::kNone;
    if (!isBeyondFold) verdict = inside, std::copy_n(own, 3, start), std::copy_n(ownInfluence, 2, influence);
  }
  if (verdict == Verdict::kNull && !(seesOutline_ && outline.Find(middle)) && outline.IsOnlyTouched(middle))
    verdict = Judge(on1, on2, true, start, influence, false);
  switch (verdict) {
    case Verdict::kNull:
    case Verdict::kNone:
      return;
    case Verdict::kLine:
      if (isBeyondFold || !AddPlace(on1, on2, start)) AddAtFold(on1, on2, start);
      return;
    case Verdict::kOpen:
      if (isBeyondFold || !mayBeFilled_ || !IsFilled(on1, on2)) break;
      if (seesOutline_) outline.Find(middle);
      return;
  }
  const double sizes[2] = {on1.a.Norm() + on1.b.Norm() + on1.rest,
                           std::max(on2.a.Norm(), on2.b.Norm()) + on2.f.Norm() + on2.GetRest()};
  if (IsApartFromPole(on1, on2, sizes)) return;
  if (isLate_ && pair_.direction) {
    if (outline.Holds(middle, half) || IsInCrossing(middle, half)) return;
    const double size = std::max(sizes[0], sizes[1]) / pair_.resolution;
    if (size <= kCrossing && size > 0.5 * kCrossing) {
      if (seesOutline_ && outline.Find(middle) && outline.Holds(middle, half)) return;
      if (!outline.pair && FindCrossing(middle) && IsInCrossing(middle, half)) return;
    }
  }
  // Close to a pole the surface looks alike on every scale: a piece of the surface is small when it is short compared
  // with its distance from the pole, and a piece of the curve when it is short compared with its distance from the
  // surface. Along a direction that distance doesn't matter, and both are compared with the pole's.
  double small[2] = {kSmall * pair_.resolution, kSmall * pair_.resolution};
  for (const VekProjectionPair::Pole& pole : pair_.poles) {
    const double beside = on2.c.DistanceTo(pole.point), away = on1.c.DistanceTo(on2.c);
    if (beside >= away) continue;
    small[0] = std::max(small[0], kSmallBesidePole * (pair_.direction ? beside : away));
    small[1] = std::max(small[1], kSmallBesidePole * beside);
  }
  const bool isSmall[2] = {sizes[0] <= small[0], sizes[1] <= small[1]};
  if (isSmall[0] && isSmall[1]) {
    if (seesOutline_ && outline.Find(middle)) return;
    std::fill_n(start, 3, 0.);
    if (!isBeyondFold && AddPlace(on1, on2, start)) return;
    pair_.direction ? AddTouch(middle, half) : AddAtFold(on1, on2, start);
    return;
  }
  if (!isLate_ && std::max(sizes[0], sizes[1]) <= kFine * pair_.resolution) return late_.push_back(pair);
  // Halves what keeps the equations open. Around a centre of curvature that is the curve, however short it is.
  constexpr double kClearly = 8;
  const bool isCurveLarger =
      influence[0] > kClearly * influence[1] || (sizes[0] > sizes[1] && kClearly * influence[0] > influence[1]);
  Halve(pair, isSmall[1] || (!isSmall[0] && isCurveLarger));
}

// Both equations as lengths, with unknowns that are lengths, too. False where the surface has no tangents.
bool VekProjectionStarts::EvalEquations(const double* x, double f[2], VekMathVector gradients[2]) const {
  VekMathNxNFullMatrix jacobian(3);
  double y[3], sizes[2] = {1, 1};
  for (int k = 0; k < 3; ++k) y[k] = x[k] / pair_.units[k];
  pair_.system->Eval(y, f, &jacobian);
  if (!pair_.direction) {
    VekMathVector along[2];
    const VekSurParam at = pair_.footSurface->CreateParam(x[0], x[1]);
    pair_.footSurface->EvalFirstDeriv(at, along[0], along[1]);
    const VekSteadyTangents* const steady = pair_.system->GetSteadyTangents();
    for (int r = 0; r < 2; ++r) {
      if (steady && steady->StandsStill(r, at.GetPatchU(), at.GetPatchV())) {
        double jet[3 * VekJetSize(1)];
        steady->EvalJet(r, at.GetPatchU(), at.GetPatchV(), x[0], x[1], 1, jet);
        along[r] = VekMathVector(jet + 3 + 3 * r);
      }
      sizes[r] = along[r].Norm() * pair_.units[r];
    }
  }
  for (int r = 0; r < 2; ++r) {
    if (!(sizes[r] > 0)) return false;
    f[r] /= sizes[r];
    for (int k = 0; k < 3; ++k) gradients[r][k] = jacobian.GetCoef(r, k) / sizes[r];
  }
  return true;
}

namespace {

constexpr double kOne = 1e-4;  // sine between gradients that are one

// Of two gradients, what the smaller one has across the larger one, whose index is given.
VekMathVector GetRest(const VekMathVector gradients[2], int& main) {
  main = gradients[0].SquareNorm() < gradients[1].SquareNorm();
  const VekMathVector &a = gradients[main], &b = gradients[1 - main];
  return a.SquareNorm() > 0 ? b - (a * b) / a.SquareNorm() * a : b;
}

}  // namespace

// Whether Newton's method leads from x to a solution within a box where the equations have but one gradient, so that
// there is more than one line of solutions.
bool VekProjectionStarts::FindManifold(const double* middle, const double* half, double* x) const {
  constexpr int kRounds = 30;  // two lines in one are closed in on by halves
  constexpr double kRounding = 1e-9, kAlone = 0.03;
  constexpr double kNear = 3;  // of the box: what fills its neighbour touches it
  const double size = std::min({half[0] / pair_.units[0], half[1] / pair_.units[1], half[2] / pair_.units[2]});
  const auto go = [&](const VekMathVector& step) {
    double y[3];
    for (int k = 0; k < 3; ++k) {
      y[k] = x[k] + step[k] * pair_.units[k];
      if (!(std::fabs(y[k] - middle[k]) <= kNear * half[k])) return false;
    }
    std::copy_n(y, 3, x);
    return true;
  };
  for (int round = 0; round < kRounds; ++round) {
    double f[2];
    VekMathVector gradients[2];
    if (!EvalEquations(x, f, gradients)) return false;
    int main;
    const VekMathVector rest = GetRest(gradients, main), &slope = gradients[main];
    const double square = slope.SquareNorm();
    if (rest.SquareNorm() <= kOne * kOne * square && std::hypot(f[0], f[1]) <= pair_.onAxis) return true;
    if (!(square > 0)) return false;
    const VekMathVector step = -f[main] / square * slope;
    VekMathVector whole = step;
    if (rest.SquareNorm() > kRounding * kRounding * square)
      whole = step - (f[1 - main] - slope * gradients[1 - main] / square * f[main]) / rest.SquareNorm() * rest;
    // Towards a region the gradients come together as fast as the steps get shorter; not towards a line of its own.
    if (whole.SquareNorm() * square <= kAlone * kAlone * size * size * rest.SquareNorm()) return false;
    if (!go(whole) && !go(step)) return false;  // one equation alone leads to the region, too
  }
  return false;
}

// Whether such solutions run through a pair. Where they belong to one place of the curve, as in the centre of a sphere,
// lines of solutions lead there: they are found from the ends.
bool VekProjectionStarts::IsFilled(const VekCurvePieces::Cell& on1, const VekSurfacePieces::Cell& on2) {
  constexpr double kFlat = 0.25;   // bend over slope
  constexpr double kSpread = 0.4;  // of half the pair: an isolated place is no region
  // Where a curve touches the outline of a bent surface, small pieces look like a region, too. Real ones show in large
  // pieces.
  constexpr double kLevel = 1e-9;  // bend over slope
  const double bend = on2.e.Norm() + on2.f.Norm() + on2.g.Norm();
  if (pair_.direction && isLate_ && !isFilled_ && bend > kLevel * std::max(on2.a.Norm(), on2.b.Norm())) return false;
  if (on1.b.Norm() > kFlat * on1.a.Norm() ||
      !(on2.e.Norm() + on2.f.Norm() + on2.g.Norm() < kFlat * std::max(on2.a.Norm(), on2.b.Norm())))
    return false;
  double middle[3] = {on2.middle[0], on2.middle[1], pair_.curve->CreateParam(on1.middle, on1.arc).GetParam()};
  double half[3] = {on2.half[0], on2.half[1], on1.half}, low[3], high[3];
  for (int k = 0; k < 2; ++k) {
    const double from = std::max(middle[k] - half[k], pair_.domain.GetMin(k)),
                 to = std::min(middle[k] + half[k], pair_.domain.GetMax(k));
    middle[k] = 0.5 * (from + to), half[k] = 0.5 * (to - from);
  }
  std::copy_n(middle, 3, low);
  if (!FindManifold(middle, half, low)) return false;
  std::copy_n(low, 3, high);
  for (int corner = 0; corner < 8; ++corner) {
    double x[3];
    for (int k = 0; k < 3; ++k) x[k] = middle[k] + (corner >> k & 1 ? 0.5 : -0.5) * half[k];
    if (!FindManifold(middle, half, x)) return false;
    for (int k = 0; k < 3; ++k) low[k] = std::min(low[k], x[k]), high[k] = std::max(high[k], x[k]);
  }
  bool isSpread = false;
  for (int k = 0; k < 3; ++k) isSpread = isSpread || high[k] - low[k] > kSpread * half[k];
  if (!isSpread) return false;
  for (const double end : {-1., 1.}) {
    const double start[3] = {0, 0, end};
    AddPlace(on1, on2, start);
  }
  return isFilled_ = true;
}

bool VekProjectionStarts::IsInCrossing(const double* middle, const double* half) const {
  return std::any_of(crossings_.begin(), crossings_.end(), [&](const Crossing& crossing) {
    double square = 0;
    for (int k = 0; k < 3; ++k) {
      const double away = (std::fabs(middle[k] - crossing.x[k]) + half[k]) * pair_.speed[k];
      square += away * away;
    }
    return square <= crossing.reach * crossing.reach;
  });
}

// Around a place where two branches cross, pieces stay undecided however small they are. The branches are found on its
// four sides instead, as far away as they still run like the lines of a cross.
bool VekProjectionStarts::FindCrossing(const double* middle) {
  constexpr double kReaches[] = {3000, 1000, 300, 100, 30};  // resolutions
  VekMathImplicitSystem& system = *pair_.system;
  double y[3], tangents[3 * 10];
  for (int k = 0; k < 3; ++k) y[k] = middle[k] / pair_.units[k];
  int count = 0;
  if (system.MaxNumTangents() >= 10 ||
      system.SolveOnBifurcation(pair_.ToEven(pair_.wide), y, nullptr, 0) != VekMathOK ||
      system.EvalSingularTangents(y, tangents, count) != VekMathOK || count != 2)
    return false;
  Crossing crossing{{y[0] * pair_.units[0], y[1] * pair_.units[1], y[2] * pair_.units[2]}, 0};
  if (IsInCrossing(crossing.x, VekProjectionOutline::kPlace)) return false;
  double apart[2] = {0, 0};  // the ends of unit tangents, and of one and the opposite of the other one
  for (int i = 0; i < 2; ++i) {
    double* const tangent = tangents + 3 * i;
    for (int k = 0; k < 3; ++k) tangent[k] *= pair_.units[k];
    const double size =
        std::hypot(tangent[0] * pair_.speed[0], tangent[1] * pair_.speed[1], tangent[2] * pair_.speed[2]);
    for (int k = 0; k < 3; ++k) tangent[k] /= size;
  }
  for (int k = 0; k < 3; ++k) {
    apart[0] = std::hypot(apart[0], (tangents[k] - tangents[3 + k]) * pair_.speed[k]);
    apart[1] = std::hypot(apart[1], (tangents[k] + tangents[3 + k]) * pair_.speed[k]);
  }
  for (const double reach : kReaches) {
    crossing.reach = reach * pair_.resolution;
    std::vector<VekProjectionPlace> found;
    if (!FindArms(crossing, tangents, std::min(apart[0], apart[1]), found)) continue;
    places.insert(places.end(), found.begin(), found.end());
    crossings_.push_back(crossing);
    return true;
  }
  return false;
}

// The branches on all sides of a crossing: as far away as it reaches, or just before they leave the limits. False where
// they have bent.
bool VekProjectionStarts::FindArms(const Crossing& crossing, const double* tangents, double apart,
                                   std::vector<VekProjectionPlace>& found) const {
  constexpr double kStraight = 0.1;  // of the way between two branches
  constexpr double kBefore = 0.9;    // of the way to the limits
  for (int i = 0; i < 2; ++i)
    for (const double side : {-1., 1.}) {
      double tangent[3], way = crossing.reach;
      for (int k = 0; k < 3; ++k) {
        tangent[k] = side * tangents[3 * i + k];
        const double room =
            tangent[k] > 0 ? pair_.domain.GetMax(k) - crossing.x[k] : crossing.x[k] - pair_.domain.GetMin(k);
        if (room < way * std::fabs(tangent[k])) way = kBefore * room / std::fabs(tangent[k]);
      }
      if (way <= pair_.resolution) continue;
      VekProjectionPlace ahead;
      for (int k = 0; k < 3; ++k) ahead.x[k] = crossing.x[k] + way * tangent[k];
      VekProjectionPlace place = ahead;
      if (!pair_.SolveOnPlane(pair_.domain, tangent, ahead.x, place.x) || !pair_.IsFoot(place.x) ||
          std::max(pair_.GetLengthOnSurface(ahead.x, place.x), pair_.GetLengthOnCurve(ahead.x, place.x)) >
              kStraight * apart * way)
        return false;
      found.push_back(place);
    }
  return true;
}
