#include "VekParallelSearch.h"

#include <algorithm>
#include <cmath>

#include "VekConnectEquation.h"
#include "VekCurve.h"
#include "VekFormulaBreaks.h"
#include "VekMathBox.h"
#include "VekMathFunctionX.h"
#include "VekMathInterruption.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSmallLinear.h"
#include "VekParallelRests.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekWinding.h"

namespace {

constexpr double kFlat = 0.25;     // a piece of the guide is straight when its directions stray by less
constexpr int kMostBreaks = 8;     // formulas in a piece that samples can judge
constexpr int kMostPairs = 60000;  // a surface that lies at the distance everywhere is not worth more time
constexpr int kPairsEach = 200;    // but each formula of the guide is, and each row of patches
constexpr int kMostCuts = 200;     // a parallel may run along a border
constexpr int kCutsEach = 4;       // or cross it in each formula
constexpr double kWays = 2;        // as far as this many pairs a parallel is judged by its tangent
constexpr double kSure = 0.25;     // of the distance

}  // namespace

VekParallelSearch::VekParallelSearch(const VekBlendSide& guide, const VekBlendSide& surface,
                                     const VekMathFunctionX& distance, const std::vector<double>& distanceBreaks,
                                     VekConnectEquation& crossing, VekConnectEquation& touching,
                                     const VekMathIntervalND& domain)
    : guide_(guide),
      surface_(surface),
      distance_(distance),
      crossing_(crossing),
      touching_(touching),
      domain_(domain),
      resolution_(surface.GetSurface()->GetToleranceObject().Resolution()),
      least_(surface.GetSurface()->GetToleranceObject().Epsg()) {
  constexpr double kSharp = 1e-3;  // of the distance, or of the surface if that is smaller
  constexpr double kMostTurns = 5000;
  const VekSurface& geometry = *surface.GetSurface();
  Patch whole;
  for (int k = 0; k < 2; ++k) whole.low[k] = domain.GetMin(k + 1), whole.high[k] = domain.GetMax(k + 1);
  VekMathBox around;
  geometry.GetBoundingBox(
      VekSurLimits(whole.low[0], whole.low[1], whole.high[0], whole.high[1], geometry.GetParamReference()), around);
  VekMathPoint corners[2];
  around.GetLow(corners[0]), around.GetHigh(corners[1]);
  isSmooth_ = geometry.GetContinuityAcrossPatches() > 0;
  const double scale = guide.GetParamScale(), low = domain.GetMin(0) / scale, high = domain.GetMax(0) / scale;
  const VekCurve& curve = *guide.GetCurve();
  VekAddFormulaBreaks(&curve, low, high, breaks_);
  // Half a turn of a long screw counts as a formula. An endless one has too many.
  const auto screw = VekWinding::Find(curve, VekCrvLimits(low, high, curve.GetParamReference()));
  if (screw && screw->GetNumberOfTurns() < kMostTurns) screw->AddStops(low, high, breaks_, 0.5);
  for (double& at : breaks_) at *= scale;
  std::sort(breaks_.begin(), breaks_.end());
  for (const double at : distanceBreaks) distanceBreaks_.push_back(at * scale);
  std::sort(distanceBreaks_.begin(), distanceBreaks_.end());
  int rows[2];
  geometry.GetNumberOfPatches(rows[0], rows[1]);
  formulas_ = static_cast<int>(breaks_.size() + distanceBreaks_.size()) + rows[0] + rows[1] - 2;
  pieces_.push_back(MeasurePiece(domain.GetMin(0), domain.GetMax(0)));
  sharp_ = std::max(resolution_, kSharp * std::min(pieces_[0].most, corners[0].DistanceTo(corners[1])));
  MeasurePatch(whole);
  patches_.push_back(whole);
}

