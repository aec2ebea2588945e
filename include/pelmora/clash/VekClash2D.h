#pragma once

#include "VekLists.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekBody;
class VekClash2DClashRegion;
class VekClashRegionOption;
class VekCrvParam;
class VekEdge;
class VekMathDirection2D;
class VekMathPoint2D;
class VekMathTransformation2D;

// Finds where flat bodies overlap, abut or touch.
//
// A body is one closed wire of edges, each a p-curve on a plane or an edge curve that holds one. All planes must lie in
// z = 0. Results are points (x, y) of the model; by the oldest rules they are parameters of the plane. A body may be
// added several times, with different tags and placements (of the parameters of its plane).
//
// Add all bodies before the first run. Between runs you may move them, switch them off and on, and restrict the
// comparison to chosen pairs; only what has moved is intersected again. Results are valid until the next run. Created
// by CreateVekClash2D (pelmora/factories/ClashFactories.h).
class PELMORA_EXPORT VekClash2D : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  enum VekClash2DClassification {
    Unknown = -2,       // not run; for a pair: its outlines do not meet
    Error = -1,         // a region could not be closed
    NoClash = 0,        // no outlines meet; for bodies inside others see GetContainmentData
    Clash = 1,          // bodies overlap; also when several pairs of bodies meet, in whatever way
    ClashAbutting = 2,  // outlines touch, nothing overlaps
    Contained = 3,
    ContainedAbutting = 4,  // one body inside the other, touching it
    MaxDepthExceeded = 5    // the run ended at that depth: results are partial
  };

  virtual VekSoftwareConfiguration* GetConfig() const = 0;
  virtual double GetTolerance() const = 0;
  virtual void GetOption(VekClashRegionOption*& option) const = 0;  // the active one, owned by the operator; null: none
  virtual bool IsBodyActive(int tag) const = 0;
  virtual bool IsContainmentDataRequested() const = 0;

  virtual void SetTolerance(double length) = 0;  // depths above ten times this length are reported to developers
  // Switches on penetration or segmentation, and the other one off. At first, penetration is on.
  virtual bool SetOption(const VekClashRegionOption* option) = 0;
  // Restricts the comparison to the pairs (tags1[i], tags2[i]); the first body of a pair is the master of its
  // segmentation. Empty lists stand for all pairs. Lists of different lengths or an unknown tag set no filter.
  virtual bool SetBodyPairFilter(const VekRawCollint& tags1, const VekRawCollint& tags2) = 0;
  virtual void RemoveBodyPairFilter() = 0;
  virtual void RequestContainmentData(bool on) = 0;

  // `orientation`: the side of the wire on which the material lies, 1 left, -1 right; any other value: inside. With -1,
  // a frame around all parts can be a body, too. Left and right are seen along the placed wire, so
  // a placement that mirrors it needs the other one. A null placement leaves the body where it is. Returns false when
  // the tag is in use, when the body is not a closed wire in the plane z = 0, and after a run.
  virtual bool AddBody(VekBody* body, int tag, const VekMathTransformation2D* placement, short orientation,
                       bool active) = 0;
  // A null array stands for tag 0, no placement, orientation 1, or active. False when any body is refused.
  virtual bool AddBodies(int n, VekBody* const* bodies, const int* tags,
                         const VekMathTransformation2D* const* placements, const short* orientations,
                         const bool* active) = 0;
  virtual bool ActivateBody(int tag) = 0;
  virtual bool DesactivateBody(int tag) = 0;
  // Mode 0 replaces the placement of the body. Mode 1 applies the given one first, then the former one.
  virtual bool SetBodyTransformation(int tag, const VekMathTransformation2D* placement, int mode) = 0;

  // Returns a VekClash2DClassification, and Error when both tags are the same.
  virtual int GetPairClassification(int tag1, int tag2) const = 0;
  virtual VekClash2DClassification GetClassification() const = 0;

  virtual int GetNumberOfRegions() const = 0;
  virtual void BeginningRegion() = 0;
  virtual bool NextRegion() = 0;
  // Each call makes a region of its own, also for the same place of the cursor. The caller deletes it, whenever he
  // likes.
  virtual bool GetRegion(VekClash2DClashRegion*& region) = 0;

  // Clash points are places where outlines touch without sharing an area or a stretch, one for each pair of edges that
  // meet there: a corner that touches a side gives two, tiles that touch in a corner give four.
  virtual int GetNumberOfClashPoints() const = 0;
  virtual void BeginningClashPoint() = 0;
  virtual bool NextClashPoint() = 0;
  virtual bool GetClashPoint(VekMathPoint2D& point) const = 0;
  virtual bool GetClashPointData(VekBody*& body1, int& tag1, VekEdge*& edge1, VekCrvParam& param1, VekBody*& body2,
                                 int& tag2, VekEdge*& edge2, VekCrvParam& param2, VekMathPoint2D& point,
                                 VekMathDirection2D& direction) const = 0;
  virtual bool GetClashPoints(VekListValVekMathPoint2D& points) const = 0;  // appends

  // Lists for each body, in the order added, the tag of the smallest active body around it: -1 for none, -2 when it is
  // inactive itself. False, without values, unless requested before the run and no outlines meet.
  virtual bool GetContainmentData(VekRawCollint& values) const = 0;

  virtual double GetMaxPenetrationDepth() const = 0;      // 0: none
  virtual bool SetMaxPenetrationDepth(double depth) = 0;  // false: no limit, for depths up to the resolution
  virtual void SetRecordName(const char* name) = 0;       // the names of record files begin with it
};
