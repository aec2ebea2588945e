/*
 * Runs one step of a face's mass property computation, the integration along a single curve, as an
 * operator that can be recorded to a stream and replayed. RunOperator keeps what that step adds to
 * the sums of the computation. WriteInput stores the computation's state followed by the
 * operator's own arguments, and Read takes the same items in the same order to build a new
 * computation and an operator that owns it. The remaining methods check the result against the
 * global context, print it, or compare it with a recorded one.
 */
#include "pelmora/mass/VekMassProperties3DPartialFace.h"

#include "VekExtOzmReplay.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekSwitchInteger.h"

namespace {

using ScaleManager = VekGeoQBRScaleManager;

constexpr double kSimilar = 0.9;  // of the recorded area and volume

// With the tag of an edge or a face, only that one is recorded.
const int kEdgeTag = VekSwitchInteger("EdgeTagToRecord"), kFaceTag = VekSwitchInteger("FaceTagToRecord");

}  // namespace

// The operator works through computation_ in both cases; owned_ is filled only when
// ownsComputation is set. Otherwise the caller keeps the ownership and must let the computation
// outlive the operator's use of it.
VekMassProperties3DPartialFace::VekMassProperties3DPartialFace(VekGeoFactory* factory, VekMassProperties3D* computation,
                                                               short isNewLoop, short side, VekPCurve* curve,
                                                               const VekCrvParam& start, const VekCrvParam& end,
                                                               int edgeTag, int faceTag, bool ownsComputation)
    : VekGeoOperator(factory),
      computation_(computation),
      owned_(ownsComputation ? computation : nullptr),
      isNewLoop_(isNewLoop),
      side_(side),
      curve_(curve),
      start_(start),
      end_(end),
      edgeTag_(edgeTag),
      faceTag_(faceTag) {}

VekMassProperties3DPartialFace::~VekMassProperties3DPartialFace() = default;

// Returns 1 and leaves result_ as it was when the computation or the curve is missing, and 0 after
// a run. The result is a difference of sums: if a sum stands at 5 before the curve and at 7 after
// it, result_ holds 2.
int VekMassProperties3DPartialFace::RunOperator() {
  if (VekReportIf(!computation_ || !VekIsGiven(curve_))) return 1;
  // This must be a copy taken before the calculation, since the same sums are read again
  // afterwards.
  const VekMassProperties3DInfo before = computation_->GetSums();
  computation_->CalculateOnCurrentPCurve(isNewLoop_, side_, curve_, start_, end_);
  result_ = computation_->GetSums();
  result_ -= before;
  return 0;
}

// --- Replay

const VekString* VekMassProperties3DPartialFace::GetOperatorId() { return VekIdOf<"VekMassProperties3DPartialFace">(); }

// Null when there is no computation, as the operator takes its configuration from there.
VekSoftwareConfiguration* VekMassProperties3DPartialFace::GetSoftwareConfiguration() const {
  return computation_ ? computation_->configuration_.Get() : nullptr;
}

// Returning null leaves this run out of the recording. A filter of 0 lets everything pass, and
// both filters must agree: with an edge filter of 12 and a face filter of 0, edge 12 is recorded
// whatever its face.
VekExtOzmReplay* VekMassProperties3DPartialFace::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  if ((kEdgeTag && kEdgeTag != edgeTag_) || (kFaceTag && kFaceTag != faceTag_)) return nullptr;
  return VekMakeRecordable(levelOfRuntime, versionOfStream, 1);
}

