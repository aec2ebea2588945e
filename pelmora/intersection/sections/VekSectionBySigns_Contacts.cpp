// Where the surface comes near the plane and leaves it again, and where lines end on others.

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <tuple>
#include <utility>

#include "VekBisect.h"
#include "VekHoldsBetween.h"
#include "VekLinesByPatch.h"
#include "VekMathInterruption.h"
#include "VekPlacesInSpace.h"
#include "VekSectionBySigns.h"
#include "VekValley.h"

namespace {

using Place = VekHeightPatches::Place;

using LinesByPatch = VekLinesByPatch;
using Foot = LinesByPatch::Foot;
using KnownLine = LinesByPatch::Line;

Foot FindFoot(const VekHeightPatches& heights, const KnownLine& line, const Place& x) {
  return LinesByPatch::FindFoot(heights, line, x);
}

// Whether nothing lies between a place and a contact but what typing adds: then it is a part of that, or of its shore.
// What leads to a border on which the contact doesn't end is another line.
bool IsBeside(const VekHeightPatches& heights, const KnownLine& line, const Foot& foot, const Place& x) {
  const Place &first = line.places.front(), &last = line.places.back(),
              &end = heights.GetLength(x, first) < heights.GetLength(x, last) ? first : last;
  const bool isAtEnd = heights.IsOnBorder(x) || foot.IsStart() || foot.IsEnd(line.places.size());
  return line.places.size() > 1 && (!isAtEnd || heights.IsOnBorder(end)) &&
         heights.KeepsWithin(heights.GetTyped(), x, isAtEnd ? end : foot.x);
}

}  // namespace

struct VekSectionBySigns::Known {
  explicit Known(const VekHeightPatches& heights) : contacts(heights), chains(heights), crossed(heights) {}
  LinesByPatch contacts, chains, crossed;  // the latter: floors between lines that cross, which are none
  bool hasChains = false;                  // else it isn't known yet which of them are shores
};

bool VekSectionBySigns::IsCreaseBetween(const Place& x, const Place& other) const {
  return std::ranges::any_of(std::array<size_t, 2>{0, 1}, [&](size_t d) {
    const auto next = std::ranges::lower_bound(creases_[d], std::min(x[d], other[d]));
    return next != creases_[d].end() && *next <= std::max(x[d], other[d]);
  });
}

// Whether a place on a floor belongs to a known contact, or lies farther on. All of it may keep off the plane.
bool VekSectionBySigns::IsOnContact(const Known& known, const Place& x) const {
  return known.contacts.HasNear(x, [&](const auto& line) {
    const Foot foot = FindFoot(heights_, line, x);
    if (foot.distance <= heights_.GetNarrow() || IsNothingBetween(x, foot.x, Eval(foot.x))) return true;
    const size_t count = line.places.size();
    const bool isStart = foot.IsStart();
    if (line.isPit || count == 1) return false;
    if (!isStart && !foot.IsEnd(count))  // where it was typed, its floor sways
      return hasBays_ && heights_.KeepsWithin(near_, x, foot.x);
    constexpr double kAhead = 0.9;  // a cosine
    const Place& last = line.places[isStart ? 0 : count - 1];
    const VekMathPoint& end = line.points[isStart ? 0 : count - 1];
    const VekMathVector way = end - line.points[isStart ? 1 : count - 2], on = heights_.EvalPoint(x) - end;
    return way * on >= kAhead * way.Norm() * on.Norm() && heights_.KeepsWithin(near_, x, foot.x) &&
           !IsCreaseBetween(x, last) && known.hasChains && !IsOnChain(known, last) &&
           !IsOnStretch(last);  // behind these, another one begins
  });
}

bool VekSectionBySigns::IsOnChain(const Known& known, const Place& x) const {
  return known.chains.HasNear(x, [&](const auto& line) {
    const Foot foot = FindFoot(heights_, line, x);
    return foot.distance <= heights_.GetNarrow() || IsNothingBetween(x, foot.x);
  });
}

