/*
 * Interpolates a set of points by a curve of degree five, finding the missing first and second
 * derivatives by least jerk. The constructor does the whole run: it checks the input, settles the
 * parameters, then lets the solver fill the derivative sets, which may be the caller's own. What
 * is thrown on the way comes back through its error argument, and the factory throws it again once
 * the half-made object is gone. The rest serves record and replay: writer and reader share one
 * order of items, and replay scales lengths, ratios and inverse lengths each by its own exponent.
 */
#include "pelmora/intersection/VekCrvQuinticInterpolationCx2.h"

#include <algorithm>
#include <cmath>

#include "VekCreateCloneAndMovePCurve.h"
#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekGeoOpInError.h"
#include "VekIdOf.h"
#include "VekLeastJerk.h"
#include "VekOzmObjectBuilder.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekTimerOf.h"
#include "VekUnicodeString.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasScale = 2, kNewest = 2 };

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

// Does not return. Thrown inside the constructor, the error ends up in its error argument; thrown
// from the check at the head of the factory, it goes straight to the caller.
[[noreturn]] static void Refuse() {
  auto* const error = new VekGeoOpInError(0);
  error->SetParameters(1, "VekCreateCrvQuinticInterpolation");
  error->Throw(__FILE__, __LINE__);
}

// Absent derivative sets are allowed, absent points are not. A given set must have the shape of
// the points, because Compute hands bare arrays to the solver with one count and one dimension for
// them together. The parameters stay unnamed here: SetParameters tests them, since it also has to
// test the ones it makes itself.
void VekCheckQuinticInterpolationInputs(const VekMathSetOfPointsND* points, const double*,
                                        const VekMathSetOfPointsND* first, const VekMathSetOfPointsND* second) {
  if (!points) Refuse();
  for (const VekMathSetOfPointsND* set : {first, second})
    if (set &&
        (set->GetNumberOfPoints() != points->GetNumberOfPoints() || set->GetDimension() != points->GetDimension()))
      Refuse();
}

// The base class needs a set before the body can test the pointer, so null points are replaced by
// a set made just for this, and the check in the body then refuses them.
VekCrvQuinticInterpolationCx2::VekCrvQuinticInterpolationCx2(VekGeoFactory* factory,
                                                             VekSoftwareConfiguration* configuration,
                                                             const VekMathSetOfPointsND* points,
                                                             const double* parameters, VekMathSetOfPointsND* first,
                                                             VekMathSetOfPointsND* second, const int* flags, int option,
                                                             VekError*& error)
    : VekQuinticInterpolation(factory, points ? *points : VekMathSetOfPointsND(1)),
      configuration_(configuration),
      hasParameters_(parameters),
      hasFirst_(first),
      hasSecond_(second),
      option_(option) {
  // An exception must not leave the constructor: the caller reads `error` instead. If it is set,
  // the object exists but has no result, and has to be deleted.
  error = nullptr;
  try {
    VekCheckQuinticInterpolationInputs(points, parameters, first, second);
    SetParameters(parameters);
    Compute(first, second, flags);
  } catch (VekError::ThrowSmartPtr& caught) {
    error = caught.Detach();
  }
}

VekCrvQuinticInterpolationCx2::~VekCrvQuinticInterpolationCx2() = default;

// Copies the given parameters, or makes them from the lengths of the chords, starting at 0. Either
// way they end up strictly increasing with finite differences, or the input is refused.
void VekCrvQuinticInterpolationCx2::SetParameters(const double* parameters) {
  const int n = GetNumberOfPoints(), dim = points_.GetDimension();
  if (n < 2) Refuse();
  const double* const data = points_.GetData();
  // With parameters from the caller, the test at the end of this method would not notice a
  // coordinate that is infinite or not a number, so the coordinates are tested here in both cases.
  if (!std::all_of(data, data + static_cast<size_t>(n) * static_cast<size_t>(dim),
                   [](double x) { return std::isfinite(x); }))
    Refuse();
  if (parameters) {
    params_.assign(parameters, parameters + n);
  } else {
    std::vector<double> chords;
    double whole = 0;
    for (int i = 1; i < n; ++i) {
      double chord = 0;
      // Nesting hypot coordinate by coordinate gives the length in any dimension without squares
      // that could overflow.
      for (int k = 0; k < dim; ++k) chord = std::hypot(chord, points_[i][k] - points_[i - 1][k]);
      chords.push_back(chord), whole += chord;
    }
    // Coincident places need some difference of parameters.
    const double least = whole > 0 ? 1e-3 * whole / (n - 1) : 1;
    // For chords 3, 0 and 1 the whole is 4 and the least step 4e-3 / 3, about 0.00133; the
    // parameters become 0, 3, 3.00133 and 4.00133. If the points coincide altogether, the step is
    // 1 and they become 0, 1, 2 and so on.
    params_.assign(1, 0.);
    for (const double chord : chords) params_.push_back(params_.back() + std::max(chord, least));
  }
  // The comparison is negated so that a parameter that is not a number is refused too. The
  // difference is tested as well as the order, because two finite parameters such as -1e308 and
  // 1e308 are in order but their difference overflows.
  for (int i = 0; i + 1 < n; ++i)
    if (!(params_[static_cast<size_t>(i)] < params_[static_cast<size_t>(i) + 1]) ||
        !std::isfinite(params_[static_cast<size_t>(i) + 1] - params_[static_cast<size_t>(i)]))
      Refuse();
}

