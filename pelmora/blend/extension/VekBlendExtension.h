#pragma once

#include "VekBlendRecipe.h"
#include "VekMathVector.h"

class VekBlendSurface;
class VekGeoFactory;
struct VekBlendArc;
struct VekBlendKind;

// Lengthens a blend along its track: blends its supports anew from its last section on, which any kind can, and adds
// the rows to the surface and to its contacts. Supports that end too early grow first.
class VekBlendExtension {
 public:
  VekBlendExtension(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekBlendSurface& blend)
      : factory_(factory), configuration_(configuration), blend_(blend), recipe_(blend, configuration) {}
  bool Run(bool atHighEnd, double length);  // in the track's parameter; whether the surface has grown

 private:
  struct End {
    double param;
    double x[4], way[4];    // the contacts on their supports, and the direction that leads on
    VekMathVector bend[2];  // their second derivatives in space
  };
  bool GrowCarrier(bool atHighEnd, double length);
  bool ReadEnd(bool atHighEnd, End& end) const;
  bool FindContact(int support, const VekMathVector& point, const VekMathVector& derivative, End& end) const;
  double FindRoomOnContacts(const End& end, bool atHighEnd) const;
  bool RollOn(const VekBlendKind& kind, const End& end, double length, VekBlendArc& arc) const;
  bool GrowSupports(const End& end, double length) const;
  void Append(const VekBlendKind& kind, VekBlendArc arc, const End& end, bool atHighEnd);

  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const configuration_;
  VekBlendSurface& blend_;
  const VekBlendRecipe recipe_;
};