bool VekSectionBySigns::IsKnown(const Known& known, const Place& x) const {
  if (IsOnContact(known, x) || IsOnChain(known, x)) return true;
  return std::ranges::any_of(std::array<size_t, 2>{0, 1}, [&](size_t d) {  // from the other side of a seam
    Place twin = x;
    twin[d] = x[d] < 0.5 * end_[d] ? end_[d] : 0;
    if (heights_.GetLength(x, twin) > heights_.GetNarrow()) return false;
    const auto isOff = [&](Place place) {
      const Place from = place;
      place[d] = twin[d];
      return heights_.GetLength(from, place) > heights_.GetNarrow();
    };
    const bool leadsOn = known.contacts.HasNear(twin, [&](const KnownLine& line) {  // its rest lies on this side
      const std::vector<Place>& places = line.places;
      return !line.isPit && std::ranges::any_of(places, isOff) &&
             std::min(heights_.GetLength(places[0], twin), heights_.GetLength(places.back(), twin)) <=
                 heights_.GetNarrow();
    });
    return (!leadsOn && IsOnContact(known, twin)) || IsOnChain(known, twin);
  });
}

// Ends a contact where it meets a line along which the surface passes the plane, or a level side: it may have gone on
// along that.
void VekSectionBySigns::EndAtOthers(const Known& known, size_t start, std::vector<Place>& places) {
  const auto findChain = [&](const Place& x) {  // the nearest place on one
    Foot nearest;
    known.chains.HasNear(x, [&](const auto& line) {
      if (const Foot foot = FindFoot(heights_, line, x); foot.distance < nearest.distance) nearest = foot;
      return false;
    });
    return nearest;
  };
  for (const Place& node : nodes_) {
    const Foot foot = FindFoot(
        heights_, KnownLine{{places.begin() + static_cast<long>(start) - 1, places.end()}}.Locate(heights_), node);
    const bool isAhead = foot.IsEnd(places.size() - start + 1) && foot.distance > heights_.GetNarrow();
    if (foot.IsStart() || isAhead || !heights_.KeepsWithin(heights_.GetTyped(), foot.x, node)) continue;
    places.resize(start + foot.chord), places.push_back(node);
    return;
  }
  for (size_t i = start; i < places.size(); ++i) {
    if (std::abs(Eval(places[i])) > heights_.GetHair() && GetWayToGround(places[i]) > heights_.GetNarrow()) continue;
    Place end, first;
    const bool isOnGround = FindEnd(places[i], end);
    if (isOnGround && i > 0 && GetWayToGround(places[i - 1], &first) < HUGE_VAL && VekHoldsBetween([&](double s) {
          const Place there = heights_.GetBetween(first, end, s);
          return IsOnStretch(there) || IsOnGround(there);
        }))
      end = first;  // it came there before
    if (!isOnGround) {
      Foot foot = findChain(places[i]);
      const auto isBehindCrease = [&](size_t d) {  // the contact reaches it first
        return std::ranges::any_of(creases_[d], [&, at = places[i][d]](double crease) {
          return at != crease && (at - crease) * (foot.x[d] - crease) <= 0;
        });
      };
      if (foot.distance == HUGE_VAL || isBehindCrease(0) || isBehindCrease(1) || !IsNothingBetween(places[i], foot.x))
        continue;
      // From nearby it is known better, as long as the place isn't past it.
      while (i + 1 < places.size()) {
        const Foot next = findChain(places[i + 1]);
        if (next.distance >= foot.distance ||
            heights_.GetLength(foot.x, next.x) > std::max(0.25 * next.distance, heights_.GetNarrow()))
          break;
        foot = next, ++i;
      }
      if (i + 1 == places.size() && foot.distance <= heights_.GetNarrow()) return;
      const Foot onFloor =
          FindFoot(heights_, KnownLine{places}.Locate(heights_), foot.x);  // that is known better than where both part
      if (onFloor.chord + 2 != places.size() || onFloor.share != 1) foot.x = onFloor.x;
      const Place corner{std::round(foot.x[0]), std::round(foot.x[1])};  // there it may turn
      const bool isThere =
          heights_.GetLength(foot.x, corner) <= resolution_ && findChain(corner).distance <= resolution_;
      end = isThere ? corner : foot.x;
      // Between its places a chain is only a guess, which may lie past a crease.
      const auto isOnPlane = [&](double share) {
        return std::abs(Eval(heights_.GetBetween(places[i], end, share))) <= heights_.GetHair();
      };
      if (!isOnPlane(1)) end = heights_.GetBetween(places[i], end, VekBisect<40>(0, 1, isOnPlane).inside);
    }
    places.resize(i + 1), places.back() = end;
    return;
  }
}

