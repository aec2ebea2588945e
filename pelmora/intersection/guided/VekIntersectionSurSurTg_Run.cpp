// From inits and guides to the curves of a tangent intersection.

#include <algorithm>
#include <cmath>
#include <optional>

#include "VekContactLine.h"
#include "VekGeoFactory.h"
#include "VekMathVector.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSetOfSurParams.h"
#include "VekSurSurTgState.h"
#include "VekSurface.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"

namespace {
// Of a piece: how far beside a place its direction is seen.
constexpr double kBeside = 1e-4;

// A part of a result, with the guides that it follows. `holder` keeps guides that were made for it.
struct Piece {
  // Members go in reverse order of declaration, so the line is released before the guides it was
  // built on, and these before the operator or straight guides behind them. Keep `holder` first.
  std::shared_ptr<void> holder;
  // Set only by March. For straight guides `holder` owns the pair, and the main piece of a curve
  // borrows the guides of the run, so go through `line->GetGuides()` instead.
  std::shared_ptr<VekGuidePair> guides;
  std::shared_ptr<VekContactLine> line;
  double from = 0, to = 1;
};

// What the steps of a run share.
class TangentRun {
 public:
  // Members are initialized in the order of their declaration, not of this list: `gap_` needs
  // `pair_`, and `line_` needs `pair_`, `guides_` and `gap_`. Moving a declaration could hand
  // `line_` values that are not set yet.
  TangentRun(VekSurSurTgState& state, const VekOzmOperator& op, const VekGuidePair& guides)
      : state_(state),
        factory_(op.GetFactory()),
        pair_(state.RequirePair(op.GetFactory())),
        guides_(guides),
        gap_(std::max(state.qualityTolerance, pair_.resolution)),
        line_(pair_, guides_, state.threshold, gap_) {}

  // Has to come before FindCurves, which reads what this leaves in `out_`. When it returns false,
  // RunOperator skips FindCurves.
  bool FindOutPieces();
  void FindCurves();
  std::optional<Piece> MarchBetweenEnds() const;

 private:
  enum Sharpness { Smooth, Sharp, Mixed };
  Sharpness GetSharpness(const VekContactLine& line, double from, double to) const;
  bool IsSharpAt(const VekContactLine& line, double station) const;
  bool IsSharpAt(const double* x) const;
  bool Follow(double from, double to, const bool isEnd[2]);
  void EndAtInits(std::vector<VekContactLine::Run>& runs, const bool isAnchored[2]) const;
  std::optional<Piece> MarchOn(const Piece& piece, bool isStart, const double* stop) const;
  std::optional<Piece> March(const double* from, const double* tangents, const double* stop, bool isStart) const;
  bool AddCurve(const std::vector<Piece>& pieces, VekSurSurTgResultCurve::Kind kind, bool isPart);
  std::vector<VekSurSurTgResultCurve::Init> FindInits(const std::vector<Piece>& pieces,
                                                      const std::vector<VekContactNode>& nodes);
  void SnapToBorders(std::vector<VekContactNode>& nodes) const;

