// Writes and reads the data that a piece was made of, for the records of operators that work on it.

#include "VekBlendArc.h"
#include "VekBlendKind.h"
#include "VekBlendLayout.h"
#include "VekBlendSides.h"
#include "VekConnectGuideContact.h"
#include "VekConnectInput.h"
#include "VekConnectPieceSummary.h"
#include "VekGeoFactory.h"
#include "VekGeometry.h"
#include "VekIPGMConnectTool.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/blend/VekSectionTool.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

// Turns a piece into a stream of numbers and back, for records that have to make the same blend
// again. Writing puts down the input first, then the rest value, the initial row, four sets of
// points, the bends and the conic parameter; reading takes them in exactly this order, so a change
// on one side needs the same change on the other. What is read goes into an arc, is rescaled if
// the input asks for it, and is handed to the kind that creates the piece. The remaining methods
// give a record its printout, its summary and a surface over the whole arc.
void VekConnectPieceCx2::Write(VekOzmStream& stream) const {
  VekConnectInput input;
  input.factory = factory_, input.configuration = softwareConfiguration_;
  input.tool = static_cast<VekIPGMConnectTool*>(VekOzmItfProtectedServices::QueryInterface(
      const_cast<VekConnectTool*>(tool_), IID_VekIPGMConnectTool, VekOzmItfKeep));
  input.count = static_cast<short>(count_);
  for (int i = 0; i < count_; ++i) input.supports[i] = *supports_[i];
  input.Write(stream, [](VekGeometryPack&) {});
  stream.WriteLong(rest_);
  stream.WriteLong(arc_->initRow);
  for (const VekMathSetOfPointsND* const set : {&arc_->params, &arc_->points, &arc_->d1, &arc_->d2})
    set->Stream(stream);
  stream.WriteLong(static_cast<int>(arc_->bentAt.size()));
  for (const double at : arc_->bentAt) stream.WriteDouble(at);
  const auto* const sections = dynamic_cast<const VekSectionTool*>(tool_);
  const bool isConic = sections && sections->GetSectionType() == 1;
  stream.WriteBoolean(isConic);
  if (isConic) stream.WriteDouble(sections->GetConicParameter());
}

void VekConnectPieceCx2::DumpSupports(VekOzmOutput& out) const {
  out << "With Supports ";
  for (int i = 0; i < count_; ++i) out << (i > 0 ? " and " : "") << supports_[i]->GetGeometry()->GetPersistentTag();
  out << "\n";
  for (int i = 0; i < count_; ++i) supports_[i]->Dump(out), contacts_[i]->Dump(out);
  if (kind_.pieceTitle) out << kind_.pieceTitle << "\n";
}

VekConnectPieceSummary VekConnectPieceCx2::Summarize() const {
  VekConnectPieceSummary summary;
  for (int i = 0; i < 2; ++i) summary.orientations[i] = GetContactOrientation(i);
  if (layout_.centre >= 0)  // of arcs, as the replay has them
    summary.twists = VekFindTwists(*arc_, layout_, GetSides(), factory_->GetToleranceObject(), softwareConfiguration_);
  summary.bentAt = arc_->bentAt;
  return summary;
}

// A tool without section types, or one of type 0, gets a surface over the whole arc; other types
// get null. The orientation is dropped here.
VekSurface* VekConnectPieceCx2::CreateSurfaceForRecord() {
  int orientation = 1;
  const auto* const sections = dynamic_cast<const VekSectionTool*>(tool_);
  return sections && sections->GetSectionType() != 0 ? nullptr : CreateBlendSurface(0, *arc_, orientation);
}

// Parameters and coordinates are lengths, the columns from the angle on are not.
static void Scale(VekBlendArc& arc, const VekBlendLayout& layout, double ratio) {
  VekMathSetOfPointsND* const sets[3] = {&arc.points, &arc.d1, &arc.d2};
  for (double& at : arc.bentAt) at *= ratio;
  for (int row = 0; row < arc.GetNumberOfRows(); ++row) {
    arc.params.SetCoordAtPoint(row, 0, arc.params[row][0] * ratio);
    // With ratio 1000, lengths are multiplied by 1000 in the points, 1 in the first derivatives
    // and 0.001 in the second, since the parameter they are derived by grows as well. Angle
    // columns get 1, 0.001 and 0.000001. The order of the sets above therefore matters.
    double factor = ratio;  // of a length, derived once more in each set
    for (VekMathSetOfPointsND* const set : sets) {
      for (int k = 0; k < layout.size; ++k)
        set->SetCoordAtPoint(row, k,
                             (*set)[row][k] * (layout.angle >= 0 && k >= layout.angle ? factor / ratio : factor));
      factor /= ratio;
    }
  }
}

// The two flags tell whether the record holds bends and section data; without them these stay
// empty and nothing is read for them, which keeps older layouts of the stream readable.
std::unique_ptr<VekConnectPieceCx2> VekConnectPieceCx2::Read(VekOzmStream& stream, VekConnectInput& input,
                                                             bool hasBends, bool hasSections) {
  if (!input.Read(stream)) return nullptr;
  const VekConnectSupport* const supports = input.supports;
  auto& tool = static_cast<VekConnectTool&>(*VekOzmItfProtectedServices::GetHandledObject(input.tool));
  const VekBlendKind& kind = VekBlendKind::Find(FindBlendSupports(supports, input.count), tool);
  const VekBlendLayout& layout = *kind.layout;
  VekBlendArc arc(layout.size);
  const int rest = stream.Read<int>();
  stream.ReadLong(arc.initRow);
  int rows = -1;
  for (VekMathSetOfPointsND* const set : {&arc.params, &arc.points, &arc.d1, &arc.d2}) {
    const std::unique_ptr<VekMathSetOfPointsND> read(VekMathSetOfPointsND::UnStream(stream));
    // Each set must have the dimension that the layound expects and at least two rows, and all
    // four must agree in their number of rows, because a row is addressed by one index in all of
    // them.
    if (!read || read->GetDimension() != set->GetDimension() || read->GetNumberOfPoints() < 2 ||
        (rows >= 0 && read->GetNumberOfPoints() != rows))
      return nullptr;
    rows = read->GetNumberOfPoints();
    *set = *read;
  }
  // With 5 rows, -1 to 4 are accepted.
  if (arc.initRow < -1 || arc.initRow >= rows) return nullptr;
  if (hasBends) arc.bentAt.resize(static_cast<size_t>(stream.ReadCount()));
  for (double& at : arc.bentAt) stream.ReadDouble(at);
  uchar isConic = 0;
  if (hasSections) stream.ReadBoolean(isConic);
  if (isConic) {
    // Read before the tool is looked at, so that the stream advances even when the tool has no
    // sections to set.
    const double parameter = stream.Read<double>();
    if (auto* const sections = dynamic_cast<VekSectionTool*>(&tool)) sections->SetConicalSection(parameter);
  }
  if (input.scale) Scale(arc, layout, input.scale->GetScaleRatio());
  return kind.createPiece({input.factory, input.configuration, kind, supports, tool, rest, arc});
}