// Lines that cross, or meet in a corner, are no shores.
bool VekSectionBySigns::IsBetweenLinesThatCross(const std::vector<Place>& floor) const {
  const auto getDepth = [&](const Place& x) { return std::abs(Eval(x)); };
  const double miss = heights_.GetMiss(getDepth(*std::ranges::max_element(floor, {}, getDepth)));
  // From where they cross, the floor between them leads away on both hands, also if the surface turns there.
  const auto least = std::ranges::min_element(floor, {}, getDepth);
  if (getDepth(*least) <= miss && std::ranges::is_sorted(least, floor.end(), {}, getDepth) &&
      std::ranges::is_sorted(std::reverse_iterator(least), floor.rend(), {}, getDepth))
    return true;
  LinesByPatch floors(heights_);
  floors.Add(floor);
  return std::ranges::any_of(saddles_, [&](const Place& x) {
    return getDepth(x) <= miss && floors.HasNear(x, [&](const KnownLine& line) {
      return heights_.KeepsWithin(heights_.GetTyped(), x, FindFoot(heights_, line, x).x);
    });
  });
}

void VekSectionBySigns::FindContact(const Cell& cell, Known& known) {
  VekMathInterruption::Check();
  const Place &low = cell.low, &high = cell.high;
  const bool isFromTouch = low == high && cell.bend == 0 && !cell.before;
  const bool isHidden = low == high && cell.bend != 0;  // the deepest place of a part that cannot be seen
  // From a border itself, ways along it lead out of the surface. In a tip there are none.
  constexpr double kInside = 1e-4, kBesideTip = 0.05;  // in pieces
  Place x, along, across;
  for (const double inside : {kInside, kBesideTip}) {
    for (const size_t d : {0, 1}) x[d] = std::clamp(0.5 * (low[d] + high[d]), inside, end_[d] - inside);
    if (heights_.GetSteps(low, {1, 0}, along, across)) break;
  }
  const auto passesWithin = [&](double cells) {  // of the middle
    return [&, cells](const KnownLine& line) {
      const Place foot = FindFoot(heights_, line, x).x;
      return std::abs(foot[0] - x[0]) <= cells * (high[0] - low[0]) &&
             std::abs(foot[1] - x[1]) <= cells * (high[1] - low[1]) && !IsCreaseBetween(x, foot);
    };
  };
  const auto isWithin = [&](double distance) {
    return [&, distance](const KnownLine& line) { return FindFoot(heights_, line, x).distance <= distance; };
  };
  const auto isCrossed = [&] {  // in the end, a contact stands for a hidden part there
    return !(isHidden && known.hasChains) && known.crossed.HasNear(x, isWithin(heights_.GetNarrow()));
  };
  const auto isThere = [&](const Stretch& stretch) {
    const size_t f = static_cast<size_t>(stretch.fixed);
    return low[f] <= stretch.line && stretch.line <= high[f] && low[1 - f] <= stretch.high &&
           stretch.low <= high[1 - f];
  };
  const bool isOnLine = low[0] == high[0] || low[1] == high[1];
  if (IsOnGround(low) || IsOnGround(high) || IsOnGround({low[0], high[1]}) || IsOnGround({high[0], low[1]}) ||
      std::ranges::any_of(stretches_, isThere) || known.contacts.HasNear(x, passesWithin(1)) ||
      known.chains.HasNear(x, passesWithin(0.49)) || (isOnLine && (IsKnown(known, x) || isCrossed())))
    return;
  const bool areHidden = isHidden || chains_.empty();  // both shores: else they would be lines
  VekValley valley(
      heights_, resolution_, near_, [this](const Place& place) { return IsOnGround(place); }, creases_,
      areHidden || hasBays_);
  constexpr double kStrip = 0.5;  // beside ground in the plane, the surface parts from it slowly
  const bool hasFloor = valley.Begin(x, {0.5 * (high[0] - low[0]), 0.5 * (high[1] - low[1])});
  if (isHidden && !hasFloor) {  // on a seam it may have none
    known.contacts.Add({low}), lines_.push_back({Touch, false, {low}});
    return;
  }
  if (!hasFloor || IsKnown(known, x) || IsOnStretch(x) || valley.GetWidth() > kStrip * GetWayToGround(x)) return;
  if (cell.before && known.chains.HasNear(x, isWithin(valley.GetReach()))) return;  // behind that it is another one
  // Where it has passed the plane there are lines around, unless they were hidden.
  const auto hasPassed = [&] { return !areHidden && valley.GetHeight(x) < -heights_.GetLeast(); };
  if (hasPassed() || isCrossed()) return;
  VekValley::Contact contact = valley.Follow(x);
  // It may run along a crease beside it, and what was typed may have led away from the plane before.
  if (contact.isLine && std::ranges::count(contact.places, x) == 0) {
    x = contact.places[contact.places.size() / 2];
    if (IsKnown(known, x)) return;
  }
  if (!known.hasChains && contact.isLine && IsBetweenLinesThatCross(contact.places)) {
    if (!heights_.IsFreeForm()) known.crossed.Add(contact.floor);  // one that was typed may show from elsewhere
    return;
  }
  // Where it runs into a known one it ends: at the end of that, unless it comes from aside. A closed one does so to
  // both sides.
  Place met{}, foot{};
  VekMathVector course;  // the known one, there
  bool hasMet = false;
  const auto isMet = [&](const Place& place) {
    return known.contacts.HasNear(place, [&](const KnownLine& line) {
      if (line.isPit) return false;
      const Foot near = FindFoot(heights_, line, place);
      if (near.distance > heights_.GetNarrow() && !(hasBays_ && IsBeside(heights_, line, near, place))) return false;
      const Place &a = line.places.front(), &b = line.places.back();
      met = GetTwin(heights_.GetLength(place, a) < heights_.GetLength(place, b) ? a : b, place);
      foot = GetTwin(near.x, place);
      if (line.places.size() > 1) course = line.points[near.chord + 1] - line.points[near.chord];
      return true;
    });
  };
  if (const auto there = contact.isClosed ? std::ranges::find_if(contact.places, isMet) : contact.places.end();
      there != contact.places.end()) {
    std::rotate(contact.places.begin(), there, contact.places.end() - 1);
    contact.places.back() = contact.places.front(), contact.isClosed = false;
  }
  for (int end = 0; end < 2 && contact.isLine && !contact.isClosed; ++end) {
    std::reverse(contact.places.begin(), contact.places.end());
    const auto start = std::ranges::find(contact.places, x);
    if (const auto there = std::find_if(start, contact.places.end(), isMet); there != contact.places.end()) {
      constexpr double kAside = 0.5;  // a cosine
      const VekMathVector way = heights_.EvalPoint(*there) - heights_.EvalPoint(there == start ? *there : there[-1]);
      *there = std::abs(way * course) < kAside * way.Norm() * course.Norm() ? foot : met;
      contact.places.erase(there + 1, contact.places.end()), hasMet = hasBays_;
    }
    EndAtOthers(known,
                start == contact.places.end() ? contact.places.size() / 2
                                              : static_cast<size_t>(start - contact.places.begin()) + 1,
                contact.places);
  }
  if (cell.before && contact.isLine) {  // both parts end in the same place
    const auto getWay = [&](const Place& end) { return heights_.GetLength(end, *cell.before); };
    Place &a = contact.places.front(), &b = contact.places.back(), &start = getWay(a) < getWay(b) ? a : b;
    if (heights_.KeepsWithin(heights_.GetHair(), start, *cell.before)) start = *cell.before;
  }
  double length = 0;
  for (size_t i = 1; i < contact.places.size(); ++i)
    length += heights_.GetLength(contact.places[i - 1], contact.places[i]);
  const Place &first = contact.places.front(), &last = contact.places.back();
  constexpr double kBeside = 1e-6;  // of a piece
  const auto isEnd = [&](const Place& x) {
    return std::min({x[0], x[1], end_[0] - x[0], end_[1] - x[1]}) < kBeside || GetWayToGround(x) <= resolution_ ||
           std::ranges::count(nodes_, x) > 0;
  };
  const bool isAcross = isEnd(first) && isEnd(last);
  // Whether it lies in the plane up to a line that it meets, instead of leading there slowly. Its end on that is known
  // less well.
  const bool meetsLine = contact.isLine && (IsOnChain(known, first) || IsOnChain(known, last));
  const auto isLevelUpTo = [&](const Place& end, const Place& other) {
    return !IsOnChain(known, end) || std::ranges::all_of(contact.places, [&](const Place& place) {
      const bool isAtEnd = &place == &first || &place == &last;
      return heights_.GetLength(place, other) < heights_.GetLength(place, end) ||
             std::abs(Eval(place)) <= std::max(heights_.GetTyped(), isAtEnd ? heights_.GetHair() : 0);
    });
  };
  const bool isCut = hasMet || (meetsLine && isLevelUpTo(first, last) && isLevelUpTo(last, first));
  // Flat ground beside other lines is no line of its own, nor a place.
  constexpr double kSlim = 6, kMostOfIt = 0.3;
  if (contact.isLine && !isAcross && !cell.before &&
      length < std::min(kSlim * valley.GetWidth(), kMostOfIt * GetSize())) {
    contact = {false, false, {x}, hasBays_ ? std::vector{x} : contact.floor};
    const auto isBeside = isWithin(valley.GetWidth());
    if (known.chains.HasNear(x, isBeside) || known.contacts.HasNear(x, isBeside) ||
        GetWayToGround(x) <= 2 * valley.GetWidth())
      return known.contacts.Add(contact.places);
  }
  const auto isSame = [&](const Line& line) {  // its rest leads back
    const auto isAt = [&](const Place& a, const Place& b) { return heights_.GetLength(a, b) <= heights_.GetNarrow(); };
    return line.kind == Contact && ((isAt(line.places.front(), first) && isAt(line.places.back(), last)) ||
                                    (isAt(line.places.front(), last) && isAt(line.places.back(), first)));
  };
  if (cell.before && std::ranges::any_of(lines_, isSame)) return;
  known.contacts.Add(contact.isLine ? contact.places : contact.floor, !contact.isLine);
  x = contact.places[0];
  const bool isSlow = !isCut && (isFromTouch ? !isAcross || !contact.isWhole : meetsLine && heights_.IsExact());
  if ((!contact.isLine && hasPassed()) || isSlow) return;
  for (int end = 0; end < 2 && contact.isLine && !contact.isClosed; ++end) {
    GoOnAlongSide(known, contact.places);
    std::reverse(contact.places.begin(), contact.places.end());
  }
  // At a pole the surface leaves the plane slowly by its parameters alone.
  if (contact.isLine || (std::abs(Eval(x)) <= near_ && !known.chains.HasNear(x, isWithin(2 * resolution_))))
    lines_.push_back({contact.isLine ? Contact : Touch, contact.isClosed, contact.places});
  for (int end = 0; end < 2 && contact.isLine; ++end) {
    GoOnBehindChain(known, contact.places);
    std::reverse(contact.places.begin(), contact.places.end());
  }
}

