// The patches that a p-curve crosses, the dumps of the search, and its record.

#include "VekPCrvPatchAnalysisCx2.h"

#include <algorithm>

#include "VekDebugTrace.h"
#include "VekExtOzmReplay.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"

using ScaleManager = VekGeoQBRScaleManager;

VekPCrvPatchAnalysis::~VekPCrvPatchAnalysis() = default;

VekPCrvPatchAnalysisCx2::VekPCrvPatchAnalysisCx2(VekSoftwareConfiguration* configuration, const VekPCurve& pcurve,
                                                 const VekCrvLimits& limits)
    : VekPCrvPatchAnalysis(pcurve.GetFactory()), pcurve_(pcurve), limits_(limits), configuration_(configuration) {}

// Cuts the limits at the patch borders, asks each piece for its patch at a point inside it, joins
// neighbouring pieces of one patch, and then gathers the passages patch by patch.
int VekPCrvPatchAnalysisCx2::RunOperator() {
  // A result once found is kept. patches_ is filled only at the very end, so a failed run leaves
  // it empty and the next call searches again.
  if (!patches_.empty()) return 0;
  if (VekReportIf(!VekIsGiven(&pcurve_))) return -1;
  VekRequireFinite(*this, "VekCrvLimits", limits_);
  const VekSurface& surface = *pcurve_.GetSurface();
  int nU, nV;
  surface.GetNumberOfPatches(nU, nV);
  // Becomes the low limit, the crossings and the high limit, in ascending order along the curve.
  // Limits 0 and 10 with crossings at 4 and 7 give the pieces 0 to 4, 4 to 7 and 7 to 10.
  // FindPatchCrossings has to add behind the low limit and not replace it.
  std::vector<double> cuts{limits_.GetLowParam()};
  // A surface of a single patch has no borders inside, so the whole range stays one piece.
  if (nU > 1 || nV > 1) pcurve_.FindPatchCrossings(limits_.GetLowParam(), limits_.GetHighParam(), cuts);
  cuts.push_back(limits_.GetHighParam());

  const double tolerance = surface.GetToleranceObject().Epsg();
  const VekSurLimits whole = surface.GetMaxLimits();
  std::vector<Patch> passages;  // one each, along the curve
  for (size_t i = 1; i < cuts.size(); ++i) {
    // Crossings at the very ends leave pieces of no length.
    if (cuts.size() > 2 && cuts[i] - cuts[i - 1] <= surface.GetToleranceObject().MinLength()) continue;
    VekSurParam place;
    // For a piece from 4 to 6 this tries 5, then 4.6, then 5.6. If none of them is clear of a
    // border, the last one is used.
    for (const double ratio : {0.5, 0.3, 0.8}) {  // a place where the curve only touches a border has no side
      pcurve_.GetSurParam(pcurve_.CreateParam(cuts[i - 1] + ratio * (cuts[i] - cuts[i - 1])), place);
      // Local parameters count from the low border of the patch, so a value near 0 means that the
      // point lies on that border, and the patch named there may be the neighbour.
      if (place.GetLocalU() > tolerance && place.GetLocalV() > tolerance) break;
    }
    // Tests the place that the loop above settled on. On failure patches_ is still empty, because
    // the passages so far are in a local list.
    if (!whole.IsContaining(place, tolerance)) {
      VekGetDebugTrace() << "VekPCrvPatchAnalysisCx2: ERROR: PCurve point was evaluated outside the underlying "
                            "surface's max limits. The issue is likely to be due to the input PCurve's "
                            "definition.\n";
      return -1;
    }
    // Where the curve touches a border and turns back, both pieces lie in one patch. Pieces 0 to 4
    // and 4 to 7 in the same patch become one passage 0 to 7. Each entry holds exactly one stretch
    // at this stage, hence the index 0.
    if (!passages.empty() && passages.back().iu == place.GetPatchU() && passages.back().iv == place.GetPatchV())
      passages.back().passages[0].SetHigh(pcurve_.CreateParam(cuts[i]));
    else
      passages.push_back({place.GetPatchU(),
                          place.GetPatchV(),
                          {VekCrvLimits(pcurve_.CreateParam(cuts[i - 1]), pcurve_.CreateParam(cuts[i]))}});
  }
  // Brings passages through the same patch next to each other for the loop below. The sort must be
  // stable, since that alone keeps them in their order along the curve.
  std::stable_sort(passages.begin(), passages.end(),
                   [](const Patch& a, const Patch& b) { return a.iu != b.iu ? a.iu < b.iu : a.iv < b.iv; });
  // Compares only with the last entry, which is enough after the sort. A curve through (0, 0), (0,
  // 1) and again (0, 0) gives (0, 0) with two passages and (0, 1) with one.
  for (const Patch& passage : passages)
    if (!patches_.empty() && patches_.back().iu == passage.iu && patches_.back().iv == passage.iv)
      patches_.back().passages.push_back(passage.passages[0]);
    else
      patches_.push_back(passage);
  return 0;
}

// Returns how many times the curve passes through the patch, which bounds the passage index of
// GetCurveLimits. An index out of range gives -1 and leaves iu and iv as they were.
int VekPCrvPatchAnalysisCx2::GetPatch(int i, int& iu, int& iv) const {
  if (i < 0 || i >= GetNumberOfPatches()) return -1;
  iu = patches_[i].iu, iv = patches_[i].iv;
  return static_cast<int>(patches_[i].passages.size());
}

