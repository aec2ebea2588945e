/*
 * Finds the places of a surface whose normal passes through a point. RunOperator first tries an
 * exact shape that can replace the surface, and otherwise searches the inside of the limits, then
 * borders and corners, and last the surroundings of borders that shrink to a point. Candidates are
 * tested by IsFoot, and those from the later searches are dropped if already known. The search
 * object is kept between runs and its limits are set anew for each search. Feet found on a copy
 * without kinks are moved back onto the given surface before they are stored.
 */
#include "pelmora/distance/VekProjPtSurGen.h"

#include <algorithm>

#include "MinimizeFunctionX.h"
#include "VekCurve.h"
#include "VekEquationsProjPtPointedSur.h"
#include "VekIdOf.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttributeNames.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekPtSurSearch.h"
#include "VekReportIf.h"
#include "VekSearchAttributes.h"
#include "VekSurface.h"
#include "VekTakeKinksOut.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekPtSurCanonic.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekPointedSurface.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekShapeTwin.h"

// An imported surface may have slight kinks, where feet are lost or doubled. They are searched without these.
struct VekProjPtSurGen::Searched {
  // Members are initialized in the order of their declaration, and the surface and the search both
  // depend on the smooth copy, so it has to stay first.
  Searched(VekGeoFactory* factory, const VekSurface& given, const VekSurface& basic)
      : smooth(VekTakeKinksOut(factory, basic)),
        surface(smooth ? smooth.get() : &given),
        search(smooth ? *smooth : basic, given.GetLimits()),
        changes(given.GetChangeCounter()) {}
  VekTemporary<VekNurbsSurface> smooth;  // null for all others
  const VekSurface* surface;
  VekPtSurSearch search;
  unsigned changes;  // of the given surface
};

// One candidate: where the search found it, the same place as a surface parameter, and the side of
// the surface the point is on, 0 where there is no normal.
struct VekProjPtSurGen::Foot {
  VekPtSurPlace place;
  VekSurParam param;
  int side;
};

VekProjPtSurGen::VekProjPtSurGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                 const VekMathPoint& point, const VekSurface* surface)
    : VekPtSur(factory, configuration, point, surface, true) {}

// Defined here, where Searched is a complete type that can be destroyed.
VekProjPtSurGen::~VekProjPtSurGen() = default;

const VekString* VekProjPtSurGen::GetOperatorId() { return VekIdOf<"VekProjPtSurGen">(); }

// Whether the normal at a place passes the point within the resolution.
bool VekProjPtSurGen::IsFoot(const VekSurface& surface, const VekPtSurPlace& place, Foot& foot) const {
  // The foot is filled in whatever the result; RunOnTwin relies on this and ignores the answer.
  foot.place = place;
  foot.param = VekSurParam(place.at[0], place.at[1], surface_->GetParamReference());
  // On a border between patches the numbers alone do not tell the patch, so the one the search
  // worked on is kept.
  foot.param.AttachTo(place.patch[0], place.patch[1]);
  const VekMathVector gap = point_ - surface.EvalPoint(foot.param);
  VekMathVector normal;
  const bool hasNormal = surface.EvalNormal(foot.param, normal) && normal.Norm() > 0;
  if (hasNormal) normal = normal * (1 / normal.Norm());
  foot.side = hasNormal ? GetSide(gap * normal, tolerance_->Epsg()) : 0;
  // The length of the cross product with a unit normal is the distance of the point from the
  // normal's line: a gap of (0.3, 0, 5) and a normal (0, 0, 1) give 0.3. A point on the surface
  // needs no normal to count.
  return gap.Norm() <= resolution_ || (hasNormal && (gap ^ normal).Norm() <= resolution_);
}

void VekProjPtSurGen::AddFoot(const VekPtSurPlace& place, std::vector<Foot>& feet) const {
  Foot foot;
  // Neighbouring searches share borders and corners and can return one foot twice; the first one
  // found stays.
  if (IsFoot(*searched_->surface, place, foot) && std::none_of(feet.begin(), feet.end(), [&](const Foot& known) {
        return searched_->search.IsOneFoot(known.place, place, resolution_);
      }))
    feet.push_back(foot);
}

std::vector<VekPtSurPlace> VekProjPtSurGen::FindFeet(const double low[2], const double high[2]) {
  // Equal low and high values in one direction restrict the search to a line, in both to a single
  // place.
  searched_->search.SetLimits(low, high);
  const std::vector<VekPtSurPlace> places = searched_->search.FindFeet(point_);
  // An incomplete search still delivers what it found. The diagnostic then stays until the next
  // run resets it.
  if (!searched_->search.IsComplete()) diagnostic_ = 7;
  return places;
}

