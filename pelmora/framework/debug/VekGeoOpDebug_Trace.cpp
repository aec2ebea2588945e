/*
 * Formats debug trace lines and writes them to the common output and, when there is one, to a
 * trace file. A channel and level are selected first; OutputText then puts the matching tag,
 * number and indent before each line, so the Print functions need no channel of their own. The
 * selection, collected text, shifts and header lengths live in state_ and carry over between
 * calls, so header start and end, and increment and decrement, belong in pairs.
 */
#include <atomic>
#include <cstring>
#include <string>
#include <utility>

#include "VekGeoOpDebugState.h"
#include "VekMathDebug.h"
#include "VekMathInterval2D.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNMatrix.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathTransformation2D.h"

namespace {

// The values index the tag table in OutputText; kText is also the highest level that gets a tag.
enum Level { kError = 1, kWarning = 2, kText = 5 };

std::atomic<int> lineCounter{0};

// The environment is read on the first call and the answer kept, so a later change of the variable
// has no effect.
bool NumbersLines() {
  static const bool numbers = VekOzmDebugAvailable() && VekMathDebug::_integerGetEnv("VremNumberTheLines") != 0;
  return numbers;
}

}  // namespace

// --- Assertions

void VekGeoOpDebug::MakeAssert(const Str& file, int line, const Str& text) {
  const std::string rule(87, '-');
  // The frame is composed in memory and handed over as one string. It bypasses OutputText, which
  // calls MakeAssert itself for errors and would recurse.
  VekOzmOutput frame(VekOzmOutput::Memory);
  frame << "\n" << rule << "\nASSERT: " << file << " on line " << line << ":\n    " << text << "\n" << rule << "\n\n";
  std::string whole;
  frame.Get(whole);
  VekOzmOutput::GetOut() << whole;
}

void VekGeoOpDebug::MakeAssert() { MakeAssert(__FILE__, __LINE__, "VekGeoOpDebug default"); }

// --- Lines

VekGeoOpDebug::VekGeoOpDebugOutput& VekGeoOpDebug::GetOutput() { return state_->output; }

void VekGeoOpDebug::SelectTrace(int channel, int level) {
  state_->previous = std::exchange(state_->current, {channel, level});
}

// Null prints the text collected in state_->output and then flushes it; an empty string prints a
// line with the prefix alone and leaves the collected text in place. The result is the length
// without the prefix, which OutputHeaderStart keeps for the rule.
int VekGeoOpDebug::OutputText(const char* text) {
  std::string line;
  if (text)
    line = text;
  else
    state_->output.Get(line);

  // A blank line separates errors and warnings from the other lines of their channel.
  const auto [channel, level] = state_->current;
  // SelectTrace stored the replaced selection in previous. After this exchange both are equal, so
  // only the first line after a selection can get a blank line. Going from level 5 to 1 on one
  // channel gives it; going from 3 to 5, or to another channel, does not.
  const State::Line previous = std::exchange(state_->previous, state_->current);
  const auto isLoud = [](int l) { return l == kError || l == kWarning; };
  const bool blankFirst =
      channel == previous.channel && level != previous.level && (isLoud(level) || isLoud(previous.level));
  const bool isKnown = channel >= 0 && channel < kChannels;

  const auto write = [&](VekOzmOutput& out) {
    const int number = ++lineCounter;
    if (level == kError || (level == kWarning && state_->switches.functions[VekDebugNames::TRACE_WARN_MakeAssert]))
      MakeAssert();
    std::string whole = blankFirst ? "\n" : "";
    // An unknown channel or level loses the tag, but its text is still written. A warning on a
    // channel named X starts with "VREM-WARN-X> !!! ".
    if (isKnown && level >= 0 && level <= kText) {
      static const char* const tags[] = {"VREM-COUNT-", "VREM-ERR--", "VREM-WARN-",
                                         "VREM-INFO-",  "VREM-VERB-", "VREM-TEXT-"};
      whole += tags[level];
      whole += VekDebugNames::channels[channel];
      whole += level == kError ? "> *** " : level == kWarning ? "> !!! " : "> ";
    }
    if (NumbersLines()) whole += " n\xB0=" + std::to_string(number) + " ";
    // Three blanks for each shift: two shifts put six blanks before the bar.
    if (isKnown) whole += std::string(3 * static_cast<size_t>(state_->shifts[channel]), ' ') + "|";
    out << whole + line + "\n";
  };
  write(VekOzmOutput::GetOut());
  if (state_->traceFile) write(*state_->traceFile);
  if (!text) state_->output.Flush();
  return static_cast<int>(line.size());
}

