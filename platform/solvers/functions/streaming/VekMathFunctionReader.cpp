/*
 * Rebuilds functions of one or two variables from a stream. UnStream reads a head of domain and
 * type, then passes the body to ReadX, to ReadXY or, for functions of one variable, to a reader
 * from the operators' module. Composite types read their parts through UnStream again, so the
 * recursion follows the nesting of the functions, and Nesting limits its depth. An unknown domain
 * or type gives null, while a bad count or an unreadable part ends in Refuse. The order of the
 * reads is the stream's format and must not change.
 */
#include "VekMathFunctionReader.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <vector>

#include "VekGetEntryPoint.h"
#include "VekMathArctanCosX.h"
#include "VekMathCombinationX.h"
#include "VekMathCombinationXY.h"
#include "VekMathCompositionX.h"
#include "VekMathCompositionXYToX.h"
#include "VekMathCubicX.h"
#include "VekMathFractionX.h"
#include "VekMathFractionXY.h"
#include "VekMathFunctionDomainType.h"
#include "VekMathFunctionXYToX.h"
#include "VekMathInputError.h"
#include "VekMathLinearX.h"
#include "VekMathPiecewiseX.h"
#include "VekMathPiecewiseXY.h"
#include "VekMathPolynomXY.h"
#include "VekMathQuinticX.h"
#include "VekMathScaleFunctionX.h"
#include "VekMathScaleFunctionXY.h"
#include "VekMathSingleMemoryXY.h"
#include "VekMathSquareDistXYs.h"
#include "VekMathStream.h"
#include "VekMathSumSquareX.h"
#include "VekMathTransfo2DFunctionX.h"
#include "VekMathTrigonometricX.h"
#include "VekTolerance.h"

namespace {

using Reader = VekMathFunctionReader;

// Two names may share a type: those ending in Del are read back as the plain class.
constexpr struct {
  const char* name;
  Reader::Type type;
} kTypes[] = {{"VekMathPolynomX", Reader::PolynomX},
              {"VekMathLinearX", Reader::LinearX},
              {"VekMathCubicX", Reader::CubicX},
              {"VekMathQuinticX", Reader::QuinticX},
              {"VekMathCombinationX", Reader::CombinationX},
              {"VekMathCompositionX", Reader::CompositionX},
              {"VekMathCompositionXYToX", Reader::CompositionXYToX},
              {"VekMathSumSquareX", Reader::SumSquareX},
              {"VekMathFractionX", Reader::FractionX},
              {"VekMathFractionXDel", Reader::FractionX},
              {"VekMathScaleFunctionX", Reader::ScaleFunctionX},
              {"VekMathTrigonometricX", Reader::TrigonometricX},
              {"VekMathArctanCosX", Reader::ArctanCosX},
              {"VekMathTransfo2DFunctionX", Reader::Transfo2DFunctionX},
              {"VekMathFunctionXYToX", Reader::FunctionXYToX},
              {"VekMathPiecewiseX", Reader::PiecewiseX},
              {"VekMathPiecewiseXDel", Reader::PiecewiseX},
              {"VekMathPolynomXY", Reader::PolynomXY},
              {"VekMathCombinationXY", Reader::CombinationXY},
              {"VekMathFractionXY", Reader::FractionXY},
              {"VekMathPiecewiseXY", Reader::PiecewiseXY},
              {"VekMathScaleFunctionXY", Reader::ScaleFunctionXY},
              {"VekMathSingleMemoryXY", Reader::SingleMemoryXY},
              {"VekMathSquareDistXYs", Reader::SquareDistXYs}};

// Does not return, so callers go on as if the tested condition held.
[[noreturn]] void Refuse(const char* expected, const char* found) {
  auto* error = new VekMathInputError(0x20021u);
  error->SetParameters(2, expected, found);
  error->Throw(__FILE__, __LINE__);
}

// Functions inside functions, as deep as any sound one goes: a forged stream ends here, not on the stack.
class Nesting {
 public:
  // A constructor that throws gets no destructor call, so the count is taken back by hand before
  // Refuse; otherwise each refusal would leave this thread one level less. Depth 64 still passes,
  // 65 does not.
  Nesting() {
    if (++depth_ > 64) {
      --depth_;
      Refuse("a function", "functions nested without end");
    }
  }
  ~Nesting() { --depth_; }

