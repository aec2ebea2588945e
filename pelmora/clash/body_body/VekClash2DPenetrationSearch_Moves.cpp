// The search among all moves of the first body.

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "VekClash2DContext.h"
#include "VekClash2DPenetrationSearch.h"
#include "VekClash2DStretches.h"
#include "VekClash2DStrips.h"
#include "VekClash2DTouchCollector.h"
#include "VekClashBody.h"
#include "VekMathInterruption.h"

std::vector<VekClash2DPenetrationSearch::Way> VekClash2DPenetrationSearch::FindShortest(double longest, Rest rest,
                                                                                        bool looksNear) {
  const VekTolerance& tolerance = *bodies_[0]->GetContext().tolerance;
  rest_ = rest, looksNear_ = looksNear, shortest_ = longest, leastRefused_ = HUGE_VAL;
  witnesses_ = VekClash2DWitnesses(*bodies_[0], *bodies_[1]);
  lookedAt_ = askedInStrips_ = refutedInStrips_ = 0, squares_ = {}, seeds_ = {}, ownSeeds_.clear(), ways_.clear();
  if (SharesSeeds()) newOverlaps_->ForgetSeeds();
  for (const int k : {0, 1}) leaving_[k] = rest == Rest::MustLeave ? &bodies_[k]->GetOutline() : border_[k].get();
  if (exit_ && leastDepth_ > tolerance.Resolution() && leastDepth_ <= longest && LeavesBorder(exit_->move) &&
      (rest != Rest::MayGrow || !newOverlaps_->Has(exit_->move)))
    return {*exit_};
  // The deepest place may come to lie up to the resolution beside the way that it would have to go.
  least_ = std::sqrt(std::max(0.0, leastDepth_ * leastDepth_ - tolerance.SquareResolution()));
  if (rest == Rest::MustLeave) least_ = std::max(least_, GetLeastPastCores());
  for (extent_ = tolerance.Resolution(); extent_ < std::max(2 * least_, width_);) extent_ *= 2;  // to share squares
  squares_.emplace(VekMathVector2D(0, 0), extent_, least_);
  Search();
  KeepUpTo(shortest_ + tolerance.Epsg());
  return ways_;
}

void VekClash2DPenetrationSearch::KeepUpTo(double longest) {
  std::erase_if(ways_, [&](const Way& one) { return one.move.Norm() > longest; });
}

void VekClash2DPenetrationSearch::Search() {
  while (true) {
    VekMathInterruption::Check();
    if (SharesSeeds() && newOverlaps_->IsWorkDone()) return;
    const double most = GetMost(), next = squares_.empty() ? HUGE_VAL : squares_.top().least;
    if (!seeds_.empty() && seeds_.top().least <= (1 + kGain) * std::min(next, extent_)) {
      Seed& seed = *seeds_.top().seed;
      if (seed.least > most) return;
      seeds_.pop();
      Test(seed);
    } else if (next > extent_ && extent_ <= most) {
      Widen();
    } else if (squares_.empty()) {
      return;
    } else {
      const Square square = squares_.top();
      squares_.pop();
      if (square.least <= most) LookAt(square);
    }
  }
}

// Gears have thousands of ways out that are equally long. After so many, others count when they are clearly shorter.
double VekClash2DPenetrationSearch::GetMost() const {
  constexpr size_t kMany = 32;
  return ways_.size() >= kMany ? (1 - kGain) * shortest_
                               : shortest_ + (ways_.empty() ? 0 : bodies_[0]->GetContext().tolerance->Resolution());
}

// Adds the squares around those that there were so far.
void VekClash2DPenetrationSearch::Widen() {
  for (const int x : {-3, -1, 1, 3})
    for (const int y : {-3, -1, 1, 3})
      if (std::abs(x) == 3 || std::abs(y) == 3)
        squares_.emplace(extent_ / 2 * VekMathVector2D(x, y), extent_ / 2, least_);
  extent_ *= 2;
}

// Whether places that refuted other moves, or have to go farthest, refute this one: they lie deeper in the other body
// after it.
bool VekClash2DPenetrationSearch::IsRefuted(const VekMathVector2D& move, double depth) {
  if (witnesses_.Refute(move, depth)) return true;
  for (const int k : {0, 1}) {
    const VekMathVector2D way = (k ? -1 : 1) * move;
    const VekMathPoint2D last = leaving_[k]->GetFarthest(-1 * way);
    if (bodies_[1 - k]->IsInMatter(last + way) && !bodies_[1 - k]->IsNearLoop(last + way, depth))
      return witnesses_.Hear(move, k, last);
  }
  return false;
}

