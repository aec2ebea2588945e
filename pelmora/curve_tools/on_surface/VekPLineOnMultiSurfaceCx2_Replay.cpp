// Record, replay and dumps of the straight line on a grid of surfaces.
#include <memory>
#include <vector>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMultiSurface.h"
#include "VekOzmDebug.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPLineOnMultiSurfaceCx2.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekWriteBanner.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// The loader is registered under this same name, which is without the Cx2 of the class.
const VekString* VekPLineOnMultiSurfaceCx2::GetOperatorId() { return VekIdOf<"VekPLineOnMultiSurface">(); }
VekGeoOpTimer* VekPLineOnMultiSurfaceCx2::GetTimer() { return VekTimerOf<"VekPLineOnMultiSurface">(); }

// Fixes the order of the record, which VekLoadVekPLineOnMultiSurface must follow step by step:
// configuration, grid size, surfaces, their limits, closure in u and v, end points, flags, and the
// 3D points if there are any. A change here needs the same change there.
void VekPLineOnMultiSurfaceCx2::WriteInput(VekOzmStream& stream) {
  if (!multiSurface_) return VekOzmnull();
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  const int nU = multiSurface_->GetNumberOfSurfacesU(), nV = multiSurface_->GetNumberOfSurfacesV();
  stream.WriteLong(nU), stream.WriteLong(nV);
  std::vector<VekGeometry*> surfaces;
  std::vector<VekSurLimits> limits;
  // Cells are stored with j running fastest, so cell (i, j) is at i * nV + j: with nV = 3, cell
  // (1, 2) is at 5. The same call also fills the new entry of limits, which keeps both lists in
  // step.
  for (int i = 0; i < nU; ++i)
    for (int j = 0; j < nV; ++j) surfaces.push_back(multiSurface_->GetSurface(i, j, limits.emplace_back()));
  stream.WriteGeometryZ9(surfaces.data(), nU * nV, "InputGeometry");
  // The limits follow in a second pass, because the geometry is streamed as one block.
  for (size_t k = 0; k < surfaces.size(); ++k) stream.WriteSurLimits(limits[k], static_cast<VekSurface*>(surfaces[k]));
  int index = -1;
  int closed = multiSurface_->IsC0ClosedU(&index);
  stream.WriteLong(index), stream.WriteBoolean(closed != 0);
  closed = multiSurface_->IsC0ClosedV(&index);
  stream.WriteLong(index), stream.WriteBoolean(closed != 0);
  for (const VekMathPoint2D& end : ends_) stream.WriteDouble(end[0]), stream.WriteDouble(end[1]);
  stream.WriteBoolean(creationFlag_), stream.WriteBoolean(hasEnds3D_);
  // Present only if the flag just written is set, so the loader must test that flag before it
  // reads on.
  if (hasEnds3D_) stream.WritePoint(ends3D_[0]), stream.WritePoint(ends3D_[1]);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekPLineOnMultiSurface(VekOzmStream& stream, short, short) {
  VekExtOzmReplay* const replay = stream.GetReplayContext();
  // The context is needed further down, as it takes over the grid.
  if (VekReportIf(!replay)) return nullptr;
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  int nU = 0, nV = 0;
  stream.ReadLong(nU), stream.ReadLong(nV);
  constexpr int kMost = 1 << 15;
  // Keeps the number of cells at 32768 or less without computing a product that could overflow.
  // For nU = 200 the quotient is 163, so nV = 163 passes with 32600 cells and 164 is refused. The
  // test for nU < 1 must come first, since it also keeps the division from a zero divisor.
  if (VekReportIf(nU < 1 || nV < 1 || nU > kMost || nV > kMost / nU)) return nullptr;
  VekScaledInput input(stream, "InputGeometry", "VekPLineOnMultiSurface", nU * nV);
  if (!input.geometry) return nullptr;
  // All cells are checked before the grid is made, so a bad one ends the load with nothing to undo
  // there.
  for (const VekGeometry* cell : input.all)
    if (VekReportIf(!cell || !cell->IsATypeOf(VekSurface::kType))) return nullptr;

  ScaleManager* const scale = input.scale.get();
  auto* const grid = new VekMultiSurface(nU, nV);
  // The operator does not delete its grid, so the replay context is given that task.
  replay->AddToolsToDelete(grid);
  for (int i = 0; i < nU; ++i)
    for (int j = 0; j < nV; ++j) {
      auto* const surface = VekReadAs<VekSurface>(input.all[size_t(i * nV + j)]);
      // Read in the order of WriteInput; each set of limits belongs to the surface of its cell.
      const VekSurLimits limits = ScaleManager::ReadSurLimits(scale, stream, surface);
      grid->SetSurface(i, j, surface, limits);
      // Neighbours in a row or column get different values: cell (0, 0) has 0, 15, 0 and cell (0,
      // 1) has 15, 0, 0.
      const int odd = (i + j) % 2;  // a checkerboard
      VekOzmDebug::PutColor(surface, 15 * odd, 15 - 15 * odd, 0);
      VekOzmDebug::Show(surface);
    }
  int index = -1;
  uchar closed = 0;
  // The index is read to keep the position in the stream; only the flag goes to the grid.
  stream.ReadLong(index), stream.ReadBoolean(closed);
  grid->SetClosedU(closed);
  stream.ReadLong(index), stream.ReadBoolean(closed);
  grid->SetClosedV(closed);

  VekMathPoint2D ends[2];
  for (VekMathPoint2D& end : ends)
    for (const int c : {0, 1}) ScaleManager::ReadDouble(scale, stream, 1, end[c]);
  uchar creationFlag = 0, hasEnds3D = 0;
  stream.ReadBoolean(creationFlag), stream.ReadBoolean(hasEnds3D);
  auto op = std::make_unique<VekPLineOnMultiSurfaceCx2>(input.factory, configuration, grid, ends[0], ends[1]);
  op->SetCreationFlag(creationFlag);
  // Without the flag the record ends here, and reading two points would run past it.
  if (hasEnds3D) {
    VekMathPoint start, end;
    ScaleManager::ReadPoint(scale, stream, start), ScaleManager::ReadPoint(scale, stream, end);
    op->SetEndPoints3D(start, end);
  }
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekPLineOnMultiSurface", &VekLoadVekPLineOnMultiSurface, 1);

static void Fill(VekGeometryPack& pack, const VekListPtrVekPCurve& curves) {
  // The list counts from 1, so the last index is Size() itself. Each curve goes in with its full
  // limits.
  for (int i = 1; i <= curves.Size(); ++i) pack.AddCurve(curves[i], curves[i]->GetLimits());
}

void VekPLineOnMultiSurfaceCx2::WriteOutput(VekOzmStream& stream) {
  // The count comes ahead of the pack so that ValidateOutput can compare it first and DumpOutput
  // can read it alone.
  stream.WriteLong(results_.Size());
  VekGeometryPack pack(configuration_.Get(), nullptr);
  Fill(pack, results_);
  pack.Stream(stream);
}

// Compares the recorded curves with those of the present run. Different counts fail at once;
// otherwise both sets are packed and compared with tolerances taken from the factory, 0.005 and
// 0.001 for a resolution of 0.001. Every outcome except VekCheckError counts as a match.
uchar VekPLineOnMultiSurfaceCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  if (!GetFactory()) return 0;
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  // In this case the record is accepted without being read.
  if (scale && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  if (stream.Read<int>() != results_.Size()) return 0;
  VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), nullptr);
  // With a scale manager, the recorded pack is read in the mode that refers to the scale.
  recorded.UnStream(stream, scale ? VekGeometryPack::XScaleReference : VekGeometryPack::XScaleNone);
  Fill(present, results_);
  const double resolution = GetFactory()->GetResolution();
  return present.Compare(&recorded, &out, 5 * resolution, resolution) != VekCheckError;
}