 private:
  // Shared by ReadX and ReadXY, so functions of both kinds inside one another count as one depth,
  // and separate for each thread.
  static thread_local int depth_;
};
thread_local int Nesting::depth_ = 0;

// Both limits are allowed values. They also keep the callers' int arithmetic from overflowing: a
// count of at most 1 << 20 can take the + 1 for one more coefficient or bound.
int ReadCount(VekMathStream& stream, int least, int most) {
  const int count = stream.Read<int>();
  if (count < least || count > most) Refuse("a count", "a number out of range");
  return count;
}

// In parts, so that a forged count allocates no more than the stream holds.
std::vector<double> ReadDoubles(VekMathStream& stream, int count) {
  std::vector<double> values;
  constexpr int kPart = 1024;
  while (static_cast<int>(values.size()) < count) {
    const int part = std::min(count - static_cast<int>(values.size()), kPart);
    // The vector grows first, because data() may change with it; the new part is then its last
    // `part` elements. A count of 2500 is read as 1024, 1024 and 452.
    values.resize(values.size() + part);
    stream.ReadDouble(values.data() + values.size() - part, part);
  }
  return values;
}

double ReadDouble(VekMathStream& stream) { return stream.Read<double>(); }

// The parts of a composite, until it has made its own copies.
template <class F>
struct Parts {
  // Owns the parts, while `pointers` lists the same ones in the form the constructors take. If a
  // later part is refused, the earlier ones are deleted with this vector.
  std::vector<std::unique_ptr<F>> owned;
  std::vector<const F*> pointers;
  Parts(VekMathStream& stream, int count, const VekTolerance& tolerance) {
    for (int i = 0; i < count; ++i) {
      F* part = nullptr;
      // The type of `part` picks the overload, so a function of two variables where one of one
      // variable belongs is not read as such: its type is outside the range of ReadX, and the null
      // is refused below.
      VekMathFunctionGeneral::UnStream(stream, part, tolerance);
      if (!part) Refuse("a function", "one that nobody here can read");
      owned.emplace_back(part);
      pointers.push_back(part);
    }
  }
  const F* const* Data() const { return pointers.data(); }
  const F* operator[](int i) const { return pointers[i]; }
};

constexpr int kMaxParts = 1 << 20, kMaxDegree = 1 << 16;

}  // namespace

// Compares exact names, so className must not be null. An unlisted class gives 0, the type that
// StreamHead also writes for a null function.
short VekMathFunctionReader::GetType(const char* className) {
  for (const auto& entry : kTypes)
    if (std::strcmp(entry.name, className) == 0) return entry.type;
  return 0;
}

