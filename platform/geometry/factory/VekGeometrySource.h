#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "VekMathFunctionX.h"

class VekGeoFactory;
class VekGeometry;

// The record that a VekGeometryReader reads, and what its references lead to.
class VekGeometrySource {
 public:
  const uint8_t* data = nullptr;  // of this record only
  size_t length = 0, position = 0;
  size_t offset = 0;  // of the record in its file, for messages
  uint32_t tag = 0;
  int version = 1;
  VekGeoFactory* factory = nullptr;
  // Copies made in memory pass functions on unchanged: a record refers to them by their index here.
  std::vector<std::unique_ptr<VekMathFunctionX>>* functions = nullptr;

  virtual VekGeometry* Find(uint32_t recordedTag) = 0;  // null for an unknown one

  // Objects that were made and are not in a container yet. What cannot be finished is deleted.
  std::vector<VekGeometry*> unfinished;
  void DropUnfinished();

 protected:
  ~VekGeometrySource() { DropUnfinished(); }
};
