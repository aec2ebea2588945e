/*
 * Supplies what the connect tools share: their configuration, their scale manager and the scale
 * information in their records. A configuration can be left in a thread-local slot, from which the
 * next tool created without one takes it. Scale managers are looked up at VekGeoQBRScaleManager by
 * the tool itself, so the methods for them pass their call on. A ModelScale object sets the scale
 * that WriteScaleInfo records for as long as it lives.
 */
#include "pelmora/blend/VekConnectTool.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekMathPolynomX.h"
#include "VekOzmVersionLevels.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "VekUnicodeString.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekRaiseIntern.h"

// Held until the thread creates a tool, which takes it. A replay in one thread must not change the tools of others.
static constinit thread_local VekSoftwareConfiguration* creationConfiguration = nullptr;

// The slot holds a reference of its own, added here and dropped when another configuration or null
// replaces it.
void VekConnectToolSetCreationConfig(VekSoftwareConfiguration* configuration) {
  VekSoftwareConfiguration* const former = std::exchange(creationConfiguration, configuration);
  VekSoftwareConfigurationAddRef(&creationConfiguration, nullptr);  // first: both may be the same
  VekSoftwareConfigurationRelease(former, nullptr);
}

VekConnectTool::VekConnectTool(VekSoftwareConfiguration* configuration)
    : VekOzmOperator(nullptr), configuration_(configuration ? configuration : creationConfiguration) {
  // The slot is emptied after configuration_ has been initialised from it, so one configuration
  // serves one tool. A tool given its own leaves the slot for a later one.
  if (!configuration) VekConnectToolSetCreationConfig(nullptr);
}

VekConnectTool::~VekConnectTool() { VekGeoQBRScaleManager::DeleteScaleManager(this); }

VEK_CLASS_RECORD(VekConnectTool, VekOzmOperator)

void VekConnectTool::SetOriginCurveSupport(VekSurface*, int) {}

void VekConnectTool::GetOriginCurveSupport(VekSurface*&, int&) const {}

int VekConnectTool::GetCutterDimension(CutterType) const { return 0; }

int VekConnectTool::GetSectionType() const {
  // There is no return after this: the call has to raise, so a tool that is asked for its section
  // type must override the method.
  VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekConnectTool::GetSectionType");
}

// --- Record

VekExtOzmReplay* VekConnectTool::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  if (VekExtOzmReplay* const replay = VekOzmOperator::IsRecordable(levelOfRuntime, versionOfStream)) return replay;
  VekExtOzmReplay* const replay = VekMakeRecordable(levelOfRuntime, versionOfStream, 1);
  // Reached if the base class gave no replay. A replay of the base class is returned above, with
  // both levels as that call left them.
  levelOfRuntime = versionOfStream = -1;
  return replay;
}

void VekConnectTool::WriteInput(VekOzmStream&) {}

VekGeoQBRScaleManager* VekConnectTool::GetScaleManager() const { return VekGeoQBRScaleManager::GetScaleManager(this); }

void VekConnectTool::SetScaleManager(VekGeoQBRScaleManager* owned) {
  VekGeoQBRScaleManager::SetScaleManager(this, owned);
}

bool VekConnectTool::GetScaleManager(double recordedScale, VekGeoQBRScaleManager*& manager) {
  return VekGeoQBRScaleManager::GetScaleManager(recordedScale, VekUnicodeString("connect"), manager);
}

bool VekConnectTool::GetScaleManager(VekGeoFactory* factory, VekGeoQBRScaleManager*& manager) {
  manager = nullptr;
  if (VekReportIf(!factory)) return false;
  manager = new VekGeoQBRScaleManager(factory);
  VekGeoQBRScaleManager::ApplyScaleAndCheck(manager, VekUnicodeString("VekConnectTool"));
  // What is kept need not be the manager just made, so the result has to replace it.
  manager = VekGeoQBRScaleManager::KeepForReplay(manager, factory);
  return true;
}

static thread_local double modelScale = 0;  // 0: of no model

// Scopes can be nested: 5 set inside 2 gives 2 back at its end. They must therefore end in the
// reverse order of their start.
VekConnectTool::ModelScale::ModelScale(double scale) : before_(modelScale) { modelScale = scale; }
VekConnectTool::ModelScale::~ModelScale() { modelScale = before_; }

void VekConnectTool::WriteScaleInfo(VekOzmStream& stream) {
  modelScale > 0 ? VekGeoQBRScaleManager::WriteScaleInfo(stream, modelScale)
                 : VekGeoQBRScaleManager::WriteScaleInfo(stream);
}

void VekConnectTool::ReadScaleInfo(VekOzmStream& stream, double& scale) {
  VekGeoQBRScaleManager::ReadScaleInfo(stream, scale);
}

bool VekConnectTool::IsPolynomialConstant(const VekMathPolynomX* polynomial) const {
  if (VekReportIf(!polynomial)) return false;
  const VekTolerance& tolerance = GetModelTolerance();
  const bool isExact = GetOzmLevel(configuration_.Get(), "VekVariableFilletTool::IsRadiusConstantOnArc") >=
                       VekOzmVersionLevel_ConnectVariableToolIsConstant;
  // The coefficient at index 0 is the value itself and is not tested. From the level above on, 3 +
  // 1e-300 x counts as varying; before it, coefficients up to Epsg pass. A polynomial of degree 0
  // has nothing to test and is constant.
  const double largest = isExact ? 0 : tolerance.Epsg();
  const double* const c = polynomial->GetCoefficients();
  return std::all_of(c + 1, c + polynomial->GetDegree() + 1, [=](double x) { return std::fabs(x) <= largest; });
}
