#pragma once

#include <vector>

#include "VekMathSetOfLongs.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/projection/VekLayDownPoint.h"

// The points at which a curve was laid down on a grid of surfaces, in the order of the curve, and the places where the
// resulting curve must be cut. Points count from 0, curves from 1. Indices are not checked.
class PELMORA_EXPORT VekSetOfLayDownPoint {
 public:
  VekSetOfLayDownPoint(VekSoftwareConfiguration* configuration, int curveIndex)
      : configuration_(configuration), curveIndex_(curveIndex) {}
  VekSetOfLayDownPoint(const VekSetOfLayDownPoint&) = default;
  VekSetOfLayDownPoint& operator=(const VekSetOfLayDownPoint&) = delete;
  virtual ~VekSetOfLayDownPoint() = default;

  int GetNumberOfPoints() const { return static_cast<int>(points_.size()); }
  int GetCurveIndex() const { return curveIndex_; }
  void AddPoint(const VekLayDownPoint& point) { points_.push_back(point); }
  void InsertPoint(int i, const VekLayDownPoint& point) { points_.insert(points_.begin() + i, point); }
  void RemovePoint(int i) { points_.erase(points_.begin() + i); }
  void ReplacePoint(int i, const VekLayDownPoint& point) { points_[static_cast<size_t>(i)] = point; }
  void GetPoint(int i, VekLayDownPoint& point) const { point = points_[static_cast<size_t>(i)]; }
  void GetPointParams(int i, double& u, double& v, double& w) const {
    points_[static_cast<size_t>(i)].GetParams(u, v, w);
  }
  double GetMaxValue() const;  // of all squares of distances; 0 for an empty set

  // A cut is needed where the curve crosses a seam. It consists of the number of points before it and the side that is
  // crossed (0 to 3: low u, low v, high u, high v). GetCuts returns 1 and two arrays, which the caller deletes, or 0.
  void AddCut(int side) { cutPositions_.AddElement(GetNumberOfPoints()), cutSides_.AddElement(side); }
  int GetCuts(int& count, int*& positions, int*& sides) const;
  int IsFlagged() const { return cutPositions_.GetNumberOfElements() > 0; }
  // Cuts that were computed from outside.
  void SetCutIndices(const VekMathSetOfLongs& first, const VekMathSetOfLongs& second);
  bool AreCutIndicesGiven() const { return areCutIndicesGiven_; }
  void GetFirstCutIndices(VekMathSetOfLongs& out) const { out = firstCutIndices_; }
  void GetSecondCutIndices(VekMathSetOfLongs& out) const { out = secondCutIndices_; }

  void SetStatus(int status) { status_ = status; }
  int GetStatus() const { return status_; }
  void SetIsoParameter(bool on) { isIsoParameter_ = on; }  // the curve runs along a line of constant u or v
  bool IsIsoParameter() const { return isIsoParameter_; }
  void SetClosedForm(bool on) { isClosedForm_ = on; }
  bool IsClosedForm() const { return isClosedForm_; }

  void Reset();  // prepares another attempt; cuts at seams and the status stay

 private:
  VekConfigurationRef configuration_;
  std::vector<VekLayDownPoint> points_;
  int curveIndex_, status_ = 0;
  VekMathSetOfLongs cutPositions_, cutSides_, firstCutIndices_, secondCutIndices_;
  bool areCutIndicesGiven_ = false, isIsoParameter_ = false, isClosedForm_ = false;
};