// Three places for each formula see how it bends.
VekParallelSearch::Piece VekParallelSearch::MeasurePiece(double low, double high) const {
  Piece piece{low, high, {}, {}, 0, 0, 0, 0, 0};
  const auto first = std::upper_bound(breaks_.begin(), breaks_.end(), low),
             last = std::lower_bound(first, breaks_.end(), high);
  const int formulas = static_cast<int>(last - first) + 1, steps = 4 * formulas;
  std::vector<VekMathVector> places(size_t(steps) + 1), ways(places.size());
  double bulge = 0;
  for (int k = 0; k <= steps; ++k) {
    const double t = std::lerp(low, high, double(k) / steps);
    VekMathVector c[2];
    guide_.EvalCurve(t, c, 1);
    const double speed = c[1].Norm();
    places[size_t(k)] = c[0], ways[size_t(k)] = speed > 0 ? c[1] / speed : VekMathVector();
    piece.along += ways[size_t(k)];
    if (k > 0)
      bulge = std::max(bulge, (places[size_t(k)] - places[size_t(k) - 1]).Norm() *
                                  (ways[size_t(k)] - ways[size_t(k) - 1]).Norm() / 4);
  }
  MeasureDistance(piece);
  piece.middle = places[size_t(steps) / 2];
  const double length = piece.along.Norm();
  piece.along = length > 0 ? piece.along / length : ways[size_t(steps) / 2];
  for (size_t k = 0; k < places.size(); ++k) {
    piece.reach = std::max(piece.reach, (places[k] - piece.middle).Norm());
    piece.turn = std::max(piece.turn, (ways[k] - piece.along).Norm());
  }
  piece.reach = kVekUnseen * piece.reach + bulge, piece.turn *= kVekUnseen;
  if (formulas > kMostBreaks) piece.turn = 2;
  if (piece.reach <= resolution_) piece.turn = 0;  // a corner
  return piece;
}

// In each of its formulas, as it may turn there. On shorter stretches slopes are rounding.
void VekParallelSearch::MeasureDistance(Piece& piece) const {
  constexpr int kSteps = 4;
  const double scale = guide_.GetParamScale();
  double former = distance_.Eval(piece.low / scale), spread = 0, slopes[2] = {HUGE_VAL, -HUGE_VAL};
  piece.least = piece.most = std::fabs(former);
  auto next = std::upper_bound(distanceBreaks_.begin(), distanceBreaks_.end(), piece.low + least_);
  for (double from = piece.low; piece.high - from > least_;) {
    const double to = next != distanceBreaks_.end() ? std::min(*next++, piece.high) : piece.high;
    for (int k = 1; k <= kSteps; ++k) {
      const double distance = distance_.Eval(std::lerp(from, to, double(k) / kSteps) / scale),
                   slope = (distance - former) * kSteps / (to - from);
      piece.least = std::min(piece.least, std::fabs(distance)), piece.most = std::max(piece.most, std::fabs(distance));
      slopes[0] = std::min(slopes[0], slope), slopes[1] = std::max(slopes[1], slope);
      spread = std::max(spread, std::fabs(distance - former));
      former = distance;
    }
    from = to;
  }
  piece.least = std::max(0.0, piece.least - spread / 4), piece.most += spread / 4;
  piece.swing = std::max(0.0, slopes[1] - slopes[0]) * (piece.high - piece.low);
}

// Between formulas first.
int VekParallelSearch::CutPiece(int index) {
  if (pieces_[size_t(index)].halves >= 0) return pieces_[size_t(index)].halves;
  const double low = pieces_[size_t(index)].low, high = pieces_[size_t(index)].high, middle = 0.5 * (low + high);
  double cut = middle;
  for (const double at : breaks_)
    if (at > low && at < high && (cut == middle || std::fabs(at - middle) < std::fabs(cut - middle))) cut = at;
  const int halves = static_cast<int>(pieces_.size());
  pieces_.push_back(MeasurePiece(low, cut)), pieces_.push_back(MeasurePiece(cut, high));
  return pieces_[size_t(index)].halves = halves;
}

int VekParallelSearch::CutPatch(int index) {
  if (patches_[size_t(index)].halves >= 0) return patches_[size_t(index)].halves;
  const int halves = static_cast<int>(patches_.size());
  for (const bool isSecond : {false, true}) {
    Patch half = patches_[size_t(index)];
    (isSecond ? half.low : half.high)[half.axis] = half.cut;
    half.halves = -1;
    MeasurePatch(half);
    patches_.push_back(half);
  }
  return patches_[size_t(index)].halves = halves;
}

