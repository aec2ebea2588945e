#pragma once

#include "PelmoraExport.h"

class VekFrFNurbsMultiForm;
class VekPCurve;

// Cuts an imported p-curve at the seams of a closed surface; implemented by the operator library.
class PELMORA_EXPORT VekPGMBreakPCurveImport {
 public:
  virtual ~VekPGMBreakPCurveImport();
  virtual int Run() = 0;
  virtual void SetSurfaceClosureInU(double low, double high) = 0;
  virtual void SetSurfaceClosureInV(double low, double high) = 0;
  virtual void SetCylinderSurface(int isCylinder) = 0;
  virtual void GetNumberOfPeriodicBreaks(int& u, int& v) = 0;
  virtual VekFrFNurbsMultiForm* GetNewMF() = 0;
  virtual int GetResultingMultiForms(int& n, VekFrFNurbsMultiForm**& forms, int*& indices) = 0;
  virtual int GetResultingPCurves(int& n, VekPCurve**& curves) = 0;
};
