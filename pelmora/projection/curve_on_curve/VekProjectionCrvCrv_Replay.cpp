// Record, replay and dumps of the projection of a curve on another one.

#include <memory>

#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekGeoOpTimer.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "pelmora/framework/VekCheckNotImplemented.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/projection/VekProjectionCrvCrv.h"

using ScaleManager = VekGeoQBRScaleManager;

namespace {

// Records of version 1 have no ends of wires, those of version 2 neither direction nor constraint.
constexpr short kWithWires = 2, kWithDirection = 3;

// The recorded output of one run, in the order in which it lies in the stream.
struct Record {
  short diagnostics[2] = {0, 0};
  std::unique_ptr<VekMathSetOfPointsND> pairs;  // null without result
  int startIndex = -1;
};

// Takes the fields in exactly the order of WriteOutput: two shorts, a flag, the points only if the
// flag is set, then the start index. DumpOutput and ValidateOutput both read through here, so a
// change of that order concerns WriteOutput and this function alone.
Record Read(VekOzmStream& stream, ScaleManager* scale) {
  Record record;
  for (short& diagnostic : record.diagnostics) stream.ReadShort(diagnostic);
  const bool exists = stream.Read<bool>();
  if (exists) record.pairs.reset(VekMathSetOfPointsND::UnStream(stream));
  stream.ReadLong(record.startIndex);
  // The stored pairs are parameters in the scale of the recording. With a ratio of 10 the pair
  // (0.5, 2) becomes (5, 20), and without a scale manager it stays as it is. The diagnostics and
  // the index are not lengths and are left alone.
  const double ratio = scale ? scale->GetScaleRatio() : 1;
  for (int i = 0; record.pairs && i < record.pairs->GetNumberOfPoints(); ++i)
    for (int k = 0; k < 2; ++k) record.pairs->SetCoordAtPoint(i, k, (*record.pairs)[i][k] * ratio);
  return record;
}

// Solutions are numbered from 1 here, whereas the start index is printed as it is stored.
void Tell(VekOzmOutput& out, const VekMathSetOfPointsND& pairs) {
  for (int i = 0; i < pairs.GetNumberOfPoints(); ++i)
    out << "Solution : " << i + 1 << "\tU1 --> " << pairs[i][0] << "\tU2 --> " << pairs[i][1] << "\n";
}

}  // namespace

const VekString* VekProjectionCrvCrv::GetOperatorId() { return VekIdOf<"VekProjectionCrvCrv">(); }

VekGeoOpTimer* VekProjectionCrvCrv::GetTimer() const {
  static VekGeoOpTimer timer("VekProjectionCrvCrv");
  return &timer;
}

VekOzmOperator::VekCheckDiagnostic VekProjectionCrvCrv::CheckOutput(VekOzmOutput& out) {
  return VekCheckNotImplemented(out);
}

// The order is a contract with VekLoadVekProjectionCrvCrv: both curves, the two start parameters,
// low and high of the first curve, low and high of the target, the flags of the wire ends, the
// configuration, the direction and the constraint.
void VekProjectionCrvCrv::WriteInput(VekOzmStream& stream) {
  VekGeometry* curves[2] = {toProject_, target_};
  stream.WriteGeometryZ9(curves, 2);
  for (const double param : start_) stream.WriteDouble(param);
  for (const VekCrvLimits& limits : limits_)
    for (const double param : {limits.GetLowParam(), limits.GetHighParam()}) stream.WriteDouble(param);
  for (const bool isWire : areWireLimits_) stream.WriteBoolean(isWire);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // A missing direction is written as three zeros, so the record has the same layout with and
  // without one. The loader starts from the same zeros for records that hold no direction.
  for (int k = 0; k < 3; ++k) stream.WriteDouble(direction_ ? (*direction_)[k] : 0);
  stream.WriteBoolean(isConstrained_);
}

