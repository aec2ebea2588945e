/*
 * Decodes one record from front to back through a position that the reads share. Take moves it on
 * and refuses bytes beyond the record; Int and Numbers build on Take, and the composite reads
 * build on those, so they inherit the checks on length and on finite values. The order of the
 * statements here is part of the format. Require and Fail turn a wrong value into an input error,
 * and objects made so far wait in the source's list until they are finished or dropped.
 */
#include "VekGeometryReader.h"

#include <cmath>
#include <cstring>
#include <string>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometrySource.h"
#include "VekKnotVector.h"
#include "VekMathScaleFunctionX.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathStream.h"
#include "VekMathTransformation.h"
#include "VekSurLimits.h"
#include "VekSurface.h"

int VekGeometryReader::GetVersion() const { return source_.version; }
VekGeoFactory* VekGeometryReader::GetFactory() const { return source_.factory; }
const VekTolerance& VekGeometryReader::GetToleranceObject() const { return source_.factory->GetToleranceObject(); }

void VekGeometryReader::Remember(VekGeometry* object) {
  try {
    source_.unfinished.push_back(object);
  } catch (...) {  // out of memory: nobody else would delete it
    delete object;
    throw;
  }
}

// Newest first, since a later object may be built on an earlier one. The pointer leaves the list
// before the object is deleted.
void VekGeometrySource::DropUnfinished() {
  while (!unfinished.empty()) {
    VekGeometry* const object = unfinished.back();
    unfinished.pop_back();
    delete object;
  }
}

// The byte named is where reading stopped: behind a value that was read and rejected, or at the
// start of one that did not fit.
void VekGeometryReader::Fail(const char* reason) {
  const std::string text = "Byte " + std::to_string(source_.offset + source_.position) + ", object " +
                           std::to_string(source_.tag) + ": " + reason;
  VekGeometricObjectsInputError::Raise(text.c_str());
}

void VekGeometryReader::RequireRightAngle(const VekMathVector& first, const VekMathVector& second) {
  constexpr double kSkew = 1e-6;  // rounding leaves much less
  // Multiplying by both lengths makes this a limit on the cosine of the angle, whatever the
  // lengths: about a millionth of a radian off the right angle.
  Require(std::fabs(first * second) <= kSkew * first.Norm() * second.Norm(), "directions are not at right angles");
}

namespace {

constexpr int kMostDegree = 64;  // no curve needs more, and tables grow with its square

// The next bytes of the record, or null when there are not so many.
const uint8_t* Take(VekGeometrySource& source, size_t bytes) {
  // Compared by subtraction, as position + bytes could overflow with a damaged count. On failure
  // the position stays.
  if (source.length - source.position < bytes) return nullptr;
  const uint8_t* const start = source.data + source.position;
  source.position += bytes;
  return start;
}

}  // namespace

int VekGeometryReader::Int() {
  const uint8_t* const bytes = Take(source_, sizeof(int32_t));
  if (!bytes) Fail("the record is too short");
  int32_t value;
  std::memcpy(&value, bytes, sizeof value);
  return value;
}
int VekGeometryReader::Int(int least, int most) {
  const int value = Int();
  Require(least <= value && value <= most, "a number is out of its range");
  return value;
}
int VekGeometryReader::Count(int least, size_t itemSize) {
  const int count = Int();
  Require(count >= least, "too few items");
  // Divided rather than multiplied, so that a huge count cannot overflow: with 40 bytes left and
  // items of 12, up to 3 pass. A negative count becomes huge in the cast and fails too, unless
  // itemSize is 0.
  Require(itemSize == 0 || static_cast<size_t>(count) <= (source_.length - source_.position) / itemSize,
          "more items than the record holds");
  return count;
}

