// Record, replay and dumps of the octree solver.

#include <algorithm>
#include <memory>

#include "VekBody.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekGeoFace.h"
#include "pelmora/intersection/VekGeoOctreeSolver.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasFormerMethod = 2, kNewest = 2 };

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

// Writes the solver's input to a stream, builds a solver again from such a record, and compares a
// new result with a recorded one. WriteInput sets the order of the items, and the load function
// with ReadOption must take them in that order: configuration, number of bodies, bodies, depth,
// method. Writing and comparing results both go through Sort, so the order in which the solver
// found its points does not matter. The dumps print the options and the number of points, the
// latter from the solver or from a record.
const VekString* VekGeoOctreeSolver::GetOperatorId() { return VekIdOf<"VekGeoOctreeSolver">(); }

void VekGeoOctreeSolver::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  std::vector<VekGeometry*> bodies;
  // bodies_ counts from 1 and the vector from 0, so body i lands at index i - 1.
  for (int i = 1; i <= bodies_.Size(); ++i) bodies.push_back(bodies_[i]);
  stream.WriteLong(bodies_.Size());
  stream.WriteGeometryZ9(bodies.data(), bodies_.Size());
  stream.WriteLong(depth_);
  stream.WriteLong(formerMethod_);
}

// For an older record formerMethod_ keeps the value it got when the solver was made. Nothing may
// be read then, because such a record ends with the depth.
void VekGeoOctreeSolver::ReadOption(VekOzmStream& stream, short version) {
  if (version >= kHasFormerMethod) stream.ReadLong(formerMethod_);
}

// Records before version 2 hold one body without a count, so n stays 1 for them and no count is
// read. A count of zero or less leaves the list empty. An empty list, a null or a geometry that is
// not a body gives a null result before a solver is made. The method comes last, when the solver
// is there to take it.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekGeoOctreeSolver(VekOzmStream& stream, short, short version) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  int n = 1;
  if (version >= kHasFormerMethod) stream.ReadLong(n);
  constexpr int kMost = 1000000;  // more is no record
  std::vector<VekGeometry*> geometry(static_cast<size_t>(std::clamp(n, 0, kMost)));
  if (!geometry.empty()) stream.ReadGeometryZ9(geometry.data(), n);
  const auto isBody = [](const VekGeometry* one) { return one && one->IsATypeOf(VekBody::kType); };
  if (VekReportIf(geometry.empty() || !std::ranges::all_of(geometry, isBody))) return nullptr;
  VekScaledInput input(std::move(geometry), "VekGeoOctreeSolver");
  VekListPtrVekBody bodies;
  for (VekGeometry* one : input.all) bodies.Append(VekReadAs<VekBody>(one));
  const int depth = stream.Read<int>();
  auto op = std::make_unique<VekGeoOctreeSolver>(input.factory, configuration, bodies, depth);
  op->ReadOption(stream, version);
  return input.HandOver(std::move(op));
}
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekMultiGridIntersection(VekOzmStream& stream, short level,
                                                                          short version) {
  return VekLoadVekGeoOctreeSolver(stream, level, version);
}
static const VekReplayLoader loader("VekGeoOctreeSolver", &VekLoadVekGeoOctreeSolver, kNewest);
static const VekReplayLoader formerLoader("VekMultiGridIntersection", &VekLoadVekMultiGridIntersection);

// --- Results

namespace {

// Rows by x, then y, then z.
std::vector<const double*> Sort(const VekMathSetOfPointsND& points) {
  // The rows point into the set and are no copies, so the set must outlive them and stay
  // unchanged.
  std::vector<const double*> rows;
  for (int i = 0; i < points.GetNumberOfPoints(); ++i) rows.push_back(points[i]);
  std::ranges::sort(rows,
                    [](const double* a, const double* b) { return std::lexicographical_compare(a, a + 3, b, b + 3); });
  return rows;
}

}  // namespace

