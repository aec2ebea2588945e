// How images are marched when they have no closed form.

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "VekCurve.h"
#include "VekHoldsBetween.h"
#include "VekMarchedTracks.h"
#include "VekNearestFeet.h"
#include "VekNumberedValues.h"
#include "VekOzmVersionLevels.h"
#include "VekProjectionBorders.h"
#include "VekProjectionCrvSurResultCurve.h"
#include "VekProjectionStarts.h"
#include "VekSmoothEdge.h"
#include "VekStandingImages.h"
#include "VekSurface.h"
#include "VekTracksByFeet.h"
#include "pelmora/framework/VekGeoOpeInternError.h"
#include "pelmora/framework/VekRaiseIntern.h"
#include "pelmora/projection/VekProjectionCrvSurGen.h"

namespace {

// Whether an image reaches over a border by no more than the resolution, and leaves it again on both sides. What stays
// beside it for longer runs along it.
bool OnlyTouchesBorder(const VekProjectionPair& pair, const VekMathSetOfPointsNDWithVectors& track) {
  constexpr double kLong = 500;  // resolutions
  const int last = track.GetNumberOfPoints() - 1;
  if (pair.GetLengthOnSurface(track[0], track[last]) > 2 * kLong * pair.resolution) return false;
  const auto isBeside = [&](const double* x, int k, double border) {
    return std::fabs(x[k] - border) * pair.speed[k] <= pair.resolution;
  };
  const auto leaves = [&](const double* end, const double* other) {
    double x[3] = {end[0], end[1], end[2] + std::copysign(kLong * pair.resolution / pair.speed[2], end[2] - other[2])};
    return pair.domain.GetInterval(2).Contains(x[2]) &&
           !(pair.SolveWith(pair.wide, 2, x) && pair.IsFoot(x) && pair.GetOvershoot(x) <= pair.resolution);
  };
  for (const int k : {0, 1})
    for (const double border : {pair.domain.GetMin(k), pair.domain.GetMax(k)}) {
      int beside = 0;
      for (int i = 0; i <= last; ++i) beside += isBeside(track[i], k, border);
      if (beside <= last) continue;
      const auto isInCorner = [&](const double* end) {  // there the border itself ends
        return isBeside(end, 1 - k, pair.domain.GetMin(1 - k)) || isBeside(end, 1 - k, pair.domain.GetMax(1 - k));
      };
      return !isInCorner(track[0]) && !isInCorner(track[last]) && leaves(track[0], track[last]) &&
             leaves(track[last], track[0]);
    }
  return false;
}

// Takes out short tracks that go on in no other one, and returns their middles: there the curve only touches a border
// or a fold of the projection.
std::vector<VekProjectionPlace> TakeTouches(const VekProjectionPair& pair, std::vector<VekProjectionTrack>& tracks) {
  constexpr double kShort = 5;  // resolutions
  const double least = kShort * pair.resolution;
  if (pair.domain.GetInterval(2).Length() * pair.speed[2] <= 10 * least) return {};
  const auto isLong = [&](const VekProjectionTrack& track) {
    const double *from = (*track)[0], *to = (*track)[track->GetNumberOfPoints() - 1];
    return std::max(pair.GetLengthOnSurface(from, to), pair.GetLengthOnCurve(from, to)) > least &&
           !OnlyTouchesBorder(pair, *track);
  };
  const auto firstShort = std::stable_partition(tracks.begin(), tracks.end(), isLong);
  std::vector<VekProjectionTrack> shortOnes(std::make_move_iterator(firstShort), std::make_move_iterator(tracks.end()));
  tracks.erase(firstShort, tracks.end());
  std::vector<VekProjectionPlace> touches;
  std::vector<VekProjectionTrack> links;
  const VekTracksByFeet longOnes(pair, tracks);
  for (VekProjectionTrack& track : shortOnes) {
    const double *from = (*track)[0], *to = (*track)[track->GetNumberOfPoints() - 1];
    VekProjectionPlace middle;
    for (int k = 0; k < 3; ++k) middle.x[k] = std::midpoint(from[k], to[k]);
    if (!pair.IsFoot(middle.x) || longOnes.HaveFoot(from, least, least) || longOnes.HaveFoot(to, least, least))
      links.push_back(std::move(track));
    else
      touches.push_back(middle);
  }
  std::move(links.begin(), links.end(), std::back_inserter(tracks));
  return touches;
}

// Joins tracks that go on in each other across a sliver.
void JoinSlivers(const VekProjectionPair& pair, std::vector<VekProjectionTrack>& tracks,
                 std::vector<VekProjectionTrack> slivers) {
  if (slivers.empty() || tracks.size() < 2) return;
  std::move(slivers.begin(), slivers.end(), std::back_inserter(tracks));
  VekJoinTracks(pair, tracks);
  std::erase_if(tracks, [&](const VekProjectionTrack& track) { return VekIsPlace(pair, *track); });
}

// The direction shows some folds as an outline of the surface: at a step that runs along it, or where the surface turns
// back. Takes places on such a fold to the sides that have images there.
std::vector<VekProjectionPlace> MoveBesideOutlines(const VekProjectionPair& pair,
                                                   const std::vector<VekProjectionPlace>& places) {
  constexpr double kBeside = 0.01;  // resolutions
  std::vector<VekProjectionPlace> moved;
  const auto move = [&](const VekProjectionPlace& place, int k, double fold) {
    VekProjectionPlace beside[2] = {place, place};
    VekMathVector normals[2];
    double slopes[2];  // 0 where the direction runs along the surface
    for (const int side : {0, 1}) {
      double* const x = beside[side].x;
      x[k] = fold + (side == 0 ? -1 : 1) * kBeside * pair.resolution / pair.speed[k];
      if (!pair.surface->EvalNormal(pair.surface->CreateParam(x[0], x[1]), normals[side])) return;
      normals[side].Normalize();
      slopes[side] = normals[side] * *pair.direction / pair.direction->Norm();
      if (std::fabs(slopes[side]) <= pair.tolerance.AngleEpsilon()) slopes[side] = 0;
    }
    if (slopes[0] * slopes[1] > 0 || (normals[0] - normals[1]).Norm() <= VekTangentSine) return;
    for (const int side : {0, 1})
      if (slopes[side] != 0) moved.push_back(beside[side]);
  };
  for (const VekProjectionPlace& place : places) {
    const VekMathIntervalND part = pair.GetSmoothPart(place.x);
    for (const int k : {0, 1})
      for (const double fold : {part.GetMin(k), part.GetMax(k)})
        if (fold != pair.domain.GetMin(k) && fold != pair.domain.GetMax(k) &&
            std::fabs(place.x[k] - fold) * pair.speed[k] <= pair.resolution)
          move(place, k, fold);
  }
  return moved;
}

bool IsOnBorder(const VekProjectionPair& pair, const double* x) {
  for (const int k : {0, 1})
    if (std::min(x[k] - pair.domain.GetMin(k), pair.domain.GetMax(k) - x[k]) * pair.speed[k] <= pair.resolution)
      return true;
  return false;
}

// Rounding lets an image along a seam sway over that, from one side of the surface to the other. It was meant to run on
// the seam: all of its parts are moved there, to one side. Those that a longer one has, too, are left out.
void MoveOntoSeams(const VekProjectionPair& pair, std::vector<VekProjectionTrack>& tracks) {
  constexpr double kNear = 0.9;  // resolutions
  for (const int k : {0, 1}) {
    if (!pair.features.IsClosed(k)) continue;
    const VekMathInterval& domain = pair.domain.GetInterval(k);
    const auto isOnSeam = [&](const double* x) {
      double y[3] = {x[0], x[1], x[2]};
      y[k] = x[k] - domain.GetMin() < domain.GetMax() - x[k] ? domain.GetMin() : domain.GetMax();
      return pair.EvalFoot(x).DistanceTo(pair.EvalFoot(y)) <= kNear * pair.resolution;
    };
    std::vector<size_t> moved;
    for (size_t t = 0; t < tracks.size(); ++t) {
      const VekMathSetOfPointsNDWithVectors& track = *tracks[t];
      const int n = track.GetNumberOfPoints();
      int i = 0;
      while (i < n && isOnSeam(track[i])) ++i;
      if (i < n || pair.GetLengthOnSurface(track[0], track[n - 1]) <= pair.resolution) continue;
      constexpr double kClose = 5;  // resolutions: where parts are joined, places so near tell nothing of the way
      auto whole = std::make_unique<VekMathSetOfPointsNDWithVectors>(3);
      for (i = 0; i < n; ++i) {
        if (i > 0 && i + 1 < n &&
            std::min(pair.GetLengthOnSurface((*whole)[whole->GetNumberOfPoints() - 1], track[i]),
                     pair.GetLengthOnSurface(track[i], track[n - 1])) <= kClose * pair.resolution)
          continue;
        double x[3], along[3];
        track.GetPoint(i, x), track.GetVector(i, along);
        x[k] = domain.GetMin(), along[k] = 0;
        const double length = std::hypot(along[0], along[1], along[2]);
        for (double& a : along) a /= length;
        whole->AddPointWithVector(x, along);
      }
      tracks[t] = std::move(whole);
      moved.push_back(t);
    }
    const auto isPartOf = [&](const VekMathSetOfPointsNDWithVectors& part,
                              const VekMathSetOfPointsNDWithVectors& whole) {
      const double slack = pair.resolution / pair.speed[2];
      const double *const ends[] = {part[0], part[part.GetNumberOfPoints() - 1]},
                          *const wide[] = {whole[0], whole[whole.GetNumberOfPoints() - 1]};
      if (ends[0][2] < wide[0][2] - slack || ends[1][2] > wide[1][2] + slack) return false;
      return std::ranges::all_of(ends, [&](const double* end) {
        double x[3];
        VekEvalChord(whole, std::clamp(end[2], wide[0][2], wide[1][2]), x);
        return std::fabs(x[1 - k] - end[1 - k]) * pair.speed[1 - k] <= kProjectionSag * pair.resolution;
      });
    };
    for (const size_t part : moved)
      for (const size_t whole : moved)
        if (part != whole && tracks[part] && tracks[whole] && isPartOf(*tracks[part], *tracks[whole]))
          tracks[part].reset();
    std::erase(tracks, nullptr);
  }
}

}  // namespace

