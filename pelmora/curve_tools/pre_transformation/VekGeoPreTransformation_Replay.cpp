// Record, replay, checks and dumps of the turned parameters.
#include <cstring>
#include <memory>

#include "VekError.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekCheckCurve.h"
#include "pelmora/analysis/VekCheckSurface.h"
#include "pelmora/curve_tools/VekGeoPreTransformation.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// The loader table and the scaled input below use the same name, so the three have to change
// together.
const VekString* VekGeoPreTransformation::GetOperatorId() { return VekIdOf<"GeoPreTransformation">(); }
VekGeoOpTimer* VekGeoPreTransformation::GetTimer() { return VekTimerOf<"GeoPreTransformation">(); }
// Returns an error both when the checker cannot be created and when it finds something. The array
// of errors is owned here, while its entries are passed on to Flush one by one.
VekOzmOperator::VekCheckDiagnostic VekGeoPreTransformation::Check(const VekSurface* surface, VekOzmOutput& out) const {
  const std::unique_ptr<VekCheckSurface> check(VekCreateCheckSurface(GetFactory(), configuration_.Get(), surface));
  if (!check) return VekCheckError;
  check->SetOutput(out);
  check->Run();
  int count = 0;
  const std::unique_ptr<VekError*[]> errors(check->GetCheckResult(count));
  for (int i = 0; i < count; ++i) Flush(errors[size_t(i)]);
  return count ? VekCheckError : VekCheckOK;
}

// The verdict starts with that of the surface and can only get worse: a later good curve does not
// reset it. A bad curve does not end the loop, so the remaining ones still write their findings to
// out. For curves, warnings count as errors.
VekOzmOperator::VekCheckDiagnostic VekGeoPreTransformation::CheckInput(VekOzmOutput& out) {
  VekCheckDiagnostic diagnostic = Check(surface_, out);
  for (size_t i = 0; i < curves_.size(); ++i) {
    const std::unique_ptr<VekCheckCurve> check(VekCreateCheckCurve(GetFactory(), configuration_.Get(), curves_[i]));
    if (!check) return VekCheckError;
    check->SetLimits(limits_[i]);
    check->SetOutput(out);
    check->Run();
    if (check->GetNumberOfErrors() || check->GetNumberOfWarnings()) diagnostic = VekCheckError;
  }
  return diagnostic;
}
// No result is a valid outcome of RunOperator, hence OK.
VekOzmOperator::VekCheckDiagnostic VekGeoPreTransformation::CheckOutput(VekOzmOutput& out) {
  return result_ ? Check(result_, out) : VekCheckOK;
}

// The surface goes first and the curves follow in one list, then the limits in curve order. The
// loader tells the surface from the curves by position alone, so this order is fixed. Two curves
// give a count of 3, three geometries and two limits.
void VekGeoPreTransformation::WriteInput(VekOzmStream& stream) {
  std::vector<VekGeometry*> inputs = {surface_};
  for (const VekPCurve* curve : curves_) inputs.push_back(const_cast<VekPCurve*>(curve));
  const int count = static_cast<int>(inputs.size());
  stream.WriteLong(count, "NbInputGeometry");
  stream.WriteGeometryZ9(inputs.data(), count, "InputGeometry");
  for (size_t i = 0; i < curves_.size(); ++i) stream.WriteCrvLimits(limits_[i], curves_[i], "InputCrvLimits");
}

// Reads back what WriteInput wrote, in the same order. The count includes the surface, so 1 is the
// least that makes sense and count - 1 curves reach the operator.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadGeoPreTransformation(VekOzmStream& stream, short, short) {
  const int count = stream.ReadCount(1, "NbInputGeometry");
  if (VekReportIf(count < 1)) return nullptr;
  VekScaledInput input(stream, "InputGeometry", "GeoPreTransformation", count);
  if (!input.geometry) return nullptr;
  std::vector<const VekPCurve*> curves;
  std::vector<VekCrvLimits> limits;
  for (size_t i = 0; i < input.all.size(); ++i) {
    const VekGeometry* const one = input.all[i];
    // The casts below are static, so the type has to be settled here: a surface at index 0, curves
    // after it.
    if (VekReportIf(!one || !one->IsATypeOf(i == 0 ? VekSurface::kType : VekPCurve::kType))) return nullptr;
    if (i == 0) continue;
    curves.push_back(static_cast<const VekPCurve*>(one));
    // The curve is stored before its limits are read because the limits are expressed on that
    // curve; emplace_back makes the slot that the call fills.
    ScaleManager::ReadCrvLimits(input.scale.get(), stream, curves.back(), limits.emplace_back(), nullptr,
                                "InputCrvLimits");
  }
  return input.HandOver(std::make_unique<VekGeoPreTransformation>(input.factory, VekReadAs<VekSurface>(input.all[0]),
                                                                  count - 1, curves.data(), limits.data(), nullptr));
}
// A recording under either name can be replayed through the one loader.
static const VekReplayLoader loaders[] = {{"GeoPreTransformation", &VekLoadGeoPreTransformation, 1},
                                          {"VekGeoPreTransformation", &VekLoadGeoPreTransformation}};