// The caller owns the result. Composites are built as temporaries over Parts, which is deleted on
// return; hence the deep duplicate, which must not refer to the parts.
VekMathFunctionX* VekMathFunctionReader::ReadX(VekMathStream& stream, short type, const VekTolerance& tolerance) {
  // Needs its name: an unnamed object would be destroyed at once, and the depth would not be
  // counted while the parts are read.
  const Nesting nesting;
  // Leaves before the version is read, so on null the stream stands right behind the head and the
  // body is still unread.
  if (type < PolynomX || type > PiecewiseX) return nullptr;
  // The value is dropped, but it has to be taken from the stream, or the reads below would start
  // too early.
  stream.Read<short>();  // the version: there is one
  switch (type) {
    case PolynomX:
    case LinearX:
    case CubicX:
    case QuinticX: {
      const double origin = ReadDouble(stream);
      // A degree of n has n + 1 coefficients, so degree 0, a constant, is valid and reads one.
      const int degree = ReadCount(stream, 0, kMaxDegree);
      const std::vector<double> c = ReadDoubles(stream, degree + 1);
      // All four types share one layout, and the special classes are used only where they fit.
      // VekMathLinearX takes no origin, so a linear function with origin 2 becomes a
      // VekMathPolynomX of degree 1, as does a cubic whose degree is not 3 with its own degree.
      if (type == LinearX && degree == 1 && origin == 0.0) return new VekMathLinearX(c.data());
      if (type == CubicX && degree == 3) return new VekMathCubicX(c.data(), origin);
      if (type == QuinticX && degree == 5) return new VekMathQuinticX(c.data(), origin);
      return new VekMathPolynomX(degree, c.data(), origin);
    }
    case CombinationX: {
      // For n = 2 three numbers follow: c[0] and c[1] go with the parts, c[2] is passed on its
      // own. With n = 0 that last one is all there is.
      const int n = ReadCount(stream, 0, kMaxParts);
      const std::vector<double> c = ReadDoubles(stream, n + 1);
      const Parts<VekMathFunctionX> parts(stream, n, tolerance);
      return VekMathCombinationX(n, parts.Data(), c.data(), c[n]).DeepDuplicateWithTol(&tolerance);
    }
    case CompositionX: {
      const Parts<VekMathFunctionX> parts(stream, 2, tolerance);
      return VekMathCompositionX(parts[0], parts[1]).DeepDuplicateWithTol(&tolerance);
    }
    case CompositionXYToX: {
      // The function of two variables comes first in the stream, then the two that are put into
      // it. Separate declarations fix this order.
      const Parts<VekMathFunctionXY> outer(stream, 1, tolerance);
      const Parts<VekMathFunctionX> inner(stream, 2, tolerance);
      return VekMathCompositionXYToX(outer[0], inner[0], inner[1]).DeepDuplicateWithTol(&tolerance);
    }
    case SumSquareX: {
      const int n = ReadCount(stream, 0, kMaxParts);
      const Parts<VekMathFunctionX> parts(stream, n, tolerance);
      return VekMathSumSquareX(n, parts.Data()).DeepDuplicateWithTol(&tolerance);
    }
    case FractionX: {
      const Parts<VekMathFunctionX> parts(stream, 2, tolerance);
      return VekMathFractionX(parts[0], parts[1], tolerance).DeepDuplicateWithTol(&tolerance);
    }
    case ScaleFunctionX: {
      const std::vector<double> factors = ReadDoubles(stream, 2);
      const Parts<VekMathFunctionX> parts(stream, 1, tolerance);
      return VekMathScaleFunctionX(parts[0], factors[0], factors[1]).DeepDuplicateWithTol(&tolerance);
    }
    case TrigonometricX: {
      const std::vector<double> c = ReadDoubles(stream, 4);
      return new VekMathTrigonometricX(c[0], c[1], c[2], c[3], tolerance);
    }
    case ArctanCosX: {
      const std::vector<double> c = ReadDoubles(stream, 5);
      return new VekMathArctanCosX(c[0], c[1], c[2], c[3], c[4]);
    }
    case Transfo2DFunctionX: {
      const std::vector<double> c = ReadDoubles(stream, 3);
      const Parts<VekMathFunctionX> parts(stream, 2, tolerance);
      return VekMathTransfo2DFunctionX(c[0], c[1], c[2], parts[0], parts[1]).DeepDuplicateWithTol(&tolerance);
    }
    case FunctionXYToX: {
      const double value = ReadDouble(stream);
      // Not a count but a choice between 0 and 1; the limits refuse other values.
      const int variable = ReadCount(stream, 0, 1);
      const Parts<VekMathFunctionXY> parts(stream, 1, tolerance);
      return VekMathFunctionXYToX(parts[0], value, variable, tolerance).DeepDuplicateWithTol(&tolerance);
    }
    // Takes whatever in the range has no case above, so a new type between PolynomX and PiecewiseX
    // needs its own case, or its data would be read as pieces.
    default: {  // PiecewiseX
      // At least one piece; n pieces have n + 1 bounds, so 3 pieces come with 4.
      const int n = ReadCount(stream, 1, kMaxParts);
      const std::vector<double> bounds = ReadDoubles(stream, n + 1);
      const Parts<VekMathFunctionX> parts(stream, n, tolerance);
      return VekMathPiecewiseX(n, bounds.data(), parts.Data()).DeepDuplicateWithTol(&tolerance);
    }
  }
}

