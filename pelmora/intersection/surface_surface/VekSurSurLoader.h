/*
 * Rebuilds an operator from a recorded stream. The stream is read strictly in sequence: flag, two
 * geometries, configuration, and at the end whatever the operator reads for itself. In between,
 * both inputs are checked and replaced by their scaled objects. The caller receives a raw pointer
 * and owns the operator.
 */
#pragma once

#include <memory>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekSurface.h"
#include "VekUnicodeString.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

// Reads a recorded intersection of two surfaces; null when the record does not hold what it should.
template <class Operator>
VekOzmOperator* VekLoadSurSur(VekOzmStream& stream, short version, const char* className) {
  enum { kBeginsWithConfiguration = 24, kHasGenericFlag = 25 };  // versions of the record
  uchar isGeneric = 1;
  if (version >= kHasGenericFlag) stream.ReadBoolean(isGeneric);
  VekGeometry* geometry[2] = {nullptr, nullptr};
  stream.ReadGeometryZ9(geometry, 2, "InputGeometry");
  VekSoftwareConfiguration* configuration = nullptr;
  if (version >= kBeginsWithConfiguration) VekExtOzmReplay::UnStreamConfig(stream, configuration);
  // This must come before the factory is taken from the first input and before the casts to
  // VekSurface below, which test nothing themselves.
  for (const VekGeometry* input : geometry)
    if (!input || !input->GetFactory() || !input->IsATypeOf(VekSurface::kType)) {
      VekOzmnull();
      return nullptr;
    }
  VekGeoFactory* factory = geometry[0]->GetFactory();
  auto* scale = new VekGeoQBRScaleManager(factory);
  VekGeoQBRScaleManager::ApplyScaleAndCheck(scale, VekUnicodeString(className));
  scale = VekGeoQBRScaleManager::KeepForReplay(scale, factory);
  VekSurface* surfaces[2];
  for (int i = 0; i < 2; ++i)
    surfaces[i] = static_cast<VekSurface*>(VekGeoQBRScaleManager::GetScaledObject(scale, geometry[i]));
  // The using declarations make ReadInput callable here even where Operator keeps it protected.
  struct Loaded : Operator {
    using Operator::Operator;
    using Operator::ReadInput;
  };
  auto op = std::make_unique<Loaded>(factory, configuration, surfaces[0], surfaces[1]);
  op->ReadInput(stream, version, scale);
  return op.release();
}
