/*
 * Turns the defining data of geometry into bytes and applies the similarity in `image` on the way:
 * numbers are scaled by a power of the ratio, points and vectors also go through the map. For an
 * identity the bits are copied untouched. Functions go as duplicates into the list `functions`
 * when there is one, with only their index in the bytes; otherwise they are streamed into the
 * bytes. A function that cannot be streamed is first replaced by a chain of quintics, fitted by
 * halving intervals.
 */
#include "VekByteSink.h"

#include <bit>
#include <cmath>
#include <cstring>

#include "VekGeometryContainer.h"
#include "VekHoldsBetween.h"
#include "VekMathPiecewiseXDel.h"
#include "VekMathQuinticX.h"
#include "VekMathStream.h"
#include "VekOzmOutput.h"
#include "VekTolerance.h"

static_assert(std::endian::native == std::endian::little, "files are little-endian; convert here on other machines");

double VekSimilarity::Power(int dimension) const {
  // Multiplies |dimension| times and inverts at the end: ratio 2 with dimension -2 gives 4, then
  // 0.25. Dimension 0 gives 1.
  double power = 1;
  for (int i = std::abs(dimension); i > 0; --i) power *= ratio;
  return dimension < 0 ? 1 / power : power;
}

void VekByteSink::Put(const void* data, size_t length) {
  const uint8_t* const start = static_cast<const uint8_t*>(data);
  bytes.insert(bytes.end(), start, start + length);
}

void VekByteSink::Ints(const int* values, int count) { Put(values, sizeof(int) * static_cast<size_t>(count)); }

void VekByteSink::Numbers(const double* values, int count, int dimension, Sense sense) {
  // Odd numbers change sign under a mirror: ratio 2, dimension 1 and sense -1 give the factor -2.
  // A factor of 1 takes the block copy below.
  const double factor = image.isIdentity ? 1 : image.Power(dimension) * (sense == kOdd ? image.sense : 1);
  if (factor == 1)
    Put(values, sizeof(double) * static_cast<size_t>(count));
  else
    for (int i = 0; i < count; ++i) Put(values[i] * factor);
}

void VekByteSink::Points(const double* xyz, int count) {
  if (image.isIdentity) return Put(xyz, 3 * sizeof(double) * static_cast<size_t>(count));
  for (int i = 0; i < count; ++i, xyz += 3) {
    const VekMathPoint moved = image.map * VekMathPoint(xyz[0], xyz[1], xyz[2]);
    for (int k = 0; k < 3; ++k) Put(moved[k]);
  }
}

void VekByteSink::Vectors(const double* xyz, int count, int dimension) {
  if (image.isIdentity) return Put(xyz, 3 * sizeof(double) * static_cast<size_t>(count));
  // With ratio 2 and dimension 0 the factor is 0.5, so a unit direction that the map doubles comes
  // out with length 1 again.
  const double factor = image.Power(dimension - 1);  // the map itself stretches by the ratio once
  for (int i = 0; i < count; ++i, xyz += 3) {
    const VekMathVector moved = image.map * VekMathVector(xyz[0], xyz[1], xyz[2]);
    for (int k = 0; k < 3; ++k) Put(moved[k] * factor);
  }
}

// Tag 0 stands for null, so GetRecordTag must not return it for an object.
void VekByteSink::Reference(const VekGeometry* object) { Put(object ? GetRecordTag(object) : uint32_t{0}); }

namespace {

// Readers take functions inside functions for forged ones from a depth that no sound one needs.
constexpr int kMostNested = 60;
// Walks the parts depth first and stops at the first chain that uses up all levels. The first call
// to GetDirectComponents only counts, the second fills the array.
bool IsNestedDeeper(const VekMathFunctionGeneral& function, int levels) {
  if (levels == 0) return true;
  std::vector<const VekMathFunctionGeneral*> parts(static_cast<size_t>(function.GetDirectComponents(0, nullptr)));
  function.GetDirectComponents(static_cast<int>(parts.size()), parts.data());
  for (const VekMathFunctionGeneral* const part : parts)
    if (part && IsNestedDeeper(*part, levels - 1)) return true;
  return false;
}

}  // namespace

