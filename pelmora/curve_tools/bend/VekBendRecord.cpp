/*
 * Writes and reads the inputs of bend operators, and writes, compares, prints and draws their
 * pieces. Read takes the values in exactly the order in which Write puts them: count, points,
 * directions, radius, configuration. Points are turned into temporary geometry for the stream and
 * removed again on both sides. Curves travel in a geometry pack that is left out when there are no
 * pieces, so a reader has to know the count first.
 */
#include "VekBendRecord.h"

#include <algorithm>
#include <bit>

#include "VekCartesianPoint.h"
#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "pelmora/curve_tools/VekBendResult.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeometryPack.h"

using ScaleManager = VekGeoQBRScaleManager;

namespace {

// Its destructor removes the points from their factories, each once, because a damaged record may contain one several
// times.
struct PassingPoints {
  std::vector<VekGeometry*> all;
  ~PassingPoints() {
    // Sorting brings equal pointers together, which std::unique needs to drop the repeats. Nulls
    // are skipped below, since a list sized before reading is full of them.
    std::sort(all.begin(), all.end());
    all.erase(std::unique(all.begin(), all.end()), all.end());
    for (VekGeometry* point : all)
      if (point) point->GetFactory()->Remove(point);
  }
};

}  // namespace

void VekBendRecord::Write(VekOzmStream& stream) const {
  if (!factory) return VekOzmnull();
  const int count = static_cast<int>(points.size());
  stream.WriteLong(count);
  {
    // The inner scope removes the points as soon as they are written, before the rest of the
    // record follows.
    PassingPoints made;
    for (const VekMathPoint& point : points) made.all.push_back(factory->CreateCartesianPoint(point));
    stream.WriteGeometryZ9(made.all.data(), count, "InputGeometry");
  }
  for (const VekMathVector& direction : directions)
    for (int i = 0; i < 3; ++i) stream.WriteDouble(direction[i]);
  stream.WriteDouble(radius);
  VekExtOzmReplay::StreamConfig(configuration, stream);
}

bool VekBendRecord::Read(VekOzmStream& stream, const char* operatorName) {
  const int count = stream.ReadCount();
  // Starts as nulls. Whatever is read into it is removed on the early returns too.
  PassingPoints read{std::vector<VekGeometry*>(static_cast<size_t>(count))};
  if (count) stream.ReadGeometryZ9(read.all.data(), count, "InputGeometry");
  // The coordinates are fetched below through a static_cast to VekPoint, so the type has to be
  // checked first.
  for (const VekGeometry* point : read.all)
    if (VekReportIf(!point || !point->IsATypeOf(VekPoint::kType))) return false;
  VekScaledInput input(read.all, operatorName);
  if (!input.geometry) return false;
  // Destroyed before the input, which may close their factories.
  const PassingPoints stored{std::move(read.all)}, scaled{input.scale ? input.all : std::vector<VekGeometry*>()};
  for (const VekGeometry* point : input.all) {
    points.emplace_back();
    static_cast<const VekPoint*>(point)->GetCoord(points.back());
    VekMathVector direction;
    for (int i = 0; i < 3; ++i) stream.ReadDouble(direction[i]);
    directions.push_back(direction);
  }
  // The radius goes through the scale manager, unlike the directions, which are read as they
  // stand.
  ScaleManager::ReadDouble(input.scale.get(), stream, 1, radius);
  VekExtOzmReplay::UnStreamConfig(stream, configuration);
  factory = input.factory;
  // From here on the record holds a bare pointer that it doesn't delete; the caller has to pass it
  // on.
  scale = input.scale.release();
  return true;
}

void VekBendRecord::TellLevel(VekOzmOutput& out) const {
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration, " ") << "\n";
}
void VekBendRecord::TellRadius(VekOzmOutput& out) const {
  out << " Minimum Bend Radius: Radius = " << radius << "\n\n";
}

VekBendRecord::Colour::Colour(int index, int count) : rgb{15 * index / count, 15 - 15 * index / count, 0} {
  // Integer division leaves the last item short of full red: index 3 of 4 would get 11 red and 4
  // green. A single item has index 0 and stays green.
  if (index > 0 && index == count - 1) rgb[0] = 15, rgb[1] = 0;
}

