#include "pelmora/extension/VekExtrapolNurbsSurface.h"

#include <cmath>
#include <memory>

#include "VekFactoryTools.h"
#include "VekNurbsSurface.h"
#include "pelmora/factories/ExtensionFactories.h"

using Side = VekExtrapolSurface::VekSurfaceSide;

static Side FindSide(const VekMathVector2D& lengths) {
  if (lengths[1] == 0) return lengths[0] < 0 ? VekExtrapolSurface::LowU : VekExtrapolSurface::HighU;
  if (lengths[0] == 0) return lengths[1] < 0 ? VekExtrapolSurface::LowV : VekExtrapolSurface::HighV;
  if (lengths[0] < 0) return lengths[1] < 0 ? VekExtrapolSurface::LowULowV : VekExtrapolSurface::LowUHighV;
  return lengths[1] < 0 ? VekExtrapolSurface::HighULowV : VekExtrapolSurface::HighUHighV;
}

VekExtrapolNurbsSurface::VekExtrapolNurbsSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekNurbsSurface* surface, const VekMathVector2D& lengths,
                                                 const VekSurParam& from)
    : VekExtrapolNurbsSurface(factory, configuration, surface, FindSide(lengths), lengths, from) {}

VekExtrapolNurbsSurface::VekExtrapolNurbsSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekNurbsSurface* surface, Side side, const VekMathVector2D& lengths,
                                                 const VekSurParam& from)
    : factory_(factory),
      configuration_(configuration),
      surface_(surface),
      lengths_(std::fabs(lengths[0]), std::fabs(lengths[1])),
      from_(from),
      side_(side) {}

void VekExtrapolNurbsSurface::Run() {
  if (VekReportMissing(factory_, surface_)) return;
  VekExtrapolSurface(factory_, surface_, &from_, side_, lengths_, 0, configuration_.Get(),
                     VekExtrapolSurface::ParameterForm)
      .Run();
}

// --- Factories

VekExtrapolNurbsSurface* VekCreateExtrapolSurfaces(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekNurbsSurface* surface, const VekMathVector2D& lengths,
                                                   const VekSurParam& from) {
  if (VekReportMissing(factory, surface)) return nullptr;
  return new VekExtrapolNurbsSurface(factory, configuration, const_cast<VekNurbsSurface*>(surface), lengths, from);
}

VekExtrapolNurbsSurface* CreateExtrapolation(VekGeoFactory* factory, const VekNurbsSurface* surface,
                                             const VekMathVector2D& lengths, const VekSurParam& from) {
  std::unique_ptr<VekExtrapolNurbsSurface> made(VekCreateExtrapolSurfaces(factory, nullptr, surface, lengths, from));
  if (made) made->Run();
  return made.release();
}

// The parts of a direction in space along the lines of the surface.
VekExtrapolNurbsSurface* CreateExtrapolation(VekGeoFactory* factory, const VekNurbsSurface* surface,
                                             const VekMathVector& direction, const VekSurParam& from) {
  if (VekReportMissing(factory, surface)) return nullptr;
  VekMathVector Su, Sv;
  surface->EvalFirstDeriv(from, Su, Sv);
  const auto along = [&](const VekMathVector& line) { return line.Norm() > 0 ? direction * line / line.Norm() : 0; };
  return CreateExtrapolation(factory, surface, VekMathVector2D(along(Su), along(Sv)), from);
}