// The images found so far.
struct VekProjectionCrvSurGen::Images {
  explicit Images(std::shared_ptr<VekProjectionPair> of) : pair(std::move(of)) {}
  const std::shared_ptr<VekProjectionPair> pair;
  std::vector<VekProjectionPlace> starts;
  std::vector<VekProjectionPlace> beside;   // where an image may run along a border, just outside
  std::vector<VekProjectionPlace> atFolds;  // the same for folds
  std::vector<VekProjectionPlace> lonely;   // feet from which no march gets on
  std::vector<VekProjectionTrack> borders;  // images that are a whole border
  std::vector<VekProjectionTrack> tracks;
  std::vector<VekProjectionTrack> slivers;  // too short for an image of their own, as across the corner of a patch
  std::unique_ptr<VekProjectionOutline> outline;  // null where the curve doesn't run along it
  bool isOutline = false;                         // these are such images
  std::vector<Images> folds;                      // images on them, each on one side
  std::unique_ptr<VekTracksByFeet> byFeet;        // of such images: as they were found

  bool IsOnFold(const VekMathSetOfPointsNDWithVectors& track) const {
    const int last = track.GetNumberOfPoints() - 1;
    return AreOnFold(track[0], pair->resolution) && AreOnFold(track[last / 2], pair->resolution) &&
           AreOnFold(track[last], pair->resolution);
  }
  void ChooseOnFolds();
  // Whether there is one with this foot.
  bool AreOnFold(const double* x, double near) const {
    return std::any_of(folds.begin(), folds.end(),
                       [&](const Images& fold) { return fold.byFeet->HaveFoot(x, near, near); });
  }
};

