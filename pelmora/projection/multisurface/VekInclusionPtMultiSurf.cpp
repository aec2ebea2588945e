/*
 * Collects the places of a grid of surfaces that lie within a tolerance of a point, by running a
 * separate inclusion search on each cell and merging repeated answers. The rest serves recording
 * and replay: the input is written and later read back into a new operator, with its geometry
 * scaled where needed, and the solutions are written, printed, measured again or compared with
 * recorded ones. Writing and reading must keep the same order of items, and the solutions are
 * those of the last run.
 */
#include "pelmora/projection/VekInclusionPtMultiSurf.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMultiSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekInclusionPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasOrder = 2, kHasAllPlaces = 3, kNewest = 3 };

}  // namespace

VekInclusionPtMultiSurf::VekInclusionPtMultiSurf(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekMathPoint& point, VekMultiSurface* surfaces)
    : VekGeoOperator(factory), configuration_(configuration), point_(point), surfaces_(surfaces) {
  // The resolution of the factory is the tolerance unless another one is set afterwards.
  if (factory) tolerance_ = factory->GetResolution();
}

VekInclusionPtMultiSurf::~VekInclusionPtMultiSurf() = default;

// Both flags take effect only on a grid of a single cell, and the second one only together with
// the first.
void VekInclusionPtMultiSurf::SetPatchSearch(bool patchSearch, bool keepAllSolutions) {
  sorts_ = patchSearch, keepsAll_ = keepAllSolutions;
}

int VekInclusionPtMultiSurf::RunOperator() {
  // Results of an earlier run are dropped first, so even a run that ends early leaves no old
  // solutions behind.
  solutions_.clear();
  current_ = -1;
  if (VekReportIf(!GetFactory())) return 0;
  // Returns 1 although nothing can be found: only a missing factory counts as failure.
  if (!surfaces_) return 1;
  const int nU = surfaces_->GetNumberOfSurfacesU(), nV = surfaces_->GetNumberOfSurfacesV();
  const double resolution = GetFactory()->GetResolution();
  for (int iu = 0; iu < nU; ++iu)
    for (int iv = 0; iv < nV; ++iv) {
      VekSurLimits limits;
      const VekSurface* const surface = surfaces_->GetSurface(iu, iv, limits);
      // An empty cell is reported and passed over; the others are still searched.
      if (!surface) {
        VekOzmnull();
        continue;
      }
      // Created without running, because the limits of the cell have to be set first.
      const std::unique_ptr<VekInclusionPtSur> inclusion(
          VekCreateInclusion(GetFactory(), configuration_.Get(), point_, surface, tolerance_, 1, VekSkillUnrun));
      inclusion->SetLimits(limits);
      inclusion->Run();
      for (inclusion->BeginningPoint(); inclusion->NextPoint();) {
        const VekSurParam place = inclusion->GetSurParam();
        const Solution found{iu, iv, place.GetParamU(), place.GetParamV(), inclusion->GetDistance()};
        // Two answers are the same if they share the cell and both parameters agree within the
        // resolution: at 0.001, u of 0.5 and 0.5004 merge if v agrees too, and the first one
        // stays. A point on the border of two cells is kept once for each.
        const bool isKnown = std::any_of(solutions_.begin(), solutions_.end(), [&](const Solution& known) {
          return known.iu == iu && known.iv == iv && std::fabs(known.u - found.u) <= resolution &&
                 std::fabs(known.v - found.v) <= resolution;
        });
        if (!isKnown) solutions_.push_back(found);
      }
    }
  // Larger grids keep the order of the cells. For one cell, distances of 0.0004 and 0.0001 are
  // swapped, and only the latter remains unless all are to be kept. The stable sort leaves equally
  // near places in the order of the search.
  if (sorts_ && nU * nV == 1) {
    std::stable_sort(solutions_.begin(), solutions_.end(),
                     [](const Solution& a, const Solution& b) { return a.distance < b.distance; });
    if (!keepsAll_ && solutions_.size() > 1) solutions_.resize(1);
  }
  return 1;
}

void VekInclusionPtMultiSurf::GetSolution(int& iu, int& iv, double& u, double& v) const {
  // Unless the current position is on a solution, the arguments keep the values the caller gave
  // them.
  if (current_ < 0 || current_ >= GetNumberOfSolutions()) return;
  const Solution& solution = solutions_[current_];
  iu = solution.iu, iv = solution.iv, u = solution.u, v = solution.v;
}

// --- Record

const VekString* VekInclusionPtMultiSurf::GetOperatorId() { return VekIdOf<"VekInclusionPtMultiSurf">(); }
VekGeoOpTimer* VekInclusionPtMultiSurf::GetTimer() { return VekTimerOf<"VekInclusionPtMultiSurf">(); }

