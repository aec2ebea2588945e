/*
 * Draws boxes as line segments, twelve for a box in space and four for a flat one. A box along the
 * axes gets its edges from its extremities, whereas the oriented ones supply corners that
 * DrawEdges joins by a table of pairs. Handles of the lines are appended to the caller's list, and
 * without a factory nothing is drawn.
 */
#include "VekDebugDrawing.h"
#include "VekIOzmObject.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathOBB.h"
#include "VekMathOBB2D.h"
#include "VekMathPoint2D.h"

void VekGeoOpDebug::DrawBox(VekGeoFactory* factory, const VekMathBox& box, VekListPtrVekIOzmObject& lines,
                            const int* colour) {
  if (!factory) return;
  double ends[3][2];
  box.GetExtremities(ends[0][0], ends[0][1], ends[1][0], ends[1][1], ends[2][0], ends[2][1]);
  // The edges along x, then y, then z; each four with the first of the two other coordinates changing fastest.
  for (int along = 0; along < 3; ++along) {
    // The two axes across the edge: 1 and 2 along x, 0 and 2 along y, 0 and 1 along z.
    const int first = along == 0 ? 1 : 0, second = along == 2 ? 1 : 2;
    for (int k = 0; k < 4; ++k) {
      // For k = 2 the edge lies at the first end of one axis (2 % 2 = 0) and the second end of the
      // other (2 / 2 = 1).
      VekMathPoint a;
      a[first] = ends[first][k % 2];
      a[second] = ends[second][k / 2];
      VekMathPoint b = a;
      a[along] = ends[along][0];
      b[along] = ends[along][1];
      VekLine* const line = DrawLine(factory, a, b, colour);
      // A failed line leaves a null entry, so an edge stays at 4 * along + k: number 6 runs along
      // y with k = 2. DrawEdges leaves such lines out instead.
      lines.Append(line ? VekGetObjectHandle(line) : nullptr);
    }
  }
}

void VekGeoOpDebug::DrawBox(VekGeoFactory* factory, const VekMathBox& box, const int* colour) {
  VekListPtrVekIOzmObject lines;
  DrawBox(factory, box, lines, colour);
}

namespace {

// Segments between corners, given by pairs of ranks.
template <size_t N>
void DrawEdges(VekGeoFactory* factory, const VekMathPoint* corners, const int (&edges)[N][2],
               VekListPtrVekIOzmObject& lines, const int* colour) {
  if (!factory) return;
  for (const auto& [a, b] : edges)
    if (VekLine* const line = VekGeoOpDebug::DrawLine(factory, corners[a], corners[b], colour))
      lines.Append(VekGetObjectHandle(line));
}

}  // namespace

void VekGeoOpDebug::DrawBox(VekGeoFactory* factory, const VekMathOBB& box, VekListPtrVekIOzmObject& lines,
                            const int* colour) {
  // Four edges round each face, then four that join corner i to corner i + 4. The table depends on
  // the order in which GetCorners fills the array.
  static constexpr int edges[][2] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6},
                                     {6, 7}, {7, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
  VekMathPoint corners[8];  // round one face, then round the opposite one
  box.GetCorners(corners);
  DrawEdges(factory, corners, edges, lines, colour);
}

void VekGeoOpDebug::DrawBox(VekGeoFactory* factory, const VekMathOBB2D& box, VekListPtrVekIOzmObject& lines,
                            const int* colour) {
  static constexpr int edges[][2] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}};
  VekMathPoint2D flat[4];
  box.GetCorners(flat);
  VekMathPoint corners[4];
  // The flat box is placed in the plane z = 0.
  for (int i = 0; i < 4; ++i) corners[i].SetCoord(flat[i][0], flat[i][1], 0);
  DrawEdges(factory, corners, edges, lines, colour);
}
