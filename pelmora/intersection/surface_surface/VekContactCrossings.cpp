/*
 * Finds the places where a curve along which two surfaces touch crosses another of their curves.
 * The search runs in the first surface's parameter plane, scaled to lengths, where each curve
 * becomes a chain of chords. Bound trees, one over the curves and one over the chords of each,
 * leave just those pairs whose areas meet. The crossing of two chords then starts an iteration
 * along both tracks, and its result counts only if both curves are at the same place. All curves
 * must belong to one pair, as they are compared by its speeds and tolerances.
 */
#include "VekContactCrossings.h"

#include <algorithm>
#include <cmath>

#include "VekBoundTree.h"
#include "VekMathSetOfPointsND.h"
#include "VekSurSurPair.h"

namespace {

constexpr double kLeastSine = 0.1;  // else one runs beside the other, and rounding makes them cross
constexpr double kBeyond = 0.1;     // of a chord: chords cross beside the curves

struct Area {  // of the first parameter plane, in lengths
  double low[2], high[2];
  void Join(const Area& other) {
    for (int k = 0; k < 2; ++k) low[k] = std::min(low[k], other.low[k]), high[k] = std::max(high[k], other.high[k]);
  }
  bool Meets(const Area& other) const {
    return low[0] <= other.high[0] && other.low[0] <= high[0] && low[1] <= other.high[1] && other.low[1] <= high[1];
  }
};

// Keeps references into the curve and its points, so the curve must outlive it. Chord i runs from
// point i to point i + 1, and a position is a chord's number plus a share of it.
class Track {
 public:
  explicit Track(VekSurSurResultCurve& curve) : pair_(curve.GetPair()), track_(*curve.GetDefinitionPoints()) {
    std::vector<Area> areas;
    for (int i = 0; i < GetLast(); ++i) areas.push_back(GetArea(i));
    chords_ = VekBoundTree<Area>(areas);
  }
  int GetLast() const { return track_.GetNumberOfPoints() - 1; }
  const VekBoundTree<Area>& GetChords() const { return chords_; }
  const Area& GetArea() const { return chords_.Get(chords_.GetWhole()); }
  void GetChord(int i, double* start, double* way) const {
    for (int k = 0; k < 2; ++k)
      start[k] = track_[i][k] * pair_.speed[k], way[k] = track_[i + 1][k] * pair_.speed[k] - start[k];
  }
  // Moves the position into the track.
  void Eval(double& position, double* x, double* place, double* way) const {
    double along[4];
    // The caller's position is changed too, so a step that leads past an end goes on from that
    // end.
    position = std::clamp(position, 0., static_cast<double>(GetLast()));
    pair_.EvalOnTrack(track_, position, x), pair_.EvalDirection(track_, position, along);
    for (int k = 0; k < 2; ++k) place[k] = x[k] * pair_.speed[k], way[k] = along[k] * pair_.speed[k];
  }

 private:
  Area GetArea(int i) const {
    double start[2], way[2];
    GetChord(i, start, way);
    Area area;
    for (int k = 0; k < 2; ++k) {
      // This margin must be no less than the one FindCrossing allows, or the tree would hide pairs
      // that it accepts. A chord from 2 to 4 covers 1.8 to 4.2.
      const double from = start[k] - kBeyond * way[k], to = start[k] + (1 + kBeyond) * way[k];
      area.low[k] = std::min(from, to), area.high[k] = std::max(from, to);
    }
    return area;
  }