// A contact and the level sides and contacts that lead on from its end are one line.
void VekSectionBySigns::GoOnAlongSide(const Known& known, std::vector<Place>& places) {
  for (;;) {
    const Place end = places.back();
    const auto isLimit = [&](size_t d) {
      return !heights_.IsClosed(static_cast<int>(d)) && (end[d] == 0 || end[d] == end_[d]);
    };
    const auto leadsOn = [&](const Line& line) {
      return (line.kind == Border || line.kind == Contact) && !line.isClosed &&
             (line.places.front() == end || line.places.back() == end);
    };
    const auto next = std::ranges::find_if(lines_, leadsOn);
    if (next == lines_.end() || isLimit(0) || isLimit(1) || IsOnChain(known, end) || IsCreaseBetween(end, end)) return;
    if (next->places.front() != end) std::ranges::reverse(next->places);
    places.insert(places.end(), next->places.begin() + 1, next->places.end());
    lines_.erase(next);
  }
}

// Where a line crosses a contact, the rest of that leads on from there towards the next crease, or the border.
void VekSectionBySigns::GoOnBehindChain(Known& known, const std::vector<Place>& places) {
  const Place end = places.back(), last = places[places.size() - 2];
  if (heights_.IsOnBorder(end) || (known.hasChains && !IsOnChain(known, end))) return;
  const auto getNext = [&](size_t d) {
    const std::vector<double>& creases = creases_[d];
    const bool isUp = end[d] > last[d];
    const auto at = isUp ? std::ranges::upper_bound(creases, end[d]) : std::ranges::lower_bound(creases, end[d]);
    if (isUp) return at == creases.end() ? end_[d] : *at;
    return at == creases.begin() ? 0 : at[-1];
  };
  double way = HUGE_VAL;
  for (const size_t d : {0, 1})
    if (end[d] != last[d]) way = std::min(way, (getNext(d) - end[d]) / (end[d] - last[d]));
  if (way == HUGE_VAL) return;
  std::vector<double> shares = {0.5, 1};
  if (heights_.GetCutter().GetKind() == VekCuttingSurface::Flat) shares.insert(shares.begin(), {0.01, 0.1});  // typed
  for (const double share : shares) {
    const Place x{end[0] + share * way * (end[0] - last[0]), end[1] + share * way * (end[1] - last[1])};
    if (heights_.KeepsWithin(near_, end, x)) FindContact({x, x, 0, end}, known);
  }
}