VekOzmOperator::VekCheckDiagnostic VekPLineOnMultiSurfaceCx2::CheckOutput(VekOzmOutput& out) {
  // RunOperator returns 0 even when it made no curves, so an empty list is the sign of failure.
  if (results_.Size() > 0) return VekCheckOK;
  out << "No solution"
      << "\n";
  return VekCheckError;
}

void VekPLineOnMultiSurfaceCx2::Dump(VekOzmOutput& out) {
  if (!multiSurface_ || !GetFactory()) return VekOzmnull();
  VekGeoOperator::Dump(out);
  out << "VekPLineOnMultiSurfaceCx2 Operator\n\nOzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), " ") << "\n";
  multiSurface_->Dump(out);
  out << "Start( " << ends_[0][0] << ", " << ends_[0][1] << ")\n";
  out << "  End( " << ends_[1][0] << ", " << ends_[1][1] << ")\n";
}

void VekPLineOnMultiSurfaceCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // Takes just the leading count from the record and leaves the curves behind it unread.
  out << "NbCurves   = " << stream.Read<int>() << "\n";
}

void VekPLineOnMultiSurfaceCx2::DumpOutput(VekOzmOutput& out) {
  if (!GetFactory()) return VekOzmnull();
  out << " **Nombre de Curve = " << results_.Size() << "\n";
}