int VekPCrvPatchAnalysisCx2::GetCurveLimits(int i, int passage, VekCrvLimits& limits) const {
  // After SkipCurveLimits every request fails here, although the stretches are still in patches_.
  // On failure limits stays unchanged.
  if (!recordsLimits_ || i < 0 || i >= GetNumberOfPatches() || passage < 0 ||
      passage >= static_cast<int>(patches_[i].passages.size()))
    return -1;
  limits = patches_[i].passages[passage];
  return 0;
}

const VekString* VekPCrvPatchAnalysisCx2::GetOperatorId() { return VekIdOf<"VekPCrvPatchAnalysis">(); }

void VekPCrvPatchAnalysisCx2::Dump(VekOzmOutput& out) {
  out << "PCurve: " << pcurve_.GetPersistentTag() << "\nCurve limits = [" << limits_.GetLowParam() << ", "
      << limits_.GetHighParam() << "]\n";
}

// Takes the list as an argument so that the result of this run and a recorded one are printed in
// the same form.
void VekPCrvPatchAnalysisCx2::Tell(VekOzmOutput& out, const std::vector<Patch>& patches) {
  out << "Number of supporting patches: " << static_cast<int>(patches.size()) << "\n";
  for (const Patch& patch : patches) {
    out << "Patch indices (u,v) = (" << patch.iu << ", " << patch.iv
        << ")\nPatch use count: " << static_cast<int>(patch.passages.size()) << "\n";
    for (const VekCrvLimits& passage : patch.passages)
      out << "Curve limits = [" << passage.GetLowParam() << ", " << passage.GetHighParam() << "]\n";
  }
}

void VekPCrvPatchAnalysisCx2::DumpOutput(VekOzmOutput& out) { Tell(out, patches_); }
void VekPCrvPatchAnalysisCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) { Tell(out, Read(stream)); }

// The configuration goes first here, then the curve, then the limits, and the loader below depends
// on that order.
void VekPCrvPatchAnalysisCx2::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  VekGeometry* pcurve = const_cast<VekPCurve*>(&pcurve_);
  stream.WriteGeometryZ9(&pcurve, 1);
  stream.WriteCrvLimits(limits_, &pcurve_);
}

// Read is the counterpart and must keep the same order: the number of patches, then for each one
// its number of passages, its two indices and its stretches.
void VekPCrvPatchAnalysisCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfPatches());
  for (const Patch& patch : patches_) {
    stream.WriteLong(static_cast<int>(patch.passages.size()));
    stream.WriteLong(patch.iu);
    stream.WriteLong(patch.iv);
    for (const VekCrvLimits& passage : patch.passages) stream.WriteCrvLimits(passage, &pcurve_);
  }
}

// Returns a new list and leaves patches_ alone, so a record can be shown or compared beside the
// present result.
std::vector<VekPCrvPatchAnalysisCx2::Patch> VekPCrvPatchAnalysisCx2::Read(VekOzmStream& stream) const {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  std::vector<Patch> patches(stream.ReadCount());
  for (Patch& patch : patches) {
    // The count precedes the indices in the stream, and the size must be set before the loop below
    // can fill the stretches.
    patch.passages.resize(stream.ReadCount());
    stream.ReadLong(patch.iu);
    stream.ReadLong(patch.iv);
    for (VekCrvLimits& passage : patch.passages) ScaleManager::ReadCrvLimits(scale, stream, &pcurve_, passage);
  }
  return patches;
}

uchar VekPCrvPatchAnalysisCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  const std::vector<Patch> recorded = Read(stream);
  if (recorded.size() != patches_.size()) {
    out << "Different number of surface patches\n";
    return 0;
  }
  const double tolerance = pcurve_.GetToleranceObject().Epsg();
  bool agrees = true;
  // Pairs the patches by position. That works because RunOperator sorts them, so equal results
  // have equal order.
  for (size_t i = 0; i < recorded.size(); ++i) {
    const Patch &before = recorded[i], &now = patches_[i];
    // With different numbers of passages the loop below would run past the shorter list, so this
    // patch is left here. The others are still compared, and each difference gets its line.
    if (before.iu != now.iu || before.iv != now.iv || before.passages.size() != now.passages.size()) {
      out << "Different patch or different patch counter\n";
      agrees = false;
      continue;
    }
    // Containment both ways means equal within the tolerance. A recorded stretch 0 to 4 contains a
    // present one 0 to 3, but not the reverse, so they differ.
    for (size_t j = 0; j < now.passages.size(); ++j)
      if (!before.passages[j].IsContaining(now.passages[j], tolerance) ||
          !now.passages[j].IsContaining(before.passages[j], tolerance)) {
        out << "Different curve limits on patch\n";
        agrees = false;
      }
  }
  return agrees;
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekPCrvPatchAnalysis(VekOzmStream& stream, short, short) {
  // Must be read before the geometry, as WriteInput wrote it.
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekScaledInput input(stream, "", "VekPCrvPatchAnalysis");
  // The curve is dereferenced below, so a missing one or one of another type has to end the
  // loading here.
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekPCurve::kType))) return nullptr;
  const auto* pcurve = VekReadAs<VekPCurve>(input.geometry);
  const VekCrvLimits limits = ScaleManager::ReadCrvLimits(input.scale.get(), stream, pcurve);
  return input.HandOver(
      std::unique_ptr<VekPCrvPatchAnalysis>(VekCreatePCrvPatchAnalysis(configuration, *pcurve, limits)));
}
static const VekReplayLoader loader("VekPCrvPatchAnalysis", &VekLoadVekPCrvPatchAnalysis, 1);

VekPCrvPatchAnalysis* VekCreatePCrvPatchAnalysis(VekSoftwareConfiguration* configuration, const VekPCurve& pcurve,
                                                 const VekCrvLimits& limits) {
  return new VekPCrvPatchAnalysisCx2(configuration, pcurve, limits);
}
