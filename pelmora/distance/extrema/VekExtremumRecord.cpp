/*
 * Judges a pair of places on two curves by the second order of their squared distance and records
 * whether that is least, greatest, a saddle or constant there. The constructor lets the analysis
 * ask the solver for distance, eigenvalues and neighbours, then classifies the result.
 * Classification reads just the stored analysis, so it can be repeated with another setting. Where
 * the solver yields no eigenvalues both types stay undefined, and comparing, writing, reading and
 * dumping then stop early. Write and Read must keep to one order of fields. A stretch is a type
 * with two such records as its ends.
 */
#include "VekExtremumRecord.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekDistanceExtremaSolver.h"
#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

using ScaleManager = VekGeoQBRScaleManager;

// The record has a field of the same name that hides this function in its methods, so they call it
// as `::Epsilon()`.
static double Epsilon() { return VekGetDefaultTolerance().RelativeEpsilon(); }

// --- The analysis

void VekExtremumAnalysis::Analyse(double s, double t, const VekDistanceExtremaSolver& solver,
                                  const VekTolerance& tolerance, double resolution, double step) {
  *this = VekExtremumAnalysis();
  SquareDistance = solver.EvalSquareDistance(s, t);
  // A true result ends the analysis with EigenCount still 0, which Classify turns into undefined
  // types; the squared distance stays set.
  if (solver.AnalyseHessian(s, t, Eigenvalues, Eigenvectors)) return;
  const double larger = Eigenvalues[0], smaller = Eigenvalues[1], small = tolerance.RelativeEpsilon();
  // The absolute part decides where both values lie near 0 and a purely relative comparison would
  // still tell them apart.
  EigenCount =
      std::fabs(larger - smaller) <= std::max(std::fabs(larger), std::fabs(smaller)) * Epsilon() + small ? 1 : 2;
  // Where the pair is not critical the eigenvalues are kept and can be classified, but no constant
  // direction is sought.
  if (!solver.IsCritical(s, t, resolution)) return;
  if (std::fabs(smaller) <= std::fabs(smaller) * Epsilon() + small) {
    HasNullDirection = true;
  } else if (larger * smaller < tolerance.SquareRelativeEpsilon()) {
    HasNullDirection = true;
    // At an angle from the first eigenvector the second order is larger * cos² + smaller * sin²,
    // which vanishes where sin² = larger / (larger - smaller). For 3 and -1 that is 0.75, so the
    // angle is 60 degrees: 3 * 0.25 - 1 * 0.75 = 0.
    NullDirectionAngle = VekPIBY2 - std::acos(std::sqrt(larger / (larger - smaller)));
  } else {
    NullDirectionAngle = VekPIBY2;
  }
  if (EigenCount != 2) return;

  // Samples on either side show whether the distance is constant.
  const VekMathVector2D way =
      Eigenvectors[0] * std::cos(NullDirectionAngle) + Eigenvectors[1] * std::sin(NullDirectionAngle);
  double speeds[2];
  solver.GetSpeeds(s, t, speeds);
  const double moves[2] = {std::fabs(way.GetX()) * speeds[0], std::fabs(way.GetY()) * speeds[1]};
  const double least = std::min(moves[0], moves[1]);
  // A direction in which one curve stands still gives no sample, as h would grow without bound.
  // The negated test stops at NaN too.
  if (!(least > small)) return;
  // The slower curve moves by `step`, the other at least as far. Speeds 2 and 4 with the direction
  // (0.6, 0.8) give moves 1.2 and 3.2; a step of 0.12 then makes h 0.1, and the curves move by
  // 0.12 and 0.32.
  const double h = step / least;
  // One side is enough, since at the end of a constant stretch just one neighbour is as far apart.
  for (const double sign : {-1., 1.})
    IsConstant =
        IsConstant || solver.IsSameExtremum(s, t, s + sign * h * way.GetX(), t + sign * h * way.GetY(), resolution);
}

VekExtremumType VekClassifyEigenvalue(const VekTolerance& tolerance, double value) {
  if (std::fabs(value) <= tolerance.RelativeEpsilon()) return ConstantExtremum;
  return value > 0 ? MinimalExtremum : MaximalExtremum;
}

// --- Extrema

