// The dumps of solvers for one point and one surface, and their record.

#include <cmath>
#include <cstring>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmDebug.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPointOnSurface.h"
#include "VekPtSurRecord.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekUnicodeString.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekMakeRecordable.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasConfiguration = 3, kHasInteriorFlag = 4, kNewest = 4 };

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

namespace {

// Making one moves the stream past three numbers, which WriteOutput puts in this order before the
// solutions.
struct Counts {
  int points = 0, curves = 0, surfaces = 0;
  explicit Counts(VekOzmStream& stream) { stream.ReadLong(points), stream.ReadLong(curves), stream.ReadLong(surfaces); }
};

// Reads the items in the order of WriteOutput. The 2 is the power of length: a scale factor of 10
// turns a squared distance of 9 into 900, while the distance bound is read with 1.
VekPtSurSolution ReadSolution(VekOzmStream& stream, const VekSurface* surface, ScaleManager* scale) {
  VekPtSurSolution solution;
  ScaleManager::ReadSurParam(scale, stream, surface, solution.Param);
  ScaleManager::ReadDouble(scale, stream, 2, solution.SquareDistance);
  stream.ReadLong(solution.Signature);
  return solution;
}

}  // namespace

// The common name is given unless the name to be kept for replay is exactly the precise one. The
// static string keeps the returned address valid after the call.
const VekString* VekPtSur::GetOperatorId() {
  static const VekString id("VekPtSur_ProjInclDist");
  const char* kept = VekOzmReplayRecord::GetKeepName();
  if (!kept || std::strcmp(kept, preciseId_->ConvertToChar()) != 0) return &id;
  VekOzmOutput::GetOut() << "VekPtSur::GetOperatorId precise =" << preciseId_->ConvertToChar() << "\n";
  return preciseId_;
}

// The version told here has to agree with what the readers below expect: solvers that tell
// versions in their own stream use another numbering than the rest.
VekExtOzmReplay* VekPtSur::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, tellsVersions_ ? kPtSurRecordVersion : short{kNewest});
}

// --- Inputs

void VekPtSur::Dump(VekOzmOutput& out) {
  if (!GetFactory() || !surface_) return VekOzmnull();
  VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, configuration_.Get());
  out << "Surface: " << VekGeoOpDebug::StringForID(surface_) << "\n";
  out << "  limits: " << VekGeoOpDebug::StringFromSurLimits(limits_) << "\n";
  out << "Point: " << VekGeoOpDebug::StringFromVector(point_) << "\n";
  if (BestSolution) out << "BestSolution is on \n";
  if (distanceBoundMode_) out << "DistanceBoundMode is on, MaxDistanceBound=" << maxDistanceBound_ << "\n";
  if (InteriorSol) out << "InteriorSol is on\n";
  if (FastMode) out << "FastMode is on\n";
  if (initMode_) out << "InitMode is on, Init=(" << init_.GetParamU() << ", " << init_.GetParamV() << ")\n";
  out << (ProjMode ? "ProjMode is on\n" : "ProjMode is off\n");
  // The text is written at each dump, the drawing only at the first, so that repeated dumps do not
  // fill the model with copies.
  if (isDrawn_) return;
  VekGeoOpDebug::DrawPoint(GetFactory(), point_);
  VekGeoOpDebug::DrawSurfaceLimits(surface_, limits_);
  isDrawn_ = true;
}

// The order is a contract with ReadCommonInput and ReadInput, which take the items back one by
// one. A value that depends on a flag follows the flag and is written only when it is on, so a
// change here needs the same change there.
void VekPtSur::WriteInput(VekOzmStream& stream, bool tellsVersions) {
  short level, version;
  GetStreamVersions(level, version);
  if (tellsVersions) stream.WriteShort(level), stream.WriteShort(version);
  VekGeometry* surface = const_cast<VekSurface*>(surface_);
  stream.WriteGeometryZ9(&surface, 1, "InputGeometry");
  stream.WritePoint(point_);
  // The record always has a configuration, also when the run followed the oldest rules without one.
  VekSoftwareConfiguration* made = configuration_.Get() ? nullptr : VekCreateSoftwareConfiguration();
  VekSetOzmLevel(made, 0);
  VekExtOzmReplay::StreamConfig(made ? made : configuration_.Get(), stream);
  // A configuration made just for the record is released once it has been streamed. The operator's
  // own configuration is not touched.
  VekSoftwareConfigurationRelease(made, this);
  stream.WriteSurLimits(limits_, surface_);
  stream.WriteBoolean(BestSolution);
  stream.WriteBoolean(distanceBoundMode_);
  if (distanceBoundMode_) stream.WriteDouble(maxDistanceBound_);
  stream.WriteBoolean(InteriorSol);
  stream.WriteBoolean(FastMode);
  stream.WriteBoolean(initMode_);
  if (initMode_) stream.WriteSurParam(init_, surface_);
  stream.WriteBoolean(isAnInteriorSolution_);
  stream.WriteBoolean(ProjMode);
  stream.WriteBoolean(boxMode_);
  if (boxMode_) stream.WriteBox(box_);
}

