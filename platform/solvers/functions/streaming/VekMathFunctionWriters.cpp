// How each of the platform's functions writes itself: head, version, numbers, then its parts. VekMathFunctionReader.cpp
// reads the same.
#include <cstring>

#include "VekMathArctanCosX.h"
#include "VekMathCombinationX.h"
#include "VekMathCombinationXY.h"
#include "VekMathCompositionX.h"
#include "VekMathCompositionXYToX.h"
#include "VekMathFractionX.h"
#include "VekMathFractionXY.h"
#include "VekMathFunctionDomainType.h"
#include "VekMathFunctionReader.h"
#include "VekMathFunctionXYToX.h"
#include "VekMathPiecewiseX.h"
#include "VekMathPiecewiseXY.h"
#include "VekMathPolynomX.h"
#include "VekMathPolynomXY.h"
#include "VekMathScaleFunctionX.h"
#include "VekMathScaleFunctionXY.h"
#include "VekMathSingleMemoryXY.h"
#include "VekMathSquareDistXYs.h"
#include "VekMathStream.h"
#include "VekMathSumSquareX.h"
#include "VekMathTransfo2DFunctionX.h"
#include "VekMathTrigonometricX.h"

namespace {

// Begin writes this one number for whichever class it serves, so raising it for one layout changes
// what all the writers here put out.
constexpr short kVersion = 1;

// Copies exactly three characters with no terminator added here, so a non-null domain needs room
// for at least three. The result is the type id found from the class name, 0 for a class the
// reader doesn't list.
short DomainType(const VekMathFunctionGeneral& f, char* domain) {
  if (domain) std::memcpy(domain, VekMathFunctionDomainType_Mathematics, 3);
  return VekMathFunctionReader::GetType(f.IsA());
}

// Has to come before a function's own data: the head carries the class name, and the version
// follows it directly.
void Begin(VekMathStream& stream, const VekMathFunctionGeneral& f) {
  VekMathFunctionGeneral::StreamHead(stream, &f, f.IsA());
  stream.WriteShort(kVersion);
}

// Each part streams itself through its own virtual form, so nested functions end up inside their
// owner's data in depth-first order. The number of parts isn't written here; a caller whose number
// can vary puts it out beforehand.
template <class F>
void WriteParts(VekMathStream& stream, const VekMathParts<F>& parts) {
  for (int i = 0; i < parts.Size(); ++i) parts[i].Stream(stream, "");
}

}  // namespace

short VekMathAnalyticFunctionX::GetStreamDomainType(char* domain) const { return DomainType(*this, domain); }

// The answer goes both into the argument and back as the result. A class derived outside the
// platform has type id 0 and so reports false.
bool VekMathAnalyticFunctionX::_IsStreamable(int, bool& answer) const {
  return answer = VekMathFunctionReader::GetType(IsA()) != 0;
}

short VekMathAnalyticFunctionXY::GetStreamDomainType(char* domain) const { return DomainType(*this, domain); }

bool VekMathAnalyticFunctionXY::_IsStreamable(int, bool& answer) const {
  return answer = VekMathFunctionReader::GetType(IsA()) != 0;
}

short VekMathSingleMemoryXY::GetStreamDomainType(char* domain) const { return DomainType(*this, domain); }

// Needs no lookup by name, unlike the analytic functions.
bool VekMathSingleMemoryXY::_IsStreamable(int, bool& answer) const { return answer = true; }

// The degree is the only size written, so the number of coefficients that follow has to be derived
// from it.
void VekMathPolynomX::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  stream.WriteDouble(origin_);
  stream.WriteLong(GetDegree());
  stream.WriteDouble(c_.Data(), c_.Size());
}

// One count stands for both the coefficients and the parts, so the two arrays must agree in
// length. With 3 parts the order is 3, c0, c1, c2, the constant, then the three functions.
void VekMathCombinationX::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  stream.WriteLong(parts_.Size());
  stream.WriteDouble(c_.Data(), c_.Size());
  stream.WriteDouble(constant_);
  WriteParts(stream, parts_);
}