// What was found on a fold without regard to it may be whole, and go on beyond. Otherwise it gives way.
void VekProjectionCrvSurGen::Images::ChooseOnFolds() {
  const double slack = pair->resolution / pair->speed[2];
  const auto isIn = [&](const VekProjectionPair& side, const VekMathSetOfPointsNDWithVectors& part,
                        const VekMathSetOfPointsNDWithVectors& whole) {
    const double low = part[0][2], high = part[part.GetNumberOfPoints() - 1][2];
    if (whole[0][2] > low + slack || whole[whole.GetNumberOfPoints() - 1][2] < high - slack) return false;
    return VekHoldsBetween([&](double share) {
      double x[3], y[3];
      const double w = std::lerp(low, high, share);
      return VekEvalTrack(side, part, w, x) && VekEvalTrack(*pair, whole, w, y) &&
             pair->GetLengthOnSurface(x, y) <= 2 * pair->resolution;
    });
  };
  for (Images& fold : folds)
    std::erase_if(fold.tracks, [&](const VekProjectionTrack& track) {
      return std::any_of(tracks.begin(), tracks.end(),
                         [&](const auto& other) { return isIn(*fold.pair, *track, *other); });
    });
  for (Images& fold : folds) fold.byFeet = std::make_unique<VekTracksByFeet>(*fold.pair, fold.tracks);
  std::erase_if(tracks, [&](const VekProjectionTrack& track) { return IsOnFold(*track); });
}