// Rebuilds the operator from what WriteInput wrote. Each read moves the stream on, so even values
// that are only needed at the end must be read in their place. It returns null when the geometry
// is missing or one of the two objects is not a curve.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekProjectionCrvCrv(VekOzmStream& stream, short, short version) {
  VekScaledInput input(stream, "", "VekProjectionCrvCrv", 2);
  if (!input.geometry) return nullptr;
  VekCurve* curves[2];
  for (int i = 0; i < 2; ++i) {
    if (VekReportIf(!input.all[i]->IsATypeOf(VekCurve::kType))) return nullptr;
    curves[i] = VekReadAs<VekCurve>(input.all[i]);
  }
  // All six go through the scale: params[0] and params[1] are the start, params[2] and params[3]
  // the limits of the curve to project, params[4] and params[5] those of the target.
  double params[6];  // the start, then the limits of both curves
  for (double& param : params) ScaleManager::ReadDouble(input.scale.get(), stream, 1, param);
  // These defaults hold for older records: one of version 1 keeps all three, one of version 2
  // replaces the wire flags only.
  uchar areWireLimits[2] = {1, 1}, isConstrained = 1;
  for (uchar& isWire : areWireLimits)
    if (version >= kWithWires) stream.ReadBoolean(isWire);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekMathDirection direction;
  direction.SetCoord(0, 0, 0);
  // The coordinates of the direction are read without the scale, unlike the parameters above.
  if (version >= kWithDirection) {
    double d[3];
    for (double& coordinate : d) stream.ReadDouble(coordinate);
    direction.SetCoord(d[0], d[1], d[2]);
    stream.ReadBoolean(isConstrained);
  }
  VekCrvLimits limits[2];
  for (int i = 0; i < 2; ++i)
    limits[i] = VekCrvLimits(curves[i]->CreateParam(params[2 + 2 * i]), curves[i]->CreateParam(params[3 + 2 * i]), 1);
  auto op = std::make_unique<VekProjectionCrvCrv>(input.factory, configuration, curves[0], limits[0], curves[1],
                                                  limits[1], &direction);
  op->SetInitParams(curves[0]->CreateParam(params[0]), curves[1]->CreateParam(params[1]));
  op->SetAreWireLimits(areWireLimits[0], areWireLimits[1]);
  if (!isConstrained) op->DisableConstraint();
  return input.HandOver(std::move(op));
}
// Registered with the newest version known here. A field added to WriteInput needs a higher
// constant, a read in the loader that is guarded by it, and that constant in this line.
static const VekReplayLoader loader("VekProjectionCrvCrv", &VekLoadVekProjectionCrvCrv, kWithDirection);

void VekProjectionCrvCrv::WriteOutput(VekOzmStream& stream) {
  for (const Diagnostic diagnostic : diagnostics_) stream.WriteShort(static_cast<short>(diagnostic));
  stream.WriteBoolean(result_.has_value());
  if (result_) result_->Stream(stream);
  stream.WriteLong(startIndex_);
}

void VekProjectionCrvCrv::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  // Both curves are dereferenced below, so the dump stops here when one is missing.
  if (!toProject_ || !target_) return VekOzmnull();
  // The two flags belong to the lower and the higher end of the target, not to one curve each:
  // they are printed behind the two limits of the target.
  const auto tellEnd = [&](bool isWire) { out << (isWire ? "(end of wire)" : "(middle of wire)"); };
  out << "Input Curve To Project :\t" << toProject_->IsA() << "_" << toProject_->GetPersistentTag()
      << "\nInput Target Curve :\t" << target_->IsA() << "_" << target_->GetPersistentTag()
      << "\nInit Param of Curve To Project :\t" << start_[0] << "\nInit Param of Target Curve :\t" << start_[1]
      << "\nCurve To Project -->\tLimits :\tLower :\t" << limits_[0].GetLowParam() << " ;\tHigher "
      << limits_[0].GetHighParam() << "\nTarget Curve -->\tLimits :\tLower : " << limits_[1].GetLowParam() << " ";
  tellEnd(areWireLimits_[0]);
  out << " ;\tHigher " << limits_[1].GetHighParam() << " ";
  tellEnd(areWireLimits_[1]);
  out << "\n";
}

