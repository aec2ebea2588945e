// Record, replay and dumps of the surface approximation.

#include <cmath>

#include "VekCartesianPoint.h"
#include "VekFrFApproxSurfaceCx2.h"
#include "VekFrFStreamUtil.h"
#include "VekGeoFactory.h"
#include "VekMathFunctionXY.h"
#include "VekMathScaleFunctionXY.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPackedInput.h"
#include "VekReportIf.h"
#include "VekWriteBanner.h"
#include "pelmora/framework/VekCheckNotImplemented.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kOldest = 2, kHasUsefulDeviation = 3, kNewest = 3 };

}  // namespace

// A surface travels in the geometry pack, but functions must be able to write themselves. One that
// cannot makes the whole operator unrecordable, which the null result says.
VekExtOzmReplay* VekFrFApproxSurfaceCx2::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  if (!GetFactory() || !source_.IsComplete()) return nullptr;
  for (int k = 0; k < 3 && !source_.GetSurface(); ++k)
    if (!source_.GetFunction(k)->IsStreamable(kNewest)) return nullptr;
  return VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest);
}

void VekFrFApproxSurfaceCx2::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  if (source_.GetSurface()) out << "Surface : " << VekGeoOpDebug::StringForID(source_.GetSurface()) << "\n";
  out << "_Tol :: " << tolerance_ << "\n_InternalMinLength :: " << minLength_
      << "\n_MaxUsefulDeviation :: " << maxUseful_
      << "\n_MinimizeNumberOfArcs :: " << (minimizesArcs_ ? "TRUE" : "FALSE")
      << "\n_DoubleInsertion :: " << (doubleInsertion_ ? "TRUE" : "FALSE")
      << "\n_C0Knots :: " << (keepsBreaks_ ? "TRUE" : "FALSE") << "\n";
  // Only the sizes of the cut lists are printed, not their values, and the forbidden zones do not
  // appear.
  for (int k = 0; k < 2; ++k) {
    const Direction& along = along_[k];
    const char* letter = k == 0 ? "U" : "V";
    out << "_" << letter << "min :: " << along.low << "\n_" << letter << "max :: " << along.high << "\n_MaxDegree"
        << letter << " :: " << along.maxDegree << "\n_MinDegree" << letter << " :: " << along.minDegree
        << "\n_MaxNbPatches" << letter << " :: " << along.maxPatches << "\n_InternalContinuity" << letter
        << " :: " << along.continuity << "\n_" << letter << "OrderIfOneArc :: " << along.ends << "\n_PreferenceCuts"
        << letter << ".Size() :: " << along.preferred.Size() << "\n_MandatoryCuts" << letter
        << ".Size() :: " << along.mandatory.Size() << "\n";
  }
}

void VekFrFApproxSurfaceCx2::DumpOutput(VekOzmOutput& out) { out << "Deviation = " << deviation_ << "\n"; }

// Reads in the order in which WriteOutput writes, deviation first, although the surface is printed
// first. Nothing is rescaled here: the values appear as they were recorded.
void VekFrFApproxSurfaceCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const double deviation = stream.Read<double>();
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleNone);
  if (pack.GetNumberOfSurfaces()) out << "Result Surface " << VekGeoOpDebug::StringForID(pack.GetSurface()) << "\n";
  out << "Deviation = " << deviation << "\n";
}

VekOzmOperator::VekCheckDiagnostic VekFrFApproxSurfaceCx2::CheckOutput(VekOzmOutput& out) {
  return VekCheckNotImplemented(out);
}

// The loader below reads the same items in the same order: configuration, kind of input, pack,
// functions, lengths, flags, then numbers and lists for u and for v. A change on one side needs
// the same on the other, and a new version if old records are to stay readable.
void VekFrFApproxSurfaceCx2::WriteInput(VekOzmStream& stream) {
  VekFrFStreamUtil::WriteSoftwareConfiguration(stream, configuration_.Get());
  const VekSurface* surface = source_.GetSurface();
  stream.WriteBoolean(surface != nullptr);
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  VekCartesianPoint* place = nullptr;  // only shows in which model the functions live
  if (surface)
    pack.AddSurface(surface);
  else
    pack.AddPoint(place = GetFactory()->CreateCartesianPoint(VekMathPoint()));
  pack.Stream(stream);
  // The point was made only for the pack, so it leaves the model again once it is written.
  if (place) GetFactory()->Remove(place);
  for (int k = 0; k < 3 && !surface; ++k) source_.GetFunction(k)->Stream(stream);
  // The useful deviation has to stay last: records of version 2 end before it, and the loader then
  // reads 6 values instead of 7.
  const double lengths[] = {along_[0].low, along_[0].high, along_[1].low, along_[1].high,
                            tolerance_,    minLength_,     maxUseful_};
  stream.WriteDouble(lengths, std::size(lengths));
  const uchar flags[] = {minimizesArcs_, doubleInsertion_, keepsBreaks_};
  stream.WriteBoolean(flags, std::size(flags));
  for (const Direction& along : along_) {
    const int numbers[] = {along.maxDegree, along.minDegree, along.maxPatches, along.continuity, along.ends};
    stream.WriteLong(numbers, std::size(numbers));
    for (const VekRawColldouble* list : {&along.preferred, &along.mandatory, &along.centres, &along.radii})
      VekFrFStreamUtil::WriteListOfDouble(stream, *list);
  }
}