  const VekSurSurPair& pair_;
  const VekMathSetOfPointsND& track_;
  VekBoundTree<Area> chords_;
};

// The shares of two ways at which their lines cross.
bool Cross(const double starts[2][2], const double ways[2][2], double shares[2]) {
  const double area = ways[0][0] * ways[1][1] - ways[0][1] * ways[1][0],
               apart[2] = {starts[1][0] - starts[0][0], starts[1][1] - starts[0][1]};
  // Written as a negation, this also refuses ways of no length and NaN, so the division below is
  // sound.
  if (!(std::fabs(area) > kLeastSine * std::hypot(ways[0][0], ways[0][1]) * std::hypot(ways[1][0], ways[1][1])))
    return false;
  // From (0, 0) along (2, 0) and from (1, -1) along (0, 4), the area is 8 and the shares are 0.5
  // and 0.25: both give (1, 0).
  for (const int i : {0, 1}) shares[i] = (apart[0] * ways[1 - i][1] - apart[1] * ways[1 - i][0]) / area;
  return true;
}

// Follows both tracks from two of their chords to where they cross.
bool FindCrossing(const VekSurSurPair& pair, const Track* const tracks[2], const int chords[2], double* crossing) {
  constexpr int kSteps = 20;  // each but the first few doubles the digits
  double starts[2][2], ways[2][2], shares[2], positions[2], x[2][4];
  for (const int i : {0, 1}) tracks[i]->GetChord(chords[i], starts[i], ways[i]);
  if (!Cross(starts, ways, shares)) return false;
  for (const int i : {0, 1}) {
    if (shares[i] < -kBeyond || shares[i] > 1 + kBeyond) return false;
    // Chord 3 with share 0.25 gives position 3.25.
    positions[i] = chords[i] + shares[i];
  }
  for (int step = 0; step < kSteps; ++step) {
    for (const int i : {0, 1}) tracks[i]->Eval(positions[i], x[i], starts[i], ways[i]);
    if (std::hypot(starts[1][0] - starts[0][0], starts[1][1] - starts[0][1]) <= pair.exact) {
      // Between its points a track keeps less close to the second surface.
      if (!pair.Project(0, x[0]) || !pair.Project(0, x[1])) return false;
      std::copy_n(x[0], 4, crossing);
      // Curves that meet in the first plane may still be apart on the second surface. The output
      // is already written then, so it counts only with a true result.
      return pair.IsSamePlace(x[0], x[1]);
    }
    if (!Cross(starts, ways, shares)) return false;
    // Shares are added to positions, so the ways must be per unit of position.
    positions[0] += shares[0], positions[1] += shares[1];
  }
  return false;
}

// Whether the surfaces touch along a curve.
bool IsContactCurve(VekSurSurResultCurve& curve) {
  // One place in the middle decides for the whole curve.
  double middle[4];
  curve.GetMiddlePoint(middle);
  return curve.IsContact() || curve.GetPair().system->IsInSingularNeighbourhood(middle);
}

}  // namespace

// A crossing near a point of a track may be listed twice, since the chords on both sides of it can
// lead there.
std::vector<std::array<double, 4>> VekFindContactCrossings(const std::vector<VekSurSurCurveRef>& curves) {
  std::vector<std::array<double, 4>> crossings;
  std::vector<bool> isContact;
  for (const VekSurSurCurveRef& curve : curves) isContact.push_back(IsContactCurve(*curve.Get()));
  if (std::ranges::find(isContact, true) == isContact.end()) return crossings;
  std::vector<Track> tracks;
  std::vector<Area> areas;
  for (const VekSurSurCurveRef& curve : curves)
    tracks.emplace_back(*curve.Get()), areas.push_back(tracks.back().GetArea());
  const VekBoundTree<Area> byArea(areas);
  const auto cross = [&](size_t contact, size_t other) {
    const Track* const both[2] = {&tracks[contact], &tracks[other]};
    for (int i = 0; i < both[0]->GetLast(); ++i) {
      const Area& area = both[0]->GetChords()[static_cast<size_t>(i)];
      both[1]->GetChords().VisitWhere([&](const Area& chord) { return chord.Meets(area); },
                                      [&](size_t j) {
                                        const int chords[2] = {i, static_cast<int>(j)};
                                        std::array<double, 4> crossing;
                                        if (FindCrossing(curves[contact]->GetPair(), both, chords, crossing.data()))
                                          crossings.push_back(crossing);
                                      });
    }
  };
  for (size_t i = 0; i < curves.size(); ++i) {
    if (!isContact[i]) continue;
    byArea.VisitWhere([&](const Area& area) { return area.Meets(areas[i]); },
                      [&](size_t j) {
                        // Two contact curves find each other twice, so the lower index takes the
                        // pair: 1 and 4 are crossed at i = 1. Other curves never lead a search and
                        // are taken at any index.
                        if (j != i && (!isContact[j] || j > i)) cross(i, j);
                      });
  }
  return crossings;
}
