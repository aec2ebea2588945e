#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <vector>

#include "VekMathInterruption.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSquareProblem.h"
#include "VekTrace.h"

// The box is divided into cells. A cell is dropped when sampled values and derivatives leave no room for a root, solved
// by Newton's method when the Jacobian varies so little that it can hold one root at most, and halved otherwise. Near
// singular roots, where that never comes, the search stops at a small size: the partner of a root close to a fold is
// found by following the fold.

namespace {

constexpr int kRoom = VekMathSquareProblem::kRoom;
constexpr int kMaxCells = 20000;
constexpr int kMostCells = 80000;       // however many roots there are
constexpr int kCellsOfARoot = 250;      // that each root found adds to them, unless it lies beside another one
constexpr double kBeside = 1e-3;        // of the box: roots crowd like this along lines on which every place seems one
constexpr int kMaxCornerDimension = 4;  // above, cells are sampled at the middles of their faces
constexpr double kSafety = 1.5;         // derivatives between the samples exceed the sampled ones by less than half
// The equations, multiplied by the inverse Jacobian of the centre, differ from the identity by less than this in every
// row: the cell then holds one root at most, and the simplified Newton iteration finds it.
constexpr double kInjective = 0.8;
constexpr double kSpread = 1.2;  // the Jacobian is sampled at the corners, where it is farthest from the centre
// Slopes at the centre differ from the mean of the corners' by less than this part: then the samples represent the
// Jacobian.
constexpr double kResolved = 0.2;
// Slopes that swing between the samples reach about this many times the mean that their values betray.
constexpr double kSwing = 1.5;
constexpr double kEven = 2;           // spread up to which the Jacobian counts as changing evenly
constexpr double kHalfway = 0.6;      // half, and a margin
constexpr double kFold = 0.1;         // flatness below which a root can have a partner nearby
constexpr double kSingular = 1e-5;    // flatness of a root that counts as multiple: polishing leaves half the digits
constexpr int kFirstSingularTry = 3;  // halvings of each unknown before a place with a singular Jacobian is examined
constexpr int kFirstFront = 7;        // the same before values that differ are looked at as a leap or a steep rise

struct Root {
  double x[kRoom];
  double norm;
  double flatness;
};

class Search {
 public:
  Search(VekMathSquareProblem& problem, const double* low, const double* high, const VekMathRootSearchOptions& options)
      : p_(problem), n_(problem.n), low_(low), high_(high), options_(options) {
    corners_ = n_ <= kMaxCornerDimension ? 1 << n_ : 2 * n_;
    sampleSize_ = n_ + n_ * n_;
    cellSize_ = 2 * n_ + 1 + (corners_ + 1) * sampleSize_;
  }

  VekMathDiagnostic Run();

  std::vector<Root> roots;
  bool proved = true;

 private:
  // A cell: low and high corner, the number of halvings, then the samples (values and Jacobian) of the corners or face
  // middles, and of the centre.
  double* Low(double* cell) const { return cell; }
  double* High(double* cell) const { return cell + n_; }
  double& Depth(double* cell) const { return cell[2 * n_]; }
  double* Sample(double* cell, int s) const { return cell + 2 * n_ + 1 + s * sampleSize_; }
  double* Centre(double* cell) const { return Sample(cell, corners_); }

  double Width(int k) const { return high_[k] > low_[k] ? high_[k] - low_[k] : 1.0; }

