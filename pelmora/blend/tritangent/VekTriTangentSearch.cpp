#include "VekTriTangentSearch.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

constexpr int kMany = 10000;      // triples: 300 fillets take 3,000
constexpr int kMostGuesses = 20;  // with the same cells, for each one that led to a section
constexpr int kUnknowns = 7, kRadius = 6;

// Whether the surface doesn't turn by much: then a section in this cell is found from its middle.
bool IsFine(const VekTriTangentCell& cell) {
  constexpr double kMostTurn = 0.3;  // from the middle
  return cell.GetTurn() + cell.offNormal <= kMostTurn;
}

}  // namespace

// What is known of the centres above each cell of a triple. Parameters and radius count from -1 to 1.
struct VekTriTangentSearch::Model {
  struct Centre {
    VekMathVector middle, slopes[kUnknowns];
    VekMathVector up;  // the remainder may be longer along this one
    double along, across;
    // What else the centre may be off by, to either side: by products of unknowns, and by what an arm bends.
    VekMathVector others[12];
    int count;

    double MeasureOff(const VekMathVector& way) const {
      double off = std::fabs(way * up) * along + way.Norm() * across;
      for (int k = 0; k < count; ++k) off += std::fabs(way * others[k]);
      return off;
    }
  };
  Centre centres[3];
  bool isVague = false;  // the middle one is not known

  enum class Answer { None, Line, Unclear };
  Answer Solve(double* at) const;

 private:
  struct Rows;
};

// The centres are one: six equations, solved for six unknowns by the seventh. Behind them stands the inverse.
struct VekTriTangentSearch::Model::Rows {
  double rows[6][kUnknowns + 1 + 6] = {};
  int columns[6], free = 0;

  explicit Rows(const Centre* centres) {
    for (int i = 0; i < 3; ++i) {
      const auto set = [&](int k, double first, double middle, double last) {
        rows[i][k] = first - last, rows[3 + i][k] = 0.5 * (first + last) - middle;
      };
      for (int k = 0; k < kUnknowns; ++k)
        set(k, centres[0].slopes[k][i], centres[1].slopes[k][i], centres[2].slopes[k][i]);
      set(kUnknowns, centres[0].middle[i], centres[1].middle[i], centres[2].middle[i]);
      rows[i][kUnknowns + 1 + i] = rows[3 + i][kUnknowns + 4 + i] = 1;
    }
  }
  // With the largest pivots. False: a ball can go anywhere, or nowhere.
  bool Eliminate() {
    constexpr double kLeastPivot = 1e-9;
    bool isUsed[kUnknowns] = {};
    double largest = 0;
    for (int step = 0; step < 6; ++step) {
      int row = step, column = 0;
      double most = 0;
      for (int i = step; i < 6; ++i)
        for (int k = 0; k < kUnknowns; ++k)
          if (!isUsed[k] && std::fabs(rows[i][k]) > most) most = std::fabs(rows[i][k]), row = i, column = k;
      largest = std::max(largest, most);
      if (!(most > kLeastPivot * largest)) return false;
      std::swap(rows[row], rows[step]);
      isUsed[column] = true, columns[step] = column;
      const double pivot = 1 / rows[step][column];
      for (double& value : rows[step]) value *= pivot;
      for (int i = 0; i < 6; ++i) {
        const double factor = rows[i][column];
        for (int k = 0; k < kUnknowns + 7 && i != step && factor != 0; ++k) rows[i][k] -= factor * rows[step][k];
      }
    }
    while (isUsed[free]) ++free;
    return true;
  }
};