void VekByteSink::Function(const VekMathFunctionX* function, int dimension, int variableDimension, double low,
                           double high) {
  enum { kNone, kHeld, kStreamed };
  if (!function) return Put(int32_t{kNone});
  Put(int32_t{functions ? kHeld : kStreamed});
  // The function itself is not scaled; two factors go with it, for its values and for its
  // variable. With ratio 2 and variableDimension 1 the second is 0.5, which takes a doubled
  // parameter back to the original one.
  Put(image.isIdentity ? 1.0 : image.Power(dimension));
  Put(image.isIdentity ? 1.0 : image.Power(-variableDimension));
  if (functions) {
    // The size before the insertion is the index of the new entry, counted from 0.
    Put(static_cast<int32_t>(functions->size()));
    functions->emplace_back(function->DeepDuplicate());
    return;
  }
  std::unique_ptr<VekMathFunctionX> stand;
  // `stand` is declared outside this block because `function` points into it until the streaming
  // below is done.
  if (!function->IsStreamable(VekGeometryContainer::kBuildVersion) || IsNestedDeeper(*function, kMostNested)) {
    stand = VekApproximateByQuintics(*function, low, high, tolerance_.Resolution() / 10);
    VekOzmOutput::GetErr() << (std::string("A function of class ") + function->IsA() +
                               " has no form in files; a spline within the resolution is saved.\n");
    function = stand.get();
  }
  VekMathStream stream;
  function->Stream(stream);
  // `start` already allows for the length field that is put next, so the stream lands right behind
  // it.
  const size_t length = stream.GetLength(), start = bytes.size() + sizeof(int32_t);
  Put(static_cast<int32_t>(length));
  bytes.resize(start + length);
  stream.GetMemoryCopy(bytes.data() + start, length);
}

std::unique_ptr<VekMathFunctionX> VekApproximateByQuintics(const VekMathFunctionX& function, double low, double high,
                                                           double tolerance) {
  struct Node {
    double t, f, d, s;
  };
  const auto sample = [&function](double t) {
    Node node{t, 0, 0, 0};
    function.Eval(t, VekEvalUpToSecond, &node.f, &node.d, &node.s);
    return node;
  };
  // An empty or reversed interval is widened to length 1, as the pieces need a positive width.
  if (!(high > low)) high = low + 1;
  constexpr int kFirstPieces = 8, kDepth = 12;  // at a break of the function the halving ends in any case
  // `nodes` holds the accepted joints from left to right, `ahead` is a stack of right ends still
  // to be reached. For 0 to 8 it starts as 8, 7, ... 1, so the first piece tried is 0 to 1.
  std::vector<Node> nodes{sample(low)};
  std::vector<std::pair<Node, int>> ahead;  // the next right ends, nearest last, with the halvings left
  for (int i = kFirstPieces; i > 0; --i)
    ahead.emplace_back(sample(i == kFirstPieces ? high : low + (high - low) * i / kFirstPieces), kDepth);
  while (!ahead.empty()) {
    // Copies, not references: the insertions below may move the contents of both vectors.
    const Node a = nodes.back(), b = ahead.back().first;
    const int left = ahead.back().second;
    const VekMathQuinticX piece(a.f, a.d, a.s, b.f, b.d, b.s, b.t - a.t);
    const auto isClose = [&](double share) {
      const double t = (b.t - a.t) * share;
      return !(std::fabs(piece.Eval(t) - function.Eval(a.t + t)) > tolerance);
    };
    // With no halvings left the piece is taken as it is. The narrowest piece is thus 1/8 of the
    // interval halved 12 times, 1/32768 of it.
    if (left == 0 || VekHoldsBetween(isClose)) {
      nodes.push_back(b);
      ahead.pop_back();
    } else {
      // The midpoint goes on top and becomes the next right end; the old one waits below it for
      // the second half, both with one halving less.
      ahead.back().second = left - 1;
      ahead.emplace_back(sample(0.5 * (a.t + b.t)), left - 1);
    }
  }
  std::vector<double> bounds;
  std::vector<std::unique_ptr<VekMathFunctionX>> pieces;
  for (size_t i = 0; i < nodes.size(); ++i) {
    bounds.push_back(nodes[i].t);
    if (i == 0) continue;
    // Neighbours share the value and both derivatives at their joint, which makes the chain C2.
    // Each piece counts its variable from 0 at its left end.
    const Node &a = nodes[i - 1], &b = nodes[i];
    pieces.push_back(std::make_unique<VekMathQuinticX>(a.f, a.d, a.s, b.f, b.d, b.s, b.t - a.t));
  }
  std::vector<const VekMathFunctionX*> borrowed;
  for (const auto& piece : pieces) borrowed.push_back(piece.get());
  // `pieces` keeps ownership until the chain exists; without the release that follows, each piece
  // would be deleted twice.
  auto chain =
      std::make_unique<VekMathPiecewiseXDel>(static_cast<int>(borrowed.size()), bounds.data(), borrowed.data());
  for (auto& piece : pieces) piece.release();  // the chain owns them now
  return chain;
}
