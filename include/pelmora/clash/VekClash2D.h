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
// A body is one closed wire of edges, each with one p-curve on a plane. All planes lie in z = 0; the first accepted
// body fixes the reference, and results are points (x, y) of it. A body may be added several times under tags of its
// own, each with a placement in the parameters of its plane. Points closer than the resolution are one.
//
// Bodies are added before the first run. Between runs they may be moved, switched off and on, and compared in chosen
// pairs only; what did not move is not intersected again. Results last until the next run.
class PELMORA_EXPORT VekClash2D : public VekGeoOperator {
 public:
  using VekGeoOperator::VekGeoOperator;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  enum VekClash2DClassification {
    Unknown = -2,       // not run; of a pair: the outlines do not meet
    Error = -1,         // a region could not be closed
    NoClash = 0,        // no outlines meet
    Clash = 1,          // an overlap, and for all bodies: more than one pair that meets
    ClashAbutting = 2,  // outlines touch, nothing overlaps
    Contained = 3,
    ContainedAbutting = 4,  // one body inside the other, touching it
    MaxDepthExceeded = 5    // the run ended there: results are partial
  };

  virtual VekSoftwareConfiguration* GetConfig() const = 0;
  virtual double GetTolerance() const = 0;
  virtual void GetOption(VekClashRegionOption*& option) const = 0;  // the active one, the operator's own; null: none
  virtual bool IsBodyActive(int tag) const = 0;
  virtual bool IsContainmentDataRequested() const = 0;

  virtual void SetTolerance(double length) = 0;  // depths beyond ten times this are reported to developers
  // Penetration and segmentation exclude each other: an option switches the other one off. Penetration is on at first.
  virtual bool SetOption(const VekClashRegionOption* option) = 0;
  // Compares only the pairs (tags1[i], tags2[i]); the first is the master of segmentations. Empty lists: all pairs.
  // False, and no filter, for lists of different lengths or an unknown tag.
  virtual bool SetBodyPairFilter(const VekRawCollint& tags1, const VekRawCollint& tags2) = 0;
  virtual void RemoveBodyPairFilter() = 0;
  virtual void RequestContainmentData(bool on) = 0;

  // Orientation 1: the matter lies left of the loop, -1: right of it, so that a frame around all can be a body; any
  // other value: inside the loop. No placement: where it is. False when the tag is taken, the body is no flat closed
  // wire in the common plane, or the operator has run.
  virtual bool AddBody(VekBody* body, int tag, const VekMathTransformation2D* placement, short orientation,
                       bool active) = 0;
  // Null arrays: tag 0, no placement, orientation 1, active. Goes on after a refused body and then returns false.
  virtual bool AddBodies(int n, VekBody* const* bodies, const int* tags,
                         const VekMathTransformation2D* const* placements, const short* orientations,
                         const bool* active) = 0;
  virtual bool ActivateBody(int tag) = 0;
  virtual bool DesactivateBody(int tag) = 0;
  // Mode 0 replaces the placement; mode 1 applies the given one first, then the former one.
  virtual bool SetBodyTransformation(int tag, const VekMathTransformation2D* placement, int mode) = 0;

  // A VekClash2DClassification; -1 for twice the same tag.
  virtual int GetPairClassification(int tag1, int tag2) const = 0;
  virtual VekClash2DClassification GetClassification() const = 0;

  virtual int GetNumberOfRegions() const = 0;
  virtual void BeginningRegion() = 0;
  virtual bool NextRegion() = 0;
  virtual bool GetRegion(VekClash2DClashRegion*& region) = 0;  // the caller owns it from now on

  // Places where outlines touch that belong to no region.
  virtual int GetNumberOfClashPoints() const = 0;
  virtual void BeginningClashPoint() = 0;
  virtual bool NextClashPoint() = 0;
  virtual bool GetClashPoint(VekMathPoint2D& point) const = 0;
  virtual bool GetClashPointData(VekBody*& body1, int& tag1, VekEdge*& edge1, VekCrvParam& param1, VekBody*& body2,
                                 int& tag2, VekEdge*& edge2, VekCrvParam& param2, VekMathPoint2D& point,
                                 VekMathDirection2D& direction) const = 0;
  virtual bool GetClashPoints(VekListValVekMathPoint2D& points) const = 0;  // appends

  // For each body in order of addition the tag of the innermost active one around it, -1 for none, -2 when inactive.
  // False, and nothing written, unless it was requested and no outlines meet.
  virtual bool GetContainmentData(VekRawCollint& values) const = 0;

  virtual double GetMaxPenetrationDepth() const = 0;      // 0: none
  virtual bool SetMaxPenetrationDepth(double depth) = 0;  // false: no limit, for depths up to the resolution
  virtual void SetRecordName(const char* name) = 0;       // begins the names of record files
};
