/*
 * Finds the lines on a surface where its normal has a wanted angle to light from a direction or an
 * eye point. RunOperator clears old results, prepares a smoother surface, wraps it in a
 * VekReflectPlane and lets FindLines search starts, marches, ridges and outlines. Results end in
 * lines_, or in regions_ when whole regions have the angle. ComputeSurfaceSolutionBoundaries later
 * turns such regions into lines. NextCurve and NextSurface step through the results, and the
 * getters for curves answer for the current one, so a run and a step come first.
 */
#include "pelmora/characteristic/VekReflectCurveBaseCx2.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekGeoFactory.h"
#include "VekGrowingBoxes.h"
#include "VekKnownTrack.h"
#include "VekMathDirection.h"
#include "VekMathImplicitSystem.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPoint.h"
#include "VekReflectLine.h"
#include "VekReflectMarch.h"
#include "VekReflectRegions.h"
#include "VekReflectRidges.h"
#include "VekReflectStarts.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekStraightRidges.h"
#include "VekSurface.h"
#include "VekTakeKinksOut.h"
#include "VekToldOnce.h"
#include "VekTolerance.h"
#include "VekTurnExactly.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseIntern.h"
#include "pelmora/framework/VekRequireFinite.h"

VekReflectCurveBaseCx2::VekReflectCurveBaseCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               VekSurface* surface, const VekMathDirection& direction, double angle)
    : VekReflectCurveProtected(factory),
      configuration_(configuration),
      surface_(surface),
      isSeen_(false),
      eye_(nullptr),
      direction_(direction),
      angle_(angle) {
  TakeLimits();
}

// direction_ is a fixed (1, 0, 0) here, as the light comes from the eye. RunOperator reads the
// eye's point on each run, so a moved eye counts from the next one.
VekReflectCurveBaseCx2::VekReflectCurveBaseCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               VekSurface* surface, VekPoint* eye, double angle)
    : VekReflectCurveProtected(factory),
      configuration_(configuration),
      surface_(surface),
      isSeen_(true),
      eye_(eye),
      direction_(1, 0, 0),
      angle_(angle) {
  if (!eye) VekOzmnull();
  TakeLimits();
}

void VekReflectCurveBaseCx2::TakeLimits() {
  if (!GetFactory() || !surface_) VekOzmnull();
  if (!surface_) return;
  limits_ = surface_->GetLimits();
}

VekReflectCurveBaseCx2::~VekReflectCurveBaseCx2() { CleanResults(); }

void VekReflectCurveBaseCx2::CleanResults() {
  lines_.clear();
  regions_.reset();
  surfaces_ = sides_ = 0;
  BeginningCurve(), BeginningSurface();
}

void VekReflectCurveBaseCx2::SetLimits(const VekSurLimits* limits) {
  // Null keeps the limits as they are, at first those of the surface.
  if (limits) limits_ = *limits;
}

// Returns 1 when an input is not there, and 0 otherwise, even when no line is found.
int VekReflectCurveBaseCx2::RunOperator() {
  CleanResults();
  if (VekReportIf(!GetFactory() || !VekIsGiven(surface_) || (isSeen_ && !VekIsGiven(eye_)))) return 1;
  VekReflectLight light{std::nullopt, direction_, angle_};
  if (eye_) light.eye = eye_->GetMathPoint();
  SetMotion(light);
  VekRequireFinite(*this, "VekSurLimits", limits_, angle_);
  // Empty limits are no error: the run ends well, without results.
  if (limits_.IsEmpty()) return 0;
  smooth_ = VekTakeKinksOut(GetFactory(), *surface_), isTurned_ = false;
  auto plane = MakePlane(light);
  // Written as a negated comparison, so that a NaN bound also ends the run. A domain without width
  // in u or v has no room for a line.
  for (int k = 0; k < 2; ++k)
    if (!(plane->domain.GetMin(k) < plane->domain.GetMax(k))) return 0;
  // An answer here saves the whole search: true counts as one surface solution, false as none, and
  // neither gives lines.
  if (const std::optional<bool> isLit = plane->IsLitAsAWhole()) {
    surfaces_ = *isLit;
    return 0;
  }
  try {
    if (FindOnTwin(plane)) return 0;
    if (auto turned = VekTurnExactly(*plane)) {
      // The old plane goes first, as it was made on the surface that smooth_ may be about to let
      // go.
      plane.reset();
      smooth_ = std::move(turned), isTurned_ = true, plane = MakePlane(light);
    }
    FindLines(plane, false);
    // A folded surface has a second plane for its opposite side, whose lines are added to those of
    // the first.
    if (plane->isFolded) FindLines(MakePlane(light, true), true);
  } catch (...) {
    // A failure leaves no partial results behind, and the caller still gets the exception.
    CleanResults();
    throw;
  }
  // Regions and lines exclude each other after a run. ComputeSurfaceSolutionBoundaries does
  // nothing unless lines_ is empty.
  if (regions_) lines_.clear();
  return 0;
}

