/*
 * Joins curves whose points hold two coordinate pairs into chains, as they come in through Insert,
 * and tells which coordinates of such a curve stand still. Insert drops a curve it already has,
 * copies a new one, and sets it at an open end of a chain, links two chains with it, or starts a
 * chain. Two indexes of places serve the search: starts_ with curvesAtStarts_ finds known curves,
 * ends_ with chainsAtEnds_ finds chains to join. The chains own the copies, and chains_ stays
 * sorted by number.
 */
#include "pelmora/curve_tools/VekContourPCurves.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekRaiseInput.h"

using Curve = VekMathSetOfPointsNDTwoTangents;

static const double* GetLast(const Curve& curve) { return curve[curve.GetNumberOfPoints() - 1]; }

// --- Chains

const double* VekContourPCurves::Chain::GetStart() const {
  return orientations.front() > 0 ? (*curves.front())[0] : GetLast(*curves.front());
}
const double* VekContourPCurves::Chain::GetEnd() const {
  return orientations.back() > 0 ? GetLast(*curves.back()) : (*curves.back())[0];
}
// Turns the run of the chain, not the curves: a forward then b backward becomes b forward then a
// backward.
void VekContourPCurves::Chain::Reverse() {
  std::reverse(curves.begin(), curves.end());
  std::reverse(orientations.begin(), orientations.end());
  for (short& orientation : orientations) orientation = -orientation;
}
void VekContourPCurves::Chain::Add(Chain&& other, bool atEnd) {
  curves.insert(atEnd ? curves.end() : curves.begin(), other.curves.begin(), other.curves.end());
  orientations.insert(atEnd ? orientations.end() : orientations.begin(), other.orientations.begin(),
                      other.orientations.end());
}

// --- The contour

VekContourPCurves::VekContourPCurves(VekSoftwareConfiguration* configuration, double distance)
    : configuration_(configuration), distance_(distance) {}
VekContourPCurves::VekContourPCurves(const VekTolerance& tolerance) : distance_(tolerance.Epsg()) {}
// The copied chains first point to the other's curves; the loop puts new copies in their place and
// builds the indexes from them. The other's indexes are not taken over because they refer to its
// own curves.
VekContourPCurves::VekContourPCurves(const VekContourPCurves& other)
    : VekOzmVirtual(other), configuration_(other.configuration_), distance_(other.distance_), chains_(other.chains_) {
  for (Chain& chain : chains_) {
    for (Curve*& curve : chain.curves) Remember(curve = new Curve(*curve));
    RememberEnds(chain);
  }
}
VekContourPCurves& VekContourPCurves::operator=(const VekContourPCurves& other) {
  // The swap leaves the former curves to copy, whose destructor deletes them; assignment to itself
  // works as well.
  VekContourPCurves copy(other);
  configuration_ = copy.configuration_;
  distance_ = copy.distance_;
  chains_.swap(copy.chains_);
  std::swap(starts_, copy.starts_), std::swap(ends_, copy.ends_);
  curvesAtStarts_.swap(copy.curvesAtStarts_), chainsAtEnds_.swap(copy.chainsAtEnds_);
  return *this;
}
VekContourPCurves::~VekContourPCurves() { Reset(); }

void VekContourPCurves::Reset() {
  for (const Chain& chain : chains_)
    for (const Curve* curve : chain.curves) delete curve;
  chains_.clear();
  starts_ = ends_ = VekPlacesInSpace();
  curvesAtStarts_.clear(), chainsAtEnds_.clear();
}

int VekContourPCurves::GetNumberOfPCurves() const {
  size_t count = 0;
  for (const Chain& chain : chains_) count += chain.curves.size();
  return static_cast<int>(count);
}

const VekContourPCurves::Chain& VekContourPCurves::Get(int component) const {
  if (component < 0 || component >= GetNumberOfConnexComponents())
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "component", "VekContourPCurves");
  return chains_[static_cast<size_t>(component)];
}

// The lists are the chain's own arrays; the next Insert may move or delete them.
Curve** VekContourPCurves::GetList(int component, int& size, short** orientations) const {
  Chain& chain = const_cast<Chain&>(Get(component));
  size = static_cast<int>(chain.curves.size());
  if (orientations) *orientations = chain.orientations.data();
  return chain.curves.data();
}
// Counts through the chains in order: with chains of 2 and 3 curves, i = 3 is the second curve of
// the second chain.
Curve* VekContourPCurves::GetPCurve(int i) const {
  if (i < 0) return nullptr;
  size_t left = static_cast<size_t>(i);
  for (const Chain& chain : chains_) {
    if (left < chain.curves.size()) return chain.curves[left];
    left -= chain.curves.size();
  }
  return nullptr;
}

