/*
 * Writes listings of a factory's objects, of construction data and of lock counts as trace text.
 * DumpGeometry selects the trace first and then lets DumpGeometryData recurse through edge curves,
 * offset surfaces and basic surfaces until it reaches a generic ruled surface, whose point sets it
 * prints. Geometry of other kinds ends the walk without output.
 */
#include "VekEdgeCurve.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactory.h"
#include "VekGeoOpDebugState.h"
#include "VekMathSetOfPointsND.h"
#include "VekOffsetSurface.h"
#include "VekOzmDebug.h"

void VekGeoOpDebug::DumpFactory(VekGeoFactory* factory, const Str& title) {
  if (!factory) return;
  OutputText("");
  OutputText(("Dump of factory: " + title).ConvertToChar());
  for (const VekGeometry* object = factory->Next(nullptr); object; object = factory->Next(object)) {
    // Starts at -1 so that a count which GetLockCount doesn't set stands out from a real count of
    // 0.
    int locks = -1;
    VekOzmDebug::GetOzmImplement()->GetLockCount(object, locks);
    OutputText(("  " + StringForID(object) + ", lock = " + StringFromInt(locks)).ConvertToChar());
  }
}

void VekGeoOpDebug::DumpGeometry(int channel, int level, const VekGeometry* geometry) {
  // The channel and level have to be chosen before the walk, since DumpGeometryData takes neither
  // and prints through whatever is selected.
  SelectTrace(channel, level);
  DumpGeometryData(geometry);
}

void VekGeoOpDebug::DumpGeometry(int channel, int level, const VekKnotVector*) { SelectTrace(channel, level); }
void VekGeoOpDebug::DumpGeometry(int channel, int level, const VekMathCurve*) { SelectTrace(channel, level); }
void VekGeoOpDebug::DumpGeometry(int channel, int level, const VekMathAdvancedBox*) { SelectTrace(channel, level); }

// Walks down to what the geometry is built on. Only sections have data that no other dump shows.
void VekGeoOpDebug::DumpGeometryData(const VekGeometry* geometry) {
  if (!geometry) return;
  if (geometry->IsATypeOf(VekEdgeCurve::kType)) {
    const auto* edge = static_cast<const VekEdgeCurve*>(geometry);
    // Passing null starts the walk, and each member is then the key to the next one, until null
    // ends it.
    for (const VekCurve* member = edge->GetNextCurve(nullptr); member; member = edge->GetNextCurve(member))
      DumpGeometryData(member);
  } else if (geometry->IsATypeOf(VekOffsetSurface::kType)) {
    DumpGeometryData(static_cast<const VekOffsetSurface*>(geometry)->GetReferenceSurface());
  } else if (geometry->IsATypeOf(VekGenericRuledSurface::kType)) {
    // These sets are filled by GetConstructionData. The two derivative sets are printed with scale
    // levels of their own, the points and parameters with the default one.
    VekMathSetOfPointsND params(1, 10), points(6, 10), d1(6, 10), d2(6, 10);
    static_cast<const VekGenericRuledSurface*>(geometry)->GetConstructionData(params, points, d1, d2);
    PrintSetOfPointsND(&params);
    PrintSetOfPointsND(&points);
    PrintSetOfPointsND(&d1, _ScaleZero);
    PrintSetOfPointsND(&d2, _ScaleInvLen);
  } else if (geometry->IsATypeOf(VekSurface::kType)) {
    // This branch must stay behind the offset and ruled surface tests, as it would catch these
    // surfaces too.
    const VekSurface* const shape = static_cast<const VekSurface*>(geometry)->GetBasicSurface();
    // A surface may be its own basic surface, and without this comparison the recursion would
    // never end.
    if (shape != geometry) DumpGeometryData(shape);
  }
}

void VekGeoOpDebug::PrintInterpolationData(const Str&, const VekSurface* const surfaces[2],
                                           const VekMathSetOfPointsND* points, const VekMathSetOfPointsND* params,
                                           const VekMathSetOfPointsND* d1, const VekMathSetOfPointsND* d2) {
  PrintSetOfPointsND(points);
  if (!params || !surfaces || !surfaces[0] || !surfaces[1]) PrintSetOfPointsND(params);
  PrintSetOfPointsND(d1, _ScaleZero);
  PrintSetOfPointsND(d2, _ScaleInvLen);
}

VekGeoOpDebug::Str VekGeoOpDebug::IsLocked(const VekGeometry* geometry, VekBoolean withID) {
  if (!geometry) return "NULL";
  // A count of 2 without the ID gives " is locked TRUE (count 2)", with a leading blank. With the
  // ID, a tab stands between the two parts.
  const int locks = geometry->GetLockCount();
  return (withID ? StringForID(geometry) + "\t" : Str()) + " is locked " + StringFromVekBoolean(locks > 0, 2) +
         " (count " + StringFromInt(locks) + ")";
}