void VekGeoOctreeSolver::WriteOutput(VekOzmStream& stream) {
  // Without a result nothing goes to the stream, not even an empty set.
  if (!points_) return VekOzmnull();
  VekMathSetOfPointsND sorted(7);
  for (const double* row : Sort(*points_)) sorted.AddPoint(row);
  sorted.Stream(stream);
}

uchar VekGeoOctreeSolver::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const std::unique_ptr<VekMathSetOfPointsND> recorded(VekMathSetOfPointsND::UnStream(stream));
  if (VekReportIf(!GetFactory() || !points_ || !recorded)) return 0;
  // With a scale manager, the three recorded coordinates are multiplied by its ratio before the
  // comparison. The columns after them stay as recorded.
  const ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  for (int i = 0; i < recorded->GetNumberOfPoints() && scale; ++i)
    for (int k = 0; k < 3; ++k) recorded->SetCoordAtPoint(i, k, (*recorded)[i][k] * scale->GetScaleRatio());
  uchar isValid = 1;
  // A different number makes the result invalid but does not end the comparison, so the drawn
  // points still show where the difference lies.
  if (recorded->GetNumberOfPoints() != points_->GetNumberOfPoints()) {
    out << "Number of intersection points different\n";
    isValid = 0;
  }
  // Each recorded point takes the first free one near it.
  const double near = GetFactory()->GetResolution();
  const std::vector<const double*> rows = Sort(*points_);
  std::vector<bool> isTaken(rows.size());
  // Both lists rise in x, so a row passed over for one recorded point is too far left for the
  // later ones too, and first never goes back. With a resolution of 0.01 and a wanted x of 5, the
  // search covers the rows with x from 4.99 to 5.01.
  size_t first = 0;
  for (const double* wanted : Sort(*recorded)) {
    while (first < rows.size() && rows[first][0] < wanted[0] - near) ++first;
    size_t i = first;
    const VekMathPoint place(wanted[0], wanted[1], wanted[2]);
    while (i < rows.size() && rows[i][0] <= wanted[0] + near &&
           (isTaken[i] || place.DistanceTo(VekMathPoint(rows[i][0], rows[i][1], rows[i][2])) > near))
      ++i;
    if (i < rows.size() && rows[i][0] <= wanted[0] + near) {
      // A row serves one recorded point, so two recorded points at the same place need two new
      // ones.
      isTaken[i] = true;
      continue;
    }
    VekGeoOpDebug::DrawPoint(GetFactory(), place, VekGeoOpDebug::_Colour_Red);
    isValid = 0;
  }
  // A blue point need not clear isValid here. With equal numbers, a row left over means that a
  // recorded point found no partner, and that has cleared it already.
  for (size_t i = 0; i < rows.size(); ++i)
    VekGeoOpDebug::DrawPoint(GetFactory(), VekMathPoint(rows[i][0], rows[i][1], rows[i][2]),
                             isTaken[i] ? VekGeoOpDebug::_Colour_Green : VekGeoOpDebug::_Colour_Blue);
  out << "Green points match between the new result and the reference result.\nRed points are only in the reference, "
         "blue ones only in the new result.\n";
  return isValid;
}

// --- Dumps

void VekGeoOctreeSolver::Dump(VekOzmOutput& out) {
  out << "Version of Run: " << formerMethod_
      << " (0: Standard, using sampling and reconvergence 1: Slow benchmark, using MinDist and IntCrvSur op)\n"
      << "Depth of subdivision: " << depth_ << "\nNumberOfBodies: " << bodies_.Size() << "\n";
}

void VekGeoOctreeSolver::DumpOutput(VekOzmOutput& out) {
  if (!VekReportIf(!points_)) out << "Number of intersection points: " << points_->GetNumberOfPoints() << "\n";
}

void VekGeoOctreeSolver::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const std::unique_ptr<VekMathSetOfPointsND> recorded(VekMathSetOfPointsND::UnStream(stream));
  if (recorded) out << "Number of intersection points: " << recorded->GetNumberOfPoints() << "\n";
}
