// What the operator prints and draws for developers.

#include "VekBody.h"
#include "VekClash2DImp.h"
#include "VekClash2DVersion.h"
#include "VekCloneManager.h"
#include "VekEdge.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekSoftwareConfiguration.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

using Region = VekClash2DClashRegionImp;
using Debug = VekGeoOpDebug;

// Each of these rules ends with its own newline, so it is written after a finished line, and the
// text that follows starts at the left margin.
static constexpr char kLine1[] = "|------------------------------------------------------\n";
static constexpr char kLine2[] = "|----------------------------------------------------------\n";
static constexpr char kLine3[] = "|----------------------------------------------------------------\n";

namespace {

// The array sits in a struct because C++ can't return a bare array by value; callers pass on the
// rgb member as a pointer to three ints.
struct Colour {
  int rgb[3];
};

// Few bodies get colours of their own, many a gradient.
Colour GetBodyColour(size_t i, size_t n) {
  static constexpr Colour table[] = {{{10, 0, 10}}, {{0, 10, 8}},  {{10, 12, 2}}, {{4, 8, 2}},
                                     {{3, 4, 4}},   {{15, 13, 6}}, {{14, 10, 5}}, {{14, 8, 3}},
                                     {{13, 7, 8}},  {{12, 4, 6}},  {{11, 2, 3}},  {{3, 13, 14}}};
  // Up to twelve bodies take their table entry by place, so a body keeps its colour until a
  // thirteenth is added and all switch to the gradient.
  if (n <= std::size(table)) return table[i];
  // Here n is at least 13, so last is at least 12 and the division below can't be by zero. With n
  // = 13, body 0 gets {15, 0, 0}, body 6 gets {7, 6, 0} and body 12 gets {0, 12, 0}.
  const int k = static_cast<int>(i), last = static_cast<int>(n) - 1;
  return {{15 * (last - k) / last, 12 * k / last, 0}};
}

// Draws the part of an edge between two of its own parameters, at the place its body was moved to.
// The limits are set on a clone, so the curve that the edge holds stays as it is. Without a
// factory or a placed curve nothing is drawn.
void DrawPiece(VekGeoFactory* factory, const VekClashEdge& edge, double low, double high, const int* colour) {
  const VekPCurve* const placed = edge.GetTransformedPCurve();
  if (!factory || !placed) return;
  VekCloneManager clone(factory, VekCloneManagerDuplicate, nullptr);
  clone.Add(placed);
  clone.Run();
  auto* const copy = static_cast<VekCurve*>(clone.ReadImage(placed));
  // The limits arrive as parameters of the edge, but the copy is a curve with the placed
  // parametrization, so both are converted first. They may come out in reverse order, hence the
  // min and max below.
  const double from = edge.ToPlaced(low), to = edge.ToPlaced(high);
  copy->SetLimits(VekCrvLimits(std::min(from, to), std::max(from, to), copy->GetParamReference()));
  Debug::DrawCurve(copy, colour);
}

// Lifts a point of the plane to z = 0, since the drawing calls take points in space.
VekMathPoint InSpace(const VekMathPoint2D& p) { return {p[0], p[1], 0}; }

void DumpRegion(const Region& region, VekOzmOutput& out) {
  VekBody* bodies[2];
  int tags[2];
  region.GetBodies(bodies[0], tags[0], bodies[1], tags[1]);
  out << "|- Clash between ID = " << tags[0] << " (Body #" << bodies[0]->GetPersistentTag() << ") and ID = " << tags[1]
      << " (Body #" << bodies[1]->GetPersistentTag() << "). Region borders:\n";
  int i = 0;
  for (const Region::BorderPiece& one : region.GetBorders())
    out << "|- " << ++i << ") " << one.letter << one.tag << " : I = [" << one.low << ", " << one.high << "].\n";
  out << (region.GetCrossings().empty() ? "|- No crossings.\n" : "|- Crossings: \n");
  // Crossings are numbered from 1 again, independently of the border pieces above.
  i = 0;
  for (const Region::Crossing& one : region.GetCrossings())
    out << "|- " << ++i << ") " << one.letters[0] << one.tags[0] << " at t = " << one.t[0] << ", " << one.letters[1]
        << one.tags[1] << " at t = " << one.t[1] << ": (X, Y) = (" << one.point[0] << ", " << one.point[1]
        << ") : Dir = (" << one.direction[0] << ", " << one.direction[1] << ").\n";
  out << "|- Penetration data: \n";
  VekDumpPenetrationData(region.GetPenetrationData(), out);
  out << "| - Segmentation data: \n";
  region.GetSegmentationData().Dump(out);
}

// Shows a region by colour: its borders turquoise, its crossings blue with their directions, and
// its penetration and segmentation data yellow.
void DrawRegion(const Region& region, VekGeoFactory* factory) {
  for (const Region::BorderPiece& one : region.GetBorders())
    DrawPiece(factory, *one.edge, one.low, one.high, Debug::_Colour_Turqoise);
  for (const Region::Crossing& one : region.GetCrossings()) {
    Debug::DrawPoint(factory, InSpace(one.point), Debug::_Colour_Blue);
    Debug::DrawLine(factory, InSpace(one.point), InSpace(one.point + one.direction), Debug::_Colour_Blue);
  }
  for (const VekClash2DPenetration& one : region.GetPenetrationData()) {
    Debug::DrawPoint(factory, InSpace(one.point), Debug::_Colour_Yellow);
    Debug::DrawLine(factory, InSpace(one.point), InSpace(one.GetEnd()), Debug::_Colour_Yellow);
  }
  // The line runs from the point along the direction, scaled by slaveDistance, so its far end
  // shows where that distance leads.
  for (const VekClash2DSegment& one : region.GetSegmentationData().segments)
    Debug::DrawLine(factory, InSpace(one.point), InSpace(one.point + one.slaveDistance * one.direction),
                    Debug::_Colour_Yellow);
}

}  // namespace

