#include "VekPlaceSearch.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "VekBlendStartSystem.h"
#include "VekConnectEquation.h"
#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSmallLinear.h"
#include "VekTolerance.h"

constexpr int kRoom = VekConditionBound::kMost;
constexpr int kMostConditions = kRoom + VekConditionBound::kOthers + VekConditionBound::kRooms;
constexpr int kMostPoints = 100;  // boxes as small as points, in which nothing is clear
constexpr size_t kMostBoxes = 20000;

VekPlaceSearch::VekPlaceSearch(VekSoftwareConfiguration* configuration, VekConnectEquation& equation,
                               const VekBlendSides& sides, VekBoundConditions bound, const VekTolerance& tolerance)
    : configuration_(configuration),
      equation_(equation),
      sides_(sides),
      tolerance_(tolerance),
      bound_(std::move(bound)),
      dimension_(equation.GetNumberOfUnknowns()),
      trees_(sides.begin(), sides.end()) {}

bool VekPlaceSearch::Find(int unknown, const std::vector<double>& values, const VekMathIntervalND& domain,
                          VekMathSetOfPointsND& places) {
  // More unknowns than these need more boxes. Where one search has not come to an end, others hardly do: each failure
  // halves their time.
  constexpr int kUsualUnknowns = 4, kMore = 5;
  constexpr size_t kForPiece = 20;  // of a line
  size_t mostBoxes = kMostBoxes * values.size();
  if (dimension_ > kUsualUnknowns) mostBoxes *= size_t(std::max(1, kMore >> std::min(failures_, kMore)));
  for (const VekPlaceTree& tree : trees_) mostBoxes += kForPiece * tree.CountPieces();
  given_ = unknown;
  return Search(values, domain, mostBoxes, places);
}

bool VekPlaceSearch::FindAll(const VekBoundConditions& bound, const VekMathIntervalND& domain,
                             VekMathSetOfPointsND& places) {
  given_ = givenSide_ = -1, boundAll_ = &bound;
  return Search({0}, domain, kMostBoxes, places);
}

// `mostBoxes`: of all sizes. Where a whole region meets the conditions there is no end of them, nor of those as small
// as points.
bool VekPlaceSearch::Search(const std::vector<double>& values, const VekMathIntervalND& domain, size_t mostBoxes,
                            VekMathSetOfPointsND& places) {
  constexpr size_t kForPart = 200;  // more for each arc, or row of patches, when whole solutions are searched
  constexpr size_t kBreath = 256;   // boxes between two looks at whether the search shall go on
  std::vector<Box> boxes = {FindWhole(values, domain)};
  if (std::any_of(boxes[0].cells, boxes[0].cells + sides_.GetNumber(), [](int cell) { return cell < 0; })) return false;
  for (const VekPlaceTree& tree : trees_) mostBoxes += given_ < 0 ? kForPart * tree.CountParts() : 0;
  VekMathSetOfPointsND found(dimension_);
  Guesses guesses;
  std::vector<int> points(values.size());
  for (size_t count = 0; !boxes.empty(); ++count) {
    if (count % kBreath == 0) VekMathInterruption::Check();
    if (count > mostBoxes) return ++failures_, false;
    const Box box = boxes.back();
    boxes.pop_back();
    guesses.clear();
    const Content content = Judge(box, guesses);
    if (content == Content::kNothing) continue;
    const bool isOneValue = box.first == box.last;
    int side, k;
    if (!(content == Content::kOne && isOneValue) && ChooseCut(box, side, k)) {
      Halve(box, side, k, values, boxes);
    } else if (isOneValue) {
      // Where solutions cross the boxes around hold their branches.
      if (content == Content::kUnclear && ++points[size_t(box.first)] > kMostPoints) return false;
      for (const Guess& guess : guesses) Converge(box, guess, domain, found);
    } else {
      for (int n = box.first; n <= box.last; ++n) {
        boxes.push_back(box);
        boxes.back().first = boxes.back().last = n, boxes.back().cells[givenSide_] = FindCell(values, n);
      }
    }
  }
  AddSorted(found, places);
  return true;
}

