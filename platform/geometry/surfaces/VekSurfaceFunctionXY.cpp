#include "VekSurfaceFunctionXY.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <typeinfo>

#include "VekSurfaceJet.h"

namespace {

// The last jets of this thread. Two surfaces are evaluated in turn by most solvers, at a value and its neighbours, so a
// few entries are enough. Surfaces are identified by their stamp, because another one may have the same address later.
template <class T, int N>
struct Memo {
  static constexpr int kEntries = 8;
  struct Entry {
    uint64_t stamp = 0;
    unsigned changes = 0;
    int i = 0, j = 0, order = -1;
    T u{}, v{};
    T jet[3 * VekJetSize(N)];
  };
  Entry entries[kEntries];

  // Nothing of the address: what is still remembered, and with it the last bit of a result, is the same in every run.
  static size_t Mix(double u, double v, unsigned tag) {
    uint64_t a, b;
    std::memcpy(&a, &u, sizeof a);
    std::memcpy(&b, &v, sizeof b);
    const uint64_t mixed = (a ^ (b << 1) ^ tag) * 0x9E3779B97F4A7C15ull;
    return size_t(mixed >> 61);
  }
};

bool Same(double a, double b) { return a == b; }
bool Same(const VekMathInterval& a, const VekMathInterval& b) {
  return a.GetMin() == b.GetMin() && a.GetMax() == b.GetMax();
}
double Key(double a) { return a; }
double Key(const VekMathInterval& a) { return a.GetMin() + 0.5 * a.GetMax(); }

// The surface's jet of at least the order, from memory when it is there.
template <class T, int N, class Compute>
const T* Remember(const VekSurface& surface, int i, int j, const T& u, const T& v, int order, Compute&& compute) {
  thread_local Memo<T, N> memo;
  const unsigned changes = surface.GetChangeCounter(), tag = surface.GetPersistentTag();
  auto& entry = memo.entries[Memo<T, N>::Mix(Key(u), Key(v), tag)];
  if (entry.stamp == surface.GetStamp() && entry.order >= order && entry.changes == changes && entry.i == i &&
      entry.j == j && Same(entry.u, u) && Same(entry.v, v))
    return entry.jet;
  entry.order = -1;  // stays so when the evaluation throws
  compute(entry.jet);
  entry.stamp = surface.GetStamp(), entry.changes = changes;
  entry.i = i, entry.j = j, entry.u = u, entry.v = v, entry.order = order;
  return entry.jet;
}

// The last grid of this thread, all coordinates.
struct Grid {
  static constexpr int kSide = 64, kNumbers = 3072;
  uint64_t stamp;
  unsigned changes;
  int i, j, order, nx, ny;
  double lowU, lowV;  // what x and y count from
  double x[kSide], y[kSide], jets[kNumbers];
};
constinit thread_local Grid lastGrid{};

VekMathInterval Intersection(const VekMathInterval& a, const VekMathInterval& b) {
  const double low = std::max(a.GetMin(), b.GetMin()), high = std::min(a.GetMax(), b.GetMax());
  return low <= high ? VekMathInterval(low, high) : a;  // apart only by rounding
}

}  // namespace

VekSurfaceFunctionXY::VekSurfaceFunctionXY(const VekSurface& surface, int i, int j, int coordinate, double startU,
                                           double startV)
    : surface_(surface), i_(i), j_(j), coordinate_(coordinate), isWhole_(false) {
  const VekSurParamReference* const reference = surface.GetParamReference();
  lowU_ = reference->GetLowU(i) + startU;
  lowV_ = reference->GetLowV(j) + startV;
}

VekSurfaceFunctionXY::VekSurfaceFunctionXY(const VekSurface& surface, int coordinate)
    : surface_(surface), i_(0), j_(0), coordinate_(coordinate), isWhole_(true), lowU_(0), lowV_(0) {}

const double* VekSurfaceFunctionXY::GetCoefficients(double x, double y, int order) const {
  const double u = lowU_ + x, v = lowV_ + y;
  int i = i_, j = j_;
  if (isWhole_) surface_.GetParamReference()->Locate(u, v, i, j);
  return Remember<double, 3>(surface_, i, j, u, v, order,
                             [&](double* out) { surface_.EvalJet(i, j, u, v, order, out); });
}

bool VekSurfaceFunctionXY::EvalTogether(const VekMathFunctionXY* const xyz[3], double x, double y, int order,
                                        double* jet) const {
  for (int c = 0; c < 3; ++c) {
    if (xyz[c] == this && coordinate_ == c) continue;
    if (typeid(*xyz[c]) != typeid(VekSurfaceFunctionXY)) return false;
    const auto& other = static_cast<const VekSurfaceFunctionXY&>(*xyz[c]);
    if (&other.surface_ != &surface_ || other.coordinate_ != c || other.i_ != i_ || other.j_ != j_ ||
        other.isWhole_ != isWhole_ || other.lowU_ != lowU_ || other.lowV_ != lowV_)
      return false;
  }
  EvalAllCoordinates(x, y, order, jet);
  return true;
}

void VekSurfaceFunctionXY::EvalAllCoordinates(double x, double y, int order, double* jet) const {
  const double* const all = GetCoefficients(x, y, order);
  std::copy_n(all, 3 * VekJetSize(std::min(order, 1)), jet);
  for (int k = 3; k < VekJetSize(order); ++k)
    for (int c = 0; c < 3; ++c) jet[3 * k + c] = kVekJetFactor[k] * all[3 * k + c];
}

