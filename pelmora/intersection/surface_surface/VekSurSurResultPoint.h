#pragma once

#include <memory>

#include "VekMathPoint.h"
#include "VekMathSetOfLongs.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekChainedItem.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

class VekFunctionIntersectionSurSur;

// Two surfaces, and what lies between them at a place (u1, v1, u2, v2).
struct VekSurSurCouple {
  VekSurface* surfaces[2];
  void ComputePoint3D(const double* uvrs, VekMathPoint& middle) const;
  void ComputePoint3DFromParams(const VekSurParam& p1, const VekSurParam& p2, VekMathPoint& middle) const;
  double ComputeGap(const double* uvrs) const;
};

// A point common to two surfaces: a start of a march, or a point solution.
//
// A start is fresh until it is marched or found to lie on a curve; what is still fresh at the end of a run is a
// solution by itself.
class VekSurSurResultPoint : public VekChainedItem {
 public:
  using Gen = VekIntersectionSurSurGen;
  enum Status {
    Fresh = 0,
    Rejected,  // a double of another one, or no solution
    Covered,   // on a curve or on the border of a region
    Done       // marched, or superseded
  };

  VekSurSurResultPoint(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* first,
                       VekSurface* second, const double* uvrs, Gen::VekSurSurResultPointType type);
  ~VekSurSurResultPoint() override;

  void GetUVRS(double* uvrs) const;
  const double* GetUVRSPtr() const { return uvrs_; }
  const VekSurParam& GetParam(int side) const { return params_[side]; }
  // The direction of the march, of four values; a reversed point gives the opposite one.
  void GetTangent(double* tangent) const;
  void GetPointAndTangent(double* uvrs, double* tangent) const { GetUVRS(uvrs), GetTangent(tangent); }
  void SetTangent(const double* tangent);  // ends a reversal
  void SetReverseFlag() { isReversed_ = true; }
  bool ReverseTangentSense() { return isReversed_ = !isReversed_; }
  bool HasTangent() const;
  double DotTangent(const double* other) const;
  double DistanceToUVRS(const double* other) const;  // in the unknowns

  const VekMathPoint& GetCartesianPoint() const;  // half way between the surfaces
  double GetGap() const;
  VekCartesianPoint* GetFactoryCartesianPoint();  // made once, the factory's
  VekPointOnSurface* GetPointOnSurface(int side);
  VekPointOnSurface* GetPointOnSurface(const VekSurface* surface);

  // How the surfaces touch there, as VekFunctionIntersectionSurSur classifies it; -1 unknown.
  int GetSingularPointType() const { return singularType_; }
  void SetSingularPointType(int type) { singularType_ = type; }
  int IsSingular() const { return singularType_ < 0 ? -1 : singularType_ != 0; }
  bool IsSingularTypeThree(bool orHigher) const { return singularType_ == 3 || (orHigher && singularType_ > 3); }
  bool IsSingularPoint(VekFunctionIntersectionSurSur* system) const;  // asks the system when unknown

  int GetStatus() const { return status_; }
  bool HasStatus(int status) const { return status_ == status; }
  bool HasStatusIn(int one, int other) const { return status_ == one || status_ == other; }
  bool HasAnyStatus() const { return status_ != Fresh; }
  void CopyStatusFrom(const VekSurSurResultPoint* other) { status_ = other ? other->status_ : status_; }
  void SetStatus(int status) { status_ = status; }

  void SetInitType(Gen::VekSurSurInitType type) { _InitType = type; }
  void SetPoleTangentStatus(Gen::VekSurSurResultPointPoleTgtStatus status) { poleStatus_ = status; }
  bool HasPoleTangentStatus4() const { return poleStatus_ == Gen::PoleFailed; }
  int GetInitOrigin() const { return initOrigin_; }  // a code of the caller who gave the start
  void SetInitOrigin(int origin) { initOrigin_ = origin; }
  // For each unknown, whether the place lies on a bound of the domain along a curve on that border.
  void SetBorderExtrems(const Gen::BorderExtrem extrems[4]);
  void CopyBorderExtrems(const VekSurSurResultPoint* other) {
    if (other) SetBorderExtrems(other->extrems_);
  }
  bool GetBorderExtrems(Gen::BorderExtrem extrems[4]) const;  // false, and nothing written, when on none
  bool IsOnBorder() const;
  // One weight for each unknown, given with a start.
  void SetInitVector(int kind, const double weights[4]);
  bool GetInitVector(double* weights) const;
  // Marks of the preparation of given starts. The second rejects a point, the third declares it covered, deformation
  // points apart.
  bool GetMarker1() const { return markers_[0]; }
  bool GetMarker2() const { return markers_[1]; }
  bool GetMarker3() const { return markers_[2]; }
  void SetMarker1(bool on) { markers_[0] = on; }
  void SetMarker2();
  void SetMarker3(bool on);
  void AddCopyIndex(int index);
  const VekMathSetOfLongs* GetCopyIndexes() const { return copies_.get(); }
  bool HasCopyIndexes() const { return copies_ != nullptr; }
  bool IsDeformationPoint() const { return _Type == Gen::PtDeformation; }

  // Read and written by the steps.
  Gen::VekSurSurResultPointType _Type;
  Gen::VekSurSurInitType _InitType = Gen::InitDefault;
  int _Index = 0;  // of the point that it was copied from, or its own
  // For callers that order starts by their own measure. No step reads these.
  int _MarchingMode = 0;
  double _Entropy = 0;

 private:
  VekGeoFactory* const factory_;
  const VekConfigurationRef configuration_;
  const VekSurSurCouple couple_;
  double uvrs_[4], tangent_[4] = {}, initWeights_[4] = {1, 1, 1, 1};
  VekSurParam params_[2];
  bool isReversed_ = false, markers_[3] = {};
  int initKind_ = 0, initOrigin_ = 0, status_ = Fresh, singularType_ = -1;
  Gen::VekSurSurResultPointPoleTgtStatus poleStatus_ = Gen::PoleNone;
  Gen::BorderExtrem extrems_[4] = {};
  std::unique_ptr<VekMathSetOfLongs> copies_;
  mutable VekMathPoint position_;
  mutable double gap_ = -1;
  mutable bool hasPosition_ = false;
  VekPointOnSurface* onSurface_[2] = {nullptr, nullptr};
  VekCartesianPoint* inSpace_ = nullptr;
};