VekPlaceSearch::Box VekPlaceSearch::FindWhole(const std::vector<double>& values, const VekMathIntervalND& domain) {
  Box whole = {};
  whole.last = static_cast<int>(values.size()) - 1;
  for (int i = 0; i < sides_.GetNumber(); ++i) {
    double low[2] = {0, 0}, high[2] = {0, 0};
    for (int c = 0; c < sides_[i].GetNumberOfParams(); ++c) {
      const int k = sides_.GetParam(i) + c;
      if (k == given_) givenSide_ = i;
      low[c] = k == given_ ? values.front() : domain.GetMin(k),
      high[c] = k == given_ ? values.back() : domain.GetMax(k);
    }
    whole.cells[i] = trees_[size_t(i)].FindRoot(low, high);
  }
  valueCells_.assign(values.size(), -1);
  return whole;
}

// The place of a curve where one value is.
int VekPlaceSearch::FindCell(const std::vector<double>& values, int index) {
  int& cell = valueCells_[size_t(index)];
  const double at[2] = {values[size_t(index)], 0};
  if (cell < 0) cell = trees_[size_t(givenSide_)].FindRoot(at, at);
  return cell;
}

// Appends a guess for each place that the box may hold.
VekPlaceSearch::Content VekPlaceSearch::Judge(const Box& box, Guesses& guesses) const {
  const VekPlaceCell* cells[VekBlendSides::kMost];
  for (int i = 0; i < sides_.GetNumber(); ++i) {
    cells[i] = &GetCell(box, i);
    if (trees_[size_t(i)].IsCorner(*cells[i], tolerance_.Epsg())) return Content::kNothing;
    if (!cells[i]->isClear) return Content::kUnclear;
  }
  return Judge(cells, 0, guesses);
}

// Where an offset folds, either normal may count. `side`: the first one whose normal is not chosen yet.
VekPlaceSearch::Content VekPlaceSearch::Judge(const VekPlaceCell** cells, int side, Guesses& guesses) const {
  while (side < sides_.GetNumber() && !cells[side]->holdsOpposite) ++side;
  if (side == sides_.GetNumber()) return given_ < 0 ? JudgeSolutions(cells, guesses) : JudgePlaces(cells, guesses);
  const VekPlaceCell* const own = cells[side];
  Content content = own->holdsNormal ? Judge(cells, side + 1, guesses) : Content::kNothing;
  VekPlaceCell opposite = *own;
  for (VekPlaceCell::Coordinate& normal : opposite.normal)
    normal.value = -normal.value, normal.gains[0] = -normal.gains[0], normal.gains[1] = -normal.gains[1];
  cells[side] = &opposite;
  content = std::max(content, Judge(cells, side + 1, guesses));
  cells[side] = own;
  return content;
}

// Solves the linear part of the conditions. How far their rests may move its solution shows whether there is a place.
VekPlaceSearch::Content VekPlaceSearch::JudgePlaces(const VekPlaceCell* const* cells, Guesses& guesses) const {
  const int n = dimension_ - 1;
  VekConditionBound f[kMostConditions];
  const int count = bound_(cells, f).conditions;
  for (int i = n; i < count; ++i) {
    double reach = f[i].rest + tolerance_.Epsg();
    for (int k = 0; k < dimension_; ++k) reach += std::fabs(f[i].gains[k]);
    if (std::fabs(f[i].value) > reach) return Content::kNothing;
  }
  double slopes[kRoom * kRoom], right[kRoom], at[kRoom], strays[kRoom] = {};
  bool isKnown = true;
  for (int i = 0; i < n; ++i) {
    f[i].rest += std::fabs(f[i].gains[given_]) + tolerance_.Epsg();
    double reach = f[i].rest;
    for (int j = 0; j < n; ++j)
      slopes[i * n + j] = f[i].gains[j < given_ ? j : j + 1], reach += std::fabs(slopes[i * n + j]);
    if (std::fabs(f[i].value) > reach) return Content::kNothing;
    isKnown = isKnown && std::isfinite(reach);
    right[i] = -f[i].value;
  }
  Guess place = {given_, {}};
  const auto beUnclear = [&] { return guesses.push_back(GetPlace(cells, place)), Content::kUnclear; };
  VekMathSmallLu lu;
  if (!isKnown || !lu.Factor(n, slopes)) return beUnclear();
  lu.Solve(right, at);
  for (int i = 0; i < n; ++i) {
    double column[kRoom] = {};
    column[i] = f[i].rest;
    lu.Solve(column, column);
    for (int j = 0; j < n; ++j) strays[j] += std::fabs(column[j]);
  }
  for (int j = 0; j < n; ++j)
    if (std::fabs(at[j]) > 1 + strays[j]) return Content::kNothing;
  if (!(*std::max_element(strays, strays + n) <= kVekSure)) return beUnclear();
  for (int j = 0; j < n; ++j) place.x[j < given_ ? j : j + 1] = std::clamp(at[j], -1., 1.);
  guesses.push_back(GetPlace(cells, place));
  return Content::kOne;
}

