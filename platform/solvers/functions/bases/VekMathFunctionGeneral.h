#pragma once

#include "VekEvalOptions.h"
#include "VekOzmVirtual.h"

class VekMathFunctionX;
class VekMathFunctionXY;
class VekMathStream;
class VekTolerance;

// The arguments of `VekMathFunctionGeneral::IsATypeOf`.
enum VekMathFunctionKind {
  VekMathKindPolynomial = 10,  // may be cast to VekMathPolynomX
  VekMathKindLinear = 11,
  VekMathKindBernstein = 48,  // a polynomial known only through its Bernstein form
  VekMathKindComposite = 50,  // made of direct components
  VekMathKindPiecewise = 60
};

// Root of all functions, whatever their number of variables.
//
// Options select what to evaluate. Only the selected outputs are written; a selected output with a null pointer is
// skipped.
class PELMORA_EXPORT VekMathFunctionGeneral : public VekOzmVirtual {
 public:
  virtual const char* IsA() const = 0;             // the name of the class
  virtual bool IsAKindOf(const char* name) const;  // the name of the class or of a base
  // Whether all these orders are computed by the class itself. Orders for which this returns false can still be
  // evaluated, by the defaults. Use VekMathNativeOptions for decisions.
  virtual bool IsOption(int options) const;
  virtual int GetNumberOfVariables() const = 0;
  // The functions this one is made of. Returns their number, and writes them when `n` is at least that number.
  virtual int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const;
  virtual int IsATypeOf(int kind) const;
  // Identifies the reader of this class: copies a domain of 2 characters and a final zero, and returns the class's id.
  virtual short GetStreamDomainType(char* domain) const;
  virtual void Stream(VekMathStream&, const char* label = "") const;
  virtual bool _IsStreamable(int version, bool& answer) const;  // the class's own result, in `answer` and returned
  bool IsStreamable(int version) const;                         // the class and all its components
  static void StreamHead(VekMathStream&, const VekMathFunctionGeneral*, const char* className);
  // Gives null when the stream has no function that can be read here.
  static void UnStream(VekMathStream&, VekMathFunctionX*&, const VekTolerance&, const char* label = "");
  static void UnStream(VekMathStream&, VekMathFunctionXY*&, const VekTolerance&, const char* label = "");

 protected:
  static bool SameName(const char* a, const char* b);
};

// The orders that a function computes by itself, whatever the convention of IsOption in its class: some return true
// when they offer all selected orders, others when all their orders are selected. The value (1) is always among them.
PELMORA_EXPORT int VekMathNativeOptions(const VekMathFunctionGeneral&);