std::shared_ptr<const VekReflectPlane> VekReflectCurveBaseCx2::MakePlane(const VekReflectLight& light, bool isOpposite,
                                                                         bool isOfRidges) const {
  VekSurface* const surface = smooth_ ? smooth_.get() : surface_.Get();
  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  // The smoothed surface has its own parameter reference, so the same four numbers are put into
  // new limits that refer to it.
  const VekSurLimits limits =
      smooth_ ? VekSurLimits(low[0], low[1], high[0], high[1], smooth_->GetParamReference()) : limits_;
  const auto plane = std::make_shared<VekReflectPlane>(GetFactory(), configuration_.Get(), surface, limits, light,
                                                       isOpposite, isOfRidges);
  // The plane computes on the smoothed surface but keeps the given one as its target.
  plane->target = surface_;
  return plane;
}

// Whether the angle changes about linearly across a line: it is one that can be marched, or lies a little beside such a
// line.
static bool CrossesAngle(const VekReflectPlane& plane, const VekMathSetOfPointsNDWithVectors& line) {
  constexpr double kBeside = 10;  // resolutions
  // Twice as far aside, the angle changes twice as much, or else four times and more. Across a crease it only leaps.
  constexpr double kLinear[] = {1.5, 3};
  double sum = 0;  // where other lines cross there is but rounding, which adds nothing
  for (int i = 1; i + 1 < line.GetNumberOfPoints(); ++i) {
    double tangent[2], there, values[2], farther[2];
    line.GetVector(i, tangent);
    const auto eval = [&](double step, double* value) {
      // The tangent turned by a quarter gives the way aside, and the speeds turn this length into
      // parameters.
      const double x[2] = {line[i][0] - step * tangent[1] / plane.speed[0],
                           line[i][1] + step * tangent[0] / plane.speed[1]};
      plane.equation->Eval(x, value);
    };
    for (const int side : {0, 1}) {
      const double step = (side ? 1 : -1) * kBeside * plane.resolution;
      eval(step, &values[side]), eval(2 * step, &farther[side]);
    }
    eval(0, &there);
    // A value that equals the step gives near 20, far 40 and bend 0 at steps of 10 and 20, a ratio
    // of 2. One that grows with the square is alike on both sides, so near and far are 0 and it is
    // not linear. A leap gives the same near and far, a ratio of 1.
    const double near = std::fabs(values[1] - values[0]), far = std::fabs(farther[1] - farther[0]),
                 bend = std::fabs(values[0] + values[1] - 2 * there);
    const bool isLinear = far > kLinear[0] * near && far < kLinear[1] * near && bend < near;
    // Points with larger values beside them weigh more, and the sign makes it a vote: a negative
    // sum means that the linear points prevail.
    sum += std::fabs(values[0] * values[1]) * (isLinear ? -1 : 1);
  }
  // A line of two points has none inside, so its sum stays 0 and the answer is no.
  return sum < 0;
}

// Returns whether a line with the wanted angle belongs to this one of the two planes of a folded surface.
static bool IsSolution(const VekReflectPlane& plane, const VekMathSetOfPointsNDWithVectors& line) {
  if (!plane.isFolded) return true;
  constexpr double kSameCosine = 1e-6;
  double value;
  // The middle point speaks for the whole line.
  plane.equation->Eval(line[line.GetNumberOfPoints() / 2], &value);
  return std::fabs(value) <= kSameCosine;
}