// No place of the patch lies in a normal plane of the piece, at the distance.
bool VekParallelSearch::AreApart(const Piece& piece, const Patch& patch) {
  const VekMathVector arm = (patch.hasBox ? patch.box : patch.middle) - piece.middle;
  double nearest = 0, farthest = 0, extent = 0;
  if (patch.hasBox) {
    for (int k = 0; k < 3; ++k) {
      const double at = std::fabs(arm * patch.axes[k]), inside = std::max(0.0, at - patch.half[k]);
      nearest += inside * inside, farthest += (at + patch.half[k]) * (at + patch.half[k]);
      extent += std::fabs(piece.along * patch.axes[k]) * patch.half[k];
    }
    nearest = std::sqrt(nearest), farthest = std::sqrt(farthest);
  } else {
    nearest = arm.Norm() - patch.reach, farthest = arm.Norm() + patch.reach, extent = patch.reach;
  }
  return nearest - piece.reach > piece.most || farthest + piece.reach < piece.least ||
         std::fabs(arm * piece.along) > extent + piece.reach + piece.most * piece.turn;
}

// How the circles across a straight piece meet a flat patch. When they meet twice, `aside` is the distance from the
// foot to either side. When that is unclear, `cutsPatch` names which of the two must be halved.
VekParallelSearch::Meeting VekParallelSearch::Judge(const Piece& piece, const Patch& patch, double& aside,
                                                    bool& cutsPatch) const {
  constexpr double kSmall = 0.25;  // of the distance: a circle is nearly straight on that length
  const double slope = piece.along * patch.axes[0], sine = std::sqrt(std::max(0.0, 1 - slope * slope));
  const double turn = piece.turn + patch.turn, height = std::fabs((piece.middle - patch.box) * patch.axes[0]);
  // By how much the height above the patch may be wrong, because the places vary, and so does the normal plane.
  const double perTurn = piece.most * turn + height * std::fabs(slope) / std::max(sine, turn);
  const double slacks[2] = {piece.reach * (std::fabs(slope) + piece.turn) + perTurn * piece.turn,
                            patch.half[0] + perTurn * patch.turn};
  // The distance may vary more along the piece than that.
  const double least = std::max(slacks[0], piece.most - piece.least);
  cutsPatch = std::max(least, slacks[1]) > resolution_ ? slacks[1] > least : patch.reach > piece.reach;
  const double slack = slacks[0] + slacks[1] + resolution_;
  if (height - slack > piece.most) return Meeting::None;
  const double steepest = std::min(1.0, turn / std::max(sine, turn)), most = piece.least * std::sqrt(1 - turn * turn);
  if (piece.most <= resolution_) return Meeting::Unclear;
  if (patch.reach + piece.reach <= kSmall * piece.least && height + slack <= most) return Meeting::Once;
  if (sine <= 2 * turn) return Meeting::Unclear;  // the guide may pierce the surface here
  if ((height - slack) / sine > piece.most) return Meeting::None;
  if ((height + slack) / sine > piece.least * std::sqrt(1 - steepest * steepest)) return Meeting::Unclear;
  const double size = 0.5 * (piece.least + piece.most);
  aside = std::sqrt(std::max(0.0, size * size - height * height / (sine * sine)));
  return Meeting::Twice;
}

