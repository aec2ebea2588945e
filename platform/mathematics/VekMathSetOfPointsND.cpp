/*
 * Keeps points of a dimension chosen at run time as rows of one array, behind two rows with the
 * lowest and highest coordinates. A set may also carry one vector for each point, in a second
 * array with the same row order, and a tangent for each end. Single points enter through
 * InsertRow, while removal of several points and sorting rebuild the rows in Select. Whatever
 * moves rows has to keep the vectors, the count, the cursor and the end tangents in step.
 */
#include "VekMathSetOfPointsND.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <numeric>

#include "VekMathConstants.h"
#include "VekMathSetOfLongs.h"
#include "VekMathTools.h"
#include "VekPlacesInSpace.h"

VekMathSetOfPointsND::VekMathSetOfPointsND(int dim, int capacity) : dim_(dim) {
  // Two rows more than the capacity, for the box in front of the points.
  storage_.reserve(static_cast<size_t>(dim) * (2 + std::max(capacity, 0)));
  storage_.resize(2 * static_cast<size_t>(dim));
  Reset();
}

// Vectors, tangents and the cursor are not copied; AddSet, which needs the first two, adds them
// itself.
VekMathSetOfPointsND::VekMathSetOfPointsND(const VekMathSetOfPointsND& other)
    : VekPooled(other), dim_(other.dim_), count_(other.count_), boxed_(other.boxed_), storage_(other.storage_) {}

VekMathSetOfPointsND& VekMathSetOfPointsND::operator=(const VekMathSetOfPointsND& other) {
  if (this != &other) ReplacePoints(other);
  return *this;
}

VekMathSetOfPointsND::~VekMathSetOfPointsND() = default;

const char* VekMathSetOfPointsND::IsA() const { return "VekMathSetOfPointsND"; }

int VekMathSetOfPointsND::IsAKindOf(const char* name) const { return std::strcmp(name, "VekMathSetOfPointsND") == 0; }

// Whether the set carries vectors is not changed here, only their values go.
void VekMathSetOfPointsND::Reset() {
  storage_.resize(2 * static_cast<size_t>(dim_));
  // The box is inside out while it is empty: the first point lowers every infinite low and raises
  // every high, with no special case.
  std::fill_n(storage_.begin(), dim_, HUGE_VAL);
  std::fill_n(storage_.begin() + dim_, dim_, -HUGE_VAL);
  vectors_.clear();
  for (auto& tangent : tangents_) tangent.clear();
  count_ = 0;
  cursor_ = -1;
  boxed_ = true;
}

// The box only widens. Removing or moving a point does not shrink it, so it may be too large, but
// it does not lose a point that is stored.
void VekMathSetOfPointsND::Surround(const double* x) {
  double *low = storage_.data(), *high = low + dim_;
  for (int k = 0; k < dim_; ++k) {
    low[k] = std::min(low[k], x[k]);
    high[k] = std::max(high[k], x[k]);
  }
}

// True proves that no point lies within `distance`; false proves nothing. With a box from 0 to 10
// and a distance of 0.5, 10.6 is outside and 10.4 is not.
bool VekMathSetOfPointsND::IsOutsideBox(const double* x, double distance) const {
  if (!boxed_) return false;
  const double *low = storage_.data(), *high = low + dim_;
  for (int k = 0; k < dim_; ++k)
    if (x[k] < low[k] - distance || x[k] > high[k] + distance) return true;
  return false;
}

namespace {

// Inserts `dim` values before the position `at` of a store that they may lie in themselves.
void InsertValues(std::vector<double>& store, size_t at, const double* values, int dim) {
  // std::less orders pointers into different arrays, too, for which a plain < has no specified
  // result.
  const std::less<const double*> isBefore;
  const double* begin = store.data();
  const bool isOwn = !isBefore(values, begin) && isBefore(values, begin + store.size());
  // Kept as an offset, because the resize below may move the store and leave `values` dangling.
  const size_t offset = isOwn ? values - begin : 0, size = store.size();
  if (at == size && !isOwn) {  // a track that grows
    if (store.capacity() < size + dim) store.reserve(2 * size + dim);
    for (int k = 0; k < dim; ++k) store.push_back(values[k]);
    return;
  }
  store.resize(size + dim);
  double* place = store.data() + at;
  // Own values at or behind the gap move with the tail: with `dim` 3 and `at` 3, a row at 6 is
  // found at 9 after the shift. The row must not straddle `at`, which holds for whole rows.
  if (isOwn) values = store.data() + offset + (offset >= at ? dim : 0);
  // From the back, since source and target overlap and a forward copy would overwrite values not
  // yet moved.
  std::copy_backward(place, store.data() + size, store.data() + size + dim);
  std::copy_n(values, dim, place);
}

}  // namespace

