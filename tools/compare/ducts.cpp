// Judges what pairs of folded sheets are told to share, by areas and borders that follow from polygons alone:
//
//   ducts FIRST END   asks the questions with these numbers, prints those with a wrong answer, and counts them
//   ducts NUMBER      prints one question and its answer in detail

#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <map>
#include <memory>
#include <string>

#include "FoldedSheets.h"
#include "VekError.h"
#include "VekOzmContainer.h"
#include "VekPCurve.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"

namespace {

struct Place {
  double u, v;
};
using Outline = std::vector<Place>;  // in the parameters of a surface

struct Found {
  int regions = 0;
  double areas[2] = {}, border = 0;  // the area as each surface has it
  double time = 0;                   // seconds of the processor
  std::string error;
  std::vector<std::vector<VekMathPoint>> outlines;
};

}  // namespace

static VekMathPoint Evaluate(const VekSurface& surface, const Place& place) {
  return surface.EvalPoint(surface.CreateParam(place.u, place.v));
}

// Adds what the curve does between two of its places, so closely that no bend is cut.
static void Follow(const VekPCurve& curve, const VekSurface& surface, double from, double to, const Place& end,
                   int depth, Outline& outline) {
  constexpr double kBend = 1e-5;
  constexpr int kDepth = 40;
  const auto at = [&](double t) {
    VekSurParam param;
    Place place;
    curve.GetSurParam(curve.CreateParam(t), param);
    param.GetParams(place.u, place.v);
    return place;
  };
  const VekMathPoint first = Evaluate(surface, outline.back()), last = Evaluate(surface, end);
  const double length = first.DistanceTo(last);
  bool isBent = false;
  for (const double ratio : {0.5, 0.31, 0.77}) {
    const VekMathVector way = Evaluate(surface, at(std::lerp(from, to, ratio))) - first;
    isBent = isBent || (length < kBend ? way.Norm() : (way ^ (last - first)).Norm() / length) > kBend;
  }
  if (isBent && depth < kDepth) {
    const double middle = 0.5 * (from + to);
    Follow(curve, surface, from, middle, at(middle), depth + 1, outline);
    Follow(curve, surface, middle, to, end, depth + 1, outline);
  } else {
    outline.push_back(end);
  }
}

static void Follow(const VekPCurve& curve, const VekSurface& surface, bool isForward, Outline& outline) {
  constexpr int kStretches = 16;
  const VekCrvLimits limits = curve.GetLimits();
  const double start = isForward ? limits.GetLowParam() : limits.GetHighParam(),
               end = isForward ? limits.GetHighParam() : limits.GetLowParam();
  for (int k = 0; k <= kStretches; ++k) {
    const double t = std::lerp(start, end, double(k) / kStretches);
    VekSurParam param;
    Place place;
    curve.GetSurParam(curve.CreateParam(t), param);
    param.GetParams(place.u, place.v);
    if (k == 0)
      outline.push_back(place);
    else
      Follow(curve, surface, std::lerp(start, end, double(k - 1) / kStretches), t, place, 0, outline);
  }
}

static Outline KeepBelow(const Outline& outline, double Place::*coordinate, double bound, double sign) {
  Outline kept;
  for (size_t k = 0; k < outline.size(); ++k) {
    const Place &start = outline[k], &end = outline[(k + 1) % outline.size()];
    const double from = sign * (bound - start.*coordinate), to = sign * (bound - end.*coordinate);
    if (from >= 0) kept.push_back(start);
    if (from * to < 0) {
      const double ratio = from / (from - to);
      kept.push_back({std::lerp(start.u, end.u, ratio), std::lerp(start.v, end.v, ratio)});
    }
  }
  return kept;
}

// The area inside an outline in space, wall by wall.
static double GetArea(const Outline& outline, const VekSurface& surface, const FoldedSheet& sheet) {
  double area = 0, u = 0;
  for (int i = 1; i < sheet.columns; ++i) {
    const double nextU = u + sheet.At(i, 0).DistanceTo(sheet.At(i - 1, 0));
    const Outline column = KeepBelow(KeepBelow(outline, &Place::u, nextU, 1), &Place::u, u, -1);
    double v = 0;
    for (int j = 1; j < sheet.rows; ++j) {
      const double nextV = v + sheet.At(0, j).DistanceTo(sheet.At(0, j - 1));
      const Outline part = KeepBelow(KeepBelow(column, &Place::v, nextV, 1), &Place::v, v, -1);
      VekMathVector sum;
      std::vector<VekMathPoint> places;
      for (const Place& place : part) places.push_back(Evaluate(surface, place));
      for (size_t k = 2; k < places.size(); ++k) sum += (places[k - 1] - places[0]) ^ (places[k] - places[0]);
      area += 0.5 * sum.Norm();
      v = nextV;
    }
    u = nextU;
  }
  return area;
}