// With a given place (u, v, w), marches only the branch through it; with null, all branches.
void VekProjectionCrvSurGen::March(const std::shared_ptr<VekProjectionPair>& pair, const double* given) {
  Images images(pair);
  FindStarts(images, given);
  std::vector<VekProjectionPair::Stand> stands;
  if (!given) stands = VekTakeStands(*pair, {&images.starts, &images.beside});
  if (!given && !pair->direction) FollowWholeBorders(images);
  // Where only one side of a fold has images, a march would go to and fro between them, and leave the fold anywhere. A
  // curve that lies on the fold has the same on both, and a border has one side: there a march follows all of the
  // curve.
  std::vector<VekProjectionPlace> oneSided, feet;
  if (pair->direction)
    oneSided = MoveBesideOutlines(*pair, images.starts);
  else
    for (const auto* const list : {&images.starts, &images.beside, &images.atFolds})
      for (const VekProjectionPlace& foot : *list)
        (pair->GetDistance(foot.x) > pair->resolution && !IsOnBorder(*pair, foot.x) ? oneSided : feet).push_back(foot);
  FollowFolds(images, oneSided);
  std::erase_if(images.starts,
                [&](const VekProjectionPlace& start) { return images.AreOnFold(start.x, pair->resolution); });
  FindTracks(images);
  FollowFolds(images, feet);
  // Where patches meet at an angle that rounding has left, the curve may run between the normals of both, and has feet
  // only on the line between them.
  if (!pair->direction) {
    std::vector<VekProjectionPlace> all = images.starts;
    all.insert(all.end(), images.lonely.begin(), images.lonely.end());
    FollowFolds(images, all, true);
  }
  if (!images.folds.empty()) images.ChooseOnFolds();
  if (images.outline)
    std::erase_if(images.tracks, [&](const VekProjectionTrack& track) { return images.outline->Holds(*track); });
  const std::vector<VekProjectionPlace> touches = TakeTouches(*pair, images.tracks);
  images.lonely.insert(images.lonely.end(), touches.begin(), touches.end());
  // Where a curve only arrives, as at a border, its end has no image. A closed one goes on there.
  const bool isOpen = GetRound(*pair) == HUGE_VAL;
  for (const VekProjectionPlace& place : images.lonely)
    if (IsWanted(pair->GetDistance(place.x)) &&
        !(isOpen && (IsEnd(place.x[2], onCurve_.GetLowParam()) || IsEnd(place.x[2], onCurve_.GetHighParam()))))
      AddPoint(*pair, place.x, place.x);
  if (!given) stands.insert(stands.end(), pair->uprights.begin(), pair->uprights.end());
  for (const VekProjectionPair::Stand& stand : stands) {
    double ends[2][3];
    for (const int i : {0, 1}) std::copy_n(stand.place, 2, ends[i]), ends[i][2] = i ? stand.high : stand.low;
    if (IsWanted(stand.distance)) AddPoint(*pair, ends[0], ends[1]);
  }
  // Beside a pole, or where a march broke off, a single place may belong to an image that passes there.
  const double near = 5 * pair->resolution;
  const VekTracksByFeet byFeet(*pair, images.tracks);
  std::erase_if(points_, [&](const Point& point) {
    // The foot of a stretch may join two images, which hold its ends but not its middle.
    bool isOnImage = true, isOnFold = true;
    for (const double w : {point.low, std::midpoint(point.low, point.high), point.high}) {
      const double x[3] = {point.x[0], point.x[1], w};
      isOnImage = isOnImage && byFeet.HaveFoot(x, near, near);
      isOnFold = isOnFold && images.AreOnFold(x, near);
    }
    return isOnImage || isOnFold;
  });
  if (options_.closest) KeepClosest(images);
  MakeCurves(images);
  for (Images& fold : images.folds) MakeCurves(fold);
  if (images.outline) MakeOutlines(images);
  if (!images.folds.empty() || images.outline) SortCurves();
}

void VekProjectionCrvSurGen::FindTracks(Images& images) {
  const VekProjectionPair& pair = *images.pair;
  MarchFromStarts(images);
  if (!pair.direction) MoveOntoSeams(pair, images.tracks);
  VekJoinTracks(pair, images.tracks);
  JoinSlivers(pair, images.tracks, std::move(images.slivers));
  VekDropRepeatedTracks(pair, images.tracks);
  VekJoinTracks(pair, images.tracks);  // what was left of a repeated one may lengthen another
  if (!pair.direction) MoveOntoSeams(pair, images.tracks);
  FollowBorders(images);
}

void VekProjectionCrvSurGen::MakeOutlines(Images& images) {
  Images own(images.outline->pair);
  own.tracks = std::move(images.outline->tracks), own.isOutline = true;
  VekJoinTracks(*own.pair, own.tracks);
  VekDropRepeatedTracks(*own.pair, own.tracks);
  MakeCurves(own);
}

void VekProjectionCrvSurGen::SortCurves() {
  std::stable_sort(curves_.begin(), curves_.end(), [](const Curve& a, const Curve& b) {
    return a->GetLimitsOnCurve().GetLowParam() < b->GetLimitsOnCurve().GetLowParam();
  });
}

bool VekProjectionCrvSurGen::IsWanted(double distance) const {
  return (options_.maxDistance < 0 || distance <= options_.maxDistance) &&
         (!options_.layDown || distance <= options_.layDownDistance);
}

void VekProjectionCrvSurGen::FindStarts(Images& images, const double* given) const {
  const VekProjectionPair& pair = *images.pair;
  if (!given) {
    const bool takesAll = options_.maxDistance >= 0 || !options_.closest || options_.layDown;
    const double farthest = takesAll ? options_.maxDistance : VekBoundNearestFeet(pair);
    VekProjectionStarts starts(pair, farthest, !options_.layDown);
    if (!starts.isComplete) VekRaiseIntern(VekGeoOpeInternError::MarchingStop, "VekMathMaxIteration");
    if (starts.outline.pair) images.outline = std::make_unique<VekProjectionOutline>(std::move(starts.outline));
    images.starts = std::move(starts.places), images.beside = std::move(starts.beside);
    images.atFolds = std::move(starts.atFolds);
    return;
  }
  VekProjectionPlace place = {{given[0], given[1], given[2]}};
  for (const double end : {onCurve_.GetLowParam(), onCurve_.GetHighParam()})
    if (IsEnd(place.x[2], end)) place.x[2] = end;
  if ((pair.SolveAt(place.x[2], place.x) || pair.SolveAcross(place.x)) && pair.IsFoot(place.x)) images.starts = {place};
}

