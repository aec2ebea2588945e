#include "VekSectionBySigns.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <utility>

#include "VekCrest.h"
#include "VekGrowth.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekPlacesInSpace.h"
#include "VekSurLimits.h"

using VekBernstein::kMostCoefficients;

// Of a short loop.
static VekHeightPatches::Place GetMiddle(const std::vector<VekHeightPatches::Place>& loop) {
  VekHeightPatches::Place sum{};
  for (size_t i = 1; i < loop.size(); ++i) sum[0] += loop[i][0], sum[1] += loop[i][1];
  return {sum[0] / static_cast<double>(loop.size() - 1), sum[1] / static_cast<double>(loop.size() - 1)};
}

VekSectionBySigns::VekSectionBySigns(const VekSurface& surface, const VekSurLimits& limits,
                                     const VekCuttingSurface& cutter, double resolution, bool cutsBorders,
                                     std::span<const VekCrease> creases)
    : heights_(surface, limits, cutter, resolution),
      resolution_(resolution),
      noise_(heights_.GetNoise()),
      patches_(heights_, resolution),
      near_(resolution - std::abs(heights_.GetLift())),
      end_{static_cast<double>(heights_.GetPieces(0).size()), static_cast<double>(heights_.GetPieces(1).size())} {
  if (end_[0] == 0 || end_[1] == 0) return;
  for (const VekCrease& crease : creases) {
    const auto& pieces = heights_.GetPieces(crease.k);
    for (size_t i = 1; i < pieces.size(); ++i)
      if (pieces[i].low == crease.value) creases_[crease.k].push_back(static_cast<double>(i));
  }
  FindStillPlaces();
  if (heights_.MayMissCrossings()) ShareSaddles();
  VekSectionLines section(heights_, patches_, resolution, cutsBorders, creases.empty(), saddles_);
  chains_ = std::move(section.GetChains()), hasBays_ = !section.GetBays().empty();
  saddles_.insert(saddles_.end(), section.GetMeetings().begin(), section.GetMeetings().end());
  if (heights_.ReachesTip()) EndAtTip();
  for (const Stretch& stretch : section.GetStretches()) AddStretch(stretch);
  for (const int fixed : {0, 1}) {
    for (const int line : {0, static_cast<int>(end_[static_cast<size_t>(fixed)])})
      FindTouchesOnBorder(fixed, line, false);
    for (const double line : creases_[fixed]) FindTouchesOnBorder(fixed, static_cast<int>(line), cutsBorders);
  }
  FindContacts(section.GetDips(), section.GetBays());
  if (heights_.ReachesTip()) LeaveOutOtherHalf();
  const auto isHalf = [&](const Place& x) {
    return heights_.IsOnBorder(x) || std::ranges::binary_search(creases_[0], x[0]) ||
           std::ranges::binary_search(creases_[1], x[1]);
  };
  std::vector<Place> ends;  // of contacts
  for (const Line& line : lines_)
    if (line.kind == Contact && !line.isClosed) ends.insert(ends.end(), {line.places.front(), line.places.back()});
  if (!cutsBorders)  // the older rule keeps lines whole that a contact meets
    std::erase_if(saddles_, [&](const Place& x) {
      return std::ranges::any_of(ends, [&](const Place& end) { return heights_.GetLength(x, end) <= resolution_; });
    });
  std::ranges::sort(ends);
  std::vector<Node> nodes;
  for (const Place& x : saddles_) nodes.push_back({x, std::ranges::equal_range(ends, x).size(), isHalf(x) ? 2u : 3u});
  for (const Place& x : ends)
    if (cutsBorders && std::ranges::count(saddles_, x) == 0) nodes.push_back({x, 1, 2});
  if (heights_.MayMissCrossings()) EndBorderLinesInSaddles();
  CutChains(nodes);
  const auto isPlace = [&](const std::vector<Place>& line) {  // as a whole
    const VekMathPoint start = heights_.EvalPoint(line[0]);
    for (size_t i = 1; i < line.size(); ++i)  // on a seam it may come back to the same one
      for (const Place& x : {line[i], VekLerp(line[i - 1], line[i], 0.5)})
        if (start.DistanceTo(heights_.EvalPoint(x)) > resolution_) return false;
    return true;
  };
  for (const Chain& chain : chains_)
    if (!isPlace(chain.places) && (!IsInSpot(chain.places) || IsClearFarther(chain.places)))
      lines_.push_back({Crossing, chain.isClosed, chain.places});
    else
      lines_.push_back({Touch, false, {GetMiddle(chain.places)}});
  if (heights_.GetCutter().GetKind() != VekCuttingSurface::Flat) GoOnAlongBorders();
  CleanTouches();
  FollowGround();
}

