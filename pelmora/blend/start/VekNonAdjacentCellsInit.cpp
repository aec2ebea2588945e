/*
 * Gives the searches for a start on faces three tools: a parameter range to solve in, a test
 * whether a contact is inside its face, and the edge that a contact crosses on its way out.
 * FindCrossing can note boundary pieces that the way only runs along, and IsInside admits places
 * on these when it is given that list. Both read state that the search keeps up to date: the
 * radius reached and the present edge.
 */
#include "pelmora/blend/VekNonAdjacentCellsInit.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCrvLimits.h"
#include "VekGeoFactory.h"
#include "VekMathIntervalND.h"
#include "VekPLine.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekTemporary.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"
#include "pelmora/intersection/VekPositionPtLoop.h"

constexpr double kMostBeyond = 1e-3;  // of the width of a face; near a pole a length has no size as a parameter

VekNonAdjacentCellsInit::VekNonAdjacentCellsInit(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 int toolType, double radius)
    : factory_(factory), configuration_(configuration), toolType_(toolType), radius_(radius) {}

void VekNonAdjacentCellsInit::SetDomain(const Face& face, int column, VekMathIntervalND& domain) const {
  double low[2], high[2];
  face.limits->GetExtremities(low[0], low[1], high[0], high[1]);
  VekMathVector speeds[2];
  face.surface->EvalFirstDeriv(face.contact, speeds[0], speeds[1]);
  for (int k = 0; k < 2; ++k) {
    // The speed of the surface turns the resolution into a parameter length. For a width of 2 the
    // margin is at most 0.002; a speed of zero gives infinity, and so this limit is taken.
    const double beyond = factory_->GetResolution() / speeds[k].Norm(), most = kMostBeyond * (high[k] - low[k]);
    const double margin = beyond < most ? beyond : most;
    domain.SetInterval(column + k, VekMathInterval(low[k] - margin, high[k] + margin));
  }
}

bool VekNonAdjacentCellsInit::IsInside(const VekSurParam& place, const Face& face,
                                       const VekRawCollint* accepted) const {
  if (!factory_) return false;
  VekPositionPtLoop position(factory_, configuration_.Get(), place, face.count, face.boundary, face.starts, face.ends,
                             factory_->GetResolution(), 0);
  position.Run();
  if (position.GetPosition() != 0) return position.GetPosition() > 0;
  const double epsilon = factory_->GetToleranceObject().Epsg();
  // On the boundary itself a ball that has reached the full radius counts as inside, so
  // lastRadius_ must be set before the call.
  if (std::fabs(lastRadius_ - radius_) < epsilon) return true;
  int piece;
  VekCrvParam param;
  if (!accepted || !position.GetPositionOnFrontier(piece, param) || accepted->Locate(piece) == 0) return false;
  // A piece may run backwards, so its ends are sorted. The place must lie between them by more
  // than rounding, which leaves out the vertices.
  const double t = param.GetParam(), start = face.starts[piece].GetParam(), end = face.ends[piece].GetParam();
  const double low = std::min(start, end), high = std::max(start, end);
  const double noise = VekGetDefaultTolerance().RelativeEpsilon();
  return t - low > std::max(std::fabs(t), std::fabs(low)) * noise + epsilon &&
         high - t > std::max(std::fabs(t), std::fabs(high)) * noise + epsilon;
}

bool VekNonAdjacentCellsInit::FindCrossing(const VekSurParam& from, const VekSurParam& to, Face& face,
                                           VekRawCollint* along) const {
  if (!factory_ || !face.boundary || !face.starts || !face.ends || from.SquareDistanceTo(to) == 0) return false;
  const VekTemporary<VekPCurve> way(factory_->CreatePLine(from, to, face.surface));
  const VekCrvLimits wayLimits = way->GetLimits();
  bool isFound = false;
  const VekPCurve* const present = face.edge;
  for (int i = 0; i < face.count && !isFound; ++i) {
    VekPCurve* const piece = face.boundary[i];
    // The way may begin on the present edge, and that meeting is no way out.
    if (!piece || piece == present) continue;
    const std::unique_ptr<VekIntersectionPCrvPCrv> meeting(
        VekCreateIntersection(factory_, configuration_.Get(), piece, VekCrvLimits(face.starts[i], face.ends[i], 1),
                              way.get(), wayLimits, VekSkillUnrun));
    if (!meeting) continue;
    meeting->Run();
    // Later meetings with the same piece overwrite earlier ones, and the first piece that is met
    // ends the search.
    for (meeting->BeginningPoint(); meeting->NextPoint(); isFound = true)
      face.edge = piece, meeting->GetCurveParam(piece, face.onEdge);
    // No point but a common stretch: the piece is noted and the search goes on.
    if (!isFound && along && meeting->GetNumberOfConfusions() > 0) along->Append(i);
  }
  return isFound;
}
