// The dumps of recognizers, and their record.

#include <algorithm>
#include <cmath>
#include <cstring>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekString.h"
#include "VekSurface.h"
#include "VekSurfaceRecognizer_State.h"
#include "VekTimerOf.h"
#include "pelmora/analysis/VekCheckCurve.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

namespace {

// A recognizer is recorded under its own name or under that of the shape it looks for, whichever the developer has
// named. A tool decides the shape before the mode does.
struct Name {
  // The rows for modes have the tool 0, and those for tools have the mode -1, because the mode
  // plays no part in finding them.
  int mode, tool;
  VekString id;
};
// The result points into a static table, so GetOperatorId may hand out the address of the id in
// it. It is null if neither the tool nor the mode has a row.
const Name* FindName(int mode, int tool) {
  static const Name names[] = {{VekRecognitionRequest::kCanonic, 0, "VekCanonicGeoRecognizer"},
                               {VekRecognitionRequest::kFillet, 0, "VekFilletGeoRecognizer"},
                               {VekRecognitionRequest::kChamfer, 0, "VekChamferGeoRecognizer"},
                               {VekRecognitionRequest::kDraft, 0, "VekDraftGeoRecognizer"},
                               {VekRecognitionRequest::kCircularSweep, 0, "VekCircularSweepGeoRecognizer"},
                               {-1, VekSurfRecoExtractFromRadiusAndPCurve, "VekSurRecExtractFromRadiusAndPCurve"},
                               {-1, VekSurfRecoExtractForOffset, "VekSurRecExtractForOffset"},
                               {-1, VekSurfRecoPredictAnOffsetPoint, "VekSurRecPredictAnOffsetPoint"},
                               {-1, VekSurfRecoPredictOffsetPoints, "VekSurRecPredictOffsetPoints"},
                               {-1, VekSurfRecoExtractFromRadius, "VekSurRecExtractFromRadius"},
                               {-1, VekSurfRecoRadiusLawAnchors, "VekSurRecRadiusLawAnchors"}};
  for (const Name& name : names)
    if (tool != 0 ? name.tool == tool : name.mode == mode) return &name;
  return nullptr;
}

// Settings as rows of numbers, so that writing and reading cannot differ.
template <class Stream>
void Transfer(VekRecognitionRequest& r, const Stream& stream) {
  // The order of these rows is the layout of the record. A row that is moved, added or removed
  // changes what the numbers of an existing record are read as, although writing and reading still
  // match each other. The request is not const because the same code fills it when the stream is a
  // Reader.
  for (int* value : {&r.mode, &r.canonicType, &r.acceptsG2, &r.acceptsAsymmetry, &r.hasPulling, &r.chamferType,
                     &r.hasChamferTool, &r.wantsAllChamfers, &r.usesPoints})
    stream(value, 1);
  for (double* value : {&r.filletQuality, &r.validRatio, &r.margin, &r.maxAsymmetry}) stream(value, 1);
  for (double* pair : {r.filletRadius, r.sweepRadius, r.draft, r.chamferValues, r.healed}) stream(pair, 2);
  // All four values are recorded, although Scale treats just the first two as lengths.
  stream(r.chamfer, 4);
  for (int i = 0; i < 3; ++i) stream(&r.pulling[i], 1);
}

template <class Stream>
void Transfer(VekRecognizerService& s, const Stream& stream) {
  // Follows the settings of the request in the record, and its order is bound in the same way. The
  // direction, type and border are stored even if no tool is set.
  for (int* value : {&s.tool, &s.direction, &s.type, &s.border}) stream(value, 1);
  for (double* value : {&s.value, &s.precision, &s.start}) stream(value, 1);
  for (double* pair : {s.radii, s.range}) stream(pair, 2);
}

// Has the same call operators as Reader, so that Transfer compiles for both; the type of the
// pointer picks whole or real numbers. The operators are const because Transfer takes its stream
// by const reference.
struct Writer {
  VekOzmStream& stream;
  void operator()(int* values, int count) const { stream.WriteLong(values, count); }
  void operator()(double* values, int count) const { stream.WriteDouble(values, count); }
};

// Settings that are lengths, onto the scale of a replay.
void Scale(VekRecognitionRequest& r, const ScaleManager& scale) {
  // Of the pair `healed` the first value alone is a length here. The ratio, the margin, the draft
  // and the pulling direction keep their recorded values.
  for (double* const length : {&r.filletQuality, &r.maxAsymmetry, &r.healed[0]}) scale.ScaleDouble(*length);
  for (double* const pair : {r.filletRadius, r.sweepRadius, r.chamfer}) scale.ScaleDoubleArray(pair, 2);
  // A chamfer with an angle has its length first and the angle second, and the angle must not
  // change with the scale; otherwise both values are lengths.
  scale.ScaleDoubleArray(r.chamferValues, VekIsChamferWithAngle(r.chamferType) ? 1 : 2);
}

// Scales every real number that Transfer moves for the service, so a new one that is not a length
// has to stay out of these lists.
void Scale(VekRecognizerService& s, const ScaleManager& scale) {
  for (double* const length : {&s.value, &s.precision, &s.start}) scale.ScaleDouble(*length);
  for (double* const pair : {s.radii, s.range}) scale.ScaleDoubleArray(pair, 2);
}

// Overwrites the settings in place, in the order in which Writer has put them.
struct Reader {
  VekOzmStream& stream;
  void operator()(int* values, int count) const { stream.ReadLong(values, count); }
  void operator()(double* values, int count) const { stream.ReadDouble(values, count); }
};

}  // namespace