// From a place on a ridge, a march may find a few more by chance. Drops what it told of it, among the first tracks.
static void DropScrapsOfRidges(const VekReflectPlane& plane, const std::vector<VekReflectTrack>& ridges,
                               std::vector<VekReflectTrack>& tracks, size_t marched) {
  if (ridges.empty()) return;
  VekGrowingBoxes boxes;
  for (const VekReflectTrack& ridge : ridges) boxes.Add(VekKnownTrack(plane, *ridge).GetBox());
  const auto isOnRidge = [&](const double* place) {  // as a length
    // The boxes are in parameters, so the length is divided by the speeds. They just choose
    // ridges, and the distance to the arcs decides.
    return boxes.FindNear({place[0] / plane.speed[0], place[1] / plane.speed[1], 0}, 0, [&](int found) {
      const VekMathSetOfPointsNDWithVectors& ridge = *ridges[static_cast<size_t>(found)];
      for (int i = 0; i + 1 < ridge.GetNumberOfPoints(); ++i) {
        const VekMathArc arc = plane.GetArc(ridge, i);
        double nearest[2];
        arc.Point(arc.Nearest(place), nearest);
        if (std::hypot(nearest[0] - place[0], nearest[1] - place[1]) <= plane.resolution) return true;
      }
      return false;
    });
  };
  const auto isScrap = [&](const VekReflectTrack& track) {
    // Both ends and one place between them are tested on each arc. A single place off the ridges
    // keeps the track.
    for (int i = 0; i + 1 < track->GetNumberOfPoints(); ++i)
      for (const double share : {0., 0.4871, 1.}) {
        double place[2];
        plane.GetArc(*track, i).Point(share * plane.GetLength((*track)[i], (*track)[i + 1]), place);
        if (!isOnRidge(place)) return false;
      }
    return true;
  };
  // Tracks behind this position are ridges that FindLines appended. They would lie on ridges by
  // nature, so they are not looked at.
  const auto end = tracks.begin() + static_cast<std::ptrdiff_t>(marched);
  tracks.erase(std::remove_if(tracks.begin(), end, isScrap), end);
}

// The middle of each smooth part of the border: rounding may have led a line of an import outside there.
static void AddBorderPlaces(const VekReflectPlane& plane, std::vector<std::array<double, 2>>& places) {
  // k is the parameter held at the border, and 1 - k the one that runs along it.
  for (int k = 0; k < 2; ++k) {
    std::vector<double> ends = {plane.domain.GetMin(1 - k), plane.domain.GetMax(1 - k)};
    for (const VekCrease& crease : plane.creases)
      if (crease.k == 1 - k && crease.value > ends[0] && crease.value < ends[1]) ends.push_back(crease.value);
    std::sort(ends.begin(), ends.end());
    for (size_t i = 1; i < ends.size(); ++i)
      for (const double border : {plane.domain.GetMin(k), plane.domain.GetMax(k)}) {
        std::array<double, 2> place;
        // A domain from 0 to 10 with a crease at 4 gives the middles 2 and 7, on both borders.
        place[static_cast<size_t>(k)] = border, place[static_cast<size_t>(1 - k)] = std::midpoint(ends[i - 1], ends[i]);
        places.push_back(place);
      }
  }
}

