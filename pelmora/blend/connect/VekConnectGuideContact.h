#pragma once

#include <vector>

#include "VekGeometryUse.h"

class VekGeoFactory;
class VekMergedCurve;
class VekCurve;
class VekOzmOutput;
class VekPCurve;

// Where a blend touches one support: the guide is the curve in the support's parameter plane, or the support itself
// when that is a curve; the contact is the same curve for the outside, to which the border of the blend surface is
// added once there is one. A parameter of the contact is one of the guide.
//
// Curves that no caller has received are removed with the pair.
class VekConnectGuideContact {
 public:
  explicit VekConnectGuideContact(VekGeoFactory* factory) : factory_(factory) {}
  ~VekConnectGuideContact() { Clear(); }
  VekConnectGuideContact(const VekConnectGuideContact&) = delete;
  VekConnectGuideContact& operator=(const VekConnectGuideContact&) = delete;

  // Takes the guide over and makes the contact. `params`: the guide's parameters at the rows of the arc, increasing.
  void Set(VekPCurve* guide, std::vector<double> params);
  // The support is the guide, and stays the caller's. `sense`: -1 when its parameter falls along the arc.
  void SetSupport(VekCurve* support, int sense, std::vector<double> params);
  // The guide of another pair, which lives longer, and a contact of its own.
  void Share(VekConnectGuideContact& lender);
  void Clear();
  VekCurve* GetGuide() const { return guide_; }
  VekMergedCurve* GetContact() const { return contact_; }
  // Times the sense: increasing, unless a spine turns back.
  const std::vector<double>& GetParams() const { return params_; }
  int GetSense() const { return sense_; }
  void Dump(VekOzmOutput& out) const;
  void HandOut();  // both curves stay in the factory from now on

  int orientation = 1;  // the sense of the contact relative to the blend

 private:
  VekGeoFactory* const factory_;
  VekGeometryUse<VekCurve> guide_;
  VekGeometryUse<VekMergedCurve> contact_;
  std::vector<double> params_;
  VekConnectGuideContact* lender_ = nullptr;
  bool isHandedOut_ = false, isSupport_ = false;
  int sense_ = 1;
};