  void EvaluateAt(const double* x, double* sample) { p_.Eval(x, sample, sample + n_); }
  void EvaluateCentre(double* cell);
  void EvaluateFaces(double* cell);
  void FirstCells();
  bool IsEmptyBySamples(double* cell) const;
  void Surprise(double* cell, int s, double* surprise) const;
  bool IsResolved(double* cell) const;
  using Place = std::array<double, kRoom>;
  Place GetPlace(double* cell, int s) const;
  struct Front {
    int equation;
    double height;  // that it has on both sides
    Place ends[2];  // with a negative value, and with a positive one
  };
  std::vector<Front> FindFronts(double* cell, bool& isAside) const;
  bool FindTurn(const Front& front, Place ends[2], Place& turn);
  bool FollowFronts(double* cell, const std::vector<Front>& fronts, Place& x);
  bool SearchFronts(double* cell, bool isLast);
  void Treat(std::vector<double>& cell);
  void Halve(const std::vector<double>& cell, int k);
  int UnknownThatMoves(double* cell) const;
  double Spread(double* cell, const VekMathSmallLu& lu, double* rows, int& widest) const;
  double AddHiddenSpread(double* cell, const VekMathSmallLu& lu, double* rows) const;
  bool Newton(double* x);  // whether it leads to a root
  void Spend(const VekMathBoxNewton& newton) { spent_ += newton.evaluations / 8; }
  void Take(const VekMathBoxNewton& newton, const double* x);
  bool Add(const VekMathBoxNewton& newton, const double* x, bool exact);
  struct Fold {
    double vertex, half;  // along the direction, in units of the box; half < 0: no zeros
    double direction[kRoom];
  };
  bool FindFold(const double* x, Fold& fold);
  bool IsExplained(double* cell) const;
  bool IsContinuum();
  double Distance(const double* a, const double* b) const {
    double largest = 0;
    for (int k = 0; k < n_; ++k) largest = std::max(largest, std::fabs(a[k] - b[k]) / Width(k));
    return largest;
  }

