#pragma once

#include "PelmoraExport.h"

class VekGeometry;
class VekGeometryReader;

// One row of the table of kinds that a container can read. Each class registers its own beside its code:
//
//   void VekCircle::Write(VekGeometryWriter& out) const {      // any order, but the same in both
//     out.Point(centre_);                                      // moves with the model
//     out.Vector(d1_);                                         // a direction: turns, keeps its length
//     out.Vector(d2_);
//     out.Number(radius_, VekGeometryWriter::kLength);         // grows with the model
//     out.Range(maxLow_, maxHigh_, VekGeometryWriter::kLength);
//   }
//   static VekGeometry* ReadCircle(VekGeometryReader& in) {
//     const VekMathPoint centre = in.Point();
//     const VekMathVector d1 = in.Vector(), d2 = in.Vector();
//     const double radius = in.Number();
//     in.Require(radius > 0, "radius");                        // whatever the constructor relies on
//     const auto [low, high] = in.Range();
//     return in.Make<VekCircle>(centre, d1, d2, radius, low, high);
//   }
//   static const VekGeometryKind kind(VekCircle::kType, "VekCircle", &ReadCircle);
//
// A read function gets data that may be damaged: the reader checks lengths and numbers (they fit into the data and are
// finite), the function checks their meaning.
class PELMORA_EXPORT VekGeometryKind {
 public:
  using ReadFunction = VekGeometry* (*)(VekGeometryReader&);
  // A later version may write more at the end; the reader has the version of the data.
  VekGeometryKind(unsigned type, const char* name, ReadFunction read, int version = 1) noexcept;
  VekGeometryKind(const VekGeometryKind&) = delete;

  static const VekGeometryKind* Find(unsigned type) noexcept;                  // null for an unknown type
  static const VekGeometryKind* Next(const VekGeometryKind* former) noexcept;  // all rows: null gives the first

  const unsigned type;
  const char* const name;
  const ReadFunction read;
  const int version;

 private:
  const VekGeometryKind* next_;
};