// From where it lies in the cells, whose parameters run from -1 to 1, to the unknowns.
VekPlaceSearch::Guess VekPlaceSearch::GetPlace(const VekPlaceCell* const* cells, const Guess& inside) const {
  Guess place = inside;
  for (int i = 0; i < sides_.GetNumber(); ++i)
    for (int c = 0; c < sides_[i].GetNumberOfParams(); ++c) {
      double& x = place.x[sides_.GetParam(i) + c];
      x = std::midpoint(cells[i]->low[c], cells[i]->high[c]) + 0.5 * (cells[i]->high[c] - cells[i]->low[c]) * x;
    }
  return place;
}

// Solves the linear part for all unknowns but one, along which the solution then runs, and looks for a place of it
// where the section is within its limits. It is unclear whether a box that shows none holds a short stretch of them.
VekPlaceSearch::Content VekPlaceSearch::JudgeSolutions(const VekPlaceCell* const* cells, Guesses& guesses) const {
  constexpr double kSure = 0.3;  // of a cell: no second solution is hidden in such a rest
  const int n = dimension_ - 1;
  VekConditionBound f[kMostConditions];
  const auto [count, rooms] = (*boundAll_)(cells, f);
  bool isKnown = true;
  for (int i = 0; i < count + rooms; ++i) {
    double reach = f[i].rest + tolerance_.Epsg();
    for (int k = 0; k < dimension_; ++k) reach += std::fabs(f[i].gains[k]);
    if (i < count ? std::fabs(f[i].value) > reach : f[i].value < -reach) return Content::kNothing;
    isKnown = isKnown && (i >= n || std::isfinite(reach));
  }
  if (!isKnown) return Content::kUnclear;
  double flattest = std::numeric_limits<double>::max();
  Stretch best;
  for (int held = 0; held < dimension_; ++held) {
    Stretch stretch;
    double steepest = 0;
    if (!SolveAlong(f, held, stretch)) continue;
    for (int j = 0; j < n; ++j) {
      const double reach = 1 + stretch.strays[j], slope = std::fabs(stretch.slopes[j]),
                   middle = stretch.slopes[j] > 0 ? -stretch.at[j] : stretch.at[j];
      steepest = std::max(steepest, slope);
      if (slope == 0 && std::fabs(middle) > reach) return Content::kNothing;
      if (slope == 0) continue;
      stretch.from = std::max(stretch.from, (middle - reach) / slope);
      stretch.to = std::min(stretch.to, (middle + reach) / slope);
    }
    if (stretch.from > stretch.to) return Content::kNothing;
    if (!(*std::max_element(stretch.strays, stretch.strays + n) <= kSure) || steepest >= flattest) continue;
    flattest = steepest, best = stretch;
  }
  if (flattest == std::numeric_limits<double>::max()) return Content::kUnclear;
  // The least that a limit may be at a place of the stretch.
  const auto evalRoom = [&](const VekConditionBound& limit, const Guess& place) {
    double room = limit.value - limit.rest;
    for (int k = 0; k < dimension_; ++k) {
      room += limit.gains[k] * place.x[k];
      if (k != best.held) room -= std::fabs(limit.gains[k]) * best.strays[k < best.held ? k : k - 1];
    }
    return room;
  };
  // Whether sections are within a limit on the whole stretch, or up to one place of it. Where a limit bends more there
  // may be others behind a gap.
  const auto hasOneSide = [&](const VekConditionBound& limit) {
    double slope = 0, rest = limit.rest;
    for (int k = 0; k < dimension_; ++k) {
      const int j = k < best.held ? k : k - 1;
      slope += limit.gains[k] * (k == best.held ? 1 : best.slopes[j]);
      if (k != best.held) rest += std::fabs(limit.gains[k]) * best.strays[j];
    }
    return std::fabs(slope) >= kVekBends * rest ||
           std::min(evalRoom(limit, best.GetPlace(dimension_, 0)), evalRoom(limit, best.GetPlace(dimension_, 1))) >= 0;
  };
  for (const double part : {0.5, 0., 1.}) {
    const Guess place = best.GetPlace(dimension_, part);
    guesses.push_back(GetPlace(cells, place));
    if (std::all_of(f + count, f + count + rooms, [&](const auto& limit) { return evalRoom(limit, place) >= 0; }))
      return std::all_of(f + count, f + count + rooms, hasOneSide) ? Content::kOne : Content::kUnclear;
  }
  return Content::kUnclear;
}