void VekInclusionPtMultiSurf::Dump(VekOzmOutput& out) {
  out << "VekInclusionPtMultiSurf Operator\n\nOzmLevel\t\t: "
      << GetOzmLevel(configuration_.Get(), "VekInclusionPtMultiSurf::Dump") << "\n\nInclusion Tolerance: " << tolerance_
      << "\n\nPoint to include: " << point_ << "\n";
  // The table below needs the counts of the grid, so the dump ends here without one.
  if (!surfaces_) {
    out << "ERROR: _MultiSurface is NULL\n";
    return;
  }
  const int nU = surfaces_->GetNumberOfSurfacesU(), nV = surfaces_->GetNumberOfSurfacesV();
  out << " MultiSurface : [" << nU << ", " << nV << "]\n\tU\\V";
  for (int iv = 0; iv < nV; ++iv) out << "\t\t\t" << iv;
  for (int iu = 0; iu < nU; ++iu) {
    out << "\n\t" << iu;
    for (int iv = 0; iv < nV; ++iv) {
      VekSurLimits limits;
      const VekSurface* const surface = surfaces_->GetSurface(iu, iv, limits);
      double low[2], high[2];
      limits.GetExtremities(low[0], low[1], high[0], high[1]);
      out << "\t" << (surface ? surface->GetPersistentTag() : 0) << "; [" << low[0] << ", " << high[0] << "]x["
          << low[1] << ", " << high[1] << "]";
    }
  }
  out << "\n";
}

// Read takes the items in exactly this order. A further item belongs at the end, with a higher
// newest version and a test for it in Read, so that older records can still be loaded.
void VekInclusionPtMultiSurf::WriteInput(VekOzmStream& stream) {
  if (!surfaces_) return VekOzmnull();
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WritePoint(point_);
  surfaces_->Stream(stream);
  stream.WriteDouble(tolerance_);
  stream.WriteBoolean(sorts_);
  stream.WriteBoolean(keepsAll_);
}

VekInclusionPtMultiSurf* VekInclusionPtMultiSurf::Read(VekOzmStream& stream, int version) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekMathPoint point;
  stream.ReadPoint(point);
  VekMultiSurface* const surfaces = VekMultiSurface::UnStream(stream);
  uchar sorts = 0, keepsAll = 0;
  double tolerance = stream.Read<double>();
  // A flag that the record is too old to hold stays 0. A record of version 2 that asks for sorting
  // thus yields only the nearest place on a single cell.
  if (version >= kHasOrder) stream.ReadBoolean(sorts);
  if (version >= kHasAllPlaces) stream.ReadBoolean(keepsAll);
  VekSurLimits limits;
  // Checked before the first use of the grid, whose counts are needed from here on.
  if (VekReportIf(!surfaces || !stream.GetReplayContext())) return nullptr;
  // The replay context takes over deleting the grid, which has to outlive this function because
  // the operator refers to it.
  stream.GetReplayContext()->AddToolsToDelete(surfaces);
  const int nU = surfaces->GetNumberOfSurfacesU(), nV = surfaces->GetNumberOfSurfacesV();
  std::vector<VekGeometry*> cells;
  // The cells are listed with v running fastest, so the same division finds the cell of a scaled
  // surface below: with 3 in v, index 5 is (1, 2).
  for (int i = 0; i < nU * nV; ++i) cells.push_back(surfaces->GetSurface(i / nV, i % nV, limits));
  VekScaledInput input(std::move(cells), "VekInclusionPtMultiSurf");
  if (!input.geometry) return nullptr;
  // Surfaces, limits, point and tolerance have to change scale together; otherwise distances would
  // be compared with a tolerance of another scale.
  if (const VekGeoQBRScaleManager* const scale = input.scale.get()) {
    for (int i = 0; i < nU * nV; ++i) {
      auto* const scaled = VekReadAs<VekSurface>(input.all[i]);
      if (!scaled) continue;
      VekSurLimits scaledLimits;
      // The old limits are fetched before SetSurface replaces them, since the scaled ones are
      // computed from them.
      surfaces->GetSurface(i / nV, i % nV, limits);
      scale->ComputeScaledSurLimits(limits, scaled, scaledLimits);
      surfaces->SetSurface(i / nV, i % nV, scaled, scaledLimits);
    }
    scale->ScalePoint(point);
    scale->ScaleDouble(tolerance);
  }
  auto op = std::make_unique<VekInclusionPtMultiSurf>(input.factory, configuration, point, surfaces);
  // Replaces the tolerance that the constructor took from the factory by the recorded one.
  op->SetTolerance(tolerance);
  op->SetPatchSearch(sorts != 0, keepsAll != 0);
  return input.HandOver(std::move(op));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekInclusionPtMultiSurf(VekOzmStream& stream, short, short version) {
  return VekInclusionPtMultiSurf::Read(stream, version);
}
static const VekReplayLoader loader("VekInclusionPtMultiSurf", &VekLoadVekInclusionPtMultiSurf, kNewest);

