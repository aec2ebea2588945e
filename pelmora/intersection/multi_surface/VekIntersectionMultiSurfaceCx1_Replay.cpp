// Record, replay and dumps of what the intersections of two grids share.

#include <memory>

#include "VekCartesianPoint.h"
#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIntersectionMultiSurfaceCx1.h"
#include "VekMultiSurface.h"
#include "VekMultiSurfaceIntersectionFlags.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReadAs.h"
#include "VekReadMultiSurfaces.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekSwitchInteger.h"

using Flags = VekMultiSurfaceIntersectionFlags;
using Base = VekIntersectionMultiSurfaceCx1;

// WriteInput streams both grids without a test, so an operator lacking one of them gets no replay.
VekExtOzmReplay* Base::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return grids_[0] && grids_[1] ? VekMakeRecordable(levelOfRuntime, versionOfStream, 18) : nullptr;
}

// The order of the writes is the format: configuration, week, grids, points, locations, then what
// a derived class adds. VekReadIntersectionMultiSurface reads in the same order, so a change here
// needs a new version and a branch there.
void Base::WriteInput(VekOzmStream& stream) {
  // Read once for the whole process, so a later change of the switch has no effect. A week of 0
  // tells the reader to force none.
  static const bool recordsWeek = VekSwitchInteger("MSINT_ClosedConfig") == 1;
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteLong(recordsWeek ? Flags::GetInstance().GetCurrentWeek() : 0);
  for (const VekMultiSurface* grid : grids_) grid->Stream(stream);
  stream.WriteLong(static_cast<int>(points_.size()));
  for (const VekMathPoint& point : points_) stream.WritePoint(point);
  stream.WriteLong(given_ ? given_->Size() : 0);
  // The list counts from 1. A missing entry is written as a default location, which keeps later
  // entries at their places.
  for (int i = 1; given_ && i <= given_->Size(); ++i)
    for (const int grid : {0, 1}) {
      const VekMultiSurfaceLocation none, &location = (*given_)[i] ? *(*given_)[i] : none;
      stream.WriteLong(location.found[grid]);
      // Parameters and cells follow only where found is 1. The reader makes the same test, and the
      // two must agree or the rest of the record is read out of step.
      if (location.found[grid] != 1) continue;
      for (const double value : location.uv[grid]) stream.WriteDouble(value);
      for (const int cell : location.cell[grid]) stream.WriteLong(cell);
    }
  WriteSpecificInput(stream);
}

// Both grids as older records held them: all cells in one list, then their limits.
static std::optional<VekScaledInput> ReadCells(VekOzmStream& stream, const int (&counts)[2][2],
                                               VekMultiSurface* grids[2]) {
  // Grids of 2 by 3 and 1 by 4 cells give 6 and 4, so 10 surfaces are expected in the one list. A
  // grid without cells is refused before the geometry is read.
  const int sizes[2] = {counts[0][0] * counts[0][1], counts[1][0] * counts[1][1]};
  if (VekReportIf(sizes[0] == 0 || sizes[1] == 0)) return {};
  VekScaledInput input(stream, "InputGeometry", "VekIntersectionMultiSurface", sizes[0] + sizes[1]);
  if (!input.geometry) return {};
  // Runs on through both grids. With 2 by 3 and 1 by 4 cells, cell (1, 0) of the first grid is
  // entry 3 and the second grid starts at entry 6.
  size_t next = 0;
  for (const int k : {0, 1}) {
    grids[k] = new VekMultiSurface(counts[k][0], counts[k][1]);
    stream.GetReplayContext()->AddToolsToDelete(grids[k]);
    for (int i = 0; i < counts[k][0]; ++i)
      for (int j = 0; j < counts[k][1]; ++j) {
        auto* const surface = VekReadAs<VekSurface>(input.all[next++]);
        // The limits stand in the stream one after the other in the order of the cells, so they
        // have to be read in this same loop.
        const VekSurLimits limits = VekGeoQBRScaleManager::ReadSurLimits(input.scale.get(), stream, surface);
        grids[k]->SetSurface(i, j, surface, limits);
      }
  }
  return input;
}