// False where the other unknowns don't follow from this one.
bool VekPlaceSearch::SolveAlong(const VekConditionBound* f, int held, Stretch& stretch) const {
  const int n = dimension_ - 1;
  double slopes[kRoom * kRoom] = {};
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) slopes[i * n + j] = f[i].gains[j < held ? j : j + 1];
    stretch.at[i] = -f[i].value, stretch.slopes[i] = -f[i].gains[held];
  }
  VekMathSmallLu lu;
  if (!lu.Factor(n, slopes)) return false;
  stretch.held = held;
  lu.Solve(stretch.at, stretch.at), lu.Solve(stretch.slopes, stretch.slopes);
  for (int i = 0; i < n; ++i) {
    double column[kRoom] = {};
    column[i] = f[i].rest + tolerance_.Epsg();
    lu.Solve(column, column);
    for (int j = 0; j < n; ++j) stretch.strays[j] += std::fabs(column[j]);
  }
  return true;
}

VekPlaceSearch::Guess VekPlaceSearch::Stretch::GetPlace(int dimension, double part) const {
  Guess place;
  place.held = held;
  const double own = std::lerp(from, to, part);
  for (int k = 0; k < dimension; ++k) {
    const int j = k < held ? k : k - 1;
    place.x[k] = std::clamp(k == held ? own : at[j] + own * slopes[j], -1., 1.);
  }
  return place;
}

// Finds the parameter that bends the conditions most: by its own places, and by directions over the way between these.
// Returns false when all cells are as good as points.
bool VekPlaceSearch::ChooseCut(const Box& box, int& side, int& k) const {
  constexpr double kFirst = 1e9;      // cells that bend too much to be known
  constexpr double kStraight = 1e-3;  // of a width: of two that bend nothing the longer one is cut
  const auto getSize = [](const VekPlaceCell::Coordinate* triple, int c) {
    return std::hypot(triple[0].gains[c], triple[1].gains[c], triple[2].gains[c]);
  };
  VekMathVector start;
  double way = 0, turns = 0, reaches = 0, most = -1;
  for (int i = 0; i < sides_.GetNumber(); ++i) {
    const VekPlaceCell& cell = GetCell(box, i);
    const VekMathVector middle(cell.point[0].value, cell.point[1].value, cell.point[2].value);
    if (i == 0) start = middle;
    way = std::max(way, (middle - start).Norm()), turns += cell.turn, reaches += cell.reach;
  }
  for (int i = 0; i < sides_.GetNumber(); ++i)
    for (int c = 0; c < sides_[i].GetNumberOfParams(); ++c) {
      const VekPlaceCell& cell = GetCell(box, i);
      const bool isLine = trees_[size_t(i)].CountPieces() > 0;
      const double width = getSize(cell.point, c), whole = cell.reach + way * cell.turn,
                   turn = std::max(getSize(cell.normal, c), isLine ? getSize(cell.along, c) : 0);
      // A line may turn while its places stand still.
      const double size = width + cell.placeBends[c] + (isLine ? way * (turn + cell.turnBends[c]) : 0);
      if (cell.isWhole ? size <= tolerance_.Resolution() : cell.halves[c][0] < 0) continue;
      // What two parameters bend together matters less beside the longer one's linear part.
      double bend = kStraight * width + cell.placeBends[c] + way * cell.turnBends[c] +
                    (width * turns + turn * reaches) * (width + way * turn) / whole;
      // While the planes of a line are spread wider than the other side, they exclude nothing there.
      const double others = reaches - cell.reach;
      if (isLine && whole > others)
        bend = kFirst * (1 + cell.turn);
      else if (!cell.isClear)
        bend = kFirst * (1 + cell.turnBends[c] + turn);
      else if (!cell.isWhole || sides_.GetParam(i) + c == given_)
        bend = whole;
      else if (isLine)
        bend *= whole / others;
      if (bend > most) most = bend, side = i, k = c;
    }
  return most >= 0;
}