void VekMathSetOfPointsND::InsertRow(const double* x, const double* v, int index) {
  const size_t at = static_cast<size_t>(index) * dim_;
  // The vector first: it may be one of the points given, which the next line moves.
  if (hasVectors_ && v) InsertValues(vectors_, at, v, dim_);
  // A point without a vector gets a null one, so that row i of both arrays belongs to the same
  // point.
  if (hasVectors_ && !v) vectors_.insert(vectors_.begin() + at, dim_, 0.0);
  InsertValues(storage_, at + 2 * static_cast<size_t>(dim_), x, dim_);
  // Reads the stored copy, as `x` may have pointed into the array that has just moved.
  Surround(Points() + at);
  ++count_;
  // A point inserted at or before the cursor pushes the current one back, and the cursor follows
  // it.
  if (index <= cursor_) ++cursor_;
  if (v && count_ > 1) ForgetTangentAt(index);  // the new end has a vector of its own
}

// With vectors, a cleared tangent is replaced by the vector of the end point, see Tangent. Without
// them there is nothing to fall back on, so the tangent stays.
void VekMathSetOfPointsND::ForgetTangentAt(int index) {
  if (!hasVectors_) return;
  if (index == 0) tangents_[0].clear();
  if (index == count_ - 1) tangents_[1].clear();
}

int VekMathSetOfPointsND::AddPoint(const double* x) {
  InsertRow(x, nullptr, count_);
  return count_ - 1;
}

// Returns the new index, or -1 when a point within `distance` is there already. The box comes
// first because it can spare the search through the points.
int VekMathSetOfPointsND::AddNewPoint(const double* x, double distance) {
  int nearest;
  if (!IsOutsideBox(x, distance) && count_ > 0 && DistanceMin(x, nearest) <= distance) return -1;
  return AddPoint(x);
}

void VekMathSetOfPointsND::InsertPoint(const double* x, int index) { InsertRow(x, nullptr, index); }

void VekMathSetOfPointsND::ReplacePoint(int index, const double* x) {
  double* point = Points() + static_cast<size_t>(index) * dim_;
  std::copy_n(x, dim_, point);
  Surround(point);
}

// Takes over the dimension and the box as well, but not the choice to carry vectors: a receiver
// that carries them gets null ones, and its old tangents go.
void VekMathSetOfPointsND::ReplacePoints(const VekMathSetOfPointsND& other) {
  if (this == &other) return;
  dim_ = other.dim_;
  count_ = other.count_;
  boxed_ = other.boxed_;
  storage_ = other.storage_;
  cursor_ = -1;
  for (auto& tangent : tangents_) tangent.clear();
  if (hasVectors_) vectors_.assign(static_cast<size_t>(count_) * dim_, 0.0);
}

void VekMathSetOfPointsND::SetCoordAtPoint(int index, int coord, double value) {
  double* point = Points() + static_cast<size_t>(index) * dim_;
  point[coord] = value;
  Surround(point);
}

void VekMathSetOfPointsND::RemovePoint(int index) {
  // Must come before the count changes, since it finds the last point by it.
  ForgetTangentAt(index);
  const size_t at = static_cast<size_t>(index) * dim_;
  const auto point = storage_.begin() + 2 * dim_ + at;
  storage_.erase(point, point + dim_);
  if (hasVectors_) vectors_.erase(vectors_.begin() + at, vectors_.begin() + at + dim_);
  --count_;
  if (index <= cursor_) --cursor_;  // Next goes on with the point that follows
}

// Rebuilds the set from the given points in the given order; the indices must be valid. The box is
// taken over as it is.
void VekMathSetOfPointsND::Select(const std::vector<int>& indices) {
  std::vector<double> storage(storage_.begin(), storage_.begin() + 2 * dim_), vectors;
  storage.reserve((indices.size() + 2) * dim_);
  int passed = 0;
  for (const int i : indices) {
    storage.insert(storage.end(), (*this)[i], (*this)[i] + dim_);
    if (hasVectors_) vectors.insert(vectors.end(), Vector(i), Vector(i) + dim_);
    // Counts the chosen points up to the cursor. With the cursor at 2 and 0, 3, 4 chosen, one is
    // passed, the cursor becomes 0 and the old point 3 is next.
    passed += i <= cursor_;
  }
  // A stored tangent survives only if the same point is still at that end; `count_` is still the
  // old count here.
  if (hasVectors_ && (indices.empty() || indices.front() != 0)) tangents_[0].clear();
  if (hasVectors_ && (indices.empty() || indices.back() != count_ - 1)) tangents_[1].clear();
  storage_.swap(storage);
  vectors_.swap(vectors);
  count_ = static_cast<int>(indices.size());
  cursor_ = passed - 1;
}

