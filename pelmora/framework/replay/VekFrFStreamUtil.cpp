/*
 * Writes and reads NURBS curves and surfaces, number lists and a software configuration as a plain
 * sequence of values. The stream holds no field names, so a reader must take the values in the
 * order and type its writer used. A curve or surface goes as presence flag, format, integers,
 * limits, points, weights if rational, mark and knots. While reading, points, limits and knots are
 * scaled by ratio_ and the shapes are built with tolerance_; weights and lists stay as written.
 */
#include "VekFrFStreamUtil.h"

#include <climits>
#include <memory>

#include "VekExtOzmReplay.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekKnotVector.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"

namespace {
constexpr int kFormat = 1;
// Stand before the knots, so that a reader notices when it has lost its place.
constexpr int kCurveMark = 220362, kSurfaceMark = 170858;

// The two values are left out when there is no limit, so the flag decides how many numbers follow.
void WriteLimits(VekOzmStream& stream, int limited, double low, double high) {
  stream.WriteLong(limited);
  if (!limited) return;
  stream.WriteDouble(low);
  stream.WriteDouble(high);
}

struct Limits {
  int limited = 0;
  double low = 0, high = 0;
  // Reading happens in the constructor, so the place of the declaration in the readers below fixes
  // its place in the stream.
  Limits(VekOzmStream& stream, double ratio) {
    stream.ReadLong(limited);
    if (!limited) return;
    stream.ReadDouble(low);
    stream.ReadDouble(high);
    low *= ratio, high *= ratio;
  }
};

int ReadInteger(VekOzmStream& stream) { return stream.Read<int>(); }

// Control points with their weights, as many as `rows` times `columns`: numbers of a file, not to be trusted.
struct Poles {
  VekMathSetOfPoints points;
  std::vector<double> weights;
  Poles(VekOzmStream& stream, int rows, int columns, int isRational, double ratio) {
    const size_t left = stream.GetRemaining() / (3 * sizeof(double));
    // The sizes are tested by division because their product could overflow. With 240 bytes left
    // there is room for 10 points of 24 bytes; for 3 columns, 10 / 3 allows 3 rows, and 4 rows, or
    // 12 points, are refused. The tests against 1 come first, so that columns cannot be a zero
    // divisor.
    if (rows < 1 || columns < 1 || static_cast<size_t>(rows) > left / static_cast<size_t>(columns) ||
        rows > INT_MAX / columns)
      stream.Fail("control points", "another number");
    points.SetSize(rows * columns);
    stream.ReadPoint(&points[0], points.GetSize());
    for (int i = 0; i < points.GetSize(); ++i)
      for (int k = 0; k < 3; ++k) points[i][k] *= ratio;
    if (!isRational) return;
    weights.resize(points.GetSize());
    stream.ReadDouble(weights.data(), points.GetSize());
  }
  const double* GetWeights() const { return weights.empty() ? nullptr : weights.data(); }
};

void CheckMark(VekOzmStream& stream, int expected) {
  if (ReadInteger(stream) != expected) VekOzmnull();
}

// Null, after a null fault, when none was written.
std::unique_ptr<VekKnotVector> ReadKnots(VekOzmStream& stream, double ratio, const VekTolerance& tolerance) {
  VekKnotVector* read = nullptr;
  stream.ReadKnotVector(read);
  std::unique_ptr<VekKnotVector> knots(read);
  if (!knots) VekOzmnull();
  // Knots are scaled along with the limits, which are values of the same parameter; at ratio 1 the
  // vector is used as read.
  if (knots && ratio != 1) knots = std::make_unique<VekKnotVector>(*knots, ratio, 0., tolerance);
  return knots;
}
}  // namespace

// Both members change together: the readers scale by ratio_ and build with *tolerance_, which must
// fit that scale.
void VekFrFStreamUtil::ForceScaleRatio(double ratio) {
  ratio_ = ratio;
  tolerance_ = GetIsolatedScaledVekTolerance(VekTolerance::ConvertScaleToScaleCategory(ratio));
}