VekExtremumRecord::VekExtremumRecord(const VekCrvParam& first, const VekCrvParam& second,
                                     const VekDistanceExtremaSolver& solver, const VekTolerance& tolerance,
                                     double resolution, double step, double scale)
    : Epsilon(tolerance.RelativeEpsilon()), Scale(tolerance.Scale() * scale), Params{first, second} {
  DistanceTolerance = Scale * Epsilon + resolution;
  Analysis.Analyse(first.GetParam(), second.GetParam(), solver, tolerance, resolution, step);
  Classify(tolerance, false);
}

// Needs a finished analysis. `ignoresConstant` sets the sampled result aside, so that a clearly
// positive second eigenvalue gives a minimum even where IsConstant is set.
void VekExtremumRecord::Classify(const VekTolerance& tolerance, bool ignoresConstant) {
  MainType = SecondType = UndefinedExtremum;
  if (Analysis.EigenCount == 0) return;
  MainType = VekClassifyEigenvalue(tolerance, Analysis.Eigenvalues[0]);
  SecondType = Analysis.EigenCount == 1                  ? MainType
               : Analysis.IsConstant && !ignoresConstant ? ConstantExtremum
                                                         : VekClassifyEigenvalue(tolerance, Analysis.Eigenvalues[1]);
}

bool VekExtremumRecord::IsEqual(const VekExtremumRecord& a, const VekExtremumRecord& b) {
  if (a.MainType != b.MainType || a.SecondType != b.SecondType) return false;
  if (a.IsUndefined()) return true;
  const double own = std::min(a.Epsilon, b.Epsilon);
  const auto isNear = [&](double x, double y, double epsilon) {
    const double size = std::max(std::fabs(x), std::fabs(y));
    // Below size 1 the bound stays absolute, above it grows with the values. With an epsilon of
    // 1e-6, parameters near 200 may differ by a little over 2e-4, those near 0.001 by about 1e-6.
    return std::fabs(x - y) <= size * ::Epsilon() + epsilon * std::max(size, 1.);
  };
  return isNear(a.Analysis.SquareDistance, b.Analysis.SquareDistance, own * own) &&
         isNear(a.Params[0].GetParam(), b.Params[0].GetParam(), own) &&
         isNear(a.Params[1].GetParam(), b.Params[1].GetParam(), own);
}

double VekExtremumRecord::GetDistance() const { return std::sqrt(Analysis.SquareDistance); }

void VekExtremumRecord::Write(VekOzmStream& stream, const VekCurve* const curves[2]) const {
  stream.WriteDouble(DistanceTolerance);
  stream.WriteDouble(Scale);
  stream.WriteLong(MainType);
  stream.WriteLong(SecondType);
  if (IsUndefined()) return;
  for (int i = 0; i < 2; ++i) stream.WriteCrvParam(Params[i], curves[i]);
  stream.WriteDouble(Analysis.SquareDistance);
  stream.WriteLong(Analysis.EigenCount);
  for (int i = 0; i < Analysis.EigenCount; ++i) stream.WriteDouble(Analysis.Eigenvalues[i]);
  for (const VekMathVector2D& vector : Analysis.Eigenvectors) stream.WriteVector2D(vector);
  stream.WriteBoolean(Analysis.HasNullDirection);
  stream.WriteDouble(Analysis.NullDirectionAngle);
  stream.WriteBoolean(Analysis.IsConstant);
}

void VekExtremumRecord::Read(VekOzmStream& stream, const VekCurve* const curves[2], ScaleManager* scale) {
  // Without both curves nothing is read: the record keeps its contents and the stream its
  // position.
  if (!curves[0] || !curves[1]) return;
  *this = VekExtremumRecord();
  Epsilon = ::Epsilon();
  ScaleManager::ReadDouble(scale, stream, 1, DistanceTolerance);
  ScaleManager::ReadDouble(scale, stream, 1, Scale);
  const auto readType = [&] {
    const int type = stream.Read<int>();
    // A number outside the defined types becomes undefined, which also keeps the index into the
    // names in Dump within range.
    return type >= MinimalExtremum && type <= ConstantExtremum ? static_cast<VekExtremumType>(type) : UndefinedExtremum;
  };
  MainType = readType();
  SecondType = readType();
  if (IsUndefined()) return;
  for (int i = 0; i < 2; ++i) ScaleManager::ReadCrvParam(scale, stream, curves[i], Params[i]);
  ScaleManager::ReadDouble(scale, stream, 2, Analysis.SquareDistance);
  stream.ReadLong(Analysis.EigenCount);
  // The count comes from the stream and bounds the loop below, while the array holds two values.
  Analysis.EigenCount = std::clamp(Analysis.EigenCount, 0, 2);
  for (int i = 0; i < Analysis.EigenCount; ++i) stream.ReadDouble(Analysis.Eigenvalues[i]);
  for (VekMathVector2D& vector : Analysis.Eigenvectors) stream.ReadVector2D(vector);
  uchar flag = 0;
  stream.ReadBoolean(flag), Analysis.HasNullDirection = flag != 0;
  stream.ReadDouble(Analysis.NullDirectionAngle);
  stream.ReadBoolean(flag), Analysis.IsConstant = flag != 0;
}