// Reads the part of the input that comes before the options: surface, point, configuration and
// mode. The output is reset first, so when the geometry is absent or is not a surface it keeps its
// default state, and the stream is left just behind the geometry.
void VekPtSur::ReadCommonInput(VekOzmStream& stream, int version, CommonInput& out) {
  out = CommonInput();
  VekGeometry* geometry = nullptr;
  stream.ReadGeometryZ9(&geometry, 1, "InputGeometry");
  VekGeoFactory* factory = geometry ? geometry->GetFactory() : nullptr;
  if (!factory || !geometry->IsATypeOf(VekSurface::kType)) return VekOzmnull();
  auto* scale = new ScaleManager(factory);
  ScaleManager::ApplyScaleAndCheck(scale, VekUnicodeString("VekPtSur"));
  out.Scale = ScaleManager::KeepForReplay(scale, factory);
  out.Factory = factory;
  // The surface is taken in its scaled form, and the point after it is read with the same scale.
  // Mixing the two would put the point at a wrong distance.
  out.Surface = VekReadAs<VekSurface>(ScaleManager::GetScaledObject(out.Scale, geometry));
  ScaleManager::ReadPoint(out.Scale, stream, out.Point);
  if (version >= kHasConfiguration) {
    VekExtOzmReplay::UnStreamConfig(stream, out.Configuration);
    // The record may hold no configuration even in a version that has a place for one. A new one
    // then stands in, the stream is given it to keep, and the flag lets the caller tell the two
    // cases apart.
    if (!out.Configuration) {
      out.HasOwnConfiguration = false;
      out.Configuration = VekCreateSoftwareConfiguration();
      stream.KeepConfiguration(out.Configuration);
    }
  }
  // A record without this item has something else at this position, so reading it regardless would
  // shift all that follows.
  if (version >= kPtSurHasMode) stream.ReadLong(out.Mode);
}

// Takes up the stream where the common part ends. The surface must be set before, because limits
// and parameters are read with its help.
void VekPtSur::ReadInput(VekOzmStream& stream, int /*version*/, ScaleManager* scale) {
  if (!surface_) return VekOzmnull();
  if (!scale) scale = ScaleManager::GetScaleManager(this);
  basicSurface_ = surface_->GetBasicSurface();
  const VekSurLimits limits = ScaleManager::ReadSurLimits(scale, stream, surface_);
  SetLimits(limits);
  BestSolution = stream.Read<bool>();
  distanceBoundMode_ = stream.Read<bool>();
  // The bound is a plain length, hence the power 1. With the mode off nothing was written, and the
  // member keeps its value.
  if (distanceBoundMode_) ScaleManager::ReadDouble(scale, stream, 1, maxDistanceBound_);
  InteriorSol = stream.Read<bool>();
  FastMode = stream.Read<bool>();
  initMode_ = stream.Read<bool>();
  if (initMode_) ScaleManager::ReadSurParam(scale, stream, surface_, init_);
  isAnInteriorSolution_ = stream.Read<bool>();
  ProjMode = stream.Read<bool>();
  boxMode_ = stream.Read<bool>();
  if (boxMode_) ScaleManager::ReadBox(scale, stream, box_);
}

// --- Results

void VekPtSur::WriteOutput(VekOzmStream& stream, bool tellsVersions) {
  short level, version;
  GetStreamVersions(level, version);
  // Only the version goes ahead of the results, whereas WriteInput puts the level before it as
  // well.
  if (tellsVersions) stream.WriteShort(version);
  stream.WriteLong(nbPoints_);
  stream.WriteLong(GetNumberOfCurves());
  stream.WriteLong(GetNumberOfSurfaces());
  for (int i = 0; i < nbPoints_; ++i) {
    stream.WriteSurParam(solutions_[i].Param, surface_);
    stream.WriteDouble(solutions_[i].SquareDistance);
    stream.WriteLong(solutions_[i].Signature);
  }
  // Stands at the very end, so that readers of a version without it can stop after the solutions.
  stream.WriteBoolean(isAnInteriorSolution_);
}

void VekPtSur::DumpOutput(VekOzmOutput& out) {
  out << "NbPoints   = " << nbPoints_ << "\n";
  BeginningPoint();
  // Sorted before printing, so the numbers below follow the sorted order and not the order in
  // which the places were found.
  SortSolutions();
  for (int i = 0; i < nbPoints_; ++i) {
    const VekPtSurSolution& solution = solutions_[i];
    const VekPointOnSurface* point = VekGeoOpDebug::DrawPointOnSurface(surface_, solution.Param);
    out << "-----------------------\n dump of point no " << i << "\n";
    if (point) VekOzmDebug::Dump(point, out);
    out << "Distance = " << std::sqrt(solution.SquareDistance) << "\nSignature = " << solution.Signature << "\n\n";
  }
  out << "NbCurves   = " << GetNumberOfCurves() << "\nNbSurfaces = " << GetNumberOfSurfaces() << "\n";
}

