// The cells of the search: their samples, what these leave room for, and their halves.

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <vector>

#include "VekMathRootSearch.h"

namespace {

constexpr double kSafety = 1.5;  // derivatives between the samples exceed the sampled ones by less than half

constexpr double kSpread = 1.2;  // the Jacobian strays hardly farther from the centre's than at the corners

// Slopes at the centre differ from the mean of the corners' by less than this part: then the samples represent the
// Jacobian.
constexpr double kResolved = 0.2;

// Slopes that swing between the samples reach about this many times the mean that their values betray.
constexpr double kSwing = 1.5;

}  // namespace

void VekMathRootSearch::EvaluateCentre(double* cell) {
  double x[kRoom];
  for (int k = 0; k < n_; ++k) x[k] = 0.5 * (Low(cell)[k] + High(cell)[k]);
  EvaluateAt(x, Centre(cell));
}

void VekMathRootSearch::EvaluateFaces(double* cell) {
  double x[kRoom];
  for (int k = 0; k < n_; ++k) x[k] = 0.5 * (Low(cell)[k] + High(cell)[k]);
  for (int k = 0; k < n_; ++k) {
    const double middle = x[k];
    x[k] = Low(cell)[k];
    EvaluateAt(x, Sample(cell, 2 * k));
    x[k] = High(cell)[k];
    EvaluateAt(x, Sample(cell, 2 * k + 1));
    x[k] = middle;
  }
}

// An even grid of cells, without the empty ones. Up to four unknowns they share the samples of their corners.
void VekMathRootSearch::FirstCells() {
  int cells[kRoom], vertices[kRoom];
  size_t total = 1;
  for (int k = 0; k < n_; ++k) {
    cells[k] = high_[k] > low_[k] ? std::clamp((options_.samples[k]) / 2, 1, 2000) : 1;
    vertices[k] = cells[k] + 1;
    total *= static_cast<size_t>(cells[k]);
  }
  while (total > kFirstCells) {  // an excessive wish: thin out the densest direction
    int densest = static_cast<int>(std::max_element(cells, cells + n_) - cells);
    total = total / static_cast<size_t>(cells[densest]);
    cells[densest] = (cells[densest] + 1) / 2;
    vertices[densest] = cells[densest] + 1;
    total *= static_cast<size_t>(cells[densest]);
  }
  const bool grid = n_ <= kMaxCornerDimension;
  std::vector<double> f, J, centreF, centreJ;
  if (grid) {
    size_t count = 1;
    for (int k = 0; k < n_; ++k) count *= static_cast<size_t>(vertices[k]);
    f.resize(count * n_);
    J.resize(count * n_ * n_);
    p_.EvalGrid(vertices, low_, high_, f.data(), J.data());
    double low[kRoom], high[kRoom];
    for (int k = 0; k < n_; ++k) {
      const double half = 0.5 * (high_[k] - low_[k]) / cells[k];
      low[k] = low_[k] + half;
      high[k] = high_[k] - half;
    }
    centreF.resize(total * n_);
    centreJ.resize(total * n_ * n_);
    p_.EvalGrid(cells, low, high, centreF.data(), centreJ.data());
  }
  std::vector<double> storage(static_cast<size_t>(cellSize_));
  double* const cell = storage.data();
  int index[kRoom] = {};
  for (size_t c = 0; c < total; ++c) {
    for (int k = 0; k < n_; ++k) {
      Low(cell)[k] = low_[k] + index[k] * (high_[k] - low_[k]) / cells[k];
      High(cell)[k] = index[k] + 1 == cells[k] ? high_[k] : low_[k] + (index[k] + 1) * (high_[k] - low_[k]) / cells[k];
    }
    if (grid) {
      for (int s = 0; s < corners_; ++s) {
        size_t at = 0;
        for (int k = 0; k < n_; ++k) at = at * vertices[k] + index[k] + (s >> k & 1);
        std::copy_n(&f[at * n_], n_, Sample(cell, s));
        std::copy_n(&J[at * n_ * n_], n_ * n_, Sample(cell, s) + n_);
      }
      std::copy_n(&centreF[c * n_], n_, Centre(cell));
      std::copy_n(&centreJ[c * n_ * n_], n_ * n_, Centre(cell) + n_);
    } else {
      EvaluateFaces(cell);
      EvaluateCentre(cell);
    }
    if (!IsEmptyBySamples(cell)) stack_.insert(stack_.end(), storage.begin(), storage.end());
    int k = n_ - 1;
    while (k >= 0 && ++index[k] == cells[k]) index[k--] = 0;
  }
}

