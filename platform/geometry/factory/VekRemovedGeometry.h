#pragma once

#include "VekGeometricObjectsInputError.h"
#include "VekGeometry.h"
#include "VekGeometryKind.h"

// Adds 16 functions to the table of virtual functions, after those of the base. Curves and surfaces have theirs at the
// same places, so whoever evaluates one that was removed gets an error.
template <int Row>
class VekRemovedFunctions : public VekRemovedFunctions<Row - 1> {
 protected:
  using VekRemovedFunctions<Row - 1>::VekRemovedFunctions;
  template <int>
  struct Place {};
  using VekRemovedFunctions<Row - 1>::Refuse;
  virtual void Refuse(Place<0>) { this->Refuse(); }
  virtual void Refuse(Place<1>) { this->Refuse(); }
  virtual void Refuse(Place<2>) { this->Refuse(); }
  virtual void Refuse(Place<3>) { this->Refuse(); }
  virtual void Refuse(Place<4>) { this->Refuse(); }
  virtual void Refuse(Place<5>) { this->Refuse(); }
  virtual void Refuse(Place<6>) { this->Refuse(); }
  virtual void Refuse(Place<7>) { this->Refuse(); }
  virtual void Refuse(Place<8>) { this->Refuse(); }
  virtual void Refuse(Place<9>) { this->Refuse(); }
  virtual void Refuse(Place<10>) { this->Refuse(); }
  virtual void Refuse(Place<11>) { this->Refuse(); }
  virtual void Refuse(Place<12>) { this->Refuse(); }
  virtual void Refuse(Place<13>) { this->Refuse(); }
  virtual void Refuse(Place<14>) { this->Refuse(); }
  virtual void Refuse(Place<15>) { this->Refuse(); }
};

template <>
class VekRemovedFunctions<0> : public VekGeometry {
 protected:
  using VekGeometry::VekGeometry;
  // Reads nothing of the object: the callers pass other arguments than these functions have.
  [[noreturn]] static void Refuse() { VekGeometricObjectsInputError::Raise("The object was removed"); }
};

// What stands in the memory of a removed object: enough to tell what it was and that it is gone. Counting on it does
// nothing, so a late release or unlock is harmless. It is no curve or surface any more, so nobody looks for the data of
// one behind it. It has no members: what follows is 0 there, and parameters find a reference without knots.
class VekRemovedGeometry final : public VekRemovedFunctions<4> {
 public:
  VekRemovedGeometry(unsigned type, uint32_t tag) : VekRemovedFunctions(nullptr) {
    tag_ = tag;
    changes_.store(type, std::memory_order_relaxed);  // nothing changes any more
    // Far from any end of a count.
    holds_.store((uint64_t{1} << 63) | (uint64_t{1} << 30), std::memory_order_relaxed);
  }
  unsigned GetType() const override { return GetChangeCounter(); }
  const char* IsA() const override {
    const VekGeometryKind* const kind = VekGeometryKind::Find(GetType());
    return kind ? kind->name : "VekGeometry";
  }
  unsigned GetState() const override { return kRemoved; }
  int GetUseCount() const override { return 0; }
  VekGeometry* GetFace() const override { return nullptr; }
  void Write(VekGeometryWriter&) const override {}
};