// Lines end in the tip of a cone if it lies on the surface, and those of its other half are none.
void VekSectionBySigns::EndAtTip() {
  const VekCuttingSurface& cone = heights_.GetCutter();
  const VekMathPoint tip = cone.GetFrame()[0].GetOrigin();
  const std::optional<Place> place = heights_.FindTip();
  const auto isBehindCrease = [&](const Place& x) {  // or on one: there the line is cut once more
    return std::ranges::any_of(std::array<size_t, 2>{0, 1}, [&](size_t d) {
      const double from = (*place)[d], to = x[d];
      return std::ranges::any_of(creases_[d], [&](double c) { return from < c ? c <= to : to <= c && c < from; });
    });
  };
  if (place) lines_.push_back({Touch, false, {*place}});
  std::vector<Chain> kept;
  for (const Chain& chain : chains_) {
    std::vector<std::vector<Place>> parts(1);
    bool isBehind = false;
    for (const Place& x : chain.places) {
      const VekMathPoint at = heights_.EvalPoint(x);
      const double away = at.DistanceTo(tip);
      const bool isBeside = place && away <= heights_.GetNarrow() && (away <= resolution_ || !isBehindCrease(x));
      const bool hasPassed = place && !parts.back().empty() && isBehind != cone.IsBehindTip(at);
      isBehind = cone.IsBehindTip(at);
      if (isBeside || hasPassed) {
        const Place end = GetTwin(*place, x);
        if (!parts.back().empty() && parts.back() != std::vector{end})
          parts.back().push_back(end), parts.emplace_back();
        parts.back() = {end};
      }
      if (!isBeside) parts.back().push_back(x);
    }
    const bool isClosed = chain.isClosed && parts.size() == 1;
    const auto getMiddle = [](const std::vector<Place>& part) {
      return VekLerp(part[part.size() / 2 - 1], part[part.size() / 2], 0.5);
    };
    if (chain.isClosed && !isClosed) {
      parts.back().insert(parts.back().end(), parts[0].begin() + 1, parts[0].end());
      parts.erase(parts.begin());
    }
    for (std::vector<Place>& part : parts)
      if (part.size() > 1 && !cone.IsBehindTip(heights_.EvalPoint(getMiddle(part))))
        kept.push_back({std::move(part), isClosed});
  }
  chains_ = std::move(kept);
}

// Contacts and borders that lie on the other half of a cone are none, either: they would hide that its tip touches.
void VekSectionBySigns::LeaveOutOtherHalf() {
  const VekCuttingSurface& cone = heights_.GetCutter();
  const auto isThere = [&](const Place& x) {
    const VekMathPoint at = heights_.EvalPoint(x);
    return cone.IsBehindTip(at) || at.DistanceTo(cone.GetFrame()[0].GetOrigin()) <= heights_.GetNarrow();
  };
  std::erase_if(lines_,
                [&](const Line& line) { return line.kind != Touch && std::ranges::all_of(line.places, isThere); });
  std::erase_if(stretches_,
                [&](const Stretch& s) { return isThere(s.GetPlace(s.low)) && isThere(s.GetPlace(s.high)); });
}

// --- Places at which the distance stands still

// The lengths of a patch along u and v.
VekSectionBySigns::Place VekSectionBySigns::MeasurePatch(int i, int j) const {
  Place size{resolution_, resolution_};
  VekMathPoint places[3][3];
  for (int a = 0; a < 3; ++a)
    for (int b = 0; b < 3; ++b) places[a][b] = heights_.EvalPoint({i + 0.499999 * a, j + 0.499999 * b});
  for (int k = 0; k < 3; ++k) {
    size[0] = std::max(size[0], places[0][k].DistanceTo(places[1][k]) + places[1][k].DistanceTo(places[2][k]));
    size[1] = std::max(size[1], places[k][0].DistanceTo(places[k][1]) + places[k][1].DistanceTo(places[k][2]));
  }
  return size;
}

