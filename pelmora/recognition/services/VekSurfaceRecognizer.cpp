// The settings of a recognizer.

#include "pelmora/recognition/VekSurfaceRecognizer.h"

#include <algorithm>

#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekRecognizerContext.h"
#include "VekSurface.h"
#include "VekSurfaceRecognizer_State.h"
#include "VekTolerance.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/framework/VekSwitchInteger.h"

// Sets up a surface recognizer, lets its settings be changed, and runs one kind of recognition on
// the face. The makers gather curves and limits into a VekRecognizedFace; the constructor derives
// default settings from it and keeps an untouched copy of both. RunOperator passes the face and
// the request to the function for the chosen mode and leaves the answer in the state. A change of
// mode goes back to the untouched copy, so a setting written straight into the face or request has
// to come after the choice of mode, while those in lastingSettings can be run again.
static constexpr double kQuality = 20;  // tolerances: as far off may the normals of an approximated fillet end

VekSurfaceRecognizer::VekSurfaceRecognizer(VekSoftwareConfiguration* configuration, const VekRecognizedFace& face)
    : VekGeoOperator(face.factory), state_(std::make_unique<State>()) {
  State& state = *state_;
  state.configuration = VekConfigurationRef(configuration);
  state.face = face;
  state.surface = face.surface;
  VekRecognitionRequest& request = state.request;
  request.level = GetOzmLevel(configuration, "");
  // Below this level the point method starts switched off, and UsePointCloudMethod can't switch it
  // on.
  request.usesPoints = request.level >= VekOzmVersionLevel_SurfaceRecognizer_UsePointCloudMethod;
  const double scale = face.surface->GetToleranceObject().Scale();
  // The least radii stay 0, so at first the range reaches from there to the factory's largest
  // radius.
  request.filletRadius[1] = request.sweepRadius[1] = face.factory->GetMaxRadius();
  request.filletQuality = kQuality * face.tolerance;
  request.maxAsymmetry = request.healed[0] = face.tolerance, request.healed[1] = face.angularTolerance;
  request.draft[1] = Vek2PI;
  // At scale 1 the distances range from 0.03 to 200. The angles, from 10 to 75 degrees, don't
  // depend on the scale.
  request.chamfer[0] = 0.03 * scale, request.chamfer[1] = 200 * scale;
  request.chamfer[2] = 10 * VekDegreeToRadian, request.chamfer[3] = 75 * VekDegreeToRadian;
  // This has to stay last: SetMode restores these copies, and a default assigned later would be
  // lost at the first change of mode.
  state.givenFace = face, state.givenRequest = request;
}

// Defined where State is a complete type, because unique_ptr needs that to delete it.
VekSurfaceRecognizer::~VekSurfaceRecognizer() = default;

VEK_CLASS_RECORD(VekSurfaceRecognizer, VekGeoOperator)

int VekSurfaceRecognizer::RunOperator() {
  State& state = *state_;
  // The results of an earlier run are cleared before anything else, whichever branch follows.
  state.shape = VekRecognizedShape();
  state.centreCurves[0] = state.centreCurves[1] = nullptr;
  state.hasRun = true;
  // Being static, both switches are read once, in the first run of the process, and a later change
  // has no effect. ActivateTraces works for a single recognizer instead.
  static const bool isTraced = VekSwitchInteger("VekSurfaceRecognizerDebugON") > 0;
  static const bool tellsSummary = VekSwitchInteger("VekSurfaceRecognizer_Summary") != 0;
  const bool isTold = isTraced || state.isTraced;
  if (isTold) state.TraceStart();
  // A pending question takes the place of recognition: the mode isn't looked at.
  if (state.service.tool != 0) {
    RunService();
    if (isTold) DumpOutput(VekOzmOutput::GetOut());
    return 1;
  }
  const VekRecognizedFace& face = state.face;
  const VekRecognitionRequest& request = state.request;
  bool isFound = false;
  switch (request.mode) {
    case VekRecognitionRequest::kCanonic:
      // The order matters: the level is checked before the recognition, and the last test needs
      // the nature that it found. Without the point method, a cylinder counts only if the basic
      // surface is one already or all sections of one direction are straight.
      isFound =
          (request.canonicType != TabulatedCylinder ||
           request.level >= VekOzmVersionLevel_SurfaceRecognizer_TabulatedCylinder) &&
          VekRecognizeCanonic(face, request.canonicType, state.shape) &&
          (request.usesPoints || state.shape.nature != Cylinder ||
           face.surface->GetBasicSurface()->IsATypeOf(VekCylinderType) || VekIsRuled(face, 0) || VekIsRuled(face, 1));
      break;
    case VekRecognitionRequest::kFillet:
      isFound = VekRecognizeFillet(face, request, state.shape);
      break;
    case VekRecognitionRequest::kChamfer:
      isFound = VekRecognizeChamfer(face, request, state.shape);
      break;
    case VekRecognitionRequest::kDraft:
      isFound = VekRecognizeDraft(face, request, state.shape);
      break;
    case VekRecognitionRequest::kCircularSweep:
      isFound = VekRecognizeCircularSweep(face, request, state.shape);
      break;
    // Any other mode, such as 3, which the enum leaves out, finds nothing and ends with an empty
    // shape.
    default:
      break;
  }
  // Drops whatever a recognizer wrote before it returned false, so a failure leaves the nature at
  // 0. The return value is 1 in either case.
  if (!isFound) state.shape = VekRecognizedShape();
  if (isTold) state.TraceEnd();
  if (tellsSummary) state.TellSummary();
  return 1;
}

