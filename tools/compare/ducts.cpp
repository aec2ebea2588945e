// Judges what pairs of folded sheets are told to share, by areas and borders that follow from polygons alone:
//
//   ducts FIRST END   asks the questions with these numbers, prints those with a wrong answer, and counts them
//   ducts NUMBER      prints one question and its answer in detail

#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>

#include <algorithm>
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

// A place has no point in space of its own: the same numbers mean different points on the two
// surfaces, so it has to be passed on together with the surface it was taken from.
struct Place {
  double u, v;
};
using Outline = std::vector<Place>;  // in the parameters of a surface

// Holds numbers and points by value and nothing of the geometry, because Ask closes the container
// with the surfaces before it returns this.
struct Found {
  int regions = 0;
  // Both are sums over all regions. The border is measured on the first surface only, whereas each
  // surface adds up its own area.
  double areas[2] = {}, border = 0;  // the area as each surface has it
  double lines = 0;                  // the length of all curves
  double time = 0;                   // seconds of the processor
  // Starts with a space, since PrintLine puts it right behind the last number. Any text here makes
  // the answer wrong for IsRight.
  std::string error;
  std::vector<std::vector<VekMathPoint>> outlines;  // of each region, on the first and on the second surface
  std::vector<std::vector<VekMathPoint>> curves;
};

}  // namespace

static VekMathPoint Evaluate(const VekSurface& surface, const Place& place) {
  return surface.EvalPoint(surface.CreateParam(place.u, place.v));
}

// Adds what the curve does between two of its places, so closely that no bend is cut.
static void Follow(const VekPCurve& curve, const VekSurface& surface, double from, double to, const Place& end,
                   int depth, Outline& outline) {
  // Serves as a distance in space and in the parameters alike.
  constexpr double kBend = 1e-5;
  // Ends the halving where a curve jumps or never looks straight; the end of the stretch is then
  // added as it is.
  constexpr int kDepth = 40;
  const auto at = [&](double t) {
    VekSurParam param;
    Place place;
    curve.GetSurParam(curve.CreateParam(t), param);
    param.GetParams(place.u, place.v);
    return place;
  };
  // In space a line can be straight that is bent in the parameters, and the other way round.
  const auto isBeside = [](const VekMathVector& way, const VekMathVector& chord) {
    // The cross product divided by the length of the chord is the distance from its line: for the
    // chord (3, 4, 0) and the way (0, 5, 0) it is 15 / 5 = 3. A chord of nearly no length has no
    // direction, so there the distance from the start counts, which also finds a stretch that
    // returns to where it began.
    const double length = chord.Norm();
    return (length < kBend ? way.Norm() : (way ^ chord).Norm() / length) > kBend;
  };
  // The outline must already end with the place at `from`. This refers into the vector and is void
  // as soon as a place is added, so it must not be used after the first recursive call.
  const Place& start = outline.back();
  const VekMathPoint first = Evaluate(surface, start), last = Evaluate(surface, end);
  const VekMathVector chord(end.u - start.u, end.v - start.v, 0);
  bool isBent = false;
  // The middle alone is not enough: an S-shaped stretch crosses its chord there and would pass as
  // straight. The other two ratios are uneven, so that symmetric bends do not hide from them
  // either.
  for (const double ratio : {0.5, 0.31, 0.77}) {
    const Place place = at(std::lerp(from, to, ratio));
    isBent = isBent || isBeside(Evaluate(surface, place) - first, last - first) ||
             isBeside(VekMathVector(place.u - start.u, place.v - start.v, 0), chord);
  }
  if (isBent && depth < kDepth) {
    const double middle = 0.5 * (from + to);
    // The first half has to come first: it leaves the place at `middle` at the back of the
    // outline, where the second half expects its start.
    Follow(curve, surface, from, middle, at(middle), depth + 1, outline);
    Follow(curve, surface, middle, to, end, depth + 1, outline);
  } else {
    outline.push_back(end);
  }
}