// Prints the input: settings, options, bodies, filter and placements. It also draws, because moved
// bodies and input bodies get colours here.
void VekClash2DImp::Dump(VekOzmOutput& out) {
  VekClash2D::Dump(out);
  out << "\n======== VekClash2D ========\n";
  if (GetConfig())
    out << "OzmLevel: " << GetOzmLevel(GetConfig(), "") << "\n\n";
  else
    out << "No Config => OzmLevel=0\n\n";
  out << "|- Clash tolerance: " << GetTolerance()
      << "\n|- Containment data requested: " << (wantsContainment_ ? "Yes" : "No") << "\n";
  for (const VekClashRegionOption* option : builder_.GetOptions()) {
    out << "|- ";
    option->Dump(out);
  }
  const size_t n = bodies_.size();
  out << "|- Clash entities: " << n << " body instances with tags :\n";
  for (size_t i = 0; i < n; ++i) {
    const VekClashBody& body = *bodies_[i];
    out << "|- ID = " << body.GetTag() << ": \tBody #" << body.GetInputBody()->GetPersistentTag()
        << ", NumEdges = " << body.GetNumberOfEdges()
        << (body.GetOrientation() == 1    ? ", Positive orientation"
            : body.GetOrientation() == -1 ? ", Negative orientation"
                                          : ", Unknown orientation")
        << (body.IsActive() ? ", Active" : ", Inactive") << " { ";
    constexpr int kTold = 10;
    const Colour colour = GetBodyColour(i, n);
    const bool isInPlace = body.HasIdentityTransformation();
    for (const auto& edge : body.GetEdges()) {
      // Only edges with an index below 10 are named, which keeps the line short for large bodies.
      // The drawing below is not cut off and covers every edge of a moved body.
      if (edge->GetIndex() < kTold) out << edge->GetTypeLetter() << edge->GetTag() << " ; ";
      if (!isInPlace) DrawPiece(GetFactory(), *edge, edge->GetLow(), edge->GetHigh(), colour.rgb);
    }
    out << " } \n";
    static constexpr int kGrey[3] = {7, 7, 7};
    // A body that was not moved is coloured itself. For a moved one the edges were drawn at their
    // new place above, and the input body turns grey to tell the two apart.
    Debug::PutColour(body.GetInputBody(), isInPlace ? colour.rgb : kGrey);
  }

  out << "\n" << kLine1 << "|- Body Pair Filter:\n" << kLine1;
  int k = 0;
  // The key has the larger tag first, while the value keeps the pair as given: for tags 3 and 7
  // the key is (7, 3) and the line shows 3, 7. The lines follow the order of the keys, not that of
  // the calls.
  for (const auto& one : filter_) out << k++ << ": IDs = " << one.second.first << ", " << one.second.second << "\n";
  if (filter_.empty()) out << "All pairs are considered.\n";
  out << "\n" << kLine1 << "|- Body Transforms:\n" << kLine1;
  for (const auto& body : bodies_) {
    double c[6];
    body->GetTransformation().GetCoef(c);
    // The coefficients are printed as two rows of three: the even places 0, 2, 4 form the first
    // row, the odd places 1, 3, 5 the second.
    out << "|------------------------\n|- ID = " << body->GetTag() << ": \tBody #"
        << body->GetInputBody()->GetPersistentTag() << "\n|------------------------\n\n"
        << "(" << c[0] << ", " << c[2] << ", " << c[4] << ")\n(" << c[1] << ", " << c[3] << ", " << c[5] << ")\n\n";
  }
  out << kLine1;
}

