#pragma once

#include <memory>
#include <optional>

#include "VekCrvLimits.h"
#include "VekLists.h"
#include "VekLocalDistanceType.h"
#include "VekLocked.h"
#include "VekMathPoint.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekSurface;

enum VekExtraDistanceConfiguration { SurfaceSurface = 1, SurfaceCurve, SurfacePoint, CurveCurve, CurvePoint };

// One of the two elements: a limited surface or curve (null limits: its own), or a point. Pass surfaces before curves,
// and points last.
struct PELMORA_EXPORT VekExtraDistanceElement {
  VekExtraDistanceElement(VekSurface* surface, const VekSurLimits* limits);
  VekExtraDistanceElement(VekCurve* curve, const VekCrvLimits* limits);
  VekExtraDistanceElement(const VekMathPoint& point);  // NOLINT: a point is an element
  VekGeometry* GetGeometry() const;                    // null for a point
  bool IsMissing() const { return kind != kPoint && !GetGeometry(); }
  VekSurLimits GetSurLimits() const;  // those given, or the surface's own
  VekCrvLimits GetCrvLimits() const;

  enum { kSurface, kCurve, kPoint } kind;
  VekSurface* surface = nullptr;
  VekCurve* curve = nullptr;
  VekMathPoint point;
  std::optional<VekSurLimits> surLimits;
  std::optional<VekCrvLimits> crvLimits;
};

// The common base of two operators on a pair of elements. One finds where the distance between them is least or
// greatest; the other finds out which kind of extremum a known distance is. The operator keeps the elements
// locked.
class PELMORA_EXPORT VekExtraDistanceImp : public VekGeoOperator {
 public:
  static constexpr int kInvalidArgument = static_cast<int>(0x80070057), kNotImplemented = static_cast<int>(0x80004001);

  ~VekExtraDistanceImp() override;
  // Returns 2 before a run, then 0 when done, even if nothing was found, or one of the codes above.
  int GetDiag() const { return diag_; }

  // Each derived class implements the functions that make sense for it; the others do nothing. Parameters in the lists
  // are deleted and replaced by new ones, which the caller deletes.
  virtual uchar Get(VekLocalDistanceType& type1, VekLocalDistanceType& type2, uchar& isConstant);
  virtual void Get(VekLocalDistanceType& type, VekRawColldouble& distances, VekListPtrVekCrvParam& params);
  virtual void Get(VekLocalDistanceType& type1, VekLocalDistanceType& type2, VekRawColldouble& distances,
                   VekListPtrVekCrvParam& params1, VekListPtrVekCrvParam& params2);
  virtual void Get(VekLocalDistanceType& type, VekRawColldouble& distances, VekListPtrVekSurParam& params);
  virtual void Get(VekLocalDistanceType& type1, VekLocalDistanceType& type2, VekRawColldouble& distances,
                   VekListPtrVekSurParam& surParams, VekListPtrVekCrvParam& crvParams);
  virtual void Get(VekLocalDistanceType& type1, VekLocalDistanceType& type2, VekRawColldouble& distances,
                   VekListPtrVekSurParam& params1, VekListPtrVekSurParam& params2);

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;

 protected:
  enum { ComputationMode = 1, RecognitionMode = 2 };
  VekExtraDistanceImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int mode,
                      const VekExtraDistanceElement& first, const VekExtraDistanceElement& second);

  virtual int RunSurSur() = 0;
  virtual int RunSurCrv() = 0;
  virtual int RunSurPt() = 0;
  virtual int RunCrvCrv() = 0;
  virtual int RunCrvPt() = 0;
  virtual void DumpInputDetails(VekOzmOutput& out) = 0;

  int RunOperator() override;  // 1
  bool IsMissing() const { return elements_[0].IsMissing() || elements_[1].IsMissing(); }

  const VekConfigurationRef configuration_;
  const VekTolerance& tolerance_;
  const int mode_;
  const VekExtraDistanceElement elements_[2];
  const VekLocked<const VekGeometry> locked_[2];
  const VekExtraDistanceConfiguration kind_;
  VekLocalDistanceType types_[2] = {LocalDistanceNone, LocalDistanceNone};
  int diag_ = 2;
};