void VekGeometryReader::Numbers(double* values, int count) {
  const size_t bytes = static_cast<size_t>(count) * sizeof(double);
  const uint8_t* const start = count >= 0 ? Take(source_, bytes) : nullptr;
  if (!start) Fail("the record is too short");
  if (bytes > 0) std::memcpy(values, start, bytes);
  for (int i = 0; i < count; ++i) Require(std::isfinite(values[i]), "a value is not a number");
}
std::vector<double> VekGeometryReader::Numbers(int count) {
  // Tested before the vector is made, or a damaged count could ask for gigabytes.
  Require(count >= 0 && static_cast<size_t>(count) <= (source_.length - source_.position) / sizeof(double),
          "more items than the record holds");
  std::vector<double> values(static_cast<size_t>(count));
  Numbers(values.data(), count);
  return values;
}
double VekGeometryReader::Number() {
  double value;
  Numbers(&value, 1);
  return value;
}
std::pair<double, double> VekGeometryReader::Range() {
  double ends[2];
  Numbers(ends, 2);
  Require(ends[0] <= ends[1], "a range runs backwards");
  return {ends[0], ends[1]};
}
VekMathPoint VekGeometryReader::Point() {
  double xyz[3];
  Numbers(xyz, 3);
  return {xyz[0], xyz[1], xyz[2]};
}
VekMathVector VekGeometryReader::Vector() {
  double xyz[3];
  Numbers(xyz, 3);
  return {xyz[0], xyz[1], xyz[2]};
}

VekMathTransformation VekGeometryReader::Map(bool hasFrame) {
  const auto frame = [this] {
    const VekMathPoint origin = Point();
    // Initialisers in one declaration run from left to right; as arguments of the matrix these
    // reads could come in any order.
    const VekMathVector x = Vector(), y = Vector(), z = Vector();
    return VekMathTransformation(VekMath3x3Matrix(x, y, z), VekMathVector(origin[0], origin[1], origin[2]));
  };
  const VekMathTransformation image = frame();
  if (!hasFrame) return image;
  VekMathTransformation back;
  Require(frame().Inverse(back) == 1, "the frame of a map is flat");
  // Takes a point from the frame to the image: with equal axes, a frame at x = 1 and an image at x
  // = 5 give a shift by 4.
  return image * back;
}

std::unique_ptr<VekKnotVector> VekGeometryReader::Knots() {
  const int degree = Int(1, kMostDegree), initialDegree = Int(0, kMostDegree), periodic = Int(0, 1);
  // The bytes per knot are its value and its multiplicity, 8 + 4: 4 knots need 48, though the two
  // arrays follow one another.
  const int left = Int(), right = Int(), count = Count(2, sizeof(double) + sizeof(int32_t));
  const std::vector<double> knots = Numbers(count);
  std::vector<int> multiplicities(static_cast<size_t>(count));
  for (int& multiplicity : multiplicities) multiplicity = Int(1, degree + 1);
  auto vector = std::make_unique<VekKnotVector>(degree);
  vector->SetNonUniformKnotVector(degree, count, knots.data(), multiplicities.data());
  vector->SetPeriodic(periodic);
  vector->SetIndexOffset(left);
  vector->SetRightIndexOffset(right);
  vector->SetInitialDegree(initialDegree);
  Require(vector->IsSound(), "knots, multiplicities or numbers of added arcs do not suit a curve");
  return vector;
}

std::unique_ptr<VekMathSetOfPointsND> VekGeometryReader::PointSet() {
  const int dimension = Int(1, 1 << 16);
  const int count = Count(0, static_cast<size_t>(dimension) * sizeof(double));
  auto set = std::make_unique<VekMathSetOfPointsND>(dimension, count);
  std::vector<double> row(static_cast<size_t>(dimension));
  for (int i = 0; i < count; ++i) {
    Numbers(row.data(), dimension);
    set->AddPoint(row.data());
  }
  return set;
}

VekGeometry* VekGeometryReader::Reference(unsigned type, bool nullAllowed) {
  const uint32_t tag = static_cast<uint32_t>(Int());
  if (tag == 0) {
    Require(nullAllowed, "a reference is missing");
    return nullptr;
  }
  VekGeometry* const object = source_.Find(tag);
  Require(object != nullptr, "a reference leads to no earlier object");
  // Reference<T> casts without a check of its own and relies on this one.
  Require(object->IsATypeOf(type), "a reference leads to an object of a wrong type");
  return object;
}