// Runs the solver on the points and two derivative sets, which it changes in place. A set from the
// caller therefore serves both as input, where a flag holds its row, and as output.
void VekCrvQuinticInterpolationCx2::Compute(VekMathSetOfPointsND* first, VekMathSetOfPointsND* second,
                                            const int* flags) {
  const int n = GetNumberOfPoints(), dim = points_.GetDimension();
  flags_.assign(static_cast<size_t>(n), 0);
  // In a flag, 1 holds the first derivative at that point and 2 the second. The mask drops bits
  // for sets that were not given, or the zeros put in below would be held as if they were wanted:
  // flag 3 with just a first set becomes 1. Without flags nothing is held, even if sets are given.
  if (flags)
    for (size_t i = 0; i < flags_.size(); ++i) flags_[i] = flags[i] & ((first ? 1 : 0) | (second ? 2 : 0));
  VekMathSetOfPointsND* const given[2] = {first, second};
  VekMathSetOfPointsND* found[2];
  for (int k = 0; k < 2; ++k) {
    found[k] = given[k];
    if (found[k]) continue;
    own_[k] = std::make_unique<VekMathSetOfPointsND>(dim, n);
    const std::vector<double> zero(static_cast<size_t>(dim));
    // The rows have to be added one by one: the solver writes through GetData, and later readers
    // go by the number of points in the set.
    for (int i = 0; i < n; ++i) own_[k]->AddPoint(zero.data());
    found[k] = own_[k].get();
  }
  VekMinimizeJerk({params_.data(), n, dim, points_.GetData(), found[0]->GetData(), found[1]->GetData()}, flags_.data());
  // Set after the solver has returned, because IsRecordable and DumpOutput take `first_` as the
  // sign that there is a result. Both are plain pointers: sets that came from the caller must live
  // as long as this object is recorded, dumped or validated.
  first_ = found[0], second_ = found[1];
}

// --- Factories

VekQuinticInterpolation* VekPrivCreateCrvQuinticInterpolation(VekGeoFactory* factory,
                                                              VekSoftwareConfiguration* configuration,
                                                              const VekMathSetOfPointsND* points, const double* params,
                                                              VekMathSetOfPointsND* d1, VekMathSetOfPointsND* d2,
                                                              const int* flags, int option) {
  // Tested before anything is built, so that a wrong shape is thrown from here directly. The
  // constructor repeats the test for those who call it without this factory.
  VekCheckQuinticInterpolationInputs(points, params, d1, d2);
  VekError* error = nullptr;
  auto interpolation = std::make_unique<VekCrvQuinticInterpolationCx2>(factory, configuration, points, params, d1, d2,
                                                                       flags, option, error);
  if (!error) return interpolation.release();
  // The object goes first, then its error is thrown; the error was detached and does not depend on
  // it. On success the caller owns the object.
  interpolation.reset();
  error->Throw(__FILE__, __LINE__);
}

VekQuinticInterpolation* VekCreateCrvQuinticInterpolationCx5(VekGeoFactory* factory, const VekMathSetOfPointsND* points,
                                                             const double* params, VekMathSetOfPointsND* first,
                                                             VekMathSetOfPointsND* second, const int* flags,
                                                             VekSkillValue skill) {
  // The skill arrives as the option, which WriteInput puts in the record. It does not put off the
  // run: the derivatives are computed in the constructor whatever its value.
  return VekPrivCreateCrvQuinticInterpolation(factory, nullptr, points, params, first, second, flags, skill);
}