void VekParallelSearch::Run() {
  // Large pairs first: when time runs out, the search is coarser everywhere.
  std::deque<Pair> pairs = {{0, 0}};
  const int most = kMostPairs + kPairsEach * formulas_, mostCuts = kMostCuts + kCutsEach * formulas_;
  int cuts = 0;  // of pairs that hold a parallel
  for (int count = 0; !pairs.empty(); ++count) {
    VekMathInterruption::Check();
    Pair pair = pairs.front();
    pairs.pop_front();
    const Piece& piece = pieces_[size_t(pair.piece)];
    const Patch& patch = patches_[size_t(pair.patch)];
    if (patch.isSharp || AreApart(piece, patch)) continue;
    const bool isStraight = piece.turn <= kFlat;
    bool cutsPatch = patch.reach > piece.reach;
    if (isStraight && patch.isFlat && patch.hasBox) {
      double aside = 0;
      const Meeting meeting = Judge(piece, patch, aside, cutsPatch);
      if (meeting == Meeting::None) continue;
      if (meeting != Meeting::Unclear) {
        bool mayHoldMore = AddCrossing(piece, patch, aside);
        if (meeting == Meeting::Twice) mayHoldMore = AddCrossing(piece, patch, -aside) || mayHoldMore;
        if (!mayHoldMore || ++cuts > mostCuts) continue;
        cutsPatch = patch.turn > piece.turn && patch.reach > piece.reach;
      } else if (AddTouch(piece, patch)) {
        continue;
      } else if (piece.reach + patch.reach <= 0.5 * MeasureMoment(piece) || count > most) {
        AddCrossing(piece, patch, 0), AddBranching(piece, patch);
        continue;
      }
    } else if (count > most) {
      continue;
    } else {
      cutsPatch = !patch.isFlat && (isStraight || cutsPatch);
    }
    const int halves = cutsPatch ? CutPatch(pair.patch) : CutPiece(pair.piece);
    for (int k = 0; k < 2; ++k) {
      (cutsPatch ? pair.patch : pair.piece) = halves + k;
      pairs.push_back(pair);
    }
  }
}

// The length after which a circle that touches a surface has left it by the resolution. Shorter parallels are ignored.
double VekParallelSearch::MeasureMoment(const Piece& piece) const {
  return VekParallelRests::GetMoment(std::max(piece.most, resolution_), resolution_);
}

double VekParallelSearch::MeasureGap(const double* x) const {
  return std::fabs((surface_.EvalPoint(x + 1) - guide_.EvalPoint(x)).Norm() -
                   std::fabs(distance_.Eval(x[0] / guide_.GetParamScale())));
}

// By how much a parallel through the pair may leave its tangent.
double VekParallelSearch::MeasureStray(const Piece& piece, const Patch& patch, const double* tangent) {
  const VekMathVector way = patch.along[0] * tangent[1] + patch.along[1] * tangent[2];
  return kWays * (way.Norm() * (piece.turn + patch.turn) + piece.swing);
}

// How far the patch's parameter lines lead astray on a way in its parameters. Near the pole of a dome they do although
// it is flat.
double VekParallelSearch::MeasureBend(const Patch& patch, double du, double dv) {
  return patch.strays[0] * std::fabs(du) + patch.strays[1] * std::fabs(dv);
}

// Whether a parallel may turn back beside a border in the pair: then it may leave the surface and come back.
bool VekParallelSearch::MayGraze(const Patch& patch, const double* x, const double* tangent, double stray) const {
  for (int k = 0; k < 2 && stray > resolution_; ++k) {
    const double speed = patch.along[k].Norm(), across = kWays * speed * std::fabs(tangent[k + 1]);
    const double room = std::min(x[k + 1] - domain_.GetMin(k + 1), domain_.GetMax(k + 1) - x[k + 1]);
    if (across < 2 * stray && speed * room < across + stray) return true;
  }
  return false;
}

// Between two formulas the guide may turn by next to nothing, as where control points were rounded. A search from there
// would see now one direction, now the other.
double VekParallelSearch::LeaveBreak(const Piece& piece, double t) const {
  constexpr double kAside = 0.1;  // of a formula
  const auto next = std::upper_bound(breaks_.begin(), breaks_.end(), t);
  const double from = next == breaks_.begin() ? piece.low : std::max(piece.low, *std::prev(next)),
               to = next == breaks_.end() ? piece.high : std::min(piece.high, *next);
  return std::clamp(t, std::lerp(from, to, kAside), std::lerp(to, from, kAside));
}

