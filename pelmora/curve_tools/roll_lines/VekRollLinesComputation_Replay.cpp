// Record, replay and dumps of the roll lines.
#include <cmath>
#include <memory>

#include "VekCartesianPoint.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMathConstants.h"
#include "VekMathPoint.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekRollLinesView.h"
#include "VekScaledInput.h"
#include "VekTimerOf.h"
#include "pelmora/curve_tools/VekRollLinesComputation.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// The id and the timer below are both keyed by the same text as the loader further down, so the
// three must change together.
const VekString* VekRollLinesComputation::GetOperatorId() { return VekIdOf<"VekRollLinesComputation">(); }
VekGeoOpTimer* VekRollLinesComputation::GetTimer() { return VekTimerOf<"VekRollLinesComputation">(); }

void VekRollLinesComputation::WriteInput(VekOzmStream& stream) {
  // Without a factory the point below could not be made, so nothing at all is written. The order
  // of the writes that follow is the order in which VekLoadVekRollLinesComputation reads:
  // configuration, geometry, number of lines, energy type, number of samples, samples.
  if (!GetFactory()) return VekOzmnull();
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // The samples have no geometry: a point in the record carries the scale of the model.
  VekGeometry* point = GetFactory()->CreateCartesianPoint(VekMathPoint(0, 0, 0));
  stream.WriteGeometryZ9(&point, 1, "InputGeometry");
  // The point is needed only while the record is written; left in place, each recording would add
  // one more point to the container.
  GetFactory()->Remove(point);
  stream.WriteLong(numberOfLines_);
  stream.WriteLong(energyType_);
  stream.WriteLong(static_cast<int>(given_.size()));
  // Nine values per sample go out in their stored order, without a separator. The loader relies on
  // both when it gives a scale to each value by its index.
  for (const auto& sample : given_)
    for (const double value : sample) stream.WriteDouble(value);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekRollLinesComputation(VekOzmStream& stream, short, short) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekScaledInput input(stream, "InputGeometry", "VekRollLinesComputation");
  // Without the point there is neither a container nor a scale to work with. No operator exists
  // yet, so there is nothing to release.
  if (!input.geometry) return nullptr;
  auto op = std::make_unique<VekRollLinesComputation>(input.factory, configuration);
  int numberOfLines = 0, energyType = 0;
  stream.ReadLong(numberOfLines), stream.ReadLong(energyType);
  op->SetNumberOfRollLines(numberOfLines), op->SetEnergyType(energyType);
  ScaleManager* const scale = input.scale.get();
  // Every value must be read in turn, since the next sample starts right after the ninth. The
  // third argument from the end is the power of the length unit: index 2 gives -1, index 4 gives 1
  // and index 5 gives 0. A count of 0 leaves the operator without samples.
  for (int i = stream.ReadCount(); i > 0; --i) {
    double v[9];  // the form is a curvature, the point has lengths, the basis has neither
    for (int k = 0; k < 9; ++k) ScaleManager::ReadDouble(scale, stream, k < 3 ? -1 : k < 5 ? 1 : 0, v[k]);
    op->AddPointData(v[0], v[1], v[2], {v[3], v[4]}, {v[5], v[6]}, {v[7], v[8]});
  }
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekRollLinesComputation", &VekLoadVekRollLinesComputation, 1);

// The flag goes first because nothing follows it when no lines were found. Otherwise each line
// takes six values: two ends of two coordinates, the curvature and the relative energy.
// ValidateOutput and the DumpOutput that reads a stream both count on this layout.
void VekRollLinesComputation::WriteOutput(VekOzmStream& stream) {
  stream.WriteBoolean(isFound_);
  if (!isFound_) return;
  for (const Line& line : lines_)
    for (const double value :
         {line.start[0], line.start[1], line.end[0], line.end[1], line.curvature, GetRelativeEnergy(line)})
      stream.WriteDouble(value);
}

// Compares directions only: where lines are cut depends on how they are spread.
uchar VekRollLinesComputation::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (VekReportIf(!GetFactory())) return uchar(0);
  // A record without lines ends at its flag, so two differing flags leave no lines to compare and
  // the check stops here.
  if (stream.Read<bool>() != isFound_) {
    out << "KO : GetDiagnostic has changed.\n";
    return 0;
  }
  // The record does not store how many lines it has. The loop goes by the present ones and expects
  // as many in the stream.
  const int count = static_cast<int>(lines_.size());
  uchar isValid = 1;
  for (int k = 0; k < count; ++k) {
    VekMathPoint2D ends[2];
    double unused;
    for (VekMathPoint2D& end : ends)
      for (const int i : {0, 1}) ScaleManager::ReadDouble(ScaleManager::GetScaleManager(this), stream, 1, end[i]);
    // Curvature and energy are not compared, but must be read to bring the stream to the next
    // line.
    stream.ReadDouble(unused), stream.ReadDouble(unused);
    const Line& line = lines_[static_cast<size_t>(k)];
    constexpr int kRecorded[] = {15, 0, 0}, kPresent[] = {0, 15, 0};
    VekRollLinesView::DrawLine(GetFactory(), ends[0], ends[1], 10, kRecorded);
    VekRollLinesView::DrawLine(GetFactory(), line.start, line.end, 1, kPresent);

    const VekMathVector2D present = line.end - line.start;
    VekMathVector2D former = ends[1] - ends[0];
    // A line has no sense of its own. If one was found from the other end, its former direction is
    // turned round first: (-1, 0) against (1, 0) gives an angle of 0 and not of 180 degrees.
    if (present * former < 0) former = former * -1;
    const double angle = std::atan2(former ^ present, former * present);
    // The middle line must agree within 2 degrees, the others within 20. With 5 lines the strict
    // one is k = 2. A line that fails does not end the loop, so all deviations are reported.
    if (std::fabs(angle) <= (k == count / 2 ? 2 : 20) * VekDegreeToRadian) continue;
    VekOzmOutput::GetOut() << k << " Vnew=" << present[0] << " " << present[1] << "  Vold=" << former[0] << " "
                           << former[1] << "\n DStart=" << ends[0].DistanceTo(line.start)
                           << "  DEnd=" << ends[1].DistanceTo(line.end) << "\n";
    isValid = 0;
  }
  out << (isValid ? "Quick tests completed successfully." : "KO : OutPut values changed.") << "\n";
  return isValid;
}