void VekFrFStreamUtil::ApplyScaling(VekMathSetOfPointsND* points, double ratio) {
  if (!points || ratio == 1) return;
  double* const coordinates = points->GetData();
  // The coordinates lie in one array: 5 points of dimension 2 make 10 numbers to scale.
  for (int i = 0; i < points->GetNumberOfPoints() * points->GetDimension(); ++i) coordinates[i] *= ratio;
}

// --- Curves

void VekFrFStreamUtil::WriteFrFNurbsMultiForm(VekOzmStream& stream, int, const VekFrFNurbsMultiForm* curve) const {
  stream.WriteBoolean(curve != nullptr);
  if (!curve) return;
  // One point for each control point of each form: 4 control points in 2 forms write 8 points, and
  // 8 weights when rational.
  const int count = curve->GetNumberOfCPs() * curve->GetNumberOfForms();
  stream.WriteLong(kFormat);
  stream.WriteLong(curve->GetDimension());
  stream.WriteLong(curve->GetNumberOfForms());
  stream.WriteLong(curve->GetIndexOffset());
  stream.WriteLong(curve->IsRational());
  stream.WriteLong(curve->GetNumberOfCPs());
  double low = 0, high = 0;
  if (curve->IsLimited()) curve->GetLimits(low, high);
  WriteLimits(stream, curve->IsLimited(), low, high);
  stream.WritePoint(curve->GetControlPoints(), count);
  if (curve->IsRational()) stream.WriteDouble(curve->GetWeights(), count);
  stream.WriteLong(kCurveMark);
  stream.WriteKnotVector(curve->GetKnotVector());
}

void VekFrFStreamUtil::ReadFrFNurbsMultiForm(VekOzmStream& stream, VekFrFNurbsMultiForm*& curve) const {
  // Set first, so that the early returns leave null; an object that the pointer held before is not
  // deleted.
  curve = nullptr;
  const bool present = stream.Read<bool>();
  if (!present) return;
  ReadInteger(stream);  // the format: there is one
  // Declarators are initialized from left to right, which fixes the order of the reads. As
  // arguments of one call their order would be open.
  const int dimension = ReadInteger(stream), forms = ReadInteger(stream), offset = ReadInteger(stream);
  const int isRational = ReadInteger(stream), points = ReadInteger(stream);
  const Limits limits(stream, ratio_);
  const Poles poles(stream, points, forms, isRational, ratio_);
  CheckMark(stream, kCurveMark);
  const std::unique_ptr<VekKnotVector> knots = ReadKnots(stream, ratio_, *tolerance_);
  if (!knots) return;
  auto made = std::make_unique<VekFrFNurbsMultiForm>(nullptr, poles.points, isRational, *knots, dimension, forms,
                                                     poles.GetWeights(), *tolerance_);
  made->SetIndexOffset(offset);
  if (limits.limited) made->SetLimits(limits.low, limits.high);
  // The caller gets the bare pointer. Until here the unique pointer deletes the curve if a setter
  // throws.
  curve = made.release();
}

// --- Surfaces

void VekFrFStreamUtil::WriteFrFNurbsBipar(VekOzmStream& stream, int, const VekFrFNurbsBipar* surface) const {
  stream.WriteBoolean(surface != nullptr);
  if (!surface) return;
  const int nU = surface->GetNumberOfCPsU(), nV = surface->GetNumberOfCPsV();
  stream.WriteLong(kFormat);
  stream.WriteLong(nU);
  stream.WriteLong(nV);
  stream.WriteLong(surface->GetIndexOffsetU());
  stream.WriteLong(surface->GetIndexOffsetV());
  stream.WriteLong(surface->IsRational());
  double low = 0, high = 0;
  surface->GetLimitsU(low, high);
  WriteLimits(stream, surface->IsLimitedU(), low, high);
  surface->GetLimitsV(low, high);
  WriteLimits(stream, surface->IsLimitedV(), low, high);
  std::vector<VekMathPoint> points(nU * nV);
  // GetOneControlPoint counts from 1 and the buffer from 0, with V running fastest: for nV = 4 the
  // point (2, 3) goes to 1 * 4 + 2 = 6.
  for (int i = 0; i < nU; ++i)
    for (int j = 0; j < nV; ++j) surface->GetOneControlPoint(i + 1, j + 1, points[i * nV + j]);
  stream.WritePoint(points.data(), nU * nV);
  if (surface->IsRational()) stream.WriteDouble(surface->GetWeights(), nU * nV);
  stream.WriteLong(kSurfaceMark);
  stream.WriteKnotVector(surface->GetKnotVectorU());
  stream.WriteKnotVector(surface->GetKnotVectorV());
}

