#include "VekTrackTable.h"

#include <limits>

#include "VekConnectComputer.h"
#include "VekTolerance.h"

void VekTrackTable::Places::Join(const Places& other) {
  constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;
  const auto join = [](int n, double* low, double* high, const double* otherLow, const double* otherHigh) {
    for (int c = 0; c < n; ++c) low[c] = std::min(low[c], otherLow[c]), high[c] = std::max(high[c], otherHigh[c]);
  };
  join(kRoom, outline.low, outline.high, other.outline.low, other.outline.high);
  join(3, endsLow, endsHigh, other.endsLow, other.endsHigh);
  join(kSupportParams, besideLow, besideHigh, other.besideLow, other.besideHigh);
  outline.squareRoom = std::max(outline.squareRoom, other.outline.squareRoom);
}

VekTrackTable::Places VekTrackTable::Measure(const VekMathSetOfPointsND& track, const VekTrackEndContacts& ends) const {
  Places places;
  places.outline = comparison_.FindOutline(track);
  for (int c = 0; c < 3; ++c) {
    const auto [low, high] = std::minmax({ends.GetFirst(0)[c], ends.GetFirst(1)[c]});
    places.endsLow[c] = low, places.endsHigh[c] = high;
  }
  std::fill_n(places.besideLow, kSupportParams, std::numeric_limits<double>::infinity());
  std::fill_n(places.besideHigh, kSupportParams, -std::numeric_limits<double>::infinity());
  const VekBlendSides& sides = blend_.GetSides();
  double speeds[VekMathImplicitSystem::kMaxUnknowns];
  sides.FindSpeeds(track[0], track.GetDimension(), speeds);
  for (int i = 0; i < blend_.GetLayout().GetNumberOfSupports(); ++i)
    for (int k = 0; k < sides[i].GetNumberOfParams() && sides[i].GetSurface(); ++k) {
      const int param = sides.GetParam(i) + k;
      const double room = blend_.GetRoomAtSeam(speeds[param]);
      places.besideLow[param] = places.outline.high[param] - room;
      places.besideHigh[param] = places.outline.low[param] + room;
    }
  return places;
}

void VekTrackTable::Complete(const std::vector<VekBlendTrack>& tracks) {
  for (size_t i = ends_.size(); i < tracks.size(); ++i) {
    ends_.emplace_back(blend_, *tracks[i].points);
    places_.Set(i, Measure(*tracks[i].points, ends_[i]));
  }
}

void VekTrackTable::Replace(size_t i, const VekMathSetOfPointsND& track) {
  ends_[i] = VekTrackEndContacts(blend_, track);
  places_.Set(i, Measure(track, ends_[i]));
}

void VekTrackTable::Remove(size_t i) {
  ends_.erase(ends_.begin() + static_cast<std::ptrdiff_t>(i));
  for (; i + 1 < places_.GetSize(); ++i) places_.Set(i, places_[i + 1]);
  places_.RemoveLast();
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