void VekReflectCurveBaseCx2::FindLines(const std::shared_ptr<const VekReflectPlane>& plane, bool isOpposite) {
  // Starts from a derived class replace the whole search below, ridges and regions included.
  if (const auto given = GetGivenStarts(*plane)) return AddLines(plane, VekMarchWholeReflectLines(*plane, *given));
  const VekReflectStarts starts(*plane, isOpposite);
  // A search that did not finish raises an error instead of passing off some of the lines as all.
  if (!starts.isComplete)
    VekRaiseIntern(VekGeoOpeInternError::MarchingStop, GetOperatorId()->ConvertToChar(), nullptr, nullptr);
  if (starts.isRidge && isOpposite) return;  // they were found by the angle itself
  if (starts.isRegion) {
    double middle[2];
    plane->domain.Center(middle);
    // Here the whole domain is one region, so its middle is enough to tell whether the angle is
    // the wanted one.
    if (plane->GetAngleError(middle) <= plane->tolerance.AngularTolerance()) surfaces_ = 1;
    return;
  }
  const bool findsRegions = surfaceSolutions_ && GetOzmLevel(configuration_.Get(), "VekReflectCurveBaseCx2::Run2") >=
                                                     VekOzmVersionLevel_ReflectLineSurfaceSolutions;
  // Only the data are kept here. Marching and outlining wait for ComputeSurfaceSolutionBoundaries,
  // which many callers may not need.
  if (findsRegions && !isOpposite && starts.regions > 0)
    regions_ = std::make_unique<VekReflectRegions>(
        VekReflectRegions{plane, starts.parts, starts.places, starts.isRidge, starts.reached});
  // Also ends the pass over the opposite plane when the first pass has found regions.
  if (regions_) return;
  std::vector<VekReflectTrack> tracks;
  if (!starts.isRidge) {
    std::vector<std::array<double, 2>> besides = starts.besides;
    // Only a surface with its kinks taken out, not one replaced by VekTurnExactly, gets these
    // additional places.
    if (smooth_ && !isTurned_) AddBorderPlaces(*plane, besides);
    tracks = VekMarchReflectLines(*plane, starts.places, besides);
  }
  // Ridges of the angle are lines, too. When the caller wants no regions, their outlines are lines as far as they lie
  // inside.
  std::vector<VekReflectTrack> others;
  // When the angle itself is a ridge, nothing was marched above, and the level curves lead to the
  // lines instead.
  std::vector<VekReflectTouch> touches = starts.isRidge ? VekFindLevelCurves(*plane, starts.reached) : starts.touches;
  if (starts.isRidge || starts.isTouched) others = VekFindReflectRidges(*plane, starts.reached, touches);
  // A helper for Contains and GetSides. It has no starting places, as nothing is marched from it.
  const VekReflectRegions regions{plane, starts.parts, {}, false};
  // The flat floor of a valley may go on as a round one, which a march finds, or in a region.
  VekKeepPartsOfRidges(*plane, others, [&](const VekMathSetOfPointsNDWithVectors& part) {
    // The order matters: what lies in a region is left to its outline, before a ridge can be
    // wanted for itself.
    if (regions.Contains(part)) return VekPartOfRidge::kNone;
    if (starts.isRidge) return VekPartOfRidge::kWanted;
    if (!IsSolution(*plane, part)) return VekPartOfRidge::kNone;
    // A ridge across which the angle changes linearly is left to the march, which finds that line
    // too.
    return CrossesAngle(*plane, part) ? VekPartOfRidge::kKnown : VekPartOfRidge::kWanted;
  });
  // Entries of others below this index are ridges, those from it on are outlines of regions. The
  // loop below tells them apart by it.
  const size_t ridges = others.size();
  if (!isOpposite && !starts.parts.empty())
    for (VekReflectTrack& side : regions.GetSides())
      if (!plane->IsAlongBorder(*side)) others.push_back(std::move(side));
  // These borrow the tracks they are made from, which must stay alive and unchanged as long as
  // isKnown is called.
  std::vector<VekKnownTrack> known;
  VekGrowingBoxes boxes;  // of these
  // Box and known track are added together, so the index that FindNear passes fits both.
  const auto addKnown = [&](const VekReflectTrack& track) { boxes.Add(known.emplace_back(*plane, *track).GetBox()); };
  for (const VekReflectTrack& track : tracks) addKnown(track);
  const auto isKnown = [&](const VekMathSetOfPointsNDWithVectors& other, int ends = 0) {  // but for these
    // One known track has to hold all tested points. Two that share them between them do not
    // count.
    return boxes.FindNear({other[ends][0], other[ends][1], 0}, 0, [&](int track) {
      for (int i = ends; i < other.GetNumberOfPoints() - ends; ++i)
        if (!known[static_cast<size_t>(track)].Holds(other[i])) return false;
      return true;
    });
  };
  std::vector<VekReflectTrack> outlines;
  const size_t marched = tracks.size();
  for (size_t i = 0; i < others.size(); ++i) {
    if (isKnown(*others[i])) continue;
    // Done before the move: moving the pointer leaves the track where it is, so the borrowed
    // reference stays good. Outlines are not added, and so do not hide one another.
    if (i < ridges) addKnown(others[i]);
    (i < ridges ? tracks : outlines).push_back(std::move(others[i]));
  }
  std::vector<VekReflectTrack> oblique = VekFollowReflectRidges(*plane, isOpposite, touches);
  // Beside a corner that it shares with another line, a ridge may turn aside.
  std::erase_if(oblique, [&](const VekReflectTrack& track) {
    // With more than four points the two end points are not asked about: of five, points 1 to 3
    // are tested. Shorter tracks are tested whole.
    return regions.Contains(*track) || isKnown(*track, track->GetNumberOfPoints() > 4);
  });
  // Must be counted before scraps are dropped. With 5 marched of 7 tracks it is 2, but after a
  // loss of 3 the unsigned difference 4 - 5 would wrap around.
  const size_t iso = tracks.size() - marched;
  // Erases tracks that known still borrows, so isKnown must not be called from here on.
  DropScrapsOfRidges(*plane, oblique, tracks, marched);
  VekTellStretchesOnce(*plane, tracks, iso, outlines);
  AddLines(plane, std::move(tracks));
  // Outlines skip the joining and cutting of AddLines and are marked as straight.
  for (VekReflectTrack& side : outlines) AddLine(plane, std::move(side), true);
  // Oblique ridges get a plane of their own, made for ridges, in place of the one for the angle.
  if (!oblique.empty()) AddLines(MakePlane(plane->light, isOpposite, true), std::move(oblique));
}