// Whether each move of the square leaves a place in the other body that has to leave it.
bool VekClash2DPenetrationSearch::AreRefuted(const Square& square) {
  const double depth = square.GetRadius() + bodies_[0]->GetContext().GetReach();
  if (IsRefuted(square.middle, depth)) return true;
  for (const bool isBeside : {false, true})
    for (const int k : {0, 1}) {
      if (isBeside && rest_ != Rest::MustLeave) return false;  // another area may grow over the place
      const VekMathVector2D way = (k ? -1 : 1) * square.middle;
      const VekClashBody& other = *bodies_[1 - k];
      if (witnesses_.Hear(
              square.middle, k,
              isBeside ? leaving_[k]->FindBesideInside(way, other, depth) : leaving_[k]->FindInside(way, other, depth)))
        return true;
    }
  return false;
}

void VekClash2DPenetrationSearch::LookAt(const Square& square) {
  const double near = bodies_[0]->GetContext().tolerance->Epsg();
  if (std::hypot(std::fabs(square.middle[0]) + square.half, std::fabs(square.middle[1]) + square.half) < least_ - near)
    return;
  if (AreRefuted(square)) return;
  // Needles refute moves together that none of them refutes alone. They are asked once a search takes unusually long,
  // and seldom as long as they refute hardly any.
  constexpr size_t kFewSquares = 500, kSeldom = 8;
  if (rest_ == Rest::MustLeave && ++lookedAt_ > kFewSquares &&
      (kSeldom * refutedInStrips_ >= askedInStrips_ || lookedAt_ % kSeldom == 0)) {
    ++askedInStrips_;
    if (VekClash2DStrips(square.middle, square.half).Refute(*bodies_[0], *bodies_[1])) {
      ++refutedInStrips_;
      return;
    }
  }
  VekClash2DSeeds& here = FindSeeds(square);
  if (here.areMany)
    for (const int x : {-1, 1})
      for (const int y : {-1, 1}) {
        Square part(square.middle + square.half / 2 * VekMathVector2D(x, y), square.half / 2, least_);
        // Cut down at once to a way out: else all shorter moves of other directions would be ruled out first.
        if (rest_ == Rest::MustLeave && part.half < kGain * square.least) part.band = square.band;
        squares_.push(part);
      }
  for (Seed& seed : here.all)
    if (!seed.isRefuted && seed.least <= GetMost() && seed.least >= least_ - 2 * seed.slack - near)
      seeds_.push({rest_ == Rest::MustLeave ? seed.least + seed.slack : seed.least, &seed});
  if (rest_ != Rest::MustLeave) return;
  // Between gears there are millions, and each one is soon refuted. What is probably the shortest comes first.
  for (; !seeds_.empty(); seeds_.pop())
    if (seeds_.top().seed->least <= GetMost()) Test(*seeds_.top().seed);
  ownSeeds_.clear();
}

// Returns false when many places touch after moves from the square.
bool VekClash2DPenetrationSearch::CollectFew(const Square& square, VekClash2DSeeds& seeds) const {
  constexpr size_t kFew = 32;  // to compare more with each other costs more than to cut the square
  seeds.areMany =
      !Collect(square, kFew, false, seeds.touches) && square.half > bodies_[0]->GetContext().tolerance->Epsg();
  if (seeds.areMany) seeds.touches.clear();
  return !seeds.areMany;
}

VekClash2DSeeds& VekClash2DPenetrationSearch::FindSeeds(const Square& square) {
  constexpr size_t kOfSquare = 30;  // moves that take as long
  if (!SharesSeeds()) {
    VekClash2DSeeds& own = ownSeeds_.emplace_back();
    if (CollectFew(square, own)) own.Find(square.middle, square.half, least_, GetMost(), crossesFlatly_);
    return own;
  }
  VekClash2DSeeds& shared = newOverlaps_->GetSeeds({square.middle[0], square.middle[1], square.half});
  if (std::exchange(shared.isKnown, true)) return shared;
  newOverlaps_->AddWork(kOfSquare);
  if (CollectFew(square, shared)) shared.Find(square.middle, square.half, 0, HUGE_VAL, false);
  return shared;
}