// The place in the middle of the pair at which the circle meets the surface, `aside` of the guide's foot. Of a long
// piece beside a short patch only the part across from there counts. Returns whether the pair may hold more of the
// parallel on that side.
bool VekParallelSearch::AddCrossing(const Piece& piece, const Patch& patch, double aside) {
  constexpr double kSlack = 1;  // of a cell
  const VekMathVector &normal = patch.axes[0], left = normal ^ piece.along;
  double x[3] = {0.5 * (piece.low + piece.high), 0.5 * (patch.low[0] + patch.high[0]),
                 0.5 * (patch.low[1] + patch.high[1])};
  const VekMathVector onPatch = surface_.EvalPoint(x + 1);  // its `middle` has other parameters between knots
  if (piece.reach > patch.reach)
    x[0] += 0.5 * (piece.high - piece.low) * std::clamp((onPatch - piece.middle) * piece.along / piece.reach, -1., 1.);
  x[0] = LeaveBreak(piece, x[0]);
  const VekMathVector onPiece = guide_.EvalPoint(x);
  VekMathVector way = onPiece - onPatch;
  if (aside != 0) way += left * (aside / left.Norm());
  way -= normal * (way * normal);
  // In the patch's parameters.
  const VekMathVector &u = patch.along[0], &v = patch.along[1];
  const double uu = u * u, uv = u * v, vv = v * v, wu = way * u, wv = way * v, area = uu * vv - uv * uv;
  bool isHere = aside != 0 && area > 0;  // the place may lie in the pair
  bool isUnsure = false;                 // the search begins so far from the foot that it may end on the other side
  if (aside != 0 && area > 0) {
    const double strays = piece.reach + piece.most * (piece.turn + patch.turn);
    // Only a stretch that ends with the guide is so short that it has no other pair.
    const bool isAtEnd = piece.low <= domain_.GetMin(0) || piece.high >= domain_.GetMax(0);
    const double bend =
        isAtEnd ? 0.5 * MeasureBend(patch, patch.high[0] - patch.low[0], patch.high[1] - patch.low[1]) : 0;
    const double move[2] = {(wu * vv - wv * uv) / area, (wv * uu - wu * uv) / area};
    // Farther away another pair is nearer to it.
    for (int k = 0; k < 2; ++k) {
      const double width = patch.high[k] - patch.low[k], along = (k == 0 ? u : v).Norm(),
                   beside = std::fabs(move[k]) - 0.5 * width;
      if (beside > kSlack * width + strays / along) return false;
      x[k + 1] += std::clamp(move[k], -0.5 * width, 0.5 * width);
      const bool isBeyond =
          move[k] < 0 ? patch.low[k] <= domain_.GetMin(k + 1) : patch.high[k] >= domain_.GetMax(k + 1);
      isHere = isHere && beside <= (strays + bend) / along;
      isUnsure = isUnsure || (isBeyond && beside * along > kSure * piece.least);
    }
    isUnsure = isUnsure && isHere;
  }
  // A large patch bends, and its parameters may run unevenly. From beside the guide's foot the search would be led
  // astray, or to the other side: so it begins where the place is expected, as seen from nearer and nearer.
  const double first[3] = {x[0], x[1], x[2]};
  const bool isMoved = aside != 0 && Approach(piece, patch, onPiece + left * (aside / left.Norm()), x);
  const double start[3] = {x[0], x[1], x[2]};
  const bool mayHoldMore = AddCrossingFrom(piece, patch, x, isUnsure);
  if (!isHere || !isMoved) return mayHoldMore;
  bool isFound = MeasureGap(x) <= resolution_ && (surface_.EvalPoint(x + 1) - guide_.EvalPoint(x)) * left * aside > 0 &&
                 std::fabs(x[0] - start[0]) <= piece.high - piece.low;
  for (int k = 0; k < 2; ++k) isFound = isFound && std::fabs(x[k + 1] - start[k + 1]) <= patch.high[k] - patch.low[k];
  if (isFound) return mayHoldMore;
  std::copy(first, first + 3, x);
  return AddCrossingFrom(piece, patch, x, isUnsure) || mayHoldMore;
}

// Moves x over the patch to below the target, until it is clearly on its side of the guide. False when it stays.
bool VekParallelSearch::Approach(const Piece& piece, const Patch& patch, const VekMathVector& target, double* x) const {
  constexpr int kMostMoves = 8;
  bool isMoved = false;
  for (int step = 0; step < kMostMoves; ++step) {
    const VekBlendContact there = surface_.Eval(x + 1, false);
    double more[2];
    if (!there.FindMove(target - there.P, more)) break;
    for (int k = 0; k < 2; ++k) {
      const double to = std::clamp(x[k + 1] + more[k], patch.low[k], patch.high[k]);
      isMoved = isMoved || to != x[k + 1];
      x[k + 1] = to;
    }
    if (there.GetWay(more).Norm() <= kSure * piece.least) break;
  }
  return isMoved;
}

