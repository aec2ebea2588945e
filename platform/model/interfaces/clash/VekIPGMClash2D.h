#pragma once

#include "VekIPGMGeoOperator.h"
#include "VekLists.h"

class VekBody;
class VekClash2DClashRegion;
class VekCrvParam;
class VekEdge;
class VekMathDirection2D;
class VekMathPoint2D;
class VekMathTransformation2D;

// The protected interface of the operator that finds where flat bodies overlap, abut or touch.
class PELMORA_EXPORT VekIPGMClash2D : public VekIPGMGeoOperator {
 public:
  virtual double GetTolerance() const = 0;
  virtual bool IsBodyActive(int tag) const = 0;
  virtual bool IsContainmentDataRequested() const = 0;
  virtual void SetTolerance(double length) = 0;
  virtual bool SetBodyPairFilter(const VekRawCollint& tags1, const VekRawCollint& tags2) = 0;
  virtual void RemoveBodyPairFilter() = 0;
  virtual void RequestContainmentData(bool on) = 0;
  virtual bool AddBody(VekBody* body, int tag, const VekMathTransformation2D* placement, short orientation,
                       bool active) = 0;
  virtual bool AddBodies(int n, VekBody* const* bodies, const int* tags,
                         const VekMathTransformation2D* const* placements, const short* orientations,
                         const bool* active) = 0;
  virtual bool ActivateBody(int tag) = 0;
  virtual bool DesactivateBody(int tag) = 0;
  virtual int GetNumberOfRegions() const = 0;
  virtual void BeginningRegion() = 0;
  virtual bool NextRegion() = 0;
  virtual bool GetRegion(VekClash2DClashRegion*& region) = 0;
  virtual int GetNumberOfClashPoints() const = 0;
  virtual void BeginningClashPoint() = 0;
  virtual bool NextClashPoint() = 0;
  virtual bool GetClashPoint(VekMathPoint2D& point) const = 0;
  virtual bool GetClashPointData(VekBody*& body1, int& tag1, VekEdge*& edge1, VekCrvParam& param1, VekBody*& body2,
                                 int& tag2, VekEdge*& edge2, VekCrvParam& param2, VekMathPoint2D& point,
                                 VekMathDirection2D& direction) const = 0;
  virtual bool GetClashPoints(VekListValVekMathPoint2D& points) const = 0;
  virtual bool GetContainmentData(VekRawCollint& values) const = 0;
};

inline constexpr GUID IID_VekIPGMClash2D = VekMakeInterfaceId("VekIPGMClash2D");
