#pragma once

#include <memory>

#include "VekConnectSupport.h"
#include "VekTemporary.h"

class VekBlendSurface;
class VekConnectTool;
class VekDraftSurface;
class VekLaw;
class VekSoftwareConfiguration;

// How a finished blend was made: the tool and the supports that would make it again.
struct VekBlendRecipe {
  // Nothing of kinds that do not grow at the configuration's level.
  VekBlendRecipe(const VekSurface& blend, VekSoftwareConfiguration* configuration);
  ~VekBlendRecipe();

  std::unique_ptr<VekConnectTool> tool;  // null: not known
  int count = 0;                         // of supports, in the order of the kind's layout
  VekConnectSupport supports[3];
  VekGeometry* contacts[3] = {};    // on them; null where none is known
  VekCurve* spine = nullptr;        // along which the tool's sizes vary, or across which its sections stand
  VekCurve* secondSpine = nullptr;  // along which they vary, where the sections stand across another one
  int face = 0;                     // of the kind's surfaces: which one this is

 private:
  void ReadChamfer(const VekBlendSurface& blend, VekSoftwareConfiguration* configuration);
  void ReadFillet(const VekBlendSurface& blend, VekSoftwareConfiguration* configuration);
  void ScaleLaws(double unit, VekLaw*& size, VekLaw*& mapping);
  void ReadDraft(const VekDraftSurface& blend, VekSoftwareConfiguration* configuration);
  void Add(VekGeometry* support, int side, VekGeometry* contact);
  void HoldOnFace(VekSurface* face);

  VekTemporary<VekLaw> size_, mapping_;  // scaled copies of the blend's laws; null where it has the scale of its laws
};
