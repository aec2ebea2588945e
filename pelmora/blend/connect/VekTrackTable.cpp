/*
 * Narrows questions about many tracks down to the few that could matter. Complete measures a box
 * and the end contacts of each new track, and Replace and Remove keep places_ and ends_ on the
 * same indices as the caller's tracks. VisitWhere walks the tree of boxes and skips branches that
 * fail a rough test; Holds and IsKnown follow with an exact one, while FindPossibleParts returns
 * mere candidates. The stretches of long tracks are cut when Holds first asks for them, so that
 * stretches_ may be shorter than ends_.
 */
#include "VekTrackTable.h"

#include <limits>

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekTolerance.h"

// Widens the first range in place. A node of the tree must cover all that lies below it, or a
// visit would skip a branch that holds a hit.
static void JoinRanges(int n, double* low, double* high, const double* otherLow, const double* otherHigh) {
  for (int c = 0; c < n; ++c) low[c] = std::min(low[c], otherLow[c]), high[c] = std::max(high[c], otherHigh[c]);
}

void VekTrackTable::Stretch::Join(const Stretch& other) {
  JoinRanges(kVekUnknowns, outline.low, outline.high, other.outline.low, other.outline.high);
  // The larger room keeps the test of a node at least as lax as that of either member.
  outline.squareRoom = std::max(outline.squareRoom, other.outline.squareRoom);
}

void VekTrackTable::Places::Join(const Places& other) {
  JoinRanges(kVekUnknowns, outline.low, outline.high, other.outline.low, other.outline.high);
  JoinRanges(3, endsLow, endsHigh, other.endsLow, other.endsHigh);
  JoinRanges(kSupportParams, besideLow, besideHigh, other.besideLow, other.besideHigh);
  outline.squareRoom = std::max(outline.squareRoom, other.outline.squareRoom);
}

VekTrackTable::Places VekTrackTable::Measure(const VekMathSetOfPointsND& track, const VekTrackEndContacts& ends) const {
  Places places;
  places.outline = comparison_.FindOutline(track);
  for (int c = 0; c < 3; ++c) {
    const auto [low, high] = std::minmax({ends.GetFirst(0)[c], ends.GetFirst(1)[c]});
    places.endsLow[c] = low, places.endsHigh[c] = high;
  }
  // An empty range is the neutral start: parameters of supports without a surface keep it, never
  // count as lying along an end, and change nothing when joined.
  std::fill_n(places.besideLow, kSupportParams, std::numeric_limits<double>::infinity());
  std::fill_n(places.besideHigh, kSupportParams, -std::numeric_limits<double>::infinity());
  const VekBlendSides& sides = blend_.GetSides();
  double speeds[kVekUnknowns];
  // The speeds at the first point stand for the whole track.
  sides.FindSpeeds(track[0], track.GetDimension(), speeds);
  for (int i = 0; i < blend_.GetLayout().GetNumberOfSupports(); ++i)
    for (int k = 0; k < sides[i].GetNumberOfParams() && sides[i].GetSurface(); ++k) {
      const int param = sides.GetParam(i) + k;
      const double room = blend_.GetRoomAtSeam(speeds[param]);
      // Taken from the highest value, so that the whole track must stay near the low end. With
      // values from 0.01 to 0.03, a room of 0.05 and ends at 0 and 1, this gives -0.02, which
      // reaches 0, while the other bound is 0.06 and stays far from 1.
      places.besideLow[param] = places.outline.high[param] - room;
      places.besideHigh[param] = places.outline.low[param] + room;
    }
  return places;
}

void VekTrackTable::Complete(const std::vector<VekBlendTrack>& tracks) {
  // The size of ends_ tells how many tracks were measured before, so a call without new tracks
  // does nothing.
  for (size_t i = ends_.size(); i < tracks.size(); ++i) {
    ends_.emplace_back(blend_, *tracks[i].points);
    places_.Set(i, Measure(*tracks[i].points, ends_[i]));
  }
}

void VekTrackTable::Replace(size_t i, const VekMathSetOfPointsND& track) {
  ends_[i] = VekTrackEndContacts(blend_, track);
  // Old stretches would describe the former points. An empty tree makes Holds cut them again.
  if (i < stretches_.size()) stretches_[i] = {};
  places_.Set(i, Measure(track, ends_[i]));
}

