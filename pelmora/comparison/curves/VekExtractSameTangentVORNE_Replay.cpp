// Record, replay, checks and dumps of the search for tangents along a direction.

#include <algorithm>

#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTolerance.h"
#include "pelmora/comparison/VekExtractSameTangentVORNE.h"
#include "pelmora/framework/VekReplayLoader.h"

// Saves a search for tangents along a direction as a stream, rebuilds it from one, and compares or
// prints its results. WriteInput and VekLoadVekExtractSameTangent mirror each other, and so do
// WriteOutput and the two readers of its layout, ValidateOutput and the DumpOutput that takes a
// stream: a value added or moved on one side has to be added or moved on the other. CheckOutput
// needs no record, for it tests points_ against the limits and the direction of the operator
// itself. Parameters are written and read together with their curve, so the curve has to be known
// first.
const VekString* VekExtractSameTangentVORNE::GetOperatorId() { return VekIdOf<"VekExtractSameTangent">(); }

void VekExtractSameTangentVORNE::WriteInput(VekOzmStream& stream) {
  // A VekGeometry* of its own is needed because the address of a VekCurve* does not convert to a
  // pointer to VekGeometry*.
  VekGeometry* curve = curve_;
  stream.WriteGeometryZ9(&curve, 1, "_Curve");
  stream.WriteCrvParam(low_, curve_, "_CrvStart");
  stream.WriteCrvParam(high_, curve_, "_CrvEnd");
  static const char* const labels[] = {"FirstDir", "SecondDir", "ThirdDir"};
  for (int i = 0; i < 3; ++i) stream.WriteDouble(direction_[i], labels[i]);
  stream.WriteBoolean(isIn3D_, "_3DMode");
  stream.WriteDouble(tolerance_, "_Tolerance3D");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekExtractSameTangent(VekOzmStream& stream, short, short) {
  VekScaledInput input(stream, "_Curve", "VekExtractSameTangent");
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekCurve::kType))) return nullptr;
  auto* curve = VekReadAs<VekCurve>(input.geometry);
  VekGeoQBRScaleManager* const scale = input.scale.get();
  VekCrvParam low, high;
  VekGeoQBRScaleManager::ReadCrvParam(scale, stream, curve, low, nullptr, "_CrvStart");
  VekGeoQBRScaleManager::ReadCrvParam(scale, stream, curve, high, nullptr, "_CrvEnd");
  VekMathVector direction;
  static const char* const labels[] = {"FirstDir", "SecondDir", "ThirdDir"};
  for (int i = 0; i < 3; ++i) stream.ReadDouble(direction[i], labels[i]);
  // A zero vector points nowhere, so the X axis takes its place. The negated test also catches a
  // NaN norm, which a test for <= 0 would let through.
  if (!(direction.Norm() > 0)) direction = VekMathVector(1, 0, 0);
  // Read by position alone, with no label, so it has to stay right after the direction and before
  // the tolerance.
  const bool isIn3D = stream.Read<bool>();
  double tolerance = 0;
  VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, tolerance, "_Tolerance3D");
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  auto op =
      std::make_unique<VekExtractSameTangentVORNE>(input.factory, configuration, curve, VekMathDirection(direction));
  op->SetOption(isIn3D);
  op->SetTolerance(tolerance);
  op->SetLimits(VekCrvLimits(low, high, 1));
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekExtractSameTangent", &VekLoadVekExtractSameTangent, 1);

// The count goes before the points because both readers loop on it.
void VekExtractSameTangentVORNE::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(diagnostic_, "_Diagnostic");
  stream.WriteLong(GetNumberOfPoints(), "_NbPoints");
  for (const VekCrvParam& point : points_) stream.WriteCrvParam(point, curve_, "CurPointCrvPar");
}