// Where the line passes through the cells; `at`: the middle of that stretch.
VekTriTangentSearch::Model::Answer VekTriTangentSearch::Model::Solve(double* at) const {
  constexpr double kClear = 0.3;  // of a cell, by which the line may be off
  constexpr double kLevel = 1e-12;
  Rows solved(centres);
  if (isVague || !solved.Eliminate()) return Answer::Unclear;
  double low = -1, high = 1, worst = 0;
  for (int i = 0; i < 6; ++i) {
    const double* const row = solved.rows[i];
    const VekMathVector outer(row + kUnknowns + 1), inner(row + kUnknowns + 4);
    const double off = centres[0].MeasureOff(outer + inner * 0.5) + centres[1].MeasureOff(inner) +
                       centres[2].MeasureOff(inner * 0.5 - outer);
    const double value = -row[kUnknowns], slope = -row[solved.free], most = 1 + off;
    if (solved.columns[i] != kRadius) worst = std::max(worst, off);  // its range may have no width
    if (std::fabs(slope) < kLevel) {
      if (std::fabs(value) > most) return Answer::None;
      continue;
    }
    const double p = (-most - value) / slope, q = (most - value) / slope;
    low = std::max(low, std::min(p, q)), high = std::min(high, std::max(p, q));
    if (low > high) return Answer::None;
  }
  at[solved.free] = 0.5 * (low + high);
  for (int i = 0; i < 6; ++i) {
    const double* const row = solved.rows[i];
    at[solved.columns[i]] = std::clamp(-row[kUnknowns] - row[solved.free] * at[solved.free], -1., 1.);
  }
  return worst <= kClear ? Answer::Line : Answer::Unclear;
}

VekTriTangentSearch::VekTriTangentSearch(const VekBlendSides& sides, const VekMathIntervalND& domain, Arm findArm,
                                         const std::vector<VekMathVector>* obstacles)
    : sides_(sides),
      findArm_(std::move(findArm)),
      obstacles_(obstacles),
      least_(sides[0].GetSurface()->GetToleranceObject().Epsg()),
      leastRadius_(domain.GetMin(kRadius)) {
  for (int i = 0; i < 3; ++i) {
    const double low[2] = {domain.GetMin(2 * i), domain.GetMin(2 * i + 1)},
                 high[2] = {domain.GetMax(2 * i), domain.GetMax(2 * i + 1)};
    AddCell(i, low, high, 0);
  }
  triples_.push_back({{0, 0, 0}, domain.GetInterval(6)});
}

// All contacts lie on the ball: from an outer one to another, radius = way^2 / (2 way * normal). The normals there
// differ by as much as the section turns.
bool VekTriTangentSearch::NarrowRadii(Triple& triple) const {
  double low = triple.radii.GetMin(), high = triple.radii.GetMax();
  for (int i = 0; i < 3; ++i) high = std::min(high, GetCell(triple, i).mostRadius);
  for (const int i : {0, 2})
    for (const int other : {1, 2 - i}) {
      const VekTriTangentCell &own = GetCell(triple, i), &cell = GetCell(triple, other);
      const double leastTurn = other == 1 ? kLeastPart : kLeastTurn;
      if ((own.normal - cell.normal).Norm() + own.GetTurn() + own.offNormal + cell.GetTurn() + cell.offNormal <
          leastTurn)
        return false;
      const VekMathVector way = cell.place - own.place;
      double room = cell.offPlace + own.offPlace, rise = room;
      for (const VekTriTangentCell* const some : {&cell, &own})
        for (const VekMathVector& along : some->ways) room += along.Norm(), rise += std::fabs(along * own.normal);
      const double length = way.Norm(), most = length + room, least = std::max(0., length - room),
                   height = way * own.normal, stray = rise + most * (own.GetTurn() + own.offNormal);
      if (height + stray <= 0) return false;
      low = std::max({low, 0.5 * least, least * least / (2 * (height + stray))});
      if (height > stray) high = std::min(high, most * most / (2 * (height - stray)));
      if (other != 1) high = std::min(high, most / kLeastTurn);
    }
  triple.radii = {low, high};
  return low <= high;
}

double VekTriTangentSearch::MeasureBesideArc(const VekMathVector* normals) {
  const VekMathVector half = (normals[0] - normals[2]) * 0.5;
  const double along = normals[1] * half;
  return std::fabs(along) * (normals[1] * normals[along > 0 ? 0 : 2]) - half.SquareNorm();
}