// The count comes first, then parameters and indices of each solution. The distance is not
// recorded, so nothing that reads the record may depend on it.
void VekInclusionPtMultiSurf::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfSolutions());
  for (const Solution& solution : solutions_) {
    stream.WriteDouble(solution.u);
    stream.WriteDouble(solution.v);
    stream.WriteLong(solution.iu);
    stream.WriteLong(solution.iv);
  }
}

std::vector<VekInclusionPtMultiSurf::Solution> VekInclusionPtMultiSurf::ReadSolutions(VekOzmStream& stream) const {
  VekGeoQBRScaleManager* const scale = VekGeoQBRScaleManager::GetScaleManager(this);
  std::vector<Solution> solutions(stream.ReadCount());
  // Parameters pass through the scale manager, while indices are plain counts and are read as they
  // are.
  for (Solution& solution : solutions) {
    VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, solution.u);
    VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, solution.v);
    stream.ReadLong(solution.iu);
    stream.ReadLong(solution.iv);
  }
  return solutions;
}

// Serves both fresh and recorded solutions, so that the two dumps can be compared line by line. A
// missing surface shows as tag 0.
void VekInclusionPtMultiSurf::Tell(VekOzmOutput& out, const std::vector<Solution>& solutions) const {
  out << "Number of solutions: " << static_cast<int>(solutions.size()) << "\n";
  for (size_t i = 0; i < solutions.size(); ++i) {
    const Solution& solution = solutions[i];
    VekSurLimits unused;
    const VekSurface* const surface = surfaces_ ? surfaces_->GetSurface(solution.iu, solution.iv, unused) : nullptr;
    out << "Solution " << static_cast<int>(i) << ": (" << solution.u << ", " << solution.v << ") on surface-"
        << (surface ? surface->GetPersistentTag() : 0) << " with indices [" << solution.iu << " x " << solution.iv
        << "]\n";
  }
}

void VekInclusionPtMultiSurf::DumpOutput(VekOzmOutput& out) { Tell(out, solutions_); }

void VekInclusionPtMultiSurf::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  Tell(out, ReadSolutions(stream));
}

VekOzmOperator::VekCheckDiagnostic VekInclusionPtMultiSurf::CheckOutput(VekOzmOutput& out) {
  VekCheckDiagnostic result = VekCheckOK;
  for (const Solution& solution : solutions_) {
    VekSurLimits unused;
    // Solutions are added only for cells that have a surface, so neither the grid nor the cell
    // needs a test here.
    const VekSurface* const surface = surfaces_->GetSurface(solution.iu, solution.iv, unused);
    // Measured anew from the parameters instead of taking the stored distance, so that the
    // parameters themselves are checked.
    const double distance = surface->EvalPoint(surface->CreateParam(solution.u, solution.v)).DistanceTo(point_);
    const bool isInside = distance <= tolerance_;
    out << "Solution " << static_cast<int>(&solution - solutions_.data()) << ": " << distance
        << (isInside ? " <= " : " > ") << tolerance_ << "\n";
    // The loop goes on after a failure, so the output lists the distance of each solution.
    if (!isInside) result = VekCheckError;
  }
  if (result != VekCheckOK) out << "CheckOutput Error: One point is not included\n";
  return result;
}

// Returns 1 if the counts agree and each recorded solution has a counterpart in the same cell with
// both parameters within the resolution. The order does not matter.
uchar VekInclusionPtMultiSurf::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const std::vector<Solution> recorded = ReadSolutions(stream);
  if (recorded.size() != solutions_.size()) {
    out << "Different number of solutions!\n";
    return 0;
  }
  const double resolution = GetFactory()->GetResolution();
  for (const Solution& a : recorded)
    if (std::none_of(solutions_.begin(), solutions_.end(), [&](const Solution& b) {
          return a.iu == b.iu && a.iv == b.iv && std::fabs(a.u - b.u) <= resolution &&
                 std::fabs(a.v - b.v) <= resolution;
        })) {
      out << "No match found for referance point-" << static_cast<int>(&a - recorded.data()) << "\n";
      return 0;
    }
  return 1;
}
