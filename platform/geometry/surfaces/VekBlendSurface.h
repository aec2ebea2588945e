#pragma once

#include <vector>

#include "VekGeometryUse.h"
#include "VekWrappingSurface.h"

class VekCrvParam;
class VekPCurve;

// One support of a blend: a surface or a curve, the side on which the blend lies, and the blend's contact on it (a
// curve on the surface, a curve or a point; null when there is none).
struct VekBlendSupport {
  VekGeometryUse<VekGeometry> support;
  int orientation = 1;
  VekGeometryUse<VekGeometry> contact;
};

// The base of fillets, chamfers and segment sweeps: the basic surface has the shape, the wrapper the supports, the
// contacts and what is needed to march further along them. u runs along the track, v from contact 1 to contact 2.
class PELMORA_EXPORT VekBlendSurface : public VekWrappingSurface {
 public:
  int GetNumberOfSupports() const { return static_cast<int>(supports_.size()); }  // 0: imported without history
  VekGeometry* GetSupport(int i, int& orientation) const;                         // from 0; null beyond the count
  VekGeometry* GetContact(int i) const;                                           // from 0; null beyond the count
  // Borders as curves of this surface: flag bits 1 and 2 those on the supports between range0 and range1, 4 and 8 the
  // sections at p0 and p1. The parameters stand on the contact `side`, or are track values when the basic surface is
  // made of sections. A border that shrinks gives a point on the surface. Outputs whose bit is not set do not change.
  void CreateBorders(VekGeoFactory* factory, int flags, VekGeometry*& onSupport1, VekGeometry*& onSupport2,
                     VekGeometry*& start, VekGeometry*& end, const VekCrvParam* range0, const VekCrvParam* range1,
                     const VekCrvParam& p0, const VekCrvParam& p1, int side) const;
  VekPCurve* CreateBorderCurve(VekGeoFactory* factory, const VekSurParam& a, const VekSurParam& b) const;
  void VisitReferences(VekReferenceVisitor& visitor) const override;

 protected:
  VekBlendSurface(VekGeoFactory* holder, VekSurface* basic, std::vector<VekBlendSupport> supports);
  void WriteBlend(VekGeometryWriter& out) const;  // basic surface and supports
  static VekSurface* ReadBlend(VekGeometryReader& in, std::vector<VekBlendSupport>& supports);

 private:
  std::vector<VekBlendSupport> supports_;
};