// Each half keeps the values that lie in it. A single one needs no more of the curve than its place.
void VekPlaceSearch::Halve(const Box& box, int side, int k, const std::vector<double>& values,
                           std::vector<Box>& boxes) {
  VekPlaceTree& tree = trees_[size_t(side)];
  const int* const halves = tree.Cut(box.cells[side], k);
  const bool isGiven = sides_.GetParam(side) + k == given_;
  int middle = box.first;
  while (isGiven && middle <= box.last && values[size_t(middle)] <= tree[halves[0]].high[k]) ++middle;
  for (int h = 0; h < 2; ++h) {
    Box half = box;
    half.cells[side] = halves[h];
    if (isGiven) (h == 0 ? half.last : half.first) = h == 0 ? middle - 1 : middle;
    if (half.first > half.last) continue;
    if (isGiven && half.first == half.last) half.cells[side] = FindCell(values, half.first);
    boxes.push_back(half);
  }
}

void VekPlaceSearch::Converge(const Box& box, const Guess& guess, const VekMathIntervalND& domain,
                              VekMathSetOfPointsND& found) const {
  constexpr double kBeside = 0.25;  // of a cell
  double x[kRoom];
  std::copy_n(guess.x, dimension_, x);
  VekMathIntervalND around(dimension_);
  for (int i = 0; i < sides_.GetNumber(); ++i)
    for (int c = 0; c < sides_[i].GetNumberOfParams(); ++c) {
      const VekPlaceCell& cell = GetCell(box, i);
      const int k = sides_.GetParam(i) + c;
      const double beside = kBeside * (cell.high[c] - cell.low[c]);
      around.SetInterval(
          k, {std::max(domain.GetMin(k), cell.low[c] - beside), std::min(domain.GetMax(k), cell.high[c] + beside)});
    }
  if (VekBlendStartSystem(configuration_, equation_, guess.held, x[guess.held], tolerance_).Reconverge(around, x))
    found.AddPoint(x);
}

// Neighbouring boxes may lead to one place.
void VekPlaceSearch::AddSorted(const VekMathSetOfPointsND& found, VekMathSetOfPointsND& places) const {
  std::vector<int> order(size_t(found.GetNumberOfPoints()));
  std::iota(order.begin(), order.end(), 0);
  std::sort(order.begin(), order.end(), [&](int a, int b) {
    return std::lexicographical_compare(found[a], found[a] + dimension_, found[b], found[b] + dimension_);
  });
  const int first = places.GetNumberOfPoints();
  for (const int n : order) {
    bool isKnown = false;
    for (int other = places.GetNumberOfPoints() - 1; other >= first && !isKnown; --other) {
      int k = 0;
      while (k < dimension_ && std::fabs(places[other][k] - found[n][k]) <= tolerance_.Epsg()) ++k;
      if (k == 0) break;
      isKnown = k == dimension_;
    }
    if (!isKnown) places.AddPoint(found[n]);
  }
}