void VekSurfaceFunctionXY::EvalJet(double x, double y, int order, double* jet) const {
  const double* const all = GetCoefficients(x, y, order);
  for (int k = 0; k < VekJetSize(order); ++k) jet[k] = kVekJetFactor[k] * all[3 * k + coordinate_];
}

void VekSurfaceFunctionXY::EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order,
                                   VekMathInterval* jet) const {
  const VekMathInterval u = x + lowU_, v = y + lowV_;
  int i0 = i_, j0 = j_, i1 = i_, j1 = j_;
  if (isWhole_) {
    surface_.GetParamReference()->Locate(u.GetMin(), v.GetMin(), i0, j0);
    surface_.GetParamReference()->Locate(u.GetMax(), v.GetMax(), i1, j1);
  }
  const VekSurPatchAxis* const axisU = surface_.GetParamReference()->GetAxisU();
  const VekSurPatchAxis* const axisV = surface_.GetParamReference()->GetAxisV();
  for (int i = i0; i <= i1; ++i)
    for (int j = j0; j <= j1; ++j) {
      const double uLow = i == i0 ? u.GetMin() : axisU->GetLow(i), uHigh = i == i1 ? u.GetMax() : axisU->GetLow(i + 1);
      const double vLow = j == j0 ? v.GetMin() : axisV->GetLow(j), vHigh = j == j1 ? v.GetMax() : axisV->GetLow(j + 1);
      const VekMathInterval partU(uLow, uHigh), partV(vLow, vHigh);
      const bool exact = surface_.HasExactImages();
      const int continuity = exact ? 3 : surface_.GetContinuityInPatch(i, j);
      const int needed = exact ? order : order + 1;
      const VekMathInterval* const all = Remember<VekMathInterval, 3>(
          surface_, i, j, partU, partV, needed,
          [&](VekMathInterval* out) { surface_.EvalJet(i, j, partU, partV, needed, out); });
      double middle[3 * VekJetSize(2)];
      if (!exact) surface_.EvalJet(i, j, partU.Middle(), partV.Middle(), order, middle);
      const VekMathInterval du = partU - partU.Middle(), dv = partV - partV.Middle();
      for (int n = 0, k = 0; n <= order; ++n)
        for (int b = 0; b <= n; ++b, ++k) {
          const int a = n - b;
          VekMathInterval image = all[3 * k + coordinate_];
          if (!exact && n <= continuity) {  // the value in the middle and the slopes over the part
            const double value = middle[3 * k + coordinate_], noise = 1e-14 * std::fabs(value);
            const VekMathInterval centred = VekMathInterval(value - noise, value + noise) +
                                            double(a + 1) * all[3 * VekJetIndex(a + 1, b) + coordinate_] * du +
                                            double(b + 1) * all[3 * VekJetIndex(a, b + 1) + coordinate_] * dv;
            image = Intersection(image, centred);
          }
          image = kVekJetFactor[k] * image;
          jet[k] = i == i0 && j == j0 ? image
                                      : VekMathInterval(std::min(jet[k].GetMin(), image.GetMin()),
                                                        std::max(jet[k].GetMax(), image.GetMax()));
        }
    }
}

void VekSurfaceFunctionXY::EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f,
                                    double* fx, double* fy, double* fxx, double* fxy, double* fyy) const {
  const int order = options & VekEvalSecond ? 2 : options & VekEvalFirst ? 1 : 0, size = VekJetSize(order);
  if (nx > Grid::kSide || ny > Grid::kSide || 3 * size * nx * ny > Grid::kNumbers || !(options & VekEvalUpToSecond)) {
    VekMathFunctionXY::EvalGrid(nx, x, ny, y, options, f, fx, fy, fxx, fxy, fyy);
    return;
  }
  Grid& grid = lastGrid;
  const unsigned changes = surface_.GetChangeCounter();
  const int patchU = isWhole_ ? INT_MIN : i_, patchV = isWhole_ ? INT_MIN : j_;
  if (grid.stamp != surface_.GetStamp() || grid.changes != changes || grid.i != patchU || grid.j != patchV ||
      grid.order != order || grid.nx != nx || grid.ny != ny || grid.lowU != lowU_ || grid.lowV != lowV_ ||
      !std::equal(x, x + nx, grid.x) || !std::equal(y, y + ny, grid.y)) {
    grid.stamp = 0;  // stays so when an evaluation throws
    double* jet = grid.jets;
    for (int a = 0; a < nx; ++a)
      for (int b = 0; b < ny; ++b, jet += 3 * size) {
        const double u = lowU_ + x[a], v = lowV_ + y[b];
        int i = i_, j = j_;
        if (isWhole_) surface_.GetParamReference()->Locate(u, v, i, j);
        surface_.EvalJet(i, j, u, v, order, jet);
      }
    std::copy(x, x + nx, grid.x), std::copy(y, y + ny, grid.y);
    grid.stamp = surface_.GetStamp(), grid.changes = changes;
    grid.i = patchU, grid.j = patchV, grid.order = order, grid.nx = nx, grid.ny = ny;
    grid.lowU = lowU_, grid.lowV = lowV_;
  }
  double* const out[6] = {options & VekEvalValue ? f : nullptr,    options & VekEvalFirst ? fx : nullptr,
                          options & VekEvalFirst ? fy : nullptr,   options & VekEvalSecond ? fxx : nullptr,
                          options & VekEvalSecond ? fxy : nullptr, options & VekEvalSecond ? fyy : nullptr};
  for (int k = 0; k < size; ++k)
    if (out[k])
      for (int n = 0; n < nx * ny; ++n) out[k][n] = kVekJetFactor[k] * grid.jets[3 * (size * n + k) + coordinate_];
}
