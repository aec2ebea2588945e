#pragma once

#include "VekRawColl.h"

// The lists that the library passes around. A list of values needs the complete type where it is used.
class VekBody;
class VekCell;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekDomain;
class VekEdge;
class VekEdgeCurve;
class VekFace;
class VekGeometry;
class VekIOzmObject;
class VekMathBox2D;
class VekMathCurveFunction;
class VekMathInterval;
class VekMathPoint;
class VekMathPoint2D;
class VekMathSetOfPointsND;
class VekPCurve;
class VekPoint;
class VekString;
class VekSurLimits;
class VekSurParam;
class VekSurface;

using VekListPtrVekGeometry = VekListPtr<VekGeometry>;
using VekListPtrVekCurve = VekListPtr<VekCurve>;
using VekListPtrVekPCurve = VekListPtr<VekPCurve>;
using VekListPtrVekEdgeCurve = VekListPtr<VekEdgeCurve>;
using VekListPtrVekSurface = VekListPtr<VekSurface>;
using VekListPtrVekPoint = VekListPtr<VekPoint>;
using VekListPtrVekCrvParam = VekListPtr<VekCrvParam>;
using VekListPtrVekSurParam = VekListPtr<VekSurParam>;
using VekListPtrVekCrvLimits = VekListPtr<VekCrvLimits>;
using VekListPtrVekSurLimits = VekListPtr<VekSurLimits>;
using VekListPtrVekMathPoint = VekListPtr<VekMathPoint>;
using VekListPtrVekMathSetOfPointsND = VekListPtr<VekMathSetOfPointsND>;
using VekListPtrVekMathBox2D = VekListPtr<VekMathBox2D>;
using VekListPtrVekMathCurveFunction = VekListPtr<VekMathCurveFunction>;
using VekListPtrVekCell = VekListPtr<VekCell>;
using VekListPtrVekDomain = VekListPtr<VekDomain>;
using VekListPtrVekFace = VekListPtr<VekFace>;
using VekListPtrVekEdge = VekListPtr<VekEdge>;
using VekListPtrVekBody = VekListPtr<VekBody>;
using VekListPtrVekIOzmObject = VekListPtr<VekIOzmObject>;
using VekListValVekString = VekListVal<VekString>;
using VekListValVekMathPoint = VekListVal<VekMathPoint>;
using VekListValVekMathPoint2D = VekListVal<VekMathPoint2D>;
using VekListValVekMathInterval = VekListVal<VekMathInterval>;
