#pragma once

#include <vector>

#include "VekIntersectionSign.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekEdgeCurve;
class VekGeometryPack;
class VekIntersectionCrvSur;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSurface;

// Intersects an edge curve, between two points, with a limited surface: finds crossings, and stretches on the surface.
//
// Each crossing is found for the edge curve, and then for each of its members, which has its own place on the surface.
// The cursors stand before the first solution. Getters called without a current solution raise VekGeoOpeInputError. All
// geometry belongs to the factory. Created by VekCreateCrossingInterEdgeCrvSur
// (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekCrossingInterEdgeCrvSur : public VekGeoOperator {
 public:
  VekCrossingInterEdgeCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                             VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end, VekSurface* surface,
                             const VekSurLimits& limits);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // --- Options
  void SetAllConfusions(bool on) { findsAllConfusions_ = on; }
  void SetBorderSolutions(bool on) { findsBorders_ = on; }
  void SetComputeMaxGap() { usesGap_ = false; }            // does not add the gap of the edge curve to the tolerance
  void SetExtremityAdjust(bool on) { adjustsEnds_ = on; }  // returns the given end point for a crossing that lies there
  void SetMixedSolutionTreatment() { treatsMixed_ = true; }
  void SetTolerance(double tolerance);  // at most the largest one of the factory

  // --- Crossings
  bool NextPoint();
  VekPointOnEdgeCurve* GetPointOnEdgeCurve() const;
  VekIntersectionSign GetSignature() const;  // the side of the surface to which the edge curve passes; 5 along it
  // `curve`: a member of the edge curve; for any other curve nothing is written.
  void GetSurParam(const VekCurve* curve, VekSurParam& onSurface, VekCrvParam* onCurve) const;

  // --- Stretches on the surface
  int GetNumberOfCurves() const { return static_cast<int>(stretches_.size()); }
  void BeginningCurve() { currentStretch_ = -1; }
  bool NextCurve();
  VekPCurve* GetPCurve() const;
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) const;
  void GetExtremitiesOnSurface(VekSurParam& start, VekSurParam& end) const;
  // Gives the ends of the current stretch on the given edge curve; the given points, where it ends there.
  void GetRelatedInit(const VekPointOnEdgeCurve*& start, const VekPointOnEdgeCurve*& end) const;
  bool GetTotalConfusion() const { return isTotal_; }  // whether the last stretch reaches from one end to the other
  void CheckIndexConfusion(const char* methodName) const;

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 1, or 0 for missing input

 private:
  struct Crossing {
    std::vector<VekSurParam> onSurface;  // for each curve of the edge curve
    std::vector<VekCrvParam> onCurves;
    VekPointOnEdgeCurve* point = nullptr;
    int sign = 0;
  };
  struct Stretch {
    VekPCurve* onSurface = nullptr;
    VekEdgeCurve* edgeCurve = nullptr;
    VekSurParam places[2];
    VekPointOnEdgeCurve* ends[2] = {nullptr, nullptr};     // on that edge curve
    VekPointOnEdgeCurve* related[2] = {nullptr, nullptr};  // on the given one
  };
  struct Record;
  void AddCrossing(const VekIntersectionCrvSur& meeting, double tolerance);
  void AddStretch(VekIntersectionCrvSur& meeting);
  void TakeReference(std::vector<VekCurve*>& curves, std::vector<VekCrvParam>& params) const;
  const Crossing& GetCrossing(const char* method) const;
  const Stretch& GetStretch(const char* method) const;
  void Fill(VekGeometryPack& pack) const;
  Record Read(VekOzmStream& stream) const;
  static void Tell(VekOzmOutput& out, const Record& record);

  const VekConfigurationRef configuration_;
  VekEdgeCurve* const edgeCurve_;
  VekPointOnEdgeCurve* const ends_[2];
  VekSurface* const surface_;
  const VekSurLimits limits_;
  double tolerance_;
  bool adjustsEnds_ = false, findsBorders_ = true, findsAllConfusions_ = false, usesGap_ = true, treatsMixed_ = false;
  std::vector<VekCurve*> curves_;  // of the edge curve
  std::vector<Crossing> crossings_;
  std::vector<Stretch> stretches_;
  int currentCrossing_ = -1, currentStretch_ = -1;
  bool isMixed_ = false, isTotal_ = false;
};
