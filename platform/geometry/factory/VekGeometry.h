#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "VekOzmMode.h"
#include "VekOzmObject.h"

class VekGeoFactory;
class VekGeometryContainer;
class VekGeometryReader;
class VekGeometryWriter;
class VekMathBox;
class VekOzmAttribute;
class VekReferenceVisitor;
class VekTolerance;
struct VekGeometryAttributes;

// Base of everything that lives in a container: curves, surfaces, points, laws, bodies.
//
// HOW A KIND PLUGS IN (see also VekGeometryKind.h, which shows a whole one)
//  1. Its constructor takes the factory first, then the defining data, and stores them as they are: checking,
//     ordering and normalising are the factory's work before, so that reading a file gives back the same bits.
//       VekLine(VekGeoFactory* holder, const VekMathPoint& origin, const VekMathVector& direction, ...);
//  2. Objects that it is built on are members of type VekGeometryUse<T> (VekGeometryUse.h). The count that keeps a
//     surface alive below its curves then follows by itself, through every change in place.
//  3. It has its id as `static constexpr unsigned kType`, and overrides GetType, IsATypeOf, IsA, Write, VisitReferences
//     (when it has any), GetBoundingBox, and OnUnlocked when it retires functions.
//  4. Its source file registers how it is read:  static const VekGeometryKind kind(type, "VekLine", &ReadLine);
// Write says of every number what it is (a point, a length, a ratio ...). Saving, cloning, moving, scaling, comparing
// and dumping all follow from that one function; current limits of curves and surfaces are added by the container.
// Everywhere an object is made by VekMakeGeometry<T>(factory, data ...), never by new.
class PELMORA_EXPORT VekGeometry : public VekOzmObject {
 public:
  static constexpr unsigned kType = 0x0000001;

  virtual int IsATypeOf(unsigned typeId) const { return typeId == kType; }  // own type or a base type
  virtual unsigned GetType() const = 0;
  const char* IsA() const override = 0;  // the class name, "VekPLine"
  // The axis-parallel box over the current limits; replaced, not enlarged. Empty for what has no extent (laws).
  virtual void GetBoundingBox(VekMathBox& box) const;

  unsigned GetPersistentTag() const { return tag_; }     // unique in the container, never reused; 0 before it is in one
  VekGeoFactory* GetFactory() const { return holder_; }  // explicit face of the holding container; null when removed
  VekGeoFactory* GetContainer(int create, int mode = VekOzmExplicit) const;  // 7 gives the implicit face
  VekOzmObject* GetImpl(int = 0) const { return const_cast<VekGeometry*>(this); }
  const VekTolerance& GetToleranceObject() const;  // the container's, else VekGetDefaultTolerance()
  VekOzmMode GetMode() const { return static_cast<VekOzmMode>(mode_); }
  int IsExplicit() const { return mode_ == VekOzmExplicit; }
  void SetMode(VekOzmMode mode) { mode_ = static_cast<uint8_t>(mode); }
  void SetExplicit() { SetMode(VekOzmExplicit); }

  // References nest. A release destroys only an object whose removal is pending.
  void AddReference() const;
  void ReleaseReference() const;
  int IsUsed() const;  // referenced or built upon by others than the caller, who holds one reference

  // Locks nest. While a lock is held, returned functions stay valid, and a removal waits; changes in place are still
  // possible. The objects that this one is built on are locked with it.
  void Lock() const;
  void Unlock() const;
  int GetLockCount() const;

  // Grows with every change of shape: caches record it, also of the objects that their owner is built on.
  unsigned GetChangeCounter() const { return changes_.load(std::memory_order_acquire); }

  // Attributes by key and kind. The object owns its attributes, and deletes them before itself.
  VekOzmAttribute* GetAttribute(int key, int kind = 8) const;
  void SetAttribute(VekOzmAttribute* attribute, int key, int kind = 8);
  void SetAttribute(VekGeometry* linked, int key, int kind = 8);  // a plain link, forgotten with the linked object
  VekGeometry* GetLinkedObject(int key, int kind = 8) const;
  void RemoveAttribute(int key, int kind = 8);

  unsigned GetState() const override { return 0; }
  int GetUseCount() const override;  // 1 + references + uses + locks while alive
  VekGeometry* GetFace() const override { return const_cast<VekGeometry*>(this); }
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  const VekOzmVirtualMetaClass& GetMetaClass() const override;

  // The defining data in a fixed order, references included, current limits not.
  virtual void Write(VekGeometryWriter& out) const = 0;
  // Every object that this one is built on, each named as a part (copied with it) or a basis (shared by copies).
  virtual void VisitReferences(VekReferenceVisitor& visitor) const;

  VekGeometry(const VekGeometry&) = delete;
  VekGeometry& operator=(const VekGeometry&) = delete;
  ~VekGeometry() override;

  // Memory of the container; a removed object leaves a shell there that stale pointers recognise.
  static void* operator new(size_t size, VekGeoFactory* holder);
  static void operator delete(void* block, VekGeoFactory* holder) noexcept;  // when a constructor throws
  static void operator delete(void* block, size_t size) noexcept;

 protected:
  explicit VekGeometry(VekGeoFactory* holder);  // either face; null only for an object outside any container
  void MarkChanged();  // after each change in place, of shape or of what the object is built on
  // Before this object is put onto another basis, which may have changed less often: a counter that includes the basis
  // must go on growing.
  void TakeOverChanges(unsigned ofFormerBasis) { changes_.fetch_add(ofFormerBasis, std::memory_order_acq_rel); }
  // Before an object is put onto something new: an input error when that was removed, lives in another container, is
  // built on this object itself, or stands on too many others in a row.
  void RequireBasis(const VekGeometry* basis) const;
  virtual void OnUnlocked() const {}  // the last lock ended: functions retired since may be freed

 private:
  friend class VekGeometryContainer;
  friend class VekGeometryUseBase;
  friend class VekRemovedGeometry;
  void Hold(uint64_t unit) const { holds_.fetch_add(unit, std::memory_order_relaxed); }
  void LetGo(uint64_t unit) const;  // the last one destroys an object whose removal is pending
  void SettleLocks() const;         // makes the locks on what this is built on agree with its own

  VekGeoFactory* holder_;                // explicit face; null for an object outside any container
  mutable std::atomic<uint64_t> holds_;  // bit 63 until removed | locks (31 bits) | references and uses (32 bits)
  mutable std::atomic<int32_t> references_{0};
  std::atomic<uint32_t> changes_{1};
  uint32_t tag_ = 0;
  uint8_t mode_ = VekOzmExplicit;
  uint8_t cascades_ = 0;                         // removed with mode 1
  mutable std::atomic<uint8_t> settling_{0};     // a spin lock around the next two
  mutable std::atomic<uint8_t> levels_{1};       // in which objects stand on each other, up to this one; 255: or more
  mutable const VekGeometry* locked_ = nullptr;  // what this object holds a lock on: the first, and the others
  mutable std::unique_ptr<std::vector<const VekGeometry*>> lockedMore_;
  std::unique_ptr<VekGeometryAttributes> attributes_;  // null without any
};

// Puts a finished object into the container of the factory: it gets its tag, and the mode of the face.
PELMORA_EXPORT void VekAdoptGeometry(VekGeoFactory* factory, VekGeometry* object);

// Makes an object of a container. When the constructor throws, the container is as it was.
template <class T, class... Data>
T* VekMakeGeometry(VekGeoFactory* factory, Data&&... data) {
  T* object = new (factory) T(factory, std::forward<Data>(data)...);
  VekAdoptGeometry(factory, object);
  return object;
}
