// The record of the making of a spline law, its checks and its dumps.

#include <cmath>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekScaledInput.h"
#include "VekSplineLaw.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekSplineLawOp.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasContinuityMode = 2, kNewest = 2 };

}  // namespace

using Point = VekSplineLawOp::Point;
using ScaleManager = VekGeoQBRScaleManager;

const VekString* VekSplineLawOp::GetOperatorId() { return VekIdOf<"VekSplineLawOp">(); }
VekGeoOpTimer* VekSplineLawOp::GetTimer() { return VekTimerOf<"VekSplineLawOp">(); }

// Version 2 adds the continuity mode.
static void WritePoints(VekOzmStream& stream, const std::vector<Point>& points) {
  // Writes the count and then field by field, all parameters first: 3 points give 3 and then 12
  // numbers. With no points the count stands alone, and ReadPoints stops there as well.
  const int count = static_cast<int>(points.size());
  stream.WriteLong(count);
  if (count == 0) return;
  for (double Point::*field : {&Point::param, &Point::value, &Point::d1, &Point::d2}) {
    std::vector<double> numbers;
    for (const Point& point : points) numbers.push_back(point.*field);
    stream.WriteDouble(numbers.data(), count);
  }
}

// Values are lengths, parameters are not.
static std::vector<Point> ReadPoints(VekOzmStream& stream, const ScaleManager* scale) {
  // Each point takes four numbers in the record; the imposed flags are not among them, and
  // WriteInput stores these separately.
  std::vector<Point> points(static_cast<size_t>(stream.ReadCount(4 * sizeof(double))));
  if (points.empty()) return points;
  std::vector<double> numbers(points.size());
  for (double Point::*field : {&Point::param, &Point::value, &Point::d1, &Point::d2}) {
    stream.ReadDouble(numbers.data(), static_cast<int>(numbers.size()));
    // Without a scale the numbers stay as recorded; the loader passes none because it applies its
    // own ratio later.
    if (scale && field != &Point::param) scale->ScaleDoubleArray(numbers.data(), static_cast<int>(numbers.size()));
    for (size_t i = 0; i < points.size(); ++i) points[i].*field = numbers[i];
  }
  return points;
}

// The order of the items has to match that in VekLoadVekSplineLawOp, which reads them one after
// the other: configuration, points, flags if there are points, closedness, radius mode, geometry,
// continuity mode.
void VekSplineLawOp::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  WritePoints(stream, points_);
  if (!points_.empty())
    for (int Point::*field : {&Point::isD1Imposed, &Point::isD2Imposed}) {
      std::vector<int> flags;
      for (const Point& point : points_) flags.push_back(point.*field);
      stream.WriteLong(flags.data(), static_cast<int>(flags.size()));
    }
  stream.WriteLong(isClosed_);
  stream.WriteLong(radiusLawMode_);
  // A law in the record, which brings the container with it.
  if (!GetFactory()) VekOzmnull();
  // Before a run there is no law to store, so a constant one takes its place and is removed again
  // once it is written; `law_` itself is kept.
  VekLaw* const law = law_ || !GetFactory() ? law_ : GetFactory()->CreateConstantLaw(0, 1, 0);
  VekGeometry* const geometry = law;
  stream.WriteGeometryZ9(&geometry, 1, "InputGeometry");
  if (law && law != law_) GetFactory()->Remove(law);
  // This comes last because records of version 1 do not have it; all that lies ahead of it is read
  // alike for both versions.
  stream.WriteLong(continuityMode_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekSplineLawOp(VekOzmStream& stream, short, short version) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  std::vector<Point> points = ReadPoints(stream, nullptr);
  const int count = static_cast<int>(points.size());
  std::vector<int> flags(points.size());
  if (count > 0)
    for (int Point::*field : {&Point::isD1Imposed, &Point::isD2Imposed}) {
      stream.ReadLong(flags.data(), count);
      for (size_t i = 0; i < points.size(); ++i) points[i].*field = flags[i];
    }
  int continuityMode = 0;
  const int isClosed = stream.Read<int>();
  const int radiusLawMode = stream.Read<int>();
  // Takes its part of the stream here, between the radius mode and the continuity mode, so it
  // cannot be moved up or down. The factory for the new operator comes from it.
  VekScaledInput input(stream, "InputGeometry", "VekSplineLawOp");
  if (version >= kHasContinuityMode) stream.ReadLong(continuityMode);
  if (!input.geometry) return nullptr;
  auto op = std::make_unique<VekSplineLawOp>(input.factory, configuration, count, isClosed, radiusLawMode);
  op->SetContinuityMode(continuityMode);
  for (int i = 0; i < count; ++i) {
    Point& point = points[static_cast<size_t>(i)];
    // Derivatives are taken by a parameter that is no length, so they scale like the values: at
    // ratio 0.001 a radius of 5 at 0.5 becomes 0.005, still at 0.5.
    for (double* length : {&point.value, &point.d1, &point.d2}) *length *= input.GetRatio();
    op->SetPoint(i, point.param, point.value);
    op->SetTangent(i, point.d1, point.isD1Imposed);
    op->SetSecondDerivative(i, point.d2, point.isD2Imposed);
  }
  return input.HandOver(std::move(op));
}
// `kNewest` must grow when WriteInput gets another item, and the loader must then ask for the
// version before reading it, as it does for the continuity mode.
static const VekReplayLoader loader("VekSplineLawOp", &VekLoadVekSplineLawOp, kNewest);

