#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "VekEdgeCurveTable.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekGeometry.h"
#include "VekGeometryPool.h"
#include "VekGeometryUse.h"
#include "VekRootSharedDataOzm.h"
#include "VekTagIndex.h"

struct VekDisplayTable;

// The container behind both faces of a factory: memory, tags, removal, closing. After it is closed, a small part stays
// for a while, so that a stale factory is recognised.
class VekGeometryContainer {
 public:
  struct Options {
    double scale = 1, resolution = 1e-3;
    int c1Modeler = 0, buildVersion = 0;  // 0: the current one
    VekOzmDocument* document = nullptr;
  };
  static VekGeometryContainer* Open(const Options& options);
  static VekGeometryContainer* Of(const VekGeoFactory* factory) { return factory->core_; }  // factory not null
  void Close();
  bool IsOpen() const { return open_.load(std::memory_order_acquire); }

  VekGeoFactory* GetFace(int mode) { return mode == VekOzmImplicit ? &implicit_ : &explicit_; }
  VekGeoFactoryProtected* GetProtected(const VekGeoFactory* face) {
    return face == &implicit_ ? &protectedImplicit_ : &protectedExplicit_;
  }
  VekGeometryPool& GetPool() {
    if (!pool_) [[unlikely]]
      FailOnClosed();
    return *pool_;
  }
  VekRootSharedDataOzm& GetShared() { return shared_; }
  VekOzmDocument* GetDocument() const { return document_; }
  void SetDocument(VekOzmDocument* document) { document_ = document; }
  VekOzmObject* GetImpl() const { return root_.get(); }
  // Scale and resolution of a container without geometry.
  void SetScale(double scale, double resolution);
  void SetC1Modeler(int active) { shared_.c1Modeler_ = active; }

  // tag 0: the next one. A given tag must be free. An input error, which deletes the object, when it stands on too many
  // others in a row.
  void Adopt(VekGeometry* object, int mode, uint32_t tag = 0);
  void Remove(VekGeometry* object, int mode);
  void Finish(VekGeometry* object);                           // the last hold on a removed object ended
  void TakeBack(uint32_t run, uint32_t first, uint32_t end);  // removes what a run has made between two tags
  VekGeometry* Next(const VekGeometry* previous, unsigned typeId, int withImplicit) const;
  VekGeometry* Find(uint32_t tag) const;  // pending ones are not found
  // All explicit objects that are not removed, as they are at one moment. They stay readable while they are held, even
  // when other threads remove them.
  std::vector<VekGeometryUse<const VekGeometry>> HoldExplicit();
  VekTagIndex& GetIndex() { return *index_; }
  VekEdgeCurveTable& GetEdgeCurves() { return edgeCurves_; }

  VekDisplayTable* GetDisplay(bool make);
  static VekGeometryContainer* Holding(const VekGeometry* object) {  // null for what is in none
    return object->holder_ ? Of(object->holder_) : nullptr;
  }
  static void Touch(VekGeometry* object) { object->MarkChanged(); }
  static const VekGeometryAttributes* AttributesOf(const VekGeometry* object) { return object->attributes_.get(); }
  static bool IsPending(const VekGeometry* object) { return !(object->holds_.load() & kAlive); }
  static int GetRemovalMode(const VekGeometry* object) { return object->cascades_; }  // that a pending one waits with

  // Objects are evaluated, locked and bounded through what they are built on, each level inside the next: longer chains
  // would exhaust the stack.
  static constexpr int kMostLevels = 1000;
  // Raises an error when one of the objects stands on too many others in a row. Each comes after what it is built on.
  // Bodies and their cells may always stand on what there is: they add a few levels only.
  static void RequireLevels(const std::vector<const VekGeometry*>& objects);
  static uint8_t CountLevels(const VekGeometry* object);  // this one included; kManyLevels: so many or more

  [[noreturn]] static void FailOnClosed();
  static constexpr uint64_t kAlive = uint64_t{1} << 63, kLock = uint64_t{1} << 32, kUse = 1;
  static constexpr uint64_t kLocks = kAlive - kLock, kUses = kLock - 1;
  static constexpr int kBuildVersion = 1;
  static constexpr uint8_t kManyLevels = 255;

 private:
  struct Closed;
  explicit VekGeometryContainer(const Options& options);
  ~VekGeometryContainer();
  void Bury(VekGeometry* object);

  std::atomic<bool> open_{true};
  std::unique_ptr<VekGeometryPool> pool_;
  std::unique_ptr<VekTagIndex> index_;
  VekEdgeCurveTable edgeCurves_;
  mutable std::atomic<uint32_t> leading_{0};  // all objects up to this tag were removed, and wait for others at most
  std::unique_ptr<VekOzmObject> root_;
  VekOzmDocument* document_;
  VekRootSharedDataOzm shared_;
  VekGeoFactory implicit_, explicit_;
  VekGeoFactoryProtected protectedImplicit_, protectedExplicit_;
  std::atomic<VekDisplayTable*> display_{nullptr};
};