// Searches from x, which becomes the place that was found.
bool VekParallelSearch::AddCrossingFrom(const Piece& piece, const Patch& patch, double* x, bool isUnsure) {
  double tangent[3];
  // Where the distance varies much, or parameter lines bend by more than it, a search that fails tells nothing.
  if (Converge(crossing_, piece, patch, x, tangent) != Newton::Found)
    return isUnsure || piece.swing > resolution_ ||
           MeasureBend(patch, patch.high[0] - patch.low[0], patch.high[1] - patch.low[1]) > piece.least;
  const double stray = MeasureStray(piece, patch, tangent);
  if (domain_.ContainsPoint(x, least_)) {
    crossings_.AddPoint(x);
    return isUnsure || MayGraze(patch, x, tangent, stray);
  }
  // It left the domain: the curve may pass through a corner of it.
  double from, to;
  const auto isPassing = [&](double slack) {
    from = -kWays, to = kWays;
    for (int k = 0; k < 3; ++k) {
      const double beside = k > 0 && slack > 0 ? slack / patch.along[k - 1].Norm() : 0;
      const double ends[2] = {domain_.GetMin(k) - beside - x[k], domain_.GetMax(k) + beside - x[k]};
      if (tangent[k] == 0) {
        if (ends[0] > 0 || ends[1] < 0) return false;
        continue;
      }
      const double a = ends[0] / tangent[k], b = ends[1] / tangent[k];
      from = std::max(from, std::min(a, b)), to = std::min(to, std::max(a, b));
    }
    return from < to;
  };
  if (isPassing(0)) {
    double inside[3];
    for (int k = 0; k < 3; ++k) inside[k] = x[k] + 0.5 * (from + to) * tangent[k];
    if (Converge(crossing_, piece, patch, inside) == Newton::Found && domain_.ContainsPoint(inside, least_)) {
      crossings_.AddPoint(inside);
      return isUnsure || stray > kSure * piece.least || MayGraze(patch, inside, tangent, stray);
    }
  }
  const double astray = stray + kWays * MeasureBend(patch, tangent[1], tangent[2]);
  return isUnsure || (astray > resolution_ && isPassing(astray));
}

// False when the nearest or farthest place of the pair is not at the distance: then the pair is undecided. So it is
// where the place is at the distance for a moment only, as at the turn of a parallel.
bool VekParallelSearch::AddTouch(const Piece& piece, const Patch& patch) {
  constexpr double kLeastWay = 0.01;  // of the guide: else the place goes round one of it, or stays in a pole
  double x[3] = {0.5 * (piece.low + piece.high), 0.5 * (patch.low[0] + patch.high[0]),
                 0.5 * (patch.low[1] + patch.high[1])};
  double tangent[3], beside[3];
  const Newton found = Converge(touching_, piece, patch, x, tangent);
  if (found == Newton::Lost || MeasureGap(x) > resolution_) return false;
  const double lows[3] = {piece.low, patch.low[0], patch.low[1]}, highs[3] = {piece.high, patch.high[0], patch.high[1]};
  for (int k = 0; k < 3; ++k)
    if (x[k] < lows[k] - (highs[k] - lows[k]) || x[k] > highs[k] + (highs[k] - lows[k])) return false;
  if (found == Newton::Singular) return true;
  VekMathVector guide[2];
  VekBlendContact contact;
  guide_.EvalCurve(x[0], guide, 1), surface_.Eval(x + 1, false, contact);
  const double onGuide = guide[1].Norm() * std::fabs(tangent[0]), onSurface = contact.GetWay(tangent + 1).Norm();
  if (onGuide <= kLeastWay * std::max(onSurface, piece.reach)) return true;
  const double moment = MeasureMoment(piece) / std::max(onGuide, onSurface);
  bool isLasting = false;
  for (const double way : {moment, -moment}) {
    for (int k = 0; k < 3; ++k) beside[k] = x[k] + way * tangent[k];
    isLasting =
        isLasting || (Converge(touching_, piece, patch, beside) == Newton::Found && MeasureGap(beside) <= resolution_);
  }
  if (isLasting && domain_.ContainsPoint(x, least_)) touches_.AddPoint(x);
  return isLasting;
}

