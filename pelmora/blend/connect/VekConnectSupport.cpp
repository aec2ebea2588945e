#include "VekConnectSupport.h"

#include "VekConnectView.h"
#include "VekCurve.h"
#include "VekOzmStream.h"
#include "VekPoint.h"
#include "VekSurface.h"
#include "pelmora/blend/VekConnectTool.h"

VekSurLimits VekConnectSupport::GetSurLimits() const { return hasLimits ? surLimits : surface->GetLimits(); }

void VekConnectSupport::Write(VekListPtrVekGeometry& objects, VekOzmStream& stream) const {
  stream.WriteShort(static_cast<short>(kind));
  for (const int value : {0, orientation, marked, hasLimits, hasMaxLimits}) stream.WriteLong(value);
  if (surface) {
    objects.Append(surface);
    stream.WriteSurLimits(GetSurLimits(), surface);
    stream.WriteSurLimits(GetMaxSurLimits(), surface);
  } else if (curve) {
    objects.Append(curve);
    const VekCrvLimits limits = hasLimits ? crvLimits : curve->GetLimits();
    stream.WriteCrvLimits(limits, curve);
    stream.WriteCrvLimits(hasMaxLimits ? maxCrvLimits : limits, curve);
  } else {
    objects.Append(point);
  }
}

bool VekConnectSupport::Read(VekGeometry* geometry, VekOzmStream& stream) {
  short recorded;
  int reserved;
  stream.ReadShort(recorded);
  for (int* const value : {&reserved, &orientation, &marked, &hasLimits, &hasMaxLimits}) stream.ReadLong(*value);
  kind = static_cast<unsigned>(recorded);
  surface = kind == kSurface ? dynamic_cast<VekSurface*>(geometry) : nullptr;
  curve = kind == kCurve ? dynamic_cast<VekCurve*>(geometry) : nullptr;
  point = kind == kPoint ? dynamic_cast<VekPoint*>(geometry) : nullptr;
  if (surface) stream.ReadSurLimits(surLimits, surface), stream.ReadSurLimits(maxSurLimits, surface);
  if (curve) stream.ReadCrvLimits(crvLimits, curve), stream.ReadCrvLimits(maxCrvLimits, curve);
  return surface || curve || point;
}

// For the framework, which knows no blends. Tools with a spine add theirs here.
static const VekConnectView::Registration registration({
    [](const VekConnectTool* tool) { return tool->GetType(); },
    [](const VekConnectTool*) -> VekCurve* { return nullptr; },
    [](const VekConnectTool*) -> VekCurve* { return nullptr; },
    [](const VekConnectSupport* support) { return support->surface; },
    [](const VekConnectSupport* support) { return support->curve; },
});
