/*
 * Keeps knots as distinct, increasing values with a multiplicity each, and answers what a spline
 * asks of them: which arc holds a parameter, which control points act on an arc, how smooth the
 * inner knots are. Arc numbers and array ranks differ by the left offset, so arc queries subtract
 * GetFirstArc() before they index. The checking constructors report through `error`, while Set()
 * and Extrapol() raise. Code that changes the degree or a multiplicity ends in FindContinuity(),
 * because GetContinuity() returns a stored value.
 */
#include "VekKnotVector.h"

#include <algorithm>
#include <cmath>

#include "VekGeometricObjectsInputError.h"
#include "VekTolerance.h"

namespace {
VekError* MakeError(const char* reason) {
  auto* error = new VekGeometricObjectsInputError(VekGeometricObjectsInputError::InvalidData);
  error->SetParameters(1, reason);
  return error;
}
}  // namespace

VekKnotVector::VekKnotVector(int degree) : degree_(degree), initialDegree_(degree) {}

VekKnotVector::VekKnotVector(const VekTolerance& tolerance, VekError*& error, int degree, int periodic, int nbArcs,
                             double low, double high)
    : VekKnotVector(degree) {
  error = nullptr;
  if (nbArcs < 1) {
    error = MakeError("A knot vector needs an arc");
    return;
  }
  std::vector<double> knots(static_cast<size_t>(nbArcs) + 1);
  // The last knot is `high` itself, which the formula may miss by a rounding. Four arcs over 0 ...
  // 2 give 0, 0.5, 1, 1.5 and 2.
  for (int i = 0; i <= nbArcs; ++i) knots[i] = i == nbArcs ? high : low + (high - low) * i / nbArcs;
  // Ones will do at the ends, too: the constructor called next raises them to degree + 1. It also
  // refuses high <= low, since the knots then do not increase.
  const std::vector<int> multiplicities(knots.size(), 1);
  *this = VekKnotVector(tolerance, error, degree, periodic, nbArcs + 1, knots.data(), multiplicities.data());
}

VekKnotVector::VekKnotVector(const VekTolerance& tolerance, VekError*& error, int degree, int periodic, int nbKnots,
                             const double* knots, const int* multiplicities, int offset)
    : degree_(degree), initialDegree_(degree), periodic_(periodic != 0), leftOffset_(offset) {
  error = nullptr;
  if (degree < 1)
    error = MakeError("The degree of a knot vector is below 1");
  else if (nbKnots < 2 || !knots || !multiplicities)
    error = MakeError("A knot vector needs two knots");
  // Stops at the first error, so the earliest bad knot is the one reported and no second error
  // object is allocated.
  for (int i = 0; !error && i < nbKnots; ++i) {
    if (!std::isfinite(knots[i]))
      error = MakeError("A knot is not a finite number");
    else if (i > 0 && !(knots[i] - knots[i - 1] > tolerance.MinLength()))
      error = MakeError("Knots do not increase");
    else if (multiplicities[i] < 1 || multiplicities[i] > degree + 1)
      error = MakeError("The multiplicity of a knot is outside 1 to degree + 1");
  }
  // Nothing has been stored up to here, which is why a refused vector has no knots and counts 0
  // arcs.
  if (error) return;
  knots_.assign(knots, knots + nbKnots);
  multiplicities_.assign(multiplicities, multiplicities + nbKnots);
  // Clamps the ends whatever multiplicities were given there: degree 3 with 1, 1, 1 is held as 4,
  // 1, 4, which makes 9 - 4 = 5 control points.
  multiplicities_.front() = multiplicities_.back() = degree + 1;
  FindContinuity();
}

VekKnotVector::VekKnotVector(const VekKnotVector& other, double factor, double shift, const VekTolerance& tolerance) {
  Set(other, factor, shift, tolerance);
}

void VekKnotVector::Set(const VekKnotVector& other, double factor, double shift, const VekTolerance&) {
  if (!std::isfinite(factor) || !std::isfinite(shift) || factor == 0)
    VekGeometricObjectsInputError::Raise("A knot vector cannot be scaled by that factor");
  *this = VekKnotVector(other);
  // Scales the copy taken above, so `other` may be this very vector.
  for (double& knot : knots_) knot = factor * knot + shift;
  // Falling knots are turned round to increase again, and multiplicities and offsets change sides
  // with them. Knots 0, 1, 3 with factor -1 and shift 3 become 3, 2, 0 and are stored as 0, 2, 3.
  if (factor < 0) {
    std::reverse(knots_.begin(), knots_.end());
    std::reverse(multiplicities_.begin(), multiplicities_.end());
    std::swap(leftOffset_, rightOffset_);
  }
}

void VekKnotVector::SetNonUniformKnotVector(int degree, int nbKnots, const double* knots, const int* multiplicities) {
  // Only a real change of degree resets the initial one; new knots of the same degree keep it. The
  // offsets stay as they are in both cases.
  if (degree_ != degree) initialDegree_ = degree;
  degree_ = degree;
  knots_.assign(knots, knots + nbKnots);
  multiplicities_.assign(multiplicities, multiplicities + nbKnots);
  FindContinuity();
}

