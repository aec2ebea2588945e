#pragma once

#include <memory>
#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMathSetOfPoints;
class VekSurface;
class VekSurLimits;
class VekGeoOpTimer;
struct VekCanonicShape;

// Finds out whether points lie on a plane, a cylinder or a sphere within a tolerance, and creates that surface, as
// large as the points need. A plane is found whatever form was requested. Few points, and others that lie on many
// surfaces of these kinds, as the corners of a box do, give no surface but a plane.
//
// With an initial cylinder or cone, only surfaces of that kind are searched, starting from the given one. Created by
// VekCreateSetOfPointsToCanonic (pelmora/factories/RecognitionFactories.h).
class PELMORA_EXPORT VekSetOfPointsToCanonic : public VekOzmOperator {
 public:
  // `tolerance`: 0 means the factory's resolution. `form`: the type id of the surface looked for; 1: any.
  VekSetOfPointsToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint* points,
                          int count, double tolerance, unsigned form);
  VekSetOfPointsToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                          const VekMathSetOfPoints* points, double tolerance, unsigned form);
  ~VekSetOfPointsToCanonic() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetFormToRecognize(unsigned form) { form_ = form; }
  void SetInitialCylinder(const VekMathPoint& onAxis, const VekMathVector& direction, double radius);
  void SetInitialCone(const VekMathPoint& apex, const VekMathVector& direction, double halfAngle);  // radians

  unsigned IsCanonic() const;  // the type id of the surface found; 1 when none was
  // Creates a surface in the factory at every call; null when none was found.
  VekSurface* GetSurface(VekSurLimits& limits) const;

  const VekString* GetOperatorId() override;
  virtual VekGeoOpTimer* GetTimer();
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 1

 private:
  struct Summary;
  Summary Summarise() const;
  Summary Read(VekOzmStream& stream) const;
  static void Tell(VekOzmOutput& out, const Summary& result);

  double tolerance_;
  std::vector<VekMathPoint> points_;
  unsigned form_;
  std::unique_ptr<VekCanonicShape> initial_;  // null: none was given
  std::unique_ptr<VekCanonicShape> found_;    // null: nothing
  VekConfigurationRef configuration_;
};