void VekFrFStreamUtil::ReadFrFNurbsBipar(VekOzmStream& stream, VekFrFNurbsBipar*& surface) const {
  surface = nullptr;
  const bool present = stream.Read<bool>();
  if (!present) return;
  ReadInteger(stream);  // the format: there is one
  const int nU = ReadInteger(stream), nV = ReadInteger(stream);
  const int offsetU = ReadInteger(stream), offsetV = ReadInteger(stream), isRational = ReadInteger(stream);
  const Limits limitsU(stream, ratio_), limitsV(stream, ratio_);
  const Poles poles(stream, nU, nV, isRational, ratio_);
  CheckMark(stream, kSurfaceMark);
  const std::unique_ptr<VekKnotVector> u = ReadKnots(stream, ratio_, *tolerance_);
  const std::unique_ptr<VekKnotVector> v = ReadKnots(stream, ratio_, *tolerance_);
  if (!u || !v) return;
  auto made = std::make_unique<VekFrFNurbsBipar>(nullptr, poles.points, isRational, *u, *v, nU, nV, poles.GetWeights(),
                                                 *tolerance_);
  made->SetIndexOffsetU(offsetU);
  if (limitsU.limited) made->SetLimitsU(limitsU.low, limitsU.high);
  made->SetIndexOffsetV(offsetV);
  if (limitsV.limited) made->SetLimitsV(limitsV.low, limitsV.high);
  surface = made.release();
}

// --- Lists and the configuration

void VekFrFStreamUtil::WriteListOfDouble(VekOzmStream& stream, const VekRawColldouble& list) {
  stream.WriteLong(list.Size());
  // The list counts from 1, so its numbers start at &list[1]; an empty list has no such element.
  if (list.Size() > 0) stream.WriteDouble(&list[1], list.Size());
}

void VekFrFStreamUtil::ReadListOfDouble(VekOzmStream& stream, VekRawColldouble& list) {
  // The list is replaced, not extended; the count is read once, before the first number.
  list.RemoveAll();
  for (int left = stream.ReadCount(sizeof(double)); left > 0; --left) list.Append(stream.Read<double>());
}

void VekFrFStreamUtil::WriteListOfInt(VekOzmStream& stream, const VekRawCollint& list) {
  stream.WriteLong(list.Size());
  if (list.Size() > 0) stream.WriteLong(&list[1], list.Size());
}

void VekFrFStreamUtil::ReadListOfInt(VekOzmStream& stream, VekRawCollint& list) {
  list.RemoveAll();
  for (int left = stream.ReadCount(); left > 0; --left) list.Append(ReadInteger(stream));
}

void VekFrFStreamUtil::WriteSoftwareConfiguration(VekOzmStream& stream, VekSoftwareConfiguration* configuration) {
  // The flag is a long of 1 or 0, unlike the Boolean before curves and surfaces.
  // ReadSoftwareConfiguration takes it as an integer and returns null for 0.
  stream.WriteLong(configuration != nullptr);
  if (configuration) VekExtOzmReplay::StreamConfig(configuration, stream);
}

VekSoftwareConfiguration* VekFrFStreamUtil::ReadSoftwareConfiguration(VekOzmStream& stream) {
  return ReadInteger(stream) != 0 ? VekExtOzmReplay::UnStreamConfig(stream) : nullptr;
}
