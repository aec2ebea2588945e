#pragma once

#include "PelmoraExport.h"

class VekSurface;
class VekWrappingSurface;

// Tells a surface when another one is redefined that its own numbers were computed from: the offset of a plane is a
// plane again. A member of the surface that follows.
class PELMORA_EXPORT VekFollower {
 public:
  VekFollower() = default;
  VekFollower(const VekFollower&) = delete;
  VekFollower& operator=(const VekFollower&) = delete;
  ~VekFollower();
  void Follow(const VekSurface& leader, VekWrappingSurface& owner);  // once at most

  // Calls FollowReference for all that follow a surface, then for all that follow these.
  static void TellAll(const VekSurface& leader, double scaleU);
  static void ForgetAll(const VekSurface& leader);  // which ends: a container that closes removes in any order

 private:
  const VekSurface* leader_ = nullptr;
  VekWrappingSurface* owner_ = nullptr;
  VekFollower *next_ = nullptr, *previous_ = nullptr;  // of the same leader
};
