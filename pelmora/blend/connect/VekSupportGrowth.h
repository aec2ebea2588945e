#pragma once

class VekBlendSides;
class VekGeoFactory;
class VekMathIntervalND;
class VekSoftwareConfiguration;
class VekTolerance;
struct VekSupportEnds;
class VekConnectSupport;

// Lengthens marked supports whose geometry ends before that of the others. Borrows all that it is made of.
class VekSupportGrowth {
 public:
  VekSupportGrowth(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectSupport* supports,
                   int count, const VekBlendSides& sides, const VekTolerance& tolerance);
  // At the end x of a track, all unknowns, which it leaves along `way`. Returns whether a support has grown; `domain`
  // then reaches as far. False also where a support ends that may not grow.
  bool Run(const double* x, const double* way, VekMathIntervalND& domain) const;

 private:
  VekSupportEnds FindEnds(int support) const;
  bool IsHeld(const double* x) const;
  int Grow(double* x, double* way) const;

  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const configuration_;
  const VekConnectSupport* const supports_;
  const int count_;
  const VekBlendSides& sides_;
  const VekTolerance& tolerance_;
};
