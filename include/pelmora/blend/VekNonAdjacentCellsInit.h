#pragma once

#include "VekBasicTypes.h"
#include "VekCrvParam.h"
#include "VekLists.h"
#include "VekMathDiagnostic.h"
#include "VekOzmVirtual.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoFactory;
class VekMathIntervalND;
class VekPCurve;
class VekSurface;
class VekSurLimits;

// The base class for finding a first section of a blend between cells that do not touch. A ball of a smaller radius
// that touches both is known; it grows to the radius of the blend. Each of its contacts moves until the radius is
// reached, or until it crosses the boundary of its face.
class PELMORA_EXPORT VekNonAdjacentCellsInit : public VekOzmVirtual {
 public:
  virtual VekMathDiagnostic Run() = 0;
  // Say where the contact on a side (1 or 2) has ended. `status`: 1 inside the face, 0 on an edge.
  void GetStatus(int side, uchar& status) const { status = isInside_[side == 1 ? 0 : 1]; }
  virtual void GetResultOnFace(int side, VekSurParam& param) const = 0;
  virtual void GetResultOnEdge(int side, VekPCurve*& curve, VekCrvParam& param) const = 0;
  double GetLastRadius() const { return lastRadius_; }  // the radius that was reached, between two faces

 protected:
  // A face, borrowed: a part of a surface whose boundary runs along p-curves from `starts` to `ends`; and the contact.
  struct Face {
    const VekSurLimits* limits;
    VekPCurve* const* boundary;
    int count;
    const VekCrvParam *starts, *ends;
    int side;  // of the ball: +1 where the normal points to
    VekSurface* surface;
    VekSurParam contact;
    VekPCurve* edge;  // the piece of the boundary on which the contact lies, when it does
    VekCrvParam onEdge;
  };

  VekNonAdjacentCellsInit(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int toolType, double radius);

  // The limits of a face as intervals of two unknowns. They reach beyond it by the resolution, the accuracy of contacts
  // on its border.
  void SetDomain(const Face& face, int column, VekMathIntervalND& domain) const;
  // On the boundary a contact counts as inside when the ball has its final radius, or away from the ends of a piece
  // that is among the `accepted` (from 0).
  bool IsInside(const VekSurParam& place, const Face& face, const VekRawCollint* accepted = nullptr) const;
  // Where the straight way between two places of the parameter plane crosses the boundary, other than on the present
  // edge: that becomes the edge. Pieces that run along the way are appended to `along`.
  bool FindCrossing(const VekSurParam& from, const VekSurParam& to, Face& face, VekRawCollint* along = nullptr) const;

  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
  int toolType_;
  double radius_;  // wanted
  double lastRadius_ = 0;
  bool isInside_[2] = {false, false};
};