void VekGeoOpDebug::OutputTrace(int channel, int level) {
  SelectTrace(channel, level);
  OutputText(nullptr);
}

void VekGeoOpDebug::OutputBlankLine(int channel, int level) {
  SelectTrace(channel, level);
  OutputText("");
}

void VekGeoOpDebug::OutputHeaderStart(int, int, HeaderLevel header) {
  if (header >= HeaderMain) OutputText("");
  // The title is the text collected in state_->output. Its length is kept by header level so that
  // OutputHeaderEnd can draw a rule as wide: 12 characters get 12 signs.
  const int length = OutputText(nullptr);
  if (header == HeaderMain || header == HeaderSub) state_->headerLengths[header] = length;
  if (header == HeaderMain) OutputText("");
}

void VekGeoOpDebug::OutputHeaderEnd(int, int, HeaderLevel header) {
  std::string rule;
  if (header == HeaderMain || header == HeaderSub)
    rule.assign(static_cast<size_t>(state_->headerLengths[header]), header == HeaderMain ? '=' : '-');
  OutputText(rule.c_str());
  OutputText("");
}

void VekGeoOpDebug::IncrementShift(int channel) {
  if (channel >= 0 && channel < kChannels) ++state_->shifts[channel];
}

// Stops at zero, since a negative shift would become a huge number of blanks through the cast in
// OutputText.
void VekGeoOpDebug::DecrementShift(int channel) {
  if (channel >= 0 && channel < kChannels && state_->shifts[channel] > 0) --state_->shifts[channel];
}

void VekGeoOpDebug::DumpCallStack(int channel, int level) {
  if (!DebugActive(TYPE::TRACE, channel, level) || channel < 0 || channel >= kChannels) return;
  const std::string rule(53, '-');
  SelectTrace(channel, level);
  OutputText("");
  OutputText(rule.c_str());
  state_->callStack.Dump(1, 0);
  OutputText(rule.c_str());
  OutputText("");
}

void VekGeoOpDebug::OperatorHeader(VekOzmOperator*, int, int& depth) { ++depth; }
void VekGeoOpDebug::OperatorFooter(VekOzmOperator*, int, int& depth) { --depth; }

// --- Blocks of lines

void VekGeoOpDebug::PrintArrayOfMarchingDiagnostics(int count, const int* diagnostics) {
  OutputText("Marching diagnostics: ");
  for (int i = 0; i < count; ++i)
    OutputText(("\t" + StringFromInt(i) + ": " + StringFromMarchingDiagnostic(diagnostics[i])).ConvertToChar());
}

void VekGeoOpDebug::PrintArrayOfMarchingDiagnostics(int count, const int* const* diagnostics) {
  OutputText("Marching diagnostics: ");
  for (int i = 0; i < count; ++i)
    OutputText(("\t" + StringFromInt(i) + ": " + StringFromMarchingDiagnostic(diagnostics[i])).ConvertToChar());
}

void VekGeoOpDebug::PrintMathInterval(const VekMathInterval2D& interval, const XscaleLevel& scale, int precision) {
  OutputText(StringFromMathInterval(interval.GetX(), scale, precision).ConvertToChar());
  OutputText(StringFromMathInterval(interval.GetY(), scale, precision).ConvertToChar());
}