// Where two lines cross in a cell, or miss each other by a hair. `isLeast`: more of them may do so.
std::optional<VekSectionBySigns::Place> VekSectionBySigns::FindSaddle(const VekBends& bends, const double* b,
                                                                      const double* lengths, bool isLeast) const {
  const int p = heights_.GetDegree(0), q = heights_.GetDegree(1), row = q + 1;
  // Where the distance may bend to both sides along both parameters, rounding makes no saddle.
  const double rounding = p * q * noise_;
  const bool isOpen =
      std::max(bends.low[0], bends.low[1]) < -rounding && std::min(bends.high[0], bends.high[1]) > rounding;
  const double mixed = isOpen && bends.GetLeast(2) <= rounding ? 0 : bends.GetLeast(2),
               both = bends.GetLeast(0) * bends.GetLeast(1);
  const bool isSaddle = bends.low[0] * bends.high[1] < 0 || bends.high[0] * bends.low[1] < 0
                            ? both > 0 || mixed > 0
                            : bends.GetMost(0) * bends.GetMost(1) < mixed * mixed;
  const bool isTop = both > bends.GetMost(2) * bends.GetMost(2);
  if (!isSaddle && (!isLeast || isTop)) return std::nullopt;
  // The place where the distance stands still, by steps from the middle.
  double s[2] = {0.5, 0.5}, value = 0;
  bool isCrest = false;  // level all along: no line crosses another one there
  const int steps = isSaddle ? 8 : 40;
  for (int n = 0; n < steps; ++n) {
    double f[kMostCoefficients], slope[kMostCoefficients], bend[kMostCoefficients], u[3], v[3], w[3];
    for (int i = 0; i <= p; ++i) {
      double jet[3];
      VekBernstein::EvalTwoDerivatives(b + i * row, q, s[1], jet);
      f[i] = jet[0], slope[i] = jet[1], bend[i] = jet[2];
    }
    VekBernstein::EvalTwoDerivatives(f, p, s[0], u), VekBernstein::EvalTwoDerivatives(slope, p, s[0], v);
    VekBernstein::EvalTwoDerivatives(bend, p, s[0], w);
    const double det = u[2] * w[0] - v[1] * v[1];
    value = u[0];
    constexpr double kLevel = 1e-6;
    const double most = std::abs(u[2]) + std::abs(w[0]);
    isCrest = most > heights_.GetLeast() && det > -kLevel * most * most;
    if (det == 0 && isSaddle) return std::nullopt;
    if (det == 0) break;
    s[0] -= (w[0] * u[1] - v[1] * v[0]) / det, s[1] -= (u[2] * v[0] - v[1] * u[1]) / det;
    if (!(std::abs(s[0] - 0.5) < 1 && std::abs(s[1] - 0.5) < 1)) return std::nullopt;
  }
  if (isCrest || std::abs(value) > heights_.GetCrossed()) return std::nullopt;
  for (const int d : {0, 1}) {        // weights may move it away from the border between two patches, or past it
    constexpr double kBeside = 1e-6;  // of the cell
    const double beside = std::max(kBeside, heights_.GetAside() / lengths[d]), end = s[d] < 0.5 ? 0 : 1;
    if (std::abs(s[d] - 0.5) > 0.5 + beside) return std::nullopt;
    if (std::abs(s[d] - end) <= beside) s[d] = end;
  }
  return Place{s[0], s[1]};
}

void VekSectionBySigns::FindStillPlaces() {
  halves_.resize(VekHeightPatches::kMostHalvings + 2);
  for (const auto& [i, j] : patches_.GetNear()) {
    if (patches_.IsGround(i, j)) continue;
    Patch patch;
    Halve(patch, {{static_cast<double>(i), static_cast<double>(j)}, {i + 1., j + 1.}}, patches_.Get(i, j), 0);
  }
  for (const int fixed : {0, 1}) FindKinks(fixed);
}

// Typed patches meet at an angle that nobody sees. There the distance may have a least value between them, and none in
// either one.
void VekSectionBySigns::FindKinks(int fixed) {
  const size_t f = static_cast<size_t>(fixed), a = 1 - f;
  for (const auto& patch : patches_.GetNear()) {
    const int line = patch[f], piece = patch[a], before = (line > 0 ? line : static_cast<int>(end_[f])) - 1;
    if ((line == 0 && !heights_.IsClosed(fixed)) ||
        !(fixed == 0 ? patches_.IsNear(before, piece) : patches_.IsNear(piece, before)))
      continue;
    constexpr int kSteps = 4;
    constexpr double kBeside = 1e-3;  // in pieces
    Place x, nearest;
    double least = HUGE_VAL;
    for (int k = 0; k <= kSteps; ++k) {
      if (k % kSteps == 0 && patches_.IsLevel(fixed, line, piece + (k > 0 ? 1 : -1))) continue;  // it ends there
      x[f] = line, x[a] = piece + static_cast<double>(k) / kSteps;
      if (const double height = std::abs(Eval(x)); height < least) least = height, nearest = x;
    }
    if (least > near_ || IsOnGround(nearest)) continue;
    const auto getRise = [&](double way) {
      return Eval(heights_.GoOnBehindSeam(nearest, {f == 0 ? 1. : 0., f == 0 ? 0. : 1.}, way)) - Eval(nearest);
    };
    const double rises[2] = {getRise(-kBeside), getRise(kBeside)};
    if (rises[0] * rises[1] <= 0 || std::min(std::abs(rises[0]), std::abs(rises[1])) <= 4 * noise_) continue;
    // Exact patches meet smoothly but on creases: elsewhere their own floors are known better.
    const bool isSmooth = heights_.IsExact() && !std::ranges::binary_search(creases_[f], line);
    Cell cell{nearest, nearest, isSmooth ? noise_ : std::abs(rises[0] + rises[1]) / (kBeside * kBeside)};
    // On the flatter side, there may be a floor that only touches the line.
    (line > 0 && std::abs(rises[0]) < std::abs(rises[1]) ? cell.low[f] -= kBeside : cell.high[f] += kBeside);
    valleys_.push_back(cell);
  }
}