// What runs beside a contact that was typed is its shore. So a line ends where it comes there, and goes on from the
// same place on the other side. Between two shores that are told, the contact is none.
void VekSectionBySigns::LeaveOutShores() {
  LinesByPatch contacts(heights_);
  std::vector<Line> wholes;
  for (const Line& line : lines_)
    if (line.kind == Contact) contacts.Add(line.places), wholes.push_back(line);
  std::erase_if(lines_, [](const Line& line) { return line.kind == Contact; });
  struct End {  // of a line, on a contact
    size_t contact;
    Foot foot;
    Place last;    // of the line before
    size_t chain;  // of which this is an end
    bool isBack;
  };
  std::vector<End> ends;
  const auto findShore = [&](const Place& x) {
    std::optional<End> end;
    contacts.HasNear(x, [&](const KnownLine& line) {
      const Foot foot = FindFoot(heights_, line, x);
      if ((!end || foot.distance < end->foot.distance) && IsBeside(heights_, line, foot, x))
        end = {line.rank, foot, x, 0, false};
      return false;
    });
    return end;
  };
  const auto isOnShore = [&](const Place& x) { return findShore(x).has_value(); };
  std::erase_if(saddles_, isOnShore);
  std::vector<Chain> kept;
  for (Chain& chain : chains_) {
    std::vector<Place>&places = chain.places, part;
    if (const auto start = std::ranges::find_if(places, isOnShore); chain.isClosed && start != places.end())
      std::rotate(places.begin(), start, places.end() - 1), places.back() = places.front(), chain.isClosed = false;
    for (size_t i = 0; i < places.size(); ++i) {
      const bool isShore = isOnShore(places[i]), wasShore = i > 0 ? part.empty() : isShore;
      if (isShore != wasShore) {
        const auto find = [&](double share) {
          if (share == 0 || share == 1) return places[share == 0 ? i - 1 : i];  // of these it is known
          Place x;
          heights_.FindOnLine(places[i - 1], places[i], share, 0.5 * heights_.GetLength(places[i - 1], places[i]), x);
          return x;
        };
        const auto [last, next] = VekBisect<20>(0, 1, [&](double share) { return isOnShore(find(share)) == wasShore; });
        ends.push_back(*findShore(find(wasShore ? last : next)));
        ends.back().chain = kept.size(), ends.back().isBack = isShore;
        part.insert(part.end(), 2, ends.back().last);  // one of them moves to the contact
      }
      if (!isShore) part.push_back(places[i]);
      if (!part.empty() && (isShore || i + 1 == places.size()))
        kept.push_back({std::exchange(part, {}), chain.isClosed});
    }
  }
  chains_ = std::move(kept);
  std::ranges::sort(ends, {}, [](const End& end) { return std::tuple(end.contact, end.foot.chord, end.foot.share); });
  struct Cut {  // of a contact
    Foot foot;
    double width = 0;
    std::array<size_t, 2> chains = {};
  };
  auto next = ends.begin();
  for (size_t i = 0; i < wholes.size(); ++i) {
    const std::vector<Place>& places = wholes[i].places;
    const bool isClosed = wholes[i].isClosed;
    const size_t first = lines_.size();
    std::vector<Cut> cuts = {{{0, 0, 0, places.front()}}};
    while (next != ends.end() && next->contact == i) {
      const auto other = next + 1 != ends.end() && next[1].contact == i ? next + 1 : next;
      const Foot foot =
          FindFoot(heights_, KnownLine{places}.Locate(heights_), heights_.GetBetween(next->foot.x, other->foot.x, 0.5));
      const auto [low, high] = std::minmax(next->chain, other->chain);
      cuts.push_back({foot, heights_.GetLength(next->last, other->last), {low, high}}), nodes_.push_back(foot.x);
      for (const End& end : {*next, *other})
        (end.isBack ? chains_[end.chain].places.back() : chains_[end.chain].places.front()) = foot.x;
      next = other + 1;
    }
    // Between their ends, two shores may come to the contact in another order than before.
    std::ranges::stable_sort(cuts, {}, [](const Cut& cut) { return std::pair(cut.foot.chord, cut.foot.share); });
    cuts.push_back({{places.size() - 2, 1, 0, places.back()}});
    if (cuts.size() == 2) {
      lines_.push_back(wholes[i]);
      continue;
    }
    for (size_t k = 1; k < cuts.size(); ++k) {
      const Cut &from = cuts[k - 1], &to = cuts[k];
      const bool isLoose = !isClosed && ((k == 1 && !heights_.IsOnBorder(places.front())) ||
                                         (k + 1 == cuts.size() && !heights_.IsOnBorder(places.back())));
      if ((isLoose && heights_.GetLength(from.foot.x, to.foot.x) <= from.width + to.width) ||
          (from.chains == to.chains && from.chains[0] != from.chains[1]))
        continue;
      std::vector<Place> part = {from.foot.x};
      part.insert(part.end(), places.begin() + static_cast<long>(from.foot.chord) + 1,
                  places.begin() + static_cast<long>(to.foot.chord) + 1);
      part.push_back(to.foot.x), lines_.push_back({Contact, false, std::move(part)});
    }
    if (!isClosed) continue;  // else it begins anywhere
    std::vector<Place>& start = lines_[first].places;
    start.insert(start.begin(), lines_.back().places.begin(), lines_.back().places.end() - 1), lines_.pop_back();
  }
}

