#pragma once

#include <memory>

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

// Computes the contribution of one face to the mass properties of a body, without a mesh. The caller passes the
// p-curves that bound the face, one loop after the other and in the order of the loop, and then reads the result. Loops
// have the face on their left in the parameter plane, also those around holes; otherwise all signs are reversed. Gaps
// between p-curves are closed by straight lines there. So a face across a seam has a loop on either side of the seam.
//
// Loops may cross the seam of a closed surface: no p-curves are needed along it. The sides of the seam may be up to 100
// resolutions apart, as those of offsets are where data were rounded. A loop that goes round such a surface, as the rim
// of a lens does when the pole of its ball lies inside, bounds the part on its left, which reaches to the pole, or to
// the limits. Passed the other way round, it bounds the rest of the surface.
//
// The sum over all faces of a closed body is its volume, its moments and its inertia; a single face contributes the
// flux of a field through it, in the direction of Su x Sv. Faces whose normals point into the body must be turned
// before they are added: VekMassProperties3DInfo::ApplyFaceOrientation(1) does that.
//
// The field runs along one axis of the model, and is measured from the mean point. `order` says which axis: coordinate
// i of the model is coordinate order[i] during the integration, and the field runs along the last one. order[0..5] does
// the same for xx, yy, zz, yz, xz, xy.
//
// examples/turned_part.cpp shows how the faces of a body are measured and added up, examples/boat_afloat.cpp how a part
// of a surface is measured that an intersection cuts out.
class PELMORA_EXPORT VekMassProperties3D {
 public:
  // For callers that add up the faces themselves. `surfacicMode`: 0 for the volume and its moments, 1 for those of the
  // area, which is the weight then. Results are moments about `mean`, in the order of integration. CalculateErrorMax
  // gives the rest. Both kinds of errors have eleven values: for the weight, x, y, z, xx, yy, zz, yz, xz, xy, area.
  VekMassProperties3D(VekSoftwareConfiguration* configuration, short surfacicMode, const VekMathPoint& mean,
                      const int* order, const double* errorMax, const double* relativeErrorMax, VekSurface* surface,
                      const VekSurLimits* limits);
  // For the surface properties of one of `shareCount` faces in a box: area, centre of gravity, and inertia there.
  VekMassProperties3D(VekSoftwareConfiguration* configuration, int shareCount, const double& relativeTolerance,
                      const double& volumeDivisor, const VekMathBox& box, VekSurface* surface,
                      const VekSurLimits* limits);

  // Adds a p-curve of the border. `isNewLoop`: 1 for the first of a loop. `side`: 1 when the loop runs along it from
  // `start` to `end`, 0, not -1, when the loop runs from `end` to `start`.
  void CalculateOnCurrentPCurve(short isNewLoop, short side, VekPCurve* curve, const VekCrvParam& start,
                                const VekCrvParam& end);
  bool NextIteration() { return false; }  // whether the p-curves must be passed again: always false
  // Sets whether the inner integrals run along v. Returns false, and changes nothing, after the first p-curve.
  bool SetIntegrationV(bool isAlongV);
  void SetIntegrationType(IntegrationType type);
  // Sets the totals of the whole body. P-curves with too large errors for these are integrated again.
  void SetGlobalContext(const double& volume, const double& volumeError, const double& area, const double& areaError,
                        const double& targetTolerance);
  void SetGlobalContext(const VekMassProperties3DInfo& info, const double& targetTolerance);
  void SetGlobalContext(const VekMassPropertiesGlobalContext& context) { context_ = context; }

  void GetResult(VekMassProperties3DInfo& info);
  void GetResult(double* volume, double* area, VekMathPoint* cog, double* inertia, double* volumeError,
                 double* areaError, VekMathVector* cogError);  // null: not wanted
  VekMassProperties3DInfo GetSums() const;                     // the sums over the p-curves so far
  bool CheckTolerance() const;                                 // whether the weight has the required relative accuracy
  void GetComputationInformation(VekMassProperties3DGeoComputationInfo& info) const;

  // Computes accuracies and order for a body in a box. `mode`: 2 for surfaces, 3 for volumes; the field runs along the
  // thinnest side of the box, with 13 along the next one. With 0 and 1, for volumes, the caller sets the order.
  // `shareCount`: how many faces share the tolerance. `volumeDivisor`: for surfaces, how many times finer the volume
  // is computed; else 1.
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
  const VekMassPropertiesIntegrator& GetIntegrator();  // made by the first line of the border
  void CloseGap(const VekSurParam& to);
  void CloseTurns();
  void AddWhole(bool isAdded);
  void AddLine(const double* from, const double* to);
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
  std::shared_ptr<const VekMassPropertiesIntegrator> integrator_;  // copies share it
  VekSurParam loopStart_, lastPlace_;
  // The whole periods of u and v by which all loops leapt at seams, and the current one, added up.
  double leaps_[2] = {0, 0}, loopLeaps_[2] = {0, 0};
  double sums_[kSize] = {}, errors_[kSize] = {};
};