// Whether the surface lies on both sides of the plane in a cell: its coefficients may although it doesn't.
bool VekSectionBySigns::IsPassing(const double* b) const {
  constexpr int kSteps = 6;
  const int degree[2] = {heights_.GetDegree(0), heights_.GetDegree(1)}, q = degree[1], last = degree[0] * (q + 1);
  double low = 0, high = 0, line[kMostCoefficients];
  const auto add = [&](double height) {
    low = std::min(low, height), high = std::max(high, height);
    return std::min(-low, high) > heights_.GetDip();
  };
  if (add(b[0]) || add(b[q]) || add(b[last]) || add(b[last + q])) return true;
  for (int i = 0; i <= kSteps; ++i) {
    VekBernstein::FixInPatch(b, degree, 0, static_cast<double>(i) / kSteps, line);
    for (int j = 0; j <= kSteps; ++j)
      if (add(VekBernstein::Eval(line, q, static_cast<double>(j) / kSteps))) return true;
  }
  return false;
}

void VekSectionBySigns::Halve(Patch& whole, const Cell& cell, const double* b, int depth) {
  const int p = heights_.GetDegree(0), q = heights_.GetDegree(1), row = q + 1, size = (p + 1) * row;
  const auto [lowest, highest] = std::minmax_element(b, b + size);
  if (*lowest > near_ || *highest < -near_) return;
  const int degree[2] = {p, q}, patch[2] = {static_cast<int>(cell.low[0]), static_cast<int>(cell.low[1])};
  const double width[2] = {cell.high[0] - cell.low[0], cell.high[1] - cell.low[1]};
  const VekGrowth growth(b, degree);
  double lengths[2] = {};
  const auto measure = [&] {
    if (whole.size[0] == 0) whole.size = MeasurePatch(patch[0], patch[1]);
    for (const size_t d : {0, 1}) lengths[d] = whole.size[d] * width[d];
  };
  const auto isSteady = [&](int d) {  // whatever the weights add
    const double least = std::max(growth.low[d], -growth.high[d]);
    if (least <= 2 * noise_) return false;
    if (whole.weightGrowth[d] < 0) whole.weightGrowth[d] = heights_.GetWeightGrowth(patch[0], patch[1], d);
    if (least <= 2 * noise_ + near_ * width[d] * whole.weightGrowth[d]) return false;
    constexpr double kMuch = 0.01;  // of the change
    const double change = growth.high[d] - growth.low[d];
    if (!heights_.MayMissCrossings() || least > kMuch * change) return true;
    measure();  // what was typed stands still a little beyond the border of its patch
    return least > change * std::min(heights_.GetAside() / std::min(lengths[0], lengths[1]), kMuch);
  };
  if (isSteady(0) || isSteady(1)) return;
  const VekBends bends(b, degree);
  const double most = std::max(-*lowest, *highest);
  const bool isOneSided = *lowest >= -noise_ || *highest <= noise_, isClose = most <= 2 * near_;
  measure();
  const auto addValley = [&](int parts = 1) {
    const size_t d = lengths[0] > lengths[1] ? 0 : 1;
    Cell part = cell;
    part.bend = std::max(bends.GetMost(0) / (lengths[0] * lengths[0]), bends.GetMost(1) / (lengths[1] * lengths[1]));
    for (int i = 1; i <= parts; ++i, part.low[d] = part.high[d]) {
      part.high[d] = std::lerp(cell.low[d], cell.high[d], static_cast<double>(i) / parts);
      valleys_.push_back(part);
    }
  };
  const auto isBesideLevel = [&](int fixed) {
    const size_t f = static_cast<size_t>(fixed);
    return std::ranges::any_of(std::array{0, 1}, [&](int isHigh) {
      const int line = patch[fixed] + isHigh;
      return (isHigh ? cell.high[f] : cell.low[f]) == line && patches_.IsLevel(fixed, line, patch[1 - fixed]);
    });
  };
  // A contact may lead away from a level side: then slim cells do.
  int away = -1;
  for (const int fixed : {0, 1})
    if (isClose && isBesideLevel(fixed)) {
      constexpr double kSlim = 4;  // times as long
      if (lengths[fixed] <= std::max(kSlim * lengths[1 - fixed], heights_.GetNarrow()) ||
          depth == VekHeightPatches::kMostHalvings)
        return;
      away = fixed;
    }
  constexpr double kTiny = 0.5;  // in resolutions
  const bool isTiny[2] = {lengths[0] < kTiny * resolution_, lengths[1] < kTiny * resolution_};
  const bool isLeast =
      (isTiny[0] && isTiny[1]) || most <= heights_.GetHair() || depth == VekHeightPatches::kMostHalvings;
  if (away < 0 && isOneSided) {
    const double side = *highest > -*lowest ? 1 : -1;
    // How much it bends away from the plane.
    const auto leastBend = [&](int d) { return side > 0 ? bends.low[d] : -bends.high[d]; };
    const auto mostBend = [&](int d) { return side > 0 ? bends.high[d] : -bends.low[d]; };
    if (mostBend(0) < -2 * noise_ || mostBend(1) < -2 * noise_ ||
        (p == 1 && q == 1 && std::max(mostBend(0), mostBend(1)) <= 0))
      return;  // it comes nearest on a border
    const double mixed = bends.GetMost(2);
    const bool isCup = leastBend(0) > 0 && leastBend(1) > 0 && leastBend(0) * leastBend(1) > mixed * mixed;
    if (isClose || isCup || isLeast) return addValley();
  } else if (away < 0 && (isLeast || (isClose && (bends.GetSide(0) != 0 || bends.GetSide(1) != 0))) && !IsPassing(b)) {
    return addValley();
  } else if (away < 0) {
    // Between two lines that run side by side, the distance stands still, but not beside the plane.
    const auto hasCrest = [&](int d) {
      return bends.GetSide(d) != 0 && VekCrest(degree, b, d, bends.GetSide(d), heights_.GetCrossed()).isThere;
    };
    if (depth >= VekCrest::kFew && (hasCrest(0) || hasCrest(1))) return;
    // Lines may cross a floor that leads all along a cell: then it shows between them.
    constexpr double kLong = 100;  // times as long as wide
    constexpr int kBetweenLines = 4;
    const bool isFloor = isLeast && std::max(lengths[0] / lengths[1], lengths[1] / lengths[0]) > kLong;
    if (isClose)
      if (const std::optional<Place> saddle = FindSaddle(bends, b, lengths, isLeast)) {
        const Place x{std::lerp(cell.low[0], cell.high[0], (*saddle)[0]),
                      std::lerp(cell.low[1], cell.high[1], (*saddle)[1])};
        // From a corner of the surface the lines may all lead out of it.
        constexpr double kBlur = 0.1;  // of the distance there, which the weights change beside it
        const bool isCorner = (x[0] == 0 || x[0] == end_[0]) && (x[1] == 0 || x[1] == end_[1]);
        const double own = b[(x[0] == 0 ? 0 : p * row) + (x[1] == 0 ? 0 : q)],
                     blur = 2 * noise_ + kBlur * std::abs(own);
        const bool leadsIn = !isCorner || (own - blur > *lowest && own + blur < *highest);
        Place along, across;
        if (leadsIn && heights_.GetSteps(x, {1, 0}, along, across)) saddles_.push_back(x);  // else it is a pole
        if (!isFloor) return;
      }
    if (isLeast) return addValley(isFloor ? kBetweenLines : 1);  // its coefficients may be farther off than itself
  }
  int d = bends.GetMost(0) > bends.GetMost(1) ? 0 : 1;
  // Where neither direction bends much more, cells stay about square.
  const auto [less, more] = std::minmax({bends.GetMost(0), bends.GetMost(1)});
  if (more < 4 * less && less > heights_.GetHair()) d = lengths[0] >= lengths[1] ? 0 : 1;
  if (isTiny[d]) d = 1 - d;
  if (away >= 0) d = away;
  if (depth % 16 == 15) VekMathInterruption::Check();
  std::vector<double>& next = halves_[static_cast<size_t>(depth + 1)];
  next.resize(static_cast<size_t>(2 * size));
  double *const left = next.data(), *const right = left + size;
  VekBernstein::SplitPatch(b, degree, d, VekHeightPatches::kUneven, left, right);
  Cell low = cell, high = cell;
  const size_t along = static_cast<size_t>(d);
  low.high[along] = high.low[along] = std::lerp(cell.low[along], cell.high[along], VekHeightPatches::kUneven);
  Halve(whole, low, left, depth + 1), Halve(whole, high, right, depth + 1);
}