// Rebuilds an operator from what WriteInput wrote, and from older layouts too. It returns null
// when the geometry cannot be read or no operator is made. The ratio is set only once the geometry
// has been read, so a caller must not use it after an earlier null.
Base* VekReadIntersectionMultiSurface(VekOzmStream& stream, int version, uchar interpolation, uchar hv, double& ratio) {
  constexpr int kGrids = 13, kLocations = 14, kWeek = 15;  // the versions since which records hold them
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  // The flags are one shared instance, so they are reset before the record's own week is forced.
  // Records older than version 15 hold no week and leave it at 0.
  Flags::GetInstance().Reset();
  int week = 0;
  if (version >= kWeek) stream.ReadLong(week);
  if (week != 0) Flags::GetInstance().ForceCurrentWeek(week);
  VekMultiSurface* grids[2];
  std::optional<VekScaledInput> input;
  std::vector<VekMathPoint> points;
  const auto readPoints = [&](int count) {
    points.resize(static_cast<size_t>(count));
    for (VekMathPoint& point : points) stream.ReadPoint(point);
  };
  if (version >= kGrids) {
    input = VekReadMultiSurfaces(stream, "VekIntersectionMultiSurface", grids);
    if (input) readPoints(stream.ReadCount());
  } else {
    // The older layout has the number of points first, then the cell counts of both grids, the
    // points, and the grids last. None of these reads can be swapped.
    const int count = stream.ReadCount();
    int cells[2][2];
    for (auto& sides : cells)
      for (int& side : sides) side = stream.ReadCount();
    readPoints(count);
    input = ReadCells(stream, cells, grids);
  }
  if (!input) return nullptr;
  grids[0]->SetColoursAndPlot(VekGeoOpDebug::_Colour_RedMuted, VekGeoOpDebug::_Colour_GreenMuted);
  grids[1]->SetColoursAndPlot(VekGeoOpDebug::_Colour_TurqoiseMuted, VekGeoOpDebug::_Colour_YellowMuted);
  ratio = input->GetRatio();
  VekListPtrVekMathPoint list;
  // The list takes addresses inside the vector, so the loop must go by reference and the vector
  // must not be resized from here on.
  for (VekMathPoint& point : points) {
    if (input->scale) input->scale->ScalePoint(point);
    list.Append(&point);
  }
  const auto count = static_cast<size_t>(version >= kLocations ? stream.ReadCount() : 0);
  auto* const locations = new VekListPtrVekMultiSurfaceLocation;
  // The replay context is to delete the list and its entries, so nothing here frees them, not even
  // on a null return.
  stream.GetReplayContext()->AddToolsToDelete(locations);
  for (size_t i = 0; i < count; ++i) {
    auto* const location = new VekMultiSurfaceLocation;
    stream.GetReplayContext()->AddToolsToDelete(location);
    locations->Append(location);
    for (const int grid : {0, 1}) {
      stream.ReadLong(location->found[grid]);
      if (location->found[grid] != 1) continue;
      // Parameters are brought to the scale of the geometry: with a ratio of 0.001, a recorded 250
      // becomes 0.25. Cell numbers are indices and stay as they are.
      for (double& value : location->uv[grid]) stream.ReadDouble(value), value *= ratio;
      for (int& cell : location->cell[grid]) stream.ReadLong(cell);
    }
  }
  // The two switches choose the class that is made: the interpolating loader passes 1 and 0, the
  // HV one 0 and 1. The HV reader casts the result to its own class, so the switches must keep
  // matching it.
  std::unique_ptr<Base> op(static_cast<Base*>(
      VekCreateIntersectionMultiSurface(input->factory, configuration, grids[0], grids[1], interpolation, hv)));
  if (VekReportIf(!op)) return nullptr;
  op->SetPoints(&list);
  op->SetPointLocations(locations);
  return input->HandOver(std::move(op));
}

// The number of curves comes before the pack, since ValidateOutput and DumpOutput read it first,
// and DumpOutput reads nothing else.
void Base::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(static_cast<int>(result_.size()));
  VekGeometryPack pack(configuration_.Get(), nullptr);
  for (const VekCurve* curve : result_) pack.AddCurve(curve, curve->GetLimits());
  pack.Stream(stream);
}

