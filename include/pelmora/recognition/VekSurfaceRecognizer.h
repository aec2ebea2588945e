#pragma once

#include <memory>

#include "VekSurfaceRecognizerTypes.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMathAxis;
class VekMathDirection;
class VekMathPlane;
class VekPCurve;
class VekRecognizerContext;
struct VekRecognizedFace;
struct VekRecognizerParams;

// Reports what a face really is, however its surface was made: a plane, sphere, cylinder, cone or torus; a fillet, a
// chamfer, a draft or a surface swept by a circle.
//
// Choose first what to look for, then set how: each choice resets all settings except the marching sampling, the
// context, the radii and the acceptance of G2 fillets. Results are kept until the next run; getters leave their outputs
// unchanged when the face is something else. A fillet or chamfer consists of sections; the direction is 1 when each is
// a line of constant u, 2 for constant v, 3 when both are possible. Angles are radians. Created by
// CreateSurfaceRecognizer (pelmora/factories/RecognitionFactories.h).
class PELMORA_EXPORT VekSurfaceRecognizer : public VekGeoOperator, public VekSurfaceRecognizerTypes {
 public:
  using Tools = VekListPtrVekChamferTool;

  // `face`: the borders of the face, its traces on the neighbouring faces, and the edge curves that join both. Geometry
  // is borrowed; everything else is copied.
  VekSurfaceRecognizer(VekSoftwareConfiguration* configuration, const VekRecognizedFace& face);
  ~VekSurfaceRecognizer() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  int RunOperator() override;

  // --- The wanted kind
  void SetCanonicDetection();
  void SetFilletDetection();
  void SetChamferDetection();
  void SetCircularSweepDetection();
  void SetDraftDetection();
  void SetDraftDetection(const VekMathDirection& pulling);
  // After SetCanonicDetection: looks for one kind only. This is the only way to find extruded surfaces (tabulated
  // cylinders), of which round ones are cylinders. A surface that is canonical already is reported as what it is.
  void SetCanonicType(SurfaceType type);

  // --- Settings
  void SetMarchingSampling(int count);           // the number of sections less one
  void SetTransverseSampling(int count);         // the number of points in a section less one
  void SetStatisticalApproach(double ratio);     // the share of sections that must be valid
  void SetMarginTransverseError(double margin);  // the part of a section that is ignored at each end
  void SetRecognizerContext(const VekRecognizerContext& context);
  void SetRecognizerParams(const VekRecognizerParams& params);
  void UpdateTol(double length, double angle);
  void UsePointCloudMethod(bool isOn);  // off: finds a cylinder only if its rulings are lines of constant u or v
  void ActivateTraces();
  void SetFilletRadiusParam(double min, double max);
  void SetCircularSweepRadiusParam(double min, double max);
  void SetAcceptG2FilletDetection();
  void SetNonSymmetricG2FilletDetection(double maxAsymmetry);
  void SetChamferTool(const VekChamferTool& tool);
  void SetChamferToolType(int type);
  void SetAllChamferDetectionMode();  // reports every kind of chamfer that fits, not only the first
  void SetToleranceForHealedChamfer(double length, double angle);

  // --- Results
  SurfaceType GetSurfaceType() const;
  void GetPlaneData(VekMathPlane& plane) const;
  void GetPlaneData(VekMathPlane& plane, double& deviation) const;  // deviation: the largest angle of a normal
  void GetSphereData(VekMathAxis& axis, double& radius) const;
  void GetCylinderData(VekMathAxis& axis, double& radius) const;
  void GetConeData(VekMathAxis& axis, double& angle) const;  // from the apex; between a ruling and the plane across
  void GetTorusData(VekMathAxis& axis, double& minor, double& major) const;
  void GetTabCylinderData(VekMathDirection& direction, VekCurve*& profile) const;

  void GetFilletIsoparDir(Dir& direction) const;
  SurfaceType GetFilletCanonicity() const;
  void GetFilletMinMaxRadii(Dir direction, double& min, double& max) const;
  // Gives the radii at the start and at the end, and one border type for each border.
  void GetFilletData(Dir direction, FilletType& type, double& r1, double& r2, FilletBorderType* borders) const;
  void GetFilletData(Dir direction, SurfaceType& kind, FilletType& type, double& r1, double& r2, double& opening,
                     FilletBorderType* borders) const;
  bool IsChordal(Dir direction, double& chord) const;
  void GetG2FilletRadii(double& r1, double& r2) const;
  // Gives the share of valid sections, and a place on each other one. Deletes the old elements, not the new ones.
  void GetInvalidData(Dir direction, double& ratio, VekListPtrVekSurParam& places) const;