void VekKnotVector::SetDegree(int degree) {
  degree_ = degree;
  // Going from degree 3 to 2 turns 4, 3, 4 into 3, 2, 3. Raising the degree leaves inner
  // multiplicities alone, so the inner knots become smoother. The initial degree is kept.
  for (int& m : multiplicities_) m = std::min(m, degree);
  if (!multiplicities_.empty()) multiplicities_.front() = multiplicities_.back() = degree + 1;
  FindContinuity();
}

int VekKnotVector::GetKnotMultiplicity(int rank) const {
  if (rank < 1 || rank > GetNumberOfKnots()) VekGeometricObjectsInputError::Raise("There is no knot of that rank");
  return multiplicities_[rank - 1];
}

int VekKnotVector::GetNumberOfControlPoints() const {
  int sum = 0;
  for (int m : multiplicities_) sum += m;
  // Without knots the sum is 0, and the bound keeps the count from going negative.
  return std::max(0, sum - degree_ - 1);
}

int VekKnotVector::IsUniform() const {
  if (knots_.size() < 2) return 0;
  const double step = (knots_.back() - knots_.front()) / GetNumberOfArcs();
  // Relative to the largest magnitude, since the rounding in a difference of knots grows with
  // their distance from 0.
  const double noise = 1e-12 * std::max({std::fabs(knots_.front()), std::fabs(knots_.back()), std::fabs(step)});
  for (size_t i = 1; i < knots_.size(); ++i) {
    if (std::fabs(knots_[i] - knots_[i - 1] - step) > noise) return 0;
    // Inner knots must be simple. The end knots are exempt, as theirs is degree + 1 in a clamped
    // vector.
    if (i + 1 < knots_.size() && multiplicities_[i] != 1) return 0;
  }
  return 1;
}

void VekKnotVector::SearchArcFromParameter(double global, int& arc, double& local) const {
  if (knots_.size() < 2) {
    arc = 1, local = global;
    return;
  }
  // Upper bound among the inner knots: a knot belongs to the arc that starts there.
  const auto next = std::upper_bound(knots_.begin() + 1, knots_.end() - 1, global);
  // Both end knots are left out of the search, so the rank stays within the arcs. With knots 0, 1,
  // 2 and no offset, 1 gives arc 2 at local 0, 2 gives arc 2 at local 1, and -0.5 gives arc 1 at
  // local -0.5.
  const size_t rank = static_cast<size_t>(next - knots_.begin()) - 1;
  arc = static_cast<int>(rank) + GetFirstArc();
  local = global - knots_[rank];
}

double VekKnotVector::GetGlobalParam(double local, int arc) const {
  if (knots_.size() < 2) return local;
  const int rank = std::clamp(arc - GetFirstArc(), 0, GetNumberOfArcs() - 1);
  // The span of an arc leads exactly to its end, where adding it to the start may miss by a rounding.
  return local == knots_[rank + 1] - knots_[rank] ? knots_[rank + 1] : knots_[rank] + local;
}

void VekKnotVector::GetInternalExtremities(int arc, double& low, double& high) const {
  const int rank = arc - GetFirstArc();
  low = 0;
  high = rank < 0 || rank >= GetNumberOfArcs() ? 0 : knots_[rank + 1] - knots_[rank];
}

int VekKnotVector::IsContinuousOnDomain(int order, int firstArc, int lastArc) const {
  // Ranks of the knots strictly between the arcs, end knots left out: arcs 1 ... 3 without offset
  // give ranks 1 and 2. A single arc leaves no knot to test, so the answer is 1.
  const int first = std::max(firstArc - GetFirstArc() + 1, 1);
  const int last = std::min(lastArc - GetFirstArc(), GetNumberOfKnots() - 2);
  for (int i = first; i <= last; ++i)
    if (multiplicities_[i] > degree_ - order) return 0;
  return 1;
}

void VekKnotVector::FollowExtension(const VekKnotVector& former) {
  const int left = former.GetIndexOffset(), right = former.GetRightIndexOffset();
  // The knots where the initial definition began and ended, found by stepping over the arcs added
  // since. If 0, 1, 2, 3 has a left offset of 1, it began at 1; an extended vector -1, 0, 1, 2, 3
  // has two knots below that, so its left offset becomes 2.
  const double first = former.GetKnots()[std::max(left, 0)];
  const double last = former.GetKnots()[former.GetNumberOfArcs() - std::max(right, 0)];
  const double near = 1e-12 * std::max({std::fabs(first), std::fabs(last), last - first});
  // Negative offsets: arcs that were cut off before keep their numbers, too.
  int before = std::min(left, 0), after = std::min(right, 0);
  for (int i = 0; i < GetNumberOfKnots(); ++i)
    before += GetKnots()[i]<first - near, after += GetKnots()[i]> last + near;
  SetIndexOffset(before);
  SetRightIndexOffset(after);
  SetInitialDegree(former.GetInitialDegree());
}