uchar Base::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  out << " ********************** \n ** Validate output  ** \n ********************** \n";
  if (!GetFactory()) return 0;
  const int count = stream.Read<int>();
  // A relaxed operator accepts whatever was recorded, such as the HV one on a bound, which finds
  // no curves itself.
  if (IsValidationRelaxed()) return 1;
  if (count != static_cast<int>(result_.size())) {
    out << "NbCurves   = " << static_cast<int>(result_.size()) << " instead of " << count << "\n";
    return 0;
  }
  // Both sides are empty here, so there is no geometry to compare and the pack is left unread.
  if (count == 0) return 1;
  VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), nullptr);
  recorded.UnStream(stream, VekGeometryPack::XScaleReference);
  for (const VekCurve* curve : result_) present.AddCurve(curve, curve->GetLimits());
  const double resolution = GetFactory()->GetResolution();
  // A warning from the comparison still counts as valid, only an error refuses. With a resolution
  // of 0.001 the two tolerances are 0.005 and 0.001.
  return present.Compare(&recorded, &out, 5 * resolution, resolution) != VekCheckError;
}

void Base::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  out << "NbCurves   = " << stream.Read<int>() << "\n";
}

void Base::DumpOutput(VekOzmOutput& out) {
  out << " ** Nombre de Curve = " << static_cast<int>(result_.size()) << "\n";
  for (size_t i = 0; i < result_.size(); ++i)
    out << "      curve-" << static_cast<int>(i + 1) << "\t" << VekGeoOpDebug::StringForID(result_[i]) << "\n";
}

void Base::Dump(VekOzmOutput& out) {
  VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, configuration_.Get());
  // The operator info above is written even for an incomplete operator. What follows needs the
  // grids and the factory.
  if (!grids_[0] || !grids_[1] || !GetFactory()) return VekOzmnull();
  for (const int k : {0, 1}) {
    const VekMultiSurface& grid = *grids_[k];
    const int nU = grid.GetNumberOfSurfacesU(), nV = grid.GetNumberOfSurfacesV();
    out << " MultiSurface " << k + 1 << ": [" << nU << ", " << nV << "]"
        << (grid.IsC0ClosedU() ? "   Close In U ," : "   Open In U ,")
        << (grid.IsC0ClosedV() ? ": Close In V " : ": Open: In V ") << "\n\tU\\V";
    for (int j = 0; j < nV; ++j) out << "\t\t\t" << j;
    for (int i = 0; i < nU; ++i) {
      out << "\n\t" << i;
      for (int j = 0; j < nV; ++j) {
        VekSurLimits limits;
        const VekSurface* const surface = grid.GetSurface(i, j, limits);
        out << "\t" << VekGeoOpDebug::StringForID(surface) << "; " << VekGeoOpDebug::StringFromSurLimits(limits);
      }
    }
    out << "\n\n";
  }
  const int count = static_cast<int>(points_.size());
  if (count == 0) return;
  const int last = count - 2;  // of the points to pass, counted from 1
  const auto draw = [&](int i, const int* colour, const char* label = nullptr) {
    const VekCartesianPoint* const point =
        VekGeoOpDebug::DrawPoint(GetFactory(), points_[static_cast<size_t>(i)], colour);
    if (label) VekGeoOpDebug::CreateLabel("MSINT", label, point);
    return point->GetPersistentTag();
  };
  // Points are drawn at the first dump only. The tags of both ends are kept, so that later dumps
  // can print them without drawing again.
  if (!isDrawn_) {
    for (int i = 1; i <= last; ++i) {
      // Of 5 points the first gets {3, 12, 0} and the last {15, 0, 0}. With no points to pass the
      // loop does not run, so there is no division by zero.
      const int shade = 15 * i / last, colour[3] = {shade, 15 - shade, 0};
      draw(i - 1, colour);
    }
    drawnEnds_[0] = draw(GetInit(), VekGeoOpDebug::_Colour_Yellow, "Init");
    drawnEnds_[1] = draw(GetExit(), VekGeoOpDebug::_Colour_Blue, "Exit");
    isDrawn_ = true;
  }
  out << " Init Point (Yellow): " << drawnEnds_[0] << "\n Exit Point (Blue)  : " << drawnEnds_[1]
      << "\n Number of Points to project (from green to red, plus Init & Exit) : " << count << "\n";
}