// Whether the curve has corners, which divide it.
static bool HasCorners(const VekProjectionPair& pair) { return !pair.creases.empty() && pair.creases.back().k == 2; }

// Searches one side of a fold as a surface of its own, as far as the curve runs above the fold at a place. Returns
// whether there is an image on the fold.
bool VekProjectionCrvSurGen::FollowFold(Images& images, const double* x, int k, double fold,
                                        const VekMathIntervalND& part) {
  const VekProjectionPair& pair = *images.pair;
  VekMathIntervalND whole =
      part;  // up to the poles, beside which the domain ends: without them the search finds no end
  for (const VekProjectionPair::Pole& pole : pair.poles) {
    if (part.GetMin(pole.k) == pole.inside) whole.SetMin(pole.k, pole.border);
    if (part.GetMax(pole.k) == pole.inside) whole.SetMax(pole.k, pole.border);
  }
  const std::shared_ptr<VekProjectionPair> side = CreatePair(
      VekCrvLimits(whole.GetMin(2), whole.GetMax(2), curve_->GetParamReference()),
      VekSurLimits(whole.GetMin(0), whole.GetMin(1), whole.GetMax(0), whole.GetMax(1), surface_->GetParamReference()));
  const auto isOnFold = [&](const double* y) { return std::fabs(y[k] - fold) * pair.speed[k] <= pair.resolution; };
  // Most curves only pass.
  constexpr double kBeside = 0.01;  // of the curve
  const auto staysAt = [&](double w) {
    double y[3] = {x[0], x[1], w};
    y[k] = fold;
    return side->domain.GetInterval(2).Contains(w) && side->SolveAt(w, y) && isOnFold(y);
  };
  const double step = kBeside * side->domain.GetInterval(2).Length();
  if (!staysAt(x[2]) || (!staysAt(x[2] - step) && !staysAt(x[2] + step))) return false;
  const std::vector<Point> points = points_;
  Images own(side);
  FindStarts(own, nullptr);
  VekTakeStands(*side, {&own.starts, &own.beside});
  FollowWholeBorders(own);
  FindTracks(own);
  points_ = points;
  std::erase_if(own.tracks, [&](const VekProjectionTrack& track) {
    for (int i = 0; i < track->GetNumberOfPoints(); ++i)
      if (!isOnFold((*track)[i])) return true;
    return VekIsPlace(*side, *track) || images.IsOnFold(*track);
  });
  double covered = 0;
  for (const VekProjectionTrack& track : own.tracks)
    covered += (*track)[track->GetNumberOfPoints() - 1][2] - (*track)[0][2];
  // A curve with corners is taken as a whole only if all of it runs above the fold.
  const double all = pair.domain.GetInterval(2).Length(), slack = pair.resolution / pair.speed[2];
  if (own.tracks.empty() || (HasCorners(pair) && part.GetInterval(2).Length() == all && covered < all - slack))
    return false;
  own.byFeet = std::make_unique<VekTracksByFeet>(*side, own.tracks);
  images.folds.push_back(std::move(own));
  return true;
}