// Appends a whole curve, backwards if asked, so that the curves of a border join to one round.
// Where two of them meet, the place is in the outline twice, which adds nothing to lengths or
// areas.
static void Follow(const VekPCurve& curve, const VekSurface& surface, bool isForward, Outline& outline) {
  // Starting from several stretches makes it less likely that a short bend falls between the three
  // places that are probed.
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
    // The first place is added without a check, as the other Follow needs a start at the back of
    // the outline.
    if (k == 0)
      outline.push_back(place);
    else
      Follow(curve, surface, std::lerp(start, end, double(k - 1) / kStretches), t, place, 0, outline);
  }
}

// Cuts a closed outline at one value of a coordinate. With sign 1 it keeps what is below the
// bound, with -1 what is above; places on the bound stay. If an outline falls into several parts,
// they remain joined by edges along the bound, which cancel out in GetArea.
static Outline KeepBelow(const Outline& outline, double Place::*coordinate, double bound, double sign) {
  Outline kept;
  for (size_t k = 0; k < outline.size(); ++k) {
    const Place &start = outline[k], &end = outline[(k + 1) % outline.size()];
    const double from = sign * (bound - start.*coordinate), to = sign * (bound - end.*coordinate);
    if (from >= 0) kept.push_back(start);
    // Less than zero, not equal, as an end on the bound is kept by the line above and would be
    // added twice. For bound 2, sign 1 and an edge from 1 to 5, the values are 1 and -3, the ratio
    // is 0.25 and the cut is at 2.
    if (from * to < 0) {
      const double ratio = from / (from - to);
      kept.push_back({std::lerp(start.u, end.u, ratio), std::lerp(start.v, end.v, ratio)});
    }
  }
  return kept;
}

// The area inside an outline in space, wall by wall.
static double GetArea(const Outline& outline, const VekSurface& surface, const FoldedSheet& sheet) {
  // Neighbouring values enclose one wall in each direction, so the outline is cut to each of these
  // cells in turn.
  const std::vector<double> u = sheet.GetParams(0), v = sheet.GetParams(1);
  double area = 0;
  for (size_t i = 1; i < u.size(); ++i) {
    const Outline column = KeepBelow(KeepBelow(outline, &Place::u, u[i], 1), &Place::u, u[i - 1], -1);
    for (size_t j = 1; j < v.size(); ++j) {
      // Starts anew for each wall, since the vectors of walls that face different ways would
      // partly cancel: two walls of area 1 at a right angle would give 1.41 instead of 2.
      VekMathVector sum;
      std::vector<VekMathPoint> places;
      for (const Place& place : KeepBelow(KeepBelow(column, &Place::v, v[j], 1), &Place::v, v[j - 1], -1))
        places.push_back(Evaluate(surface, place));
      // Triangles from the first place, with their sense: those outside a hollow outline are
      // subtracted again. Fewer than three places give no area.
      for (size_t k = 2; k < places.size(); ++k) sum += (places[k - 1] - places[0]) ^ (places[k] - places[0]);
      area += 0.5 * sum.Norm();
    }
  }
  return area;
}