// Whether some equation keeps its sign: its value at the centre exceeds what its slopes can change. Where the samples
// represent the slopes, these are the centre's and half of the others' differences from them, as for a parabola.
bool VekMathRootSearch::IsEmptyBySamples(double* cell) const {
  const double* centre = Centre(cell);
  for (int i = 0; i < n_; ++i) {
    bool oneSign = true;
    for (int s = 0; s < corners_ && oneSign; ++s) oneSign = Sample(cell, s)[i] * centre[i] > 0;
    if (!oneSign) continue;
    double straight = 0, bent = 0, steepest = 0, hidden = 0;
    for (int k = 0; k < n_; ++k) {
      const double half = 0.5 * (High(cell)[k] - Low(cell)[k]), own = centre[n_ + i * n_ + k];
      double least = own, most = own, sum = 0;
      for (int s = 0; s < corners_; ++s) {
        const double slope = Sample(cell, s)[n_ + i * n_ + k];
        least = std::min(least, slope);
        most = std::max(most, slope);
        sum += slope;
      }
      straight += std::fabs(own) * half;
      bent += std::max(most - own, own - least) * half;
      steepest += std::max(std::fabs(least), std::fabs(most)) * half;
      hidden += std::fabs(own - sum / corners_) * half;
    }
    const double reach = hidden <= kResolved * steepest ? straight + kSafety * 0.5 * bent : kSafety * steepest;
    // Rounding of the values must not separate a cell that touches a root.
    double size = 0;
    for (int s = 0; s < corners_; ++s) size = std::max(size, std::fabs(Sample(cell, s)[i]));
    if (std::fabs(centre[i]) > reach + 1e-12 * size) return true;
  }
  return false;
}

// The difference between the values of a sample and those predicted by the slopes on the way from the centre, for each
// equation. Slopes that swing between the samples and come back unseen leave their trace there.
void VekMathRootSearch::Surprise(double* cell, int s, double* surprise) const {
  const double *centre = Centre(cell), *sample = Sample(cell, s);
  for (int i = 0; i < n_; ++i) {
    surprise[i] = sample[i] - centre[i];
    for (int k = 0; k < n_; ++k) {
      const double half = 0.5 * (High(cell)[k] - Low(cell)[k]);
      const bool upper = n_ <= kMaxCornerDimension ? s >> k & 1 : s & 1;
      if (n_ > kMaxCornerDimension && s / 2 != k) continue;
      surprise[i] -= (upper ? half : -half) * 0.5 * (sample[n_ + i * n_ + k] + centre[n_ + i * n_ + k]);
    }
  }
}

// Whether the slopes change about evenly through the cell, so that no swing hides between the samples.
bool VekMathRootSearch::IsResolved(double* cell) const {
  double unforeseen[kRoom] = {}, surprise[kRoom];
  for (int s = 0; s < corners_; ++s) {
    Surprise(cell, s, surprise);
    for (int i = 0; i < n_; ++i) unforeseen[i] = std::max(unforeseen[i], std::fabs(surprise[i]));
  }
  for (int i = 0; i < n_; ++i) {
    double reach = 0, hidden = 0;
    for (int k = 0; k < n_; ++k) {
      const double width = High(cell)[k] - Low(cell)[k], own = Centre(cell)[n_ + i * n_ + k];
      double slope = std::fabs(own), mean = 0;
      for (int s = 0; s < corners_; ++s) {
        const double at = Sample(cell, s)[n_ + i * n_ + k];
        slope = std::max(slope, std::fabs(at));
        mean += at / corners_;
      }
      reach += slope * width;
      hidden += std::fabs(own - mean) * width;
    }
    if (std::max(hidden, 2 * kSwing * unforeseen[i]) > kResolved * reach) return false;
  }
  return true;
}

// Where a sample was taken.
VekMathRootSearch::Place VekMathRootSearch::GetPlace(double* cell, int s) const {
  Place place{};
  for (int k = 0; k < n_; ++k) place[k] = 0.5 * (Low(cell)[k] + High(cell)[k]);
  if (s == corners_) return place;
  if (n_ > kMaxCornerDimension)
    place[s / 2] = s & 1 ? High(cell)[s / 2] : Low(cell)[s / 2];
  else
    for (int k = 0; k < n_; ++k) place[k] = s >> k & 1 ? High(cell)[k] : Low(cell)[k];
  return place;
}

