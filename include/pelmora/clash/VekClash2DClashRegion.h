#pragma once

#include "VekPooled.h"

class VekBody;
class VekCrvParam;
class VekEdge;
class VekMathDirection2D;
class VekMathPoint2D;

// One connected area that two bodies have in common, or a stretch along which they abut.
//
// A region that the caller has taken stays valid after later runs, and after the operator is deleted. Its cursors stand
// before the first item; while there is no current item, getters return false and change nothing.
class PELMORA_EXPORT VekClash2DClashRegion : public VekPooled {
 public:
  virtual ~VekClash2DClashRegion();

  virtual int GetKind() const = 0;  // 1: overlap; 2: the outlines abut; 4: one body lies inside the other, touching it
  virtual void GetBodies(VekBody*& body1, int& tag1, VekBody*& body2, int& tag2) const = 0;

  // Penetrations are the shortest ways out of the region: the point lies on the outline of the first body, at `param`
  // of `edge`, and reaches the outline of the second one along the direction after the depth. Moving the first body
  // that way takes the border of the region out of both bodies, and makes them overlap nowhere anew unless each way
  // does. Other regions may grow: what the bodies have in common then is new when nothing on its border lay in both
  // before. A region with more than 400 sides may be told a longer way, after which no other one has grown. In large
  // gratings, which have more regions than sides, bars may cross right beside a region after its way. Between hundreds
  // of irregular teeth, or across many free flanks, the search ends after an amount of work that grows with the
  // regions: then one is told that also parts them, but may be longer than the shortest one.
  virtual int GetNumberOfPenetrations() const = 0;
  virtual void BeginningPenetration() = 0;
  virtual bool NextPenetration() = 0;
  virtual bool GetCurrentPenetration(VekEdge*& edge, VekCrvParam& param, VekMathPoint2D& point,
                                     VekMathDirection2D& direction, double& depth) const = 0;

  // Segments of the master's outline. Status: -2 not requested, -1 failed, 0 done, 2 done, but no segment meets the
  // slave.
  virtual int GetSegmentationStatus() const = 0;
  virtual bool IsFirstBodyMaster() const = 0;
  virtual double GetMasterLengths(double& segments, double& border) const = 0;  // returns the length of the border
  virtual double GetSlaveLength(double& border) const = 0;
  virtual int GetNumberOfSegments() const = 0;
  virtual void InitSegmentIterator() = 0;
  virtual bool NextSegment() = 0;
  // Gives the middle of the segment, its normal towards the slave's outline, its length (`chord`), the length of the
  // piece of outline that it replaces (`border`), and the distance of the slave along the normal.
  virtual bool GetSegment(VekMathPoint2D& point, VekMathDirection2D& normal, double& chord, double& border,
                          double& slaveDistance) const = 0;

  // Crossings are the places on the border of the region where the outlines cross or touch.
  virtual int GetNumberOfCrossings() const = 0;
  virtual void InitCrossingIterator() = 0;
  virtual bool NextCrossing() = 0;
  virtual bool GetCrossing(VekEdge*& edge1, VekCrvParam& param1, VekEdge*& edge2, VekCrvParam& param2,
                           VekMathPoint2D& point, VekMathDirection2D& direction) const = 0;
};