static Found Ask(const FoldedPair& pair) {
  Found found;
  VekGeoFactory* const factory = VekCreateOzmContainer();
  VekSoftwareConfiguration* const rules = VekCreateSoftwareConfiguration();
  VekSurface* const surfaces[] = {MakeSurface(factory, pair.sheets[0]), MakeSurface(factory, pair.sheets[1])};
  // Taken after the surfaces are made, so that only the intersection is timed.
  const std::clock_t start = std::clock();
  try {
    // Lives inside the try block, so it is gone before the container with its surfaces is closed
    // below.
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(factory, rules, surfaces[0], surfaces[1], VekSkillRunNow));
    found.time = double(std::clock() - start) / CLOCKS_PER_SEC;
    found.regions = meeting->GetNumberOfSurfaces();
    for (meeting->BeginningSurface(); meeting->NextSurface();)
      for (int k = 0; k < 2; ++k) {
        short *senses, sense;
        // The curves are counted from 1 but their senses from 0, hence the shifted index below.
        const VekListPtrVekPCurve curves = meeting->GetSurfaceBoundaries(surfaces[k], &senses, &sense);
        Outline outline;
        for (int i = 1; i <= curves.Size(); ++i)
          if (curves[i])
            Follow(*curves[i], *surfaces[k], senses[i - 1] > 0, outline);
          else
            found.error = " and a border without geometry";
        found.areas[k] += GetArea(outline, *surfaces[k], pair.sheets[k]);
        std::vector<VekMathPoint>& places = found.outlines.emplace_back();
        for (const Place& place : outline) places.push_back(Evaluate(*surfaces[k], place));
        // The remainder leads from the last place back to the first, as a border is closed; the
        // curves below are measured without that step.
        for (size_t i = 0; k == 0 && i < places.size(); ++i)
          found.border += places[i].DistanceTo(places[(i + 1) % places.size()]);
      }
    for (meeting->BeginningCurve(); meeting->NextCurve();) {
      const VekPCurve* const curve = meeting->GetPCurve(0);
      if (!curve) {
        found.error = " and a curve without geometry";
        continue;
      }
      Outline outline;
      Follow(*curve, *surfaces[0], true, outline);
      std::vector<VekMathPoint>& places = found.curves.emplace_back();
      for (const Place& place : outline) places.push_back(Evaluate(*surfaces[0], place));
      for (size_t i = 1; i < places.size(); ++i) found.lines += places[i].DistanceTo(places[i - 1]);
    }
  } catch (VekError::ThrowSmartPtr& error) {
    // What was found before the error stays and is printed with it, while the time stays 0 if the
    // intersection itself failed.
    found.error = std::string(" error ") + error->IsA();
  }
  VekCloseOzmContainer(factory);
  VekSoftwareConfigurationRelease(rules, nullptr);
  return found;
}

static constexpr double kCorners = 0.05;  // by which lengths may differ

// The allowed difference of areas grows with the border, because shifting a border by a small
// distance changes the area by about that distance times its length. For a border of 500, flat
// walls may differ by 1.5 in area and 0.055 in border, rounded ones by 150 and 2.
static bool IsRight(const FoldedPair& pair, const Found& found) {
  const SharedWalls& shared = pair.shared;
  if (!pair.sheets[0].bends.empty() || !pair.sheets[1].bends.empty()) {
    // Narrow walls are a little shorter than an arc, and a flat wall stays within the resolution beyond its end.
    constexpr double kArc = 0.002, kBesideArc = 0.3;
    bool isRight = found.error.empty() && found.regions == shared.regions &&
                   std::fabs(found.border - shared.border) <= 1 + kArc * shared.border;
    for (const double area : found.areas)
      isRight = isRight && (shared.hasHoles || std::fabs(area - shared.area) <= kBesideArc * shared.border);
    return isRight;
  }
  // Each border may lie anywhere within the resolution, and corners a little further.
  constexpr double kBorder = 0.003;
  bool isRight = found.error.empty() && found.regions == shared.regions &&
                 std::fabs(found.border - shared.border) <= kCorners + 1e-5 * shared.border;
  // What is found inside the outer borders includes the holes.
  for (const double area : found.areas)
    isRight = isRight && (shared.hasHoles || std::fabs(area - shared.area) <= kBorder * shared.border);
  return isRight;
}