// The equations whose values have both signs, though their slopes don't tell how they change: they leap within the
// cell, as where two planes turn parallel, or rise within a short way. `isAside`: whether no sample of some of them
// lies near the leap, so that smaller cells show the same; such a one comes first.
std::vector<VekMathRootSearch::Front> VekMathRootSearch::FindFronts(double* cell, bool& isAside) const {
  constexpr double kFar = 10, kEvenly = 0.5;
  std::vector<Front> fronts;
  isAside = false;
  for (int i = 0; i < n_; ++i) {
    double least = DBL_MAX, flattest = DBL_MAX, steepest = 0, most[2] = {0, 0};
    int withSign[2] = {-1, -1};
    for (int s = 0; s <= corners_; ++s) {
      const double* const sample = Sample(cell, s);
      double change = 0;
      for (int k = 0; k < n_; ++k) change += std::fabs(sample[n_ + i * n_ + k]) * (High(cell)[k] - Low(cell)[k]);
      const double size = std::fabs(sample[i]);
      least = std::min(least, size), flattest = std::min(flattest, change), steepest = std::max(steepest, change);
      const int sign = sample[i] > 0;
      if (withSign[sign] < 0 || size > most[sign]) most[sign] = size, withSign[sign] = s;
    }
    if (withSign[0] < 0 || withSign[1] < 0) continue;
    if (flattest > kEvenly * steepest && steepest > kEvenly * (most[0] + most[1])) continue;  // the slopes tell it
    fronts.push_back({i, std::min(most[0], most[1]), {GetPlace(cell, withSign[0]), GetPlace(cell, withSign[1])}});
    if (least > kFar * steepest && !isAside) isAside = true, std::swap(fronts.front(), fronts.back());
  }
  return fronts;
}

// Halves the way between two places with opposite signs, down to the accuracy of numbers, until the value is on its way
// from one sign to the other. False where it leaps.
bool VekMathRootSearch::FindTurn(const Front& front, Place ends[2], Place& turn) {
  constexpr double kSmall = 1e-3;  // of the box: zero has no accuracy of its own
  for (;;) {
    bool isApart = false;
    for (int k = 0; k < n_; ++k) {
      turn[k] = 0.5 * (ends[0][k] + ends[1][k]);
      const double size = std::max(std::fabs(turn[k]), kSmall * Width(k));
      isApart = isApart || std::fabs(ends[1][k] - ends[0][k]) > DBL_EPSILON * size;
    }
    if (!isApart) return false;
    double f[kRoom];
    p_.Eval(turn.data(), f, nullptr);
    if (std::fabs(f[front.equation]) < 0.5 * front.height) return true;
    ends[f[front.equation] > 0] = turn;
  }
}

// Newton's method sees a steep equation only from within its rise. So each of them is followed from its own place
// there, the others from where all meet. `x` becomes the root, if there is one in the cell.
bool VekMathRootSearch::FollowFronts(double* cell, const std::vector<Front>& fronts, Place& x) {
  constexpr int kMostSteps = 12;
  constexpr double kArrived = 1e-13;  // of the box
  double f[kRoom], J[kRoom * kRoom];
  for (int step = 0; step < kMostSteps; ++step) {
    p_.Eval(x.data(), f, J);
    for (const Front& front : fronts) {
      Place ends[2], turn;
      double values[kRoom], slopes[kRoom * kRoom];
      for (const int end : {0, 1}) {
        for (int k = 0; k < n_; ++k) {
          const double way = front.ends[end][k] - front.ends[1 - end][k];
          ends[end][k] = std::clamp(x[k] + way, low_[k], high_[k]);
        }
        p_.Eval(ends[end].data(), values, nullptr);
        if ((values[front.equation] > 0) != (end > 0)) return false;
      }
      if (!FindTurn(front, ends, turn)) return false;
      p_.Eval(turn.data(), values, slopes);
      const int i = front.equation;
      f[i] = values[i];
      for (int k = 0; k < n_; ++k) {
        J[i * n_ + k] = slopes[i * n_ + k];
        f[i] += slopes[i * n_ + k] * (x[k] - turn[k]);
      }
    }
    VekMathSmallLu lu;
    if (!lu.Factor(n_, J)) return false;
    lu.Solve(f, f);
    double length = 0;
    for (int k = 0; k < n_; ++k) {
      const double size = High(cell)[k] - Low(cell)[k];
      x[k] -= f[k];
      if (!(x[k] >= Low(cell)[k] - size && x[k] <= High(cell)[k] + size)) return false;
      x[k] = std::clamp(x[k], low_[k], high_[k]);
      length = std::max(length, std::fabs(f[k]) / Width(k));
    }
    if (length < kArrived) return true;
  }
  return true;
}

// Looks for a root where equations leap or rise steeply. False where there are none, or, unless this is the last look,
// where smaller cells will tell more.
bool VekMathRootSearch::SearchFronts(double* cell, bool isLast) {
  bool isAside;
  const std::vector<Front> fronts = FindFronts(cell, isAside);
  if (fronts.empty() || !(isAside || isLast)) return false;
  Place ends[2] = {fronts[0].ends[0], fronts[0].ends[1]}, turn;
  if (IsExplained(cell) || !FindTurn(fronts[0], ends, turn)) return true;
  Place meeting = turn;
  Newton(FollowFronts(cell, fronts, meeting) ? meeting.data() : turn.data());
  return true;
}