// Four coefficients with i outermost, then the vector. Recorded reads them in this order and under
// the same tags, odd spelling included, so a change here needs the same change there.
static void WriteMap(VekOzmStream& stream, const VekMathTransformation2D& map) {
  VekMath2x2Matrix matrix;
  VekMathVector2D vector;
  map.GetMatrix(matrix), map.GetVector(vector);
  for (const int i : {0, 1})
    for (const int j : {0, 1}) stream.WriteDouble(matrix.GetCoef(i, j), "OutpuTransfoMatrix");
  stream.WriteVector2D(vector, "OutputTransfoVector2D");
}

// The flag comes first and nothing follows it when there is no surface. Both ValidateOutput and
// DumpOutput read the flag and stop there if it is false.
void VekGeoPreTransformation::WriteOutput(VekOzmStream& stream) {
  stream.WriteBoolean(result_ != nullptr, "SurfaceOutNotNull");
  if (!result_) return;
  VekGeometry* const result = result_;
  stream.WriteGeometryZ9(&result, 1, "OutputGeometry");
  WriteMap(stream, map_);
}

namespace {

// The part of the output after the flag. The constructor consumes the stream, so it may be run
// once, after the flag was read as true.
struct Recorded {
  VekGeometry* surface = nullptr;
  double matrix[2][2];
  VekMathVector2D vector;
  Recorded(VekOzmStream& stream, ScaleManager* scale) {
    stream.ReadGeometryZ9(&surface, 1, "OutputGeometry");
    for (auto& row : matrix)
      for (double& value : row) stream.ReadDouble(value, "OutpuTransfoMatrix");
    // The matrix is a pure turn and has no unit, but the vector is a shift of the parameters, so
    // it alone is read through the scale manager.
    ScaleManager::ReadVector2D(scale, stream, vector, "OutputTransfoVector2D");
  }
};

}  // namespace

// Returns 1 when this run agrees with the recorded one and 0 otherwise. Whether there is a surface
// must match first, since without one on both sides there is nothing more to compare. After that
// the differences are collected instead of stopping at the first, so out lists them together.
// Surfaces are compared by type only.
uchar VekGeoPreTransformation::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const bool hasSurface = stream.Read<bool>();
  if (hasSurface != (result_ != nullptr)) {
    out << (hasSurface ? "_SurfaceOut should not be null\n" : "_SurfaceOut should be null\n");
    return 0;
  }
  if (!hasSurface) return 1;
  const Recorded recorded(stream, ScaleManager::GetScaleManager(this));
  if (VekReportIf(!recorded.surface)) return uchar(0);
  uchar isValid = 1;
  const auto fail = [&](const char* text) { out << text << "\n", isValid = 0; };
  if (std::strcmp(recorded.surface->IsA(), result_->IsA()) != 0) fail("Surfaces not of same type");
  VekMath2x2Matrix matrix;
  VekMathVector2D vector;
  map_.GetMatrix(matrix), map_.GetVector(vector);
  bool isSame = true;
  for (const int i : {0, 1})
    for (const int j : {0, 1})
      isSame =
          isSame && !(std::fabs(recorded.matrix[i][j] - matrix.GetCoef(i, j)) > VekGetDefaultTolerance().Resolution());
  if (!isSame) fail("Matrix of Transfo2D KO");
  // The shift is judged by its length against the resolution of the factory, the unit-free
  // coefficients above against the default tolerance.
  if ((recorded.vector - vector).Norm() > GetFactory()->GetResolution()) fail("Vector2D of Transfo2D KO");
  return isValid;
}

// Writes type and tag, or 0 for a null pointer, so that dumps can be made of incomplete input too.
static void Tell(VekOzmOutput& out, const VekGeometry* object) {
  if (object)
    out << object->IsA() << "_" << static_cast<int>(object->GetPersistentTag()) << "\n";
  else
    out << "0\n";
}

void VekGeoPreTransformation::Dump(VekOzmOutput& out) {
  out << " _SurfaceIn = ";
  Tell(out, surface_);
  out << " Nb of curves = " << static_cast<int>(curves_.size()) << "\n";
  for (size_t i = 0; i < curves_.size(); ++i) {
    out << "Curve " << static_cast<int>(i) << " = ";
    Tell(out, curves_[i]);
  }
}

// Prints the recorded reference from the stream, not result_, so it does not depend on a run
// having taken place.
void VekGeoPreTransformation::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const bool hasSurface = stream.Read<bool>();
  if (!hasSurface) {
    out << " SurfaceOut = 0\n";
    return;
  }
  // No scale manager is passed here, unlike in ValidateOutput.
  const Recorded recorded(stream, nullptr);
  out << " SurfaceOutRef = ";
  Tell(out, recorded.surface);
  const auto& m = recorded.matrix;
  out << "Matrix Coefficients : [" << m[0][0] << ", " << m[0][1] << ", " << m[1][0] << ", " << m[1][1]
      << "]\nVector2D Coefficients : [" << recorded.vector[0] << ", " << recorded.vector[1] << "]\n";
}