// Prints and draws the results held from the last run. Regions and points are numbered from 1,
// while the vectors count from 0.
void VekClash2DImp::DumpOutput(VekOzmOutput& out) {
  VekClash2D::DumpOutput(out);
  out << kLine2 << "|-- Computed Clash classification = " << Debug::StringFromClashClassification(classification_)
      << "\n";
  if (!regions_.empty()) out << kLine2 << "|-- Computed Clash Regions \n" << kLine2;
  for (size_t i = 0; i < regions_.size(); ++i) {
    out << "|- Region " << i + 1 << ":\n";
    const Region& region = *regions_[i];
    DrawRegion(region, GetFactory());
    DumpRegion(region, out);
  }
  if (!points_.empty()) out << kLine1 << "|-- Computed Clash Points \n" << kLine1;
  for (size_t i = 0; i < points_.size(); ++i) {
    const VekClash2DCrossing& one = *points_[i].crossing;
    // One side index picks the body, the edge and the parameter together, so each parameter is
    // shown with the edge it belongs to.
    const auto tell = [&](int side) {
      const VekClashBody& body = *points_[i].pair->bodies[side];
      out << "E" << one.edge[side]->GetTag() << " at t = " << one.t[side] << " on ID = " << body.GetTag() << "(Body #"
          << body.GetInputBody()->GetPersistentTag() << ") ";
    };
    out << "|- " << i + 1 << ") ";
    tell(0);
    out << ": ";
    tell(1);
    out << ". Pt = (" << one.point[0] << ", " << one.point[1] << ") : Dir = (" << one.direction[0] << ", "
        << one.direction[1] << ")\n";
    Debug::DrawPoint(GetFactory(), InSpace(one.point), Debug::_Colour_Red);
  }
  DumpCrossings(out);
  DumpContainment(out);
}

void VekClash2DImp::DumpCrossings(VekOzmOutput& out) const {
  out << "\n" << kLine3 << "|-- Full list of Clash Crossings\n" << kLine3;
  if (pairs_.empty()) out << "|- No crossings.\n";
  for (const VekClash2DPairResult* pair : pairs_) {
    out << "|- Crossings of Body ID = " << pair->bodies[0]->GetTag() << " and Body ID = " << pair->bodies[1]->GetTag()
        << " :\n";
    int i = 0;
    for (const VekClash2DCrossing& one : pair->crossings) {
      // Stretches are left out and don't use up a number: a crossing, a stretch and a crossing are
      // listed as 1 and 2.
      if (one.isStretch) continue;
      out << "|-" << ++i << ") " << one.edge[0]->GetTypeLetter() << one.edge[0]->GetTag() << " at t=" << one.t[0]
          << " and " << one.edge[1]->GetTypeLetter() << one.edge[1]->GetTag() << " at t=" << one.t[1]
          << ". Crossing types: " << VekClash2DCrossingCodeText(one.code[0]) << ", "
          << VekClash2DCrossingCodeText(one.code[1]) << "\n";
    }
  }
  out << kLine3;
}