VekQuinticInterpolation* OldDeprecatedVekCreateCrvQuinticInterpolation(
    VekGeoFactory* factory, const VekMathSetOfPointsND* points, const double* params, VekMathSetOfPointsND* first,
    VekMathSetOfPointsND* second, const int* flags, VekSkillValue skill, VekSoftwareConfiguration* configuration) {
  return VekPrivCreateCrvQuinticInterpolation(factory, configuration, points, params, first, second, flags, skill);
}

VekQuinticInterpolation* OldDeprecatedCreateCrvQuinticInterpolation(
    VekGeoFactory* factory, const VekMathSetOfPointsND* points, const double* params, VekMathSetOfPointsND* first,
    VekMathSetOfPointsND* second, const int* flags, VekSkillValue skill, VekSoftwareConfiguration* configuration) {
  return VekPrivCreateCrvQuinticInterpolation(factory, configuration, points, params, first, second, flags, skill);
}

// The platform's function of its own name calls this one.
static VekQuinticInterpolation* Build(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      const VekMathSetOfPointsND* points, const double* params,
                                      VekMathSetOfPointsND* d1, VekMathSetOfPointsND* d2, const int* flags,
                                      VekSkillValue runNow) {
  return VekPrivCreateCrvQuinticInterpolation(factory, configuration, points, params, d1, d2, flags, runNow);
}
// The initializer runs for its side effect when the library is loaded; the value gives the static
// something to hold.
static const bool isRegistered = [] {
  VekOzmObjectBuilder builder;
  builder.crvQuinticInterpolation = &Build;
  VekRegisterOzmObjectBuilder(builder);
  return true;
}();

// --- Record, replay and dumps

static void WriteRows(VekOzmStream& stream, const VekMathSetOfPointsND& rows) {
  // Dimension, number of rows, then the values row by row in one block. ReadRows expects this
  // order.
  stream.WriteLong(rows.GetDimension());
  stream.WriteLong(rows.GetNumberOfPoints());
  stream.WriteDouble(rows.GetData(), rows.GetDimension() * rows.GetNumberOfPoints());
}

// Points are lengths, first derivatives ratios of lengths, second ones inverse lengths: exponents 1, 0 and -1.
static std::unique_ptr<VekMathSetOfPointsND> ReadRows(VekOzmStream& stream, const ScaleManager* scale, int exponent) {
  const int dim = stream.Read<int>();
  // Tested before the dimension is turned into an unsigned size, where a negative one would become
  // huge.
  if (dim < 1) stream.Fail("a dimension", "none");
  const int n = stream.ReadCount(static_cast<size_t>(dim) * sizeof(double));
  auto rows = std::make_unique<VekMathSetOfPointsND>(dim, n);
  std::vector<double> row(static_cast<size_t>(dim));
  for (int i = 0; i < n; ++i) {
    stream.ReadDouble(row.data(), dim);
    // Without a scale manager the values stay as recorded.
    if (scale)
      for (double& value : row) scale->ScaleDouble(value, exponent);
    rows->AddPoint(row.data());
  }
  return rows;
}

const VekString* VekCrvQuinticInterpolationCx2::GetOperatorId() { return VekIdOf<"VekCrvQuinticInterpolation">(); }
VekGeoOpTimer* VekCrvQuinticInterpolationCx2::GetTimer() { return VekTimerOf<"VekCrvQuinticInterpolation">(); }

VekExtOzmReplay* VekCrvQuinticInterpolationCx2::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  // A null answer means that there is nothing to record, as after a failed run.
  return first_ ? VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest) : nullptr;
}

