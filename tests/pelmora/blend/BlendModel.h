#pragma once

#include <array>
#include <functional>
#include <memory>
#include <vector>

#include "TestModel.h"
#include "pelmora/blend/VekConnectPieceCx2.h"

class VekBlendSurface;
class VekConnect;
class VekConnectTool;
class VekCurve;
class VekGeoFactory;
class VekMathAxis;
class VekMathPoint;
class VekMathVector;
class VekPoint;
class VekSurface;

// A surface with the side on which a blend shall lie, or a point.
struct BlendSupport {
  VekSurface* surface;
  int side;
  VekPoint* point = nullptr;
};

// One piece of a blend with all that it makes.
struct BlendPiece {
  VekConnectPieceCx2* piece;
  VekSurface* surface;
  int orientation;
  std::array<VekGeometry*, 4> borders;
};

// A model in which blends are made as a caller makes them.
struct BlendModel : TestModel {
  using TestModel::TestModel;
  ~BlendModel();

  // The surfaces may belong to another model.
  std::unique_ptr<VekConnect> Create(const BlendSupport& first, const BlendSupport& second, VekConnectTool& tool,
                                     bool genericOnly = false);
  // Runs the blend, which lives as long as the model, and makes the surface and the borders of each piece, whole.
  std::vector<BlendPiece> Blend(const BlendSupport& first, const BlendSupport& second, VekConnectTool& tool,
                                VekCurve* commonEdge = nullptr);

  // `first`, `second`: between which supports the surfaces lie.
  std::vector<BlendPiece> Blend(std::unique_ptr<VekConnect> blend, int first = 0, int second = 1);

  VekSurface* Plane(const VekMathPoint& origin, const VekMathPoint& towardsU, const VekMathPoint& towardsV, double u0,
                    double v0, double u1, double v1);
  VekSurface* Corrugation(int waves);  // each 10 long and 4 high, over a strip of the width 20 along the x axis
  VekSurface* Hills(double unit = 1);  // over the square from (0, 0) to (100, 100), `unit` a parameter for each length

 private:
  std::vector<std::unique_ptr<VekConnect>> blends_;
};

// A cylinder from the axis's origin upwards, as a NURBS surface of four quarters whose parameters are about lengths.
VekSurface* MakePipe(VekGeoFactory* factory, const VekMathAxis& axis, double radius, double height);

// Runs a blend and answers what no motion of the model changes: the number of its pieces, and how long their contacts
// are together, on each support.
std::vector<double> RunAndMeasure(VekConnect& blend, int supports);

// Runs a blend as a caller does that has its march done by another process.
void RunWithWorker(VekConnect& blend);

// Every section of the blend is the arc of a ball that touches both supports: the two centres above the borders are
// one, the arc keeps its distance from it, and the blend leaves each support tangentially.
// `radius`: from both contacts and the normals there, on the blend's side.
void ExpectRollingBall(const BlendPiece& blend, const BlendSupport& first, const BlendSupport& second,
                       const std::function<double(const VekMathPoint*, const VekMathVector*)>& radius);
void ExpectRollingBall(const BlendPiece& blend, const BlendSupport& first, const BlendSupport& second, double radius);
// What a search from random places finds between two surfaces lies on the blends. `conditions`: three, from both
// contacts and the normals there; false where they are not defined.
void ExpectComplete(const std::vector<BlendPiece>& blends, const BlendSupport& first, const BlendSupport& second,
                    int trials,
                    const std::function<bool(const VekMathPoint*, const VekMathVector*, double*)>& conditions);
// Every point of the blend lies on one of the others.
void ExpectCovered(const BlendPiece& blend, const std::vector<BlendPiece>& others);