  VekMathSquareProblem& p_;
  const int n_;
  const double *low_, *high_;
  const VekMathRootSearchOptions& options_;
  int corners_, sampleSize_, cellSize_;
  std::vector<double> stack_;  // cells one after the other, the last is treated next
  int apart_ = 0;              // the roots found, those beside others left out
  size_t checkedSingular_ = 2;
  bool continuum_ = false;
  int spent_ = 0;  // cells, and Newton's iterations in their measure
};

void Search::EvaluateCentre(double* cell) {
  double x[kRoom];
  for (int k = 0; k < n_; ++k) x[k] = 0.5 * (Low(cell)[k] + High(cell)[k]);
  EvaluateAt(x, Centre(cell));
}

void Search::EvaluateFaces(double* cell) {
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
void Search::FirstCells() {
  int cells[kRoom], vertices[kRoom];
  size_t total = 1;
  for (int k = 0; k < n_; ++k) {
    cells[k] = high_[k] > low_[k] ? std::clamp((options_.samples[k]) / 2, 1, 2000) : 1;
    vertices[k] = cells[k] + 1;
    total *= static_cast<size_t>(cells[k]);
  }
  while (total > kMaxCells) {  // an excessive wish: thin out the densest direction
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
bool Search::IsEmptyBySamples(double* cell) const {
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
void Search::Surprise(double* cell, int s, double* surprise) const {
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
bool Search::IsResolved(double* cell) const {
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
Search::Place Search::GetPlace(double* cell, int s) const {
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
std::vector<Search::Front> Search::FindFronts(double* cell, bool& isAside) const {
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
    if (flattest > kEvenly * steepest && steepest > kEvenly * (most[0] + most[1])) continue;
    fronts.push_back({i, std::min(most[0], most[1]), {GetPlace(cell, withSign[0]), GetPlace(cell, withSign[1])}});
    if (least > kFar * steepest && !isAside) isAside = true, std::swap(fronts.front(), fronts.back());
  }
  return fronts;
}

// Halves the way between two places with opposite signs, down to the accuracy of numbers, until the value is on its way
// from one sign to the other. False where it leaps.
bool Search::FindTurn(const Front& front, Place ends[2], Place& turn) {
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
bool Search::FollowFronts(double* cell, const std::vector<Front>& fronts, Place& x) {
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
bool Search::SearchFronts(double* cell, bool isLast) {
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
double Search::Spread(double* cell, const VekMathSmallLu& lu, double* rows, int& widest) const {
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
double Search::AddHiddenSpread(double* cell, const VekMathSmallLu& lu, double* rows) const {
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

int Search::UnknownThatMoves(double* cell) const {
  // Relative to the whole box first: cells must not become needles.
  int best = 0;
  double largest = -1;
  for (int k = 0; k < n_; ++k) {
    const double width = (High(cell)[k] - Low(cell)[k]) / Width(k);
    if (width > largest * (1 + 1e-9)) largest = width, best = k;
  }
  return best;
}

void Search::Halve(const std::vector<double>& source, int k) {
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

// `exact`: the root is known to rounding. Multiple ones are found to half the digits only.
bool Search::Add(const VekMathBoxNewton& newton, const double* x, bool exact) {
  Root root;
  std::copy_n(x, n_, root.x);
  root.norm = VekMathDot(n_, newton.f, newton.f);
  root.flatness = newton.flatness;
  for (Root& known : roots) {
    bool same = true;
    for (int k = 0; k < n_ && same; ++k) same = std::fabs(known.x[k] - x[k]) <= options_.distance;
    if (!same && !exact && known.flatness < kSingular && root.flatness < kSingular) same = Distance(known.x, x) < 1e-5;
    if (!same && Distance(known.x, x) < 1e-10) same = true;
    if (!same) continue;
    if (root.norm < known.norm) {
      std::copy_n(x, n_, known.x);
      known.norm = root.norm;
      known.flatness = std::min(known.flatness, root.flatness);
    }
    return false;
  }
  apart_ += std::none_of(roots.begin(), roots.end(), [&](const Root& known) { return Distance(known.x, x) < kBeside; });
  roots.push_back(root);
  return true;
}

bool Search::Newton(double* x) {
  VekMathBoxNewton newton;
  newton.Run(p_, low_, high_, x);
  Spend(newton);
  if (newton.solved) Take(newton, x);
  return newton.solved;
}

// Where the Jacobian is flat two roots may lie close together, the solutions of a parabola along the flattest
// direction. The point found is one of them, or the fold between them if the equations are small enough there.
void Search::Take(const VekMathBoxNewton& newton, const double* x) {
  constexpr double kFar = 0.15;  // in units of the box
  Fold fold;
  if (newton.flatness >= kFold || !FindFold(x, fold) || !(std::fabs(fold.vertex) < kFar)) {
    Add(newton, x, false);
    return;
  }
  double breadth = 0;
  for (int k = 0; k < n_; ++k) breadth = std::max(breadth, 2 * fold.half * std::fabs(fold.direction[k]) * Width(k));
  if (!(breadth > options_.distance)) {  // touching
    Add(newton, x, false);
    return;
  }
  const bool isRoot = std::fabs(std::fabs(fold.vertex) - fold.half) < 0.1 * fold.half;
  if (isRoot && !Add(newton, x, true)) return;
  for (const double side : {-1.0, 1.0}) {
    if (isRoot && side * fold.vertex < 0) continue;  // the point itself
    for (const double factor : {1.0, 1.5, 0.7}) {
      VekMathBoxNewton other;
      double at[kRoom];
      for (int k = 0; k < n_; ++k)
        at[k] = std::clamp(x[k] + factor * (fold.vertex + side * fold.half) * fold.direction[k] * Width(k), low_[k],
                           high_[k]);
      other.Run(p_, low_, high_, at);
      Spend(other);
      if (other.solved && Add(other, at, true)) break;
    }
  }
}

bool Search::FindFold(const double* x, Fold& fold) {
  constexpr double h = 1e-4;        // in units of the box: balances rounding and the change of the second derivative
  constexpr double kNoise = 2e-14;  // twice the parabola's height between its zeros, below which they are no two
  double f[kRoom], J[kRoom * kRoom], a[kRoom * kRoom], w[kRoom], v[kRoom * kRoom], factors[kRoom];
  p_.Eval(x, f, J);
  for (int i = 0; i < n_; ++i) {
    double largest = DBL_MIN;
    for (int k = 0; k < n_; ++k) largest = std::max(largest, std::fabs(J[i * n_ + k] * Width(k)));
    factors[i] = 1 / largest;
    for (int k = 0; k < n_; ++k) a[i * n_ + k] = J[i * n_ + k] * Width(k) * factors[i];
  }
  VekMathSmallSvd(n_, n_, a, w, v);
  double at[2][kRoom], moved[2][kRoom * kRoom], transposed[kRoom * kRoom], unused[kRoom];
  for (int k = 0; k < n_; ++k) {
    fold.direction[k] = v[k * n_ + n_ - 1];
    at[0][k] = x[k] + h * fold.direction[k] * Width(k);
    at[1][k] = x[k] - h * fold.direction[k] * Width(k);
  }
  for (int i = 0; i < 2; ++i) p_.Eval(at[i], unused, moved[i]);
  // The left vector that belongs to the flattest direction: the one orthogonal to the images of all others.
  for (int i = 0; i < n_; ++i)
    for (int k = 0; k < n_; ++k) transposed[k * n_ + i] = a[i * n_ + k];
  VekMathSmallSvd(n_, n_, transposed, w, v);
  double value = 0, slope = 0, bend = 0;
  for (int i = 0; i < n_; ++i) {
    const double left = v[i * n_ + n_ - 1];
    value += left * f[i] * factors[i];
    for (int k = 0; k < n_; ++k) {
      const double change = (moved[0][i * n_ + k] - moved[1][i * n_ + k]) * Width(k) * factors[i] / (2 * h);
      slope += left * a[i * n_ + k] * fold.direction[k];
      bend += left * change * fold.direction[k];
    }
  }
  if (!(std::fabs(bend) > 1e-12)) return false;
  fold.vertex = -slope / bend;
  const double square = fold.vertex * fold.vertex - 2 * value / bend;
  fold.half = std::fabs(bend) * square > kNoise ? std::sqrt(square) : -1;
  return true;
}

// A small cell beside a known root where the Jacobian is singular, or nearly so: the fold was followed from there.
bool Search::IsExplained(double* cell) const {
  double size = 0, centre[kRoom];
  for (int k = 0; k < n_; ++k) {
    size = std::max(size, (High(cell)[k] - Low(cell)[k]) / Width(k));
    centre[k] = 0.5 * (High(cell)[k] + Low(cell)[k]);
  }
  for (const Root& root : roots)
    if (root.flatness < kFold && Distance(root.x, centre) < 3 * size) return true;
  return false;
}

// Singular roots that are joined by roots between them.
bool Search::IsContinuum() {
  std::vector<const Root*> singular;
  for (const Root& root : roots)
    if (root.flatness < kSingular) singular.push_back(&root);
  if (singular.size() <= checkedSingular_) return false;
  checkedSingular_ = singular.size() * 3 / 2;  // each look goes through all of them
  int joined = 0;
  const std::vector<Root> known = roots;
  for (size_t i = 0; i + 1 < singular.size() && joined < 2; ++i) {
    // The nearest other one.
    const Root* other = nullptr;
    for (const Root* root : singular)
      if (root != singular[i] && (!other || Distance(root->x, singular[i]->x) < Distance(other->x, singular[i]->x)))
        other = root;
    const double gap = Distance(other->x, singular[i]->x);
    bool all = true;
    for (const double part : {0.5, 0.25, 0.8}) {
      double x[kRoom], from[kRoom];
      for (int k = 0; k < n_; ++k) from[k] = x[k] = (1 - part) * singular[i]->x[k] + part * other->x[k];
      VekMathBoxNewton newton;
      newton.Run(p_, low_, high_, x);
      Spend(newton);
      all = newton.solved && newton.flatness < kSingular && Distance(x, from) < 0.15 * gap;
      if (!all) break;
    }
    joined += all;
  }
  return joined >= 2;
}

void Search::Treat(std::vector<double>& storage) {
  double* cell = storage.data();
  if (Depth(cell) > 0 && IsEmptyBySamples(cell)) return;  // the first cells are not
  double size = 0, x[kRoom], rows[kRoom];
  for (int k = 0; k < n_; ++k) size = std::max(size, (High(cell)[k] - Low(cell)[k]) / Width(k));
  for (int k = 0; k < n_; ++k) x[k] = 0.5 * (Low(cell)[k] + High(cell)[k]);
  if (p_.HoldsNoRoot(Low(cell), High(cell))) return;
  const double level = -std::log2(size);
  if (level >= kFirstFront && SearchFronts(cell, false)) return;

  VekMathSmallLu lu;
  int widest = UnknownThatMoves(cell);
  const bool regular = lu.Factor(n_, Centre(cell) + n_);
  if (regular) {
    double step[kRoom];
    int along = widest;
    double spread = Spread(cell, lu, rows, along);
    lu.Solve(Centre(cell), step);
    // On the way to a root the Jacobian differs from the centre's by half as much as at the border, when it changes
    // evenly: that is how far the root may lie from where the centre's leads. More than that, and it is not here.
    const auto leadsAway = [&] {
      const double part = spread < kEven ? kHalfway : 1;
      for (int k = 0; k < n_; ++k) {
        const double half = 0.5 * (High(cell)[k] - Low(cell)[k]);
        if (std::fabs(step[k]) > half * (1 + part * rows[k]) * (1 + 1e-9) + 1e-12 * (std::fabs(x[k]) + Width(k)))
          return true;
      }
      return false;
    };
    const bool away = leadsAway() && spread < DBL_MAX && IsResolved(cell);
    if (away || spread < kInjective) spread = AddHiddenSpread(cell, lu, rows);
    if (away && leadsAway()) return;
    if (spread < kInjective) {
      // In the cell alone: elsewhere Newton could end at a root that belongs to another one.
      double low[kRoom], high[kRoom];
      for (int k = 0; k < n_; ++k) {
        const double margin = 0.25 * (High(cell)[k] - Low(cell)[k]);
        low[k] = std::max(low_[k], Low(cell)[k] - margin);
        high[k] = std::min(high_[k], High(cell)[k] + margin);
        x[k] = std::clamp(x[k] - step[k], Low(cell)[k], High(cell)[k]);
      }
      VekMathBoxNewton newton;
      newton.Run(p_, low, high, x);
      Spend(newton);
      if (newton.solved) Take(newton, x);
      return;
    }
    if ((High(cell)[along] - Low(cell)[along]) > 0.25 * size * Width(along)) widest = along;
  }
  if (options_.easy && Depth(cell) >= n_) {  // each unknown halved once
    Newton(x);
    return;
  }
  // A root of higher multiplicity, a fold, or a continuum: the cells around it never become simple.
  if (level >= kFirstSingularTry) {
    if (std::fmod(Depth(cell), 2.0 * n_) == 0 || level >= options_.singularLevels) {
      if (!IsExplained(cell) && !Newton(x) && level >= options_.singularLevels) SearchFronts(cell, true);
      continuum_ = IsContinuum();
      if (continuum_) return;
    }
    if (level >= options_.singularLevels || (level >= 0.7 * options_.singularLevels && IsExplained(cell))) return;
  }
  Halve(storage, widest);
}

VekMathDiagnostic Search::Run() {
  FirstCells();
  std::vector<double> cell(static_cast<size_t>(cellSize_));
  const int first = kMaxCells + static_cast<int>(stack_.size() / cellSize_);
  while (!stack_.empty() && !continuum_ && static_cast<int>(roots.size()) <= options_.maxRoots) {
    VekMathInterruption::Check();
    std::copy(stack_.end() - cellSize_, stack_.end(), cell.begin());
    stack_.resize(stack_.size() - cellSize_);
    const int budget = std::min(first + kCellsOfARoot * apart_, std::max(first, kMostCells));
    if (++spent_ <= budget) {
      Treat(cell);
      continue;
    }
    // Out of budget: one attempt for each remaining place that may hold a root.
    proved = false;
    if (spent_ > 2 * budget) break;
    double x[kRoom];
    for (int k = 0; k < n_; ++k) x[k] = 0.5 * (Low(cell.data())[k] + High(cell.data())[k]);
    if (!IsEmptyBySamples(cell.data()) && !IsExplained(cell.data())) Newton(x);
  }
  if (continuum_) return VekMathIllConditionnedSystem;
  return static_cast<int>(roots.size()) > options_.maxRoots ? VekMathMaxIteration : VekMathOK;
}

}  // namespace

VekTrace& VekMathSolverTrace() {
  static VekTrace trace("VekMathSolvers", "Solvers of equations\n", 0, "STDERR", 0);
  return trace;
}

VekMathDiagnostic VekMathFindRoots(VekMathSquareProblem& problem, const double* low, const double* high,
                                   const VekMathRootSearchOptions& options, VekMathSetOfPointsND& roots, bool& proved) {
  const int n = problem.n;
  // Roots beyond the border by less than the distance that separates two roots lie on it.
  double wide[2][kRoom];
  for (int k = 0; k < n; ++k) {
    wide[0][k] = low[k] - options.distance;
    wide[1][k] = high[k] + options.distance;
  }
  Search search(problem, wide[0], wide[1], options);
  const VekMathDiagnostic diagnostic = search.Run();
  proved = search.proved;
  std::vector<Root>& found = search.roots;
  for (Root& root : found)
    for (int k = 0; k < n; ++k) root.x[k] = std::clamp(root.x[k], low[k], high[k]);
  const auto before = [&](const Root& a, const Root& b) {
    for (int k = 0; k < n; ++k) {
      const double noise = 1e-10 * (high[k] - low[k]) + 1e-14 * std::fabs(a.x[k]);
      if (a.x[k] < b.x[k] - noise) return true;
      if (a.x[k] > b.x[k] + noise) return false;
    }
    return false;
  };
  // Insertion: "equal up to rounding" is no order that std::sort may rely on.
  for (size_t i = 1; i < found.size(); ++i)
    for (size_t k = i; k > 0 && before(found[k], found[k - 1]); --k) std::swap(found[k], found[k - 1]);
  if (options.bestOnly && !found.empty()) {
    const auto best =
        std::min_element(found.begin(), found.end(), [](const Root& a, const Root& b) { return a.norm < b.norm; });
    found = {*best};
  }
  if (diagnostic == VekMathIllConditionnedSystem) {
    // The extreme ones of each unknown stand for the whole.
    std::vector<char> keep(found.size(), 0);
    for (int k = 0; k < n; ++k) {
      const auto less = [k](const Root& a, const Root& b) { return a.x[k] < b.x[k]; };
      const auto [least, most] = std::minmax_element(found.begin(), found.end(), less);
      if (most->x[k] - least->x[k] > options.distance) keep[least - found.begin()] = keep[most - found.begin()] = 1;
    }
    size_t kept = 0;
    for (size_t i = 0; i < found.size(); ++i)
      if (keep[i]) found[kept++] = found[i];
    found.resize(std::max<size_t>(kept, found.empty() ? 0 : 1));
  }
  for (const Root& root : found) {
    if (roots.GetNumberOfPoints() >= options.maxRoots) break;
    roots.AddPoint(root.x);
  }
  if (proved) return diagnostic;
  VekMathSolverTrace().Write("The search for all roots of a system ended before its proof: roots may be missing\n");
  return diagnostic == VekMathOK ? VekMathMaxIteration : diagnostic;
}
