#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <mutex>
#include <unordered_map>
#include <vector>

class VekCurve;
class VekEdgeCurve;
class VekGeometry;
class VekGeometryContainer;

// Finds the edge curves that hold a curve. A question looks at the objects that were made since the last one only, so
// that many questions about a large model don't walk it again and again. Safe between threads.
class VekEdgeCurveTable {
 public:
  // The newest edge curve that is, or holds, the curve and passes the test. Null without one.
  VekEdgeCurve* FindNewest(VekGeometryContainer& container, const VekCurve* curve,
                           const std::function<bool(const VekEdgeCurve*)>& test);
  void NoteBasis(const VekGeometry* object, const VekGeometry* basis);  // an object is put onto something new
  void NoteInserted(uint32_t tag);                                      // an object came with a tag of its own

 private:
  void Add(const VekGeometry* curve, const VekGeometry* edge);
  void Update(VekGeometryContainer& container);

  std::mutex busy_;
  uint32_t seen_ = 0;                                           // the last tag that was looked at
  std::unordered_map<uint32_t, std::vector<uint32_t>> owners_;  // tags, as the memory of removed objects is used again
  size_t entries_ = 0, most_ = 0;                               // beyond `most_`, removed objects are taken out
};
