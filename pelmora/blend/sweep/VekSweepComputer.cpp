#include "VekSweepComputer.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <memory>

#include "VekAreaSearch.h"
#include "VekBisect.h"
#include "VekBlendStartSystem.h"
#include "VekConnectEquation.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekError.h"
#include "VekMathInterruption.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekSideSamples.h"
#include "VekSpinePlaces.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekTrackTable.h"
#include "VekTurnSearch.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

using Place = VekSideSamples::Place;

constexpr double kHair = 0.1;  // resolutions: a miss that gets farther to the other side has room for a blend

constexpr double kSameDistance = 100;  // resolutions: more than samples are off
// The way that leaves a place grows from the first part of the reach to the last: a long step passes over a short
// piece.
constexpr double kFirst = 1e-3, kMost = 0.2;

// Places of the spine whose planes pass through its ends and through places of all sides: each may be the short one.
static std::vector<double> ChoosePlanes(const std::vector<VekSideSamples>& samples) {
  constexpr size_t kPerSide = 32;
  std::vector<double> planes;
  for (const VekSideSamples& side : samples)
    // All places of a curve: a short arc has few.
    for (size_t k = 0, steps = side.columns > 1 ? kPerSide : side.places.size() - 1; k <= steps; ++k) {
      const Place& place = side.places[(side.places.size() - 1) * k / steps];
      const std::vector<double> through =
          &side == &samples[2] ? std::vector<double>{place.param[0]} : samples[2].FindPlanesThrough(place.P);
      planes.insert(planes.end(), through.begin(), through.end());
    }
  return planes;
}

// Sections begin where their guide leaves the surface. The more steeply it does, the sooner they reach a border.
static void AddPlanesBesideFeet(const VekBlendSides& sides, const std::vector<Place>& spine, VekGeoFactory* factory,
                                VekSoftwareConfiguration* configuration, std::vector<double>& planes) {
  constexpr int kHalvings = 10;
  const VekCurve* const guide = sides[1].GetCurve();
  if (!guide) return;
  const std::unique_ptr<VekIntersectionCrvSur> feet(
      VekCreateIntersection(factory, configuration, guide, sides[0].GetSurface(), VekSkillRunNow));
  for (feet->BeginningPoint(); feet->NextPoint();) {
    const VekMathVector foot = guide->EvalPoint(feet->GetCurveParam()) - VekMathPoint();
    const auto isBefore = [&](double t) {
      VekMathVector c[2];
      sides[2].EvalCurve(t, c, 1);
      return (foot - c[0]) * c[1] > 0;
    };
    for (size_t i = 1; i < spine.size(); ++i) {
      const double low = spine[i - 1].param[0], high = spine[i].param[0];
      const bool wasBefore = isBefore(low);
      if (isBefore(high) == wasBefore) continue;
      const double plane = VekBisect(low, high, [&](double t) { return isBefore(t) == wasBefore; }).inside;
      for (int k = 0; k <= kHalvings; ++k)
        for (const int side : {-1, 1}) planes.push_back(plane + side * std::ldexp(high - low, -k));
    }
  }
}

// A ring as spine has every plane twice, and so every section: a section belongs to the nearer place of the spine, and
// to the first one of two that are equally near. A ring along which the radius is given also has two places in a plane.
static bool IsNearerElsewhere(const VekBlendSides& sides, const std::vector<VekSideSamples>& spines, const double* x,
                              double resolution) {
  constexpr double kParallelSine = 0.01;
  const double least = kSameDistance * resolution;
  VekMathVector plane[2];
  sides[2].EvalCurve(x[sides.GetParam(2)], plane, 1);
  const VekMathVector end = sides.EvalPoint(1, x),
                      place = sides[1].GetSurface() ? (end + sides.EvalPoint(0, x)) * 0.5 : end;
  for (size_t i = 0; i < spines.size(); ++i) {
    const int side = static_cast<int>(i) + 2;
    if (i > 0 && !sides[side].GetCurve()->IsClosed()) continue;
    const double own = x[sides.GetParam(side)];
    const VekMathVector at = sides.EvalPoint(side, x);
    const double distance = (at - place).Norm();
    const std::vector<Place>& samples = spines[i].places;
    const double step = samples[1].param[0] - samples[0].param[0],
                 turn = sides[side].GetCurve()->IsClosed() ? samples.back().param[0] - samples[0].param[0]
                                                           : std::numeric_limits<double>::infinity();
    const std::vector<Place> others = spines[i].Cross(plane[0], plane[1]);
    if (std::any_of(others.begin(), others.end(), [&](const Place& other) {
          // On a long step between samples the place itself may seem to lie elsewhere.
          const double apart = std::fabs(other.param[0] - own);
          if (apart < step || apart > turn - step) return false;
          if ((other.N ^ plane[1]).Norm() > kParallelSine * other.N.Norm() * plane[1].Norm()) return false;
          const double there = (other.P - place).Norm();
          return there < distance - least ||
                 (there < distance + least && other.param[0] < own && (other.P - at).Norm() > least);
        }))
      return true;
  }
  return false;
}

