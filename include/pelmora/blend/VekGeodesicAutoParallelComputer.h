#pragma once

#include <list>
#include <memory>

#include "VekCrvLimits.h"
#include "VekLists.h"
#include "VekMathQuickDiscretizeFunctionX.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekGeoFactory;
class VekMathVector;
class VekParallelConnectTool;
class VekSurface;

// How a host casts rays: from a place of a curve straight across it, along the faces.
class PELMORA_EXPORT VekGeodesicRayFunction : public VekMathQuickDiscretizeFunctionX {
 public:
  using VekMathQuickDiscretizeFunctionX::VekMathQuickDiscretizeFunctionX;
  // New sets, or null: the ray's points, without that on the curve, and a record for each, whose values 3 to 5, from 1,
  // are the direction there. False: the ray is of no use.
  virtual bool ComputeGeodesicRay(double w, VekMathSetOfPointsND*& points, VekMathSetOfPointsND*& records) = 0;
  virtual void RegisterRayResult(double w, bool isUsable) = 0;  // called after each cast
  virtual void SetRayFaces(const VekListPtrVekFace& faces) = 0;
};

// Casts rays from given places of a curve, for parallels at many distances at once, and more between them where they
// spread, gather, or drift along each other.
class PELMORA_EXPORT VekGeodesicAutoParallelComputer {
 public:
  // Takes the tool over, and borrows the function. `samples`: at least two, rising or falling; `referenceStep`: rays
  // are no nearer than a fifth of it. The surface and the orientations are not used.
  VekGeodesicAutoParallelComputer(VekSoftwareConfiguration* configuration, VekGeoFactory* factory, VekSurface* surface,
                                  VekCurve* curve, VekCrvLimits& limits, int curveOrientation, int surfaceOrientation,
                                  VekParallelConnectTool* tool, VekMathQuickDiscretizeFunctionX* function,
                                  VekRawColldouble& samples, double referenceStep, VekListPtrVekFace& faces);
  ~VekGeodesicAutoParallelComputer();

  // Accepted without effect.
  void SetListOfOffsets(VekRawColldouble&) {}
  void SetAutoParallelLevel(short&) {}

  void Run();
  // In the order of the samples, each with its place on the curve in front; null for a ray that failed. The caller's
  // from then on.
  void GetResult(VekListPtrVekMathSetOfPointsND& points, VekListPtrVekMathSetOfPointsND& records);

 private:
  struct Ray;
  using Rays = std::list<Ray>;
  Ray Cast(double w) const;
  void FillBefore(Rays::iterator ray);
  bool AreSpacedWell(const Ray& before, const Ray& after) const;
  bool RunAlongside(const Ray& before, const Ray& after) const;

  const VekConfigurationRef configuration_;
  VekGeoFactory* const factory_;
  const VekCurve* const curve_;
  const std::unique_ptr<VekParallelConnectTool> tool_;
  VekGeodesicRayFunction* const function_;
  const VekRawColldouble samples_;
  const double referenceStep_;
  const VekListPtrVekFace faces_;
  Rays rays_;
};