// A record that tells its own version has it in front of the counts. It must be taken off the
// stream first, and it replaces the version passed in.
void VekPtSur::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  DumpOutput(stream, out, tellsVersions_ ? VekReadPtSurVersion(stream, version) : version, nullptr);
}

void VekPtSur::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version, ScaleManager* scale) {
  if (!scale) scale = ScaleManager::GetScaleManager(this);
  out << "Version de la stream : " << version << "\n\n";
  if (version < kHasConfiguration)
    out << "WARNING : Software configuration non prise en compte par cette version de stream ! \n\n";
  const Counts counts(stream);
  out << "NbPoints   = " << counts.points << "\n";
  for (int i = 0; i < counts.points; ++i) {
    const VekPtSurSolution solution = ReadSolution(stream, surface_, scale);
    out << "PointOnSurface(" << solution.Param.GetParamU() << " ; " << solution.Param.GetParamV()
        << ")\nDistance = " << std::sqrt(solution.SquareDistance) << "\nSignature = " << solution.Signature << "\n\n";
  }
  out << "NbCurves   = " << counts.curves << "\nNbSurfaces = " << counts.surfaces << "\n";
  // A record of version 3 ends with its last solution, so there is no flag to read.
  if (version < kHasInteriorFlag) return;
  const bool isInterior = stream.Read<bool>();
  if (InteriorSol) out << "_IsAnInteriorSolution   = " << isInterior << "\n";
}

// Finding nothing is an error only when the nearest place was asked for without any option that
// can rule it out. With a bound of 5 and a surface 8 away, an empty result is right.
VekOzmOperator::VekCheckDiagnostic VekPtSur::CheckOutput(VekOzmOutput&) {
  const bool hasOtherOptions = distanceBoundMode_ || ProjMode || initMode_ || FastMode || InteriorSol;
  const bool isEmpty = nbPoints_ == 0 && curves_.empty() && surfaces_.empty();
  return BestSolution && !hasOtherOptions && isEmpty ? VekCheckError : VekCheckOK;
}

uchar VekPtSur::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  return ValidateOutput(stream, out, tellsVersions_ ? VekReadPtSurVersion(stream, version) : version, nullptr);
}

// Compares the counts, then looks for each recorded solution among the present ones, and last
// compares the interior flag. Curves and surfaces are compared by number alone.
bool VekPtSur::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version, ScaleManager* scale) {
  if (!scale) scale = ScaleManager::GetScaleManager(this);
  const Counts counts(stream);
  if (counts.points != nbPoints_) {
    out << "Number of points KO, " << nbPoints_ << " found, " << counts.points << " expected\n";
    return false;
  }
  if (counts.curves != GetNumberOfCurves() || counts.surfaces != GetNumberOfSurfaces()) return false;
  if (VekReportIf(!GetFactory())) return false;
  const double resolution = GetFactory()->GetResolution();
  // Between places that are equally near, rounding decides.
  const auto isAsNear = [&](const VekPtSurSolution& recorded, const VekPtSurSolution& present) {
    // The distance is measured anew on the surface, so a present solution at quite different
    // parameters passes if it is as near as the recorded one. That holds only where one best place
    // was asked for.
    const double distance = surface_->EvalPoint(present.Param).DistanceTo(point_);
    return BestSolution && std::fabs(distance - std::sqrt(recorded.SquareDistance)) <= resolution;
  };
  const auto isSame = [&](const VekPtSurSolution& recorded, const VekPtSurSolution& present) {
    // The slack grows with the squared distance. The added square of the scale keeps it above zero
    // when the point lies on the surface and the recorded distance is 0.
    const double same = (recorded.SquareDistance + tolerance_->SquareScale()) * tolerance_->RelativeEpsilon() * 100;
    return std::fabs(present.SquareDistance - recorded.SquareDistance) < same &&
           present.Signature == recorded.Signature &&
           (isAsNear(recorded, present) ||
            VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), recorded.Param, present.Param, surface_,
                                         resolution));
  };
  for (int i = 0; i < counts.points; ++i) {  // in any order
    const VekPtSurSolution recorded = ReadSolution(stream, surface_, scale);
    int k = 0;
    while (k < nbPoints_ && !isSame(recorded, solutions_[k])) ++k;
    if (k < nbPoints_) continue;
    out << "Output stored point number " << i << " is not found.\n";
    return false;
  }
  if (version < kHasInteriorFlag) return true;
  const bool isInterior = stream.Read<bool>();
  // The flag is read in any case but compared only when interior solutions were asked for.
  return !InteriorSol || isInterior == isAnInteriorSolution_;
}