static void PrintLine(int number, const FoldedPair& pair, const Found& found) {
  std::printf("%d %s, %s, %d decimals: expected %d of area %.2f and border %.2f, got %d of %.2f = %.2f and %.2f%s\n",
              number, FoldedPair::Kinds()[static_cast<size_t>(pair.kind)].c_str(),
              FoldedPair::kPositionNames[pair.position], pair.decimals, pair.shared.regions, pair.shared.area,
              pair.shared.border, found.regions, found.areas[0], found.areas[1], found.border, found.error.c_str());
  // Shows each line at once, even through a pipe, and keeps it if a later question ends the
  // program.
  std::fflush(stdout);
}

static void PrintPlaces(const std::vector<VekMathPoint>& places) {
  constexpr size_t kMost = 20;
  for (size_t i = 0; i < std::min(places.size(), kMost); ++i)
    std::printf(" {%.15g, %.15g, %.15g}", places[i][0], places[i][1], places[i][2]);
  // Without the long ending the number is an argument too many, which printf ignores.
  std::printf(places.size() > kMost ? " ... %zu in all\n" : "\n", places.size());
}

// Leaves places out that lie on the line between their neighbours.
static std::vector<VekMathPoint> GetCorners(const std::vector<VekMathPoint>& outline) {
  // Twice the bend that Follow allows, so that places it added along straight stretches drop out.
  constexpr double kStraight = 2e-5;
  std::vector<VekMathPoint> corners;
  for (size_t k = 0; k < outline.size(); ++k) {
    const VekMathVector way = outline[(k + 1) % outline.size()] - outline[k];
    // Of equal neighbours, as where two curves join, only the last one is looked at.
    if (way.Norm() < kStraight) continue;
    const VekMathVector last = corners.empty() ? VekMathVector() : outline[k] - corners.back();
    // Measures how far the last corner is from the line ahead. The first place has no corner
    // before it and is kept even in the middle of a straight side.
    if (corners.empty() || (last ^ way).Norm() > kStraight * way.Norm()) corners.push_back(outline[k]);
  }
  return corners;
}

static void PrintDetails(int number) {
  const FoldedPair pair(number);
  // Asked even if the pair is not clear, unlike in Judge.
  const Found found = Ask(pair);
  PrintLine(number, pair, found);
  std::printf("%s, %s, %.3f s\n", IsRight(pair, found) ? "right" : "wrong",
              pair.shared.isClear ? "clear" : "left out, as it depends on a hair", found.time);
  for (const FoldedSheet& sheet : pair.sheets) {
    std::printf("sheet of %d x %d corners\n", sheet.columns, sheet.rows);
    for (int j = 0; j < sheet.rows; ++j) {
      const auto row = sheet.corners.begin() + j * sheet.columns;
      PrintPlaces({row, row + sheet.columns});
    }
  }
  std::printf("shared pieces of walls, expected\n");
  for (const auto& piece : pair.shared.pieces) PrintPlaces(piece);
  std::printf("curves expected%s, of length %.2f\n", pair.shared.hasHoles ? " beside the borders of holes" : "",
              pair.shared.length);
  for (const auto& line : pair.shared.lines) PrintPlaces(line);
  std::printf("outlines found, each on the first and on the second surface\n");
  for (const auto& outline : found.outlines) PrintPlaces(GetCorners(outline));
  std::printf("curves found, of length %.2f\n", found.lines);
  // Only the ends are printed. Both exist, as Follow adds at least 17 places for a curve.
  for (const auto& curve : found.curves) PrintPlaces({curve.front(), curve.back()});
}

// Counts answers by the kind, the position and the decimals of the questions.
class Table {
 public:
  explicit Table(const char* title) : title_(title) {}

  void Count(const FoldedPair& pair, bool isWrong) {
    // Each question is counted in six cells: in the row of its kind and in row -1 for all kinds,
    // each time in three columns. Positions are columns from 0 up, decimals are negated and -100
    // is the total, so a question with position 2 and 3 decimals goes to 2, -3 and -100. Decimals
    // of 0 or 100 would collide with other columns.
    for (const int row : {pair.kind, -1})
      for (const int column : {pair.position, -pair.decimals, -100}) {
        auto& [wrong, asked] = counts_[{row, column}];
        wrong += isWrong, ++asked;
      }
  }