// Chooses the name to record under from the name that is to be kept. With a tool set, the common
// name for tools is tried first, then the row of that tool; without one, the row of the mode. If
// the fillet name is kept, a request for a fillet without a tool goes by it, whereas with a tool
// it goes by the general name, as it does if no name is kept at all. The ids are static, so the
// pointer stays valid.
const VekString* VekSurfaceRecognizer::GetOperatorId() {
  static const VekString id("VekSurfaceRecognizer"), anyTool("VekSurRecAdvServices");
  const char* const kept = VekOzmReplayRecord::GetKeepName();
  const Name* const name = FindName(state_->request.mode, state_->service.tool);
  if (kept && state_->service.tool != 0 && anyTool == VekString(kept)) return &anyTool;
  return kept && name && name->id == VekString(kept) ? &name->id : &id;
}

VekGeoOpTimer* VekSurfaceRecognizer::GetTimer() { return VekTimerOf<"VekSurfaceRecognizer">(); }

VekSoftwareConfiguration* VekSurfaceRecognizer::GetSoftwareConfiguration() const { return state_->configuration.Get(); }

VekExtOzmReplay* VekSurfaceRecognizer::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, 1);
}

VekOzmOperator::VekCheckDiagnostic VekSurfaceRecognizer::CheckInput(VekOzmOutput&) { return VekCheckOK; }

// Reads the type and tag of the surface directly, so the face must have one by then.
void VekSurfaceRecognizer::Dump(VekOzmOutput& out) {
  const VekRecognizedFace& face = state_->face;
  VekGeoOperator::Dump(out);
  state_->TellMode(out);
  out << "Linear Tolerance = " << face.tolerance << "\nAngular Tolerance = " << face.angularTolerance
      << "\nSurface = " << face.surface->IsA() << "_" << face.surface->GetPersistentTag() << "\nSurface Limits : ["
      << face.GetLow(0) << "; " << face.GetHigh(0) << "] x [" << face.GetLow(1) << "; " << face.GetHigh(1)
      << "]\nNb Crv in External Loop : " << static_cast<int>(face.borders.size())
      << "\nNb Traces On Supports : " << static_cast<int>(face.traces.size()) << "\n";
}