// Segments between two surfaces shrink to nothing where the curve in which these meet turns back along the spine. A
// short blend may lead from one such place to the next.
std::vector<VekSweepComputer::Unknowns> VekSweepComputer::FindPinches(const VekSideSamples& spine) const {
  std::vector<Unknowns> pinches;
  if (!sides_[1].GetSurface() || supports_[0].surface == supports_[1].surface) return pinches;
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(factory_, configuration_, supports_[0].surface, supports_[1].surface, VekSkillUnrun));
  VekSurLimits limits[2] = {supports_[0].GetSurLimits(), supports_[1].GetSurLimits()};
  meeting->SetLimits(&limits[0], &limits[1]);
  try {
    meeting->Run();
  } catch (VekError::ThrowSmartPtr& error) {  // as of surfaces without width; their sweeps are searched all the same
    if (VekEndsTheRun(error.Get())) throw;
    Flush(error);
    return pinches;
  }
  constexpr double kMostLeap = 0.1;  // of the spine, between planes through places that follow each other
  const VekMathInterval range(spine.places.front().param[0], spine.places.back().param[0]);
  const double turn = sides_[2].GetCurve()->IsClosed() ? range.Length() : std::numeric_limits<double>::infinity();
  struct Along {  // how fast the curve leaves the plane through its place
    double plane, speed;
  };
  for (meeting->BeginningCurve(); meeting->NextCurve();) {
    VekMathSetOfPointsNDTwoTangents track(4);
    meeting->GetDefinitionPoints(track);
    std::vector<Along> before;
    for (int k = 0; k < track.GetNumberOfPoints(); ++k) {
      const VekMathVector way = sides_[0].EvalNormal(track[k]) ^ sides_[1].EvalNormal(track[k] + 2);
      std::vector<Along> here;
      for (const double plane : spine.FindPlanesThrough(sides_[0].EvalPoint(track[k]))) {
        VekMathVector c[2];
        sides_[2].EvalCurve(plane, c, 1);
        here.push_back({plane, way * c[1]});
      }
      for (const Along& a : before)
        for (const Along& b : here) {
          // Several planes may pass through a place, as two do across a ring; and one may turn over its seam.
          const double way = std::remainder(b.plane - a.plane, turn);
          if ((a.speed < 0) == (b.speed < 0) || std::fabs(way) > kMostLeap * range.Length()) continue;
          const double part = a.speed / (a.speed - b.speed);
          pinches.emplace_back();
          for (int c = 0; c < 4; ++c) pinches.back().push_back(std::lerp(track[k - 1][c], track[k][c], part));
          double plane = a.plane + part * way;
          if (plane < range.GetMin()) plane += turn;
          if (plane > range.GetMax()) plane -= turn;
          pinches.back().push_back(plane);
        }
      before = std::move(here);
    }
  }
  return pinches;
}

bool VekSweepComputer::ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x, double& param,
                                  bool& isUnmoved) {
  if (on || support <= 0 || support >= sides_.GetNumber() || !sides_[support].GetCurve())
    return VekConnectComputer::ReportInit(on, limits, support, x, param, isUnmoved);
  return ReportInitTo(param, limits, support, x, isUnmoved);
}

void VekSweepComputer::CorrectStart(double* x) const {
  if (sides_[1].GetCurve() && sides_[1].GetCurve() == sides_[2].GetCurve())
    x[sides_.GetParam(2)] = x[sides_.GetParam(1)];
}

