#pragma once

#include "VekGeometryUse.h"
#include "VekMathPoint.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/mass/VekMassPropertiesGlobalContext.h"

class VekCrvParam;
class VekMassProperties3DGeoComputationInfo;
class VekMassProperties3DInfo;
class VekMassPropertiesIntegrator;
class VekMathBox;
class VekPCurve;
class VekSoftwareConfiguration;

enum IntegrationType {
  IntegrationTypeLattice = 0,
  IntegrationTypeAdaptive = 1,
  IntegrationTypeAutomatic = 2,  // the first three are integrated alike
  IntegrationTypeExact = 3       // as well as numbers allow
};

// Computes what one face adds to the mass properties of a body, without a mesh. The caller passes the p-curves of the
// face's border, loop by loop and in loop order, and then reads the result. Gaps between p-curves are closed by
// straight lines in the parameter plane.
//
// The volume is the flux of a field along one axis of the model, relative to the mean point, through the face with the
// normal Su x Sv: the faces of a closed body add up to its volume, its moments and its inertia. The order reports which
// axis: coordinate i of the model is order[i] during the integration, and the field runs along the last one. The six
// second moments xx, yy, zz, yz, xz, xy are reordered alike by order[0..5].
class PELMORA_EXPORT VekMassProperties3D {
 public:
  // For callers that add up faces themselves: results are plain moments about `mean`, in integration order. The eleven
  // accuracies are those of the weight, x, y, z, xx, yy, zz, yz, xz, xy and the area, absolute and relative.
  VekMassProperties3D(VekSoftwareConfiguration* configuration, short surfacicMode, const VekMathPoint& mean,
                      const int* order, const double* errorMax, const double* relativeErrorMax, VekSurface* surface,
                      const VekSurLimits* limits);
  // The surface properties of one face out of `shareCount` in a box: area, centre of gravity and the inertia there.
  VekMassProperties3D(VekSoftwareConfiguration* configuration, int shareCount, const double& relativeTolerance,
                      const double& volumeDivisor, const VekMathBox& box, VekSurface* surface,
                      const VekSurLimits* limits);

  // `isNewLoop`: the first p-curve of a loop. `side`: non-zero when the p-curve runs in the direction of the loop.
  void CalculateOnCurrentPCurve(short isNewLoop, short side, VekPCurve* curve, const VekCrvParam& start,
                                const VekCrvParam& end);
  bool NextIteration() { return false; }  // whether the same p-curves are needed again: never
  // Sets whether the inner integrals run along v. Returns false, and changes nothing, after the first p-curve.
  bool SetIntegrationV(bool isAlongV);
  void SetIntegrationType(IntegrationType type);
  // With a context, p-curves whose errors are too large for the whole are integrated again, more closely.
  void SetGlobalContext(const double& volume, const double& volumeError, const double& area, const double& areaError,
                        const double& targetTolerance);
  void SetGlobalContext(const VekMassProperties3DInfo& info, const double& targetTolerance);
  void SetGlobalContext(const VekMassPropertiesGlobalContext& context) { context_ = context; }

  void GetResult(VekMassProperties3DInfo& info);
  void GetResult(double* volume, double* area, VekMathPoint* cog, double* inertia, double* volumeError,
                 double* areaError, VekMathVector* cogError);  // null: not wanted
  VekMassProperties3DInfo GetSums() const;                     // of the p-curves so far, as they are
  bool CheckTolerance() const;  // whether the weight is as exact as wanted, relative to itself
  void GetComputationInformation(VekMassProperties3DGeoComputationInfo& info) const;

  // Accuracies and order for a body in a box. `mode`: 2 for surfaces, 3 for volumes. Then the field runs along the axis
  // in which the box is thinnest, with 13 along the next one. With 0 and 1, for volumes too, the order is the caller's.
  static void CalculateErrorMax(short mode, int shareCount, const double& relativeTolerance,
                                const double& volumeDivisor, const VekMathBox& box, double& boxVolume,
                                VekMathPoint& mean, int* order, double* errorMax, double* relativeErrorMax);

  // Turns second moments about the global origin into the inertia Ixx, Iyy, Izz, -Pyz, -Pxz, -Pxy at the centre. Terms
  // that are noise become 0, and principal ones that differ by noise become their mean; `floors` (may be null) lowers
  // what counts as noise. The mass is the area, another mass or the volume.
  static void UpdateInertia(const double& relativeTolerance, const double& volume, const double& area,
                            const double& otherMass, const VekMathPoint& cog, int useArea, short useOther,
                            int otherAllowed, double* moments, const double* floors);
  // Second moments about `origin` become those about the global origin.
  static void UpdateInertiaToOrigin(const double& mass, const VekMathPoint& cog, const VekMathPoint& origin,
                                    double* moments);
  static void SwapCoordinates(const int* order, VekMathPoint& point, double* moments, VekMathVector& vector);
  static void VekMass_Array2Value(const double* values, double& volume, double& area, VekMathVector& firstMoments,
                                  double* secondMoments);

 private:
  friend class VekMassProperties3DPartialFace;  // records the engine as it is, amid a face
  static constexpr int kSize = 11;

  void Init(const VekSurLimits* limits);
  VekMassPropertiesIntegrator MakeIntegrator() const;
  void CloseGap(const VekSurParam& to);
  void Add(double sign, const double* values, const double* errors);
  void Finish();

  VekConfigurationRef configuration_;
  VekGeometryUse<VekSurface> surface_;
  VekSurLimits limits_;
  short surfacicMode_ = 1, internalUse_ = 0;
  double relativeTolerance_ = 0, errorMax_[kSize] = {}, relativeErrorMax_[kSize] = {};
  int order_[6] = {0, 1, 2, 3, 4, 5};
  VekMathPoint mean_;  // in integration order
  VekMassPropertiesGlobalContext context_;
  int integrationType_ = IntegrationTypeAutomatic;

  bool isAlongV_ = false, hasStarted_ = false, isFinished_ = false;
  double reference_ = 0;
  VekSurParam loopStart_, lastPlace_;
  double sums_[kSize] = {}, errors_[kSize] = {};
};
