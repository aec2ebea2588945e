/*
 * Abstract contract for recognizing what kind of surface is given: canonical, fillet, chamfer,
 * draft or circular sweep. Detection setters select what to look for and tune it, RunOperator does
 * the search, and GetSurfaceType tells which family of data getters applies. For the families that
 * depend on a parameter direction, a GetXxxIsoparDir call supplies the direction that the matching
 * data getter takes as input. Further calls extract isoparametric lines or predict points for
 * offsets.
 */
#pragma once

#include "VekIPGMGeoOperator.h"
#include "VekLists.h"
#include "VekSurfaceRecognizerTypes.h"

class VekCurve;
class VekIPGMChamferTool;
class VekMathAxis;
class VekMathDirection;
class VekMathPlane;
class VekPCurve;
class VekRecognizerContext;
class VekSurParam;

// The protected interface of VekSurfaceRecognizer, whose header describes each operation.
class PELMORA_EXPORT VekIPGMSurfaceRecognizer : public VekIPGMGeoOperator, public VekSurfaceRecognizerTypes {
 public:
  virtual int RunOperator() = 0;
  virtual void SetCanonicDetection() = 0;
  virtual void SetCanonicType(SurfaceType type) = 0;
  virtual void SetFilletDetection() = 0;
  virtual void SetAcceptG2FilletDetection() = 0;
  virtual void SetMarchingSampling(int count) = 0;
  virtual void SetTransverseSampling(int count) = 0;
  virtual void SetStatisticalApproach(double ratio) = 0;
  virtual void SetMarginTransverseError(double margin) = 0;
  virtual void SetRecognizerContext(const VekRecognizerContext& context) = 0;
  virtual void SetFilletRadiusParam(double min, double max) = 0;
  // Takes a length and an angle as plain doubles in that order, so swapped arguments compile
  // unnoticed.
  virtual void UpdateTol(double length, double angle) = 0;
  virtual void SetChamferDetection() = 0;
  virtual void SetChamferTool(const VekIPGMChamferTool* tool) = 0;
  virtual void SetChamferToolType(int type) = 0;
  virtual void SetAllChamferDetectionMode() = 0;
  virtual void ActivateTraces() = 0;
  virtual SurfaceType GetSurfaceType() const = 0;
  virtual void SetDraftDetection() = 0;
  // This overload supplies the pulling direction; the one without arguments leaves it unspecified.
  virtual void SetDraftDetection(const VekMathDirection& pulling) = 0;
  virtual void SetCircularSweepDetection() = 0;
  virtual void SetCircularSweepRadiusParam(double min, double max) = 0;
  virtual void GetPlaneData(VekMathPlane& plane) const = 0;
  // Adds the deviation to what the shorter overload gives.
  virtual void GetPlaneData(VekMathPlane& plane, double& deviation) const = 0;
  virtual void GetSphereData(VekMathAxis& axis, double& radius) const = 0;
  virtual void GetCylinderData(VekMathAxis& axis, double& radius) const = 0;
  virtual void GetConeData(VekMathAxis& axis, double& angle) const = 0;
  // The minor radius is written before the major one; both are plain doubles, so the order needs
  // care at the call.
  virtual void GetTorusData(VekMathAxis& axis, double& minor, double& major) const = 0;
  virtual void GetFilletIsoparDir(Dir& direction) const = 0;
  // The direction is an input here, as obtained from GetFilletIsoparDir. The borders pointer
  // carries no length, so the caller must provide enough room for what is written.
  virtual void GetFilletData(Dir direction, FilletType& type, double& r1, double& r2,
                             FilletBorderType* borders) const = 0;
  // Adds the surface kind and the opening. The kind sits before the fillet type and the opening
  // after both radii, so extending a call to the shorter form means inserting arguments in two
  // places.
  virtual void GetFilletData(Dir direction, SurfaceType& kind, FilletType& type, double& r1, double& r2,
                             double& opening, FilletBorderType* borders) const = 0;
  virtual void GetFilletMinMaxRadii(Dir direction, double& min, double& max) const = 0;
  virtual bool IsChordal(Dir direction, double& chord) const = 0;
  // Reports a ratio together with the places concerned, which go into the caller's list.
  virtual void GetInvalidData(Dir direction, double& ratio, VekListPtrVekSurParam& places) const = 0;
  // Delivers the law in five containers filled side by side. It is not const, unlike the data
  // getters, so it cannot be called through a const interface.
  virtual LawCanonicity ComputeRadiusLawAnchors(Reals& params, Ints& kinds, Reals& radii,
                                                VekListValVekMathPoint& centres, Reals& slopes) = 0;
  // Yields a single parameter for the radius, while ExtractIsoparFromRadius fills a list of values
  // and also takes a border curve.
  virtual int ExtractIsoparm(Dir direction, double radius, double& parameter, double tolerance) = 0;
  virtual int ExtractIsoparFromRadius(Dir direction, VekPCurve* border, double radius, Reals& values,
                                      double tolerance) = 0;
  // Has the same parameter types as ExtractIsoparFromRadius, but the number is an offset and not a
  // radius.
  virtual int ExtractIsoparForSafeOffset(Dir direction, VekPCurve* border, double offset, Reals& values,
                                         double tolerance) = 0;
  virtual int PredictPointsForOffset(Dir direction, double offset, VekListPtrVekSurParam& places, double tolerance) = 0;
  // The single-point form of the prediction: it writes into one existing parameter object instead
  // of filling a list.
  virtual int PredictAPointForOffset(Dir direction, double offset, VekSurParam& place, double tolerance) = 0;
  virtual void SetRecognizerTools(VekSurfReco_AdvToolId tool) = 0;
  virtual void SetAdvToolInput(VekSurfReco_AdvToolId tool, const Dir& direction, const FilletType& type,
                               const Ints& pointKindAndIndex, const Reals& range) = 0;
  // The second input form adds a value, a precision, a start, a border curve and radii. The
  // overloads are told apart by their argument lists, not by the tool identifier, so the caller
  // must choose the form that suits the tool.
  virtual void SetAdvToolInput(VekSurfReco_AdvToolId tool, const Dir& direction, const FilletType& type, double value,
                               double precision, const double& start, VekPCurve* border, const Reals& radii,
                               FilletBorderType* taken) = 0;
  virtual void GetChamferIsoparDir(Dir& direction) const = 0;
  // These write to the given tools, which the caller still owns. The form with a list writes as many chamfers as there
  // are tools; its integers cover all chamfers found.
  virtual void GetChamferData(Ints& directions, Ints& bevels, const VekListPtr<VekIPGMChamferTool>& tools,
                              Ints* orientations, Ints* borders) const = 0;
  virtual void GetChamferData(Dir direction, int& bevel, VekIPGMChamferTool* tool, Ints* borders) const = 0;
  // Leaves out the bevel that the form above reports, and is otherwise the same.
  virtual void GetChamferData(Dir direction, VekIPGMChamferTool* tool, Ints* borders) const = 0;
  virtual void GetDraftIsoparDir(Dir& direction) const = 0;
  virtual void GetDraftData(Dir direction, VekMathAxis& axis, double& angle, Ints* borders) const = 0;
  virtual void GetCircularSweepIsoparDir(Dir& direction) const = 0;
  virtual void GetCircularSweepData(Dir direction, double& radius, double& opening) const = 0;
  // Not const, unlike GetCircularSweepData: the centre curve is returned as an object and not as
  // numbers.
  virtual VekCurve* GetCircularSweepCentreCurve(Dir direction) = 0;
};

inline constexpr GUID IID_VekIPGMSurfaceRecognizer = VekMakeInterfaceId("VekIPGMSurfaceRecognizer");