void VekTrackTable::Remove(size_t i) {
  ends_.erase(ends_.begin() + static_cast<std::ptrdiff_t>(i));
  if (i < stretches_.size()) stretches_.erase(stretches_.begin() + static_cast<std::ptrdiff_t>(i));
  // Entries behind the removed one move down by one, which keeps the indices equal to those of
  // ends_ after its erase.
  for (; i + 1 < places_.GetSize(); ++i) places_.Set(i, places_[i + 1]);
  places_.RemoveLast();
}

// Short tracks go to the equation whole. Others are cut into stretches with a tree of their own,
// and the equation sees only those whose outline may hold the place.
bool VekTrackTable::Holds(size_t i, const VekMathIntervalND& domain, const VekMathSetOfPointsNDWithVectors& track,
                          const double* x) const {
  constexpr int kChords = 16, kFewPoints = 100;  // fillets along edges of tens of thousands of arcs have far more
  const int n = track.GetDimension(), last = track.GetNumberOfPoints() - 1;
  if (last < kFewPoints) return equation_.IsContaining(domain, track, x);
  // Neighbouring stretches share a point, so that no chord between them is lost. With last = 100
  // they begin at 0, 16 and so on up to 96, and the seventh has only the 5 points from 96 to 100.
  const auto cut = [&](int first) {
    VekMathSetOfPointsNDWithVectors stretch(n, kChords + 1);
    for (int k = first; k <= std::min(first + kChords, last); ++k) {
      double place[kVekUnknowns], way[kVekUnknowns];
      track.GetPointWithVector(k, place, way);
      stretch.AddPointWithVector(place, way);
    }
    return stretch;
  };
  if (stretches_.size() < ends_.size()) stretches_.resize(ends_.size());
  // An empty tree means not cut yet. The outlines are kept for later calls, but the points are
  // not: the track passed must be the one that was measured, or Replace must come first.
  if (stretches_[i].GetSize() == 0) {
    std::vector<Stretch> stretches;
    for (int first = 0; first < last; first += kChords) stretches.push_back({comparison_.FindOutline(cut(first))});
    stretches_[i] = VekBoundTree<Stretch>(stretches);
  }
  bool isFound = false;
  // Once a stretch holds the place, the first test fails for all that remains, which ends the
  // visit. Index k leads back to the first point of its stretch: 3 gives point 48.
  stretches_[i].VisitWhere(
      [&](const Stretch& stretch) { return !isFound && comparison_.MayHold(stretch.outline, x); },
      [&](size_t k) { isFound = equation_.IsContaining(domain, cut(static_cast<int>(k) * kChords), x); });
  return isFound;
}

std::vector<size_t> VekTrackTable::FindPossibleParts(size_t i) const {
  const VekTrackComparison::Outline& whole = places_[i].outline;
  double low[kSupportParams], high[kSupportParams];
  const int count = std::min(blend_.GetSides().GetNumberOfParams(), kSupportParams);
  for (int c = 0; c < count; ++c) blend_.GetSeamPlaces(c, low[c], high[c]);
  const auto isAlongEnd = [&](const Places& track) {
    for (int c = 0; c < count; ++c)
      if (track.besideLow[c] <= low[c] + tolerance_.Epsg() || track.besideHigh[c] >= high[c] - tolerance_.Epsg())
        return true;
    return false;
  };
  std::vector<size_t> parts;
  // Nothing here leaves out track i itself, so a caller has to expect it among the parts.
  places_.VisitWhere(
      [&](const Places& track) {
        return comparison_.MayHold(whole, track.outline.low, track.outline.high) || isAlongEnd(track);
      },
      [&](size_t j) { parts.push_back(j); });
  return parts;
}

// Most tracks end elsewhere: that needs no evaluation.
bool VekTrackTable::IsKnown(const VekMathSetOfPointsND& track, const std::vector<VekBlendTrack>& tracks) const {
  const VekTrackEndContacts own(blend_, track);
  const double near = tolerance_.Resolution();
  // One end of the new track is enough to rule others out: a track along the same way has this
  // contact at one of its ends, whichever way it runs. The box around both ends covers either
  // case.
  const auto mayEndThere = [&](const Places& other) {
    for (int c = 0; c < 3; ++c)
      if (own.GetFirst(0)[c] < other.endsLow[c] - near || own.GetFirst(0)[c] > other.endsHigh[c] + near) return false;
    return true;
  };
  bool isKnown = false;
  places_.VisitWhere(
      [&](const Places& other) { return !isKnown && mayEndThere(other); },
      [&](size_t i) { isKnown = own.MayBe(ends_[i], near) && comparison_.AreSame(track, *tracks[i].points); });
  return isKnown;
}