// Whether the surface clearly leaves to different sides of the plane across a line somewhere, however slowly. One that
// ends on ground in the plane may belong to that.
bool VekSectionBySigns::IsClearFarther(const std::vector<Place>& places) const {
  if (IsOnGround(places.front()) || IsOnGround(places.back())) return false;
  const auto passes = [&](const Place& x, const Place& step) {
    const auto findSide = [&](double sense) {
      double last = 0;
      for (double way = resolution_;; way *= 2) {
        const Place there = heights_.GoOnBehindSeam(x, step, sense * way);
        if (!heights_.IsInside(there)) return 0;
        const double height = Eval(there);
        if (height * last < 0) return 0;
        if (std::abs(height) > resolution_) return height > 0 ? 1 : -1;
        if (std::abs(height) > heights_.GetHair()) last = height;
      }
    };
    return findSide(1) * findSide(-1) < 0;
  };
  Place along, across;
  const auto isClear = [&](const Place& from, const Place& to, double share) {
    const Place x = heights_.GetBetween(from, to, share);
    return heights_.GetSteps(x, heights_.GetWay(from, to, x), along, across) && passes(x, across);
  };
  for (const Place& end : {places.front(), places.back()})  // a border that passes the plane has a line there
    for (const size_t d : {0, 1})
      if ((end[d] == 0 || end[d] == end_[d]) && heights_.GetSteps(end, {1. * d, 1. - d}, along, across) &&
          passes(end, along))
        return true;
  return std::ranges::adjacent_find(places, [&](const Place& from, const Place& to) {
           return isClear(from, to, 0.1) || isClear(from, to, 0.5) || isClear(from, to, 0.9);
         }) != places.end();
}