// The order and the labels are the format that Read relies on, so a change here needs the same
// change there. It needs a computation, which it dereferences at once. The sums reached so far are
// not written: the result is a difference, so a replay can start from a new computation.
void VekMassProperties3DPartialFace::WriteInput(VekOzmStream& stream) {
  const VekMassProperties3D& face = *computation_;
  VekExtOzmReplay::StreamConfig(face.configuration_.Get(), stream);
  VekGeometry* const geometry[] = {face.surface_.Get(), curve_};
  // Surface first, curve second: Read checks and casts the two by these positions.
  stream.WriteGeometryZ9(geometry, 2, "InputGeometry");
  stream.WriteSurLimits(face.limits_, face.surface_, "Limits");
  stream.WriteShort(face.surfacicMode_, "SurfacicMode");
  stream.WriteDouble(face.errorMax_, face.kSize, "ErrorMax");
  stream.WriteDouble(face.relativeErrorMax_, face.kSize, "LatticeErrorMax");
  stream.WriteLong(face.order_, 6, "SwapIndice");
  stream.WritePoint(face.mean_, "CoordMean");
  stream.WriteLong(face.integrationType_, "IntegrationMethod");
  face.context_.Write(stream);
  stream.WriteBoolean(face.isAlongV_, "IntegrationV");
  stream.WriteBoolean(face.hasStarted_, "IntegrationHasStarted");
  stream.WriteDouble(face.reference_, "Reference");
  stream.WriteSurParam(face.loopStart_, face.surface_, "FirstSurParamOfLoop");
  stream.WriteSurParam(face.lastPlace_, face.surface_, "LastSurParam");
  stream.WriteShort(isNewLoop_, "IsNewLoop");
  stream.WriteShort(side_, "Side");
  stream.WriteCrvParam(start_, curve_, "PCStart");
  stream.WriteCrvParam(end_, curve_, "PCEnd");
  stream.WriteLong(edgeTag_, "EdgeTag");
  stream.WriteLong(faceTag_, "FaceTag");
  // This is the operator's own context, apart from the computation's context written further up.
  // CheckOutput uses this one.
  context_.Write(stream);
}

// Gives null when the geometry is missing or is not a surface followed by a curve. The computation
// is built first, with the values its constructor takes; the rest of its state is then put
// straight into its fields, in stream order.
VekMassProperties3DPartialFace* VekMassProperties3DPartialFace::Read(VekOzmStream& stream) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekScaledInput input(stream, "InputGeometry", "VekMassProperties3DPartialFace", 2);
  if (VekReportIf(!input.geometry || !input.all[0]->IsATypeOf(VekSurface::kType) ||
                  !input.all[1]->IsATypeOf(VekPCurve::kType)))
    return nullptr;
  VekSurface* const surface = VekReadAs<VekSurface>(input.all[0]);
  VekPCurve* const curve = VekReadAs<VekPCurve>(input.all[1]);
  // Null when the replay is not scaled; the values are then used as they were recorded.
  ScaleManager* const scale = input.scale.get();

  constexpr int kSize = VekMassProperties3D::kSize;
  VekSurLimits limits;
  double errorMax[kSize], relativeErrorMax[kSize];
  int order[6];
  VekMathPoint mean;
  ScaleManager::ReadSurLimits(scale, stream, surface, limits, nullptr, "Limits");
  // The mode has to be known before the errors can be scaled, because it decides the powers of
  // length below.
  const short surfacicMode = stream.Read<short>();
  stream.ReadDouble(errorMax, kSize, "ErrorMax");
  const int mass = surfacicMode ? 2 : 3;  // moments are a length or its square more
  // One power of length for each of the kSize entries. With a volume, mass is 3, so the three
  // first moments scale with power 4 and the six second moments with power 5; for a surface these
  // are 3 and 4. The last entry is the area, with power 2 in both modes.
  const int exponents[] = {3,        mass + 1, mass + 1, mass + 1, mass + 2, mass + 2,
                           mass + 2, mass + 2, mass + 2, mass + 2, 2};
  for (int i = 0; scale && i < kSize; ++i) scale->ScaleDouble(errorMax[i], exponents[i]);
  // Relative errors are ratios without a length, so they are not scaled.
  stream.ReadDouble(relativeErrorMax, kSize, "LatticeErrorMax");
  stream.ReadLong(order, 6, "SwapIndice");
  ScaleManager::ReadPoint(scale, stream, mean, "CoordMean");
  auto face = std::make_unique<VekMassProperties3D>(configuration, surfacicMode, mean, order, errorMax,
                                                    relativeErrorMax, surface, &limits);
  stream.ReadLong(face->integrationType_, "IntegrationMethod");
  face->context_ = VekMassPropertiesGlobalContext::Read(stream, scale);
  face->isAlongV_ = stream.Read<bool>();
  face->hasStarted_ = stream.Read<bool>();
  ScaleManager::ReadDouble(scale, stream, 1, face->reference_, "Reference");
  ScaleManager::ReadSurParam(scale, stream, surface, face->loopStart_, nullptr, "FirstSurParamOfLoop");
  ScaleManager::ReadSurParam(scale, stream, surface, face->lastPlace_, nullptr, "LastSurParam");

  VekCrvParam start, end;
  const short isNewLoop = stream.Read<short>();
  const short side = stream.Read<short>();
  ScaleManager::ReadCrvParam(scale, stream, curve, start, nullptr, "PCStart");
  ScaleManager::ReadCrvParam(scale, stream, curve, end, nullptr, "PCEnd");
  const int edgeTag = stream.Read<int>();
  const int faceTag = stream.Read<int>();
  const VekMassPropertiesGlobalContext context = VekMassPropertiesGlobalContext::Read(stream, scale);
  // The final true makes the operator the owner of the computation that release() gives up.
  auto op = std::make_unique<VekMassProperties3DPartialFace>(input.factory, face.release(), isNewLoop, side, curve,
                                                             start, end, edgeTag, faceTag, true);
  op->SetGlobalContext(context);
  return input.HandOver(std::move(op));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekMassProperties3DPartialFace(VekOzmStream& stream, short, short) {
  return VekMassProperties3DPartialFace::Read(stream);
}
// Constructed when the library is loaded, this ties the loader function to the same name that
// GetOperatorId returns.
static const VekReplayLoader loader("VekMassProperties3DPartialFace", &VekLoadVekMassProperties3DPartialFace);