// The loader reads these items in exactly this order; a new item needs a new version there. The
// derivative sets go out as the solver left them, along with the masked flags that tell which rows
// were held.
void VekCrvQuinticInterpolationCx2::WriteInput(VekOzmStream& stream) {
  ScaleManager::WriteScaleInfo(stream);
  WriteRows(stream, points_);
  stream.WriteBoolean(hasParameters_);
  // Parameters made from the chords are not written: replay makes them again from the points.
  if (hasParameters_) stream.WriteDouble(params_.data(), GetNumberOfPoints());
  stream.WriteBoolean(hasFirst_);
  if (hasFirst_) WriteRows(stream, *first_);
  stream.WriteBoolean(hasSecond_);
  if (hasSecond_) WriteRows(stream, *second_);
  stream.WriteLong(flags_.data(), GetNumberOfPoints());
  stream.WriteLong(option_);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

// Reads what WriteInput wrote and runs the operator again through the same factory as other
// callers.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCrvQuinticInterpolation(VekOzmStream& stream, short,
                                                                            short version) {
  double recordedScale = 1;
  // Older records carry no scale, so theirs stays 1.
  if (version >= kHasScale) ScaleManager::ReadScaleInfo(stream, recordedScale);
  ScaleManager* manager = nullptr;
  ScaleManager::GetScaleManager(recordedScale, VekUnicodeString("VekCrvQuinticInterpolation"), manager);
  // Owns the manager until the operator takes it over at the end; an exception while reading then
  // does not leak it. The plain pointer stays in use for the reads.
  std::unique_ptr<ScaleManager> scale(manager);
  const std::unique_ptr<VekMathSetOfPointsND> points = ReadRows(stream, manager, 1);
  const int n = points->GetNumberOfPoints();
  std::vector<double> params;
  if (stream.Read<bool>()) params.resize(static_cast<size_t>(n)), stream.ReadDouble(params.data(), n);
  // Parameters scale along with the points, which is why first derivatives keep exponent 0. If
  // lengths grow by 10, second derivatives shrink by 10, hence -1. An empty array stands for
  // parameters that were not recorded.
  if (scale) scale->ScaleDoubleArray(params.data(), static_cast<int>(params.size()));
  VekMathSetOfPointsND* sets[2] = {nullptr, nullptr};
  for (VekMathSetOfPointsND*& set : sets) {
    if (!stream.Read<bool>()) continue;
    set = ReadRows(stream, manager, &set == sets ? 0 : -1).release();
    // The operator keeps plain pointers to these sets, so they must outlive this function; the
    // replay context deletes them later.
    stream.GetReplayContext()->AddToolsToDelete(set);
  }
  std::vector<int> flags(static_cast<size_t>(n));
  stream.ReadLong(flags.data(), n);
  const int option = stream.Read<int>();
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekQuinticInterpolation* const op = VekPrivCreateCrvQuinticInterpolation(nullptr, configuration, points.get(),
                                                                           params.empty() ? nullptr : params.data(),
                                                                           sets[0], sets[1], flags.data(), option);
  if (op) ScaleManager::SetScaleManager(op, scale.release());
  return op;
}
static const VekReplayLoader loader("VekCrvQuinticInterpolation", &VekLoadVekCrvQuinticInterpolation);

void VekCrvQuinticInterpolationCx2::WriteOutput(VekOzmStream& stream) {
  // Both sets are written, whether given or made here, and the first derivatives come first: the
  // dump and the validation read them back in that order.
  WriteRows(stream, *first_);
  WriteRows(stream, *second_);
}

static void Tell(VekOzmOutput& out, const VekMathSetOfPointsND& rows, const char* what) {
  out << what << " :\n";
  for (int i = 0; i < rows.GetNumberOfPoints(); ++i) {
    for (int k = 0; k < rows.GetDimension(); ++k) out << rows[i][k] << " ";
    out << "\n";
  }
}

void VekCrvQuinticInterpolationCx2::DumpOutput(VekOzmOutput& out) {
  if (!first_) return;
  Tell(out, *first_, "First derivatives");
  Tell(out, *second_, "Second derivatives");
}

void VekCrvQuinticInterpolationCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // The manager that the loader attached to this operator, so that recorded results are scaled
  // like the replayed ones.
  const ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  Tell(out, *ReadRows(stream, scale, 0), "First derivatives");
  Tell(out, *ReadRows(stream, scale, -1), "Second derivatives");
}

// Compares each recorded set with the one just computed, with a tolerance relative to the largest
// value of the set: if that is 200, values may differ by 2e-4. For a set of zeros the recorded
// values have to be zero too.
uchar VekCrvQuinticInterpolationCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  bool agrees = true;
  for (const VekMathSetOfPointsND* own : {first_, second_}) {
    // Read even if the first set already disagreed, which keeps the stream in step.
    const std::unique_ptr<VekMathSetOfPointsND> recorded =
        ReadRows(stream, ScaleManager::GetScaleManager(this), own == first_ ? 0 : -1);
    const int n = own->GetNumberOfPoints() * own->GetDimension();
    // The shapes are compared first; the loops below stop at once if they differ, so they do not
    // index past the recorded rows.
    agrees = agrees && recorded->GetNumberOfPoints() == own->GetNumberOfPoints() &&
             recorded->GetDimension() == own->GetDimension();
    double largest = 0;
    for (int i = 0; i < n && agrees; ++i) largest = std::max(largest, std::fabs(own->GetData()[i]));
    for (int i = 0; i < n && agrees; ++i)
      agrees = std::fabs(own->GetData()[i] - recorded->GetData()[i]) <= 1e-6 * largest;
  }
  if (!agrees) out << "The derivatives are different.\n";
  return agrees;
}