// A search takes so many samples only. Cuts a domain of more into parts between two planes across the spine, and leaves
// of each side what lies there.
std::vector<VekMathIntervalND> VekSweepComputer::CutAlongSpine(const VekMathIntervalND& domain) const {
  constexpr int kAlong = 32, kAcross = 4;  // steps; the former at least
  constexpr size_t kAtOnce = 120, kInPart = 48;
  struct Place {
    double plane, value;
  };
  const int spine = sides_.GetParam(2);
  const std::vector<int> counts = CountSamples(domain, kAsNeeded);
  const auto spread = [&](int i, int k) {
    const int own = sides_.GetParam(i) + k;
    std::vector<double> lines = VekSpreadOverSide(sides_[i], k, domain.GetInterval(own), kAlong);
    if (int(lines.size()) > counts[size_t(own)]) return lines;
    return VekSpreadEvenly(domain.GetInterval(own), counts[size_t(own)]);  // a coil
  };
  const VekSideSamples planes(sides_[2], spread(2, 0), {});
  std::vector<std::vector<double>> lines;  // of each unknown
  std::vector<std::vector<double>> planesOfLines(static_cast<size_t>(dimension_));
  // A plane that crosses a surface reaches farthest in an unknown where it leaves the surface, on any of its borders.
  std::vector<std::vector<Place>> places(planesOfLines.size());
  for (int i = 0; i < sides_.GetNumber(); ++i)
    for (int k = 0; k < sides_[i].GetNumberOfParams(); ++k) {
      const int own = sides_.GetParam(i) + k;
      lines.push_back(spread(i, k));
      const std::vector<double> across = sides_[i].GetNumberOfParams() == 2
                                             ? VekSpreadEvenly(domain.GetInterval(own + 1 - 2 * k), kAcross)
                                             : std::vector<double>();
      const VekSideSamples samples(sides_[i], k == 0 ? lines.back() : across, k == 0 ? across : lines.back());
      for (const VekSideSamples::Place& place : samples.places)
        for (const double plane : i == 2 ? std::vector<double>{place.param[0]} : planes.FindPlanesThrough(place.P)) {
          planesOfLines[size_t(own)].push_back(plane);
          for (int j = 0; j < sides_[i].GetNumberOfParams(); ++j)
            places[size_t(sides_.GetParam(i) + j)].push_back({plane, place.param[j]});
        }
      std::sort(planesOfLines[size_t(own)].begin(), planesOfLines[size_t(own)].end());
    }
  for (std::vector<Place>& some : places)
    std::sort(some.begin(), some.end(), [](const Place& a, const Place& b) { return a.plane < b.plane; });
  const auto most =
      std::max_element(lines.begin(), lines.end(), [](const auto& a, const auto& b) { return a.size() < b.size(); });
  const std::vector<double>& densest = planesOfLines[size_t(most - lines.begin())];
  if (most->size() <= kAtOnce || densest.empty()) return {domain};
  const size_t count = most->size() / kInPart;
  std::vector<VekMathIntervalND> parts;
  double from = domain.GetMin(spine);
  for (size_t part = 1; part <= count; ++part) {
    const double to = part == count ? domain.GetMax(spine) : densest[densest.size() * part / count];
    if (!(to > from)) continue;
    parts.push_back(domain);
    for (size_t k = 0; k < lines.size(); ++k) {
      const auto first = std::ranges::lower_bound(places[k], from, {}, &Place::plane),
                 last = std::ranges::upper_bound(first, places[k].end(), to, {}, &Place::plane);
      if (first == last) continue;
      const auto [low, high] =
          std::minmax_element(first, last, [](const Place& a, const Place& b) { return a.value < b.value; });
      // One step more on both sides.
      const auto before = std::lower_bound(lines[k].begin(), lines[k].end(), low->value),
                 behind = std::upper_bound(lines[k].begin(), lines[k].end(), high->value);
      parts.back().SetInterval(int(k), {before == lines[k].begin() ? lines[k].front() : before[-1],
                                        behind == lines[k].end() ? lines[k].back() : *behind});
    }
    parts.back().SetInterval(spine, {from, to});
    from = to;
  }
  return parts;
}

void VekSweepComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  const std::vector<VekMathIntervalND> parts = CutAlongSpine(domain);
  std::vector<int> counts = CountSamples(domain, parts.size() > 1 ? kAsNeeded : 0);
  for (int& count : counts) count = std::max(count, kLeastSamples);
  std::vector<VekSideSamples> spines;
  for (int i = 2; i < sides_.GetNumber(); ++i) spines.emplace_back(sides_, i, domain, counts);
  std::vector<double> besideFeet;
  AddPlanesBesideFeet(sides_, spines[0].places, factory_, configuration_, besideFeet);
  const std::vector<Unknowns> pinches = FindPinches(spines[0]);
  VekNumberedValues alongSpine;
  for (int k = 0; k < starts.GetNumberOfPoints(); ++k) alongSpine.Add(starts[k][sides_.GetParam(2)], size_t(k));
  for (const VekMathIntervalND& part : parts)
    FindStartsIn(part, domain, spines, besideFeet, pinches, starts, alongSpine);
}