// About a border that is a single point all places are nearly one for the search, though their normals form a fan. So
// the search leaves them out. The normal that leads to the point is searched along a line beside the border.
struct VekProjPtSurGen::Poles {
  Poles(VekSoftwareConfiguration* configuration, const VekSurface* surface, const VekSurLimits& limits,
        double resolution) {
    // A copy, because the limits passed on are narrowed to leave out the poles, while the caller
    // still needs the full ones.
    VekSurLimits inside = limits;
    if (VekIsPointedSurface(configuration, const_cast<VekSurface*>(surface), inside, resolution, places, hasNormal,
                            normals, count, sides))
      inside.GetExtremities(ends[0][0], ends[0][1], ends[1][0], ends[1][1]);
    else
      limits.GetExtremities(ends[0][0], ends[0][1], ends[1][0], ends[1][1]);
  }
  VekSurParam places[2];
  VekBoolean hasNormal[2];
  double normals[6], ends[2][2];  // the ends: of the limits without the poles
  int count = 0;
  short sides[2];
};

void VekProjPtSurGen::AddFeetAtPoles(const Poles& poles, std::vector<Foot>& feet) {
  if (poles.count == 0) return;  // before equations of all patches are made
  double ends[2][2];
  limits_.GetExtremities(ends[0][0], ends[0][1], ends[1][0], ends[1][1]);
  const VekMathFunctionXY* s[3];
  const VekSurface& surface = *searched_->surface;
  surface.GetEquation(s[0], s[1], s[2]);
  for (int i = 0; i < poles.count; ++i) {
    // Sides are numbered 1 to 4 for low u, low v, high u and high v. Side 3 gives end 1 and across
    // 0: the pole is at the high end of u, and the line beside it runs along v.
    const int end = poles.sides[i] > 2, across = poles.sides[i] % 2 ? 0 : 1, along = 1 - across;
    const double border = ends[end][across], beside = poles.ends[end][across];
    // How far the normals beside a pole may pass from the point when one between them leads to it.
    double middle[2];
    middle[across] = beside, middle[along] = 0.5 * (ends[0][along] + ends[1][along]);
    VekMathVector normal;
    surface.EvalNormal(surface.CreateParam(middle[0], middle[1]), normal);
    // For unit normals this is the sine of the angle between the normal at the pole and the one
    // halfway along the line beside it.
    const double turn = (normal ^ VekMathVector(poles.normals + 3 * i)).Norm();
    // A normal tilted by that much misses the point by about the sine times the distance. With a
    // sine of 0.01, a distance of 100 and a resolution of 0.001 the reach is 2 * 1.001 = 2.002. It
    // is handed over squared.
    const double reach = 2 * (resolution_ + turn * point_.DistanceTo(surface.EvalPoint(poles.places[i])));
    const VekEquationsProjPtPointedSur distance(configuration_.Get(), point_, s[0], s[1], s[2], beside, poles.sides[i],
                                                *tolerance_);
    VekMathAttrDoubleValue limit(AttrFunctionXLimitValue, reach * reach);
    VekSearchAttributes search(*tolerance_, 2);
    search.list.AddAttribute(limit);
    VekMathSetOfPointsND places(1);
    MinimizeFunctionX(distance, VekMathInterval(ends[0][along], ends[1][along]), places, &search.list,
                      configuration_.Get());
    for (int k = 0; k < places.GetNumberOfPoints(); ++k) {
      double low[2], high[2];
      // Each minimum fixes the value along the border. The search then covers the short way from
      // the border to the line beside it, in ascending order whichever end the pole is at.
      low[along] = high[along] = places[k][0];
      low[across] = std::min(border, beside), high[across] = std::max(border, beside);
      for (const VekPtSurPlace& place : FindFeet(low, high)) AddFoot(place, feet);
      if (InteriorSol) continue;
      // The pole itself is a border, so it is tried only when border solutions are wanted.
      low[across] = high[across] = border;
      for (const VekPtSurPlace& place : FindFeet(low, high)) AddFoot(place, feet);
    }
  }
}