// Whether the angle is missed by far less there than a resolution aside: on tiny surfaces a hair is a large angle.
static bool CrossesAngle(const VekReflectPlane& plane, const double* x) {
  constexpr double kOnLine = 0.01;  // of what is missed aside
  double aside = 0;
  for (int k = 0; k < 2; ++k) {
    double beside[2] = {x[0], x[1]};
    // Steps towards the middle of the domain, so that the place beside a border stays inside.
    beside[k] += (x[k] < plane.domain.GetInterval(k).Middle() ? 1 : -1) * plane.resolution / plane.speed[k];
    aside = std::max(aside, plane.GetAngleError(beside));
  }
  // With an error of 0.001 aside, up to 0.00001 is let pass at the place itself.
  return plane.GetAngleError(x) <= kOnLine * aside;
}

// Whether a track is long enough for a line, and no scrap.
static bool IsLine(const VekReflectPlane& plane, const VekMathSetOfPointsNDWithVectors& track) {
  double length = 0;
  // Measured in space along the chords, not in parameters.
  for (int i = 1; i < track.GetNumberOfPoints(); ++i)
    length += plane.EvalPoint(track[i]).DistanceTo(plane.EvalPoint(track[i - 1]));
  // From a place that only just has the angle a march leaves it at once, or goes on as long as the angle hardly
  // changes. But a line that comes to the border of a fillet misses the angle there as that border does.
  constexpr struct {
    double length, error;  // resolutions, radians
  } kScraps[] = {{100, 1e-8}, {1000, 1e-6}};
  const int last = track.GetNumberOfPoints() - 1;
  // At a resolution of 0.001, a track up to 0.1 long may miss the angle by 1e-8 at its points, one
  // up to 1 long by 1e-6. Longer ones skip the test.
  for (const auto& scrap : kScraps)
    for (int i = 0; i <= last && length <= scrap.length * plane.resolution; ++i)
      if (plane.GetAngleError(track[i]) > scrap.error && !CrossesAngle(plane, track[i]) &&
          !((i == 0 || i == last) && VekComesToBorderLine(plane, track, i == last)))
        return false;
  const bool hasPole = plane.isPole[0][0] || plane.isPole[0][1] || plane.isPole[1][0] || plane.isPole[1][1];
  // A track of a single point has length 0 and is not a line.
  return length > (hasPole ? 10 : 1) * plane.resolution;  // about a pole of a large surface every angle is found
}

