// Which tracks a run keeps of those that it has marched, and where it cuts them.

#include <algorithm>
#include <iterator>

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekTrackComparison.h"
#include "VekTrackCutter.h"

VekTrackCutter VekConnectComputer::GetCutter() const { return {*system_, sides_, extendedDomain_, tolerance_}; }

bool VekConnectComputer::EvalBetween(const double* from, const double* to, double part, double* x,
                                     double* tangent) const {
  return GetCutter().EvalBetween(from, to, part, x, tangent);
}

// A piece runs along its curves.
void VekConnectComputer::CutAtTurns() {
  std::vector<int> curves;
  for (int i = 0; i < GetNumberOfSupports(); ++i)
    if (sides_[i].GetCurve()) curves.push_back(i);
  if (curves.empty()) return;
  std::vector<VekBlendTrack> all;
  for (const VekBlendTrack& track : tracks_) {
    std::vector<VekBlendTrack> pieces = GetCutter().CutAtTurns(curves, track);
    RemoveShort(pieces);
    std::move(pieces.begin(), pieces.end(), std::back_inserter(all));
  }
  tracks_ = std::move(all);
}

// What is left beside a cut may be too short for a piece: the one before or behind ends there.
void VekConnectComputer::RemoveShort(std::vector<VekBlendTrack>& pieces) const {
  for (size_t i = pieces.size(); i-- > 0;) {
    if (CheckLength(*pieces[i].points)) {
      pieces[i].configuration = FindConfiguration(*pieces[i].points);
      continue;
    }
    if (i > 0)
      pieces[i - 1].endCode = pieces[i].endCode;
    else if (pieces.size() > 1)
      pieces[1].startCode = pieces[0].startCode;
    pieces.erase(pieces.begin() + static_cast<std::ptrdiff_t>(i));
  }
}

void VekConnectComputer::CutWhere(const std::function<double(const double*)>& function) {
  std::vector<VekBlendTrack> all;
  for (VekBlendTrack& track : tracks_)
    for (VekBlendTrack& piece : GetCutter().CutWhere(function, std::move(track))) {
      if (!CheckLength(*piece.points)) continue;
      piece.configuration = FindConfiguration(*piece.points);
      all.push_back(std::move(piece));
    }
  tracks_ = std::move(all);
}

bool VekConnectComputer::IsKnown(const VekMathSetOfPointsND& track) const {
  const VekTrackComparison comparison(*this, *system_, tolerance_);
  return std::any_of(tracks_.begin(), tracks_.end(),
                     [&](const VekBlendTrack& known) { return comparison.AreSame(track, *known.points); });
}

bool VekConnectComputer::IsPart(const VekMathIntervalND& domain, const VekMathSetOfPointsND& part,
                                const VekMathSetOfPointsND& whole) const {
  return VekTrackComparison(*this, *system_, tolerance_).IsPart(domain, part, whole);
}

// Tracks may have a way in common: a start beside a crease may seem to lie on none yet, and where a blend crosses
// another one, or touches a border, one march ends and another one goes on. The longer one keeps it. Returns how many
// of the first tracks are left.
size_t VekConnectComputer::RemoveRepeats(size_t known) {
  const VekTrackComparison comparison(*this, *system_, tolerance_);
  const auto isPart = [&](size_t i, size_t j) {
    return i != j && comparison.IsPart(domain_, *tracks_[i].points, *tracks_[j].points);
  };
  const auto remove = [this](size_t i) { tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i)); };
  for (size_t i = known; i < tracks_.size();) {
    size_t whole = 0;
    while (whole < tracks_.size() && !isPart(i, whole)) ++whole;
    if (whole < tracks_.size()) {
      remove(i);
      continue;
    }
    for (size_t j = tracks_.size(); j-- > 0;) {
      if (!isPart(j, i)) continue;
      remove(j);
      known -= j < known, i -= j < i;
    }
    for (size_t j = 0; j < tracks_.size(); ++j)
      if (j != i) comparison.CutWhereKnown(domain_, tracks_[i], tracks_[j]);
    ++i;
  }
  return known;
}