void VekExtremumRecord::Dump(VekOzmOutput& out) const {
  static const char* const names[] = {"Minimal extremum", "Maximal extremum", "Constant extremum",
                                      "Undefined extremum"};
  out << "Main   type: " << names[MainType] << "\nSecond type: " << names[SecondType] << "\n";
  if (IsUndefined()) return;
  out << "Param 1 : " << Params[0].GetParam() << "\nParam 2 : " << Params[1].GetParam()
      << "\nDistance: " << GetDistance() << "\n";
}

// A least distance is blue, a greatest red, a constant one white.
void VekExtremumRecord::Draw(VekGeoFactory* factory, const VekCurve* const curves[2]) const {
  if (!factory || !curves[0] || !curves[1]) return;
  const auto isAny = [&](VekExtremumType type) { return MainType == type || SecondType == type; };
  const bool isConstant = SecondType == ConstantExtremum;
  // The order is red, green, blue. A saddle, least one way and greatest the other, gets 15, 0, 15.
  const int colour[3] = {isAny(MaximalExtremum) || isConstant ? 15 : 0, isConstant ? 15 : 0,
                         isAny(MinimalExtremum) || isConstant ? 15 : 0};
  if (VekGeoOpDebug* debug = VekGeoOpDebug::GetGeoOpDebug())
    debug->Visual_DrawLine(factory, curves[0]->EvalPoint(Params[0]), curves[1]->EvalPoint(Params[1]), "EXT", colour);
}

// --- Stretches

bool VekExtremumAreaRecord::IsEqual(const VekExtremumAreaRecord& a, const VekExtremumAreaRecord& b) {
  // Undefined stretches are not even equal to each other, whereas two undefined records are.
  if (a.AreaType != b.AreaType || a.AreaType == UndefinedArea) return false;
  const auto isSame = [&](int first) {
    return VekExtremumRecord::IsEqual(a.Bounds[0], b.Bounds[first]) &&
           VekExtremumRecord::IsEqual(a.Bounds[1], b.Bounds[1 - first]);
  };
  // The ends may be swapped: a stretch from P to Q equals one from Q to P.
  return isSame(0) || isSame(1);
}

void VekExtremumAreaRecord::Write(VekOzmStream& stream, const VekCurve* const curves[2]) const {
  stream.WriteLong(AreaType);
  if (AreaType == UndefinedArea) return;
  for (const VekExtremumRecord& bound : Bounds) bound.Write(stream, curves);
}

void VekExtremumAreaRecord::Read(VekOzmStream& stream, const VekCurve* const curves[2], ScaleManager* scale) {
  const int type = stream.Read<int>();
  AreaType =
      type >= MinimalArea && type <= MinimalAndMaximalArea ? static_cast<VekExtremumAreaType>(type) : UndefinedArea;
  if (AreaType == UndefinedArea) return;
  for (VekExtremumRecord& bound : Bounds) bound.Read(stream, curves, scale);
}

void VekExtremumAreaRecord::Dump(VekOzmOutput& out) const {
  static const char* const names[] = {"Minimal area", "Maximal area", "Minimal and maximal area", "Undefined extremum"};
  out << "Type: " << names[AreaType] << " area \n";
  if (AreaType == UndefinedArea) return;
  out << "Start bounding extremum:\n";
  Bounds[0].Dump(out);
  out << "End bounding extremum:\n";
  Bounds[1].Dump(out);
}