void VekSectionBySigns::FindContacts(const std::vector<Place>& dips, const std::vector<VekSectionLines::Bay>& bays) {
  // First those that are hidden, as the others don't count where the surface has passed the plane. Then by bend: where
  // valleys are narrow, their floors are known best.
  for (const Place& dip : dips) valleys_.push_back({dip, dip, HUGE_VAL});
  // What rises slowly from a border may keep near the plane all the way to another one. From a pole all ways do.
  Place along, across;
  for (const Line& line : lines_)
    if (const Place& x = line.places[0];
        line.kind == Touch && heights_.GetSteps(x, {1, 0}, along, across) &&
        std::ranges::none_of(valleys_, [&](const Cell& cell) { return cell.low == x && cell.high == x; }))
      valleys_.push_back({x, x});  // both borders tell a corner
  if (valleys_.empty() && bays.empty()) return;
  std::ranges::stable_sort(valleys_, std::greater(), &Cell::bend);
  Known known(heights_);
  if (!bays.empty()) {
    const auto count = static_cast<long>(lines_.size());
    for (const Place& x : dips) FindContact({x, x, HUGE_VAL}, known);
    for (const auto& [width, x] : bays) FindContact({x, x, HUGE_VAL}, known);
    const auto isTouch = [](const Line& line) { return line.kind == Touch; };  // there may be a line beside it
    lines_.erase(std::remove_if(lines_.begin() + count, lines_.end(), isTouch), lines_.end());
    LeaveOutShores();
  }
  known.contacts.Clear(), known.crossed.Clear(), known.hasChains = true;
  if (hasBays_)
    for (const Line& line : lines_)
      if (line.kind == Contact) known.contacts.Add(line.places);
  for (const Chain& chain : chains_) known.chains.Add(chain.places);
  for (const Cell& cell : valleys_) FindContact(cell, known);
  EndContactsAtCrossings(known);
}

