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
// makes that surface over the same part of space.
//
// Only the requested kinds are looked for. The "iso" requests accept only a surface whose parameter lines are those of
// the result, at constant speed; the others accept any parametrisation. A surface that is canonical already is its own
// result when its kind was requested, and never becomes another kind. Without a request flat NURBS surfaces and their
// offsets become planes. Surfaces in a list must all lie in one plane.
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

  void SetLimits(const VekSurLimits& limits) {  // the surface's own, when not set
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
  int SearchRuleDirection(int request) {  // 0 no, 1 also, 2 nothing else; returns 0
    ruleRequest_ = request;
    return 0;
  }
  void SetGeometricRecognition();                                 // iso cylinders alone
  void SetCylinderRecognition() { recognisesCylinders_ = true; }  // in surfaces of revolution, without any request
  void SetBilinearMapping() { wantsMapping_ = true; }
  // Above 0, a torus must have its meridians among the parameter lines, and circles about its axis at both ends of
  // them.
  void SetTorusControl(int control) { torusControl_ = control; }

  VekSurface* GetSurface(VekSurLimits& limits);  // null: none. The caller's from now on; perhaps the input itself
  VekIsoParameter GetRuleDirection() const { return ruleDirection_; }  // the lines that are straight
  // Maps the parameters of the input to those of the result; false when no such map relates them.
  bool GetBilinearMappingToCanonic(VekMathTransformation2D& map) const;
  int CheckResult();  // 1 when the result lies within the tolerance of the input; writes to the trace output
  int CheckResult(double& maxGap);
  // Returns which parameter lines are straight and have constant speed, within the tolerance.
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
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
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
  bool TryShape(const Input& input, const Samples& samples, int kind, int requests, bool wantsLimits);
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
