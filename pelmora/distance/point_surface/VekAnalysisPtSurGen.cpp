/*
 * Finds places on a general surface by numerical search, as nearest, as reached from a start
 * parameter, or all of them. RunOperator sets up the search and passes what it finds to Keep,
 * which decides whether a place counts as interior and adds it as a solution. The search object is
 * built on the first run that needs it and kept, while the limits and the distance bound are
 * handed to it anew on each run.
 */
#include "pelmora/distance/VekAnalysisPtSurGen.h"

#include <algorithm>
#include <cmath>

#include "VekDebugTrace.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekPtSurSearch.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekReplayLoader.h"

VekAnalysisPtSurGen::VekAnalysisPtSurGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekMathPoint& point, const VekSurface* surface)
    : VekPtSur(factory, configuration, point, surface, true) {}

VekAnalysisPtSurGen::~VekAnalysisPtSurGen() = default;

const VekString* VekAnalysisPtSurGen::GetOperatorId() { return VekIdOf<"VekAnalysisPtSurGen">(); }
VekGeoOpTimer* VekAnalysisPtSurGen::GetTimer() { return VekTimerOf<"VekAnalysisPtSurGen">(); }

void VekAnalysisPtSurGen::GetSurParam(VekSurParam& out) {
  VekPtSur::GetSurParam(out);
  if (GetNumberOfPoints() == 0)
    VekGetDebugTrace() << "----<VekAnalysisPtSurGen> InvalidCallToGetSurParam. NO SOLUTION------\n";
}

// The result is 0 on every path. What happened shows in the number of solutions and in
// diagnostic_.
int VekAnalysisPtSurGen::RunOperator() {
  ResetSolutions();
  diagnostic_ = 0;
  if (VekReportIf(!VekIsGiven(surface_) || !basicSurface_)) return 0;
  // Starts as true when interior solutions are not demanded; Keep then overwrites it for each
  // place it accepts.
  isAnInteriorSolution_ = !InteriorSol;
  if (limits_.IsEmpty()) return 0;
  if (distanceBoundMode_ && boxMode_ && !box_.IsContaining(point_, GetReach())) return 0;
  // Built over the limits of the whole surface rather than limits_, so that later runs with other
  // limits can reuse it.
  if (!search_) search_ = std::make_unique<VekPtSurSearch>(*basicSurface_, surface_->GetLimits());
  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  search_->SetLimits(low, high);
  search_->SetMaxDistance(GetReach());
  if (BestSolution || FastMode || initMode_) {
    const double start[2] = {init_.GetParamU(), init_.GetParamV()};
    VekPtSurPlace place;
    if (initMode_ ? search_->FindFrom(point_, start, place) : search_->FindNearest(point_, place)) Keep(place);
    // The count is tested, not the result of FindFrom, because Keep may have refused the place
    // that was found.
    if (initMode_ && GetNumberOfPoints() == 0 && TurnsBack()) KeepAll();
  } else {
    KeepAll();
  }
  // Set even if solutions were found: an incomplete search may have missed others.
  if (!search_->IsComplete()) diagnostic_ = 7;
  return 0;
}

void VekAnalysisPtSurGen::KeepAll() {
  std::vector<VekPtSurPlace> places = search_->FindAll(point_);
  // When the caller wants one place, the last valid one is kept.
  if (BestSolution) search_->SortForLast(places);
  for (const VekPtSurPlace& place : places) Keep(place);
}

// Whether the surface bends back on itself within the limits, so that a descent may end on the wrong side of it: most
// of its corners face away from each other.
bool VekAnalysisPtSurGen::TurnsBack() const {
  if (GetOzmLevel(configuration_.Get(), "VekAnalysisPtSurGen::CheckForBackUpMethod") <
      VekOzmVersionLevel_AnalysisPtSurGen_InitMode3)
    return false;
  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  VekMathVector normals[4];
  int opposed = 0;
  for (int i = 0; i < 4; ++i) {
    // Bit 0 of i chooses the end in U and bit 1 the end in V, so i = 2 is the corner at low U and
    // high V.
    surface_->EvalNormal(surface_->CreateParam(i & 1 ? high[0] : low[0], i & 2 ? high[1] : low[1]), normals[i]);
    for (int k = 0; k < i; ++k) opposed += normals[i] * normals[k] < 0;
  }
  // Four corners make six pairs. Two normals up and two down give four opposed pairs, which is
  // enough; three up and one down give three, which is not.
  return opposed > 3;
}

void VekAnalysisPtSurGen::Keep(const VekPtSurPlace& place) {
  VekSurParam param(place.at[0], place.at[1], surface_->GetParamReference());
  param.AttachTo(place.patch[0], place.patch[1]);
  VekMathVector normal(1, 0, 0);
  surface_->EvalNormal(param, normal);
  // The height is signed along the normal. At the foot of a perpendicular its size equals the
  // distance: a distance of 5 with a height of -5 is interior, while a height of 3 means that the
  // place was reached at a slant, as on a border.
  const double distance = std::sqrt(place.squareDistance), height = (point_ - surface_->EvalPoint(param)) * normal;
  const double epsilon = tolerance_->Epsg();
  const short level = GetOzmLevel(configuration_.Get(), "VekAnalysisPtSurGen::RunOperator");
  const bool isOnSurface = level >= VekOzmVersionLevel_AnalysisPtSurGen_InteriorSol && distance <= resolution_;
  bool isInterior =
      isOnSurface || std::fabs(std::fabs(height) - distance) <= epsilon || (!ProjMode && !search_->IsCutOff(place));
  if (InteriorSol && !isInterior) {
    // Older levels trust a start parameter: the place found from it always counts, and at the oldest levels as an
    // interior one.
    if (!initMode_ || level >= VekOzmVersionLevel_PtSur_BoundaryWithInit2_Tavix) return;
    isInterior = level < VekOzmVersionLevel_PtSur_BoundaryWithInit;
  }
  // With several places kept, this tells about the last one.
  isAnInteriorSolution_ = isInterior;
  // The tolerance for the side grows with the distance, as the rounding error of the height does.
  AddSolution(param, place.squareDistance,
              GetSide(height, std::max(epsilon, distance * tolerance_->RelativeEpsilon())));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekAnalysisPtSurGen(VekOzmStream& stream, short level, short version) {
  // The 0 is kGeneral, which selects this class. It applies only if the recorded mode is explicit;
  // with another mode the surface decides.
  return VekLoadVekPtSur_ProjInclDist_Explicit(stream, level, version, 0);
}
static const VekReplayLoader loader("VekAnalysisPtSurGen", &VekLoadVekAnalysisPtSurGen);
