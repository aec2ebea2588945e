/*
 * Describes one boundary of a support along which a blend should stay smooth, with an optional
 * curve on the neighbouring surface. Saving is split in two: AddGeometry puts the curves into a
 * pack and Stream writes the plain values. Unstream takes both apart again and so must follow the
 * same order.
 */
#include "pelmora/blend/VekConnectSmoothBoundaryData.h"

#include <memory>

#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"

VekConnectSmoothBoundaryData::VekConnectSmoothBoundaryData(int support, VekPCurve* boundary, const VekCrvLimits& limits,
                                                           short orientation, VekPCurve* neighbour,
                                                           const VekCrvLimits& neighbourLimits,
                                                           const VekSurLimits& surfaceLimits)
    : support(support),
      boundary(boundary),
      limits(limits),
      orientation(orientation),
      neighbour(neighbour),
      neighbourLimits(neighbourLimits),
      surfaceLimits(surfaceLimits) {}

// Empty limits stand for the whole curve.
VekCrvLimits VekConnectSmoothBoundaryData::GetLimits() const {
  return limits.IsEmpty() ? boundary->GetLimits() : limits;
}

void VekConnectSmoothBoundaryData::AddGeometry(VekGeometryPack& pack) const {
  pack.AddCurve(boundary, limits);
  if (neighbour) pack.AddCurve(neighbour, neighbourLimits);
}

// The surface limits can only be written relative to a surface, here that of the neighbour, so
// they are left out without one.
void VekConnectSmoothBoundaryData::Stream(VekOzmStream& stream) const {
  stream.WriteLong(support);
  stream.WriteShort(orientation);
  stream.WriteBoolean(neighbour != nullptr);
  if (neighbour) stream.WriteSurLimits(surfaceLimits, neighbour->GetSurface());
}

VekConnectSmoothBoundaryData* VekConnectSmoothBoundaryData::Unstream(VekOzmStream& stream, VekGeometryPack& pack,
                                                                     VekGeoQBRScaleManager* manager) {
  // Until release() the pointer owns the object, so the returns of null below also free it. The
  // caller owns what is returned.
  auto data = std::make_unique<VekConnectSmoothBoundaryData>(0, nullptr, VekCrvLimits(), short{1}, nullptr,
                                                             VekCrvLimits(), VekSurLimits());
  stream.ReadLong(data->support);
  stream.ReadShort(data->orientation);
  const bool hasNeighbour = stream.Read<bool>();
  // The boundary comes first, as AddGeometry added it. A curve of another kind turns null in the
  // cast and ends the reading.
  data->boundary = dynamic_cast<VekPCurve*>(pack.GetCurve(data->limits));
  if (!data->boundary) return nullptr;
  if (!hasNeighbour) return data.release();
  data->neighbour = dynamic_cast<VekPCurve*>(pack.GetCurve(data->neighbourLimits));
  if (!data->neighbour) return nullptr;
  VekGeoQBRScaleManager::ReadSurLimits(manager, stream, data->neighbour->GetSurface(), data->surfaceLimits);
  return data.release();
}
