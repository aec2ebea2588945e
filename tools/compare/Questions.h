#pragma once

#include <concepts>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "OrdinaryShapes.h"
#include "VekCrvLimits.h"
#include "VekGeoFactory.h"
#include "VekMathPoint.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"

class VekCurve;
class VekPCurve;
class VekPlane;
class VekSurface;

// What an operator answers, as a line of text. Write only what callers can rely on: two versions of the library that
// answer equally well print the same line. Where the order of results is free, use AddSorted.
class Answer {
 public:
  Answer& operator<<(const char* word);
  Answer& operator<<(std::integral auto count) { return AddCount(static_cast<long>(count)); }
  Answer& operator<<(double number);
  Answer& operator<<(const VekMathVector& vector);
  Answer& operator<<(const VekMathPoint& place);
  Answer& operator<<(const VekCurve* curve);      // its kind, ends and middle
  Answer& operator<<(const VekSurface* surface);  // its kind, and nine places
  Answer& AddSorted(std::vector<double> numbers);

  const std::string& GetText() const { return text_; }

 private:
  Answer& AddCount(long count);

  std::string text_;
};

// How the operator is asked.
struct Question {
  VekGeoFactory* factory;
  VekSoftwareConfiguration* rules;  // null: the oldest ones
  int option;                       // which one of its options is set; 0: none
  bool isUsed;                      // let the operator run for other inputs first, then for these
};

// The shapes that one round of questions is about. Two rounds of three have ordinary ones, the third has random ones of
// all kinds. The same number gives the same shapes.
class Round {
 public:
  explicit Round(int number);
  ~Round();
  Round(const Round&) = delete;
  Round& operator=(const Round&) = delete;

  using Ask = std::function<void(const Question& question, Answer& answer)>;
  // Asks with each of the options 0 to `options` - 1, with a configuration and without one, of a new operator and of
  // one that was used before. Prints a line for each answer, and the error when the operator raises one.
  void Put(const std::string& name, int options, const Ask& ask) const;

  const int number;
  VekGeoFactory* const factory;
  OrdinaryShapes ordinary;
  std::string kinds;  // of the shapes below
  VekCurve* curves[2];
  VekSurface* surfaces[2];
  VekCrvLimits curveParts[2];    // a stretch of each
  VekSurLimits surfaceParts[2];  // a part of each
  VekMathPoint place;
  VekPlane* plane;
  VekPCurve* onPlane[3];  // ordinary curves in its parameters

 private:
  VekSoftwareConfiguration* newest_;
};

// From 0 (low) to 1 (high) along the limits. Endless ones count as far as the shapes of a round reach.
VekCrvParam GetParamAt(const VekCurve& curve, double ratio);
VekSurParam GetParamAt(const VekSurface& surface, double ratioU, double ratioV);
VekCrvLimits GetPart(const VekCurve& curve, double from, double to);
VekSurLimits GetPart(const VekSurface& surface, double fromU, double toU, double fromV, double toV);
double MeasureLength(const VekCurve& curve);  // by chords

// The main function of a program: asks `questions` in each round. Its arguments are the first round, the one behind
// the last, and a part of the name of the only operator to ask, if any.
int AskAll(int count, char** arguments, const std::vector<void (*)(const Round&)>& questions);