// A contact that leads to where lines cross ends there: between them the surface parts from the plane slowly.
void VekSectionBySigns::EndContactsAtCrossings(const Known& known) {
  VekPlacesInSpace crossings;
  for (const Place& x : saddles_) crossings.Add(heights_.EvalPoint(x));
  const auto isPassed = [&](const Place& x) {  // by a line
    return known.chains.HasNear(x, [&](const KnownLine& chain) {
      const Foot foot = FindFoot(heights_, chain, x);
      const bool isEnd = foot.IsStart() || foot.IsEnd(chain.places.size());
      return (!isEnd || chain.places.front() == chain.places.back()) &&
             heights_.KeepsWithin(heights_.GetHair(), x, foot.x);
    });
  };
  for (Line& line : lines_)
    for (int end = 0; end < 2 && line.kind == Contact && !line.isClosed; ++end) {
      constexpr double kMostOfIt = 0.25;
      std::vector<Place>& places = line.places;
      double least = kMostOfIt * heights_.GetLength(places.front(), places.back());
      std::optional<Place> crossing;
      crossings.VisitNear(heights_.EvalPoint(places.back()), least, [&](size_t i) {
        const Place x = GetTwin(saddles_[i], places.back());
        const double away = heights_.GetLength(places.back(), x);
        if (away <= least && heights_.KeepsWithin(heights_.GetTyped(), places.back(), x) &&
            FindFoot(heights_, KnownLine{places}.Locate(heights_), x).distance <= heights_.GetNarrow() && isPassed(x))
          crossing = x, least = away;
      });
      const auto isPast = [&](const Place& x, const Place& before) {
        const VekMathPoint at = heights_.EvalPoint(x);
        return (heights_.EvalPoint(*crossing) - at) * (at - heights_.EvalPoint(before)) <= 0;
      };
      if (crossing) {
        places.pop_back();
        while (places.size() > 1 && isPast(places.back(), places[places.size() - 2])) places.pop_back();
        places.push_back(*crossing);
      }
      std::reverse(places.begin(), places.end());
    }
}