// The order counts: tracks are cut at folds first, then joined, and the light cuts what the
// joining made. Cutting at the light before would let the joining undo it.
void VekReflectCurveBaseCx2::AddLines(const std::shared_ptr<const VekReflectPlane>& plane,
                                      std::vector<VekReflectTrack> found) {
  std::vector<VekReflectTrack> tracks;
  for (VekReflectTrack& track : found)
    for (VekReflectTrack& piece : plane->CutAtFolds(std::move(track))) tracks.push_back(std::move(piece));
  VekJoinReflectTracks(*plane, tracks, extractIsoCurves_);
  for (VekReflectTrack& track : tracks) {
    // The border is judged on the joined track as a whole, before the light can cut it.
    if (filterBorders_ && plane->IsAlongBorder(*track)) continue;
    std::vector<VekReflectTrack> pieces;
    // Light with a turn leaves the track in one piece.
    if (plane->light.turn)
      pieces.push_back(std::move(track));
    else
      pieces = VekCutAtLight(*plane, track);
    for (VekReflectTrack& piece : pieces) AddLine(plane, std::move(piece), false);
  }
}

void VekReflectCurveBaseCx2::AddLine(const std::shared_ptr<const VekReflectPlane>& plane,
                                     std::unique_ptr<VekMathSetOfPointsNDWithVectors> track, bool isStraight) {
  if (IsLine(*plane, *track)) lines_.push_back(std::make_unique<VekReflectLine>(plane, std::move(track), isStraight));
}

void VekReflectCurveBaseCx2::ComputeSurfaceSolutionBoundaries() {
  // Does nothing without regions, or once lines are there, so a second call does not add them
  // twice.
  if (!regions_ || !lines_.empty()) return;
  const VekReflectPlane& plane = *regions_->plane;
  try {
    std::vector<VekReflectTouch> touches;
    if (regions_->isRidge) touches = VekFindLevelCurves(plane, regions_->reached);
    // Makes up for the search that FindLines left out, from the data it stored in regions_.
    std::vector<VekReflectTrack> tracks = regions_->isRidge ? VekFindReflectRidges(plane, regions_->reached, touches)
                                                            : VekMarchReflectLines(plane, regions_->places);
    // Lines inside a region are part of that solution, which its outline stands for.
    std::erase_if(tracks, [this](const VekReflectTrack& track) { return regions_->Contains(*track); });
    AddLines(regions_->plane, std::move(tracks));
    // Outlines go behind all other lines, and GetEndPointIndexes counts on that by means of
    // sides_.
    const size_t others = lines_.size();
    for (VekReflectTrack& side : regions_->GetSides())
      if (!filterBorders_ || !plane.IsAlongBorder(*side)) AddLine(regions_->plane, std::move(side), true);
    sides_ = static_cast<int>(lines_.size() - others);
  } catch (...) {
    // regions_ stays, so the call can be made again after a failure.
    lines_.clear();
    throw;
  }
  // The list has changed, so the caller has to step through it anew.
  BeginningCurve();
}

// By default there are no given starts, and FindLines searches for them itself.
std::optional<std::vector<std::array<double, 2>>> VekReflectCurveBaseCx2::GetGivenStarts(const VekReflectPlane&) const {
  return std::nullopt;
}

uchar VekReflectCurveBaseCx2::NextCurve() {
  // At the last line the cursor stays there, so the getters go on answering for that line.
  if (currentCurve_ + 1 >= GetNumberOfPCurves()) return 0;
  ++currentCurve_;
  return 1;
}

uchar VekReflectCurveBaseCx2::NextSurface() {
  if (currentSurface_ + 1 >= surfaces_) return 0;
  ++currentSurface_;
  return 1;
}

VekPCurve* VekReflectCurveBaseCx2::GetPCurve() {
  // Before the first successful NextCurve the index is negative, and the result is null.
  if (currentCurve_ >= 0) return lines_[static_cast<size_t>(currentCurve_)]->CreatePCurve();
  VekOzmnull();
  return nullptr;
}