bool VekKnotVector::AreSoundOffsets(int left, int right, int arcs) {
  constexpr int kMost = 1 << 24;  // arc numbers must not overflow
  return std::min(left, right) >= -kMost && std::max(left, right) <= kMost &&
         std::max(left, 0) + std::max(right, 0) <= arcs;
}

bool VekKnotVector::IsSound() const {
  // Wraps round for an empty vector, but the size test in the next statement returns before the
  // value is used.
  const size_t last = knots_.size() - 1;
  if (degree_ < 1 || knots_.size() < 2 || !AreSoundOffsets(leftOffset_, rightOffset_, GetNumberOfArcs())) return false;
  for (size_t i = 0; i <= last; ++i) {
    // For an end knot the lower and upper bounds meet: its multiplicity must be exactly degree +
    // 1.
    const bool isEnd = i == 0 || i == last;
    if (!std::isfinite(knots_[i]) || (i > 0 && !(knots_[i - 1] < knots_[i])) || multiplicities_[i] > degree_ + 1 ||
        multiplicities_[i] < (isEnd ? degree_ + 1 : 1))
      return false;
  }
  return true;
}

void VekKnotVector::FindContinuity() {
  // Degree 3 with an inner double knot gives 3 - 2 = 1; the least smooth inner knot decides.
  continuity_ = kNoKnots;
  for (int i = 1; i + 1 < GetNumberOfKnots(); ++i) continuity_ = std::min(continuity_, degree_ - multiplicities_[i]);
}

double VekKnotVector::ParameterAssociatedToVertexRank(int i) const {
  if (i < 1 || i > GetNumberOfControlPoints())
    VekGeometricObjectsInputError::Raise("There is no control point of that rank");
  double sum = 0;  // of the flat knots i ... i + degree - 1, the first counted 0
  int position = 0;
  // Goes through the distinct knots and counts how many of their flat positions fall into the
  // window of control point i. Degree 3, knots 0, 1, 2 with multiplicities 4, 1, 4: point 2 stands
  // on 0, 0, 1 and gives 1/3.
  for (size_t k = 0; k < knots_.size(); ++k) {
    const int first = std::max(position, i), last = std::min(position + multiplicities_[k], i + degree_);
    if (last > first) sum += (last - first) * (knots_[k] - knots_.front());
    position += multiplicities_[k];
  }
  return knots_.front() + sum / degree_;
}

int VekKnotVector::FirstVertexForOneArc(int arc) const {
  const int rank = std::clamp(arc - GetFirstArc(), 0, std::max(0, GetNumberOfArcs() - 1));
  // The multiplicities up to the start knot of the arc, less the degree. Degree 3 with 4, 1, 4
  // gives 1 for arc 1 and 5 - 3 = 2 for arc 2.
  int sum = 0;
  for (int k = 0; k <= rank && k < GetNumberOfKnots(); ++k) sum += multiplicities_[k];
  return sum - degree_;
}

void VekKnotVector::Extrapol(int nbKnots, const double* knots, const int* multiplicities) {
  if (nbKnots < 1) return;
  const bool before = !knots_.empty() && knots[nbKnots - 1] < knots_.front();
  if (!before && !(!knots_.empty() && knots[0] > knots_.back()))
    VekGeometricObjectsInputError::Raise("Knots of an extension lie inside the knot vector");
  for (int i = 1; i < nbKnots; ++i)
    if (!(knots[i] > knots[i - 1])) VekGeometricObjectsInputError::Raise("Knots do not increase");
  // Checked in a separate list, so that an error raised here leaves the vector unchanged.
  std::vector<int> added(nbKnots);
  for (int i = 0; i < nbKnots; ++i) {
    added[i] = multiplicities && multiplicities[i] > 0 ? multiplicities[i] : degree_;
    if (added[i] > degree_ + 1)
      VekGeometricObjectsInputError::Raise("The multiplicity of a knot is outside 1 to degree + 1");
  }
  // The former end turns into an inner knot, and the degree as its multiplicity keeps the curve
  // continuous there. Degree 2 with knots 0, 1, extended by -1, gets multiplicities 3, 2, 3; the
  // new arc is number 0 and the old one remains 1.
  if (before) {
    added.front() = degree_ + 1;
    multiplicities_.front() = degree_;
    knots_.insert(knots_.begin(), knots, knots + nbKnots);
    multiplicities_.insert(multiplicities_.begin(), added.begin(), added.end());
    leftOffset_ += nbKnots;
  } else {
    added.back() = degree_ + 1;
    multiplicities_.back() = degree_;
    knots_.insert(knots_.end(), knots, knots + nbKnots);
    multiplicities_.insert(multiplicities_.end(), added.begin(), added.end());
    rightOffset_ += nbKnots;
  }
  FindContinuity();
}

std::vector<double> VekKnotVector::GetFlatKnots() const {
  std::vector<double> flat;
  flat.reserve(static_cast<size_t>(GetNumberOfControlPoints() + degree_ + 1));
  for (size_t i = 0; i < knots_.size(); ++i) flat.insert(flat.end(), multiplicities_[i], knots_[i]);
  return flat;
}
