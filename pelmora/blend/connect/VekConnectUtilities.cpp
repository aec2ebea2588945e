/*
 * Answers questions about tracks, spines and crossings that come up while a blend is computed:
 * whether a track is straight, which spine parameter belongs to a place where two supports touch,
 * where a spine shall end, and where a curve meets a surface. The correction at a touching place
 * builds on the search for crossings, which it runs with the spine and a plane through that place.
 * Results go out through pointers and references, and an early return leaves the caller's spine
 * parameter, ranges or list as they were. The object keeps nothing but its factory and
 * configuration between calls.
 */
#include "VekConnectUtilities.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "VekCurve.h"
#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekMathComparison.h"
#include "VekMathInterval.h"
#include "VekMathIntervalND.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPlane.h"
#include "VekSmoothEdge.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTemporary.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableFilletD1D2Tool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekTangentSurSurSingular.h"

// --- Straight tracks

using Way = std::vector<double>;  // between two points, or along one, in the chosen coordinates

static double Dot(const Way& a, const Way& b) {
  double sum = 0;
  for (size_t i = 0; i < a.size(); ++i) sum += a[i] * b[i];
  return sum;
}

// |a x b|^2: by pairs, because the difference of squares would cancel.
static double SquareCross(const Way& a, const Way& b) {
  // With a = (1, 0) and b = (1, 1e-9) the only pair gives 1e-18, while |a|^2 |b|^2 - (a * b)^2
  // would round to 0. A single coordinate has no pairs, so the result is 0 and everything counts
  // as parallel.
  double sum = 0;
  for (size_t i = 0; i < a.size(); ++i)
    for (size_t k = i + 1; k < a.size(); ++k) {
      const double cross = a[i] * b[k] - a[k] * b[i];
      sum += cross * cross;
    }
  return sum;
}

// Compares everything with the chord from the first to the last point: the chords to the inner
// points, both end tangents, and finally the sense of each step.
bool VekConnectUtilities::CleverIsLinear(const VekMathSetOfPointsNDTwoTangents& track, int n, const int* columns,
                                         const VekTolerance& tolerance) {
  const int count = track.GetNumberOfPoints();
  if (track.GetStatus() != 0 || count < 2) return false;
  const auto getWay = [&](int from, int to) {
    Way way;
    for (int i = 0; i < n; ++i) way.push_back(track[to][columns[i]] - track[from][columns[i]]);
    return way;
  };
  const Way whole = getWay(0, count - 1);
  const double square = Dot(whole, whole);
  // A closed or standing track has no chord to compare with, so it never counts as straight.
  if (square < tolerance.SquareEpsg()) return false;

  std::vector<Way> ways;
  // The last point is left out because its chord is the whole one. With two points the list stays
  // empty and the tangents alone decide.
  for (int k = 1; k + 1 < count; ++k) ways.push_back(getWay(0, k));
  std::vector<double> tangent(static_cast<size_t>(track.GetDimension()));
  for (const bool atStart : {true, false}) {
    // The track writes a tangent in its full dimension, so the buffer has that size and the chosen
    // columns are picked afterwards.
    atStart ? track.GetFirstTangent(tangent.data()) : track.GetLastTangent(tangent.data());
    ways.emplace_back();
    for (int i = 0; i < n; ++i) ways.back().push_back(tangent[size_t(columns[i])]);
  }
  // Compares the squared sine of the angle without a division, so a way of length 0 passes as 0 <=
  // 0. For the chord (10, 0) and the way (5, 0.001) it is 1e-4 against 2500 times the squared
  // angle, which passes from an angle of 2e-4 on. The negated form also refuses NaN.
  for (const Way& way : ways)
    if (!(SquareCross(whole, way) <= tolerance.SquareAngleEpsilon() * square * Dot(way, way))) return false;
  // Parallel ways may still run backwards: places 0, 6, 4, 10 on one line pass the test above, but
  // the step from 6 to 4 gives 10 * -2 < 0. A repeated point gives 0 and is accepted.
  for (int k = 1; k < count; ++k)
    if (Dot(whole, getWay(k - 1, k)) < 0) return false;
  return true;
}

// --- The spine where the supports touch

static const VekCurve* GetSpine(const VekConnectTool* tool) {
  // Each of these tools has its own GetSpine(), so the type must be found first. Any other tool,
  // or none, gives null, which the caller treats like a missing argument.
  if (const auto* const fillet = dynamic_cast<const VekVariableFilletTool*>(tool)) return fillet->GetSpine();
  if (const auto* const fillet = dynamic_cast<const VekVariableChordalFilletTool*>(tool)) return fillet->GetSpine();
  if (const auto* const fillet = dynamic_cast<const VekVariableFilletD1D2Tool*>(tool)) return fillet->GetSpine();
  return nullptr;
}

