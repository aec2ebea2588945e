// Chooses the solver for a point and a surface.

#include <memory>

#include "VekCanonicalSurface.h"
#include "VekCurve.h"
#include "VekError.h"
#include "VekFactoryTools.h"
#include "VekNurbsShape.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPlane.h"
#include "VekPtSurRecord.h"
#include "VekReportIf.h"
#include "VekRevolutionSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekAnalysisPtSurGen.h"
#include "pelmora/distance/VekProjPtSurGen.h"
#include "pelmora/distance/VekPtSurCanonic.h"
#include "pelmora/distance/VekPtSurRevol.h"
#include "pelmora/distance/VekPtSurTabCyl.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The mode is also read from recorded streams and serves as an index into the names in
// VekCreatePtSur, so the values must stay as they are.
enum Mode { kExplicit, kInclusion, kDistance, kProjection };
// Loaders in other places pass these numbers directly, for example 0 for the general solver. The
// value 4 has no solver and ends in the null fault of MakeSolver.
enum Solver { kNone = -1, kGeneral, kCanonic, kRevolution, kTabulatedCylinder, kGeneralProjection = 5 };

// Whether a surface was turned or extruded from an imported line or circle of several arcs. Around the centre of that,
// rounding would choose some of all places; the general projection knows the exact shape.
bool IsRoundedShape(const VekSurface* basic) {
  if (!basic->IsATypeOf(VekRevolutionSurface::kType) && !basic->IsATypeOf(VekTabulatedCylinder::kType)) return false;
  // The cast is valid only because the test above left just the two kinds of surface moved from a
  // profile. A profile of a single arc needs no special care.
  if (static_cast<const VekMovedProfileSurface*>(basic)->GetProfile()->GetNumberOfArcs() == 1) return false;
  return VekNurbsShape::FindMeant(*basic) != nullptr;
}

int ChooseSolver(const VekSurface* basic, int mode) {
  // Tested first and for every mode, so a projection on a plane also gets the canonic solver.
  if (basic->IsATypeOf(VekPlane::kType) || basic->IsATypeOf(VekCanonicalSurface::kType)) return kCanonic;
  // Must come before the two tests below, which would otherwise claim such a surface for their own
  // solvers.
  if (mode == kProjection && IsRoundedShape(basic)) return kGeneralProjection;
  if (basic->IsATypeOf(VekRevolutionSurface::kType)) return kRevolution;
  if (basic->IsATypeOf(VekTabulatedCylinder::kType)) return kTabulatedCylinder;
  // Any other surface needs a known mode; one outside the enumeration gives kNone, and so a null
  // fault later.
  return mode == kInclusion || mode == kDistance ? kGeneral : mode == kProjection ? kGeneralProjection : kNone;
}

VekPtSur* MakeCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                      const VekSurface* surface) {
  VekError* error = nullptr;
  auto solver = std::make_unique<VekPtSurCanonic>(factory, configuration, point, surface, &error);
  if (!error) return solver.release();
  // The constructor hands its failure back through the pointer. The half-made solver is destroyed
  // first, and then the error is thrown, so this function never returns null.
  solver.reset();
  error->Throw(__FILE__, __LINE__);
}

VekPtSur* MakeSolver(int solver, VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                     const VekMathPoint& point, const VekSurface* surface) {
  switch (solver) {
    case kGeneral:
      return new VekAnalysisPtSurGen(factory, configuration, point, surface);
    case kCanonic:
      return MakeCanonic(factory, configuration, point, surface);
    case kRevolution:
      return new VekPtSurRevol(factory, configuration, point, surface);
    case kTabulatedCylinder:
      return new VekPtSurTabCyl(factory, configuration, point, surface);
    case kGeneralProjection:
      return new VekProjPtSurGen(factory, configuration, point, surface);
    default:
      VekOzmnull();
      return nullptr;
  }
}

}  // namespace

VekPtSur* VekCreatePtSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                         const VekSurface* surface, int mode, int explicitSolver) {
  // The type of the basic surface decides on the solver, but the solver itself receives the
  // surface as given.
  const VekSurface* basic = VekIsMissing(surface) ? nullptr : surface->GetBasicSurface();
  if (VekReportIf(!basic)) return nullptr;
  // The explicit solver counts only in explicit mode. In the others it is ignored, whatever the
  // caller passes.
  VekPtSur* made = MakeSolver(mode == kExplicit ? explicitSolver : ChooseSolver(basic, mode), factory, configuration,
                              point, surface);
  if (!made) return nullptr;
  static const VekString ids[] = {"VekPtSur_OpNotSet", "VekInclusionPtSurInDir", "VekDistanceMinPtSur",
                                  "VekProjectionPtSur"};
  made->mode_ = mode;
  // A mode outside the range, such as 4, gets the first name. The names are static because the
  // operator keeps a pointer to one.
  made->preciseId_ = &ids[mode >= kInclusion && mode <= kProjection ? mode : kExplicit];
  return made;
}

VekPtSur* VekCreatePtSurForInclusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekMathPoint& point, const VekSurface* surface, double tolerance) {
  VekPtSur* made = VekCreatePtSur(factory, configuration, point, surface, kInclusion, 0);
  // An inclusion is a search for places no farther away than the tolerance, so the tolerance
  // becomes the distance bound. The 0 passed above has no effect in this mode.
  if (made) made->SetMaxDistanceBound(tolerance);
  return made;
}

VekPtSur* VekLoadVekPtSur_ProjInclDist_Explicit(VekOzmStream& stream, short /*level*/, short version,
                                                int explicitSolver) {
  constexpr short kTakesConfiguration = 5;
  // Without an explicit solver the mode must come from the stream, and streams before
  // kPtSurHasMode cannot supply it.
  if (explicitSolver == kNone && version < kPtSurHasMode) {
    vekozmerror();
    VekOzmOutput::GetOut() << "VekLoadVekPtSur_ProjInclDist invalid  VersionOfStream\n";
    return nullptr;
  }
  VekPtSur::CommonInput head;
  VekPtSur::ReadCommonInput(stream, version, head);
  if (!head.Surface) return nullptr;
  // Owned from here on, so that it is freed if no solver can be made.
  std::unique_ptr<VekGeoQBRScaleManager> scale(head.Scale);
  // A stream of version 4 without its own configuration is replayed with none, while from version
  // 5 on the one found by ReadCommonInput is kept.
  if (!head.HasOwnConfiguration && version < kTakesConfiguration) head.Configuration = nullptr;
  VekPtSur* made =
      VekCreatePtSur(head.Factory, head.Configuration, head.Point, head.Surface, head.Mode, explicitSolver);
  if (!made) return nullptr;
  // The operator takes over the scale manager, which is released only now that the operator is
  // known to exist.
  VekGeoQBRScaleManager::SetScaleManager(made, scale.release());
  // Continues in the stream right after the common input, so it cannot be moved before
  // ReadCommonInput.
  made->ReadInput(stream, version, nullptr);
  return made;
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekPtSur_ProjInclDist(VekOzmStream& stream, short level,
                                                                       short version) {
  // With kNone the recorded mode makes the choice. A stream recorded in explicit mode therefore
  // yields a null fault and no operator here.
  return VekLoadVekPtSur_ProjInclDist_Explicit(stream, level, version, kNone);
}
static const VekReplayLoader loader("VekPtSur_ProjInclDist", &VekLoadVekPtSur_ProjInclDist);
