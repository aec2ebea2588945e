/*
 * Stores a box of N intervals and answers the geometric questions of a search: centre, nearest
 * point, and where a segment or line crosses the faces. Constructors and assignment first call
 * Adopt, which sets dimension and storage, and then fill in the bounds, because SetCoords copies
 * as many values as dim_ demands.
 */
#include "VekMathIntervalND.h"

VekMathIntervalND::VekMathIntervalND(int dim) {
  Adopt(dim);
  std::fill_n(bounds_, 2 * dim_, 0.0);
}

VekMathIntervalND::VekMathIntervalND(int dim, const double* bounds) {
  Adopt(dim);
  SetCoords(bounds);
}

VekMathIntervalND::VekMathIntervalND(const VekMathIntervalND& other) : VekPooled(other) {
  Adopt(other.dim_);
  SetCoords(other.bounds_);
}

VekMathIntervalND& VekMathIntervalND::operator=(const VekMathIntervalND& other) {
  if (this == &other) return *this;
  Adopt(other.dim_);
  SetCoords(other.bounds_);
  return *this;
}

VekMathIntervalND::~VekMathIntervalND() {
  if (bounds_ != own_) delete[] bounds_;
}

void VekMathIntervalND::Adopt(int dim) {
  if (dim == dim_) return;
  // Allocated before the old array is released, so a failed allocation leaves the box as it was.
  double* room = dim <= kInside ? own_ : new double[2 * static_cast<size_t>(dim)];
  if (bounds_ != own_) delete[] bounds_;
  bounds_ = room;
  dim_ = dim;
}

void VekMathIntervalND::SetCoords(const double* bounds) { std::copy_n(bounds, 2 * dim_, bounds_); }

double VekMathIntervalND::Width() const {
  double sum = 0;
  for (int i = 0; i < dim_; ++i) sum += GetMax(i) - GetMin(i);
  return sum;
}

void VekMathIntervalND::Center(double* x) const {
  for (int i = 0; i < dim_; ++i) x[i] = GetInterval(i).Middle();
}

double VekMathIntervalND::MinSquareDistance(const double* x, double* nearest) const {
  double sum = 0;
  for (int i = 0; i < dim_; ++i) {
    const double inside = std::min(std::max(x[i], GetMin(i)), GetMax(i)), gap = x[i] - inside;
    // Written after the gap has been taken from x[i], which is what lets `nearest` be x itself.
    nearest[i] = inside;
    sum += gap * gap;
  }
  return sum;
}

int VekMathIntervalND::Intersection(const double* a, const double* b, double& t, int& face) const {
  int leaves = 0;
  // Above any fraction of the segment, so the first face found is accepted.
  double first = 2;
  for (int i = 0; i < dim_; ++i) {
    const int side = b[i] > GetMax(i) ? 1 : b[i] < GetMin(i) ? 0 : -1;
    if (side < 0) continue;
    // In the box [0, 1] x [0, 1], going from (0.5, 0.5) to (2.5, 1.5) gives 0.25 for the first
    // coordinate and 0.5 for the second: t = 0.25, face = 1.
    const double bound = side ? GetMax(i) : GetMin(i);
    // A start that rounding put beyond the face leaves at once.
    const double at = (side ? a[i] >= bound : a[i] <= bound) ? 0 : (bound - a[i]) / (b[i] - a[i]);
    if (at >= first) continue;
    first = at;
    face = 2 * i + side;
    leaves = 1;
  }
  if (leaves) t = first;
  return leaves;
}

int VekMathIntervalND::Intersection(const double* x0, const double* dir, double* t, int* faces) const {
  double enter = -HUGE_VAL, exit = HUGE_VAL;
  int in = -1, out = -1;
  for (int i = 0; i < dim_; ++i) {
    if (dir[i] == 0) {
      // A line parallel to these two faces either misses the box or is not limited by them;
      // skipping it also avoids dividing by 0.
      if (x0[i] < GetMin(i) || x0[i] > GetMax(i)) return 0;
      continue;
    }
    const int far = dir[i] > 0;  // the side on which the line leaves
    const double low = (GetMin(i) - x0[i]) / dir[i], high = (GetMax(i) - x0[i]) / dir[i];
    const double from = far ? low : high, to = far ? high : low;
    // The line is inside once it has passed the last entry, and until the first exit.
    if (from > enter) enter = from, in = 2 * i + !far;
    if (to < exit) exit = to, out = 2 * i + far;
  }
  // `in` is still -1 when dir is all zeros, which gives no crossing. A line touching just a corner
  // has enter == exit and still counts as 2.
  if (in < 0 || enter > exit) return 0;
  t[0] = enter, t[1] = exit;
  faces[0] = in, faces[1] = out;
  return 2;
}