// The measure changes by no more than the normals on the cells let it.
bool VekTriTangentSearch::IsBesideArc(const Triple& triple) const {
  VekMathVector normals[3];
  double strays[3];
  for (int i = 0; i < 3; ++i) {
    const VekTriTangentCell& cell = GetCell(triple, i);
    normals[i] = cell.normal, strays[i] = cell.GetTurn() + cell.offNormal;
  }
  const VekMathVector half = (normals[0] - normals[2]) * 0.5;
  const double stray = 0.5 * (strays[0] + strays[2]), along = std::fabs(normals[1] * half),
               most = stray + strays[1] * (half.Norm() + stray);
  return MeasureBesideArc(normals) >
         most + (along + most) * (strays[1] + std::max(strays[0], strays[2])) + stray * (2 * half.Norm() + stray);
}

// Centres above the contacts, along the normals.
void VekTriTangentSearch::StandUpright(const Triple& triple, Model& model) const {
  const double least = triple.radii.GetMin(), most = triple.radii.GetMax(), radius = triple.radii.Middle(),
               half = 0.5 * triple.radii.Length();
  for (int i = 0; i < 3; ++i) {
    const VekTriTangentCell& cell = GetCell(triple, i);
    Model::Centre& centre = model.centres[i];
    centre.middle = cell.place + cell.normal * radius, centre.slopes[6] = cell.normal * half;
    for (int k = 0; k < 2; ++k) {
      centre.slopes[2 * i + k] = cell.ways[k] + cell.turns[k] * radius;
      centre.others[k] = cell.turns[k] * half;
    }
    centre.count = 2;
    const double part = std::max(std::fabs(1 + cell.curvature * least), std::fabs(1 + cell.curvature * most));
    centre.up = cell.up, centre.along = part * cell.ofPlace.along + most * cell.ofNormal.along;
    centre.across = part * cell.ofPlace.across + most * cell.ofNormal.across + least_;
  }
}

// The way between the outer contacts follows from their places, and from their normals: what is known better counts.
// Returns false where neither determines the plane of the section.
bool VekTriTangentSearch::LeanMiddle(const Triple& triple, Model& model) const {
  const double most = triple.radii.GetMax(), radius = triple.radii.Middle(), half = 0.5 * triple.radii.Length();
  const VekTriTangentCell* const cells[3] = {&GetCell(triple, 0), &GetCell(triple, 1), &GetCell(triple, 2)};
  VekMathVector normals[3] = {cells[0]->normal, cells[1]->normal, cells[2]->normal};
  const VekMathVector chords[2] = {normals[0] - normals[2], cells[2]->place - cells[0]->place};
  double offs[2] = {0, 0};
  for (const int i : {0, 2})
    offs[0] += cells[i]->GetTurn() + cells[i]->offNormal, offs[1] += cells[i]->GetWidth() + cells[i]->offPlace;
  const bool isByPlaces = offs[1] * chords[0].Norm() < offs[0] * chords[1].Norm();
  const VekMathVector chord = chords[isByPlaces];
  const double off = offs[isByPlaces], stray = off + (cells[1]->GetTurn() + cells[1]->offNormal) * (chord.Norm() + off);
  if (!((normals[1] ^ chord).Norm() > stray)) return false;

  Model::Centre& centre = model.centres[1];
  const VekMathVector arm = findArm_(normals, chord);
  centre.middle = cells[1]->place + arm * radius, centre.slopes[6] = arm * half;
  centre.count = 12;
  for (int k = 0; k < 6; ++k) {
    const int i = k / 2;
    const VekMathVector turn = cells[i]->turns[k % 2], way = cells[i]->ways[k % 2], normal = normals[i];
    const VekMathVector move = i == 1 ? VekMathVector() : isByPlaces ? way * (i - 1) : turn * (1 - i);
    normals[i] = normal + turn;
    const VekMathVector ahead = findArm_(normals, chord + move);
    normals[i] = normal - turn;
    const VekMathVector back = findArm_(normals, chord - move), slope = (ahead - back) * 0.5;
    normals[i] = normal;
    centre.slopes[k] = i == 1 ? way + slope * radius : slope * radius;
    centre.others[k] = slope * half, centre.others[6 + k] = ((ahead + back) * 0.5 - arm) * most;
  }
  return true;
}