// Rebuilds the operator from a record through the public setters. It returns null for a version
// outside 2 to 3, a missing factory, a pack that does not match the kind of input, or a function
// that cannot be read.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekFrFApproxSurfaceCx2(VekOzmStream& stream, short,
                                                                        short versionOfStream) {
  VekSoftwareConfiguration* const configuration = VekFrFStreamUtil::ReadSoftwareConfiguration(stream);
  const bool isSurface = stream.Read<bool>();
  VekPackedInput input(stream, configuration);
  // The flag counts as 0 or 1 here: a surface record must hold exactly one surface and a function
  // record none.
  if (VekReportIf(versionOfStream < kOldest || versionOfStream > kNewest || !input.factory ||
                  input.pack.GetNumberOfSurfaces() != isSurface))
    return nullptr;
  const double ratio = input.GetRatio();
  VekFrFApproxSurfaceSource source;
  std::vector<std::unique_ptr<VekMathFunctionXY>> functions;
  if (isSurface) {
    source = VekFrFApproxSurfaceSource(input.pack.GetSurface());
  } else {
    const VekMathFunctionXY* parts[3];
    for (const VekMathFunctionXY*& part : parts) {
      VekMathFunctionXY* function = nullptr;
      VekMathFunctionGeneral::UnStream(stream, function, input.factory->GetToleranceObject());
      if (!function) return nullptr;
      functions.emplace_back(function);
      // The range is scaled along with the lengths below, so the function gets the ratio and its
      // inverse. The scaled function works on the one it wraps; both go into the list and thus
      // live as long as the operator.
      if (ratio != 1) functions.emplace_back(function = new VekMathScaleFunctionXY(function, ratio, 1 / ratio));
      part = function;
    }
    source = VekFrFApproxSurfaceSource(parts[0], parts[1], parts[2]);
  }
  // The -1 stays in place for version 2. After scaling by 0.001, say, it is -0.001, still not
  // above the tolerance, and so means no useful deviation.
  double lengths[7] = {0, 0, 0, 0, 0, 0, -1};
  stream.ReadDouble(lengths, versionOfStream < kHasUsefulDeviation ? 6 : 7);
  for (double& length : lengths) length *= ratio;
  uchar flags[3];
  stream.ReadBoolean(flags, std::size(flags));
  int numbers[2][5];
  VekRawColldouble lists[2][4];
  for (int k = 0; k < 2; ++k) {
    stream.ReadLong(numbers[k], 5);
    for (VekRawColldouble& list : lists[k]) {
      VekFrFStreamUtil::ReadListOfDouble(stream, list);
      // Cuts, centres and radii are measured in the parameters of the surface, so they follow the
      // same ratio as the range.
      for (double& value : list) value *= ratio;
    }
  }
  // The record holds both ends of u and then both ends of v, while the constructor wants the two
  // low ends and the two high ends.
  const double low[] = {lengths[0], lengths[2]}, high[] = {lengths[1], lengths[3]};
  auto op = std::make_unique<VekFrFApproxSurfaceCx2>(input.factory, configuration, source, low, high, lengths[4]);
  // Until this call the list here owns the functions, so an early return frees them. For a surface
  // the list is empty.
  op->OwnFunctions(std::move(functions));
  // The constructor has set the minimum length to the tolerance; the recorded value has to replace
  // it.
  op->SetInternalMinLength(lengths[5]);
  op->SetMaxUsefulDeviation(lengths[6]);
  op->SetMaxDegree(numbers[0][0], numbers[1][0], flags[0]);
  op->SetMinDegree(numbers[0][1], numbers[1][1]);
  op->SetMaxNbPatches(numbers[0][2], numbers[1][2]);
  op->SetInternalContinuity(numbers[0][3], numbers[1][3]);
  op->SetOrderIfOneArc(numbers[0][4], numbers[1][4]);
  // These setters can only switch on, so they are called only for a flag that is set.
  if (flags[1]) op->SetDoubleInsertion();
  if (flags[2]) op->SetC0Knots();
  op->SetPreferenceCuts(lists[0][0], lists[1][0]);
  op->SetMandatoryCuts(lists[0][1], lists[1][1]);
  op->SetForbiddenCutZones(lists[0][2], lists[0][3], lists[1][2], lists[1][3]);
  return input.HandOver(std::move(op));
}
// Constructing this object registers the loader at start-up, under the same name that the class
// gives to VekNamedOperator.
static const VekReplayLoader loader("VekFrFApproxSurfaceCx2", &VekLoadVekFrFApproxSurfaceCx2);

void VekFrFApproxSurfaceCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteDouble(deviation_);
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  // Without a result the pack is written empty, so a reader still finds one after the deviation.
  if (result_) pack.AddSurface(result_);
  pack.Stream(stream);
}

// Returns 1 when the present result agrees with the recorded one and 0 otherwise. The deviation is
// compared first, then the surfaces.
uchar VekFrFApproxSurfaceCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  const VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
  double deviation = stream.Read<double>();
  // The record may come from a model of another scale, so its deviation is brought to the present
  // one before the comparison.
  if (scale) deviation *= scale->GetScaleRatio();
  // Written as a negated <= so that NaN counts as a difference. With a resolution of 0.001 the
  // deviations may differ by 0.005.
  if (!(std::fabs(deviation - deviation_) <= 5 * GetFactory()->GetResolution())) return 0;
  VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), GetFactory());
  recorded.UnStream(stream, VekGeometryPack::XScaleReference);
  if (result_) present.AddSurface(result_);
  return present.Compare(&recorded, &out) == VekCheckOK;
}
