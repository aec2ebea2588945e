#pragma once

// The code of the module that can read a streamed function: two characters and a final zero.
inline constexpr char VekMathFunctionDomainType_Mathematics[3] = "MA";  // the functions of the platform
inline constexpr char VekMathFunctionDomainType_Pelmora[3] = "PL";      // the equations of the operators

class VekMathFunctionX;
class VekMathStream;
class VekTolerance;

// What the operators' entry point VekGetFunctionXUnStreamGeo(short typeId) returns: a reader, or null.
using VekFunctionXUnStream = VekMathFunctionX* (*)(VekMathStream&, const VekTolerance&);