// No plane stands between two of the centres. `radii`: that part of the range where they may meet, from -1 to 1.
bool VekTriTangentSearch::FindMeetings(const Triple& triple, Model& model, VekMathInterval& radii) const {
  constexpr double kLevel = 1e-9;
  constexpr int kPairs[3][2] = {{0, 2}, {0, 1}, {2, 1}};
  double low = -1, high = 1;
  for (const auto& [i, j] : kPairs) {
    const Model::Centre &a = model.centres[i], &b = model.centres[j];
    const VekMathVector gap = a.middle - b.middle;
    for (const VekMathVector& across : {gap, a.up, b.up}) {
      double room = a.MeasureOff(across) + b.MeasureOff(across);
      for (int k = 0; k < 6; ++k) room += std::fabs(across * (a.slopes[k] - b.slopes[k]));
      const double own = gap * across, slope = across * (a.slopes[6] - b.slopes[6]);
      if (std::fabs(slope) > kLevel * room) {
        const double p = (-room - own) / slope, q = (room - own) / slope;
        low = std::max(low, std::min(p, q)), high = std::min(high, std::max(p, q));
      } else if (std::fabs(own) > room + std::fabs(slope)) {
        return false;
      }
      if (low > high) return false;
    }
    if (j == 2 && findArm_) model.isVague = !LeanMiddle(triple, model);
    if (model.isVague) break;
  }
  radii = {low, high};
  return true;
}

// Where most of what is not linear comes from, or may come from. False: all is. What is a product of u and v
// vanishes with either one, but its part of a cell only with the longer one: a thin strip of a cone is as bent as ever
// for its width.
bool VekTriTangentSearch::Cut(const Triple& triple) {
  constexpr double kOfRadii = 0.05;  // other cuts narrow the radii, too
  // Where a section may lean, the middle contact is known only when the outer ones are.
  const double ofMiddle = findArm_ ? 0.2 : 1;
  constexpr double kMuch = 4;
  const double low = triple.radii.GetMin(), high = triple.radii.GetMax(), half = 0.5 * (high - low);
  int best = -1;
  double most = least_ * ofMiddle, turn = 0;
  for (int k = 0; k < 6; ++k) {
    const VekTriTangentCell& cell = GetCell(triple, k / 2);
    const double own = cell.turns[k % 2].Norm();
    const auto measure = [&](int along) { return cell.placeBends[along] + high * cell.normalBends[along]; };
    double bend = measure(k % 2);
    if (cell.ways[k % 2].Norm() < cell.ways[1 - k % 2].Norm()) bend -= std::min(bend, measure(1 - k % 2));
    bend = cell.hasManyPatches[k % 2] ? INFINITY : (k / 2 == 1 ? ofMiddle : 1) * (bend + half * own);
    turn += own;
    if (count_ > kMany && !cell.hasManyPatches[k % 2] && IsFine(cell)) continue;  // only guesses are made from now on
    if (bend > most) most = bend, best = k;
  }
  Triple part = triple;
  if (turn * half * kOfRadii > most) {
    const double middle = high > kMuch * low ? std::sqrt(high * low) : 0.5 * (high + low);
    part.radii = {low, middle}, triples_.push_back(part);
    part.radii = {middle, high}, triples_.push_back(part);
    return true;
  }
  if (best < 0) return false;
  const int side = best / 2, k = best % 2;
  const size_t index = size_t(triple.cells[side]);
  if (trees_[side][index].halves < 0) {
    const VekTriTangentCell& cell = trees_[side][index];
    const int first = static_cast<int>(trees_[side].size());
    double middles[2][2] = {{cell.low[0], cell.low[1]}, {cell.high[0], cell.high[1]}};
    if (cell.folds) {
      for (const int sheet : {1, -1}) AddCell(side, cell.low, cell.high, sheet);
    } else {
      middles[0][k] = middles[1][k] = cell.cuts[k];
      AddCell(side, cell.low, middles[1], cell.sheet), AddCell(side, middles[0], cell.high, cell.sheet);
    }
    trees_[side][index].halves = first;
  }
  for (int n = 0; n < 2; ++n) {
    part.cells[side] = trees_[side][index].halves + n;
    if (!GetCell(part, side).isEmpty) triples_.push_back(part);
  }
  return true;
}