// A fold is a border of both its sides, and a curve may run exactly above it: then rounding puts the feet beside it,
// where the other side has none. So the side is searched again as a surface of its own, with the margin that borders
// have. `feet` lead to the folds. `isSlight`: all lines between patches count as such.
void VekProjectionCrvSurGen::FollowFolds(Images& images, const std::vector<VekProjectionPlace>& feet, bool isSlight) {
  const VekProjectionPair& pair = *images.pair;
  const auto getPart = [&](const double* x) {
    VekMathIntervalND part = pair.GetSmoothPart(x);
    if (!isSlight) return part;
    const VekSurParam at = surface_->CreateParam(x[0], x[1]);
    const VekSurLimits patch = surface_->GetPatchLimits(at.GetPatchU(), at.GetPatchV());
    if (patch.IsEmpty()) return part;
    double low[2], high[2];
    patch.GetExtremities(low[0], low[1], high[0], high[1]);
    for (const int k : {0, 1}) {
      part.SetMin(k, std::max(part.GetMin(k), low[k]));
      if (high[k] < part.GetMax(k)) part.SetMax(k, std::nextafter(high[k], -HUGE_VAL));
    }
    return part;
  };
  struct Side {  // of a fold: where it and the curve begin to be smooth
    int k;
    double fold, from, to, along;
    bool operator==(const Side&) const = default;
  };
  std::vector<Side> known;
  const bool hasCorners = HasCorners(pair);
  // Where only the curvature jumps, both sides have the same feet.
  const auto turnsAt = [&](const double* x, int k, double fold, bool isHigh) {
    if (pair.direction || isSlight) return true;
    double sides[2][3];
    VekMathVector normals[2];
    for (const int side : {0, 1}) {
      std::copy_n(x, 3, sides[side]);
      sides[side][k] = side == 0 ? fold : std::nextafter(fold, isHigh ? HUGE_VAL : -HUGE_VAL);
      surface_->EvalNormal(surface_->CreateParam(sides[side][0], sides[side][1]), normals[side]);
    }
    return (normals[0] ^ normals[1]).Norm() > VekTangentSine * normals[0].Norm() * normals[1].Norm() ||
           !pair.IsFoot(sides[1]);
  };
  // Whether an image runs on the fold already, for all of a smooth part of the curve: mostly a march does.
  const VekTracksByFeet byFeet(pair, images.tracks);
  const auto isFound = [&](const double* x, int k, double fold, const VekMathInterval& arc) {
    const double slack = pair.resolution / pair.speed[2];
    const std::vector<size_t> near = byFeet.FindAround(x);
    return std::any_of(near.begin(), near.end(), [&](size_t i) {
      const VekMathSetOfPointsNDWithVectors& track = *images.tracks[i];
      double y[3];
      return track[0][2] <= arc.GetMin() + slack && track[track.GetNumberOfPoints() - 1][2] >= arc.GetMax() - slack &&
             VekEvalTrack(pair, track, x[2], y) && pair.GetLengthOnSurface(x, y) <= 2 * pair.resolution &&
             VekHoldsBetween([&](double share) {
               return VekEvalTrack(pair, track, std::lerp(arc.GetMin(), arc.GetMax(), share), y) &&
                      std::fabs(y[k] - fold) * pair.speed[k] <= pair.resolution;
             });
    });
  };
  // The borders of the surface are searched for the curve as a whole.
  for (const VekProjectionPlace& place : feet) {
    const VekMathIntervalND part = getPart(place.x);
    for (const int k : {0, 1})
      for (const bool isHigh : {false, true}) {
        const VekMathInterval &own = part.GetInterval(k), &whole = pair.domain.GetInterval(k);
        const double fold = isHigh ? own.GetMax() : own.GetMin();
        const bool isBorder = fold == (isHigh ? whole.GetMax() : whole.GetMin());
        if ((isBorder && (!hasCorners || pair.features.GoesOn(k, isHigh))) ||
            std::fabs(place.x[k] - fold) * pair.speed[k] > pair.resolution)
          continue;
        if (!isBorder && !turnsAt(place.x, k, fold, isHigh)) continue;
        if (isFound(place.x, k, fold, part.GetInterval(2))) continue;
        VekMathIntervalND strip = part;  // along the fold the surface may have others
        strip.SetInterval(1 - k, pair.domain.GetInterval(1 - k));
        VekMathIntervalND longest = strip;  // and the curve may have corners above it
        longest.SetInterval(2, pair.domain.GetInterval(2));
        for (const VekMathIntervalND& on : {longest, strip, part}) {
          const Side side{k, fold, on.GetMin(2), on.GetMax(2), on.GetMin(1 - k)};
          if (std::find(known.begin(), known.end(), side) != known.end()) continue;
          if (images.AreOnFold(place.x, pair.resolution)) break;
          CheckInterrupt();
          known.push_back(side);
          if (FollowFold(images, place.x, k, fold, on)) break;
        }
      }
  }
}

void VekProjectionCrvSurGen::FollowWholeBorders(Images& images) const {
  VekWholeBorders found(*images.pair);
  for (const auto* const list : {&images.starts, &images.beside})
    for (const VekProjectionPlace& start : *list) found.Follow(start);
  images.borders = std::move(found.tracks);
}