void VekGeoOpDebug::PrintMathIntervalND(const VekMathIntervalND& interval, const XscaleLevel& scale, int precision) {
  for (int i = 0; i < interval.GetDimension(); ++i)
    OutputText(StringFromMathInterval(interval.GetInterval(i), scale, precision).ConvertToChar());
}

// The values lie row by row: with 3 columns, row 2 starts at values[6].
void VekGeoOpDebug::PrintMatrix(const double* values, int columns, int rows, const XscaleLevel& scale) {
  if (!values) return;
  for (int i = 0; i < rows; ++i)
    OutputText(
        ("\t" + StringFromDoubleArray(values + static_cast<size_t>(i) * columns, columns, scale)).ConvertToChar());
}

void VekGeoOpDebug::PrintMatrix(const VekMathNxNMatrix& matrix, const XscaleLevel& scale) {
  const int n = matrix.GetRows();
  // The matrix is square, so the row count bounds both loops. Each row is gathered in a buffer
  // because the other overload takes contiguous values.
  std::vector<double> row(static_cast<size_t>(n));
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) row[static_cast<size_t>(j)] = matrix.GetCoef(i, j);
    PrintMatrix(row.data(), n, 1, scale);
  }
}

void VekGeoOpDebug::PrintSetOfPointsND(const VekMathSetOfPointsND* points, const XscaleLevel& scale, int dims) {
  if (!points) {
    OutputText("\tNULL");
    return;
  }
  const int dimension = points->GetDimension();
  // An unusable request falls back to the full dimension: asking for 0 or 5 coordinates of a 3D
  // set prints 3.
  if (dims < 1 || dims > dimension) dims = dimension;
  const auto print = [&](const double* x) {
    OutputText(("\t" + StringFromDoubleArray(x, dims, scale)).ConvertToChar());
  };
  // The class is tested by name because the static casts below check nothing themselves. A set
  // with vectors is not asked for tangents.
  const bool hasVectors = points->IsAKindOf("VekMathSetOfPointsNDWithVectors") != 0;
  const bool hasTangents = !hasVectors && points->IsAKindOf("VekMathSetOfPointsNDTwoTangents");
  if (hasVectors || hasTangents) OutputText("Points:");
  for (int i = 0; i < points->GetNumberOfPoints(); ++i) print((*points)[i]);
  // Sized by the full dimension rather than dims, as the getters below are given no length to stop
  // at.
  std::vector<double> vector(static_cast<size_t>(dimension));
  if (hasVectors) {
    OutputText("Vectors:");
    for (int i = 0; i < points->GetNumberOfPoints(); ++i) {
      static_cast<const VekMathSetOfPointsNDWithVectors*>(points)->GetVector(i, vector.data());
      print(vector.data());
    }
  } else if (hasTangents) {
    const auto* track = static_cast<const VekMathSetOfPointsNDTwoTangents*>(points);
    OutputText("Tangents:");
    track->GetFirstTangent(vector.data());
    print(vector.data());
    track->GetLastTangent(vector.data());
    print(vector.data());
  }
}

void VekGeoOpDebug::PrintSetsOfPointsND(const VekMathSetOfPointsND* const* sets, int count, const XscaleLevel& scale,
                                        int dims) {
  if (!sets) return;
  for (int i = 0; i < count; ++i) {
    OutputText(("Set index: " + StringFromInt(i)).ConvertToChar());
    PrintSetOfPointsND(sets[i], scale, dims);
  }
}

void VekGeoOpDebug::PrintTransformation(const VekMathTransformation2D& transformation) {
  // Two coefficients for each column, then two for the shift, which alone is printed with the
  // default scale argument.
  double c[6];
  transformation.GetCoef(c);
  OutputText(("Transformation col(1): " + StringFromDoubleArray(c, 2, _ScaleZero)).ConvertToChar());
  OutputText(("Transformation col(2): " + StringFromDoubleArray(c + 2, 2, _ScaleZero)).ConvertToChar());
  OutputText(("Transformation shift : " + StringFromDoubleArray(c + 4, 2)).ConvertToChar());
}