void VekSweepComputer::FindStartsIn(const VekMathIntervalND& part, const VekMathIntervalND& domain,
                                    const std::vector<VekSideSamples>& spines, const std::vector<double>& besideFeet,
                                    const std::vector<Unknowns>& pinches, VekMathSetOfPointsND& starts,
                                    VekNumberedValues& alongSpine) {
  std::vector<int> counts = CountSamples(part);
  for (int& count : counts) count = std::max(count, kLeastSamples);
  std::vector<VekSideSamples> samples;
  for (int i = 0; i < sides_.GetNumber(); ++i) samples.emplace_back(sides_, i, part, counts);
  std::vector<double> planes = ChoosePlanes(samples);
  const VekMathInterval& along = part.GetInterval(sides_.GetParam(2));
  std::copy_if(besideFeet.begin(), besideFeet.end(), std::back_inserter(planes), [&](double plane) {
    return (plane >= along.GetMin() || along.GetMin() == domain.GetMin(sides_.GetParam(2))) &&
           (plane <= along.GetMax() || along.GetMax() == domain.GetMax(sides_.GetParam(2)));
  });
  const auto isKnown = [&](const double* x) {
    bool isAny = false;
    alongSpine.VisitNear(x[sides_.GetParam(2)], tolerance_.Epsg(), [&](size_t k) {
      double square = 0;
      for (int c = 0; c < dimension_; ++c) square += std::pow(x[c] - starts[int(k)][c], 2);
      isAny = isAny || square <= tolerance_.SquareEpsg();
    });
    return isAny;
  };
  const auto add = [&](std::vector<Unknowns>& guesses, int held, double value) {
    VekBlendStartSystem system(configuration_, *system_, held, value, tolerance_);
    bool isAny = false;
    for (Unknowns& x : guesses) {
      if (!system.Reconverge(domain, x.data()) || !IsGoodStart(x.data()) ||
          IsNearerElsewhere(sides_, spines, x.data(), tolerance_.Resolution()))
        continue;
      isAny = true;
      if (isKnown(x.data())) continue;
      alongSpine.Add(x[size_t(sides_.GetParam(2))], size_t(starts.GetNumberOfPoints()));
      starts.AddPoint(x.data()), KeepStart(kBySystems, x.data());
    }
    return isAny;
  };
  for (const double plane : planes) {
    VekMathInterruption::Check();
    std::vector<Unknowns> guesses;
    for (const Unknowns& places : FindPlacesOnCurves(samples, plane))
      if (sides_[1].GetSurface())
        GuessSectionsToSurface(samples, places, guesses);
      else
        GuessSectionsToCurve(samples, places, guesses);
    add(guesses, sides_.GetParam(2), plane);
  }
  if (sides_[1].GetSurface())
    FindTurns(part, samples, add);
  else
    FindStartsBetweenPlanes(part, samples, add);
  for (const Unknowns& pinch : pinches)
    if (along.Contains(pinch.back())) LeavePinch(pinch, add);
  for (int side = 0; side < 2 && sides_[side].GetSurface(); ++side)
    for (const int k : {0, 1}) {
      const int held = sides_.GetParam(side) + k, free = held + 1 - 2 * k;
      for (const double end : {domain.GetMin(held), domain.GetMax(held)}) {
        if (end < part.GetMin(held) || end > part.GetMax(held)) continue;
        VekMathInterruption::Check();
        VekBorderSearch border(part, held, end, free, kHair * tolerance_.Resolution(), [&](const double* uv) {
          return sides_[1].GetSurface() ? AttemptToSurface(samples, side, uv) : AttemptToCurve(samples, uv);
        });
        std::vector<Unknowns> guesses =
            border.Run(VekSpreadOverSide(sides_[side], 1 - k, part.GetInterval(free), kLeastSamples));
        add(guesses, held, end);
      }
    }
}

// `add` solves for a section, at a given value of an unknown, and tells whether there is one.
void VekSweepComputer::FindStartsBetweenPlanes(const VekMathIntervalND& part,
                                               const std::vector<VekSideSamples>& samples, const Solve& add) const {
  constexpr size_t kTries = 3;  // on each line: sections at its ends may be unwanted ones
  const std::vector<VekSideSamples> longer = LengthenCurves(samples);
  VekAreaSearch search(
      part, kHair * tolerance_.Resolution(), [&](const double* uv) { return AttemptToCurve(longer, uv); },
      [&](const Unknowns& x, const Unknowns& next) {  // not where sections turn over
        system_->KeepSides(x.data());
        return system_->IsOnKeptSides(next.data());
      });
  for (const VekAreaSearch::Line& line : search.Run(samples[0]))
    for (size_t k = 0; k < kTries; ++k) {
      const VekAreaSearch::Guess& guess = line[line.size() * (2 * k + 1) / (2 * kTries)];
      std::vector<Unknowns> guesses = {guess.x};
      if (add(guesses, guess.held, guess.x[size_t(guess.held)])) break;
    }
}

