/*
 * Tells how far apart the offset points of three surfaces are, for six unknowns: two parameters on
 * each surface. Each surface has its own subsystem, which holds its geometry and radius and gives
 * the offset point with its slopes. Eval joins the three into six residuals, and Measure reduces
 * these to one number.
 */
#include "pelmora/intersection/VekSystem6x6s.h"

#include "VekMathNxNFullMatrix.h"
#include "VekOzmVersionLevels.h"

VekSystem6x6s::VekSystem6x6s(VekSoftwareConfiguration* configuration, VekSurface* surface1, VekSurface* surface2,
                             VekSurface* surface3, const double& radius1, const double& radius2, const double& radius3,
                             short correctsNormal, const VekTolerance& tolerance)
    : VekOffsetMeetingSystem(configuration, tolerance, 6),
      isSymmetric_(GetOzmLevel(configuration, "VekSystem6x6s::IsRoot") >= VekOzmVersionLevel_System6x6s_SymetricNorm),
      surfaces_{VekOffsetNormalSystem(configuration, surface1, radius1, correctsNormal, tolerance),
                VekOffsetNormalSystem(configuration, surface2, radius2, correctsNormal, tolerance),
                VekOffsetNormalSystem(configuration, surface3, radius3, correctsNormal, tolerance)} {}

void VekSystem6x6s::Set(VekSurface* surface1, VekSurface* surface2, VekSurface* surface3) {
  surfaces_[0].SetGeometry(surface1), surfaces_[1].SetGeometry(surface2), surfaces_[2].SetGeometry(surface3);
}

void VekSystem6x6s::SetRadius(double radius1, double radius2, double radius3) {
  SetRadius1(radius1), SetRadius2(radius2), SetRadius3(radius3);
}

// From the first surface to the second, then to the third.
void VekSystem6x6s::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  double points[3][3];
  VekMathNxNFullMatrix slopes[3] = {VekMathNxNFullMatrix(3), VekMathNxNFullMatrix(3), VekMathNxNFullMatrix(3)};
  for (int i = 0; i < 3; ++i) surfaces_[i].EvalNormal(x + 2 * i, points[i], J ? &slopes[i] : nullptr);
  for (int i = 1; i < 3; ++i)
    for (int k = 0; k < 3; ++k) {
      // Rows 0 to 2 hold the second point minus the first, rows 3 to 5 the third minus the first.
      const int row = 3 * (i - 1) + k;
      f[row] = points[i][k] - points[0][k];
      for (int c = 0; J && c < 6; ++c) {
        // Columns 0 and 1 belong to the first surface, 2 and 3 to the second, 4 and 5 to the
        // third; row 4, for instance, has zeros in columns 2 and 3.
        const int of = c / 2;
        const double slope = slopes[of].GetCoef(2 * k + c % 2);
        J->SetCoef(row, c, of == 0 ? -slope : of == i ? slope : 0);
      }
    }
}

// All three pairs count; by the older rule those with the first surface.
double VekSystem6x6s::Measure(const double* f) const {
  double square = VekOffsetMeetingSystem::Measure(f);
  // The first point cancels in f[k] - f[k + 3], which leaves the second point minus the third.
  for (int k = 0; k < 3 && isSymmetric_; ++k) square += (f[k] - f[k + 3]) * (f[k] - f[k + 3]);
  return square;
}