// The feet on an imported cylinder, cone, ball or ring are those on the exact shape. False for other surfaces.
bool VekProjPtSurGen::RunOnTwin() {
  const std::unique_ptr<VekShapeTwin> twin = VekShapeTwin::Find(GetFactory(), *surface_, limits_, point_);
  if (!twin) return false;
  VekPtSurCanonic exact(GetFactory(), configuration_.Get(), point_, twin->Get(), nullptr);
  // The exact solver must select and limit its solutions as this one would, so the settings are
  // handed over before it runs.
  exact.ProjMode = true, exact.BestSolution = BestSolution, exact.InteriorSol = InteriorSol;
  if (distanceBoundMode_) exact.SetMaxDistanceBound(maxDistanceBound_);
  exact.Run();
  const auto add = [&](const VekSurParam& found) {
    double onTwin[2];
    VekPtSurPlace place;
    Foot foot;
    found.GetParams(onTwin[0], onTwin[1]);
    // Parameters of the exact shape mean nothing on the given surface. They are translated, then
    // corrected there, and distance and side are measured on the given surface.
    twin->Translate(onTwin, place.at);
    MoveOntoFoot(place.at);
    const VekSurParam param = surface_->CreateParam(place.at[0], place.at[1]);
    place.patch[0] = param.GetPatchU(), place.patch[1] = param.GetPatchV();
    IsFoot(*surface_, place, foot);
    AddSolution(foot.param, GetSquareDistanceAt(foot.param), foot.side);
  };
  for (exact.BeginningPoint(); exact.NextPoint();) add(exact.GetSurParam());
  // One place stands for a circle, or a whole ball, of feet.
  for (exact.BeginningCurve(); exact.NextCurve();) {
    VekSurParam onCircle;
    // The temporary releases the curve at the end of each turn of the loop.
    const VekTemporary<VekCurve> circle(exact.GetCurve());
    if (twin->Get()->InvertPoint(circle->EvalPoint(circle->GetStartLimit()), onCircle)) add(onCircle);
  }
  for (exact.BeginningSurface(); exact.NextSurface();) {
    VekSurParam middle;
    middle.SetParam(0.5, 0.5, twin->Get()->GetLimits());
    add(middle);
  }
  // True even if no foot was found: the answer of the exact shape is final, and the general search
  // is not tried.
  return true;
}

// The early returns leave an empty list of solutions, as the old ones are cleared first.
int VekProjPtSurGen::RunOperator() {
  ResetSolutions();
  diagnostic_ = 0;
  if (VekReportIf(!VekIsGiven(surface_) || !basicSurface_ || !GetFactory())) return 0;
  if (limits_.IsEmpty()) return 0;
  // A point farther from the box than the allowed distance cannot have a foot within it.
  if (distanceBoundMode_ && boxMode_ && !box_.IsContaining(point_, GetReach())) return 0;
  if (RunOnTwin()) return 0;
  // A copy without kinks is out of date once the surface's change counter has moved. A search
  // without such a copy is kept.
  if (!searched_ || (searched_->smooth && searched_->changes != surface_->GetChangeCounter()))
    searched_ = std::make_unique<Searched>(GetFactory(), *surface_, *basicSurface_);
  const VekSurface& surface = *searched_->surface;
  searched_->search.SetMaxDistance(GetReach());

  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  std::vector<Foot> feet;
  Foot foot;
  const Poles poles(configuration_.Get(), &surface, limits_, resolution_);
  // Results of a single search are not compared with one another, so the test for known feet is
  // left out.
  for (const VekPtSurPlace& place : FindFeet(poles.ends[0], poles.ends[1]))
    if (IsFoot(surface, place, foot)) feet.push_back(foot);
  // The first four entries follow the numbering of the poles' sides, so i + 1 can be compared with
  // them. Entries 5 to 8 are corners and match no side, so they are searched even next to a pole.
  if (!InteriorSol) {
    // Feet that lie beyond the limits by no more than the resolution: borders, then corners.
    const double borders[8][2][2] = {
        {{low[0], low[1]}, {low[0], high[1]}},    {{low[0], low[1]}, {high[0], low[1]}},
        {{high[0], low[1]}, {high[0], high[1]}},  {{low[0], high[1]}, {high[0], high[1]}},
        {{low[0], low[1]}, {low[0], low[1]}},     {{low[0], high[1]}, {low[0], high[1]}},
        {{high[0], high[1]}, {high[0], high[1]}}, {{high[0], low[1]}, {high[0], low[1]}},
    };
    for (int i = 0; i < 8; ++i) {
      const bool isPole = std::find(poles.sides, poles.sides + poles.count, i + 1) != poles.sides + poles.count;
      if (isPole) continue;
      for (const VekPtSurPlace& place : FindFeet(borders[i][0], borders[i][1])) AddFoot(place, feet);
    }
  }
  AddFeetAtPoles(poles, feet);
  // When the caller wants one foot, the last valid one is kept.
  if (BestSolution)
    std::stable_sort(feet.begin(), feet.end(),
                     [](const Foot& a, const Foot& b) { return a.place.squareDistance > b.place.squareDistance; });
  // Largest distance first when sorted: squares of 9, 4 and 1 are added in this order, and the
  // nearest foot comes last.
  for (Foot& found : feet) {
    if (searched_->smooth) {
      // The place was a foot of the smoothed copy. On the given surface it is slightly off, so
      // parameter and distance are determined again.
      MoveOntoFoot(found.place.at);
      found.param = surface_->CreateParam(found.place.at[0], found.place.at[1]);
      found.place.squareDistance = GetSquareDistanceAt(found.param);
    }
    AddSolution(found.param, found.place.squareDistance, found.side);
  }
  return 0;
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekProjPtSurGen(VekOzmStream& stream, short level, short version) {
  return VekLoadVekPtSur_ProjInclDist_Explicit(stream, level, version, 5);
}
static const VekReplayLoader loader("VekProjPtSurGen", &VekLoadVekProjPtSurGen);