  void Print() {
    std::printf("%-26s", title_);
    // The titles must keep the order in which PrintRow prints its cells: positions, decimals, all.
    for (const char* const name : FoldedPair::kPositionNames) std::printf("|%12s", name);
    for (const int decimals : FoldedPair::kDecimals) std::printf("|%3d decimals", decimals);
    std::printf("|%12s\n", "all");
    for (int kind = 0; kind < static_cast<int>(FoldedPair::Kinds().size()); ++kind)
      PrintRow(FoldedPair::Kinds()[static_cast<size_t>(kind)].c_str(), kind);
    PrintRow("all", -1);
  }

 private:
  void PrintRow(const char* name, int row) {
    std::printf("%-26s", name);
    const auto print = [&](int column) {
      // Looking up a cell that was never counted creates it with zeros, so it prints as 0 / 0; for
      // this the methods cannot be const.
      const auto [wrong, asked] = counts_[{row, column}];
      std::printf("|%5d /%5d", wrong, asked);
    };
    for (int position = 0; position < FoldedPair::kPositions; ++position) print(position);
    for (const int decimals : FoldedPair::kDecimals) print(-decimals);
    print(-100);
    std::printf("\n");
  }

  const char* title_;
  std::map<std::pair<int, int>, std::pair<int, int>> counts_;
};

static void Judge(int first, int end) {
  Table areas("regions: wrong / asked"), lines("curves: wrong / asked");
  // Starts with a number of the range, so that the summary has one to print even if no question
  // was asked.
  int unclear = 0, slowestNumber = first;
  double slowest = 0, time = 0;
  for (int number = first; number < end; ++number) {
    const FoldedPair pair(number);
    // Pairs that are not clear are not even asked, and appear in neither table nor the time.
    if (!pair.shared.isClear) {
      ++unclear;
      continue;
    }
    const Found found = Ask(pair);
    const bool isRight = IsRight(pair, found);
    areas.Count(pair, !isRight);
    if (!isRight) PrintLine(number, pair, found);
    time += found.time;
    if (found.time > slowest) slowest = found.time, slowestNumber = number;
    if (!isRight || pair.decimals == 3) continue;  // sides that end at a wall may be typed too far from it
    if (number >= FoldedPair::kRounded) continue;  // where arcs end, lines of contact have no clear end
    // Reached only with right regions, so the table of curves counts fewer questions than that of
    // regions. For a length of 500, a difference of 0.1 is allowed.
    const bool hasLines = std::fabs(found.lines - pair.shared.length) <= kCorners + 1e-4 * pair.shared.length;
    lines.Count(pair, !hasLines);
    if (!hasLines)
      std::printf("%d %s, %s, %d decimals: expected curves of length %.2f, got %.2f\n", number,
                  FoldedPair::Kinds()[static_cast<size_t>(pair.kind)].c_str(),
                  FoldedPair::kPositionNames[pair.position], pair.decimals, pair.shared.length, found.lines);
  }
  areas.Print(), lines.Print();
  std::printf("%d left out, as they depend on a hair. %.1f s in all, the slowest %.3f s: %d\n", unclear, time, slowest,
              slowestNumber);
}

int main(int count, char** arguments) {
  if (count == 2) {
    PrintDetails(std::atoi(arguments[1]));
  } else if (count == 3) {
    // END itself is not asked: 5 6 judges question 5 alone.
    Judge(std::atoi(arguments[1]), std::atoi(arguments[2]));
  } else {
    std::fprintf(stderr, "usage: %s FIRST END, or %s NUMBER\n", arguments[0], arguments[0]);
    return 2;
  }
  // Wrong answers do not change the exit code; they show only in what is printed.
  return 0;
}
