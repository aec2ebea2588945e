/*
 * Checks a NURBS form for selected kinds of defects and corrects selected kinds. Checking and
 * correcting are separate passes, each with its own list of types: AddDiagnosticTypeToCheck serves
 * RunCheck, AddTypeToCorrect serves RunCorrection.
 */
#pragma once

#include "VekGeometricalNurbsDiagnostic.h"
#include "VekIPGMOperator.h"
#include "VekRawColl.h"

class VekFrFNurbsBipar;
class VekFrFNurbsMultiForm;

// The protected interface of VekNurbsQuality, whose header describes each operation.
class PELMORA_EXPORT VekIPGMNurbsQuality : public VekIPGMOperator {
 public:
  virtual void AddDiagnosticTypeToCheck(VekGeometricalNurbsDiagnosticType type,
                                        VekGeometricalNurbsDiagnosticSeverity severity, double value,
                                        VekGeometricalNurbsDiagnosticCheckMode mode = VekNurbsFirstOnly) = 0;
  virtual void SetSubdivisionDepth(int depth) = 0;
  virtual int RunCheck() = 0;
  virtual int GetNbErrors() const = 0;
  virtual int GetNbWarnings() const = 0;
  // Errors and warnings are numbered separately, so an index obtained from GetNbErrors must not be
  // used with GetWarning. The type comes back through the reference.
  virtual int GetError(int i, VekGeometricalNurbsDiagnosticType& type) const = 0;
  virtual int GetWarning(int i, VekGeometricalNurbsDiagnosticType& type) const = 0;
  virtual int AddTypeToCorrect(VekGeometricalNurbsDiagnosticType type) = 0;
  virtual int GetCorrectionDiagnostic(VekGeometricalNurbsDiagnosticType type) const = 0;
  virtual int RunCorrection() = 0;
  virtual VekFrFNurbsBipar* GetNewBipare() = 0;
  virtual VekFrFNurbsMultiForm* GetNewMultiForm() = 0;
  // The collection is returned as a pointer to const: callers may read it but not change it.
  virtual const VekRawCollint* GetINumOfDegeneratedArcsOrPatchs(int direction) const = 0;
  virtual int GetPointingInfo() const = 0;
};

inline constexpr GUID IID_VekIPGMNurbsQuality = VekMakeInterfaceId("VekIPGMNurbsQuality");
