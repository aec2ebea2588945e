#pragma once

#include <functional>
#include <vector>

#include "VekIntersectionSign.h"
#include "VekMathPoint.h"
#include "VekOzmVirtual.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoFactory;
class VekSurface;

// Where a surface, the target, meets a vertex of a body that is given as a ring of places on the n faces around it:
// places 2i and 2i + 1 lie on face i, and edge i to the next face separates places 2i + 1 and 2i + 2.
//
// When all places are one point, the only question is whether that point lies on the target. Otherwise the ring is
// followed, and it crosses the target on a face, on an edge, or at one of its places. A positive sign reports that the
// ring comes from the side that the normal of the target leaves. All indices count from 0.
class PELMORA_EXPORT VekIntersectionVertexSur : public VekOzmVirtual {
 public:
  // Copies the parameters, two for each face.
  VekIntersectionVertexSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int n,
                           const VekSurface* const* faces, const VekSurParam* params, const VekSurface* target);

  void SetLimits(const VekSurLimits& limits) { limits_ = limits; }  // of the target; its own ones otherwise
  void Run();

  bool IsVertexSolution(VekSurParam& param) const;  // the single point lies on the target

  // Without a current solution getters return VekIntersectionSignUnknown and leave their outputs.
  int GetNumberOfVBFPoints() const { return onFaces_.GetSize(); }
  void BeginningVBFPoint() { onFaces_.current = -1; }
  bool NextVBFPoint() { return onFaces_.Next(); }
  VekIntersectionSign GetSignatureVBF() const { return onFaces_.GetSign(); }
  void GetSurfaceParam(VekSurParam& onTarget, int& face, VekSurParam& onFace) const;

  int GetNumberOfVBEPoints() const { return onEdges_.GetSize(); }
  void BeginningVBEPoint() { onEdges_.current = -1; }
  bool NextVBEPoint() { return onEdges_.Next(); }
  VekIntersectionSign GetSignatureVBE() const { return onEdges_.GetSign(); }
  void GetSurfaceParam(int& edge, VekSurParam& onTarget) const;

  int GetNumberOfMixedPoints() const { return mixed_.GetSize(); }
  void BeginningMixedPoint() { mixed_.current = -1; }
  bool NextMixedPoint() { return mixed_.Next(); }
  VekIntersectionSign GetSignatureMixed() const { return mixed_.GetSign(); }
  void GetSurfaceParamMixed(int& place, VekSurParam& onTarget) const;

 private:
  struct Solution {
    int index;
    VekIntersectionSign sign;
    VekSurParam onTarget, onFace;
  };
  struct Solutions {
    std::vector<Solution> all;
    int current = -1;
    int GetSize() const { return static_cast<int>(all.size()); }
    bool Next() { return current < GetSize() && ++current < GetSize(); }
    const Solution* Get() const {
      return current >= 0 && current < GetSize() ? &all[static_cast<size_t>(current)] : nullptr;
    }
    VekIntersectionSign GetSign() const { return Get() ? Get()->sign : VekIntersectionSignUnknown; }
  };
  struct Corner;
  using Way = std::function<void(double, VekMathPoint&, VekMathVector&)>;  // from 0 to 1: the place, and its slope
  void AddCrossing(size_t rank, const Corner& from, const Corner& to, double size);
  bool CloseIn(const Way& way, double atLow, double atHigh, double size, double& t, VekSurParam& foot) const;
  double GetHeight(const VekMathPoint& point, const VekSurParam& foot) const;
  bool FindOnTarget(const VekMathPoint& point, double tolerance, bool isLimited, VekSurParam& param) const;

  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
  std::vector<const VekSurface*> faces_;
  std::vector<VekSurParam> params_;
  const VekSurface* target_;
  VekSurLimits limits_;
  bool isVertexSolution_ = false;
  VekSurParam vertex_;
  Solutions onFaces_, onEdges_, mixed_;
};