// How the parameters of a surface move along its section in a plane across the spine; null where it has none.
std::optional<VekSweepComputer::SectionWay> VekSweepComputer::FindWayAlong(int side, const double* uv,
                                                                           double plane) const {
  SectionWay way;
  VekMathVector spine[2];
  sides_[2].EvalCurve(plane, spine, 1);
  sides_[side].Eval(uv, true, way.contact);
  if (!way.contact.isRegular) return {};
  const VekMathVector along = spine[1] ^ way.contact.N;
  if (!(along.Norm() > 0) || !way.contact.FindMove(along / along.Norm(), way.d)) return {};
  double lengths[2];
  sides_[side].FindLengths(lengths);
  way.faster = std::fabs(way.d[1]) * lengths[1] > std::fabs(way.d[0]) * lengths[0] ? 1 : 0;
  return way;
}

// Blends between two surfaces turn back along the spine where a surface is straight along the segment: there its
// contact runs along that.
void VekSweepComputer::FindTurns(const VekMathIntervalND& part, const std::vector<VekSideSamples>& samples,
                                 const Solve& add) const {
  constexpr double kStraight = 1e-6;  // resolutions: what bends by less over its reach is rounding
  const double leastBend = kStraight * tolerance_.Resolution() / (GetReach() * GetReach());
  const std::vector<VekSideSamples> longer = LengthenCurves(samples);
  for (const int from : {0, 1}) {
    const int own = sides_.GetParam(from);
    const VekTurnSearch search([&](const VekMathVector& place) { return longer[2].FindPlanesThrough(place); },
                               [&](const double* uv, double plane) {
                                 const std::optional<SectionWay> way = FindWayAlong(from, uv, plane);
                                 if (!way) return 0.;
                                 const double bend = (way->contact.Nu * way->d[0] + way->contact.Nv * way->d[1]) *
                                                     way->contact.GetWay(way->d);
                                 return std::fabs(bend) > leastBend ? bend : 0.;
                               });
    VekLineSearch lines(part, own, kHair * tolerance_.Resolution(),
                        [&](const double* uv, double plane) { return AttemptInPlane(samples, from, uv, plane); });
    for (Unknowns& x : search.Run(samples[size_t(from)], lines)) {
      VekMathInterruption::Check();
      const std::optional<SectionWay> way = FindWayAlong(from, &x[size_t(own)], x.back());
      if (!way) continue;
      const int held = own + way->faster;
      const double value = x[size_t(held)];
      std::vector<Unknowns> guesses = {std::move(x)};
      add(guesses, held, value);
    }
  }
}

// From there one blend leads to either side.
void VekSweepComputer::LeavePinch(const Unknowns& pinch, const Solve& add) const {
  const std::optional<SectionWay> ways[2] = {FindWayAlong(0, pinch.data(), pinch.back()),
                                             FindWayAlong(1, &pinch[2], pinch.back())};
  if (!ways[0] || !ways[1]) return;
  for (const int sense : {-1, 1})
    for (double part = kFirst; part < kMost; part *= 2) {
      std::vector<Unknowns> guesses = {pinch};
      for (const int k : {0, 1}) guesses[0][size_t(k)] += sense * part * GetReach() * ways[0]->d[k];
      const int held = ways[0]->faster;
      const double value = guesses[0][size_t(held)];
      if (add(guesses, held, value)) break;
    }
}

// Those of all curves with a place more beyond open ends: what lies near a plane through one of them can be compared
// with what lies behind it. Surfaces have none.
std::vector<VekSideSamples> VekSweepComputer::LengthenCurves(const std::vector<VekSideSamples>& samples) const {
  constexpr double kPart = 1. / 16;  // more than a cell of the surface takes
  std::vector<VekSideSamples> longer;
  for (int i = 0; i < sides_.GetNumber(); ++i) {
    if (sides_[i].GetSurface()) {
      longer.emplace_back(sides_[i], std::vector<double>(), std::vector<double>());
      continue;
    }
    std::vector<double> params;
    for (const Place& place : samples[size_t(i)].places) params.push_back(place.param[0]);
    if (!sides_[i].GetCurve()->IsClosed()) {
      const double more = kPart * (params.back() - params.front());
      params.insert(params.begin(), params.front() - more), params.push_back(params.back() + more);
    }
    longer.emplace_back(sides_[i], params, std::vector<double>());
  }
  return longer;
}