void VekConnectUtilities::ComputeSpineParamAtPointingPoint(const VekConnectTool* tool, const VekSurface* first,
                                                           const VekSurface* second, const double* tangent,
                                                           bool mayProject, double* point) const {
  const VekCurve* const spine = GetSpine(tool);
  if (!factory_ || !first || !second || !tangent || !point || !spine) return VekOzmnull();
  const double least = factory_->GetToleranceObject().SquareEpsg();
  // Both supports need a movement of their own, in their parameters (u, v). If one stands still,
  // the spine's parameter stays as it is.
  if (tangent[0] * tangent[0] + tangent[1] * tangent[1] < least ||
      tangent[2] * tangent[2] + tangent[3] * tangent[3] < least)
    return;
  const VekSurface* const surfaces[2] = {first, second};
  VekSurParam places[2];
  VekMathPoint points[2];
  VekMathVector normals[2], Su[2], Sv[2], along;
  for (int i = 0; i < 2; ++i) {
    places[i] = surfaces[i]->CreateParam(point[2 * i], point[2 * i + 1]);
    points[i] = surfaces[i]->EvalPoint(places[i]);
    surfaces[i]->EvalNormal(places[i], normals[i]);
    surfaces[i]->EvalFirstDeriv(places[i], Su[i], Sv[i]);
    const VekMathVector way = Su[i] * tangent[2 * i] + Sv[i] * tangent[2 * i + 1];
    // Unit vectors give both supports the same weight, however fast each contact moves: speeds 3
    // and 0.5 in one direction add up to length 2. A way of length 0 is skipped, since it cannot
    // be normalized.
    if (way.Norm() > 0) along += way * (1 / way.Norm());
  }
  const double resolution = factory_->GetResolution();
  if (points[0].DistanceTo(points[1]) >= resolution) return;
  // Below this level the normals must also be nearly parallel here; from it on, the singularity
  // test further down decides alone.
  if (GetOzmLevel(configuration_, "ComputeSpineParamAtPointingPoint") < VekOzmVersionLevel_Connect_ReplaceTangentOp &&
      (normals[0] ^ normals[1]).Norm() >= VekCornerSine)
    return;

  const std::unique_ptr<VekTangentSurSurSingular> touch(
      VekCreateTangentSurSurSingular(factory_, configuration_, first, places[0], second, places[1]));
  touch->SetAngularTolForIsSingular(VekCornerSine);
  touch->Run();
  if (!touch->IsSingular()) return;
  // Of two directions, takes the one in which the track runs.
  VekMathVector direction;
  // Opposite ways cancel each other, and then a fixed axis replaces them so that the products
  // below can still tell two directions apart.
  if (along.Norm() == 0) along = VekMathVector(1, 0, 0);
  int count = 0;
  for (; count < 2 && touch->NextTangent(); ++count) {
    double way[4];
    touch->GetTangent(way);
    const VekMathVector there = Su[0] * way[0] + Sv[0] * way[1];
    // The sense of a direction does not matter for the section, hence the absolute values: a
    // product of -0.9 wins against 0.4. The first direction is taken without comparison because
    // the start value is no candidate.
    if (count == 0 || std::fabs(there * along) > std::fabs(direction * along)) direction = there;
  }
  // A reference into the caller's array, so each assignment to it is the result.
  double& w = point[4];
  if (count == 0) {
    if (!mayProject) return;
    const std::unique_ptr<VekDistanceMinPtCrv> foot(
        VekCreateDistanceMin(factory_, configuration_, points[0], spine, VekSkillUnrun));
    foot->SetLimits(spine->GetMaxLimits());
    foot->SetPointWithInit(points[0], spine->CreateParam(w));
    foot->Run();
    // The foot replaces the parameter only if the spine really passes through the place, closer
    // than the resolution.
    if (foot->GetDistance() < resolution) w = foot->GetParam().GetParam();
    return;
  }
  const VekTemporary<VekPlane> section(factory_->CreatePlane(VekMathPlane(points[0], direction)));
  if (!section) return VekOzmnull();
  VekRawColldouble crossings;
  short confused;
  ComputeCurveSurfaceCrossings(spine->GetMaxLimits(), spine, section.get(), crossings, confused);
  if (crossings.Size() == 0) return;
  // Starts with the lowest crossing and changes only for a strictly nearer one: from 5, the list
  // 1, 4.5, 7 gives 4.5, and at equal distances the lower value stays. Ends of stretches in the
  // plane compete too.
  double nearest = crossings[1];
  for (int i = 2; i <= crossings.Size(); ++i)
    if (std::fabs(crossings[i] - w) < std::fabs(nearest - w)) nearest = crossings[i];
  w = nearest;
}

