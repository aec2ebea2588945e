#pragma once

#include <vector>

#include "VekLocked.h"
#include "VekMathBox.h"
#include "VekMathPoint.h"
#include "VekOzmOperator.h"
#include "VekPlacesInSpace.h"
#include "VekSurLimits.h"
#include "pelmora/distance/VekPtSurSolution.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekGeoOpTimer;
class VekGeoQBRScaleManager;
class VekMathVector;
class VekPoint;
class VekPointOnSurface;
class VekSurface;
class VekTolerance;

// The base class of all solvers for a point and a surface. It holds the inputs, the options and the results, and writes
// the record.
//
// VekCreatePtSur chooses the solver for the kind of the surface. Callers with many points should keep the solver and
// only change its point: the results are the same as those of a new solver. Setting an input deletes the results.
//
// A solver derives from this class and gives its results to AddSolution, AddCurve and AddSurface. Created by
// VekCreatePtSur, VekCreateProjPtSurInDir and VekCreatePtSurForInclusion (pelmora/factories/DistanceFactories.h).
class PELMORA_EXPORT VekPtSur : public VekOzmOperator {
 public:
  // Options, set before Run.
  bool BestSolution = false;  // returns the nearest place only
  bool InteriorSol = false;   // returns only feet of perpendiculars, and no other places on the limits
  bool FastMode = false;      // a single global minimum is enough
  bool ProjMode = false;      // returns all feet of perpendiculars, also the farthest ones

  ~VekPtSur() override;
  int Run() override;  // refuses inputs that are not numbers; returns the solver's result
  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override { WriteInput(stream, tellsVersions_); }
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override { WriteOutput(stream, tellsVersions_); }
  // These functions of the operator base use the scale manager that is attached to this operator.
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

  // --- Results
  // With BestSolution, the getters read the best place; otherwise the current one, or the first one before NextPoint
  // was called. Without any place, the parameter is the low corner of the limits, and the distance is -1.
  virtual bool NextPoint();
  virtual int GetNumberOfCurves();  // curves of which every point is a result, as for a point on an axis
  virtual bool NextCurve();
  virtual VekCurve* GetCurve();       // a copy for the caller, in the factory; null without a current curve
  virtual int GetNumberOfSurfaces();  // surfaces of which every point is a result, as for the centre of a sphere
  virtual bool NextSurface();
  virtual void GetSurParam(VekSurParam& out);
  virtual VekPointOnSurface* GetPointOnSurface();  // a new point of the factory
  virtual double GetDistance();
  virtual double GetSquareDistance();
  virtual double GetMinDistance();  // the smallest distance found since the last reset
  virtual int GetSignature();
  virtual bool IsAnInteriorSolution();  // false when the place had to be moved onto the limits
  virtual int GetDiagnostic();          // 0; 7 = stopped by the iteration limit
  virtual bool GetInteriorSolMode();
  // 0 general, 1 canonical, 2 revolution, 3 tabulated cylinder, 4 projection along a direction, 5 general projection.
  virtual int GetSolverKind() = 0;

  // --- Inputs
  virtual void SetLimits(const VekSurLimits& limits);
  virtual void SetSurfaceBox(const VekMathBox& box);  // saves the time to compute it
  virtual void UnsupportedCall();                     // raises VekGeoOpInError
  virtual void SetMaxDistanceBound(double distance);  // places farther away are ignored, which makes the search faster
  virtual void SetIsAnInteriorSolution(bool isInterior);
  virtual void SetPoint(const VekMathPoint& point, const VekSurParam& start);
  virtual void SetPoint(const VekMathPoint& point);
  virtual void SetPoint(const VekPoint* point);  // null: keeps the coordinates