// --- Settings

void VekSurfaceRecognizer::SetMode(int mode) {
  State& state = *state_;
  state.hasRun = false;
  state.service = VekRecognizerService();
  // Choosing the same mode again keeps the settings and the shape; it just drops the question and
  // marks the run as outdated.
  if (state.request.mode == mode) return;
  state.shape = VekRecognizedShape();
  state.face = state.givenFace, state.request = state.givenRequest;
  state.request.mode = mode;
  // Older levels don't replay, so there a change of mode loses the lasting settings too.
  if (state.request.level < VekOzmVersionLevel_SurfaceRecognizer_DecodingOptions) return;
  // The settings run in the order of the list on the restored state, so of two that write the same
  // field the later one wins.
  for (const auto& setting : state.lastingSettings) setting(state);
}

void VekSurfaceRecognizer::SetCanonicDetection() { SetMode(VekRecognitionRequest::kCanonic); }
void VekSurfaceRecognizer::SetFilletDetection() { SetMode(VekRecognitionRequest::kFillet); }
void VekSurfaceRecognizer::SetChamferDetection() { SetMode(VekRecognitionRequest::kChamfer); }
void VekSurfaceRecognizer::SetCircularSweepDetection() { SetMode(VekRecognitionRequest::kCircularSweep); }
void VekSurfaceRecognizer::SetDraftDetection() { SetMode(VekRecognitionRequest::kDraft); }

void VekSurfaceRecognizer::SetDraftDetection(const VekMathDirection& pulling) {
  // The mode goes first, because a change of mode restores the request and would wipe out the
  // pulling direction.
  SetDraftDetection();
  state_->request.hasPulling = 1;
  state_->request.pulling = pulling;
}

void VekSurfaceRecognizer::SetCanonicType(SurfaceType type) { state_->request.canonicType = type; }

void VekSurfaceRecognizer::UsePointCloudMethod(bool isOn) {
  if (state_->request.level >= VekOzmVersionLevel_SurfaceRecognizer_UsePointCloudMethod)
    state_->request.usesPoints = isOn;
}

void VekSurfaceRecognizer::SetMarchingSampling(int count) {
  // A count below 4 becomes 4. The number is one less than that of the sections, so 4 means 5 of
  // them.
  state_->SetLasting([count](State& state) { state.face.marching = std::max(count, 4); });
}

void VekSurfaceRecognizer::SetTransverseSampling(int count) {
  // Unlike the marching count this is written directly, and a change of mode brings back the value
  // in givenFace.
  state_->face.transverse = std::max(count, 4);
  state_->hasRun = false;
}

void VekSurfaceRecognizer::SetStatisticalApproach(double ratio) {
  state_->request.validRatio = ratio;
  state_->hasRun = false;
}

void VekSurfaceRecognizer::SetMarginTransverseError(double margin) {
  state_->request.margin = margin;
  state_->hasRun = false;
}

void VekSurfaceRecognizer::SetRecognizerContext(const VekRecognizerContext& context) {
  // The function holds its own copy of the params, so running it again doesn't need the context.
  state_->SetLasting([params = context.GetParms()](State& state) { state.Set(params); });
  state_->hasRun = false;
}

// Takes the same kind of values as a context holds, but writes them once, with no replay after a
// change of mode.
void VekSurfaceRecognizer::SetRecognizerParams(const VekRecognizerParams& params) { state_->Set(params); }

void VekSurfaceRecognizer::State::Set(const VekRecognizerParams& params) {
  // The tolerances go first, since they also set filletQuality, which the last line may raise.
  // With a LinearTolerance of 0.001, a FilletApproxQuality of 0.05 is taken as it is, but 0.01
  // gives 0.02.
  SetTolerances(params.LinearTolerance, params.AngularTolerance);
  std::copy_n(params.FilletRadius, 2, request.filletRadius);
  std::copy_n(params.SweepRadius, 2, request.sweepRadius);
  std::copy_n(params.Draft, 2, request.draft);
  std::copy_n(params.Chamfer, 4, request.chamfer);
  request.filletQuality = std::max(kQuality * params.LinearTolerance, params.FilletApproxQuality);
}

