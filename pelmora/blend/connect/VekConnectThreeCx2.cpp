#include "VekConnectThreeCx2.h"

#include "VekBlendKind.h"
#include "VekConnectInput.h"
#include "VekFactoryTools.h"
#include "VekIPGMConnectTool.h"
#include "VekLockCurve.h"
#include "VekLockSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekString.h"
#include "VekSurface.h"
#include "pelmora/blend/VekTritangentFilletTool.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/framework/VekReplayLoader.h"

VekConnectThreeCx2::VekConnectThreeCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekConnectSupport* supports, VekIPGMConnectTool* tool)
    : VekConnectCx2(factory, configuration, tool, FindBlendSupports(supports, 3)) {
  for (int i = 0; i < 3; ++i) {
    supports_[i] = supports[i];
    VekLockCurve(supports[i].curve, this), VekLockSurface(supports[i].surface, this);
  }
}

VekConnectThreeCx2::~VekConnectThreeCx2() {
  ForgetResults();
  for (int i = 0; i < 3; ++i) VekUnlockCurve(supports_[i].curve, this), VekUnlockSurface(supports_[i].surface, this);
}

const VekString* VekConnectThreeCx2::GetOperatorId() {
  static const VekString surfaces("VekConnectTriTangent"), curve("VekConnectCrvSurSur"), curves("VekConnectCrvCrvSur");
  return supports_[2].surface ? &surfaces : supports_[1].surface ? &curve : &curves;
}

// --- Who makes them

static VekConnectSupport MakeSupport(const VekSurface* surface, int side) {
  VekConnectSupport support;
  support.SetSurface(const_cast<VekSurface*>(surface), side);
  return support;
}

static VekConnectSupport MakeSupport(const VekCurve* curve, int orientation) {
  VekConnectSupport support;
  support.kind = VekConnectSupport::kCurve;
  support.curve = const_cast<VekCurve*>(curve), support.orientation = orientation;
  return support;
}

template <class First, class Second, class Third>
static VekConnect* Create(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const First* first,
                          int side1, const Second* second, int side2, const Third* third, int side3,
                          VekIPGMConnectTool* tool, VekSkillValue skill) {
  if (VekReportMissing(factory, first, second, third)) return nullptr;
  if (!tool) {
    VekOzmnull();
    return nullptr;
  }
  const VekConnectSupport supports[3] = {MakeSupport(first, side1), MakeSupport(second, side2),
                                         MakeSupport(third, side3)};
  return VekFinishOperator(new VekConnectThreeCx2(factory, configuration, supports, tool), skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          int side1, const VekSurface* surface2, int side2, const VekSurface* surface3, int side3,
                          VekIPGMConnectTool* tool, VekSkillValue skill) {
  return Create(factory, configuration, surface1, side1, surface2, side2, surface3, side3, tool, skill);
}

// The fillet that touches all three.
VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          int side1, const VekSurface* surface2, int side2, const VekSurface* surface3, int side3,
                          VekSkillValue skill) {
  struct Release {
    void operator()(VekIPGMConnectTool* tool) const { tool->Release(); }
  };
  const std::unique_ptr<VekIPGMConnectTool, Release> tool(
      static_cast<VekIPGMConnectTool*>(VekOzmItfProtectedServices::QueryInterface(
          new VekTritangentFilletTool(configuration), IID_VekIPGMConnectTool, VekOzmItfDelete)));
  return Create(factory, configuration, surface1, side1, surface2, side2, surface3, side3, tool.get(), skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          int side1, const VekSurface* surface2, int side2, const VekCurve* curve,
                          VekIPGMConnectTool* tool, VekSkillValue skill) {
  return Create(factory, configuration, surface1, side1, surface2, side2, curve, 1, tool, skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
                          int side, const VekCurve* curve1, const VekCurve* curve2, VekIPGMConnectTool* tool,
                          VekSkillValue skill) {
  return Create(factory, configuration, surface, side, curve1, 0, curve2, 0, tool, skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
                          const VekCurve* curve1, const VekCurve* curve2, VekIPGMConnectTool* tool,
                          VekSkillValue skill) {
  return Create(factory, configuration, surface, 1, curve1, 1, curve2, 1, tool, skill);
}

// --- Replay

static VekOzmOperator* Load(VekOzmStream& stream) {
  VekConnectInput input;
  if (!input.Read(stream) || input.count != 3) return nullptr;
  auto driver = std::make_unique<VekConnectThreeCx2>(input.factory, input.configuration, input.supports, input.tool);
  driver->TakeInput(input);
  return driver.release();
}
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectTriTangent(VekOzmStream& stream, short, short) {
  return Load(stream);
}
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectCrvSurSur(VekOzmStream& stream, short, short) {
  return Load(stream);
}
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectCrvCrvSur(VekOzmStream& stream, short, short) {
  return Load(stream);
}
static const VekReplayLoader loaders[] = {{"VekConnectTriTangent", &VekLoadVekConnectTriTangent},
                                          {"VekConnectCrvSurSur", &VekLoadVekConnectCrvSurSur},
                                          {"VekConnectCrvCrvSur", &VekLoadVekConnectCrvCrvSur}};