  // Lists are emptied first, and tools that they hold are deleted; the caller deletes the new ones. Lists given by
  // pointer may be null. `orientations`: for each chamfer and support, 1 when the chamfer lies on the side to which the
  // normal of the support points. `borders`: 1 and 2 at the ends of the chamfer, 3 and 4 on its supports.
  void GetChamferIsoparDir(Dir& direction) const;
  void GetChamferData(Ints& directions, Ints& bevels, Tools& tools, Ints* orientations, Ints* borders) const;
  void GetChamferData(Ints& directions, Tools& tools, Ints* orientations, Ints* borders) const;
  void GetChamferData(Ints& directions, Ints& bevels, Tools& tools, Ints* borders) const;
  void GetChamferData(Ints& directions, Tools& tools, Ints* borders) const;
  void GetChamferData(Dir direction, int& bevel, VekChamferTool& tool, Ints* borders) const;
  void GetChamferData(Dir direction, VekChamferTool& tool, Ints* borders) const;

  // The axis runs along the pulling direction, from the apex of a cone. With a given direction, the angle is positive
  // when the normals lean to where the axis points; on cones, and without a direction, its sign depends on the
  // parameters. `borders`: 1 and 2 at low and high u, 3 and 4 at low and high v.
  void GetDraftIsoparDir(Dir& direction) const;
  void GetDraftData(Dir direction, VekMathAxis& axis, double& angle, Ints* borders) const;

  void GetCircularSweepIsoparDir(Dir& direction) const;
  void GetCircularSweepData(Dir direction, double& radius, double& opening) const;
  VekCurve* GetCircularSweepCentreCurve(Dir direction);  // created in the container by the first call

  // --- Services on a variable fillet that was recognized: S_OK, 1 when there is no solution, or E_FAIL
  // Finds where a border that crosses the sections meets the sections of a given radius, as parameters of the border.
  int ExtractIsoparFromRadius(Dir direction, VekPCurve* border, double radius, Reals& values, double tolerance);
  // Finds where it meets the sections beyond which an offset of the fillet would fold.
  int ExtractIsoparForSafeOffset(Dir direction, VekPCurve* border, double offset, Reals& values, double tolerance);
  int ExtractIsoparm(Dir direction, double radius, double& parameter /* in: near which */, double tolerance);
  // Predicts where the tip of the fillet will be after an offset.
  int PredictAPointForOffset(Dir direction, double offset, VekSurParam& place, double tolerance);
  int PredictPointsForOffset(Dir direction, double offset, VekListPtrVekSurParam& places, double tolerance);
  // Describes the radius along the fillet by its extrema, flat stretches and inflexions. `kinds`: 0 and 1 global
  // minimum and maximum, 2 and 3 local ones, 4 constant, 5 inflexion.
  LawCanonicity ComputeRadiusLawAnchors(Reals& params, Ints& kinds, Reals& radii, VekListValVekMathPoint& centres,
                                        Reals& slopes);
  void PlotRadiusLaw(VekOzmOutput& out);

  // --- The same services as runs of the operator: until a mode is chosen, each run computes one of them. The dump and
  // the record contain its result.
  void SetRecognizerTools(VekSurfReco_AdvToolId tool);
  // For the radius law. `pointKindAndIndex`: 1 or 2 when the fillet has no clean radius up to the low or the high end,
  // and the last section without one. `range` is ignored.
  void SetAdvToolInput(VekSurfReco_AdvToolId tool, const Dir& direction, const FilletType& type,
                       const Ints& pointKindAndIndex, const Reals& range);
  // For the others. `value`: a radius or an offset; `precision`: the tolerance; `start`: the parameter near which to
  // search; `border`: one of the face; `radii`: the least and the largest; `taken`: ignored, but deleted.
  void SetAdvToolInput(VekSurfReco_AdvToolId tool, const Dir& direction, const FilletType& type, double value,
                       double precision, const double& start, VekPCurve* border, const Reals& radii,
                       FilletBorderType* taken);

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;
  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;  // checks the centre curve of a sweep
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekSurfaceRecognizer* Read(VekOzmStream& stream);

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;

 private:
  struct State;
  class RadiusLaw;
  void SetMode(int mode);
  void RunService();
  std::unique_ptr<VekSurfaceRecognizer> Ask(VekSurfReco_AdvToolId tool, Dir direction, double value, double precision,
                                            double start, const VekPCurve* border) const;

  std::unique_ptr<State> state_;
};