// Keeps the healed tolerances at or above the plain ones. With a tolerance of 0.01, a healed value
// of 0.05 survives a new tolerance of 0.02, while a healed value of 0.01 counts as not set and
// becomes 0.02.
void VekSurfaceRecognizer::State::SetTolerances(double length, double angle) {
  // Wider tolerances that the caller has set for healed chamfers stay.
  request.healed[0] = request.healed[0] > face.tolerance ? std::max(length, request.healed[0]) : length;
  request.healed[1] = request.healed[1] > face.angularTolerance ? std::max(angle, request.healed[1]) : angle;
  // The old tolerances may be overwritten only now, as the healed ones above are compared with
  // them.
  face.tolerance = length, face.angularTolerance = angle;
  request.filletQuality = kQuality * length;
}

void VekSurfaceRecognizer::UpdateTol(double length, double angle) {
  state_->SetTolerances(length, angle);
  state_->hasRun = false;
}

void VekSurfaceRecognizer::ActivateTraces() { state_->isTraced = true; }

void VekSurfaceRecognizer::SetFilletRadiusParam(double min, double max) {
  state_->SetLasting([=](State& state) { state.request.filletRadius[0] = min, state.request.filletRadius[1] = max; });
  state_->hasRun = false;
}

void VekSurfaceRecognizer::SetCircularSweepRadiusParam(double min, double max) {
  state_->SetLasting([=](State& state) { state.request.sweepRadius[0] = min, state.request.sweepRadius[1] = max; });
  state_->hasRun = false;
}

void VekSurfaceRecognizer::SetAcceptG2FilletDetection() {
  state_->SetLasting([](State& state) {
    if (state.request.level >= VekOzmVersionLevel_FilletRecognizer_G2FilletDetection) state.request.acceptsG2 = 1;
  });
  state_->hasRun = false;
}

void VekSurfaceRecognizer::SetNonSymmetricG2FilletDetection(double maxAsymmetry) {
  state_->SetLasting([maxAsymmetry](State& state) {
    // An older level ignores the whole call: acceptsG2 isn't switched on either.
    if (state.request.level < VekOzmVersionLevel_FilletGeoRecognizer_NonSymmetricG2Fillet) return;
    state.request.acceptsG2 = state.request.acceptsAsymmetry = 1;
    state.request.maxAsymmetry = maxAsymmetry;
  });
  state_->hasRun = false;
}

// Three types are known at every level, the approximate one from its own level on. Both setters
// ignore an unknown type and keep what was set before.
static bool IsKnownChamfer(int type, int level) {
  return type == VekChamferD1D2ToolType || type == VekChamferD1A1ToolType || type == VekChamferDA1ToolType ||
         (type == VekChamferApproxD1D2ToolType &&
          level >= VekOzmVersionLevel_GeoChamferRecognizer_ApproxD1D2ChamferDetection);
}

void VekSurfaceRecognizer::SetChamferTool(const VekChamferTool& tool) {
  if (!IsKnownChamfer(tool.GetType(), state_->request.level)) return;
  VekRecognitionRequest& request = state_->request;
  request.hasChamferTool = 1, request.chamferType = tool.GetType();
  request.chamferValues[0] = tool.GetFirstValue(), request.chamferValues[1] = tool.GetSecondValue();
}

void VekSurfaceRecognizer::SetChamferToolType(int type) {
  // Only the type is asked for now. Values of an earlier tool stay stored, but hasChamferTool no
  // longer stands for them.
  if (IsKnownChamfer(type, state_->request.level))
    state_->request.hasChamferTool = 0, state_->request.chamferType = type;
}

void VekSurfaceRecognizer::SetAllChamferDetectionMode() { state_->request.wantsAllChamfers = 1; }

void VekSurfaceRecognizer::SetToleranceForHealedChamfer(double length, double angle) {
  // Never below the plain tolerance: with 0.01, a length of 0.005 gives 0.01, which SetTolerances
  // later takes as not set.
  state_->request.healed[0] = std::max(state_->face.tolerance, length);
  state_->request.healed[1] = std::max(state_->face.angularTolerance, angle);
}

// --- Makers