// Reports each difference before it answers, since a failed test only lowers isValid and does not
// return early. The recorded points need not come in the order of points_.
uchar VekExtractSameTangentVORNE::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  bool isValid = VekExtractSameTangent::ValidateOutput(stream, out, version) != 0;
  const auto tell = [&](bool isSame, const char* what) {
    out << (isSame ? "Same " : "!!! KO !!! Different ") << what << "\n";
    isValid = isValid && isSame;
  };
  const int diagnostic = stream.Read<int>();
  tell(diagnostic == diagnostic_, "diagnostics");
  const int count = stream.ReadCount(1, "_NbPoints");
  tell(count == GetNumberOfPoints(), "numbers of points");
  // The loop runs over the recorded count even if the numbers differ: with 3 recorded and 2
  // computed points, all 3 are read and looked up.
  for (int i = 0; i < count; ++i) {
    VekCrvParam recorded;
    VekGeoQBRScaleManager::ReadCrvParam(VekGeoQBRScaleManager::GetScaleManager(this), stream, curve_, recorded, nullptr,
                                        "CurPointCrvPar");
    // Points are compared in space, not by parameter, so on a closed curve a point recorded at one
    // end of the seam matches one found at the other.
    const VekMathPoint place = curve_->EvalPoint(recorded);
    const bool isFound = std::any_of(points_.begin(), points_.end(), [&](const VekCrvParam& point) {
      return curve_->EvalPoint(point).DistanceTo(place) < tolerance_;
    });
    out << (isFound ? "Param: " : "!!! KO !!! Param: ") << recorded.GetParam()
        << (isFound ? " found.\n" : " not found!\n");
    isValid = isValid && isFound;
  }
  return isValid;
}

VekOzmOperator::VekCheckDiagnostic VekExtractSameTangentVORNE::CheckOutput(VekOzmOutput& out) {
  VekCheckDiagnostic result = VekCheckOK;
  for (const VekCrvParam& point : points_) {
    // A point outside the limits gets only that message; its tangent is not tested. A point that
    // passes both tests skips the error below, and with no points the result stays OK.
    if (point < low_ || point > high_)
      out << "Param: " << point.GetParam() << " is out of given limits.\n";
    else if (GetSine(point) > GetModelTolerance().AngularTolerance())
      out << "Tangent is not parallel to given direction for param: " << point.GetParam() << "\n";
    else
      continue;
    result = VekCheckError;
  }
  if (result == VekCheckOK) out << "Output checked OK.\n";
  return result;
}

void VekExtractSameTangentVORNE::Dump(VekOzmOutput& out) {
  if (configuration_.Get())
    out << "OzmLevel: " << GetOzmLevel(configuration_.Get(), "VekExtractSameTangentVORNE::Dump") << "\n";
  else
    out << "No Config stored\n";
  if (!curve_) {
    out << "No input curve specified (STREAM_ERROR)\n";
    return;
  }
  out << "Input curve: " << curve_->IsA() << "; Tag -- " << curve_->GetPersistentTag()
      << "\nCrvLimits:\nLow: " << low_.GetParam() << " ; High : " << high_.GetParam()
      << "\nDirection:\nX: " << direction_[0] << ";    Y: " << direction_[1] << ";    Z: " << direction_[2]
      << "\n3D Mode: " << isIn3D_ << "\nTolerance: " << tolerance_ << "\n";
}

void VekExtractSameTangentVORNE::DumpOutput(VekOzmOutput& out) {
  out << "Diagnostic: " << diagnostic_ << "\nNumber of Points: " << GetNumberOfPoints() << "\n";
  for (int i = 0; i < GetNumberOfPoints(); ++i)
    out << "Solution nb: " << i + 1 << ";  CrvParam: " << points_[i].GetParam() << "\n";
}

// Prints a record in the form the other DumpOutput uses for the operator's own results, but still
// needs curve_ to read the parameters.
void VekExtractSameTangentVORNE::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const int diagnostic = stream.Read<int>();
  const int count = stream.ReadCount(1, "_NbPoints");
  out << "Diagnostic: " << diagnostic << "\nNumber of Points: " << count << "\n";
  for (int i = 0; i < count; ++i) {
    VekCrvParam param;
    VekGeoQBRScaleManager::ReadCrvParam(VekGeoQBRScaleManager::GetScaleManager(this), stream, curve_, param, nullptr,
                                        "CurPointCrvPar");
    out << "Solution nb: " << i + 1 << ";  CrvParam: " << param.GetParam() << "\n";
  }
}