// Which places come to touch an edge after moves from a square. Returns false when there are more than `most`.
// `isEach`: else one is taken of those that do so after the same moves.
bool VekClash2DPenetrationSearch::Collect(const Square& square, size_t most, bool isEach,
                                          std::vector<Touch>& touches) const {
  VekClash2DTouchCollector collector(*bodies_[0]->GetContext().tolerance, square.middle, square.half, isEach, touches);
  // A long edge may touch in thousands of places beside the region.
  VekMathBox within = borderBoxes_[1];
  VekMathPoint ends[2];
  borderBoxes_[0].GetLow(ends[0]), borderBoxes_[0].GetHigh(ends[1]);
  for (const VekMathPoint& end : ends)
    within.AddInside(VekMathPoint(end[0] + square.middle[0], end[1] + square.middle[1], 0));
  const auto mayTouch = [&](const VekMathBox& a, const VekMathBox& b) {
    return collector.MayTouch(a, b, looksNear_ ? &within : nullptr);
  };
  using Part = VekClashBody::Part;
  const std::vector<Part>&first = bodies_[0]->GetParts(), &second = bodies_[1]->GetParts();
  const VekBoxTree &firstBoxes = bodies_[0]->GetPartBoxes(), &secondBoxes = bodies_[1]->GetPartBoxes();
  const auto addBoth = [&](size_t i, size_t k) {
    collector.AddBoth(first[i], second[k]);
    return touches.size() <= most;
  };
  // Common areas may end on an edge. Where edges run together, the ends of both tell where an area is left.
  const auto visitPlaces = [&](const VekClash2DNewOverlaps::Places& ofFirst,
                               const VekClash2DNewOverlaps::Places& ofSecond) {
    if (looksNear_)
      VekBoxTree::VisitPairsWhere(*ofFirst.boxes, *ofSecond.boxes, mayTouch, [&](int i, int k) {
        const VekClash2DNewOverlaps::Edge &one = ofFirst.all[size_t(i)], &other = ofSecond.all[size_t(k)];
        const VekMathVector2D move = other.edge->EvalPoint2D(other.low) - one.edge->EvalPoint2D(one.low);
        const Touch touch{one.edge,    other.edge, one.low, one.low, 1, {one.low, one.low}, {other.low, other.low},
                          {move, move}};
        if (touch.IsExact()) touches.push_back(touch);
        return touches.size() <= most;
      });
    const auto addEnd = [&](const VekClash2DNewOverlaps::Edge& one, const Part& part) {
      collector.AddPlace(*one.edge, one.low, one.edge->EvalPoint2D(one.low), part, one.body == 0 ? 1 : -1);
      return touches.size() <= most;
    };
    return VekBoxTree::VisitPairsWhere(
               *ofFirst.boxes, secondBoxes, mayTouch,
               [&](int i, int k) { return addEnd(ofFirst.all[size_t(i)], second[size_t(k)]); }) &&
           VekBoxTree::VisitPairsWhere(firstBoxes, *ofSecond.boxes, mayTouch,
                                       [&](int i, int k) { return addEnd(ofSecond.all[size_t(k)], first[size_t(i)]); });
  };
  if (!looksNear_)
    return (rest_ == Rest::MustLeave || visitPlaces(newOverlaps_->GetEnds(0), newOverlaps_->GetEnds(1))) &&
           VekBoxTree::VisitPairsWhere(firstBoxes, secondBoxes, mayTouch,
                                       [&](int i, int k) { return addBoth(size_t(i), size_t(k)); });
  return visitPlaces(ownPlaces_[0], ownPlaces_[1]) &&
         VekBoxTree::VisitPairsWhere(*ownBoxes_[0], secondBoxes, mayTouch,
                                     [&](int i, int k) { return addBoth(own_[0][size_t(i)], size_t(k)); }) &&
         VekBoxTree::VisitPairsWhere(firstBoxes, *ownBoxes_[1], mayTouch, [&](int i, int k) {
           return std::ranges::binary_search(own_[0], size_t(i)) || addBoth(size_t(i), own_[1][size_t(k)]);
         });
}