// Whether a line is so short that all around it keeps within the resolution, as far as it is long.
bool VekSectionBySigns::IsInSpot(const std::vector<Place>& places) const {
  constexpr int kDirections = 16;
  double length = 0;
  const VekMathPoint start = heights_.EvalPoint(places[0]);
  constexpr size_t kPlaces = 8;
  for (size_t i = 0; i <= kPlaces; ++i)
    length = std::max(length, start.DistanceTo(heights_.EvalPoint(places[i * (places.size() - 1) / kPlaces])));
  constexpr double kFirst = 6;  // in resolutions; from there on in steps
  length = kFirst * resolution_ * std::exp2(std::ceil(std::log2(std::max(length / (kFirst * resolution_), 1.))));
  return std::ranges::any_of(std::array{places.front(), places.back()}, [&](const Place& x) {
    Place along, across;
    if (!heights_.GetSteps(x, {1, 0}, along, across)) return false;
    for (const double way : {0.1 * length, 0.4 * length, length})
      for (int i = 0; i < kDirections; ++i) {
        const Place step = VekHeightPatches::Turn(along, across, i * Vek2PI / kDirections);
        Place there = heights_.GoOnBehindSeam(x, step, way);
        for (const size_t d : {0, 1}) there[d] = std::clamp(there[d], 0., end_[d]);
        if (std::abs(Eval(there)) > resolution_) return false;
      }
    return true;
  });
}

// Whether two places that lie side by side in space do so in the parameters, too, and not behind a seam.
static bool AreOnOneSide(const VekHeightPatches::Place& x, const VekHeightPatches::Place& other) {
  constexpr double kBeside = 0.5;  // of a piece
  return std::abs(x[0] - other[0]) < kBeside && std::abs(x[1] - other[1]) < kBeside;
}

// Rounded patches meet at an angle, so each of them tells the same crossing a little elsewhere. On a seam it has a
// place on either side.
void VekSectionBySigns::ShareSaddles() {
  std::vector<Place> shared;
  VekPlacesInSpace known;
  const auto add = [&](const Place& x) {
    const VekMathPoint at = heights_.EvalPoint(x);
    bool isKnown = false;
    known.VisitNear(at, heights_.GetNarrow(), [&](size_t i) {
      isKnown = isKnown || (AreOnOneSide(x, shared[i]) && heights_.GetLength(x, shared[i]) <= heights_.GetNarrow());
    });
    if (!isKnown) shared.push_back(x), known.Add(at);
  };
  for (const Place& x : saddles_) {
    add(x);
    for (const size_t d : {0, 1})
      if (Place twin = x; heights_.IsClosed(static_cast<int>(d)) && (x[d] == 0 || x[d] == end_[d]))
        twin[d] = end_[d] - x[d], add(twin);
  }
  saddles_ = std::move(shared);
}

