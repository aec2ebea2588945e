/*
 * Records, prints and compares the input and output of the bend operator, and builds the operator
 * again from a record. The input passes through a VekBendRecord in both directions, so its layout
 * is kept in one place. The output is four integers followed by the curves; WriteOutput sets that
 * order, and ValidateOutput and the DumpOutput that reads a stream have to follow it. The loader
 * at the end creates the points, the operator and its scale manager from what was read.
 */
#include "VekBendOperatorImpl.h"
#include "VekCartesianPoint.h"
#include "VekExtOzmReplay.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReportIf.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

// Appends one point and one direction in each step, so both lists have the same length and share
// their indices. The directions are copied as given, without being brought to unit length.
bool VekBendOperatorImpl::GetInput(VekBendRecord& input) const {
  if (VekReportIf(!GetFactory() || !HasPoints())) return false;
  input.factory = GetFactory(), input.configuration = configuration_.Get(), input.radius = radius_;
  for (int i = 0; i < points_->GetNumberOfPoints(); ++i) {
    double point[3], direction[3];
    points_->GetPointWithVector(i, point, direction);
    input.points.emplace_back(point), input.directions.emplace_back(direction);
  }
  return true;
}

void VekBendOperatorImpl::Dump(VekOzmOutput& out) {
  VekBendRecord input;
  if (!GetInput(input)) return;
  input.TellLevel(out);
  const int former = out.SetPrecision(10);
  for (int i = 0; i < points_->GetNumberOfPoints(); ++i) {
    const VekMathPoint& p = input.points[size_t(i)];
    const VekMathVector& d = input.directions[size_t(i)];
    out << "\n Passing point: O[ " << i << " ] = (  x = " << p[0] << " ,  y = " << p[1] << " ,  z = " << p[2]
        << " ). \n Direction    : V[ " << i << " ] = ( dx = " << d[0] << " , dy = " << d[1] << " , dz = " << d[2]
        << " ). \n\n";
  }
  input.TellRadius(out);
  // The precision belongs to the caller's output, so the former one is put back after the
  // coordinates and the radius are printed.
  out.SetPrecision(former);
  input.Draw();
}
void VekBendOperatorImpl::WriteInput(VekOzmStream& stream) {
  VekBendRecord input;
  if (GetInput(input)) input.Write(stream);
}

void VekBendOperatorImpl::WriteOutput(VekOzmStream& stream) {
  // ValidateOutput and DumpOutput read these in the same order: status, failure index, diagnostic,
  // number of curves.
  for (const int value : {status_, failure_, diagnostic_, GetNumberOfCurves()}) stream.WriteLong(value);
  VekBendRecord::WriteCurves(stream, this, results_);
}
uchar VekBendOperatorImpl::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (VekReportIf(!GetFactory())) return uchar(0);
  // The first difference ends the check, before any curve is read. Past this loop the recorded
  // count equals the own one, so both sides agree on whether curves follow.
  for (const int own : {status_, failure_, diagnostic_, GetNumberOfCurves()})
    if (stream.Read<int>() != own) return 0;
  return VekBendRecord::AreCurvesValid(stream, out, this, results_);
}

static void TellSuccess(VekOzmOutput& out, int count) {
  out << " - Bend operator succeeded - \n   -  Number of curves computed: " << count << "\n";
}
void VekBendOperatorImpl::DumpOutput(VekOzmOutput& out) {
  const char* const name = VekBendRecord::NameOf(diagnostic_);
  if (status_ == 1 && !results_.empty()) {
    TellSuccess(out, GetNumberOfCurves());
    VekBendRecord::TellPieces(out, results_, "   Sub-curve[ ", true);
    // Whoever walks the curves after the dump starts at the first one again.
    BeginningCurve();
  } else if (status_ == 0 && failure_ >= 0 && name && HasPoints()) {
    double point[3], direction[3];
    points_->GetPointWithVector(failure_, point, direction);
    // The point is drawn so that the message can name it by its tag; without a drawn point the tag
    // is 0.
    const VekCartesianPoint* const drawn = VekGeoOpDebug::DrawPoint(GetFactory(), VekMathPoint(point));
    out << "*** Bend operator failed at (point,vector) of index " << failure_ << " , and tag "
        << (drawn ? drawn->GetPersistentTag() : 0) << " , with diagnostic : " << name << " *** \n";
  }
}
void VekBendOperatorImpl::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // Tells what the stream holds and leaves the operator's own results aside. The curves are read
  // only for a count other than 0, because WriteCurves writes nothing for an empty list.
  int status = 0, failure = 0, diagnostic = 0, count = 0;
  stream.ReadLong(status), stream.ReadLong(failure), stream.ReadLong(diagnostic), stream.ReadLong(count);
  const char* const name = VekBendRecord::NameOf(diagnostic);
  if (status == 1 && count) {
    TellSuccess(out, count);
    VekBendRecord::TellCurves(stream, out, count, "   Sub-curve[ ");
  } else if (status == 0 && failure >= 0 && name) {
    out << "*** Bend operator failed at (point,vector) of index " << failure << " , with diagnostic : " << name
        << " *** \n";
  }
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekBendOperatorImpl(VekOzmStream& stream, short, short) {
  if (VekReportIf(!stream.GetReplayContext())) return nullptr;  // nobody would own the points
  VekBendRecord input;
  if (!input.Read(stream, "VekBendOperatorImpl")) return nullptr;
  auto* points = new VekMathSetOfPointsNDWithVectors(3, static_cast<int>(input.points.size()));
  // The operator only borrows its points, so the replay context takes them over, before they are
  // filled.
  stream.GetReplayContext()->AddToolsToDelete(points);
  for (size_t i = 0; i < input.points.size(); ++i) {
    double point[3], direction[3];
    input.points[i].GetCoord(point), input.directions[i].GetCoord(direction);
    points->AddPointWithVector(point, direction);
  }
  VekBendOperator* op = VekCreateBendOperator(input.factory, input.configuration, points, input.radius);
  // Read has released the scale manager from its former owner, so it is handed to the operator
  // here.
  VekGeoQBRScaleManager::SetScaleManager(op, input.scale);
  return op;
}
// The name has to stay the same as the one in the class's template argument and the one passed to
// Read.
static const VekReplayLoader loader("VekBendOperatorImpl", &VekLoadVekBendOperatorImpl, 1);