void VekMathSetOfPointsND::RemovePoints(const VekMathSetOfLongs& indices) {
  // Marking first lets all indices refer to the old numbering; duplicates do no harm and those out
  // of range are skipped.
  std::vector<bool> isRemoved(count_);
  for (int k = 0; k < indices.GetNumberOfElements(); ++k)
    if (const int i = indices.GetElement(k); i >= 0 && i < count_) isRemoved[i] = true;
  std::vector<int> kept;
  for (int i = 0; i < count_; ++i)
    if (!isRemoved[i]) kept.push_back(i);
  Select(kept);
}

void VekMathSetOfPointsND::RemoveMultiplePoints(double distance, int) {
  std::vector<int> kept;
  VekPlacesInSpace places;  // the first coordinates, in which close points are close, too
  for (int i = 0; i < count_; ++i) {
    const double* x = (*this)[i];
    const VekMathPoint place(x[0], dim_ > 1 ? x[1] : 0, dim_ > 2 ? x[2] : 0);
    const double size = std::fabs(place[0]) + std::fabs(place[1]) + std::fabs(place[2]);
    bool isClose = false;
    places.VisitNear(place, std::fabs(distance), [&](size_t k) {
      // The places know three coordinates at most, so the full distance decides: (0, 0, 0, 0) and
      // (0, 0, 0, 5) share a place but are 5 apart.
      isClose = isClose || VekSquareDistanceND(dim_, (*this)[kept[k]], x) < distance * distance;
    });
    if (isClose) continue;
    kept.push_back(i);
    places.Add(std::isfinite(size) ? place : VekMathPoint());  // nothing is close to what is not finite
  }
  if (static_cast<int>(kept.size()) < count_) Select(kept);
}

void VekMathSetOfPointsND::AddSet(const VekMathSetOfPointsND& other, int skipFirst) {
  if (&other == this) {
    // Inserting a vector's own range into itself is not allowed, so a copy is appended, with the
    // vectors and tangents that the copy constructor leaves out.
    VekMathSetOfPointsND copy(other);
    if (hasVectors_) copy.hasVectors_ = true, copy.vectors_ = vectors_;
    copy.CopyTangents(other);
    AddSet(copy, skipFirst);
    return;
  }
  if (other.count_ == 0) return;
  const bool wasEmpty = count_ == 0;
  // The first point is skipped only if there is something to join: 3 points and 4 more give 6, but
  // an empty set takes all 4. Both sets must have the same dimension.
  const size_t from = !wasEmpty && skipFirst ? 1 : 0, added = other.count_ - from;
  const double* points = other[0];
  storage_.insert(storage_.end(), points + from * dim_, points + other.count_ * static_cast<size_t>(dim_));
  // Point by point, as the box of `other` may be wider than its points.
  for (size_t i = from; i < from + added; ++i) Surround(other[static_cast<int>(i)]);
  if (hasVectors_) {
    if (other.hasVectors_)
      vectors_.insert(vectors_.end(), other.vectors_.begin() + from * dim_, other.vectors_.end());
    else
      vectors_.resize(vectors_.size() + added * dim_, 0.0);
  }
  count_ += static_cast<int>(added);
  // The start changes only when there was none before; the end is that of `other`, or unknown if
  // it has no tangent.
  if (wasEmpty && other.Tangent(0)) SetTangent(0, other.Tangent(0));
  if (other.Tangent(1))
    SetTangent(1, other.Tangent(1));
  else if (!wasEmpty)
    tangents_[1].clear();
}

void VekMathSetOfPointsND::AutoInvert() {
  double* points = Points();
  for (int i = 0, j = count_ - 1; i < j; ++i, --j)
    std::swap_ranges(points + static_cast<size_t>(i) * dim_, points + static_cast<size_t>(i + 1) * dim_,
                     points + static_cast<size_t>(j) * dim_);
  if (hasVectors_) {
    for (int i = 0, j = count_ - 1; i < j; ++i, --j) std::swap_ranges(Vector(i), Vector(i) + dim_, Vector(j));
    // Running backwards turns every direction round, so the vectors change sign as well as place.
    for (double& v : vectors_) v = -v;
  }
  // The old end becomes the start, and both tangents then point the other way.
  std::swap(tangents_[0], tangents_[1]);
  for (auto& tangent : tangents_)
    for (double& v : tangent) v = -v;
}

void VekMathSetOfPointsND::Invert(VekMathSetOfPointsND& out) const {
  if (&out != this) {
    out.ReplacePoints(*this);
    // After ReplacePoints the vectors of `out` are null; they get values only if both sets carry
    // them.
    if (out.hasVectors_ && hasVectors_) out.vectors_ = vectors_;
    out.CopyTangents(*this);
  }
  out.AutoInvert();
}

