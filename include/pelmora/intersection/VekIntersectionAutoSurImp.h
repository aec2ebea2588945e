/*
 * Keeps the state of a self-intersection search on one surface: the operand with its limits, the
 * answer, and three cursors into it. The surface and its limits are set before the run; afterwards
 * the getters read the solution at which the cursor of their kind stands. Each Beginning method
 * rewinds its own cursor and leaves the answer and the other two alone, so a kind can be walked
 * through again without a new run.
 */
#pragma once

#include <memory>

#include "VekLocked.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/intersection/VekIntersectionAutoSur.h"

class VekGeoQBRScaleManager;
class VekGeometryPack;
class VekSelfIntersection;

// The search is complete: it finds all self-intersections whose two parameters are at least some dozen resolutions
// apart. Canonical surfaces never intersect themselves and are not searched.
class PELMORA_EXPORT VekIntersectionAutoSurImp : public VekIntersectionAutoSur {
 public:
  VekIntersectionAutoSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface);
  // Defined out of line because VekSelfIntersection is only declared here, and the unique_ptr
  // needs its complete type to delete it.
  ~VekIntersectionAutoSurImp() override;

  void SetSurface(VekSurface* surface, uchar force) override;
  void SetSurLimits(const VekSurLimits& limits) override;

  int GetNumberOfPoints() override;
  void BeginningPoint() override { point_ = -1; }
  uchar NextPoint() override;
  VekPointOnSurface* GetPointOnSurface(int side) override;
  void GetSurParam(VekSurParam& first, VekSurParam& second) override;
  VekCartesianPoint* GetCartesianPoint() override;

  int GetNumberOfCurves() override;
  void BeginningCurve() override { curve_ = -1; }
  uchar NextCurve() override;
  VekEdgeCurve* GetEdgeCurve() override;
  VekIntersectionSign GetSignatureOn(short side) override;
  VekIntersectionCrossing GetCrossingOn(short side) override;
  void GetStartingPointsIndex(int& start, int& end) override;

  int GetNumberOfSurfaces() override;
  void BeginningSurface() override { region_ = -1; }
  uchar NextSurface() override;
  VekListPtrVekEdgeCurve GetSurfaceBoundaries(short*& senses, short& onFirst, short& onSecond, int*& starts,
                                              int*& ends) override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  // Gives OK without looking at the answer, even when there is none.
  VekCheckDiagnostic CheckOutput(VekOzmOutput&) override { return VekCheckOK; }
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  virtual void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale);
  virtual void WriteCurvesToPack(VekGeometryPack* pack);  // the edge curves of the answer

 protected:
  int RunOperator() override;  // 0; 1 without a surface

 private:
  void CheckPointIndex() const;
  void CheckCurveIndex() const;
  void CheckSurfaceIndex() const;
  void ResetData();

  VekConfigurationRef configuration_;
  VekLocked<VekSurface> surface_;
  // Tied to surface_, as limits of another surface are refused; the two must change together.
  VekSurLimits limits_;
  std::unique_ptr<VekSelfIntersection> answer_;  // null: none
  // -1 stands before the first solution. They must return there whenever answer_ is replaced: an
  // index of 4 would lie outside a new answer with 2 points.
  int point_ = -1, curve_ = -1, region_ = -1;
};