// Tracks go on beyond seams. What is left of them there may be too short for the search for starts.
void VekSweepComputer::MarchAll(VekMathSetOfPointsND& starts) {
  VekConnectComputer::MarchAll(starts);
  for (size_t done = 0; done < tracks_.size();) {
    VekMathSetOfPointsND beyond(dimension_);
    for (; done < tracks_.size(); ++done) {
      const VekMathSetOfPointsND& points = *tracks_[done].points;
      AddBeyondSeams(points[0], beyond), AddBeyondSeams(points[points.GetNumberOfPoints() - 1], beyond);
      for (const bool atEnd : {false, true}) AddBehindTurn(points, atEnd, beyond);
    }
    if (beyond.GetNumberOfPoints() > 0) InParts([&] { March(beyond); });
    done = RemoveRepeats(done);  // a contact that runs along a seam is on both of its sides
  }
  if (const std::optional<VekMathVector> centre = FindCentreOfRing()) LeaveToOpposite(*centre);
}

bool VekSweepComputer::BelongsElsewhere(const double* x) const {
  std::vector<VekSideSamples> spines;
  for (int i = 2; i < sides_.GetNumber(); ++i)
    spines.emplace_back(sides_, i, domain_, std::vector<int>(size_t(dimension_), kLeastSamples));
  return IsNearerElsewhere(sides_, spines, x, tolerance_.Resolution());
}

// Where a track ends at one end of a closed support, it may go on at the other one, which is the same place. It may
// reach the seams of several at once.
void VekSweepComputer::AddBeyondSeams(const double* end, VekMathSetOfPointsND& starts) const {
  std::vector<Unknowns> places = {Unknowns(end, end + dimension_)};
  for (int i = 0; i < sides_.GetNumber(); ++i)
    for (int k = sides_.GetParam(i); k < sides_.GetParam(i + 1); ++k) {
      const double low = domain_.GetMin(k), high = domain_.GetMax(k);
      if (std::min(std::fabs(end[k] - low), std::fabs(end[k] - high)) > tolerance_.Epsg()) continue;
      Unknowns x = places[0];
      x[size_t(k)] = end[k] < 0.5 * (low + high) ? high : low;
      if ((sides_.EvalPoint(i, x.data()) - sides_.EvalPoint(i, end)).Norm() > tolerance_.Resolution()) continue;
      for (size_t n = 0, count = places.size(); n < count; ++n)
        places.push_back(places[n]), places.back()[size_t(k)] = x[size_t(k)];
    }
  for (size_t n = 1; n < places.size(); ++n)
    if (IsSolution(places[n].data()) && IsGoodStart(places[n].data()) && !BelongsElsewhere(places[n].data()))
      starts.AddPoint(places[n].data());
}

// Where sections turn over, the solutions go on as sections on the other side. A short piece there may lie between all
// planes of the search.
void VekSweepComputer::AddBehindTurn(const VekMathSetOfPointsND& points, bool atEnd,
                                     VekMathSetOfPointsND& starts) const {
  const int end = atEnd ? points.GetNumberOfPoints() - 1 : 0, before = atEnd ? end - 1 : 1;
  double tangent[VekMathImplicitSystem::kMaxUnknowns], x[VekMathImplicitSystem::kMaxUnknowns], along = 0;
  if (system_->EvalTangent(points[end], tangent) != VekMathOK) return;
  for (int k = 0; k < dimension_; ++k) along += (points[end][k] - points[before][k]) * tangent[k];
  for (double part = kFirst; part < kMost; part *= 2) {
    const double step = std::copysign(part * GetReach(), along);
    for (int k = 0; k < dimension_; ++k) x[k] = points[end][k] + step * tangent[k];
    if (!domain_.ContainsPoint(x, 0)) return;
    system_->KeepSides(x);
    if (!MoveAcross(x) || system_->IsOnKeptSides(points[before])) continue;
    if (!BelongsElsewhere(x)) starts.AddPoint(x);
    return;
  }
}

void VekSweepComputer::FinishTracks() {
  std::vector<bool> areUnwanted;
  for (const VekBlendTrack& track : tracks_) {
    const VekMathSetOfPointsND& points = *track.points;
    const int count = points.GetNumberOfPoints();
    double way = 0;
    for (int k = 1; k < count; ++k)
      way = std::max(way, (sides_.EvalPoint(2, points[k]) - sides_.EvalPoint(2, points[0])).Norm());
    int k = 0;
    while (k < count && LiesOnSurface(points[(count / 2 + k) % count])) ++k;
    areUnwanted.push_back(way <= tolerance_.Resolution() || k == count);
  }
  // Marches that end where solutions meet may do so at different places, and still be one track.
  VekTrackTable table(*this, *system_, tolerance_);
  table.Complete(tracks_);
  std::vector<double> lengths;
  for (const VekBlendTrack& track : tracks_) lengths.push_back(MeasureLength(*track.points));
  for (size_t i = 0; i < tracks_.size(); ++i) {
    const VekMathSetOfPointsND& points = *tracks_[i].points;
    table.VisitHolding(points[table[i].inner[0]], [&](size_t j) {
      if (j != i && !areUnwanted[i] && !areUnwanted[j] && lengths[i] <= lengths[j])
        areUnwanted[i] = table.GetComparison().IsPart(extendedDomain_, points, *tracks_[j].points);
    });
  }
  RemoveTracks(areUnwanted);
}