void VekClash2DImp::DumpContainment(VekOzmOutput& out) const {
  if (!wantsContainment_) return;
  out << "\n" << kLine1 << "|-- Containment Data\n" << kLine1;
  out << "|- Number of containment values:  " << containment_.size() << "\n";
  // ComputeContainment adds one value per body in the order of bodies_, so the same index finds
  // the tag. A value is the tag of the innermost body around this one, -1 if there is none, and -2
  // if the body is inactive.
  for (size_t i = 0; i < containment_.size(); ++i)
    out << "|- " << i + 1 << ") Wire " << bodies_[i]->GetTag() << ": " << containment_[i] << "\n";
  out << kLine1 << "\n";
}

// Prints the results saved in a record. Reading moves the stream on, so every value has to be read
// in its saved order, even where it is only printed.
void VekClash2DImp::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  VekClash2D::DumpOutput(stream, out, version);
  VekGeoQBRScaleManager* const scale = VekGeoQBRScaleManager::GetScaleManager(this);
  const auto read = [&] { return VekGeoQBRScaleManager::ReadDouble(scale, stream, 1); };
  const auto readTag = [&] { return stream.Read<int>(); };
  const int classification = readTag();
  out << kLine2 << "|-- Expected Clash classification = " << Debug::StringFromClashClassification(classification)
      << "\n";
  if (classification == MaxDepthExceeded)
    out << "|-- NOTE: Maximum penetration depth exceeded. Only partial results are computed so regions will not be "
           "validated.\n";
  const int regions = readTag();
  out << kLine2 << "|-  Saved Clash Regions = " << regions << ":\n" << kLine2;
  if (version < VekClash2DVersion::kHasPlainParams)
    out << "Replay version " << version << ". Recapture to see the saved region data.\n";
  // Records before kHasPlainParams show only the number of regions; the version test in the loop
  // condition keeps their region data from being read.
  for (int i = 1; i <= regions && version >= VekClash2DVersion::kHasPlainParams; ++i) {
    out << "|- Region " << i << ": \n|- Region borders:\n";
    const int borders = readTag();
    for (int k = 1; k <= borders; ++k) {
      // The reads depend on << evaluating its operands from left to right, as C++17 guarantees for
      // it: first the tag, then the low end, then the high end.
      out << "|- " << k << ") E" << readTag() << " : I = [" << read() << ", ";
      out << read() << "].\n";
    }
    const int crossings = readTag();
    out << (crossings ? "|- Crossings: \n" : "|- No crossings.\n");
    for (int k = 1; k <= crossings; ++k) {
      // Both tags are stored before both parameters, so they are read ahead of the output, which
      // shows each tag next to its own parameter.
      const int first = readTag(), second = readTag();
      out << "|- " << k << ") E" << first << " at t = " << read() << ", E" << second << " at t = ";
      out << read() << ".\n";
    }
    out << "|- Penetration data: \n";
    VekDumpSavedPenetrationData(stream, out, scale, context_.tolerance->Resolution());
    out << "| - Segmentation data: \n";
    // Records before kHasOptions hold no segmentation data here; reading it would consume the
    // start of the next region.
    if (version < VekClash2DVersion::kHasOptions) continue;
    VekClash2DSegmentationData saved;
    saved.UnStream(stream, scale);
    saved.Dump(out);
  }
  // Nothing is read from the stream for this part: it prints the containment values that the
  // operator itself holds.
  DumpContainment(out);
}