static VekSurfaceRecognizer* MakeRecognizer(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                            const VekSurface* surface, VekRecognizedFace&& face,
                                            const VekSurLimits* limits, double tolerance, double angularTolerance) {
  // Nothing is allocated yet, so a missing factory or surface just gives a null pointer, which the
  // makers pass on.
  if (VekReportMissing(factory, surface)) return nullptr;
  face.factory = factory, face.surface = surface;
  face.limits = surface->GetLimits();
  // Without limits, or with empty ones, the box stays that of the whole surface.
  if (limits && !limits->IsEmpty()) {
    double u0, v0, u1, v1;
    limits->GetExtremities(u0, v0, u1, v1);  // perhaps not in order
    // Corners (5, 0) and (1, 2) become low (1, 0) and high (5, 2).
    face.limits = VekSurLimits(std::min(u0, u1), std::min(v0, v1), std::max(u0, u1), std::max(v0, v1),
                               surface->GetParamReference());
  }
  // Zero or less stands for the factory's own resolution, for lengths and for angles separately.
  face.tolerance = tolerance > 0 ? tolerance : factory->GetResolution();
  face.angularTolerance = angularTolerance > 0 ? angularTolerance : factory->GetResolution(1);
  return new VekSurfaceRecognizer(configuration, face);
}

// Curves without limits of their own get those of the curve.
static void AddBorders(const VekListPtrVekPCurve& curves, const VekListPtrVekCrvLimits* limits,
                       std::vector<VekRecognizedFace::Border>& borders) {
  for (int i = 1; i <= curves.Size(); ++i) {
    if (!VekIsGiven(curves[i])) continue;
    // The index is that of the list, not of the borders gathered so far, so a skipped curve
    // doesn't shift the limits of the next ones. A shorter list or a null entry counts as no
    // limits.
    const VekCrvLimits* const own = limits && i <= limits->Size() ? (*limits)[i] : nullptr;
    borders.push_back({curves[i], own ? *own : curves[i]->GetLimits()});
  }
}

VekSurfaceRecognizer* CreateSurfaceRecognizer(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                              const VekSurface* surface, VekListPtrVekPCurve& borders,
                                              VekListPtrVekCrvLimits& borderLimits, VekListPtrVekPCurve& traces,
                                              VekListPtrVekCrvLimits& traceLimits, VekListPtrVekEdgeCurve& edges,
                                              VekListPtrVekCrvLimits&, const VekSurLimits* limits, double tolerance,
                                              double angularTolerance) {
  VekRecognizedFace face;
  AddBorders(borders, &borderLimits, face.borders);
  AddBorders(traces, &traceLimits, face.traces);
  for (int i = 1; i <= edges.Size(); ++i)
    if (VekIsGiven(edges[i])) face.edges.push_back(edges[i]);
  return MakeRecognizer(factory, configuration, surface, std::move(face), limits, tolerance, angularTolerance);
}

VekSurfaceRecognizer* CreateSurfaceRecognizer(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                              const VekSurface* surface, VekListPtrVekPCurve& borders,
                                              VekListPtrVekPCurve& traces, VekListPtrVekEdgeCurve& edges,
                                              VekListPtrVekCrvLimits& borderLimits, const VekSurLimits* limits,
                                              double tolerance, double angularTolerance) {
  // An empty list makes the traces take the limits of their curves. It needs a name, since a
  // temporary can't bind to a non-const reference.
  VekListPtrVekCrvLimits none;
  return CreateSurfaceRecognizer(factory, configuration, surface, borders, borderLimits, traces, none, edges, none,
                                 limits, tolerance, angularTolerance);
}

VekSurfaceRecognizer* CreateSurfaceRecognizer(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                              const VekSurface* surface, VekListPtrVekPCurve& borders, VekRawCollint&,
                                              VekListPtrVekPCurve& traces, VekListPtrVekEdgeCurve& edges,
                                              VekListPtrVekCrvLimits& borderLimits, const VekSurLimits* limits,
                                              double tolerance, double angularTolerance) {
  // The unnamed list of whole numbers has no part in the result.
  return CreateSurfaceRecognizer(factory, configuration, surface, borders, traces, edges, borderLimits, limits,
                                 tolerance, angularTolerance);
}

VekSurfaceRecognizer* CreateSurfaceRecognizer(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                              const VekSurface* surface, int count, const VekPCurve* const* curves,
                                              const VekCrvLimits* curveLimits, const VekSurLimits* limits,
                                              double tolerance, double angularTolerance) {
  if (VekReportMissingItems(count, curves)) return nullptr;
  VekRecognizedFace face;
  // If curveLimits is given, it needs an entry at the index of each curve used. Traces and edges
  // stay empty with this maker.
  for (int i = 0; i < count; ++i)
    if (VekIsGiven(curves[i]))
      face.borders.push_back({curves[i], curveLimits ? curveLimits[i] : curves[i]->GetLimits()});
  VekSurfaceRecognizer* const made =
      MakeRecognizer(factory, configuration, surface, std::move(face), limits, tolerance, angularTolerance);
  // A new request starts in chamfer mode, so this maker switches to fillets, provided that there
  // is an object at all.
  if (made) made->SetFilletDetection();
  return made;
}
