/*
 * Puts a bend's input and result into a replay stream, compares a later run with the recorded
 * result, prints both, and builds an operator anew from a recorded input. Input goes through one
 * VekBendRecord, filled by GetInput for printing and writing and read back by the load function.
 * The result has one order in the stream: diagnostic, number of pieces, curves, explicit case.
 * WriteOutput sets that order, and ValidateOutput and the DumpOutput that takes a stream have to
 * read in it.
 */
#include "VekBendRecord.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReportIf.h"
#include "pelmora/curve_tools/VekBendSolver.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

const VekString* VekBendSolver::GetOperatorId() { return VekIdOf<"VekBendSolver">(); }
VekBendRecord VekBendSolver::GetInput() const {
  return {GetFactory(), configuration_.Get(), {start_, end_}, {startDirection_, endDirection_}, radius_};
}

void VekBendSolver::Dump(VekOzmOutput& out) {
  const VekBendRecord input = GetInput();
  input.TellLevel(out);
  const int former = out.SetPrecision(10);
  out << "\n";
  for (int i = 0; i < 2; ++i) {
    const char* const which = i ? " Second " : " First  ";
    const VekMathPoint& p = input.points[size_t(i)];
    const VekMathVector& d = input.directions[size_t(i)];
    const int n = i + 1;
    out << which << "passing point: O" << n << "(  x" << n << " = " << p[0] << " ,  y" << n << " = " << p[1] << " ,  z"
        << n << " = " << p[2] << " ). \n";
    out << which << "direction    : V" << n << "( dx" << n << " = " << d[0] << " , dy" << n << " = " << d[1] << " , dz"
        << n << " = " << d[2] << " ). \n\n";
  }
  input.TellRadius(out);
  // The precision belongs to the caller's output, so it is put back once the numbers are told.
  out.SetPrecision(former);
  input.Draw();
}
void VekBendSolver::WriteInput(VekOzmStream& stream) { GetInput().Write(stream); }

void VekBendSolver::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(diagnostic_);
  stream.WriteLong(GetResultSize());
  VekBendRecord::WriteCurves(stream, this, results_);
  stream.WriteLong(explicitCase_);
}

uchar VekBendSolver::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (VekReportIf(!GetFactory())) return uchar(0);
  int diagnostic = 0, count = 0;
  stream.ReadLong(diagnostic), stream.ReadLong(count);
  // A differing diagnostic or count ends the comparison before the curves are read, so results_ is
  // not matched against a list of another size.
  if (diagnostic != diagnostic_ || count != GetResultSize()) return 0;
  if (count == 0) return 1;
  if (!VekBendRecord::AreCurvesValid(stream, out, this, results_)) return 0;
  const int explicitCase = stream.Read<int>();
  return explicitCase == explicitCase_;
}

static void TellOutcome(VekOzmOutput& out, int diagnostic, int count) {
  if (diagnostic == 0 && count) out << " - Bend succeeded - \n   -  Number of sub-elements: " << count << "\n";
  if (const char* const name = VekBendRecord::NameOf(diagnostic))
    out << "*** Bend failure with diagnostic : " << name << " *** \n";
}
static void TellCase(VekOzmOutput& out, int explicitCase) {
  if (explicitCase >= 1) out << " - An explicit solution of type " << explicitCase << " has been found. \n";
}

void VekBendSolver::DumpOutput(VekOzmOutput& out) {
  TellOutcome(out, diagnostic_, GetResultSize());
  VekBendRecord::TellPieces(out, results_, "   Sub-element[ ", false);
  TellCase(out, explicitCase_);
  // TellCheck speaks only when the input's flatness is the one it is asked about, so at most one
  // of the two calls prints.
  CheckBendFunction(out), CheckBendSystem(out);
}

void VekBendSolver::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int diagnostic = 0, count = 0;
  stream.ReadLong(diagnostic), stream.ReadLong(count);
  TellOutcome(out, diagnostic, count);
  if (count) VekBendRecord::TellCurves(stream, out, count, "   Sub-element[ ");
  const int explicitCase = stream.Read<int>();
  TellCase(out, explicitCase);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekBendSolver(VekOzmStream& stream, short, short) {
  VekBendRecord input;
  if (!input.Read(stream, "VekBendSolver")) return nullptr;
  if (VekReportIf(input.points.size() != 2)) return nullptr;
  // Rows in the order in which the constructor is given them: first point, first direction, second
  // point, second direction. For i = 1 the rows are 2 and 3.
  double values[4][3];
  for (int i = 0; i < 2; ++i)
    input.points[size_t(i)].GetCoord(values[2 * i]), input.directions[size_t(i)].GetCoord(values[2 * i + 1]);
  auto op = std::make_unique<VekBendSolver>(input.factory, input.configuration, values[0], values[1], values[2],
                                            values[3], input.radius);
  VekGeoQBRScaleManager::SetScaleManager(op.get(), input.scale);
  // From here on the caller owns the operator; until then an exception while the scale is set
  // frees it.
  return op.release();
}
static const VekReplayLoader loader("VekBendSolver", &VekLoadVekBendSolver, 1);