  // --- For solvers
  virtual void ResetSolutions();  // curves and surfaces stay until the next run
  // Adds a place, unless it lies beyond the distance bound. With BestSolution, it replaces the former place. Otherwise,
  // when two places coincide within the resolution, the nearer one is kept.
  virtual void AddSolution(const VekSurParam& param, double squareDistance, int signature);
  virtual void AddCurve(VekCurve* curve, double squareDistance, int signature);  // takes the curve over
  virtual void AddSurface(const VekSurface* surface, double squareDistance, int signature);
  virtual VekGeoOpTimer* GetTimer();
  // With version 4 of the layout the record ends with the result of IsAnInteriorSolution. A null manager means the one
  // attached to the operator.
  virtual bool ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version, VekGeoQBRScaleManager* scale);
  virtual void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version, VekGeoQBRScaleManager* scale);
  virtual void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale);

  void BeginningPoint() { currentPoint_ = -1; }
  void BeginningCurve() { currentCurve_ = -1; }
  void BeginningSurface() { currentSurface_ = -1; }
  int GetNumberOfPoints() const { return nbPoints_; }
  bool HasDistanceBound() const { return distanceBoundMode_; }
  // Up to three keys, -1 ends the list: 0 u, 2 v, 4 distance increasing; 1, 3, 5 the same decreasing.
  void SetSortCriteria(int k1, int k2, int k3);
  void SortSolutions() { Sort(sortCriteria_); }
  void Sort(const int keys[3]);
  void GetSolution(VekPtSurSolution& out) const { out = GetAnswered(); }
  VekSurParam GetSurParam() {
    VekSurParam param;
    GetSurParam(param);
    return param;
  }
  // From the point to a place of the surface, or of another one with the same parameters.
  double GetSquareDistanceAt(const VekSurParam& param, const VekSurface* surface = nullptr) const;
  double GetSquareDistanceAt(double u, double v, const VekSurface* surface, VekSurParam* out = nullptr) const;
  void GetStreamVersions(short& level, short& version) const { level = 1, version = 4; }
  // The blocks of a record, also as part of that of an operator, which has their versions before them.
  void WriteInput(VekOzmStream& stream, bool tellsVersions);
  void WriteOutput(VekOzmStream& stream, bool tellsVersions);
  // Point, start parameter, limits, distance bound, box and options of another solver for the same surface.
  void TakeInputsFrom(const VekPtSur& other);
  void TakeSolutionsFrom(const VekPtSur& other);

  // The first part of all records of these operators. The stream owns the configuration. The mode exists from version
  // 10 on.
  struct CommonInput {
    VekGeoFactory* Factory = nullptr;
    VekSurface* Surface = nullptr;
    VekMathPoint Point;
    VekGeoQBRScaleManager* Scale = nullptr;  // null when the replay is not scaled
    VekSoftwareConfiguration* Configuration = nullptr;
    bool HasOwnConfiguration = true;  // false: made here, of the newest level
    int Mode = 0;
  };
  static void ReadCommonInput(VekOzmStream& stream, int version, CommonInput& out);

 protected:
  friend PELMORA_EXPORT VekPtSur* VekCreatePtSur(VekGeoFactory*, VekSoftwareConfiguration*, const VekMathPoint&,
                                                 const VekSurface*, int, int);

  VekPtSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
           const VekSurface* surface, bool lockSurface);
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;

  // Returns the side of the tangent plane on which a height lies: 1 or -1, or 0 within the threshold.
  static int GetSide(double height, double threshold) { return height > threshold ? 1 : height < -threshold ? -1 : 0; }
  // For a foot on the shape that an imported surface was meant to be: moves it to that on the surface itself.
  void MoveOntoFoot(double* uv) const;
  double GetReach() const;  // how far away a place may be, also without a bound
  bool IsBeyondBound(double squareDistance) const {
    return distanceBoundMode_ && squareDistance > GetReach() * GetReach();
  }

  VekConfigurationRef configuration_;
  const VekSurface* surface_;
  const VekSurface* basicSurface_;  // whose kind decides, with the same parameters
  VekMathPoint point_;
  VekSurLimits limits_;
  bool distanceBoundMode_ = false;
  double maxDistanceBound_ = 0;  // a length, meaningful in that mode
  bool initMode_ = false;
  VekSurParam init_;  // the start parameter, meaningful in that mode
  bool isAnInteriorSolution_ = true;
  bool boxMode_ = false;
  VekMathBox box_;              // of the surface, meaningful in that mode
  bool tellsVersions_ = false;  // in each block of the record
  const VekTolerance* tolerance_;
  double resolution_;
  double minSquareDistance_;

 private:
  int FindSame(const VekSurParam& param);
  struct GeometryResult {
    VekCurve* Curve;  // owned; null for a surface
    double Value;
    int Signature;
  };
  const VekPtSurSolution& GetAnswered() const;
  void ForgetGeometry();
  double GetUnreachedSquareDistance() const;

  VekLocked<const VekSurface> locked_;  // the surface, unless the maker of this solver locks it
  int sortCriteria_[3] = {-1, -1, -1};
  // The first place is stored in the object, so that a run with one result allocates nothing.
  VekPtSurSolution first_;
  std::vector<VekPtSurSolution> grown_;  // in use once there were two places
  VekPtSurSolution* solutions_ = &first_;
  VekPlacesInSpace places_;  // of the first solutions, once there are many
  int nbPoints_ = 0, currentPoint_ = -1;
  std::vector<GeometryResult> curves_, surfaces_;
  int currentCurve_ = 0, currentSurface_ = 0;
  int mode_ = 0;  // 0 solver chosen by the caller, 1 inclusion, 2 distance, 3 projection
  const VekString* preciseId_;
  bool isDrawn_ = false;
};

// Creates the solver of a record without running it. The recorded mode chooses the solver; for records older than
// version 10, `explicitSolver` does, by a code of GetSolverKind. Null when the record is invalid.
PELMORA_EXPORT VekPtSur* VekLoadVekPtSur_ProjInclDist_Explicit(VekOzmStream& stream, short level, short version,
                                                               int explicitSolver);
