/*
 * Turns a geometry object into an inert one at the same address, so that pointers to it still lead
 * to something that answers. Replace chooses the family, Put saves type and tag, destroys the
 * object and constructs a shell in its memory, and Mark writes the saved values into the shell.
 * From then on virtual calls reach the overrides here: questions about state get fixed answers,
 * while evaluation ends in Refuse. The order matters, since type and tag can be read only before
 * the destruction and written only after the construction.
 */
#include "VekRemovedGeometry.h"

#include <memory>
#include <new>

#include "VekAllChanges.h"
#include "VekCurveEquations.h"
#include "VekEdgeCurve.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekPCurve.h"
#include "VekPoint.h"
#include "VekSurface.h"

// Must not return: CreateEquations and its like have a result type but no return statement, which
// holds only because this is declared noreturn.
void VekRemovedGeometry::Refuse() { VekGeometricObjectsInputError::Raise("The object was removed"); }

// The common part. It has no members, so it fits wherever an object of the family was. It is of no other type than the
// family: nobody looks for the data of a plane behind what is left of one.
template <class Base>
class VekRemovedGeometry::Shell : public Base {
 public:
  // Passes on what the base class needs to be constructed: the surface for a VekPCurve, a null
  // factory for the others.
  template <class... Data>
  explicit Shell(Data... data) : Base(data...) {}
  // Answers with the former type that Mark stored, not with the type of the base class, so a
  // removed object still names its exact class.
  unsigned GetType() const override { return GetTypeOf(*this); }
  // Falls back to the general name if no kind is found for the stored type.
  const char* IsA() const override {
    const VekGeometryKind* const kind = VekGeometryKind::Find(GetType());
    return kind ? kind->name : "VekGeometry";
  }
  unsigned GetState() const override { return VekOzmObject::kRemoved; }
  int GetUseCount() const override { return 0; }
  VekGeometry* GetFace() const override { return nullptr; }
  void Write(VekGeometryWriter&) const override {}
  void VisitReferences(VekReferenceVisitor&) const override {}
};

namespace {

// Overrides the evaluation of the curve family. It serves plain curves and edge curves alike, as
// the base class comes in through the parameter.
template <class Shell>
struct Curve final : Shell {
  using Shell::Shell;
  void EvalLocal(int, double, int, double*) const override { VekRemovedGeometry::Refuse(); }
  void EvalInterval(int, double, double, int, VekMathInterval*) const override { VekRemovedGeometry::Refuse(); }
  std::unique_ptr<VekCurveEquations> CreateEquations() const override { VekRemovedGeometry::Refuse(); }
};

template <class Shell>
struct PCurve final : Shell {
  using Shell::Shell;
  void EvalLocalUV(int, double, int, double*) const override { VekRemovedGeometry::Refuse(); }
  void EvalIntervalUV(int, double, double, int, VekMathInterval*) const override { VekRemovedGeometry::Refuse(); }
  std::unique_ptr<VekCurveEquations> CreateEquations() const override { VekRemovedGeometry::Refuse(); }
  std::unique_ptr<VekCurveEquations> CreateEquationsUV() const override { VekRemovedGeometry::Refuse(); }
};

template <class Shell>
struct Surface final : Shell {
  using Shell::Shell;
  void EvalJet(int, int, double, double, int, double*) const override { VekRemovedGeometry::Refuse(); }
  void EvalJet(int, int, const VekMathInterval&, const VekMathInterval&, int, VekMathInterval*) const override {
    VekRemovedGeometry::Refuse();
  }
};

template <class Shell>
struct Point final : Shell {
  using Shell::Shell;
  void GetCoord(VekMathPoint&) const override { VekRemovedGeometry::Refuse(); }
};

}  // namespace

// Runs after the shell's constructor, which would otherwise overwrite these fields. As the shell
// may have no members of its own, the type goes into the change counter, where GetTypeOf finds it.
void VekRemovedGeometry::Mark(VekGeometry& shell, unsigned type, uint32_t tag) {
  shell.tag_ = tag;
  shell.changes_.store(type, std::memory_order_relaxed);  // nothing changes any more
  VekCountChange();
  // Far from any end of a count.
  shell.holds_.store((uint64_t{1} << 63) | (uint64_t{1} << 30), std::memory_order_relaxed);
}

unsigned VekRemovedGeometry::GetTypeOf(const VekGeometry& shell) {
  return shell.changes_.load(std::memory_order_relaxed);
}

template <class Made, class... Data>
void VekRemovedGeometry::Put(VekGeometry* object, Data... data) {
  // Both have to be copied now: after the destructor call the old object can no longer be asked.
  const unsigned type = object->GetType();
  const uint32_t tag = object->tag_;
  object->~VekGeometry();
  Mark(*::new (static_cast<void*>(object)) Made(data...), type, tag);
}

void VekRemovedGeometry::Replace(VekGeometry* object) {
  // A typed null, so that Put deduces a factory pointer for its data and not the type of nullptr.
  VekGeoFactory* const nowhere = nullptr;
  // The tests go from the special to the general, as an edge curve is a curve, too, and would lose
  // its own interface in the curve branch. The surface is fetched as an argument, thus before Put
  // destroys the object.
  if (object->IsATypeOf(VekPCurve::kType))
    Put<PCurve<Shell<VekPCurve>>>(object, static_cast<VekPCurve*>(object)->GetSurface());
  else if (object->IsATypeOf(VekEdgeCurve::kType))
    Put<Curve<Shell<VekEdgeCurve>>>(object, nowhere);
  else if (object->IsATypeOf(VekCurve::kType))
    Put<Curve<Shell<VekCurve>>>(object, nowhere);
  else if (object->IsATypeOf(VekSurface::kType))
    Put<Surface<Shell<VekSurface>>>(object, nowhere);
  else if (object->IsATypeOf(VekPoint::kType))
    Put<Point<Shell<VekPoint>>>(object, nowhere);
  else
    Put<Shell<VekGeometry>>(object, nowhere);
}
