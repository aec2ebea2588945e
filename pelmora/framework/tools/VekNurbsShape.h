#pragma once

#include <memory>

#include "VekParameterLaw.h"
#include "VekSimpleShape.h"

class VekMovedProfileSurface;
class VekProcOffsetSurface;

// The plane, cylinder, cone, ball or ring that a NURBS surface is, as most of those are that were imported. Its control
// points may have been rounded: all of it keeps within a fifth of the resolution of the shape, and its parameters run
// along the angles and lengths of that. The same holds for the offsets of such surfaces, and for
// those that an imported line or circle leaves behind as it turns or moves.
struct VekNurbsShape : VekSimpleShape {
  VekParameterLaw laws[2];
  double off = 0;       // no place of the surface lies farther from the shape
  double rounding = 0;  // how far rounding may have moved the shape that was meant
  double digit = 0;     // the last one that was typed of control points; 0: these keep all digits
  bool isMeant = true;  // the surface keeps to the shape as well as that digit allows

  // Null for all others. The surface keeps what was found.
  static std::shared_ptr<const VekNurbsShape> Find(const VekSurface& basic, double resolution);
  // The shape that a surface was meant to be: it keeps to that as well as its last typed digits allow, of which there
  // are at least three decimals. What leaves it farther is a free form.
  static std::shared_ptr<const VekNurbsShape> FindMeant(const VekSurface& surface);

 private:
  static std::shared_ptr<const VekNurbsShape> Search(const VekSurface& basic, double resolution);
  static std::shared_ptr<const VekNurbsShape> FindSwept(const VekMovedProfileSurface& surface, double resolution);
  static std::shared_ptr<const VekNurbsShape> FindOffset(const VekProcOffsetSurface& offset, double resolution);
};