VekCrvParam VekGeometryReader::Param(const VekCurve* curve) {
  double values[2];
  Numbers(values, 2);
  const int arc = Int();
  const VekCrvParam byValue = curve->CreateParam(values[0]);
  if (byValue.GetArc() == arc && byValue.GetLocalParam() == values[1]) return byValue;
  // A parameter may stand on the arc before its knot, or have been made from its local value. When the arcs have
  // changed, or the arc never existed, the place follows from the value.
  const int first = curve->GetKnotVector() ? curve->GetKnotVector()->GetFirstArc() : 1;
  // Without a knot vector arcs count from 1: a curve of 3 arcs takes 1 to 3, and 4 falls back to
  // the value.
  if (arc < first || arc >= first + curve->GetNumberOfArcs()) return byValue;
  const VekCrvParam byArc = curve->CreateParam(values[1], arc);
  // The recorded arc wins if its place agrees with the global value within Epsg. At a knot this
  // keeps the end of arc 1 from turning into the start of arc 2.
  return std::fabs(byArc.GetParam() - values[0]) <= GetToleranceObject().Epsg() ? byArc : byValue;
}

VekSurParam VekGeometryReader::Param(const VekSurface* surface) {
  double values[2];
  Numbers(values, 2);
  const int patchU = Int(), patchV = Int();
  VekSurParam param = surface->CreateParam(values[0], values[1]);
  if (param.GetPatchU() == patchU && param.GetPatchV() == patchV) return param;
  const VekSurParamReference* const reference = surface->GetParamReference();
  // A surface without an axis in a direction has the one patch 1 there; with an axis, a patch
  // exists if clamping leaves it as it is.
  const auto exists = [](const VekSurPatchAxis* axis, int patch) {
    return axis ? axis->Clamp(patch) == patch : patch == 1;
  };
  if (exists(reference->GetAxisU(), patchU) && exists(reference->GetAxisV(), patchV)) param.SetPatches(patchU, patchV);
  return param;
}

VekCrvLimits VekGeometryReader::Limits(const VekCurve* curve) {
  VekCrvLimits limits;
  if (Int() != 0) return limits;
  // A statement of its own, since the order in which arguments are evaluated is not fixed and the
  // low end comes first in the record.
  const VekCrvParam low = Param(curve);
  limits.SetExtremities(low, Param(curve));
  return limits;
}
VekSurLimits VekGeometryReader::Limits(const VekSurface* surface) {
  VekSurLimits limits;
  if (const int state = Int(); state != 0) {
    limits.SetState(state);
    return limits;
  }
  const VekSurParam low = Param(surface);
  return VekSurLimits(low, Param(surface));
}

std::unique_ptr<VekMathFunctionX> VekGeometryReader::Function(bool nullAllowed) {
  enum { kNone, kHeld, kStreamed };
  const int form = Int(kNone, kStreamed);
  if (form == kNone) {
    Require(nullAllowed, "a function is missing");
    return nullptr;
  }
  double factors[2];  // of the value and of the variable
  Numbers(factors, 2);
  Require(factors[0] != 0 && factors[1] != 0, "a function without extent");
  std::unique_ptr<VekMathFunctionX> function;
  if (form == kHeld) {
    Require(source_.functions != nullptr, "a function that is not in the record");
    // An empty list gives the range 0 to -1, which rejects whatever number is read. The function
    // is moved out of its place, so a second reference to the same place finds null and fails
    // below.
    const int place = Int(0, static_cast<int>(source_.functions->size()) - 1);
    function = std::move((*source_.functions)[static_cast<size_t>(place)]);
  } else {
    const int length = Count(1, 1);
    VekMathStream stream(Take(source_, static_cast<size_t>(length)), static_cast<size_t>(length));
    VekMathFunctionX* read = nullptr;
    VekMathFunctionGeneral::UnStream(stream, read, GetToleranceObject());
    function.reset(read);
  }
  Require(function != nullptr, "a function of an unknown class");
  if (factors[0] == 1 && factors[1] == 1) return function;
  // The scaled function is built around one that ends with this call, so a deep copy leaves in its
  // place.
  const VekMathScaleFunctionX scaled(function.get(), factors[0], factors[1]);
  return std::unique_ptr<VekMathFunctionX>(scaled.DeepDuplicate());
}