static bool AreNear(const double* a, const double* b, double distance) {
  return std::fabs(a[0] - b[0]) < distance && std::hypot(a[0] - b[0], a[1] - b[1]) < distance;
}
bool VekContourPCurves::Meet(const double* a, const double* b) const {
  return AreNear(a, b, distance_) && AreNear(a + 2, b + 2, distance_);
}

// How far a curve may lie beside the row of its points.
static double GetSag(const Curve& curve) {
  double most = 0;
  for (int i = 1; i + 1 < curve.GetNumberOfPoints(); ++i) {
    double square = 0;  // from the middle of the neighbours: four times the sag of evenly spaced points
    for (int k = 0; k < curve.GetDimension(); ++k) {
      const double way = curve[i][k] - (curve[i - 1][k] + curve[i + 1][k]) / 2;
      square += way * way;
    }
    most = std::max(most, square);
  }
  // Half the root is twice the estimated sag, which leaves a margin: an offset of 0.04 stands for
  // a sag of 0.01 and gives 0.02.
  return std::sqrt(most) / 2;
}

// Whether two curves are one, run through in either sense and perhaps with other points. Two halves of a loop have the
// same ends, too, but leave them in other directions.
bool VekContourPCurves::IsSame(const Curve& a, const Curve& b) const {
  const bool isForthByEnds = AreNear(a[0], b[0], distance_) && AreNear(GetLast(a), GetLast(b), distance_),
             isBackByEnds = AreNear(a[0], GetLast(b), distance_) && AreNear(GetLast(a), b[0], distance_);
  if (!isForthByEnds && !isBackByEnds) return false;
  const double sine = VekGetDefaultTolerance().AngleEpsilon();
  // Compares squares, so no root or division is needed: the left side is the squared sine times xx
  // * yy. A tangent of length zero passes beside whatever other.
  const auto isAlong = [&](const double* x, const double* y, int sense) {
    double xx = 0, yy = 0, xy = 0;
    for (int i = 0; i < 4; ++i) xx += x[i] * x[i], yy += y[i] * y[i], xy += x[i] * y[i] * sense;
    return xy >= 0 && xx * yy - xy * xy <= sine * sine * xx * yy;
  };
  std::vector<double> firstA(static_cast<size_t>(a.GetDimension())), lastA(firstA),
      firstB(static_cast<size_t>(b.GetDimension())), lastB(firstB);
  a.GetFirstTangent(firstA.data()), a.GetLastTangent(lastA.data());
  b.GetFirstTangent(firstB.data()), b.GetLastTangent(lastB.data());
  const bool isForth =
      isForthByEnds && isAlong(firstA.data(), firstB.data(), 1) && isAlong(lastA.data(), lastB.data(), 1);
  const bool isBack =
      isBackByEnds && isAlong(firstA.data(), lastB.data(), -1) && isAlong(lastA.data(), firstB.data(), -1);
  if (!isForth && !isBack) return false;
  const bool isFiner = a.GetNumberOfPoints() > b.GetNumberOfPoints();
  const Curve &fine = isFiner ? a : b, &coarse = isFiner ? b : a;
  // The middle point of the coarser curve tells apart curves that agree at both ends in place and
  // tangent; the sag allows for its lying beside the finer row.
  return fine.IsContaining(coarse[coarse.GetNumberOfPoints() / 2], distance_ + GetSag(fine));
}

// The first two coordinates: ends that meet agree in these, too.
static VekMathPoint GetPlace(const double* point) { return {point[0], point[1], 0}; }
static bool IsFinite(const double* point) { return std::isfinite(point[0]) && std::isfinite(point[1]); }

// Adds to both lists or to neither, since a place's index in starts_ has to find its curve.
void VekContourPCurves::Remember(const Curve* curve) {
  if (!IsFinite((*curve)[0])) return;  // it is near nothing
  starts_.Add(GetPlace((*curve)[0]));
  curvesAtStarts_.push_back(curve);
}
// Entries are not removed when chains grow or merge, and they hold numbers because indices shift
// on erase. FindChainsNear drops numbers that are gone, and Insert tests the ends again.
void VekContourPCurves::RememberEnds(const Chain& chain) {
  for (const double* const end : {chain.GetStart(), chain.GetEnd()})
    if (IsFinite(end)) ends_.Add(GetPlace(end)), chainsAtEnds_.push_back(chain.number);
}

// Looks near both ends because the same curve run through backwards has its start at this one's
// end.
bool VekContourPCurves::IsKnown(const Curve& curve) const {
  bool isKnown = false;
  for (const double* const end : {curve[0], GetLast(curve)})
    if (IsFinite(end))
      starts_.VisitNear(GetPlace(end), distance_,
                        [&](size_t i) { isKnown = isKnown || IsSame(curve, *curvesAtStarts_[i]); });
  return isKnown;
}