// Moves the points from `index` on into `tail`, which must be another set since it is emptied
// first. Of 5 points split at 2, the tail gets 2, 3 and 4, and this set keeps 0 and 1, and also 2
// if `shared`.
void VekMathSetOfPointsND::Split(int index, VekMathSetOfPointsND& tail, int shared, const VekTolerance& tolerance) {
  tail.dim_ = dim_;
  tail.Reset();
  for (int i = index; i < count_; ++i) tail.InsertRow((*this)[i], hasVectors_ ? Vector(i) : nullptr, tail.count_);
  // The direction at the cut, if known: the start tangent for a split at the first point,
  // otherwise the vector there. It is read before this set is cut down.
  const double* atSplit = index == 0 ? Tangent(0) : hasVectors_ && index < count_ ? Vector(index) : nullptr;
  if (atSplit && tail.count_ > 0) tail.SetTangent(0, atSplit);
  if (Tangent(1) && tail.count_ > 0) tail.SetTangent(1, Tangent(1));

  const int kept = std::min(count_, index + (shared ? 1 : 0));
  // Asked before the tangents are cleared below, or a track would no longer be known as one.
  const bool isTrack = Tangent(0) || Tangent(1);
  if (kept < count_) tangents_[1].clear();
  if (kept == 0) tangents_[0].clear();
  storage_.resize(static_cast<size_t>(kept + 2) * dim_);
  if (hasVectors_) vectors_.resize(static_cast<size_t>(kept) * dim_);
  count_ = kept;
  cursor_ = std::min(cursor_, kept - 1);
  // A set that had no tangents is not given estimated ones.
  if (!isTrack) return;
  if (!Tangent(1)) EstimateTangent(1, tolerance);
  if (!tail.Tangent(0)) tail.EstimateTangent(0, tolerance);
}

// A track without vectors has only the neighbours of an end: the nearest one that is another point gives the direction.
void VekMathSetOfPointsND::EstimateTangent(int end, const VekTolerance& tolerance) {
  // `step` leads inwards from the end and also fixes the sign, so that both tangents point
  // forwards. For the end of (0, 0), (4, 0) it is -1, and -1 * (0 - 4) / 4 gives 1 along the first
  // coordinate.
  const int from = end ? count_ - 1 : 0, step = end ? -1 : 1;
  for (int i = from + step; i >= 0 && i < count_; i += step) {
    const double length = std::sqrt(VekSquareDistanceND(dim_, (*this)[i], (*this)[from]));
    // Dividing by so short a length would give little but rounding error. If no point is farther
    // away, the tangent stays empty.
    if (length <= tolerance.Epsg()) continue;
    tangents_[end].resize(dim_);
    for (int k = 0; k < dim_; ++k) tangents_[end][k] = step * ((*this)[i][k] - (*this)[from][k]) / length;
    return;
  }
}

void VekMathSetOfPointsND::Sort(int coord) {
  std::vector<int> order(count_);
  std::iota(order.begin(), order.end(), 0);
  // Stable, so points with an equal coordinate keep their order. Indices are sorted first, so that
  // the vectors can follow the points in Select.
  std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return (*this)[a][coord] < (*this)[b][coord]; });
  Select(order);
  Beginning();
}

void VekMathSetOfPointsND::CarryVectors() {
  hasVectors_ = true;
  // Starts with null vectors for the points already there; a second call wipes those set since.
  vectors_.assign(static_cast<size_t>(count_) * dim_, 0.0);
}

// Both sets must agree in count and dimension, as rows are matched by index alone.
void VekMathSetOfPointsND::CopyVectors(const VekMathSetOfPointsND& other) { vectors_ = other.vectors_; }

// Where `other` has no stored tangent but carries vectors, the vector of its end point becomes a
// stored tangent here.
void VekMathSetOfPointsND::CopyTangents(const VekMathSetOfPointsND& other) {
  for (const int end : {0, 1}) {
    if (const double* tangent = other.Tangent(end))
      SetTangent(end, tangent);
    else
      tangents_[end].clear();
  }
}

// A stored tangent goes before the vector of the end point; null if there is neither. The pointer
// leads into the set, so changing the set may invalidate it.
const double* VekMathSetOfPointsND::Tangent(int end) const {
  if (!tangents_[end].empty()) return tangents_[end].data();
  return hasVectors_ && count_ > 0 ? Vector(end ? count_ - 1 : 0) : nullptr;
}

// Copies `dim_` values. Assigning a vector from its own elements is not allowed, hence the
// comparison.
void VekMathSetOfPointsND::SetTangent(int end, const double* tangent) {
  // `tangent` may be this very one.
  if (tangent != tangents_[end].data()) tangents_[end].assign(tangent, tangent + dim_);
}
