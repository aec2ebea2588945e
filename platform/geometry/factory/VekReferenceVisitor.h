#pragma once

class VekGeometry;

// Receives the objects that another one is built on. Null pointers are allowed and ignored.
class VekReferenceVisitor {
 public:
  virtual void Part(const VekGeometry* object) = 0;   // belongs to the visited object and is copied with it
  virtual void Basis(const VekGeometry* object) = 0;  // support, profile, spine: copies in the same container share it

 protected:
  ~VekReferenceVisitor() = default;
};