void VekProjectionCrvSurGen::MarchFromStarts(Images& images) {
  const VekProjectionPair& pair = *images.pair;
  std::vector<VekProjectionPlace>& starts = images.starts;
  const VekTracksByFeet borders(pair, images.borders);
  VekMarchedTracks marched(pair);
  const size_t given = starts.size(), most = 4 * given + 1000;  // marches that go on and on might never end
  // Where branches cannot be separated, marches come back to a place from which one went on.
  VekNumberedValues added;  // where they lie on the curve
  const auto isNew = [&](const VekProjectionPlace& next) {
    constexpr double kSame = 0.1, kForRounding = 1.1;  // resolutions
    bool isKnown = false;
    added.VisitNear(next.x[2], kForRounding * kSame * pair.resolution / pair.speed[2], [&](size_t i) {
      const auto isNear = [&](int k) {
        return std::fabs(next.x[k] - starts[i].x[k]) * pair.speed[k] <= kSame * pair.resolution;
      };
      isKnown = isKnown || (isNear(0) && isNear(1) && isNear(2));
    });
    return !isKnown;
  };
  // Where a branch leaves the surface at next to no angle, a march beside its end gets no farther, and one beside that.
  const auto isStuck = [&](const VekProjectionPlace& start, const VekMathSetOfPointsNDWithVectors& track, bool isEnd) {
    return pair.IsSamePlace(track[isEnd ? track.GetNumberOfPoints() - 1 : 0], start.x);
  };
  for (size_t i = 0; i < starts.size(); ++i) {  // the list may grow
    const VekProjectionPlace start = starts[i];
    CheckInterrupt();
    if (marched.Hold(start.x) || borders.HaveFoot(start.x, pair.resolution) ||
        (!pair.direction && VekIsOnSweep(pair, start.x)))
      continue;
    std::vector<VekProjectionTrack> found = VekMarchProjection(pair, start);
    if (found.empty() && pair.IsFoot(start.x)) images.lonely.push_back(start);
    for (VekProjectionTrack& track : found) {
      VekReachEnds(pair, *track);
      VekProjectionPlace next;
      for (const bool isEnd : {false, true})
        if (starts.size() < most && !(i >= given && isStuck(start, *track, isEnd)) &&
            (VekGoOnInside(pair, *track, isEnd, next) || VekCrossCrease(pair, *track, isEnd, next)) && isNew(next))
          added.Add(next.x[2], starts.size()), starts.push_back(next);
      marched.Add(std::move(track));
    }
  }
  for (const VekProjectionTrack& track : marched.GetTracks())
    if (!pair.direction)
      TakeTrack(images, track);
    else if (const VekProjectionTrack tight = VekDropLooseEnds(pair, track))
      TakeTrack(images, tight);
  for (const VekProjectionTrack& border : images.borders) TakeTrack(images, border);
}

// Its pieces may be images, or places on which a stretch of the curve projects.
void VekProjectionCrvSurGen::TakeTrack(Images& images, const VekProjectionTrack& track) {
  const VekProjectionPair& pair = *images.pair;
  std::vector<VekProjectionTrack> pieces = VekCutAtFolds(pair, track);
  VekJoinOverTurns(pair, pieces);
  for (VekProjectionTrack& piece : pieces) {
    const int n = piece->GetNumberOfPoints();
    const double *from = (*piece)[0], *to = (*piece)[n - 1];
    const bool isPoint = VekIsPlace(pair, *piece);
    const double* const stand = isPoint ? from : VekFindStand(pair, *piece);
    // How near an image comes is only known when it is joined.
    bool isNear = !stand || options_.maxDistance < 0 || VekComesWithin(pair, *piece, options_.maxDistance);
    if (options_.layDown)
      isNear = isNear && std::min(pair.GetDistance(from), pair.GetDistance(to)) <= options_.layDownDistance;
    if (!isNear || !pair.IsFoot((*piece)[n / 2])) continue;
    if (stand) {
      const double ends[2][3] = {{stand[0], stand[1], from[2]}, {stand[0], stand[1], to[2]}};
      AddPoint(pair, ends[0], ends[1]);
      if (isPoint) images.slivers.push_back(std::move(piece));
    } else if (!VekIsSweep(pair, *piece)) {
      images.tracks.push_back(std::move(piece));
    }
  }
}

// An image that runs along a border, just outside, is moved onto it. It stays a curve of its own: it is straight, and
// meets others at an angle.
void VekProjectionCrvSurGen::FollowBorders(Images& images) {
  const VekProjectionPair& pair = *images.pair;
  for (const VekProjectionTrack& track : images.tracks)
    for (const bool isEnd : {false, true}) {
      VekProjectionPlace next;
      if (VekLeaveTrack(pair, *track, isEnd, next)) images.beside.push_back(next);
    }
  const auto inside = static_cast<std::ptrdiff_t>(images.tracks.size());
  VekTracksByFeet known(pair, images.tracks);
  for (const VekProjectionPlace& start : images.beside) {
    CheckInterrupt();
    if (const VekProjectionTrack track = VekFollowBorder(pair, start, known)) {
      const size_t former = images.tracks.size();
      for (const VekProjectionTrack& piece : VekCutAtCusps(pair, track)) TakeTrack(images, piece);
      for (size_t i = former; i < images.tracks.size(); ++i) known.Add(*images.tracks[i]);
    } else if (VekProjectionPlace touch = start;
               !known.HaveFoot(start.x, pair.resolution) && VekFindTouch(pair, touch)) {
      images.lonely.push_back(touch);  // the image only touches the border
    }
  }
  // Where such an image gets inside for a moment, it was found there, too.
  VekTracksByFeet onBorders(pair);
  const auto border = images.tracks.begin() + inside;
  for (auto track = border; track != images.tracks.end(); ++track) onBorders.Add(**track);
  const auto isRepeated = [&](const VekProjectionTrack& track) {
    const int last = track->GetNumberOfPoints() - 1;
    return std::ranges::all_of(std::array{0, last / 2, last},
                               [&](int k) { return onBorders.HaveFoot((*track)[k], pair.resolution); });
  };
  if (border != images.tracks.end())
    images.tracks.erase(std::remove_if(images.tracks.begin(), border, isRepeated), border);
}