void VekBendRecord::Draw() const {
  const int count = static_cast<int>(points.size());
  for (int i = 0; i < count; ++i) {
    const VekMathPoint& point = points[size_t(i)];
    const VekMathVector& direction = directions[size_t(i)];
    // A direction of length zero can't be normalised and is drawn along x instead.
    const double norm = direction.Norm();
    const Colour colour(i, count);
    VekGeoOpDebug::DrawPoint(factory, point, colour.rgb);
    VekGeoOpDebug::DrawLine(factory, point, point + radius * (norm > 0 ? direction / norm : VekMathVector(1, 0, 0)),
                            colour.rgb);
  }
}

const char* VekBendRecord::NameOf(int diagnostic) {
  static const char* const names[] = {" VekBendInvalidInput ", " VekBendSolverFailure ", " VekBendNoSolution1 ",
                                      " VekBendNoSolution2 ", " VekBendNoSolution3 "};
  // The highest set bit chooses the name: 4 has a width of 3 and gives the third one. Zero,
  // negative values and those from 32 up give null.
  const int length = diagnostic > 0 ? std::bit_width(static_cast<unsigned>(diagnostic)) : 0;
  return length >= 1 && length <= 5 ? names[length - 1] : nullptr;
}

// False, after a null fault, when a piece has no curve.
static bool AddCurves(VekGeometryPack& pack, const VekBendRecord::Pieces& pieces) {
  for (const auto& piece : pieces) {
    VekCurve* const curve = piece->GetCurve();
    if (VekReportIf(!curve)) return false;
    pack.AddCurve(curve, curve->GetLimits());
  }
  return true;
}

void VekBendRecord::WriteCurves(VekOzmStream& stream, const VekOzmOperator* op, const Pieces& pieces) {
  // Nothing at all is written here, and AreCurvesValid likewise reads nothing for an empty list.
  if (pieces.empty()) return;
  VekGeometryPack pack(op->GetSoftwareConfiguration(), op->GetFactory());
  AddCurves(pack, pieces);
  pack.Stream(stream);
}

bool VekBendRecord::AreCurvesValid(VekOzmStream& stream, VekOzmOutput& out, const VekOzmOperator* op,
                                   const Pieces& pieces) {
  if (pieces.empty()) return true;
  VekSoftwareConfiguration* const configuration = op->GetSoftwareConfiguration();
  VekGeometryPack recorded(configuration, nullptr), current(configuration, op->GetFactory());
  // The recorded curves are read before the own ones are collected, so they are taken from the
  // stream even if a piece turns out to have no curve.
  recorded.UnStream(stream, static_cast<VekBoolean>(ScaleManager::GetScaleManager(op) != nullptr));
  return AddCurves(current, pieces) && current.Compare(&recorded, &out) == VekOzmOperator::VekCheckOK;
}

void VekBendRecord::TellCurves(VekOzmStream& stream, VekOzmOutput& out, int count, const char* what) {
  VekGeometryPack pack(nullptr, nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleNone);
  // If the pack doesn't hold as many curves as the record announced, none is listed.
  if (pack.GetNumberOfCurves() != count) return;
  for (int i = 0; i < count; ++i) out << what << i << " ] is of type " << pack.GetCurve()->IsA() << "\n";
}

void VekBendRecord::TellPieces(VekOzmOutput& out, const Pieces& pieces, const char* what, bool withTag) {
  const int count = static_cast<int>(pieces.size());
  for (int i = 0; i < count; ++i) {
    VekBendResult& piece = *pieces[size_t(i)];
    VekCurve* const curve = piece.GetCurve();
    // Ends the listing at the first piece without a curve; the pieces before it are already
    // printed and drawn.
    if (!curve) return VekOzmnull();
    out << what << i << " ] is of type " << (piece.IsArc() ? " CircleResult " : " LineResult ");
    if (withTag) out << " and tag " << curve->GetPersistentTag();
    out << "\n";
    VekCrvLimits limits;
    piece.GetCurveLimits(limits);
    curve->SetLimits(limits);
    VekGeoOpDebug::DrawCurve(curve, Colour(i, count).rgb);
  }
}