void VekRollLinesComputation::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  out << "OzmLevel To Replay  : " << level_ << "\nNumber of RollLines : " << numberOfLines_
      << "\nEnergy Type         : " << energyType_
      << "\n------------------------------\n\nNumber of points    : " << static_cast<int>(given_.size())
      << "\nYou can use 'set Ozm_VISU_RollLinesComputation=TRUE' for visualization of Input in 3D\n";
}

static void TellStatus(VekOzmOutput& out, uchar isFound) {
  out << "VekRollLinesComputation Computation of RollLines : " << (isFound ? "OK" : "KO") << "\n";
}
static void TellLine(VekOzmOutput& out, int k, double curvature, double relativeEnergy) {
  out << " ----- Roll Line number " << k << " -----\n     TransversalCurvature  = " << curvature
      << "\n     RollLineRelativeEnergy= " << relativeEnergy << "\n";
}

void VekRollLinesComputation::DumpOutput(VekOzmOutput& out) {
  VekGeoOperator::DumpOutput(out);
  TellStatus(out, isFound_);
  int k = 0;
  for (const Line& line : lines_) TellLine(out, k++, line.curvature, GetRelativeEnergy(line));
}

// Prints from the record alone, except that the number of lines comes from the operator, which
// must be the one the record was made with. All six values are read for each line, though only the
// last two are shown.
void VekRollLinesComputation::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const bool isFound = stream.Read<bool>();
  TellStatus(out, isFound);
  for (int k = 0; isFound && k < numberOfLines_; ++k) {
    double values[6];
    for (double& value : values) stream.ReadDouble(value);
    TellLine(out, k, values[4], values[5]);
  }
}