// Largest row sum of |I - C J| over the samples, C the inverse Jacobian of the centre, unknowns measured by the cell.
// `rows` receives the row sums, `widest` the unknown along which the Jacobian varies most.
double VekMathRootSearch::Spread(double* cell, const VekMathSmallLu& lu, double* rows, int& widest) const {
  double deviation[kRoom * kRoom] = {}, inverse[kRoom * kRoom], column[kRoom];
  for (int k = 0; k < n_; ++k) {
    std::fill_n(column, n_, 0.0);
    column[k] = 1;
    lu.Solve(column, column);
    for (int i = 0; i < n_; ++i) inverse[i * n_ + k] = column[i];
  }
  const double* centre = Centre(cell) + n_;
  for (int s = 0; s < corners_; ++s) {
    const double* J = Sample(cell, s) + n_;
    double change[kRoom * kRoom];
    for (int i = 0; i < n_ * n_; ++i) change[i] = J[i] - centre[i];
    for (int i = 0; i < n_; ++i) {
      double row[kRoom] = {};
      for (int j = 0; j < n_; ++j)
        for (int k = 0; k < n_; ++k) row[k] += inverse[i * n_ + j] * change[j * n_ + k];
      for (int k = 0; k < n_; ++k) deviation[i * n_ + k] = std::max(deviation[i * n_ + k], std::fabs(row[k]));
    }
  }
  double largest = 0, along[kRoom] = {};
  for (int i = 0; i < n_; ++i) {
    const double own = High(cell)[i] - Low(cell)[i];
    rows[i] = 0;
    for (int k = 0; k < n_; ++k) {
      const double part = own > 0 ? kSpread * deviation[i * n_ + k] * (High(cell)[k] - Low(cell)[k]) / own : 0;
      rows[i] += part;
      along[k] += part;
    }
    if (!(rows[i] <= DBL_MAX)) rows[i] = DBL_MAX;
    largest = std::max(largest, rows[i]);
  }
  widest = static_cast<int>(std::max_element(along, along + n_) - along);
  return largest;
}

// Adds to the row sums what the values of the samples betray and their Jacobians don't show; the largest is returned.
double VekMathRootSearch::AddHiddenSpread(double* cell, const VekMathSmallLu& lu, double* rows) const {
  double hidden[kRoom] = {}, surprise[kRoom], largest = 0;
  for (int s = 0; s < corners_; ++s) {
    Surprise(cell, s, surprise);
    lu.Solve(surprise, surprise);
    for (int i = 0; i < n_; ++i) hidden[i] = std::max(hidden[i], std::fabs(surprise[i]));
  }
  for (int i = 0; i < n_; ++i) {
    const double half = 0.5 * (High(cell)[i] - Low(cell)[i]);
    if (half > 0) rows[i] = std::max(rows[i], rows[i] / kSpread + kSwing * hidden[i] / half);
    largest = std::max(largest, rows[i]);
  }
  return largest;
}

int VekMathRootSearch::FindWidest(double* cell) const {
  int best = 0;
  double largest = -1;
  for (int k = 0; k < n_; ++k) {
    const double width = (High(cell)[k] - Low(cell)[k]) / Width(k);
    if (width > largest * (1 + 1e-9)) largest = width, best = k;
  }
  return best;
}

void VekMathRootSearch::Halve(const std::vector<double>& source, int k) {
  double* parent = const_cast<double*>(source.data());
  const double middle = 0.5 * (Low(parent)[k] + High(parent)[k]);
  const size_t first = stack_.size();
  stack_.insert(stack_.end(), source.begin(), source.end());
  stack_.insert(stack_.end(), source.begin(), source.end());
  double* halves[2] = {stack_.data() + first + cellSize_, stack_.data() + first};  // the lower half is treated first
  High(halves[0])[k] = middle;
  Low(halves[1])[k] = middle;
  ++Depth(halves[0]);
  ++Depth(halves[1]);
  if (n_ <= kMaxCornerDimension) {
    double x[kRoom];
    for (int s = 0; s < corners_; ++s) {
      if (s >> k & 1) continue;
      const int upper = s | 1 << k;
      for (int j = 0; j < n_; ++j) x[j] = s >> j & 1 ? High(parent)[j] : Low(parent)[j];
      x[k] = middle;
      EvaluateAt(x, Sample(halves[0], upper));
      std::copy_n(Sample(halves[0], upper), sampleSize_, Sample(halves[1], s));
    }
  } else {
    EvaluateFaces(halves[0]);
    EvaluateFaces(halves[1]);
  }
  EvaluateCentre(halves[0]);
  EvaluateCentre(halves[1]);
}
