#pragma once

#include "VekPooled.h"

class VekBody;
class VekCrvParam;
class VekEdge;
class VekMathDirection2D;
class VekMathPoint2D;

// One connected area that two bodies have in common, or a stretch along which they abut.
//
// It owns its results: a region that the caller took stays valid after later runs and after the operator. Cursors stand
// before the first item; a getter without a current item returns false and changes nothing.
class PELMORA_EXPORT VekClash2DClashRegion : public VekPooled {
 public:
  virtual ~VekClash2DClashRegion();

  virtual int GetKind() const = 0;  // 1: an overlap; 2: outlines that abut; 4: one body inside the other, touching it
  virtual void GetBodies(VekBody*& body1, int& tag1, VekBody*& body2, int& tag2) const = 0;

  // The shortest ways out of the region. They part the bodies, unless these are so deep in each other that a way leads
  // past sides that don't bound the region. A point of the first body's outline, taken along the direction by the
  // depth, lies on that of the second; the edge and the parameter are those of the point.
  virtual int GetNumberOfPenetrations() const = 0;
  virtual void BeginningPenetration() = 0;
  virtual bool NextPenetration() = 0;
  virtual bool GetCurrentPenetration(VekEdge*& edge, VekCrvParam& param, VekMathPoint2D& point,
                                     VekMathDirection2D& direction, double& depth) const = 0;

  // The master's outline in segments. Status: -2 not asked for, -1 failed, 0 done, 2 done but no segment meets the
  // slave.
  virtual int GetSegmentationStatus() const = 0;
  virtual bool IsFirstBodyMaster() const = 0;
  virtual double GetMasterLengths(double& segments, double& border) const = 0;  // returns the border's
  virtual double GetSlaveLength(double& border) const = 0;
  virtual int GetNumberOfSegments() const = 0;
  virtual void InitSegmentIterator() = 0;
  virtual bool NextSegment() = 0;
  // The middle of the segment, its normal towards the slave's outline, its length, that of the border that it stands
  // for, and how far the slave is along the normal.
  virtual bool GetSegment(VekMathPoint2D& point, VekMathDirection2D& normal, double& chord, double& border,
                          double& slaveDistance) const = 0;

  // Where the outlines cross or touch on the border of the region.
  virtual int GetNumberOfCrossings() const = 0;
  virtual void InitCrossingIterator() = 0;
  virtual bool NextCrossing() = 0;
  virtual bool GetCrossing(VekEdge*& edge1, VekCrvParam& param1, VekEdge*& edge2, VekCrvParam& param2,
                           VekMathPoint2D& point, VekMathDirection2D& direction) const = 0;
};