// Lines that cross on a border miss each other by what rounding adds: then they end beside the crossing.
void VekSectionBySigns::EndBorderLinesInSaddles() {
  constexpr double kBeside = 300;  // in resolutions
  VekPlacesInSpace saddles;
  for (const Place& x : saddles_) saddles.Add(heights_.EvalPoint(x));
  for (Chain& chain : chains_)
    for (int end = 0; end < 2 && !chain.isClosed; ++end) {
      std::vector<Place>& places = chain.places;
      std::ranges::reverse(places);
      const Place last = places.back();
      double away = kBeside * resolution_;
      std::optional<Place> crossing;
      saddles.VisitNear(heights_.EvalPoint(last), away, [&](size_t i) {
        const Place& x = saddles_[i];
        const auto isOnBorder = [&](size_t d) { return x[d] == last[d] && (x[d] == 0 || x[d] == end_[d]); };
        const double length = heights_.GetLength(last, x);
        if ((isOnBorder(0) || isOnBorder(1)) && AreOnOneSide(x, last) && length < away &&
            heights_.KeepsWithin(2 * heights_.GetCrossed(), last, x))
          crossing = x, away = length;
      });
      if (!crossing) continue;
      places.pop_back();
      while (places.size() > 1 && IsTurning(places.back(), places[places.size() - 2], *crossing, away))
        places.pop_back();
      places.push_back(*crossing);
    }
}

// Whether a line turns in a place because it belongs to another one from there on: from the end, which lies so far
// beside it, the next place is as near to the plane without it.
bool VekSectionBySigns::IsTurning(const Place& place, const Place& next, const Place& end, double away) const {
  constexpr double kAround = 5;
  return heights_.GetLength(place, end) < kAround * away && heights_.KeepsWithin(resolution_, next, end);
}

struct VekSectionBySigns::Cut {
  size_t chain, piece;
  double share, away;
  Place x, foot;
  auto operator<=>(const Cut&) const = default;
};