VekOzmOperator::VekCheckDiagnostic VekMassProperties3DPartialFace::CheckInput(VekOzmOutput&) {
  return computation_ && curve_ ? VekCheckOK : VekCheckError;
}

// A result that was never set passes, since there is nothing to measure. The context and the
// result are printed only on failure.
VekOzmOperator::VekCheckDiagnostic VekMassProperties3DPartialFace::CheckOutput(VekOzmOutput& out) {
  if (!result_.IsSet() || result_.IsGlobalContextRespected(context_, nullptr)) return VekCheckOK;
  out << "The computation does not respect the global context\n";
  context_.Dump(out, VekGetDefaultTolerance(), "       ");
  DumpResult(out, result_);
  return VekCheckError;
}

void VekMassProperties3DPartialFace::WriteOutput(VekOzmStream& stream) { result_.Write(stream); }

void VekMassProperties3DPartialFace::DumpResult(VekOzmOutput& out, const VekMassProperties3DInfo& result) const {
  out << "Mass properties computation result\n";
  result.Dump(out, curve_ ? curve_->GetToleranceObject() : VekGetDefaultTolerance(), "       ");
}

void VekMassProperties3DPartialFace::DumpOutput(VekOzmOutput& out) { DumpResult(out, result_); }

// Prints the result recorded in the stream, brought to the scale of this replay, and not result_.
void VekMassProperties3DPartialFace::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  DumpResult(out, VekMassProperties3DInfo::Read(stream, ScaleManager::GetScaleManager(this)));
}

// A nonzero return means that the results agree. In a scaled replay with a closed configuration it
// returns 1 before anything is read from the stream, so no comparison takes place.
uchar VekMassProperties3DPartialFace::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(GetSoftwareConfiguration(), out)) return 1;
  return result_.IsSimilar(VekMassProperties3DInfo::Read(stream, ScaleManager::GetScaleManager(this)), kSimilar);
}

void VekMassProperties3DPartialFace::Dump(VekOzmOutput& out) {
  if (!computation_ || !VekIsGiven(curve_)) {
    out << "No computation possible: there is no mass properties OR Pcurve information\n";
    return;
  }
  const VekMassProperties3D& face = *computation_;
  out << "Computation of the face " << faceTag_ << " and the edge " << edgeTag_ << " :\n";
  out << "Volume computation: " << (face.surfacicMode_ ? "No" : "Yes") << "\n";
  out << "Absolute errors: weight " << face.errorMax_[0] << ", area " << face.errorMax_[face.kSize - 1] << "\n";
  // The coordinate whose order_ entry is 2 serves as the height, and the plane is spanned by the
  // other two: an order starting with 2, 0, 1 makes x the height and prints YoZ.
  out << "Integration along the plan " << (face.order_[0] == 2 ? "YoZ" : face.order_[1] == 2 ? "ZoX" : "XoY") << "\n";
  context_.Dump(out, curve_->GetToleranceObject(), "       ");
}