void VekProjectionCrvSurGen::KeepClosest(Images& images) {
  std::vector<VekProjectionStand> stands;
  for (const Point& point : points_) stands.push_back({{point.x[0], point.x[1]}, point.low, point.high});
  std::vector<std::pair<const VekProjectionPair*, std::vector<VekProjectionTrack>*>> lists;
  lists.emplace_back(images.pair.get(), &images.tracks);
  for (Images& fold : images.folds) lists.emplace_back(fold.pair.get(), &fold.tracks);
  if (images.outline) lists.emplace_back(images.outline->pair.get(), &images.outline->tracks);
  std::vector<VekProjectionImage> all;
  for (const auto& [pair, tracks] : lists) {
    for (VekProjectionTrack& track : *tracks) all.push_back({pair, std::move(track)});
    tracks->clear();
  }
  for (auto& [pair, track] : VekKeepClosest(*images.pair, all, stands))
    std::ranges::find(lists, pair, [](const auto& list) { return list.first; })->second->push_back(std::move(track));
  points_.clear();
  for (const VekProjectionStand& stand : stands) {
    const double from[3] = {stand.foot[0], stand.foot[1], stand.low}, to[3] = {from[0], from[1], stand.high};
    AddPoint(*images.pair, from, to);
  }
}

// Several images may begin at one place of the curve, as on both walls of a pipe. Rounding must not choose between
// them: the longer one comes first, then the nearer one, then the one with the lower parameters.
static void SortByStart(const VekProjectionPair& pair, std::vector<VekProjectionTrack>& tracks) {
  using Rank = std::array<double, 7>;
  const bool isClosed[] = {pair.surface->IsClosedU() != 0, pair.surface->IsClosedV() != 0};
  const auto getParam = [&](const double* x, int i) {
    const VekMathInterval range = pair.domain.GetInterval(i);
    const bool isOnSeam = isClosed[i] && (range.GetMax() - x[i]) * pair.speed[i] <= pair.resolution;
    return (isOnSeam ? range.GetMin() : x[i]) * pair.speed[i];
  };
  const auto getRank = [&](const VekProjectionTrack& track) {
    const double *const start = (*track)[0], *const end = (*track)[track->GetNumberOfPoints() - 1];
    Rank rank = {start[2] * pair.speed[2], (start[2] - end[2]) * pair.speed[2],
                 pair.GetDistance(start),  getParam(start, 0),
                 getParam(start, 1),       getParam(end, 0),
                 getParam(end, 1)};
    for (double& length : rank) length = std::round(length / pair.resolution);
    return rank;
  };
  std::vector<std::pair<Rank, VekProjectionTrack>> ranked;
  for (VekProjectionTrack& track : tracks) ranked.emplace_back(getRank(track), std::move(track));
  std::stable_sort(ranked.begin(), ranked.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
  for (size_t i = 0; i < tracks.size(); ++i) tracks[i] = std::move(ranked[i].second);
}

// Cut where the caller wants it. A closed image that turns back is always cut there, because it would run over itself.
void VekProjectionCrvSurGen::MakeCurves(Images& images) {
  const VekProjectionPair& pair = *images.pair;
  const bool cutsClosed = GetOzmLevel(configuration_.Get(), "VekProjectionCrvSurGen::CutCurveAtSingularities") >=
                          VekOzmVersionLevel_ProjectionCrvSur_ClosureCupsPoint;
  const auto isClosed = [&](const VekProjectionTrack& track) {
    return pair.EvalFoot((*track)[0]).DistanceTo(pair.EvalFoot((*track)[track->GetNumberOfPoints() - 1])) <=
           pair.resolution;
  };
  std::vector<VekProjectionTrack> pieces;
  for (VekProjectionTrack& track : images.tracks)
    if (!images.isOutline && (options_.cuspCut || (cutsClosed && isClosed(track))))
      for (VekProjectionTrack& piece : VekCutAtCusps(pair, track)) pieces.push_back(std::move(piece));
    else
      pieces.push_back(std::move(track));
  std::erase_if(pieces, [&](const VekProjectionTrack& piece) {
    return options_.maxDistance >= 0 && !VekComesWithin(pair, *piece, options_.maxDistance);
  });
  SortByStart(pair, pieces);
  const auto add = [&](VekProjectionTrack track) {
    if (track) curves_.push_back(std::make_unique<VekProjectionCrvSurResultCurve>(images.pair, std::move(track)));
  };
  for (VekProjectionTrack& track : pieces) {
    const double low = (*track)[0][2], high = (*track)[track->GetNumberOfPoints() - 1][2], middle = 0.5 * (low + high);
    if (options_.noClosed && isClosed(track))
      add(VekCutTrack(pair, track, low, middle)), add(VekCutTrack(pair, track, middle, high));
    else
      add(std::move(track));
  }
}