std::vector<int> VekContourPCurves::FindChainsNear(const double* first, const double* last) const {
  std::vector<int> numbers, found;
  for (const double* const end : {first, last})
    if (IsFinite(end))
      ends_.VisitNear(GetPlace(end), distance_, [&](size_t i) { numbers.push_back(chainsAtEnds_[i]); });
  std::sort(numbers.begin(), numbers.end());
  numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
  for (const int number : numbers) {
    // The binary search needs chains_ sorted by number, which Insert keeps: a new chain gets the
    // last number plus 1, and a merged one keeps the place of the lower.
    const auto chain = std::lower_bound(chains_.begin(), chains_.end(), number,
                                        [](const Chain& one, int wanted) { return one.number < wanted; });
    if (chain != chains_.end() && chain->number == number) found.push_back(static_cast<int>(chain - chains_.begin()));
  }
  return found;
}

void VekContourPCurves::Insert(const Curve* curve) {
  if (!curve || curve->GetNumberOfPoints() < 2 || curve->GetDimension() < 4) return VekOzmnull();
  if (IsKnown(*curve)) return;

  // The open chains at the two ends of a curve, the first ones found, and at which end each is met.
  struct Joint {
    int chain = -1;
    bool atEnd = false;
  };
  Joint before, after;
  const double *const first = (*curve)[0], *const last = GetLast(*curve);
  const bool isLoop = Meet(first, last);
  for (const int i : isLoop ? std::vector<int>() : FindChainsNear(first, last)) {
    const Chain& chain = Get(i);
    if (chain.isClosed) continue;
    const double *const start = chain.GetStart(), *const end = chain.GetEnd();
    // The first test finds the end that fits without turning anything over. One chain may answer
    // for both ends of the curve, which closes it.
    if (after.chain < 0 && Meet(start, last))
      after = {i, false};
    else if (after.chain < 0 && Meet(end, last))
      after = {i, true};
    if (before.chain < 0 && Meet(end, first))
      before = {i, true};
    else if (before.chain < 0 && Meet(start, first))
      before = {i, false};
  }

  // Owned here until a chain holds the pointer; an exception before that frees the copy.
  auto copy = std::make_unique<Curve>(*curve);
  Chain added{{copy.get()}, {1}, isLoop, chains_.empty() ? 0 : chains_.back().number + 1};
  if (before.chain < 0 && after.chain < 0) {
    chains_.push_back(std::move(added));
    Remember(copy.release());
    RememberEnds(chains_.back());
    return;
  }
  // It joins the chain with the smaller number; the one at its other end follows it.
  const bool isByStart = after.chain < 0 || (before.chain >= 0 && before.chain <= after.chain);
  const Joint &joint = isByStart ? before : after, &other = isByStart ? after : before;
  Chain& chain = chains_[static_cast<size_t>(joint.chain)];
  // No turn is needed where the curve's start meets a chain's end or its end a chain's start;
  // otherwise like meets like and the curve is turned.
  if (isByStart != joint.atEnd) added.Reverse();
  if (other.chain >= 0 && other.chain != joint.chain) {
    Chain& moved = chains_[static_cast<size_t>(other.chain)];
    // If both chains touch the curve with the same kind of end, the second one runs the wrong way.
    if (other.atEnd == joint.atEnd) moved.Reverse();
    added.Add(std::move(moved), joint.atEnd);
    chain.Add(std::move(added), joint.atEnd);
    // The joint chain has the lower index, so erasing the other leaves it and its reference valid.
    chains_.erase(chains_.begin() + other.chain);
  } else {
    chain.Add(std::move(added), joint.atEnd);
    if (other.chain == joint.chain) chain.isClosed = 1;
  }
  Remember(copy.release());
  RememberEnds(chains_[static_cast<size_t>(joint.chain)]);
}

// Finds up to two coordinates that stand still, judged by the first, middle and last point.
// pairStart is 0 or 2, and increasing tells whether the pair's other coordinate ends higher: for k
// = 3 the pair is 2 and running is 2 * 2 + 1 - 3 = 2. Returns how many entries are filled; the
// rest stay as they were.
int IsAnIsopar(const Curve* curve, VekIsoParameter iso[2], int pairStart[2], int increasing[2],
               const VekTolerance& tolerance) {
  if (VekReportIf(!curve || curve->GetNumberOfPoints() < 1 || curve->GetDimension() < 4)) return 0;
  const double *const first = (*curve)[0], *const last = GetLast(*curve),
                      *const middle = (*curve)[(curve->GetNumberOfPoints() - 1) / 2];
  int found = 0;
  for (int k = 0; k < 4 && found < 2; ++k) {
    if (std::fabs(first[k] - last[k]) >= tolerance.Epsg() || std::fabs(first[k] - middle[k]) >= tolerance.Epsg())
      continue;
    const int pair = k < 2 ? 0 : 2, running = 2 * pair + 1 - k;
    iso[found] = k == pair ? VekIsoU : VekIsoV;
    pairStart[found] = pair;
    increasing[found] = last[running] > first[running];
    ++found;
  }
  return found;
}