// Where outer supports touch each other, sections shrink to nothing and grow again behind it: that is the end of one
// fillet and the beginning of another, however straight the way is. Returns whether cells hold such a place, or lie so
// close to one that a section may be found on its other side.
bool VekTriTangentSearch::MayVanish(const Triple& triple) const {
  constexpr double kNull = 1.001, kThin = 10;  // times the least radius: fillets that stay below it are none
  constexpr double kBeside = 2;                // times the size of the cells
  if (triple.radii.GetMin() > kNull * leastRadius_ || triple.radii.GetMax() <= kThin * leastRadius_) return false;
  const VekTriTangentCell &first = GetCell(triple, 0), &last = GetCell(triple, 2);
  const double turn = first.GetTurn() + first.offNormal + last.GetTurn() + last.offNormal;
  return (first.normal + last.normal).Norm() <= kBeside * turn;  // otherwise they cross
}

int VekTriTangentSearch::FindSmallest(const Triple& triple) const {
  const auto measure = [&](int i) { return GetCell(triple, i).GetWidth() + GetCell(triple, i).offPlace; };
  int least = 0;
  for (const int i : {1, 2})
    if (measure(i) < measure(least)) least = i;
  return least;
}

void VekTriTangentSearch::Confirm(const double* x) {
  std::copy_n(x, 6, finds_.emplace_back().begin());
  for (int i = 0; i < 3; ++i) {
    places_[i].Add(VekMathPoint() + sides_.EvalPoint(i, x));
    int& guesses = trees_[i][size_t(last_[i])].guesses;
    guesses = std::max(0, guesses - kMostGuesses);
  }
}

// Whether a section was found in these cells or right beside them. A cell belongs to thousands of triples, and
// remembers which sections lie beside it: only later ones are looked at.
bool VekTriTangentSearch::IsKnown(const Triple& triple) {
  constexpr double kBeside = 3;  // times their size
  constexpr size_t kFew = 100;   // more are found sooner by their places
  const auto isBeside = [&](size_t find, int i) {
    const VekTriTangentCell& cell = GetCell(triple, i);
    for (const int k : {0, 1}) {
      const double low = cell.low[k], high = cell.high[k];
      if (std::fabs(finds_[find][size_t(2 * i + k)] - std::midpoint(low, high)) > kBeside * 0.5 * (high - low))
        return false;
    }
    return true;
  };
  const int least = FindSmallest(triple);
  VekTriTangentCell& cell = trees_[least][size_t(triple.cells[least])];
  const auto look = [&](size_t find) {
    if (isBeside(find, least)) cell.findsBeside.push_back(find);
  };
  if (finds_.size() - cell.looked > kFew) {
    cell.findsBeside.clear();
    places_[least].VisitNear(VekMathPoint() + cell.place, kBeside * (cell.GetWidth() + cell.offPlace), look);
  } else {
    for (size_t find = cell.looked; find < finds_.size(); ++find) look(find);
  }
  cell.looked = finds_.size();
  return std::any_of(cell.findsBeside.begin(), cell.findsBeside.end(),
                     [&](size_t find) { return isBeside(find, (least + 1) % 3) && isBeside(find, (least + 2) % 3); });
}