void VekConnectUtilities::InitializeSpineLimits(const VekCurve* spine, const VekMathPoint& end, double start,
                                                VekMathInterval& limits, VekMathInterval& maxLimits) const {
  constexpr double kReach = 100;  // in resolutions: contacts of a section lie beside the spine
  if (!factory_ || !spine) return VekOzmnull();
  const std::unique_ptr<VekDistanceMinPtCrv> foot(
      VekCreateDistanceMin(factory_, configuration_, end, spine, VekSkillUnrun));
  foot->SetLimits(spine->GetLimits());
  foot->Run();
  const double w = foot->GetParam().GetParam();
  // Leaves both ranges alone if the spine misses the point, or if its foot coincides with the
  // start, where a range cut there would leave the blend no length.
  if (!(foot->GetDistance() < kReach * factory_->GetResolution()) ||
      VekIsEqualAtScale(start, w, factory_->GetToleranceObject()))
    return;
  // Only the end on the side of the foot moves: from start 2 with the foot at 8, [0, 10] becomes
  // [0, 8]; from start 5 with the foot at 1 it becomes [1, 10].
  for (VekMathInterval* const range : {&limits, &maxLimits})
    *range = w <= start ? VekMathInterval(w, range->GetMax()) : VekMathInterval(range->GetMin(), w);
}

// --- Crossings and limits

void VekConnectUtilities::ComputeCurveSurfaceCrossings(const VekCrvLimits& limits, const VekCurve* curve,
                                                       const VekSurface* surface, VekRawColldouble& params,
                                                       short& confused) const {
  // Set before anything can fail, so a missing argument or a failed search reports 0.
  confused = 0;
  if (!factory_ || !curve || !surface) return;
  VekRawColldouble found;
  short kind = 0;
  try {
    const std::unique_ptr<VekIntersectionCrvSur> meeting(
        VekCreateIntersection(factory_, configuration_, curve, surface, VekSkillUnrun));
    meeting->SetCurveLimits(limits);
    meeting->SetSurfaceLimits(surface->GetMaxLimits());
    meeting->Run();
    for (meeting->BeginningCurve(); meeting->NextCurve();) {
      const VekCrvLimits stretch = meeting->GetCurveBoundaries();
      if (stretch.IsEmpty()) continue;
      // A stretch over the whole limits outranks partial ones in whatever order they come: 1
      // replaces 2, but 2 never replaces 1.
      if (stretch.IsContaining(limits, factory_->GetToleranceObject().Epsg()))
        kind = 1;
      else if (kind == 0)
        kind = 2;
      found.Append(stretch.GetLowParam()), found.Append(stretch.GetHighParam());
    }
    for (meeting->BeginningPoint(); meeting->NextPoint();) found.Append(meeting->GetCurveParam().GetParam());
  } catch (VekError::ThrowSmartPtr& error) {
    // Errors that must end the run go on to the caller. Others are dropped here, and since the
    // finds were gathered apart, the list is still untouched.
    if (VekEndsTheRun(error.Get())) throw;
    return Flush(error);
  }
  confused = kind;
  std::vector<double> sorted;
  for (const VekRawColldouble* const some : {&params, &found})
    for (int i = 1; i <= some->Size(); ++i) sorted.push_back((*some)[i]);
  // Sorting puts equal values side by side, so comparing with the last one kept is enough: {4, 1}
  // and the finds {2, 4} become 1, 2, 4. Only exact equality counts, so values that differ by
  // rounding both stay.
  std::sort(sorted.begin(), sorted.end());
  params.RemoveAll();
  for (const double w : sorted)
    if (params.Size() == 0 || w != params[params.Size()]) params.Append(w);
}

VekMathIntervalND VekConnectUtilities::MakeDomain(const VekSurLimits& first, const VekSurLimits& second) {
  double bounds[8];
  // The index order 0, 2, 1, 3 puts the two bounds of each parameter next to each other, as the
  // box takes them; the second support fills 4 to 7 likewise.
  first.GetExtremities(bounds[0], bounds[2], bounds[1], bounds[3]);
  second.GetExtremities(bounds[4], bounds[6], bounds[5], bounds[7]);
  return VekMathIntervalND(4, bounds);
}

bool VekConnectUtilities::IsParamInList(double w, const VekRawColldouble& params, int n, double tolerance) {
  // `n` may be less than the size, to search only the front of the list, but not more; 0 finds
  // nothing.
  for (int i = 1; i <= n; ++i)
    if (VekIsEqual(w, params[i], tolerance)) return true;
  return false;
}