// Writes the configuration, counts, geometry, limits, tolerances and settings, in that order. Read
// takes them back in the same order, so a change to one needs the same change to the other.
void VekSurfaceRecognizer::WriteInput(VekOzmStream& stream) {
  State& state = *state_;
  const VekRecognizedFace& face = state.face;
  VekExtOzmReplay::StreamConfig(state.configuration.Get(), stream);
  // The list holds the surface, then the borders, the traces and the edges. Read tells them apart
  // by their place in it alone. The casts are there because the list takes pointers to geometry
  // that is not const.
  std::vector<VekGeometry*> geometry{const_cast<VekSurface*>(face.surface)};
  for (const auto* borders : {&face.borders, &face.traces})
    for (const VekRecognizedFace::Border& border : *borders) geometry.push_back(const_cast<VekPCurve*>(border.curve));
  for (VekEdgeCurve* edge : face.edges) geometry.push_back(edge);
  // The first three numbers split up the geometry. The last two are the sampling of the face,
  // which travels with them.
  const int counts[] = {static_cast<int>(face.borders.size()), static_cast<int>(face.traces.size()),
                        static_cast<int>(face.edges.size()), face.marching, face.transverse};
  stream.WriteLong(counts, 5, "Counts");
  stream.WriteGeometryZ9(geometry.data(), static_cast<int>(geometry.size()), "InputGeometry");
  stream.WriteSurLimits(face.limits, face.surface, "Limits");
  // The limits follow in the order of the curves in the list, each with the curve it belongs to.
  for (const auto* borders : {&face.borders, &face.traces})
    for (const VekRecognizedFace::Border& border : *borders) stream.WriteCrvLimits(border.limits, border.curve);
  const double tolerances[] = {face.tolerance, face.angularTolerance};
  stream.WriteDouble(tolerances, 2, "Tolerances");
  Transfer(state.request, Writer{stream});
  Transfer(state.service, Writer{stream});
}

// Rebuilds a recognizer from what WriteInput has put down. The result is null if a piece of
// geometry is absent or of the wrong type, or if the border of the service is not below the number
// of borders.
VekSurfaceRecognizer* VekSurfaceRecognizer::Read(VekOzmStream& stream) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  int counts[5];
  stream.ReadLong(counts, 5, "Counts");
  // The counts have to be read first, since they tell how many pieces of geometry to expect: one
  // surface and the three groups. Counts of 4, 2 and 1 make 8.
  VekScaledInput input(stream, "InputGeometry", "VekSurfaceRecognizer", 1 + counts[0] + counts[1] + counts[2]);
  // May be null, and then lengths are taken as they were recorded.
  ScaleManager* const scale = input.scale.get();
  const std::vector<VekGeometry*>& geometry = input.all;
  VekRecognizedFace face;
  for (size_t i = 0; i < geometry.size(); ++i) {
    // The surface gets -1, so that the curves count from 0. With counts of 4, 2 and 1, the ranks 0
    // to 3 are borders, 4 and 5 traces, and 6 is the edge.
    const int rank = static_cast<int>(i) - 1;
    const unsigned kind = rank < 0                       ? VekSurface::kType
                          : rank < counts[0] + counts[1] ? VekPCurve::kType
                                                         : VekEdgeCurve::kType;
    // The type is tested before the piece is read as a surface, a curve or an edge below.
    if (VekReportIf(!geometry[i] || !geometry[i]->IsATypeOf(kind))) return nullptr;
    if (rank < 0)
      face.surface = VekReadAs<VekSurface>(geometry[i]);
    else if (rank >= counts[0] + counts[1])
      face.edges.push_back(VekReadAs<VekEdgeCurve>(geometry[i]));
    else
      (rank < counts[0] ? face.borders : face.traces).push_back({VekReadAs<VekPCurve>(geometry[i]), {}});
  }
  face.factory = input.factory;
  face.marching = counts[3], face.transverse = counts[4];
  // The limits can be read only now, because reading them needs the surface and the curves they
  // lie on.
  ScaleManager::ReadSurLimits(scale, stream, face.surface, face.limits, nullptr, "Limits");
  for (auto* borders : {&face.borders, &face.traces})
    for (VekRecognizedFace::Border& border : *borders)
      ScaleManager::ReadCrvLimits(scale, stream, border.curve, border.limits);
  double tolerances[2];
  stream.ReadDouble(tolerances, 2, "Tolerances");
  // The linear tolerance is a length and follows the scale; the angular one does not.
  if (scale) scale->ScaleDouble(tolerances[0]);
  face.tolerance = tolerances[0], face.angularTolerance = tolerances[1];
  // The recognizer is made before the settings are read, since Transfer writes them straight into
  // its state.
  auto op = std::make_unique<VekSurfaceRecognizer>(configuration, face);
  Transfer(op->state_->request, Reader{stream});
  Transfer(op->state_->service, Reader{stream});
  if (VekReportIf(op->state_->service.border >= counts[0])) return nullptr;
  // Runs after both transfers, because Scale looks at the type of the chamfer to tell lengths from
  // angles.
  if (scale) Scale(op->state_->request, *scale), Scale(op->state_->service, *scale);
  return input.HandOver(std::move(op));
}

