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

// Finds out how a surface, the target, passes through a vertex of a body. The vertex is a ring of places on the n faces
// around it: places 2i and 2i + 1 lie on face i, and edge i, to the next face, lies between places 2i + 1 and 2i + 2.
//
// If all places are one point, it only tests whether that lies on the target. Otherwise it follows the ring, which can
// cross the target on a face (VBF), on an edge (VBE), or at one of its places (mixed). The sign is positive along the
// target's normal. Created by VekCreateIntersectionVertexSur or CreateIntersection
// (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekIntersectionVertexSur : public VekOzmVirtual {
 public:
  // Copies the parameters, two for each face.
  VekIntersectionVertexSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int n,
                           const VekSurface* const* faces, const VekSurParam* params, const VekSurface* target);

  void SetLimits(const VekSurLimits& limits) { limits_ = limits; }  // limits of the target; its own by default
  void Run();

  bool IsVertexSolution(VekSurParam& param) const;  // whether the single point lies on the target

  // Without a current solution, getters return VekIntersectionSignUnknown and do not change their arguments.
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