static Found Ask(const FoldedPair& pair) {
  Found found;
  VekGeoFactory* const factory = VekCreateOzmContainer();
  VekSoftwareConfiguration* const rules = VekCreateSoftwareConfiguration();
  VekSurface* const surfaces[] = {MakeSurface(factory, pair.sheets[0]), MakeSurface(factory, pair.sheets[1])};
  const std::clock_t start = std::clock();
  try {
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(factory, rules, surfaces[0], surfaces[1], VekSkillRunNow));
    found.time = double(std::clock() - start) / CLOCKS_PER_SEC;
    found.regions = meeting->GetNumberOfSurfaces();
    for (meeting->BeginningSurface(); meeting->NextSurface();)
      for (int k = 0; k < 2; ++k) {
        short *senses, sense;
        const VekListPtrVekPCurve curves = meeting->GetSurfaceBoundaries(surfaces[k], &senses, &sense);
        Outline outline;
        for (int i = 1; i <= curves.Size(); ++i) Follow(*curves[i], *surfaces[k], senses[i - 1] > 0, outline);
        found.areas[k] += GetArea(outline, *surfaces[k], pair.sheets[k]);
        if (k == 1) continue;
        std::vector<VekMathPoint> places;
        for (const Place& place : outline) places.push_back(Evaluate(*surfaces[k], place));
        for (size_t i = 0; i < places.size(); ++i)
          found.border += places[i].DistanceTo(places[(i + 1) % places.size()]);
        found.outlines.push_back(places);
      }
  } catch (VekError::ThrowSmartPtr& error) {
    found.error = std::string(" error ") + error->IsA();
  }
  VekCloseOzmContainer(factory);
  VekSoftwareConfigurationRelease(rules, nullptr);
  return found;
}

static bool IsRight(const SharedWalls& shared, const Found& found) {
  // Each border may lie anywhere within the resolution, and corners a little further.
  constexpr double kBorder = 0.003, kCorners = 0.05;
  bool isRight = found.error.empty() && found.regions == shared.regions &&
                 std::fabs(found.border - shared.outer) <= kCorners + 1e-5 * shared.outer;
  for (const double area : found.areas) isRight = isRight && std::fabs(area - shared.area) <= kBorder * shared.border;
  return isRight;
}

static void PrintLine(int number, const FoldedPair& pair, const Found& found) {
  std::printf("%d %s, %s, %d decimals: expected %d of area %.2f and border %.2f, got %d of %.2f = %.2f and %.2f%s\n",
              number, FoldedPair::Kinds()[static_cast<size_t>(pair.kind)].c_str(),
              FoldedPair::kPositionNames[pair.position], pair.decimals, pair.shared.regions, pair.shared.area,
              pair.shared.outer, found.regions, found.areas[0], found.areas[1], found.border, found.error.c_str());
  std::fflush(stdout);
}

static void PrintPlaces(const std::vector<VekMathPoint>& places) {
  for (const VekMathPoint& place : places) std::printf(" {%.15g, %.15g, %.15g}", place[0], place[1], place[2]);
  std::printf("\n");
}

static void PrintDetails(int number) {
  const FoldedPair pair(number);
  const Found found = Ask(pair);
  PrintLine(number, pair, found);
  std::printf("%s, %s, %.3f s\n", IsRight(pair.shared, found) ? "right" : "wrong",
              pair.shared.isClear ? "clear" : "left out, as it depends on a hair", found.time);
  for (const FoldedSheet& sheet : pair.sheets) {
    std::printf("sheet of %d x %d corners\n", sheet.columns, sheet.rows);
    for (int j = 0; j < sheet.rows; ++j) {
      const auto row = sheet.corners.begin() + j * sheet.columns;
      PrintPlaces({row, row + sheet.columns});
    }
  }
  std::printf("shared pieces of walls, as drawn\n");
  for (const auto& piece : pair.shared.pieces) PrintPlaces(piece);
  std::printf("outlines found\n");
  for (const auto& outline : found.outlines) PrintPlaces(outline);
}

static void Judge(int first, int end) {
  struct Count {
    int asked = 0, wrong = 0, unclear = 0;
  };
  std::map<std::string, std::map<std::string, Count>> table;
  double slowest = 0;
  int slowestNumber = first;
  for (int number = first; number < end; ++number) {
    const FoldedPair pair(number);
    const Found found = pair.shared.isClear ? Ask(pair) : Found();
    const bool isWrong = pair.shared.isClear && !IsRight(pair.shared, found);
    if (isWrong) PrintLine(number, pair, found);
    if (found.time > slowest) slowest = found.time, slowestNumber = number;
    const std::string decimals = std::to_string(pair.decimals) + " decimals";
    for (const std::string& row : {FoldedPair::Kinds()[static_cast<size_t>(pair.kind)], std::string("all")})
      for (const std::string& column :
           {std::string(FoldedPair::kPositionNames[pair.position]), decimals, std::string("all")}) {
        Count& count = table[row][column];
        ++(pair.shared.isClear ? count.asked : count.unclear), count.wrong += isWrong;
      }
  }
  for (const auto& [row, columns] : table)
    for (const auto& [column, count] : columns)
      std::printf("| %s | %s | %d wrong of | %d | %d left out\n", row.c_str(), column.c_str(), count.wrong, count.asked,
                  count.unclear);
  std::printf("slowest: %d, %.3f s\n", slowestNumber, slowest);
}

int main(int count, char** arguments) {
  if (count == 2) {
    PrintDetails(std::atoi(arguments[1]));
  } else if (count == 3) {
    Judge(std::atoi(arguments[1]), std::atoi(arguments[2]));
  } else {
    std::fprintf(stderr, "usage: %s FIRST END, or %s NUMBER\n", arguments[0], arguments[0]);
    return 2;
  }
  return 0;
}
