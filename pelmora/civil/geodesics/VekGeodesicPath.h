#pragma once

#include <memory>

#include "VekGeodesicChart.h"
#include "VekMathVectorialFunctionX.h"

class VekMathSetOfPointsND;

// One geodesic in a chart, by its length: from a place in a direction for a length, or up to the limits of the chart.
class VekGeodesicPath : public VekMathVectorialFunctionX {
 public:
  // The geodesic beside it at the start: how far away it is to the left, and how fast it parts.
  struct Neighbour {
    double apart, parting;
  };
  struct Options {
    double stepError;   // allowed to a step of an integration, a length
    bool safeLastStep;  // lets its last steps be of like length
  };
  struct End {
    VekSurParam param;
    double xy[2];           // in the chart
    VekMathVector tangent;  // of length 1
    VekMathVector left;     // the unit normal of the tangent within the surface
    double length;          // reached
    Neighbour neighbour;    // there, when one was given
  };

  // Null when there is none: a direction along the normal, a start outside the limits or on their border towards the
  // outside, a surface that degenerates on the way. The chart outlives the path.
  static std::unique_ptr<VekGeodesicPath> Shoot(const VekGeodesicChart& chart, const VekSurParam& start,
                                                const VekMathVector& direction, double length,
                                                const Neighbour* neighbour, const Options& options,
                                                const VekTolerance& tolerance, VekSoftwareConfiguration* configuration);
  const End& GetEnd() const { return end_; }
  virtual void GetNodes(VekMathSetOfPointsND& lengths) const = 0;  // lengths that show its shape

 protected:
  VekGeodesicPath(const VekGeodesicChart& chart, const VekTolerance& tolerance, VekSoftwareConfiguration* configuration)
      : VekMathVectorialFunctionX(configuration, 2, tolerance), chart_(chart) {}
  void SetEnd(const double xy[2], const VekMathVector& tangent, double length, const Neighbour& neighbour);

  const VekGeodesicChart& chart_;

 private:
  End end_;
};