void VekClash2DPenetrationSearch::Test(Seed& seed) {
  const VekTolerance& tolerance = *bodies_[0]->GetContext().tolerance;
  const double near = tolerance.Epsg();
  if (seed.isRefuted) return;
  if (SharesSeeds()) newOverlaps_->AddWork(1);
  if (IsRefuted(seed.move, seed.slack + bodies_[0]->GetContext().GetReach())) return;
  if (!seed.settled)
    if (const std::optional<Way> way = seed.Settle()) seed.settled = std::make_unique<Way>(*way);
  seed.isRefuted = !seed.settled;
  if (seed.isRefuted) return;
  const Way& way = *seed.settled;
  const double length = way.move.Norm();
  const auto isSame = [&](const Way& other) { return (other.move - way.move).Norm() <= near; };
  // A side of the region may come to lie on the other outline while another area has grown beneath it. Then it is out a
  // hair farther on. What goes on behind a slit is no other area.
  const auto hasSlit = [](const VekClashBody* body) {
    return std::ranges::any_of(body->GetEdges(), [&](const auto& edge) { return body->GetAcrossSlit(*edge); });
  };
  const auto leavesBorder = [&] {
    constexpr double kHair = 4;  // times what is near
    return LeavesBorder(way.move) || (rest_ == Rest::MayGrow && std::ranges::none_of(bodies_, hasSlit) &&
                                      LeavesBorder((1 + kHair * near / length) * way.move));
  };
  if (length > GetMost() || length < least_ - near || length <= tolerance.Resolution() ||
      std::ranges::any_of(ways_, isSame) || !leavesBorder())
    return;
  if (rest_ == Rest::MayGrow && newOverlaps_->Has(way.move)) {
    leastRefused_ = std::min(leastRefused_, length);
    seed.isRefuted = true;
    return;
  }
  shortest_ = std::min(shortest_, length);
  ways_.push_back(way);
  KeepUpTo(shortest_ + tolerance.Resolution());
}

// Whether a move takes all that has to leave the other body out of it.
bool VekClash2DPenetrationSearch::LeavesBorder(const VekMathVector2D& move) {
  if (AreRefuted({move, 0})) return false;  // which is soon told
  return std::ranges::none_of(std::array{0, 1}, [&](int k) {
    return leaving_[k]->FindWhere(
        (k ? -1 : 1) * move, *bodies_[1 - k], newOverlaps_->GetLeastDepth(),
        [&](const auto& one) { return newOverlaps_->IsInside(k, *one.edge, one.low, one.high, move, false); });
  });
}

// What lies on the border of the region: parts of both outlines, with the corners there, and the ends of the pieces.
void VekClash2DPenetrationSearch::CollectOwn() {
  for (const int k : {0, 1}) {
    const VekClashBody& body = *bodies_[k];
    const std::vector<VekClashBody::Part>& parts = body.GetParts();
    std::vector<VekClash2DStretches::Stretch> border;
    std::vector<size_t>& own = own_[k];
    const auto add = [&](const VekClashEdge& edge, double low, double high) {
      for (auto i = std::ranges::lower_bound(parts, edge.GetIndex(), {},
                                             [](const auto& one) { return one.edge->GetIndex(); });
           i != parts.end() && i->edge == &edge; ++i) {
        const VekClashEdge::Mark* const ends = &edge.GetMarks()[i->mark];
        if (ends[0].t <= high && ends[1].t >= low) own.push_back(static_cast<size_t>(i - parts.begin()));
      }
    };
    for (const Piece& one : pieces_[k]) {
      border.push_back({one.edge, one.low, one.high});
      for (const VekClashEdge::Chord& chord : one.edge->GetChords(one.low, one.high)) {
        VekMathBox box;
        for (const VekMathPoint2D& end : chord.ends) box.AddInside(VekMathPoint(end[0], end[1], 0));
        box.Inflate(chord.beside);
        borderBoxes_[k].AddInside(box);
      }
      add(*one.edge, one.low, one.high);
      // The corner at its end belongs to the next edge.
      const VekClashEdge& next = *body.GetEdges()[size_t(one.edge->GetIndex() + 1) % body.GetEdges().size()];
      if (one.low <= one.edge->GetTo() && one.edge->GetTo() <= one.high) add(next, next.GetFrom(), next.GetFrom());
      for (const double t : {one.low, one.high}) ownPlaces_[k].all.push_back({k, one.edge, t, t});
    }
    std::ranges::sort(own);
    own.erase(std::ranges::unique(own).begin(), own.end());
    std::vector<VekMathBox> boxes;
    for (const size_t i : own) boxes.push_back(body.GetPartBoxes()[static_cast<int>(i)]);
    ownBoxes_[k] = std::make_unique<VekBoxTree>(boxes);
    ownPlaces_[k].Sort();
    border_[k] = std::make_unique<VekClash2DStretches>(border);
  }
}
