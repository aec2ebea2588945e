/*
 * Saves a set of points to a stream and rebuilds it in the same one of three forms. UnStream reads
 * the items in exactly the order in which Stream writes them, so a change to one needs the same
 * change in the other. The form in the head decides which parts follow.
 */
#include <memory>
#include <vector>

#include "VekMathSetOfPointsND.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathStream.h"

namespace {

// These numbers are stored in the stream; renumbering them would make existing data read as
// another form.
enum Form : int { Plain = 0, WithTangents = 1, WithVectors = 2 };

// The form with vectors is tested first, so that a set which also passes as one with two tangents
// does not lose its vectors.
Form FormOf(const VekMathSetOfPointsND& set) {
  if (dynamic_cast<const VekMathSetOfPointsNDWithVectors*>(&set)) return WithVectors;
  return dynamic_cast<const VekMathSetOfPointsNDTwoTangents*>(&set) ? WithTangents : Plain;
}

std::unique_ptr<VekMathSetOfPointsND> Make(int form, int dimension, int count) {
  if (form == WithVectors) return std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension, count);
  if (form == WithTangents) return std::make_unique<VekMathSetOfPointsNDTwoTangents>(dimension, count);
  return std::make_unique<VekMathSetOfPointsND>(dimension, count);
}

}  // namespace

// Form, dimension and number of points; the points, with their vectors where they have some; the end tangents that were
// set.
void VekMathSetOfPointsND::Stream(VekMathStream& stream) const {
  const Form form = FormOf(*this);
  const int head[] = {form, dim_, count_};
  stream.WriteLong(head, 3, "SetOfPoints");
  stream.WriteDouble(GetData(), dim_ * count_);
  if (form == WithVectors) stream.WriteDouble(vectors_.data(), dim_ * count_);
  if (form == Plain) return;
  for (const auto& tangent : tangents_) {
    // The flag is written for a missing tangent too, since the reader expects one for either end.
    stream.WriteBoolean(!tangent.empty());
    if (!tangent.empty()) stream.WriteDouble(tangent.data(), dim_);
  }
}

// The caller owns the returned set.
VekMathSetOfPointsND* VekMathSetOfPointsND::UnStream(VekMathStream& stream) {
  const int form = stream.Read<int>();
  const int dimension = stream.ReadCount();
  // The count is held against the bytes that are left before anything is allocated: in dimension 3
  // a point takes 24 bytes, so 240 bytes admit at most 10 points.
  const int count = stream.ReadCount(sizeof(double) * static_cast<size_t>(dimension));
  if (form < Plain || form > WithVectors || dimension == 0) stream.Fail("a set of points", "another object");
  // Held by a unique_ptr until the end, so a read that throws does not leak the set.
  auto set = Make(form, dimension, count);
  const size_t size = static_cast<size_t>(dimension);
  std::vector<double> points(size * static_cast<size_t>(count)), vectors(form == WithVectors ? points.size() : 0);
  stream.ReadDouble(points.data(), static_cast<int>(points.size()));
  stream.ReadDouble(vectors.data(), static_cast<int>(vectors.size()));
  for (size_t i = 0; i < static_cast<size_t>(count); ++i)
    if (form == WithVectors)
      static_cast<VekMathSetOfPointsNDWithVectors&>(*set).AddPointWithVector(&points[i * size], &vectors[i * size]);
    else
      set->AddPoint(&points[i * size]);
  for (int end = 0; form != Plain && end < 2; ++end) {
    const bool isSet = stream.Read<bool>();
    if (!isSet) continue;
    std::vector<double> tangent(size);
    stream.ReadDouble(tangent.data(), dimension);
    set->SetTangent(end, tangent.data());
  }
  return set.release();
}
