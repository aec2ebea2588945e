/*
 * Finds the curves that join two lines of an alignment: a transition, an arc and a transition, or
 * a single parabola. The two Create methods work from lines_, type_ and info_, and put the lines
 * and the arc in geometries_ and the transitions or the parabola in curves_. Readers step through
 * curves_ with a cursor that BeginCivilCurve puts before the first one, while the replay methods
 * write, compare and draw both lists. SetReverseMode has to come before the curves are made, as
 * the sense is read then.
 */
#pragma once

#include <memory>
#include <vector>

#include "VekCivilCurveDef.h"
#include "VekMathDirection2D.h"
#include "VekNamedOperator.h"
#include "pelmora/civil/VekCivilCurveEvaluatorImp.h"
#include "pelmora/civil/VekCivilTransitionInfo.h"
#include "pelmora/civil/VekComputeCivilTransitionCurves.h"

class VekPlane;

class VekComputeCivilTransitionCurvesImpl
    : public VekNamedOperator<VekComputeCivilTransitionCurves, "VekComputeCivilTransitionCurvesImpl"> {
 public:
  // A line of the alignment, and the side of it on which the curves are to lie.
  struct VekCivilTransitionLineData {
    VekMathPoint2D point;
    VekMathVector2D direction, side;  // of unit length, the side across the direction or not
  };
  using Line = VekCivilTransitionLineData;

  VekComputeCivilTransitionCurvesImpl(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      VekCivilCurveType type, const Line& first, const Line& second,
                                      std::unique_ptr<VekCivilTransitionInfo> info);
  static VekOzmOperator* Load(VekOzmStream& stream, int version);

  void SetReverseMode() override { isReverse_ = true; }
  // Bad input and a failed computation both give E_FAIL here; CheckOutput is the place that tells
  // them apart.
  long GetRunStatus() const override { return status_ == VekCivilCurveDef::OK ? S_OK : E_FAIL; }
  uchar IsSelfIntersecting() const override { return isSelfIntersecting_; }
  void BeginCivilCurve() override { current_ = -1; }
  // The cursor moves before it is compared: with two curves the calls give true at 0, true at 1
  // and false at 2.
  uchar NextCivilCurve() override { return ++current_ < static_cast<int>(curves_.size()); }
  long GetCivilCurve(VekCivilCurveEvaluator*& curve) override;
  long GetCivilCurveOrientation(uchar& isForward) const override;
  long GetCivilCurveExtremities(VekMathPoint2D& start, VekMathPoint2D& end) const override;
  uchar IsEndExtremityConfusedWithNext() const override;
  long GetPreviousTransitionGeometry(VekCivilCurveEvaluator*& geometry, int* position, uchar take) override;
  long GetNextTransitionGeometry(VekCivilCurveEvaluator*& geometry, int* position, uchar take) override;

  const VekBasis2DCurveEvaluator* FindGeometry(int position) const;  // there after a successful run

  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;  // draws the lines
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;  // draws the curves
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // a VekCivilCurveDef::VekCivilRunStatus

 private:
  using Status = VekCivilCurveDef::VekCivilRunStatus;
  // A result; the pointer stays when the curve was taken.
  struct Piece {
    std::unique_ptr<VekCivilCurveEvaluatorImp> owned;
    // WriteOutput, ValidateOutput and DumpOutput read through this pointer and not through the
    // owner, so whoever takes a curve must keep it alive while they may still run.
    VekCivilCurveEvaluatorImp* curve;
    int position;  // of a line or an arc: 0 the first, 1 the last, -1 between
    // False for the second transition, which starts on the last line and runs back to the arc.
    bool isForward;
  };
  struct Corner;
  struct Spiral;

  Status CreateLineCircleLineTransition();
  Status CreateLineLineTransition();
  bool FindMeeting(VekMathPoint2D& point) const;  // false for lines that don't meet, or are given by no numbers
  bool FindCorner(Corner& corner, bool isOlder) const;
  Spiral MakeSpiral(double length, double radius) const;
  Status AddSpiral(const Spiral& spiral, const VekMathPoint2D& start, const VekMathVector2D& direction,
                   const VekMathVector2D& side, double radius, bool isForward);
  void AddGeometry(VekBasis2DCurveEvaluator* curve, double start, double end, int position);
  void AddLine(const VekMathPoint2D& point, const VekMathVector2D& direction, double start, double end, int position);
  const Piece* GetCurrent() const;
  long GetGeometry(int index, VekCivilCurveEvaluator*& geometry, int* position, uchar take);
  VekPlane* MakePlane() const;

  const VekTolerance& tolerance_;
  VekCivilCurveType type_;
  Line lines_[2];
  std::unique_ptr<VekCivilTransitionInfo> info_;
  bool isReverse_ = false;

  Status status_ = VekCivilCurveDef::OK;
  bool isSelfIntersecting_ = false;
  // In the order of travel: line, arc and line in geometries_ for a circle, or just the two lines
  // for a parabola. curves_ may hold a single transition, as one without length is left out.
  std::vector<Piece> geometries_, curves_;
  int current_ = -1;
};