  VekSurSurTgState& state_;
  VekGeoFactory* const factory_;
  const VekSurSurPair& pair_;
  const VekGuidePair& guides_;
  const double gap_;  // the widest
  const VekContactLine line_;
  // Index 0 is the start, 1 the end. Follow takes a piece out when it joins it to a main curve;
  // what is left afterwards FindCurves turns into curves of their own.
  std::optional<Piece> out_[2];  // beyond the guides, until it is part of a curve
};

bool TangentRun::IsSharpAt(const VekContactLine& line, double station) const {
  double x[4];
  return line.Find(station, x) && IsSharpAt(x);
}

// The length of the cross product is the sine of the angle for unit normals, so normals that face
// each other count as tangent just like equal ones. A place without a normal on either surface
// counts as not sharp.
bool TangentRun::IsSharpAt(const double* x) const {
  VekMathVector normals[2];
  for (int i = 0; i < 2; ++i)
    if (!pair_.surface[i]->EvalNormal(pair_.CreateParam(i, x), normals[i])) return false;
  return (normals[0] ^ normals[1]).Norm() > state_.threshold;
}

TangentRun::Sharpness TangentRun::GetSharpness(const VekContactLine& line, double from, double to) const {
  constexpr int n = VekGuidePair::kSamples;
  int sharp = 0;
  // Both ends are sampled too, which makes n + 1 samples: with n = 10, eleven sharp ones give
  // Sharp, none gives Smooth and one to ten give Mixed. A station where the line finds no place
  // adds nothing, so one such gap already rules out Sharp.
  for (int i = 0; i <= n; ++i) sharp += IsSharpAt(line, std::lerp(from, to, double(i) / n));
  return sharp == 0 ? Smooth : sharp > n ? Sharp : Mixed;
}

// Between the init at an end of the guides and the farthest one beyond it, straight lines on both surfaces are guides.
// Returns false when that init lies at the end itself.
bool TangentRun::FindOutPieces() {
  // At an older level the result is true with both `out_` empty: the run goes on, but without
  // pieces beyond the guides.
  if (GetOzmLevel(state_.configuration.Get(), "VekIntersectionSurSurTg::ValidateInput2") <
      VekOzmVersionLevel_SurSurTg_Offset_New_Interface)
    return true;
  for (const int end : {0, 1}) {
    const short kind = end ? VekSurSurTgInit::End : VekSurSurTgInit::Start;
    const VekSurSurTgInit *anchor = nullptr, *farthest = nullptr;
    // The first init of this kind is the anchor; later ones of the same kind are ignored.
    for (const VekSurSurTgInit& init : state_.inits)
      if (init.kind == kind && !anchor) anchor = &init;
    if (!anchor) continue;
    double base[4], most = -1;
    state_.GetPlace(*anchor, base);
    for (const VekSurSurTgInit& init : state_.inits) {
      // Inits beyond an end carry twice the kind of that end.
      if (init.kind != 2 * kind) continue;
      double x[4], step[4];
      state_.GetPlace(init, x);
      for (int k = 0; k < 4; ++k) step[k] = x[k] - base[k];
      // Lengths start from -1, so that even an init at distance 0 is taken and can be refused
      // below. Of equally far ones the last wins.
      if (const double distance = pair_.ComputeLength(step); distance >= most) most = distance, farthest = &init;
    }
    if (!farthest) continue;
    double away[4];
    state_.GetPlace(*farthest, away);
    // Being too close on one surface is enough to refuse, since the straight line there would have
    // no usable length.
    for (int i = 0; i < 2; ++i)
      if (pair_.EvalPoint(i, base).DistanceTo(pair_.EvalPoint(i, away)) < pair_.resolution) return false;
    // Both pieces run in the direction of the main curve: the one at the start from the far init
    // to the anchor, the one at the end from the anchor outwards. Hence the joint is at station 1
    // of `out_[0]` and at station 0 of `out_[1]`, which Follow relies on.
    const auto lines = std::make_shared<VekStraightGuides>(pair_, end ? base : away, end ? away : base);
    if (!lines->Get()) continue;
    Piece piece;
    piece.holder = lines;
    piece.line = std::make_shared<VekContactLine>(pair_, *lines->Get(), state_.threshold,
                                                  std::max(state_.inputTolerance, pair_.resolution));
    out_[end] = piece;
  }
  return true;
}

// The crossing that a curve would go on along, from one of its ends to a border or to the given place.
std::optional<Piece> TangentRun::MarchOn(const Piece& piece, bool isStart, const double* stop) const {
  // From 0 to 1, the start is seen from 0.0001 and the end from 0.9999. The difference of the two
  // places, end minus inside, therefore points out of the piece on either side. Only the first
  // four values of `tangents` are filled; the others stay 0.
  const double at = isStart ? piece.from : piece.to, inside = std::lerp(at, isStart ? piece.to : piece.from, kBeside);
  double x[4], y[4], tangents[8] = {};
  if (!piece.line->Find(at, x) || !piece.line->Find(inside, y)) return std::nullopt;
  for (int k = 0; k < 4; ++k) tangents[k] = x[k] - y[k];
  return March(x, tangents, stop, isStart);
}

// The crossing between the inits at both ends of the guides, where it stays beside these. Inexact guides may turn back
// where it does not, or miss its corners.
std::optional<Piece> TangentRun::MarchBetweenEnds() const {
  // Works only with an init at each end where the surfaces cross sharply; otherwise there is
  // nothing to march along and the result is empty.
  double ends[2][4], tangents[8] = {};
  for (const short end : {short{0}, short{1}}) {
    const int init = state_.FindInit(end);
    if (init < 0) return std::nullopt;
    state_.GetPlace(state_.inits[static_cast<size_t>(init)], ends[end]);
    if (!IsSharpAt(ends[end])) return std::nullopt;
  }
  // The direction at the start is taken from the init to the guide at 5 % of its range, not from
  // the guide's own tangent, as a guide that is off by a little may point elsewhere right at its
  // beginning.
  constexpr double kAhead = 0.05;  // far enough for the error of the guides
  for (int i = 0; i < 2; ++i) {
    const VekPCurve* const guide = guides_.GetCurve(i);
    const double from = guides_.GetBound(i, 0), to = guides_.GetBound(i, 1);
    const VekSurParam ahead = guide->GetSurParam(guide->CreateParam(std::lerp(from, to, kAhead)));
    double uv[2];
    ahead.GetParams(uv[0], uv[1]);
    for (int k = 0; k < 2; ++k) tangents[2 * i + k] = uv[k] - ends[0][2 * i + k];
  }
  const std::optional<Piece> crossing = March(ends[0], tangents, ends[1], false);
  // One sample that is tangent, or that has no place, rejects the crossing.
  if (!crossing || GetSharpness(*crossing->line, 0, 1) != Sharp) return std::nullopt;
  const double allowed = std::max(state_.inputTolerance, pair_.resolution);
  // The test goes from the crossing to the first guide and not back. So a detour of the guide that
  // the crossing does not make is accepted, while a crossing that strays from the guide by more
  // than `allowed` is not.
  for (int i = 0; i <= VekGuidePair::kSamples; ++i) {
    VekGuidePair::Station station;
    if (!crossing->guides->GetStation(double(i) / VekGuidePair::kSamples, station)) return std::nullopt;
    const VekPCurve* const guide = guides_.GetCurve(0);
    // A station outside 0 to 1 would lead past the bounds of the guide, so the nearest end is
    // compared instead.
    const double t = std::clamp(guides_.FindStation(station.middle), 0., 1.);
    const VekCrvParam beside = guide->CreateParam(std::lerp(guides_.GetBound(0, 0), guides_.GetBound(0, 1), t));
    if (guide->EvalPoint(beside).DistanceTo(station.middle) > allowed) return std::nullopt;
  }
  return crossing;
}

// `isStart`: the crossing leads on from the start of a curve.
std::optional<Piece> TangentRun::March(const double* from, const double* tangents, const double* stop,
                                       bool isStart) const {
  // The operator is shared because it ends up as the `holder` of the piece: its curves serve as
  // guides long after this method has returned.
  const auto op = std::make_shared<VekIntersectionSurSurWithInits>(factory_, state_.configuration.Get(),
                                                                   state_.surfaces[0], state_.surfaces[1]);
  VekSurLimits limits[2] = {pair_.limits[0], pair_.limits[1]};
  op->SetLimits(&limits[0], &limits[1]);
  VekSetOfSurParams params[2];
  for (int i = 0; i < 2; ++i)
    params[i].Set(0, pair_.CreateParam(i, from)), params[i].Set(1, pair_.CreateParam(i, stop));
  const VekIntersectionSign signs[2] = {VekIntersectionSignPositive, VekIntersectionSignExit};
  op->SetStartingPoints(params[0], params[1], signs, tangents, 0);
  op->Run();
  // Only the first curve is used, even if the operator has found more.
  if (!op->NextCurve()) return std::nullopt;
  VekSurSurResultCurve* curve;
  op->GetCurveData(curve);
  const VekPCurve* const guides[2] = {curve->GetPCurve(0, 0), curve->GetPCurve(1, 0)};
  if (!guides[0] || !guides[1]) return std::nullopt;
  double bounds[4];
  for (int i = 0; i < 2; ++i) {
    guides[i]->GetLimits().GetExtremities(bounds[2 * i], bounds[2 * i + 1]);
    // A march from the start of a curve runs against it. Swapped bounds turn it round: limits 0
    // and 5 become 5 and 0, so that station 1 is the joint and the piece can stand before the main
    // one.
    if (isStart) std::swap(bounds[2 * i], bounds[2 * i + 1]);
  }
  Piece next;
  next.holder = op;
  next.guides = std::make_shared<VekGuidePair>(guides, bounds);
  next.line = std::make_shared<VekContactLine>(pair_, *next.guides, state_.threshold, gap_);
  if (!next.guides->RunSideBySide()) return std::nullopt;
  return next;
}

// Works out the range of stations, cuts it at singular inits, follows each part, then adds the
// pieces beyond the guides and sorts. The order matters: Follow may still claim a piece of `out_`,
// and inits can be forgotten only when the curves are there.
void TangentRun::FindCurves() {
  double ends[2] = {0, 1};
  bool isAnchored[2];
  const bool trims = GetOzmLevel(state_.configuration.Get(), "VekIntersectionSurSurTg::ValidateInputGuideLimits") >=
                     VekOzmVersionLevel_IntersectionSurSurTg_OverlappingGuides;
  for (const short end : {short{0}, short{1}}) {
    const int init = state_.FindInit(end);
    isAnchored[end] = init >= 0;
    double x[4];
    if (init >= 0) {
      state_.GetPlace(state_.inits[static_cast<size_t>(init)], x);
      ends[end] = guides_.FindStation(pair_.EvalPoint(x), end);
    } else if (trims) {  // the shorter guide counts
      // If the second guide covers stations 0.1 to 1.2 of the first, the range becomes 0.1 to 1:
      // beyond either end one of the two guides is missing.
      const double other = guides_.FindStation(
          guides_.GetCurve(1)->EvalPoint(guides_.GetCurve(1)->CreateParam(guides_.GetBound(1, end))), end);
      ends[end] = end ? std::min(other, 1.) : std::max(other, 0.);
    }
  }
  // Written as a negation so that a station that is not a number also ends here. With no init at
  // either end nothing says which contact is wanted, so there is no curve.
  if (!(ends[0] < ends[1]) || (!isAnchored[0] && !isAnchored[1])) return;

  std::vector<double> cuts{ends[0]};
  for (const VekSurSurTgInit& init : state_.inits) {
    double x[4];
    if (state_.style != VekSurSurTgState::List || init.kind != VekSurSurTgInit::Singular) continue;
    state_.GetPlace(init, x);
    // `near` is the resolution as a station: 0.001 on guides of length 100 gives 0.00001. A cut
    // closer than that to an end would leave a part too short to be a curve.
    const double at = guides_.FindStation(pair_.EvalPoint(x)), near = pair_.resolution / guides_.GetLength();
    if (at > ends[0] + near && at < ends[1] - near) cuts.push_back(at);
  }
  std::ranges::sort(cuts);
  cuts.push_back(ends[1]);
  for (size_t i = 0; i + 1 < cuts.size(); ++i) {
    // With cuts 0, 0.4 and 1, the first part has only its start at an end of the guides, the
    // second only its end. Inner cuts count as anchored in Follow, but no curve goes on beyond
    // them.
    const bool isEnd[2] = {i == 0, i + 2 == cuts.size()};
    // An uncut range that yields nothing is no reason to stop, as pieces beyond the guides may
    // still become curves.
    if (Follow(cuts[i], cuts[i + 1], isEnd) || cuts.size() == 2) continue;
    state_.curves.clear();  // parts alone would look like the whole
    return;
  }
  for (const bool isLast : {false, true})
    if (out_[isLast])
      AddCurve({*out_[isLast]},
               isLast ? VekIntersectionSurSurTg::MainEdgeOutEnd : VekIntersectionSurSurTg::MainEdgeOutStart, false);
  // Inits that the caller has added only mark where a curve beyond the guides joins the main one.
  for (const bool isLast : {false, true}) {
    const int number = state_.artificial[isLast];
    if (number < 0 ||
        state_.FindCurve(isLast ? VekIntersectionSurSurTg::MainEdgeOutEnd : VekIntersectionSurSurTg::MainEdgeOutStart))
      continue;
    for (size_t i = 0; i < state_.curves.size(); ++i) state_.GetCurve(i)->ForgetInit(number);
  }
  std::ranges::stable_sort(state_.curves, [](const VekSurSurCurveRef& a, const VekSurSurCurveRef& b) {
    const auto rank = [](const VekSurSurCurveRef& curve) {
      // Kinds above MainEdge rank like it, and the stable sort leaves those in the order in which
      // they were added. The cast relies on `curves` holding the type that AddCurve puts there.
      return std::min<int>(static_cast<VekSurSurTgResultCurve*>(curve.Get())->GetResultKind(),
                           VekIntersectionSurSurTg::MainEdge);
    };
    return rank(a) < rank(b);
  });
}

// One curve between two stations of the guides; two where it leaves the surfaces in between.
bool TangentRun::Follow(double from, double to, const bool isEnd[2]) {
  const bool isPart = !isEnd[0] || !isEnd[1];
  // Inexact guides may lead a contact along a border out of the surface a little.
  constexpr double kFarthest = 10;  // in resolutions
  // With a resolution of 0.001, an input tolerance of 0.05 is cut down to 0.01 and one of 0.0001
  // is raised to 0.001.
  const double beside = std::clamp(state_.inputTolerance, pair_.resolution, kFarthest * pair_.resolution);
  std::vector<VekContactLine::Run> runs = line_.FindRuns(from, to, beside);
  if (runs.empty()) return false;
  // Guides may pass the border of a surface by their error.
  const double near = std::max(state_.inputTolerance, pair_.resolution) / guides_.GetLength();
  // The end of the range moves to the border, and the cut is forgotten. Both are needed: the tests
  // below compare the run with `from` and `to`, and EndAtInits would shorten a run still marked as
  // cut.
  if (runs.front().isCut[0] && runs.front().from - from <= near)
    from = runs.front().from, runs.front().isCut[0] = false;
  if (runs.back().isCut[1] && to - runs.back().to <= near) to = runs.back().to, runs.back().isCut[1] = false;
  const bool isAnchored[2] = {!isEnd[0] || state_.FindInit(0) >= 0, !isEnd[1] || state_.FindInit(1) >= 0};
  // A run that begins at neither end is not wanted, and one that ends where the surfaces part is no contact.
  std::erase_if(runs, [&](const VekContactLine::Run& run) {
    // Exact comparison is intended: a run that reaches an end has the very value given to
    // FindRuns, or the one just copied from it. A tolerance here would let in runs that merely
    // begin nearby.
    const bool isMet = (run.from == from && isAnchored[0]) || (run.to == to && isAnchored[1]);
    return !isMet || run.isOpen[0] || run.isOpen[1];
  });
  if (state_.relimitMode == 1) EndAtInits(runs, isAnchored);
  // Leaves the first run along the guides, so the kinds for several curves cannot arise below.
  if (runs.size() > 1 && !state_.mayTryAgain) runs.resize(1);
  const Sharpness sharpness = runs.empty() ? Mixed : GetSharpness(line_, runs[0].from, runs.back().to);
  const size_t before = state_.curves.size();
  for (const VekContactLine::Run& run : runs) {
    Piece main;
    // The empty owner makes this pointer a mere loan: nothing deletes `line_`, which is a member.
    // Such a piece must not outlive the run.
    main.line = std::shared_ptr<VekContactLine>(std::shared_ptr<void>(), const_cast<VekContactLine*>(&line_));
    main.from = run.from, main.to = run.to;
    std::vector<Piece> pieces{main};
    for (const bool isLast : {false, true}) {
      const double end = isLast ? to : from;
      // EndAtInits may have moved the run away from the end; then nothing is joined to it, since a
      // gap would lie between.
      if (!isEnd[isLast] || (isLast ? run.to : run.from) != end) continue;
      const bool isSharp = IsSharpAt(line_, end);
      std::optional<Piece> next;
      if (out_[isLast] && sharpness != Smooth) {
        // It goes on in the same curve when it is of the same kind, and a contact has no corner there.
        const Piece& out = *out_[isLast];
        VekGuidePair::Station own, beyond;
        constexpr double kCorner = 0.005;
        // For unit directions the limit of 0.005 is an angle of about 0.29 degrees. The cross
        // product alone would also accept a piece that turns straight back, so the product of the
        // directions has to be positive.
        const bool goesOn = guides_.GetStation(end, own) && out.line->GetGuides().GetStation(isLast ? 0 : 1, beyond) &&
                            (own.along ^ beyond.along).Norm() <= kCorner && own.along * beyond.along > 0;
        const Sharpness kind = GetSharpness(*out.line, 0, 1);
        // A sharp end takes only a piece that is sharp throughout; a tangent end only one that is
        // smooth throughout, has no corner at the joint and need not keep its own shape. A piece
        // that is refused stays in `out_`.
        if (isSharp ? kind == Sharp : kind == Smooth && goesOn && !state_.respectsShapeOut) {
          next = out;
          out_[isLast].reset();
        }
      } else if (isSharp && !isAnchored[isLast] && state_.relimitMode == 0) {
        double stop[4];
        // The march may stop at the other end of the run, where a crossing that comes round would
        // meet its own curve.
        if (line_.Find(isLast ? run.from : run.to, stop)) next = MarchOn(main, !isLast, stop);
      }
      // Pieces must stand in the order of the curve, as AddCurve strings their arcs together and
      // FindInits takes the first and last piece for its ends.
      if (next) pieces.insert(isLast ? pieces.end() : pieces.begin(), *next);
    }
    AddCurve(pieces, VekIntersectionSurSurTg::MainEdge, isPart);
  }
  // Counted from the list and not from the runs, because AddCurve may refuse a run.
  const size_t count = state_.curves.size() - before;
  for (size_t i = 0; i < count && count > 1; ++i)
    state_.GetCurve(before + i)
        ->SetResultKind(i == 0 ? VekIntersectionSurSurTg::MainEdgeMulti1 : VekIntersectionSurSurTg::MainEdgeMulti2);
  return count > 0;
}

// Leaves out what leads on from the last init of a run to a border, or to an end of the guides without one.
void TangentRun::EndAtInits(std::vector<VekContactLine::Run>& runs, const bool isAnchored[2]) const {
  const double allowed = std::max({state_.inputTolerance, state_.qualityTolerance, pair_.resolution});
  for (VekContactLine::Run& run : runs)
    for (const bool isLast : {false, true}) {
      if (isAnchored[isLast] && !run.isCut[isLast]) continue;
      // The search begins at the opposite end. On a run from 0.2 to 0.8 with inits at 0.2 and 0.6,
      // the end moves from 0.2 to 0.6. Without any init the run shrinks to nothing and is erased
      // below.
      double last = isLast ? run.from : run.to;
      for (const VekSurSurTgInit& init : state_.inits) {
        double given[4], x[4];
        state_.GetPlace(init, given);
        const VekMathPoint place = pair_.EvalPoint(given);
        const double station = guides_.FindStation(place), at = std::clamp(station, run.from, run.to);
        // An init just past the run counts at its end if the distance, as a length, is within
        // `allowed`. It must also lie near the contact itself, not only beside the guides.
        if (std::fabs(station - at) * guides_.GetLength() <= allowed && (isLast ? at > last : at < last) &&
            line_.Find(at, x) && pair_.EvalPoint(x).DistanceTo(place) <= allowed)
          last = at;
      }
      (isLast ? run.to : run.from) = last;
      run.isCut[isLast] = false;
    }
  std::erase_if(runs, [&](const VekContactLine::Run& run) {
    return (run.to - run.from) * guides_.GetLength() <= pair_.resolution;
  });
}

// Blends touch their faces along their own borders: there the curve lies exactly on them.
void TangentRun::SnapToBorders(std::vector<VekContactNode>& nodes) const {
  constexpr double kNear = 0.01;  // in resolutions, as for arcs
  for (int k = 0; k < 4; ++k)
    for (const double border : {pair_.domain.GetMin(k), pair_.domain.GetMax(k)}) {
      // Divided by the speed, the length becomes a parameter distance: 0.01 times a resolution of
      // 0.001 at speed 2 is 0.000005.
      const double near = kNear * pair_.resolution / pair_.speed[k];
      // All nodes have to be near the border, or none is moved: snapping some of them would bend
      // the curve. A value that is not a number counts as off the border.
      if (std::ranges::any_of(nodes,
                              [&](const VekContactNode& node) { return !(std::fabs(node.x[k] - border) <= near); }))
        continue;
      // A parameter that stays constant has no derivatives, so these are cleared together with the
      // move.
      for (VekContactNode& node : nodes) node.x[k] = border, node.first[k] = node.second[k] = 0;
    }
}

// Adds a curve completely or not at all: when an arc or the edge curve is missing, `state_.curves`
// is unchanged and the result is false. Ownership passes to the list only at the very end.
bool TangentRun::AddCurve(const std::vector<Piece>& pieces, VekSurSurTgResultCurve::Kind kind, bool isPart) {
  std::vector<VekContactNode> nodes;
  for (const Piece& piece : pieces)
    if (!piece.line->AddArcs(piece.from, piece.to, nodes)) return false;
  SnapToBorders(nodes);
  auto curve = std::make_unique<VekSurSurTgResultCurve>(state_.pair, nodes, FindInits(pieces, nodes), kind);
  curve->SetTolerance(gap_);
  if (isPart) curve->IncrementCutCount();
  // FindInits returns at least two entries, so front and back exist and are distinct. An end
  // without an init gives -1.
  curve->SetIndexes(curve->GetInits().front().number, curve->GetInits().back().number);
  if (!curve->GetEdgeCurve(0)) return false;
  state_.curves.emplace_back(curve.release());
  return true;
}

// The inits that a curve passes, in its order. An end without one has no number.
std::vector<VekSurSurTgResultCurve::Init> TangentRun::FindInits(const std::vector<Piece>& pieces,
                                                                const std::vector<VekContactNode>& nodes) {
  struct Met {
    size_t piece;
    double station;
    VekSurSurTgResultCurve::Init init;
  };
  std::vector<Met> met;
  const auto make = [](int number, const double* x) {
    return VekSurSurTgResultCurve::Init{number, {x[0], x[1], x[2], x[3]}};
  };
  const double allowed = std::max({state_.inputTolerance, state_.qualityTolerance, pair_.resolution});
  for (size_t i = 0; i < state_.inits.size(); ++i) {
    VekSurSurTgInit& init = state_.inits[i];
    double given[4], x[4];
    state_.GetPlace(init, given);
    const VekMathPoint place = pair_.EvalPoint(given);
    // The first piece that passes an init gets it and the loop breaks, so an init at a joint is
    // not listed twice.
    for (size_t p = 0; p < pieces.size(); ++p) {
      const VekGuidePair& guides = pieces[p].line->GetGuides();
      const double near = allowed / guides.GetLength(), station = guides.FindStation(place);
      if (!(station >= pieces[p].from - near && station <= pieces[p].to + near)) continue;
      const double at = std::clamp(station, pieces[p].from, pieces[p].to);
      if (!pieces[p].line->Find(at, x) || pair_.EvalPoint(x).DistanceTo(place) > allowed) continue;
      met.push_back({p, at, make(static_cast<int>(i), x)});
      // Also changes the state: the init is marked as crossed as soon as it lies on a piece, even
      // if its direction cannot be judged afterwards.
      init.isCrossed = true;
      // Whether the intersection itself runs this way there.
      double tangents[4 * 3], ahead[4];
      int n = 0;
      pair_.system->EvalTangents(x, n, tangents);
      constexpr double kBackwards = -0.70710678118654752;
      // At the end of a piece from 0 to 1 a step forward would leave it, so the place at 0.9999 is
      // taken and the vector turned round by `sense`. `along` thus points forward either way.
      const double step = kBeside * (pieces[p].to - pieces[p].from), sense = at + step <= pieces[p].to ? 1 : -1;
      if (!pieces[p].line->Find(at + sense * step, ahead)) break;
      VekMathVector along = (pair_.EvalPoint(ahead) - pair_.EvalPoint(x)) * sense;
      along.Normalize();
      VekMathVector u, v;
      pair_.surface[0]->EvalFirstDeriv(pair_.CreateParam(0, x), u, v);
      init.isCrossedAlong = true;
      // The constant is the cosine of 135 degrees: one tangent that deviates further than that
      // from the curve clears the mark. With no tangents at the place it stays true.
      for (int k = 0; k < n; ++k) {
        VekMathVector tangent = u * tangents[4 * k] + v * tangents[4 * k + 1];
        tangent.Normalize();
        init.isCrossedAlong &= tangent * along >= kBackwards;
      }
      break;
    }
  }
  std::ranges::stable_sort(
      met, [](const Met& a, const Met& b) { return a.piece != b.piece ? a.piece < b.piece : a.station < b.station; });
  const auto isAt = [&](const Met& one, size_t piece, double station) {
    return one.piece == piece &&
           std::fabs(one.station - station) * pieces[piece].line->GetGuides().GetLength() <= allowed;
  };
  std::vector<VekSurSurTgResultCurve::Init> inits;
  if (met.empty() || !isAt(met.front(), 0, pieces.front().from)) inits.push_back(make(-1, nodes.front().x));
  for (const Met& one : met) inits.push_back(one.init);
  // A single init may be near both ends of a very short curve. It then counts as the start, and
  // the end gets an entry without a number, so that there are two.
  if (met.empty() || !isAt(met.back(), pieces.size() - 1, pieces.back().to) || inits.size() == 1)
    inits.push_back(make(-1, nodes.back().x));
  return inits;
}

}  // namespace