void VekMathCombinationXY::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  stream.WriteLong(parts_.Size());
  stream.WriteDouble(c_.Data(), c_.Size());
  stream.WriteDouble(constant_);
  WriteParts(stream, parts_);
}

// No count is written, and the order of the parts is part of the meaning: swapping them would give
// another composition.
void VekMathCompositionX::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  WriteParts(stream, parts_);
}

// The outer function goes before the inner ones, with nothing between them to mark the change.
void VekMathCompositionXYToX::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  WriteParts(stream, outer_);
  WriteParts(stream, inner_);
}

void VekMathSumSquareX::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  stream.WriteLong(parts_.Size());
  WriteParts(stream, parts_);
}

// The parts are told apart by position alone.
void VekMathFractionX::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  WriteParts(stream, parts_);
}

void VekMathFractionXY::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  WriteParts(stream, parts_);
}

void VekMathScaleFunctionX::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  stream.WriteDouble(valueFactor_);
  stream.WriteDouble(variableFactor_);
  WriteParts(stream, parts_);
}

void VekMathScaleFunctionXY::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  stream.WriteDouble(valueFactor_);
  stream.WriteDouble(variableFactor_);
  WriteParts(stream, parts_);
}

void VekMathTrigonometricX::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  for (const double value : {a_, b_, c_, omega_}) stream.WriteDouble(value);
}

// The braces fix the order in which the values go out; rearranging them changes the format.
void VekMathArctanCosX::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  for (const double value : {A_, B_, C_, D_, E_}) stream.WriteDouble(value);
}

void VekMathTransfo2DFunctionX::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  for (const double value : {a_, b_, constant_}) stream.WriteDouble(value);
  WriteParts(stream, parts_);
}

// The value comes before the number of the variable that is held at it.
void VekMathFunctionXYToX::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  stream.WriteDouble(fixedValue_);
  stream.WriteLong(fixedVariable_);
  WriteParts(stream, parts_);
}

// The count is that of the pieces, not of the bounds, whose number has to follow from it.
void VekMathPiecewiseX::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  stream.WriteLong(parts_.Size());
  stream.WriteDouble(bounds_.Data(), bounds_.Size());
  WriteParts(stream, parts_);
}

// Both sizes precede the coefficients, whose own number isn't written.
void VekMathPolynomXY::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  stream.WriteDouble(x0_);
  stream.WriteDouble(y0_);
  stream.WriteLong(nx_);
  stream.WriteLong(ny_);
  stream.WriteDouble(c_.Data(), c_.Size());
}

void VekMathPiecewiseXY::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  stream.WriteLong(GetNumberOfPiecesX());
  stream.WriteLong(GetNumberOfPiecesY());
  stream.WriteDouble(knotsX_.Data(), knotsX_.Size());
  stream.WriteDouble(knotsY_.Data(), knotsY_.Size());
  // The second index runs fastest: 2 by 3 pieces go out as (0,0), (0,1), (0,2), (1,0), (1,1),
  // (1,2).
  for (int i = 0; i < GetNumberOfPiecesX(); ++i)
    for (int j = 0; j < GetNumberOfPiecesY(); ++j) ProvidePiece(i, j).Stream(stream, "");
}

// The wrapped function is written in full after this one's head, so f_ must not be null here.
void VekMathSingleMemoryXY::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  f_->Stream(stream, "");
}

// The single count serves both lists, which must be equally long. They aren't interleaved: two
// pairs go out as f0, f1, g0, g1.
void VekMathSquareDistXYs::Stream(VekMathStream& stream, const char*) const {
  Begin(stream, *this);
  stream.WriteLong(f_.Size());
  WriteParts(stream, f_);
  WriteParts(stream, g_);
}
