/*
 * Extends the connect tool interface for a parallel blend: laws give its radius and mapping, and
 * GetComputer joins the tool with a guide and a surface and returns a VekParallelComputer. The
 * side, twist check, end surface and attributes each have a setter and a getter.
 */
#pragma once

#include "VekIPGMConnectTool.h"
#include "VekLists.h"

class VekCrvLimits;
class VekCurve;
class VekGeometry;
class VekIOzmDistanceTool;
class VekLaw;
class VekMathFunctionX;
class VekMathSetOfPointsND;
class VekParallelComputer;
class VekSurLimits;

// The protected interface of VekParallelConnectTool, whose header describes each operation.
class PELMORA_EXPORT VekIPGMParallelConnectTool : public VekIPGMConnectTool {
 public:
  virtual int GetSide() const = 0;
  virtual void SetSide(int side) = 0;
  virtual void SetCheckTwist(int mode) = 0;
  virtual int GetCheckTwist() const = 0;
  // The law is const and this interface declares no setter for it, nor for the mapping, so both
  // have to be settled when the tool is made.
  virtual const VekLaw* GetRadius() const = 0;
  virtual const VekLaw* GetMapping() const = 0;
  virtual void SetNonApproxLaw(VekLaw* law) = 0;
  virtual const VekLaw* GetNonApproxLaw() const = 0;
  virtual void SetApproxDiagnostic(int bits) = 0;
  virtual int GetApproxDiagnostic() const = 0;
  virtual const VekMathFunctionX* GetRadiusFunction(unsigned char approximated) const = 0;
  virtual int CheckSmallArcs(double ratio) const = 0;
  virtual VekIOzmDistanceTool* GetIDistanceTool() = 0;  // with a new reference
  virtual VekParallelComputer* GetComputer(VekCurve* guide, VekCrvLimits& onGuide, int guideOrientation,
                                           unsigned char isGuideMarked, VekSurface* surface, VekSurLimits& onSurface,
                                           int surfaceOrientation, unsigned char isSurfaceMarked,
                                           VekMathSetOfPointsND* inits, unsigned char creationFlag) = 0;
  virtual void SetAttributes(const VekListPtrVekGeometry& attributes) = 0;
  virtual void GetAttributes(VekListPtrVekGeometry& attributes) const = 0;
  virtual void SetVariableAttribute(VekGeometry* attribute) = 0;
  virtual void GetVariableAttribute(VekGeometry*& attribute) const = 0;
  virtual void SetEndSurface(VekSurface* surface) = 0;
  // Takes the address of a pointer, while GetVariableAttribute takes a reference to one.
  virtual void GetEndSurface(VekSurface** surface) const = 0;
};

inline constexpr GUID IID_VekIPGMParallelConnectTool = VekMakeInterfaceId("VekIPGMParallelConnectTool");
