#pragma once

#include <cstdint>

class VekGeometry;

// What the memory of a removed object contains: its former class, its tag and the fact that it is removed. Counting
// references on it has no effect, so a late release or unlock is harmless.
//
// A removed curve, surface or point still is one, with the operations of its family: to evaluate it is an input error.
// Parameters and limits that outlive it keep their values, and find no knots or patches.
class VekRemovedGeometry {
 public:
  // Destroys an object and leaves its shell there.
  static void Replace(VekGeometry* object);
  [[noreturn]] static void Refuse();  // to compute anything of it

 private:
  template <class Base>
  class Shell;
  template <class Base, class... Data>
  static void Put(VekGeometry* object, Data... data);
  static void Mark(VekGeometry& shell, unsigned type, uint32_t tag);
  static unsigned GetTypeOf(const VekGeometry& shell);
};