// Each name has a loader of its own. For one of them it differs from the name in the record.
#define VEK_LOADER(id, name)                                                                    \
  extern "C" PELMORA_EXPORT VekOzmOperator* VekLoad##name(VekOzmStream& stream, short, short) { \
    return VekSurfaceRecognizer::Read(stream);                                                  \
  }                                                                                             \
  static const VekReplayLoader loaderOf##name(#id, &VekLoad##name);
// The loaders share one Read, since the mode and the tool come from the record and not from its
// name. A name that GetOperatorId can return needs a line here to be read back. The last two names
// are not among those it returns, so they serve for reading alone.
VEK_LOADER(VekSurfaceRecognizer, VekSurfaceRecognizer)
VEK_LOADER(VekCanonicGeoRecognizer, VekCanonicGeoRecognizer)
VEK_LOADER(VekFilletGeoRecognizer, VekFilletGeoRecognizer)
VEK_LOADER(VekChamferGeoRecognizer, VekChamferGeoRecognizer)
VEK_LOADER(VekDraftGeoRecognizer, VekDraftGeoRecognizer)
VEK_LOADER(VekCircularSweepGeoRecognizer, VekCircularSweepRecognizer)
VEK_LOADER(VekSurRecExtractFromRadiusAndPCurve, VekSurRecExtractFromRadiusAndPCurve)
VEK_LOADER(VekSurRecExtractForOffset, VekSurRecExtractForOffset)
VEK_LOADER(VekSurRecPredictAnOffsetPoint, VekSurRecPredictAnOffsetPoint)
VEK_LOADER(VekSurRecPredictOffsetPoints, VekSurRecPredictOffsetPoints)
VEK_LOADER(VekSurRecExtractFromRadius, VekSurRecExtractFromRadius)
VEK_LOADER(VekSurRecRadiusLawAnchors, VekSurRecRadiusLawAnchors)
VEK_LOADER(VekSurRecAdvServices, VekSurRecAdvServices)
VEK_LOADER(VekSurRecExtractFromCircleRadius, VekSurRecExtractFromCircleRadius)
VEK_LOADER(VekSurRecExtractFromSphRadius, VekSurRecExtractFromSphRadius)
#undef VEK_LOADER

// --- Results

namespace {

using Numbers = VekRecognizedShape::Numbers;

// The counterpart of WriteOutput: three lists, each with its count before its values. Lengths are
// put onto the scale of the replay, if there is one, so that they can be compared with present
// results; whole numbers and angles stay as they are.
Numbers ReadNumbers(VekOzmStream& stream, const ScaleManager* scale) {
  Numbers numbers;
  numbers.ints.resize(stream.ReadCount());
  stream.ReadLong(numbers.ints.data(), static_cast<int>(numbers.ints.size()));
  for (std::vector<double>* values : {&numbers.lengths, &numbers.angles}) {
    values->resize(stream.ReadCount());
    stream.ReadDouble(values->data(), static_cast<int>(values->size()));
  }
  if (scale) scale->ScaleDoubleArray(numbers.lengths.data(), static_cast<int>(numbers.lengths.size()));
  return numbers;
}

}  // namespace

// Writes each count ahead of its values, because ReadNumbers sizes its lists by it. The order is
// whole numbers, lengths, angles.
void VekSurfaceRecognizer::WriteOutput(VekOzmStream& stream) {
  const Numbers numbers = state_->GetNumbers();
  stream.WriteLong(static_cast<int>(numbers.ints.size()));
  stream.WriteLong(numbers.ints.data(), static_cast<int>(numbers.ints.size()));
  for (const std::vector<double>* values : {&numbers.lengths, &numbers.angles}) {
    stream.WriteLong(static_cast<int>(values->size()));
    stream.WriteDouble(values->data(), static_cast<int>(values->size()));
  }
}

