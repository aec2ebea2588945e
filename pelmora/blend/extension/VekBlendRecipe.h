#pragma once

#include <memory>

#include "VekConnectSupport.h"

class VekBlendSurface;
class VekConnectTool;
class VekSoftwareConfiguration;

// What a blend surface knows of how it was made: the tool and the supports that would make it again.
struct VekBlendRecipe {
  VekBlendRecipe(const VekBlendSurface& blend, VekSoftwareConfiguration* configuration);
  ~VekBlendRecipe();
  std::unique_ptr<VekConnectTool> tool;  // null: nobody knows how, or not between two surfaces
  VekConnectSupport supports[2];
};