// Sections lie in lines, so a cell that bends belongs to few unclear triples. Where all three cells belong to very
// many, a ball touches everywhere, as between two balls that are nearly one, and no fillet comes of it. The price: a
// fillet in the midst of such a region is lost if none of the guesses with its cells led to it before.
bool VekTriTangentSearch::IsHopeless(const Triple& triple) {
  constexpr int kMostCuts = 2000;  // half of them would cost a fillet between hilly sheets in each other
  bool isHopeless = true;
  for (int i = 0; i < 3; ++i) {
    VekTriTangentCell& cell = trees_[i][size_t(triple.cells[i])];
    const bool isUsedUp = isGuess_ ? ++cell.guesses > kMostGuesses : ++cell.unclear > kMostCuts;
    isHopeless = isHopeless && isUsedUp;
  }
  return isHopeless;
}

// Contacts of a ball above the middle of the smallest cell. Flat ones may be any size.
void VekTriTangentSearch::GuessContacts(const Triple& triple, double* at) const {
  const double radius = triple.radii.Middle();
  const VekTriTangentCell& smallest = GetCell(triple, FindSmallest(triple));
  const VekMathVector centre = smallest.place + smallest.normal * radius;
  for (int k = 0; k < 6; ++k) {
    const VekTriTangentCell& cell = GetCell(triple, k / 2);
    const VekMathVector& way = cell.ways[k % 2];
    const double part = (centre - cell.normal * radius - cell.place) * way / way.SquareNorm();
    at[k] = std::isfinite(part) ? std::clamp(part, -1., 1.) : 0;
  }
}

bool VekTriTangentSearch::Next(double* x) {
  constexpr double kMuchLess = 0.7;  // of a range of radii: then it is worth to look again
  constexpr double kAround = 10;     // times the size of cells
  while (!triples_.empty()) {
    VekMathInterruption::Check();
    ++count_;
    Triple triple = triples_.front();
    triples_.pop_front();
    if (!NarrowRadii(triple) || (findArm_ && IsBesideArc(triple))) continue;
    Model model;
    StandUpright(triple, model);
    VekMathInterval radii;
    if (!FindMeetings(triple, model, radii)) continue;
    if (radii.Length() < 2 * kMuchLess) {
      const double middle = triple.radii.Middle(), half = 0.5 * triple.radii.Length();
      triple.radii = {middle + half * radii.GetMin(), middle + half * radii.GetMax()};
      triples_.push_front(triple);
      continue;
    }
    double at[kUnknowns] = {};
    const Model::Answer answer = model.Solve(at);
    if (answer == Model::Answer::None) continue;
    bool isClear = answer == Model::Answer::Line && !MayVanish(triple);
    for (int k = 0; k < 6; ++k) isClear = isClear && !GetCell(triple, k / 2).hasManyPatches[k % 2];
    isGuess_ = !isClear && count_ > kMany && IsFine(GetCell(triple, 0)) && IsFine(GetCell(triple, 1)) &&
               IsFine(GetCell(triple, 2));
    if (isGuess_ && IsKnown(triple)) continue;
    if (!isClear && count_ > kMany && IsHopeless(triple)) continue;
    if (!isClear && !isGuess_ && Cut(triple)) continue;
    if (isGuess_) GuessContacts(triple, at);
    std::copy_n(triple.cells, 3, last_);
    for (int k = 0; k < 6; ++k) {
      const VekTriTangentCell& cell = GetCell(triple, k / 2);
      const double low = cell.low[k % 2], high = cell.high[k % 2], reach = 0.5 * kAround * (high - low);
      x[k] = std::lerp(low, high, 0.5 * (at[k] + 1));
      surroundings_[k] = {std::midpoint(low, high) - reach, std::midpoint(low, high) + reach};
    }
    return true;
  }
  return false;
}