// Runs once: a second call, or one without a factory, is reported and leaves the results as they
// are. The return value is 0 in all cases, so callers have to look at the curves.
int VekIntersectionSurSurTg::RunOperator() {
  VekSurSurTgState& state = *state_;
  if (VekReportIf(state.hasRun || !GetFactory())) return 0;
  state.hasRun = true;
  VekRequireFinite(*this, "VekSurLimits", state.limits[0], state.limits[1]);
  VekRequireFinite(*this, "VekCrvLimits", state.guideLimits[0], state.guideLimits[1]);
  // Ends given as type 0 become inits before the validation, since the steps of the run look for
  // inits only.
  for (const int end : {0, 1})
    if (const auto& given = state.ends[end]; state.style == VekSurSurTgState::Ends && given.isSet && given.type == 0)
      state.inits.push_back({{given.onSurface[0], given.onSurface[1]}, static_cast<short>(end)});
  if (!ValidateInputs()) return 0;
  try {
    TangentRun run(state, *this, state.RequireGuides());
    if (state.RequireGuides().RunSideBySide() && run.FindOutPieces()) run.FindCurves();
    // Reached when the guides do not run side by side, when an init beyond lies at its end, or
    // when no curve was found. The crossing then replaces the guides in a fresh run, with its own
    // `out_`; it must live as long as that run, which keeps a reference to its guides.
    if (state.curves.empty())
      if (const std::optional<Piece> crossing = run.MarchBetweenEnds()) {
        TangentRun again(state, *this, *crossing->guides);
        if (again.FindOutPieces()) again.FindCurves();
      }
  } catch (...) {
    state.curves.clear();  // half an answer would look like a whole one
    throw;
  }
  return 0;
}