void VekProjectionCrvCrv::DumpOutput(VekOzmOutput& out) {
  VekOzmOperator::DumpOutput(out);
  out << "Start Diagnosis Value :\t" << diagnostics_[0] << "\tEnd Diagnosis Value : " << diagnostics_[1] << "\n";
  if (result_) {
    out << "Number of solution points :\t" << result_->GetNumberOfPoints() << "\n";
    Tell(out, *result_);
  }
  out << "Init Index :\t" << startIndex_ << "\n";
}

// Prints a recorded result instead of the one held by this operator. The version only goes to the
// base class, because the layout that Read expects is the same for all of them.
void VekProjectionCrvCrv::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  VekOzmOperator::DumpOutput(stream, out, version);
  const Record record = Read(stream, ScaleManager::GetScaleManager(this));
  out << "Start Diagnosis :\t" << record.diagnostics[0] << " ;\tEnd Diagnosis : " << record.diagnostics[1] << "\n";
  if (record.pairs)
    Tell(out, *record.pairs);
  else
    out << "No input set of points\n";
  out << "Init Index :\t" << record.startIndex << "\n";
}

// Compares a recorded result with that of the present run. It goes on after a mismatch, so that
// the output lists the other comparisons too, and returns 0 if one of them failed.
uchar VekProjectionCrvCrv::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (VekReportIf(!GetFactory() || !toProject_ || !target_)) return 0;
  const Record record = Read(stream, ScaleManager::GetScaleManager(this));
  bool isValid = true;
  // Once false, isValid stays false, whatever later comparisons say.
  const auto tell = [&](bool isSame, const char* same, const char* other) {
    isValid = isValid && isSame;
    out << (isSame ? same : other) << "\n";
  };
  tell(record.diagnostics[0] == diagnostics_[0] && record.diagnostics[1] == diagnostics_[1],
       " Start and End Values of Diagnosis Matching --> OK !!! ",
       " Start and End Values of Diagnosis not Matching --> KO !!! ");
  // Points are compared only if both runs have some. No points on either side counts as equal,
  // while points on one side only make the result invalid without a line of their own.
  if (record.pairs && result_) {
    const int count = result_->GetNumberOfPoints();
    const bool isCountSame = record.pairs->GetNumberOfPoints() == count;
    tell(isCountSame, "Number of solution points Matching --> OK !!! ",
         "Number of solution points not Matching --> KO !!! ");
    const VekCurve* const curves[2] = {toProject_, target_};
    bool isSame[2] = {true, true};
    // Places are compared in space, not by parameter: two parameters match if their points on the
    // same curve are closer than the resolution. The loop needs equal counts, as one index runs
    // through both sets. After its first mismatch a curve is not evaluated any more.
    for (int i = 0; i < count && isCountSame; ++i)
      for (int k = 0; k < 2; ++k)
        isSame[k] = isSame[k] && curves[k]
                                         ->EvalPoint(curves[k]->CreateParam((*record.pairs)[i][k]))
                                         .DistanceTo(curves[k]->EvalPoint(curves[k]->CreateParam((*result_)[i][k]))) <
                                     GetFactory()->GetResolution();
    if (isCountSame) {
      tell(isSame[0], "Solution Points for Curve to project are Matching --> OK !!! ",
           "Solution Points for Curve to project are not Matching --> KO !!! ");
      tell(isSame[1], "Solution Points for target Curve are Matching --> OK !!! ",
           "Solution Points for target Curve are not Matching --> KO !!! ");
    }
  } else {
    isValid = isValid && !record.pairs && !result_;
  }
  tell(record.startIndex == startIndex_, "Init Index value matching --> OK !!!",
       "Init Index value not matching --> KO !!!");
  return isValid;
}
