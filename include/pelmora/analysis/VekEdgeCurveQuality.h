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

// Measures how well the members of an edge curve fit together between two of its points, and at which angle their
// surfaces meet. Without points, gaps are measured along the whole edge curve; angles need both points.
//
// It compares the curves that are given to the constructor, or all members of the edge curve when the array is empty. A
// curve that is no member raises VekGeoOpeInputError. Gaps are measured at samples, from a point of one curve to the
// nearest point of the other. Use a new object for each query, because a gap query influences the next one.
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

  // Returns the largest distance between the two curves, and the place on each curve (null: not wanted). A tolerance
  // above the resolution first tests whether the curves coincide.
  double ComputeMaxGap(VekCrvParam* onCurve1, VekCrvParam* onCurve2, double tolerance) override;
  // Returns the largest distance between any two of the curves. All are sampled together, quickly, when the tolerance
  // is 0, both points were given, and no places are wanted.
  double ComputeGlobalMaxGap(VekCrvParam* onCurve1, VekCrvParam* onCurve2, double tolerance) override;
  void GetListOfCurvesOfGlobalMaxGap(VekListPtrVekCurve& curves) const;  // appends, perhaps the same several times

  // Returns the smallest and the largest angle between the normals of the supports; both curves must be p-curves.
  // Angles are computed from their sine, so they lie in [-pi/2, pi/2]; they are positive when the two normals and the
  // tangent of the edge form a right-handed system. Returns [pi/2, -pi/2] when there are no normals anywhere.
  VekMathInterval ComputeMinMaxAngle() override;
  // The same in (-pi, pi]. Orientations of -1 reverse the two normals and the tangent. The end itself is not measured.
  VekMathInterval ComputeOrientedMinMaxAngle(int orientation1, int orientation2, int orientation3) override;
  double ComputeMaxCurvature() override { return 0; }

  void SetNumberOfPoints(int n) override { numberOfPoints_ = n; }  // steps between samples; 0: 10
  void SetNumberOfPointsPerArcForNurbsCurve(int n) override { numberOfPointsPerArc_ = n; }  // of the sampled global gap
  void SetReconvergeMaxGap() override { reconverges_ = true; }      // searches the largest gap between the samples, too
  void SetSymmetrizedMapping() override { isSymmetrized_ = true; }  // takes samples on each of the curves

 protected:
  // Return false where the derivative of the edge vanishes or a normal is missing.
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
  void MeasureAlongEdge(int last,
                        const Measure& measure);  // calls measure(on1, on2) at 0, 1/10 .. last/10, and in arcs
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