// Whether all around two places is level, as far as they are apart. Along a line that leads from one to the
// other the distance is 0, too.
bool VekSectionBySigns::IsNothingBetween(const Place& x, const Place& other, double level) const {
  const double length = heights_.GetLength(x, other);
  if (length <= heights_.GetNarrow()) return true;
  Place along, across;
  if (!heights_.GetSteps(x, heights_.GetWay(x, other, x), along, across)) return false;
  for (const double s : {0., -0.93, -0.41, 0.37, 0.89})  // an egg box has tops at even shares
    for (const double t : {0.07, 0.31, 0.53}) {
      Place there = heights_.GoOn(x, {t * along[0] + s * across[0], t * along[1] + s * across[1]}, length);
      for (const size_t d : {0, 1}) there[d] = std::clamp(there[d], 0., end_[d]);  // on a slim surface at its border
      if (std::abs(Eval(there) - level) > heights_.GetLevel()) return false;
    }
  return true;
}

// Leaves out single places beside other lines, beside ground and beside each other.
void VekSectionBySigns::CleanTouches() {
  if (std::ranges::count(lines_, Touch, &Line::kind) == 0) return;
  std::vector<Line> touches;
  LinesByPatch lines(heights_);
  VekPlacesInSpace ends;  // a pole is the end of lines with any longitude
  std::vector<VekMathPoint> known;
  const auto addEnd = [&](const Place& x) { known.push_back(heights_.EvalPoint(x)), ends.Add(known.back()); };
  for (const Line& line : lines_)
    line.kind == Touch ? touches.push_back(line)
                       : (lines.Add(line.places), addEnd(line.places.front()), addEnd(line.places.back()));
  std::erase_if(lines_, [](const Line& line) { return line.kind == Touch; });
  // Flat surfaces keep within the resolution over a wide spot: that has one place, the nearest one.
  std::ranges::stable_sort(touches, {}, [&](const Line& touch) { return std::abs(Eval(touch.places[0])); });
  const auto keepsNear = [&](const Place& x, const Place& other) {
    // What lies in the plane itself is a place of its own where the surface leaves it on the way.
    const double level = heights_.GetLevel();
    const double most = std::abs(Eval(x)) > level ? near_ : std::min(std::max(std::abs(Eval(other)), level), near_);
    return heights_.KeepsWithin(most, x, other);
  };
  const auto isKnown = [&](const Place& x) {
    Place foot;
    const auto isBeside = [&](const auto& line) {
      const Foot near = FindFoot(heights_, line, x);
      return near.distance <= heights_.GetNarrow() || keepsNear(x, near.x);
    };
    return lines.HasNear(x, isBeside, true) || (GetWayToGround(x, &foot) < HUGE_VAL && keepsNear(x, foot));
  };
  std::vector<Place> borders;  // the other side of a seam, and a pole with any longitude
  VekPlacesInSpace onBorders;
  for (const size_t d : {0, 1})
    for (const double end : {0., end_[d]})
      for (double at = 0.5; at < end_[1 - d]; ++at) {
        borders.push_back(VekHeightPatches::OnLine(static_cast<int>(d), end, at));
        onBorders.Add(heights_.EvalPoint(borders.back()));
      }
  for (Line& touch : touches) {
    const Place x = touch.places[0];
    const VekMathPoint place = heights_.EvalPoint(x);
    bool isDouble = isKnown(x);
    ends.VisitNear(place, heights_.GetNarrow(),
                   [&](size_t i) { isDouble = isDouble || place.DistanceTo(known[i]) <= heights_.GetNarrow(); });
    const auto isSame = [&](const KnownLine& line) {  // a place behind the seam
      return line.places.size() == 1 && keepsNear(x, line.places[0]);
    };
    const auto isTwin = [&](const Place& twin) { return heights_.GetLength(x, twin) <= resolution_ && isKnown(twin); };
    for (const size_t d : {0, 1})
      for (const double end : {0., end_[d]}) {
        Place twin = x;
        twin[d] = end;
        isDouble = isDouble || isTwin(twin) || (heights_.IsClosed(static_cast<int>(d)) && lines.HasNear(twin, isSame));
      }
    onBorders.VisitNear(place, resolution_, [&](size_t i) { isDouble = isDouble || isTwin(borders[i]); });
    if (isDouble) continue;
    lines.Add(touch.places), addEnd(x), lines_.push_back(std::move(touch));
  }
}
