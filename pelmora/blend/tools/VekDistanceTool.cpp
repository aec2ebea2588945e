/*
 * Gives a distance tool its law as a composite law, whatever kind of law it was made with. A
 * composite law is borrowed from the caller; for another kind a composite is built from its arcs
 * and removed when its last holder goes. The base class makes no parallel computer and raises an
 * error, which VekParallelConnectTool::GetComputer takes as a sign to try its own.
 */
#include "pelmora/blend/VekDistanceTool.h"

#include <vector>

#include "VekCompositeLaw.h"
#include "VekGeoFactory.h"
#include "VekMathFunctionX.h"
#include "VekOzmItfProtectedServices.h"
#include "pelmora/blend/VekEnhancedDistanceTool.h"
#include "pelmora/framework/VekRaiseInput.h"

// The empty deleter leaves the law to its owner, who must keep it for as long as the tool uses it.
static std::shared_ptr<VekCompositeLaw> Borrow(VekCompositeLaw* law) {
  return {law, [](VekCompositeLaw*) {}};
}

static std::shared_ptr<VekCompositeLaw> MakeComposite(VekGeoFactory* factory, VekLaw* law) {
  if (!law || law->IsATypeOf(VekCompositeLaw::kType)) return Borrow(static_cast<VekCompositeLaw*>(law));
  if (!factory) factory = law->GetFactory();
  std::vector<double> params;
  std::vector<VekMathFunctionX*> pieces;
  // Arcs count from 1, each between two constraints: constraints at 0, 1 and 4 give three
  // parameters and the functions of arcs 1 and 2.
  for (int i = 0; i < law->GetNumberOfConstraints(); ++i) {
    params.push_back(law->GetConstraintParam(i));
    if (i > 0) pieces.push_back(const_cast<VekMathFunctionX*>(law->GetArcFunctionX(i)));
  }
  // The deleter keeps the bare factory pointer, so the factory must outlive the composite.
  return {factory->CreateCompositeLaw(static_cast<int>(pieces.size()), params.data(), pieces.data()),
          [factory](VekCompositeLaw* made) { factory->Remove(made, 1); }};
}

// Its interfaces may still exist.
VekDistanceTool::~VekDistanceTool() { VekOzmItfProtectedServices::Forget(this); }

VekDistanceTool::VekDistanceTool(VekGeoFactory*, VekCompositeLaw* law) : law_(Borrow(law)) {}
VekDistanceTool::VekDistanceTool(VekGeoFactory* factory, VekLaw* law) : law_(MakeComposite(factory, law)) {}

VEK_CLASS_RECORD(VekDistanceTool, VekOzmVirtual)

VekParallelComputer* VekDistanceTool::GetParallelComputer(VekCurve*, VekCrvLimits&, int, unsigned char, VekSurface*,
                                                          VekSurLimits&, int, unsigned char, VekParallelConnectTool*,
                                                          VekMathSetOfPointsND*, unsigned char) {
  VekRaiseInput(VekGeoOpeInputError::FailingCreation, "VekParallelComputer");
}

VEK_CLASS_RECORD(VekDistanceToolProtected, VekDistanceTool)
VEK_CLASS_RECORD(VekEnhancedDistanceTool, VekDistanceToolProtected)