VekMathFunctionXY* VekMathFunctionReader::ReadXY(VekMathStream& stream, short type, const VekTolerance& tolerance) {
  const Nesting nesting;
  if (type < PolynomXY || type > SquareDistXYs) return nullptr;
  stream.Read<short>();  // the version: there is one
  switch (type) {
    case PolynomXY: {
      const std::vector<double> shift = ReadDoubles(stream, 2);
      // Declarators are evaluated from left to right, so nx is read before ny; as arguments of one
      // call their order would be open. At the limit of 1000 each, 1001 * 1001 = 1002001
      // coefficients still fit an int.
      const int nx = ReadCount(stream, 0, 1000), ny = ReadCount(stream, 0, 1000);
      const std::vector<double> c = ReadDoubles(stream, (nx + 1) * (ny + 1));
      return new VekMathPolynomXY(nx, ny, c.data(), shift[0], shift[1]);
    }
    case CombinationXY: {
      const int n = ReadCount(stream, 0, kMaxParts);
      const std::vector<double> c = ReadDoubles(stream, n + 1);
      const Parts<VekMathFunctionXY> parts(stream, n, tolerance);
      return VekMathCombinationXY(n, parts.Data(), c.data(), c[n]).DeepDuplicateWithTol(&tolerance);
    }
    case FractionXY: {
      const Parts<VekMathFunctionXY> parts(stream, 2, tolerance);
      return VekMathFractionXY(parts[0], parts[1]).DeepDuplicateWithTol(&tolerance);
    }
    case PiecewiseXY: {
      const int nx = ReadCount(stream, 1, 1000), ny = ReadCount(stream, 1, 1000);
      const std::vector<double> x = ReadDoubles(stream, nx + 1), y = ReadDoubles(stream, ny + 1);
      // One part for each cell of the grid: nx = 2 and ny = 3 take 3 and 4 bounds and 6 parts.
      const Parts<VekMathFunctionXY> parts(stream, nx * ny, tolerance);
      return VekMathPiecewiseXY(nx, ny, x.data(), y.data(), parts.Data()).DeepDuplicateWithTol(&tolerance);
    }
    case ScaleFunctionXY: {
      const std::vector<double> factors = ReadDoubles(stream, 2);
      const Parts<VekMathFunctionXY> parts(stream, 1, tolerance);
      return VekMathScaleFunctionXY(parts[0], factors[0], factors[1]).DeepDuplicateWithTol(&tolerance);
    }
    case SingleMemoryXY: {
      const Parts<VekMathFunctionXY> parts(stream, 1, tolerance);
      return VekMathSingleMemoryXY(parts[0]).DeepDuplicateWithTol(&tolerance);
    }
    default: {  // SquareDistXYs
      const int n = ReadCount(stream, 0, kMaxParts);
      // The stream holds all n functions of the first list before those of the second, not pairs;
      // both lists have the same length by construction.
      const Parts<VekMathFunctionX> first(stream, n, tolerance), second(stream, n, tolerance);
      return VekMathSquareDistXYs(n, first.Data(), second.Data(), nullptr).DeepDuplicateWithTol(&tolerance);
    }
  }
}

// A null f is written too, with type 0, so that the reader finds a head in any case.
// GetStreamDomainType fills in the domain, for which the buffer has two characters and the final
// zero.
void VekMathFunctionGeneral::StreamHead(VekMathStream& stream, const VekMathFunctionGeneral* f, const char* className) {
  char domain[3] = "";
  const short type = f ? f->GetStreamDomainType(domain) : 0;
  stream.WriteString(domain, className ? className : "");
  stream.WriteShort(type);
}

namespace {

// The domain must be read before the type, in the order in which StreamHead writes them.
short ReadHead(VekMathStream& stream, std::string& domain) {
  domain = stream.ReadText();
  return stream.Read<short>();
}

}  // namespace

// f is overwritten without deleting what it pointed to, and stays null on each path that finds no
// reader. The caller has to test it, as Parts does.
void VekMathFunctionGeneral::UnStream(VekMathStream& stream, VekMathFunctionX*& f, const VekTolerance& tolerance,
                                      const char*) {
  f = nullptr;
  std::string domain;
  const short type = ReadHead(stream, domain);
  if (domain == VekMathFunctionDomainType_Mathematics) {
    f = VekMathFunctionReader::ReadX(stream, type, tolerance);
  } else if (domain == VekMathFunctionDomainType_Pelmora) {
    using Entry = VekFunctionXUnStream (*)(short);
    // Two steps that may each give null: the module's entry point, then its reader for this type.
    // The cast hides the real signature from the compiler, so Entry must agree with the function
    // in the module.
    if (const auto entry = reinterpret_cast<Entry>(VekGetEntryPoint("VekPelmora", "VekGetFunctionXUnStreamGeo")))
      if (const VekFunctionXUnStream reader = entry(type)) f = reader(stream, tolerance);
  }
}

void VekMathFunctionGeneral::UnStream(VekMathStream& stream, VekMathFunctionXY*& f, const VekTolerance& tolerance,
                                      const char*) {
  f = nullptr;
  std::string domain;
  const short type = ReadHead(stream, domain);
  // Functions of two variables are read from the platform's own domain only; with the operators'
  // domain f stays null.
  if (domain == VekMathFunctionDomainType_Mathematics) f = VekMathFunctionReader::ReadXY(stream, type, tolerance);
}
