#pragma once

#include <vector>

#include "VekCrvParam.h"
#include "VekLists.h"
#include "VekPGMEdgeCurveQuality.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekEdgeCurve;
class VekGeoFactory;
class VekPointOnEdgeCurve;

// Measures how well the curves of an edge curve fit together between two of its points, and at which angle the surfaces
// below them meet. Without points, the whole edge curve counts.
//
// Made with two of the curves, it compares these; made with an array, all of them, or all that the edge curve has when
// the array is empty. A curve of another edge curve raises VekGeoOpeInputError. Gaps are measured at samples and
// refined at the feet of the points there. Use a new object for each query: a gap query influences the next one.
class PELMORA_EXPORT VekEdgeCurveQuality : public VekPGMEdgeCurveQuality {
 public:
  VekEdgeCurveQuality(VekGeoFactory* factory, VekEdgeCurve* edgeCurve, const VekPointOnEdgeCurve* start,
                      const VekPointOnEdgeCurve* end, const VekCurve* curve1, const VekCurve* curve2);
  VekEdgeCurveQuality(VekGeoFactory* factory, VekEdgeCurve* edgeCurve, const VekPointOnEdgeCurve* start,
                      const VekPointOnEdgeCurve* end, int count, VekCurve** curves);
  VekEdgeCurveQuality(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                      const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, const VekCurve* curve1,
                      const VekCurve* curve2);
  VekEdgeCurveQuality(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                      const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, int count, VekCurve** curves);
  VekEdgeCurveQuality(const VekEdgeCurveQuality&) = delete;
  VekEdgeCurveQuality& operator=(const VekEdgeCurveQuality&) = delete;
  ~VekEdgeCurveQuality() override;

  // Returns the largest distance between the two curves, and where it is on each (null: not wanted). With a tolerance
  // above the resolution, a test whether the curves coincide comes first, and gives the gap where it can.
  double ComputeMaxGap(VekCrvParam* onCurve1, VekCrvParam* onCurve2, double tolerance) override;
  // The largest distance between any two of the curves. With tolerance 0, both points and no places wanted, all curves
  // are sampled together: quicker, and the only way to the list below.
  double ComputeGlobalMaxGap(VekCrvParam* onCurve1, VekCrvParam* onCurve2, double tolerance) override;
  void GetListOfCurvesOfGlobalMaxGap(VekListPtrVekCurve& curves) const;  // appends; a curve may come several times

  // Both curves must be p-curves. Returns the smallest and largest angle between the normals of the supports, from its
  // sine: in [-pi/2, pi/2], positive when the normals and the edge tangent are right-handed; [pi/2, -pi/2] when no
  // place has normals.
  VekMathInterval ComputeMinMaxAngle() override;
  // The same in (-pi, pi]. Orientations of -1 reverse the two normals and the tangent.
  VekMathInterval ComputeOrientedMinMaxAngle(int orientation1, int orientation2, int orientation3) override;
  double ComputeMaxCurvature() override { return 0; }

  void SetNumberOfPoints(int n) override { numberOfPoints_ = n; }  // stretches between samples; 0: 10
  void SetNumberOfPointsPerArcForNurbsCurve(int n) override { numberOfPointsPerArc_ = n; }  // of the sampled global gap
  void SetReconvergeMaxGap() override { reconverges_ = true; }      // refines the largest gap found
  void SetSymmetrizedMapping() override { isSymmetrized_ = true; }  // each curve in turn gives the samples

 protected:
  // False where the edge stands still or a normal is missing.
  bool ComputeSinAngle(const VekCrvParam& on1, const VekCrvParam& on2, double& sine) const;
  bool ComputeAngle(const VekCrvParam& on1, const VekCrvParam& on2, int orientation1, int orientation2,
                    int orientation3, double& angle) const;
  void InitializeDataForAngles(VekCrvParam starts[2], VekCrvParam ends[2]);

 private:
  struct Stretches;
  struct Gap;
  bool GetStretches(Stretches& stretches) const;
  void MeetConfusion(const Stretches& stretches, double tolerance, bool fine, double& gap) const;
  void Sample(const Stretches& stretches, int from, double ratio, Gap& worst) const;
  void Reconverge(const Stretches& stretches, int n, Gap& worst) const;
  double ComputeSampledGlobalGap();
  template <class Measure>
  void MeasureAlongEdge(int last, const Measure& measure);  // calls measure(on1, on2) at 0, 1/10 .. last/10
  struct Frame;
  bool GetFrame(const VekCrvParam& on1, const VekCrvParam& on2, bool usesOwnNormal, Frame& frame) const;

  VekGeoFactory* factory_;
  VekEdgeCurve* edgeCurve_;
  const VekPointOnEdgeCurve *start_, *end_;
  VekCurve* pair_[2] = {nullptr, nullptr};
  std::vector<VekCurve*> curves_;
  bool hasGivenCurves_ = false;
  VekListPtrVekCurve worstCurves_;
  int numberOfPoints_ = 0, numberOfPointsPerArc_ = 0;
  bool reconverges_ = false, isSymmetrized_ = false;
  VekConfigurationRef configuration_;
};