// The same numbers mean different things for a tool and for a recognized shape, so the question
// decides how they are told.
static void Tell(VekOzmOutput& out, const VekRecognizerService& question, const Numbers& numbers) {
  if (question.tool != 0)
    VekTellRecognizerService(out, question, numbers);
  else
    VekTellRecognizedShape(out, numbers);
}

void VekSurfaceRecognizer::DumpOutput(VekOzmOutput& out) { Tell(out, state_->service, state_->GetNumbers()); }

// Tells the result from the record instead of the present one, but reads it in the light of the
// present service.
void VekSurfaceRecognizer::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  Tell(out, state_->service, ReadNumbers(stream, ScaleManager::GetScaleManager(this)));
}

// Checks the centre curves of a circular sweep, in each direction in which one was found; other
// shapes come out as OK. Gives back the worst finding of both directions.
VekOzmOperator::VekCheckDiagnostic VekSurfaceRecognizer::CheckOutput(VekOzmOutput& out) {
  VekCheckDiagnostic worst = VekCheckOK;
  // 1 stands for U and 2 for V, as in Dir.
  for (const int direction : {1, 2}) {
    if (!state_->GetWay(CircularSweep, direction)) continue;
    const char* const where = direction == 1 ? "U-parameter direction.\n" : "V-parameter direction.\n";
    const VekCurve* const curve = GetCircularSweepCentreCurve(static_cast<Dir>(direction));
    // A sweep without a centre curve is an error in itself, and there is nothing to run the check
    // on.
    if (!curve) {
      VekOzmOutput::GetOut() << " ** Error: There is no centre curve in the " << where;
      worst = VekCheckError;
      continue;
    }
    out << " ** Testing the validity of " << curve->IsA() << "_" << curve->GetPersistentTag() << "\n";
    const std::unique_ptr<VekCheckCurve> check(VekCreateCheckCurve(GetFactory(), GetSoftwareConfiguration(), curve));
    check->SetAdvancedMode();
    check->SetOutput(out);
    check->Run();
    if (check->GetNumberOfErrors() > 0) {
      out << " ** Errors detected in the centre curve in the " << where;
      worst = VekCheckError;
    } else if (check->GetNumberOfWarnings() > 0) {
      out << " ** Warnings detected in the centre curve in the " << where;
      // A warning in V must not hide an error found in U. This relies on the diagnostics being
      // ordered by severity.
      worst = std::max(worst, VekCheckWarning);
    }
  }
  return worst;
}

// Compares the present result with the recorded one and returns 1 if they agree, or 0 after
// telling both.
uchar VekSurfaceRecognizer::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  // In a replay with a scale, a closed configuration ends the validation here as agreed, before
  // the recorded numbers are read.
  if (scale && ScaleManager::IsClosedConfig(state_->configuration.Get(), out)) return 1;
  const Numbers recorded = ReadNumbers(stream, scale), present = state_->GetNumbers();
  // The sizes are compared first, since the loop indexes both lists by the size of one. The
  // negated comparison makes a value that is not a number disagree, even with another such value.
  const auto agree = [](const std::vector<double>& a, const std::vector<double>& b, double tolerance) {
    if (a.size() != b.size()) return false;
    for (size_t i = 0; i < a.size(); ++i)
      if (!(std::fabs(a[i] - b[i]) <= tolerance)) return false;
    return true;
  };
  // Whole numbers must match exactly, and the others within the tolerances of the face. With a
  // linear tolerance of 0.001, a recorded 5 agrees with 5.0008 but not with 5.002.
  if (recorded.ints == present.ints && agree(recorded.lengths, present.lengths, state_->face.tolerance) &&
      agree(recorded.angles, present.angles, state_->face.angularTolerance))
    return 1;
  out << "ERROR : got\n";
  Tell(out, state_->service, present);
  out << "while the recorded result is\n";
  Tell(out, state_->service, recorded);
  return 0;
}
