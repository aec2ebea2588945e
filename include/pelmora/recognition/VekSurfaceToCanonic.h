#pragma once

#include <memory>
#include <vector>

#include "VekIsoParameter.h"
#include "VekLists.h"
#include "VekMathTransformation2D.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekSurface;
struct VekCanonicShape;

// Finds out whether a surface is in truth a plane, a cylinder, a cone, a sphere or a torus, within a tolerance, and
// creates that surface, as large as the input. Its origin may lie elsewhere on the axis than that of the original. Only
// planes that were requested are endless: set their limits before you use them in place of a face.
//
// Request the kinds to look for before the run: SearchPlane, SearchCylinder and SearchTorus find them in any
// parametrisation. The "Iso" requests accept only surfaces whose lines of constant u and v are rulings, meridians or
// circles of the result. The "NoIso" requests pass over surfaces that are cylinders or tori already; others return the
// surface itself. Without any request, flat NURBS surfaces become planes. Created by VekCreateSurfaceToCanonic
// (pelmora/factories/RecognitionFactories.h).
class PELMORA_EXPORT VekSurfaceToCanonic : public VekGeoOperator {
 public:
  // `tolerance`: 0 means the factory's resolution.
  VekSurfaceToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                      double tolerance);
  VekSurfaceToCanonic(VekGeoFactory* factory, VekSurface* surface, double tolerance);
  VekSurfaceToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekListPtrVekSurface* surfaces,
                      double tolerance);
  ~VekSurfaceToCanonic() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetLimits(const VekSurLimits& limits) {  // the surface's own by default
    if (!inputs_.empty()) inputs_[0].limits = limits;
  }
  void SetListOfLimits(const VekListPtrVekSurLimits& limits);  // one for each surface; copied
  void SearchIsoCylinder() { requests_ |= kIsoCylinder; }
  void SearchIsoCone() { requests_ |= kIsoCone; }
  void SearchIsoPlane() { requests_ |= kIsoPlane; }
  void SearchIsoSphere() { requests_ |= kIsoSphere; }
  void SearchPlane() { requests_ |= kPlane; }
  void SearchNoIsoCylinder() { requests_ |= kNoIsoCylinder; }
  void SearchCylinder() { requests_ |= kCylinder; }
  void SearchNoIsoTore() { requests_ |= kNoIsoTorus; }
  void SearchTorus() { requests_ |= kTorus; }
  int SearchRuleDirection(int request) {  // 0: no, 1: also, 2: nothing else; always returns 0
    ruleRequest_ = request;
    return 0;
  }
  void SetGeometricRecognition();                                 // looks for iso cylinders only
  void SetCylinderRecognition() { recognisesCylinders_ = true; }  // in surfaces of revolution, without any request
  void SetBilinearMapping() { wantsMapping_ = true; }
  // Above 0, a torus is accepted only if its meridians are lines of constant u or v, and the borders at their ends are
  // circles about the axis.
  void SetTorusControl(int control) { torusControl_ = control; }

  VekSurface* GetSurface(VekSurLimits& limits);  // null: none. Belongs to the caller; perhaps the input itself
  VekIsoParameter GetRuleDirection() const { return ruleDirection_; }  // which lines of constant u or v are straight
  // Gives the map from the parameters of the input to those of the result; false when no affine map does it.
  bool GetBilinearMappingToCanonic(VekMathTransformation2D& map) const;
  int CheckResult();  // 1 when the result lies within the tolerance of the input; writes to the trace output
  int CheckResult(double& maxGap);
  // Returns which lines of constant u or v are straight and run at constant speed, within the tolerance.
  static VekIsoParameter IsRuledSurface(const VekSurface* surface, const VekSurLimits& limits, double tolerance);

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekSurfaceToCanonic* Read(VekOzmStream& stream);  // unrun; null when inputs are missing

  struct Samples;  // of the input

 protected:
  int RunOperator() override;  // 1; 0 when an input is missing, or a list is not one plane

 private:
  enum Request {
    kIsoCylinder = 1,
    kIsoCone = 2,
    kIsoPlane = 4,
    kPlane = 8,
    kNoIsoCylinder = 16,
    kCylinder = 32,
    kNoIsoTorus = 64,
    kIsoSphere = 128,
    kTorus = 256
  };
  struct Input {
    VekSurface* surface;
    VekSurLimits limits;
  };
  VekSurfaceToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, double tolerance);
  void Recognise(const Input& input);
  void RecogniseByRequest(const Input& input);
  bool IsWanted(const VekSurface& canonic) const;
  // `known`: what a NURBS surface is but for rounding, if that was found.
  bool TryShape(const Input& input, const Samples& samples, const VekCanonicShape& known, int kind, int requests,
                bool wantsLimits);
  VekSurface* Make(const Samples& samples, const VekCanonicShape& shape, VekMathTransformation2D& map, double& mapError,
                   double& lineError);
  void Forget();

  std::vector<Input> inputs_;  // several: the list
  bool isList_ = false;
  double tolerance_;
  int requests_ = 0, ruleRequest_ = 0, torusControl_ = 0;
  bool recognisesCylinders_ = false, wantsMapping_ = false;
  VekSurface* result_ = nullptr;
  bool ownsResult_ = false;
  bool isMapped_ = false;
  VekMathTransformation2D map_;
  VekIsoParameter ruleDirection_ = VekIsoParameter(0);
  VekConfigurationRef configuration_;
};