// Where two curves of places cross, and the two conditions nearly are one.
void VekParallelSearch::AddBranching(const Piece& piece, const Patch& patch) {
  constexpr double kBeside = 4;  // pairs
  constexpr int kMostTries = 500, kTriesEach = 10;
  constexpr double kLeastSine = 0.1;
  const double lows[3] = {piece.low, patch.low[0], patch.low[1]}, highs[3] = {piece.high, patch.high[0], patch.high[1]};
  double x[3], f[2], rows[2][3];
  VekMathIntervalND around(3);
  for (int k = 0; k < 3; ++k) {
    const double beside = kBeside * (highs[k] - lows[k]);
    x[k] = 0.5 * (lows[k] + highs[k]), around.SetInterval(k, {lows[k] - beside, highs[k] + beside});
  }
  VekMathNxNFullMatrix J(3);
  crossing_.Eval(x, f, &J);
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 3; ++k) rows[i][k] = J.GetCoef(i, k) * (highs[k] - lows[k]);
  // Parallel rows, or one that vanishes.
  const double product = VekMathDot(3, rows[0], rows[1]), first = VekMathDot(3, rows[0], rows[0]),
               second = VekMathDot(3, rows[1], rows[1]), most = std::max(first, second);
  if (first * second - product * product > kLeastSine * kLeastSine * most * most) return;
  for (int i = 0; i < branchings_.GetNumberOfPoints(); ++i)
    if (around.ContainsPoint(branchings_[i], 0)) return;
  // Crossings are few in each formula. Else a whole line is singular.
  if (++tries_ > kMostTries + kTriesEach * formulas_) return;
  if (crossing_.SolveOnBifurcation(around, x, nullptr, 0) == VekMathOK && domain_.ContainsPoint(x, least_))
    branchings_.AddPoint(x);
}

// Least steps, measured by the pair, to a solution; its tangent is as long as the pair.
VekParallelSearch::Newton VekParallelSearch::Converge(VekConnectEquation& equation, const Piece& piece,
                                                      const Patch& patch, double* x, double* tangent) const {
  constexpr int kMostSteps = 12;
  constexpr double kLeastSine = 1e-5, kLeastChange = 1e-6, kFar = 4;
  const double units[3] = {piece.high - piece.low, patch.high[0] - patch.low[0], patch.high[1] - patch.low[1]};
  const double start[3] = {x[0], x[1], x[2]};
  const double least = kLeastChange * std::max(patch.reach, piece.reach);
  VekMathNxNFullMatrix J(3);
  for (int step = 0; step < kMostSteps; ++step) {
    double f[2], a[3], b[3];
    equation.Eval(x, f, &J);
    for (int k = 0; k < 3; ++k) a[k] = J.GetCoef(0, k) * units[k], b[k] = J.GetCoef(1, k) * units[k];
    const double aa = a[0] * a[0] + a[1] * a[1] + a[2] * a[2], ab = a[0] * b[0] + a[1] * b[1] + a[2] * b[2],
                 bb = b[0] * b[0] + b[1] * b[1] + b[2] * b[2], area = aa * bb - ab * ab;
    // All conditions are lengths: one that hardly changes over the whole pair is met everywhere.
    const bool isSingular = !(area > kLeastSine * kLeastSine * aa * bb && std::min(aa, bb) > least * least);
    if (std::fabs(f[0]) + std::fabs(f[1]) <= least_) {
      if (tangent) {
        const double cross[3] = {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
        const double length = std::sqrt(area);
        for (int k = 0; k < 3; ++k) tangent[k] = cross[k] / length * units[k];
      }
      return isSingular ? Newton::Singular : Newton::Found;
    }
    if (isSingular) return Newton::Lost;
    const double p = -(f[0] * bb - f[1] * ab) / area, q = -(f[1] * aa - f[0] * ab) / area;
    for (int k = 0; k < 3; ++k) {
      x[k] += (a[k] * p + b[k] * q) * units[k];
      if (!(std::fabs(x[k] - start[k]) <= kFar * units[k])) return Newton::Lost;
    }
  }
  return Newton::Lost;
}