std::vector<VekSectionBySigns::Cut> VekSectionBySigns::FindCuts(const std::vector<Node>& nodes) const {
  std::map<std::array<int, 2>, std::vector<std::array<size_t, 2>>> pieces;  // of chains, by the patches around them
  for (size_t i = 0; i < chains_.size() && !nodes.empty(); ++i)
    for (size_t k = 0; k + 1 < chains_[i].places.size(); ++k) {
      const Place &a = chains_[i].places[k], &b = chains_[i].places[k + 1];
      constexpr double kNear = 0.25;  // pieces
      for (int u = static_cast<int>(std::min(a[0], b[0]) - kNear); u <= std::max(a[0], b[0]) + kNear; ++u)
        for (int v = static_cast<int>(std::min(a[1], b[1]) - kNear); v <= std::max(a[1], b[1]) + kNear; ++v)
          pieces[{u, v}].push_back({i, k});
    }
  std::vector<Cut> cuts;
  for (const Node& node : nodes) {
    VekMathInterruption::Check();
    const Place& x = node.x;
    const VekMathPoint p = heights_.EvalPoint(x);
    const auto isLevel = [&](const Place& foot) {  // on the way there
      const double most = 2 * heights_.GetCrossed();
      return std::abs(Eval(foot)) <= most && heights_.KeepsWithin(most, x, foot);
    };
    const auto isHere = [&](const Place& end) { return heights_.GetLength(x, end) <= heights_.GetNarrow(); };
    const auto isBeside = [&](const Place& foot, bool endsHere) {  // from the end of a contact
      constexpr double kBeside = 300;                              // in resolutions
      return (heights_.IsOnBorder(x) && !endsHere) || heights_.GetLength(x, foot) <= kBeside * resolution_;
    };
    size_t ends = node.ends;
    std::vector<Cut> here;
    const std::array<size_t, 2>* last = nullptr;
    bool isAway = true, isPast = false;  // since the last cut; the end of the last piece
    for (const std::array<size_t, 2>& piece : pieces[{static_cast<int>(x[0]), static_cast<int>(x[1])}]) {
      const std::vector<Place>& line = chains_[piece[0]].places;
      const size_t i = piece[1];
      const bool isNext = last && (*last)[0] == piece[0] && (*last)[1] + 1 == i;
      isAway = isAway || !isNext || !isLevel(line[i]);
      last = &piece;
      if (!chains_[piece[0]].isClosed)
        ends += (i == 0 && isHere(line[0])) + (i + 2 == line.size() && isHere(line.back()));
      if (!isAway) continue;
      const VekMathPoint a = heights_.EvalPoint(line[i]), b = heights_.EvalPoint(line[i + 1]);
      const VekMathVector way = b - a;
      const double square = way * way, share = square > 0 ? std::clamp((p - a) * way / square, 0., 1.) : 0;
      const bool closes = chains_[piece[0]].isClosed && i + 2 == line.size();  // it begins anywhere, perhaps here
      const bool isBetween = std::exchange(isPast, share == 1) && isNext;
      const bool isNearest =
          share < 1 ? share > 0 || isBetween : closes && (p - b) * (heights_.EvalPoint(line[1]) - b) <= 0;
      Place foot = VekLerp(line[i], line[i + 1], share);
      constexpr double kSag = 0.2;  // of a chord
      if (const double sag = kSag * std::sqrt(square); isNearest && !isLevel(foot) &&
                                                       !heights_.FindOnLine(line[i], line[i + 1], share, sag, foot) &&
                                                       heights_.GetLength(x, foot) <= sag)
        foot = x;  // beyond a crease that the line touches, the same side goes on
      const auto isAtEnd = [&](const Place& end) {
        constexpr double kNear = 4;  // times: it misses a crossing by a hair
        const double length = heights_.GetLength(foot, end), miss = heights_.GetLength(foot, x);
        // A line that ends on a level side doesn't lead to another place of it, too.
        return length <= std::max(resolution_, miss) || (length <= kNear * miss && isLevel(end)) ||
               (length <= heights_.GetLength(x, end) && IsOnStretch(x) && IsOnStretch(end));
      };
      const bool isEnd = !chains_[piece[0]].isClosed && (isAtEnd(line.front()) || isAtEnd(line.back()));
      const bool endsHere = !chains_[piece[0]].isClosed && (isHere(line.front()) || isHere(line.back()));
      if (isNearest && !isEnd && isLevel(foot) && (node.least > 2 || isBeside(foot, endsHere)))
        here.push_back({piece[0], i, share, heights_.GetLength(x, foot), x, foot}), isAway = false;
    }
    if (ends + 2 * here.size() >= node.least) cuts.insert(cuts.end(), here.begin(), here.end());
  }
  std::sort(cuts.begin(), cuts.end());
  // From along a level line several of them may see the same place: the nearest one is there.
  for (size_t i = 1; i < cuts.size();) {
    const Cut &a = cuts[i - 1], &b = cuts[i];
    if (a.chain == b.chain && heights_.GetLength(a.foot, b.foot) < std::max(a.away, b.away))
      cuts.erase(cuts.begin() + static_cast<long>(a.away > b.away ? i - 1 : i));
    else
      ++i;
  }
  return cuts;
}

// Cuts lines at places that they pass, if at least as many ends meet there then.
void VekSectionBySigns::CutChains(const std::vector<Node>& nodes) {
  const std::vector<Cut> cuts = FindCuts(nodes);
  for (size_t k = 0; k < cuts.size();) {
    const size_t rank = cuts[k].chain;
    const std::vector<Place> line = std::move(chains_[rank].places);
    std::vector<std::vector<Place>> parts(1);
    double away = 0;  // from the last cut: there the line turns, as it belongs to another one from there on
    const auto isTurning = [&](const Place& place, const Place& next, const Place& end) {
      return IsTurning(place, next, end, away);
    };
    for (size_t i = 0; i < line.size(); ++i) {
      std::vector<Place>& part = parts.back();
      if (i + 1 == line.size() || part.size() != 1 || parts.size() == 1 || !isTurning(line[i], line[i + 1], part[0]))
        part.push_back(line[i]);
      for (; k < cuts.size() && cuts[k].chain == rank && cuts[k].piece == i; ++k) {
        away = cuts[k].away;
        std::vector<Place>& last = parts.back();
        while (last.size() > 1 && isTurning(last.back(), last[last.size() - 2], cuts[k].x)) last.pop_back();
        last.push_back(cuts[k].x), parts.push_back({cuts[k].x});
      }
    }
    if (chains_[rank].isClosed) {
      parts.back().insert(parts.back().end(), parts[0].begin() + 1, parts[0].end());
      parts.erase(parts.begin());
    }
    chains_[rank] = {std::move(parts[0]), false};  // a loop begins at its only cut, not anywhere
    for (size_t i = 1; i < parts.size(); ++i) chains_.push_back({std::move(parts[i]), false});
  }
}