VekReflectCurveSign VekReflectCurveBaseCx2::GetSignatureOn() {
  return currentCurve_ < 0 ? VekReflectCurveSignNone : lines_[static_cast<size_t>(currentCurve_)]->GetSign();
}

int VekReflectCurveBaseCx2::GetIntrinsicSignatureOn() {
  return currentCurve_ < 0 ? 0 : lines_[static_cast<size_t>(currentCurve_)]->GetOrientation();
}

void VekReflectCurveBaseCx2::GetEndPointIndexes(int& start, int& end) {
  if (currentCurve_ < 0) return VekOzmnull();
  start = 1, end = 2;
  // Outlines are the last sides_ lines and keep the plain pair 1 and 2.
  if (currentCurve_ >= GetNumberOfPCurves() - sides_) return;
  const size_t current = static_cast<size_t>(currentCurve_);
  // Numbers are worked out on demand and kept. A line that goes on from the one before shares its
  // end point and starts 1 higher, another one 2 higher. If the second of three lines goes on and
  // the third does not, the starts are 1, 2, 4 and the pairs (1, 2), (2, 3), (4, 5).
  if (startNumbers_.empty()) startNumbers_.push_back(1);
  for (size_t i = startNumbers_.size(); i <= current; ++i)
    startNumbers_.push_back(startNumbers_.back() + (lines_[i]->GoesOnFrom(*lines_[i - 1]) ? 1 : 2));
  start = startNumbers_[current], end = start + 1;
}

void VekReflectCurveBaseCx2::SetBoundaryPCurves(const VekListPtrVekPCurve& curves) {
  // The old ranges belong to the old curves, so SetBoundaryPolylines has to be called after this.
  boundary_.clear(), boundaryCurves_.clear();
  for (int i = 1; i <= curves.Size(); ++i) boundaryCurves_.push_back(curves[i]);
}

void VekReflectCurveBaseCx2::SetBoundaryPolylines(const VekListPtrVekMathSetOfPointsND& polylines) {
  boundary_.clear();
  // Polylines and curves belong together by position. With different counts no boundary is kept,
  // and IsBorderSolution then answers 0.
  if (polylines.Size() != static_cast<int>(boundaryCurves_.size())) return;
  for (int i = 1; i <= polylines.Size(); ++i) {
    const VekPCurve* const curve = boundaryCurves_[static_cast<size_t>(i - 1)];
    const VekMathSetOfPointsND* const polyline = polylines[i];
    if (!curve || !polyline || polyline->GetDimension() < 3) continue;
    VekCrvLimits limits;
    // The third coordinate of a point is its parameter on the curve: 0.2, 0.9 and 0.5 give the
    // range from 0.2 to 0.9.
    for (int k = 0; k < polyline->GetNumberOfPoints(); ++k) limits.AddInside(curve->CreateParam((*polyline)[k][2]));
    if (!limits.IsEmpty()) boundary_.push_back({curve, limits});
  }
}

uchar VekReflectCurveBaseCx2::IsBorderSolution() const {
  // Answers 0 for light from an eye, for a sweep, and before a line or a boundary is there.
  if (!filterBorders_ || isSeen_ || IsSweepCharacteristic() || currentCurve_ < 0 || boundary_.empty()) return 0;
  std::vector<const VekReflectLine*> chain{lines_[static_cast<size_t>(currentCurve_)].get()};
  // The chain grows while it is walked, hence an index, as push_back may invalidate iterators.
  // Lines already in it are not added again, so the loop ends.
  for (size_t i = 0; i < chain.size(); ++i) {
    const VekReflectLine* const link = chain[i];
    // One line of the connected chain that leaves the boundary is enough to make the current one
    // no border solution.
    if (!link->IsAlong(boundary_)) return 0;
    for (const auto& line : lines_)
      if (std::find(chain.begin(), chain.end(), line.get()) == chain.end() && link->IsMeeting(*line))
        chain.push_back(line.get());
  }
  return 1;
}
