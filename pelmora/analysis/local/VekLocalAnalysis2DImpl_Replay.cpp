// The dumps of the local analysis of a surface, and its record.

#include <memory>

#include "VekAnalysisRecord.h"
#include "VekExtOzmReplay.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "pelmora/analysis/VekLocalAnalysis2DImpl.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

using Impl = VekLocalAnalysis2DImpl;
using ScaleManager = VekGeoQBRScaleManager;

// The pointers lead into v, so a list is good for as long as v lives. The same table is used to
// write and to read, which keeps names and values alike on both sides. The kDirections entry holds
// the directions alone; the curvatures found in the same step stand under kMinMax, and the
// regularity goes with the projection.
static std::vector<VekAnalysisQuantity> List(Impl::Values& v) {
  return {
      {Impl::kFirstForm,
       " Difference in First Fundamental Form",
       {{"FFX", &v.firstForm[0], 1}, {"FFY", &v.firstForm[1], 1}, {"FFZ", &v.firstForm[2], 1}}},
      {Impl::kSecondForm,
       " Difference in Second Fundamental Form",
       {{"SFX", &v.secondForm[0], 1}, {"SFY", &v.secondForm[1], 1}, {"SFZ", &v.secondForm[2], 1}},
       -1},
      {Impl::kGaussian, " Difference in Gaussian Curvature ", {{"GaussCrv", &v.gaussian, 1}}, -2},
      {Impl::kMean, " Difference in Mean Curvature ", {{"MeanCrv", &v.mean, 1}}, -1},
      {Impl::kMinMax,
       " Difference in MinMax Curvature ",
       {{"MinCrv", &v.minMax[0], 1}, {"MaxCrv", &v.minMax[1], 1}},
       -1},
      {Impl::kDirections,
       " Difference in MinMaxDir Curvature ",
       {{"MinCrvDir2D", v.directions2D[0], 2},
        {"MaxCrvDir2D", v.directions2D[1], 2},
        {"MinCrvDir3D", v.directions3D[0], 3},
        {"MaxCrvDir3D", v.directions3D[1], 3}}},
      {Impl::kAlongDirection, " Difference in Curvature Along Direction ", {{"CrvAlongDir", &v.alongDirection, 1}}, -1},
      {Impl::kProjection,
       " Difference in Vector Projection ",
       {{"ProjectedVec", v.projected, 2}, {"ProjDiag", &v.isRegular, 1}}}};
}

// The scale manager is looked up by the operator, so it is given up together with it.
Impl::~VekLocalAnalysis2DImpl() { ScaleManager::DeleteScaleManager(this); }

const VekString* Impl::GetOperatorId() { return VekIdOf<"VekLocalAnalysis2DImpl">(); }

// Works without a surface too: the type is then empty and the tag 0.
void Impl::Dump(VekOzmOutput& out) {
  out << " _Support  = " << (surface_ ? surface_->IsA() : "") << "_" << (surface_ ? surface_->GetPersistentTag() : 0)
      << "\n _SurPar  = (" << param_.GetParamU() << ", " << param_.GetParamV() << ")\n";
  static constexpr struct {
    unsigned quantity;
    const char* title;
  } kFlags[] = {{kFirstForm, " _SetFirstFund     = "},      {kSecondForm, " _SetSecondFund    = "},
                {kGaussian, " _SetGaussCrv      = "},       {kMean, " _SetMeanCrv       = "},
                {kMinMax, " _SetMinMaxCrv     = "},         {kDirections, " _SetMinMaxDirCrv  = "},
                {kAlongDirection, " _SetCrvAlongDir   = "}, {kProjection, " _SetProjVect      = "}};
  for (const auto& flag : kFlags) out << flag.title << (requested_ & flag.quantity ? "TRUE\n" : "FALSE\n");
  // The direction and the vector matter to their own requests alone, so they are shown just with
  // these.
  if (requested_ & kAlongDirection) out << "    _Direction     = (" << direction_[0] << ", " << direction_[1] << ")\n";
  if (requested_ & kProjection) out << "    _VecToProject  = " << vector_ << "\n";
}

void Impl::DumpOutput(VekOzmOutput& out) { VekAnalysisRecord::Tell(out, List(values_), requested_, " _"); }

void Impl::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // A separate Values takes the record, so the computed results in values_ stay untouched.
  Values recorded;
  VekAnalysisRecord::Read(stream, List(recorded), requested_, ScaleManager::GetScaleManager(this));
  VekAnalysisRecord::Tell(out, List(recorded), requested_, " ");
}

// No value is judged here; the answer is VekCheckOK even for a singular place.
VekOzmOperator::VekCheckDiagnostic Impl::CheckOutput(VekOzmOutput&) { return VekCheckOK; }

void Impl::WriteInput(VekOzmStream& stream) {
  VekGeometry* surface = const_cast<VekSurface*>(surface_);
  stream.WriteGeometryZ9(&surface, 1);
  stream.WriteSurParam(param_, surface_);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteLong(static_cast<int>(requested_));
  // Both are written whether or not they were requested. Read takes them unconditionally, so
  // leaving one out would shift whatever follows in the stream.
  stream.WriteVector2D(direction_);
  stream.WriteVector(vector_);
}

void Impl::WriteOutput(VekOzmStream& stream) { VekAnalysisRecord::Write(stream, List(values_), requested_); }

uchar Impl::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // When the operator has a scale manager and the configuration counts as closed, 1 is returned
  // with the record unread and nothing compared.
  if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  Values recorded;
  VekAnalysisRecord::Read(stream, List(recorded), requested_, ScaleManager::GetScaleManager(this));
  return VekAnalysisRecord::Compare(out, List(recorded), List(values_), requested_);
}

// Rebuilds the operator in the order WriteInput uses: surface, parameter, configuration, requested
// bits, direction, vector. The surface has to come first, since reading the parameter needs it.
Impl* Impl::Read(VekOzmStream& stream) {
  VekScaledInput input(stream, "", "VekLocalAnalysis2DImpl");
  // Without a surface null is returned before the parameter and the items after it are read.
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekSurface::kType))) return nullptr;
  const auto* surface = VekReadAs<VekSurface>(input.geometry);
  const VekSurParam param = ScaleManager::ReadSurParam(input.scale.get(), stream, surface);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  auto analysis = std::make_unique<Impl>(configuration, surface, param);
  const int requested = stream.Read<int>();
  // The bits are set without a run, so the results are still to be worked out when the operator is
  // handed over.
  analysis->requested_ = static_cast<unsigned>(requested);
  // Derivatives by lengths are the same at every scale, and so are these two, which are made of them.
  stream.ReadVector2D(analysis->direction_);
  stream.ReadVector(analysis->vector_);
  return input.HandOver(std::move(analysis));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekLocalAnalysis2DImpl(VekOzmStream& stream, short, short) {
  return Impl::Read(stream);
}
// The name is spelled as in GetOperatorId and Read; the three have to stay alike.
static const VekReplayLoader loader("VekLocalAnalysis2DImpl", &VekLoadVekLocalAnalysis2DImpl, 1);