// Judged by its middle and its end: the contact lies there anyway. Short sections of a guide that rises from the
// surface leave it, too, but at first by less than the resolution.
bool VekSweepComputer::LiesOnSurface(const double* x) const {
  if (sides_[1].GetSurface()) return false;
  const VekMathVector contact = sides_.EvalPoint(0, x), end = sides_.EvalPoint(1, x);
  VekMathVector middle = (contact + end) * 0.5;
  if (layout_.centre >= 0) {
    const VekMathVector centre = system_->LocateCentre(x), arm = middle - centre;
    if (!(arm.Norm() > tolerance_.Resolution())) return false;  // half a turn
    middle = centre + arm * ((contact - centre).Norm() / arm.Norm());
  }
  VekSurParam there;
  return sides_[0].GetSurface()->InvertPoint(VekMathPoint() + middle, there) != 0 &&
         sides_[0].GetSurface()->InvertPoint(VekMathPoint() + end, there) != 0;
}

std::vector<VekSweepComputer::Unknowns> VekSweepComputer::FindPlacesOnCurves(const std::vector<VekSideSamples>& samples,
                                                                             double plane) const {
  VekMathVector spine[2];
  sides_[2].EvalCurve(plane, spine, 1);
  std::vector<Unknowns> places(1, Unknowns(size_t(dimension_)));
  places[0][size_t(sides_.GetParam(2))] = plane;
  for (int i = 1; i < sides_.GetNumber(); ++i) {
    if (i == 2 || !sides_[i].GetCurve()) continue;
    std::vector<Place> crossings = samples[size_t(i)].Cross(spine[0], spine[1]);
    if (sides_[i].GetCurve() == sides_[2].GetCurve()) crossings = {{{plane, 0}, {}, {}}};
    std::vector<Unknowns> more;
    for (const Place& crossing : crossings)
      for (Unknowns x : places) x[size_t(sides_.GetParam(i))] = crossing.param[0], more.push_back(std::move(x));
    places = std::move(more);
  }
  return places;
}

// The section that starts at one place misses the curve on the one side, that of the next place on the other.
void VekSweepComputer::GuessSectionsToCurve(const std::vector<VekSideSamples>& samples, Unknowns places,
                                            std::vector<Unknowns>& guesses) const {
  VekMathVector spine[2];
  sides_[2].EvalCurve(places[size_t(sides_.GetParam(2))], spine, 1);
  const VekMathVector end = sides_.EvalPoint(1, places.data());
  const auto miss = [&](const double* uv) {
    double f[kVekUnknowns];
    std::copy_n(uv, 2, places.begin());
    system_->Eval(places.data(), f);
    return f[0];
  };
  const double least = tolerance_.Resolution();  // a section may start on the border
  const auto guess = [&](const double* from, const double* to, bool isFromFoot) {
    const double misses[2] = {miss(from), miss(to)};
    if (std::max(misses[0], misses[1]) < -least || std::min(misses[0], misses[1]) > least) return;
    double part = misses[0] == misses[1] ? 0 : std::clamp(misses[0] / (misses[0] - misses[1]), 0., 1.);
    if (isFromFoot) part = std::sqrt(part);  // with the square of the distance from there
    for (size_t k = 0; k < 2; ++k) places[k] = std::lerp(from[k], to[k], part);
    guesses.push_back(places);
  };
  constexpr double kSlack = 1e-6;  // of a step: the foot may be where two of them meet
  const std::vector<Place> onSurface = samples[0].Cross(spine[0], spine[1]);
  for (size_t i = 1; i < onSurface.size(); i += 2) {
    // Of a long step, as on an endless plane, only the part near the curve counts.
    const Place &a = onSurface[i - 1], &b = onSurface[i];
    const VekMathVector step = b.P - a.P;
    const double part = (end - a.P) * step / step.SquareNorm();
    if (!(part > -kSlack && part < 1 + kSlack)) {
      guess(a.param, b.param, false);
      continue;
    }
    const double foot[2] = {std::lerp(a.param[0], b.param[0], part), std::lerp(a.param[1], b.param[1], part)};
    guess(foot, a.param, true), guess(foot, b.param, true);
  }
}