// --- Results: the points of the law, with the derivatives that it takes there

std::vector<Point> VekSplineLawOp::GetResults() const {
  // Before a run, or after one that was refused, these are the input points. Otherwise there may
  // be more than were set, as middle points belong to the law.
  if (!law_) return points_;
  Points results(static_cast<size_t>(law_->GetNumberOfConstraints()));
  for (int i = 0; i < law_->GetNumberOfConstraints(); ++i) {
    Point& point = results[static_cast<size_t>(i)];
    law_->GetOnePoint(i, point.param, point.value);
    point.isD1Imposed = law_->GetFirstDeriv(i, point.d1);
    point.isD2Imposed = law_->GetSecondDeriv(i, point.d2);
  }
  return results;
}

void VekSplineLawOp::WriteOutput(VekOzmStream& stream) { WritePoints(stream, GetResults()); }

uchar VekSplineLawOp::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const std::vector<Point> recorded = ReadPoints(stream, ScaleManager::GetScaleManager(this)), current = GetResults();
  const VekTolerance& tolerance = GetModelTolerance();
  // Different counts settle the matter, and the loop then does not start, which also keeps its
  // index inside `recorded`.
  bool agrees = recorded.size() == current.size();
  for (size_t i = 0; i < current.size() && agrees; ++i)
    for (double Point::*field : {&Point::param, &Point::value, &Point::d1, &Point::d2}) {
      const double value = current[i].*field, difference = std::fabs(recorded[i].*field - value);
      // The allowed difference grows with the value, while the model scale keeps it from shrinking
      // to nothing for values near 0.
      agrees = agrees && difference <= (std::fabs(value) + tolerance.Scale()) * tolerance.RelativeEpsilon();
    }
  if (!agrees) out << "The points of the law are different.\n";
  return agrees;
}

// --- Dumps

static void Tell(VekOzmOutput& out, int i, const Point& point, bool withParam, bool withFlags) {
  if (withParam) out << "Parameters[" << i << "]=" << point.param << "\n";
  out << "Value[" << i << "]=" << point.value << "\nTg[" << i << "]=" << point.d1;
  if (withFlags) out << " Imposition=" << point.isD1Imposed;
  out << "\n2ndDeriv[" << i << "]=" << point.d2;
  if (withFlags) out << " Imposition=" << point.isD2Imposed;
  out << "\n";
}

// Tells the input points, not the results; of the two DumpOutput methods one tells what GetResults
// gives now and the other what a record holds.
void VekSplineLawOp::Dump(VekOzmOutput& out) {
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), " ") << "\n";
  out << "number of parameters = " << static_cast<int>(points_.size()) << "\n";
  int i = 0;
  for (const Point& point : points_) Tell(out, i++, point, true, true);
  out << "Isclosed=" << isClosed_ << "\nRadiusLawMode=" << radiusLawMode_ << "\n";
}

void VekSplineLawOp::DumpOutput(VekOzmOutput& out) {
  int i = 0;
  for (const Point& point : GetResults()) Tell(out, i++, point, false, false);
}

void VekSplineLawOp::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // Read and scaled in the same way as in ValidateOutput, so the dump shows the numbers that are
  // compared there.
  const std::vector<Point> recorded = ReadPoints(stream, ScaleManager::GetScaleManager(this));
  out << "number of parameters = " << static_cast<int>(recorded.size()) << "\n";
  int i = 0;
  for (const Point& point : recorded) Tell(out, i++, point, true, false);
}
