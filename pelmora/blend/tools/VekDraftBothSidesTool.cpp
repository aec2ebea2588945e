/*
 * Describes a draft on both sides by two directions, two angles and a kind of mixing, and makes
 * the mixing function that fits. Ideal uses both angles and the smoothing and needs three
 * supports; the other types use alpha_ alone. The limits of both angles are worked out once, in
 * the constructor. Records hold the constructor's values, from which the loader makes the tool
 * anew.
 */
#include "pelmora/blend/VekDraftBothSidesTool.h"

#include "VekFactoryTools.h"
#include "VekIdOf.h"
#include "VekMathConstants.h"
#include "VekMixingFunctionCrvCrvIdeal.h"
#include "VekMixingFunctionIdeal1.h"
#include "VekMixingFunctionMasterSlave1.h"
#include "VekToolRecord.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasScale = 1, kNewest = 1 };

}  // namespace

// The smoothing of the master and slave mixing, which the caller cannot set.
constexpr double kMasterSlaveSmooth = 0.1;

// MakeLimits reads type_, so the class must declare type_ ahead of both limits: members are
// initialised in the order of their declaration.
VekDraftBothSidesTool::VekDraftBothSidesTool(VekSoftwareConfiguration* configuration, const VekMathVector& direction1,
                                             const VekMathVector& direction2, double alpha, double beta,
                                             VekMixingFunctionType type, double smooth)
    : VekConnectTool(configuration),
      directions_{direction1, direction2},
      alpha_(alpha),
      beta_(beta),
      type_(type),
      smooth_(type == Ideal ? smooth : kMasterSlaveSmooth),
      alphaLimits_(MakeLimits(alpha)),
      betaLimits_(MakeLimits(beta)) {}

VekMathInterval VekDraftBothSidesTool::MakeLimits(double least) const {
  constexpr double kSteepest = 0.9 * VekPIBY2;
  // For Ideal, an angle of 0.1 may range from 0.1 to kSteepest, and -0.1 from -kSteepest to -0.1.
  // The other types may go down to 0 on the same side.
  const double nearest = type_ == Ideal ? least : 0;
  return least >= 0 ? VekMathInterval(nearest, kSteepest) : VekMathInterval(-kSteepest, nearest);
}

void VekDraftBothSidesTool::GetDirections(VekMathVector& first, VekMathVector& second) const {
  first = directions_[0], second = directions_[1];
}

VekMathFunctionRN* VekDraftBothSidesTool::CreateMixingFunction(VekGeometry* const* supports) const {
  if (type_ != Ideal) return new VekMixingFunctionMasterSlave1(configuration_.Get(), alpha_);
  const VekSurface* surfaces[3];
  // An entry that is null or no surface becomes null here and leads to the null result below. The
  // array must have three entries.
  for (int i = 0; i < 3; ++i) surfaces[i] = dynamic_cast<const VekSurface*>(supports[i]);
  if (VekReportMissing(surfaces[0], surfaces[1], surfaces[2])) return nullptr;
  return new VekMixingFunctionIdeal1(configuration_.Get(), alpha_, beta_, smooth_, surfaces, surfaces[2]);
}

VekMathFunctionRN* VekDraftBothSidesTool::CreateMixingFunction(VekCurve* curve1, VekCurve* curve2,
                                                               VekSurface* surface) const {
  if (type_ == Ideal && !VekReportMissing(curve1, curve2, surface))
    return new VekMixingFunctionCrvCrvIdeal(configuration_.Get(), alpha_, beta_, smooth_, curve1, curve2, surface);
  // For Ideal, the condition above has already reported the missing support. The other types have
  // no function between curves.
  if (type_ != Ideal) VekOzmnull();
  return nullptr;
}

int VekDraftBothSidesTool::GetCutterDimension(CutterType type) const { return type == CutterCrvCrv ? 15 : 17; }

const VekString* VekDraftBothSidesTool::GetOperatorId() { return VekIdOf<"VekDraftBothSidesTool">(); }

// Records number the types from 1 on, in an order of their own.
static short GetTypeCode(VekDraftBothSidesTool::VekMixingFunctionType type) {
  // MasterSlave0 is written as 2, through the last case.
  return type == VekDraftBothSidesTool::Ideal ? 3 : type == VekDraftBothSidesTool::MasterSlave1 ? 1 : 2;
}

static VekDraftBothSidesTool::VekMixingFunctionType GetTypeOfCode(short code) {
  // Must stay the inverse of GetTypeCode. A code other than 2 or 3 is read as MasterSlave1.
  return code == 3   ? VekDraftBothSidesTool::Ideal
         : code == 2 ? VekDraftBothSidesTool::MasterSlave0
                     : VekDraftBothSidesTool::MasterSlave1;
}

void VekDraftBothSidesTool::WriteInput(VekOzmStream& stream) {
  WriteScaleInfo(stream);
  stream.WriteVector(directions_[0]);
  stream.WriteVector(directions_[1]);
  stream.WriteDouble(alpha_);
  stream.WriteDouble(beta_);
  stream.WriteShort(GetTypeCode(type_));
  stream.WriteDouble(smooth_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekDraftBothSidesTool(VekOzmStream& stream, short, short version) {
  VekToolNumbers record(stream, version >= kHasScale);
  VekMathVector directions[2];
  for (VekMathVector& direction : directions) {
    stream.ReadVector(direction);
    // With a scale manager the directions are converted too; without one they stay as read.
    if (record.GetManager()) record.GetManager()->ScaleVector(direction);
  }
  // Separate declarators are evaluated from left to right, so alpha is read first, as it was
  // written. Arguments of one call would have no fixed order.
  const double alpha = record.ReadNumber(), beta = record.ReadNumber();
  const short code = stream.Read<short>();
  // The record has this for all types, though the constructor replaces it by kMasterSlaveSmooth
  // unless the type is Ideal.
  const double smooth = record.ReadLength();
  return record.Finish(
      new VekDraftBothSidesTool(nullptr, directions[0], directions[1], alpha, beta, GetTypeOfCode(code), smooth));
}
static const VekReplayLoader loader("VekDraftBothSidesTool", &VekLoadVekDraftBothSidesTool, kNewest);