// A segment that touches both surfaces stands on neither side of each of them.
void VekSweepComputer::GuessSectionsToSurface(const std::vector<VekSideSamples>& samples, Unknowns places,
                                              std::vector<Unknowns>& guesses) const {
  VekMathVector spine[2];
  sides_[2].EvalCurve(places[size_t(sides_.GetParam(2))], spine, 1);
  const double least = tolerance_.Resolution();
  const std::vector<Place> first = samples[0].Cross(spine[0], spine[1]), second = samples[1].Cross(spine[0], spine[1]);
  for (size_t i = 1; i < first.size(); i += 2)
    for (size_t k = 1; k < second.size(); k += 2) {
      int below[2] = {0, 0}, above[2] = {0, 0};
      for (const Place* const a : {&first[i - 1], &first[i]})
        for (const Place* const b : {&second[k - 1], &second[k]}) {
          const double heights[2] = {(b->P - a->P) * a->N, (b->P - a->P) * b->N};
          for (int n = 0; n < 2; ++n) below[n] += -heights[n] > least, above[n] += heights[n] > least;
        }
      if (std::max({below[0], below[1], above[0], above[1]}) == 4) continue;
      std::copy_n(first[i].param, 2, places.begin()), std::copy_n(second[k].param, 2, places.begin() + 2);
      guesses.push_back(places);
    }
}

VekBorderSearch::Attempts VekSweepComputer::AttemptToCurve(const std::vector<VekSideSamples>& samples,
                                                           const double* uv) const {
  VekBorderSearch::Attempts attempts;
  for (const double plane : samples[2].FindPlanesThrough(sides_[0].EvalPoint(uv)))
    for (Unknowns& x : FindPlacesOnCurves(samples, plane)) {
      double f[kVekUnknowns];
      std::copy_n(uv, 2, x.begin());
      system_->Eval(x.data(), f);
      attempts.push_back({std::move(x), f[0]});
    }
  return attempts;
}

VekBorderSearch::Attempts VekSweepComputer::AttemptToSurface(const std::vector<VekSideSamples>& samples, int from,
                                                             const double* uv) const {
  VekBorderSearch::Attempts attempts;
  for (const double plane : samples[2].FindPlanesThrough(sides_[from].EvalPoint(uv)))
    for (VekBorderSearch::Attempt& one : AttemptInPlane(samples, from, uv, plane)) attempts.push_back(std::move(one));
  return attempts;
}

// To where the other surface is parallel to the tangent: above it or below.
VekBorderSearch::Attempts VekSweepComputer::AttemptInPlane(const std::vector<VekSideSamples>& samples, int from,
                                                           const double* uv, double plane) const {
  constexpr double kParallelSine = 0.01;  // of the plane and the surface
  constexpr double kRounding = 1e-12;
  const int to = 1 - from;
  const VekMathVector place = sides_[from].EvalPoint(uv), normal = sides_[from].EvalNormalToBlend(uv);
  VekMathVector spine[2];
  sides_[2].EvalCurve(plane, spine, 1);
  const VekMathVector along = spine[1] ^ normal, across = spine[1] / spine[1].Norm();
  // A pipe whose axis lies in the plane is parallel all along, or nowhere: what rounding makes of it are no places.
  const double rounding = kRounding * along.Norm();
  const auto measure = [&](const Place& place) {
    const double slope = place.N * along;
    return std::fabs(slope) > rounding ? slope : 0;
  };
  VekBorderSearch::Attempts attempts;
  const std::vector<Place> section = samples[size_t(to)].Cross(spine[0], spine[1]);
  for (size_t i = 1; i < section.size(); i += 2) {
    const Place &a = section[i - 1], &b = section[i];
    const double before = measure(a), behind = measure(b), part = before / (before - behind);
    if ((before < 0) == (behind < 0)) continue;
    Unknowns x(static_cast<size_t>(dimension_));
    for (int k = 0; k < 2; ++k) {
      x[size_t(sides_.GetParam(from) + k)] = uv[k];
      x[size_t(sides_.GetParam(to) + k)] = std::lerp(a.param[k], b.param[k], part);
    }
    x[size_t(sides_.GetParam(2))] = plane;
    // Between samples the surface may bend by more than a short blend takes. From its own place nearby, the way back
    // into the plane leads along it.
    const VekBlendContact there = sides_[to].Eval(&x[size_t(sides_.GetParam(to))], false);
    VekMathVector end = a.P + (b.P - a.P) * part;
    const VekMathVector back = across - there.N * (there.N * across);
    if (there.isRegular && back.Norm() > kParallelSine)
      end = there.P - back * ((there.P - spine[0]) * across / back.SquareNorm());
    attempts.push_back({std::move(x), (end - place) * normal});
  }
  return attempts;
}
