/*
 * Measures along one isoparametric line of a surface how far it is from the line through a point P
 * in a given direction, or in that of the surface normal: f(t) = |(P - S) ^ N|^2, which is zero
 * when P - S is parallel to N. Eval and EvalFirstDeriv turn t into (u, v) through running_ and
 * fixed_. The surface functions and the direction are referred to, not copied, unless the function
 * comes from DeepDuplicateWithTol or Read; then Adopt gives it the storage as well. Stream and
 * Read must keep the same order of fields.
 */
#include "pelmora/projection/VekFunctionInitProjIsopar.h"

#include <algorithm>
#include <cstring>

#include "VekFunctionXReader.h"
#include "VekGivenArray.h"
#include "VekMathFunctionDomainType.h"
#include "VekMathFunctionXY.h"
#include "VekMathNormal.h"
#include "VekMathStream.h"
#include "VekMathVector.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"

// Storage for a function that has to live on its own: parts owns the three functions, while
// surface and direction are the arrays to which s_ and direction_ then point. Adopt fills surface.
struct VekFunctionInitProjIsopar::Owned {
  std::unique_ptr<VekMathFunctionXY> parts[3];
  VekMathFunctionXY* surface[3];
  double direction[3];
  bool hasDirection = false;
};

// The point is copied, but only the addresses of surface and direction are kept, so both arrays
// must outlive the function.
VekFunctionInitProjIsopar::VekFunctionInitProjIsopar(VekSoftwareConfiguration* configuration,
                                                     VekMathFunctionXY* const surface[3], const double point[3],
                                                     const double* direction, double fixed, int runningParameter,
                                                     const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance),
      direction_(direction),
      s_(surface),
      fixed_(fixed),
      running_(runningParameter),
      configuration_(configuration),
      level_(GetOzmLevel(configuration, "VekFunctionInitProjIsopar")) {
  std::copy_n(VekGivenArray(point), 3, p_);
  // normal_ exists only for a complete surface, also when a direction is given, so the evaluations
  // test it alone to find out whether they can run.
  if (IsComplete()) normal_ = std::make_unique<VekMathNormal>(s_[0], s_[1], s_[2], tolerance, configuration);
}

// Defined here because Owned is a complete type only in this file, and owned_ must be able to
// delete it.
VekFunctionInitProjIsopar::~VekFunctionInitProjIsopar() {}

bool VekFunctionInitProjIsopar::IsComplete() const { return s_ && s_[0] && s_[1] && s_[2]; }

int VekFunctionInitProjIsopar::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  // With room for fewer than three nothing is copied, yet the count is returned, so a caller can
  // ask for it first.
  if (n >= 3 && components && s_) std::copy_n(s_, 3, components);
  return 3;
}

double VekFunctionInitProjIsopar::Eval(const double& t) const {
  if (VekReportIf(!normal_)) return 0;
  const double u = running_ == 1 ? t : fixed_, v = running_ == 1 ? fixed_ : t;
  double d[3], n[3];
  for (int i = 0; i < 3; ++i) d[i] = p_[i] - s_[i]->Eval(u, v);
  if (direction_)
    std::copy_n(direction_, 3, n);
  else
    normal_->EvalNormal(n, u, v);
  // For S = (t, 0, 0), N = (0, 0, 1) and P = (3, 4, 5) this is 16 + (3 - t)^2: 20 at t = 1, and
  // never zero, since the line through P misses the isoparametric.
  return (VekMathVector(d) ^ VekMathVector(n)).SquareNorm();
}

double VekFunctionInitProjIsopar::EvalFirstDeriv(const double& t) const {
  if (VekReportIf(!normal_)) return 0;
  const double u = running_ == 1 ? t : fixed_, v = running_ == 1 ? fixed_ : t;
  double s[3], su[3], sv[3], n[3], nu[3] = {0, 0, 0}, nv[3] = {0, 0, 0};
  for (int i = 0; i < 3; ++i) s_[i]->Eval(u, v, VekEvalUpToFirst, s + i, su + i, sv + i, nullptr, nullptr, nullptr);
  if (direction_)
    std::copy_n(direction_, 3, n);
  else
    normal_->EvalNormalAndDeriv(n, nu, nv, u, v);
  // The older rule turns the normal along v, whichever way t goes.
  const bool turnsAlongU = running_ == 1 && level_ >= VekOzmVersionLevel_FuncInitProjIsop_NormalEval;
  const VekMathVector d(p_[0] - s[0], p_[1] - s[1], p_[2] - s[2]), normal(n);
  const VekMathVector along(running_ == 1 ? su : sv), turn(turnsAlongU ? nu : nv);
  // The product rule, with P - S changing by -along and the normal by turn, which is null for a
  // fixed direction. In the example of Eval, t = 1 gives -4.
  return 2 * ((d ^ normal) * ((d ^ turn) - (along ^ normal)));
}

// --- Copies

VekMathFunctionX* VekFunctionInitProjIsopar::Adopt(std::unique_ptr<Owned> owned,
                                                   VekSoftwareConfiguration* configuration, const double point[3],
                                                   double fixed, int runningParameter, const VekTolerance& tolerance) {
  for (int i = 0; i < 3; ++i) owned->surface[i] = owned->parts[i].get();
  // The constructor keeps the addresses of arrays inside the Owned object. Moving the unique_ptr
  // afterwards leaves that object where it is, so they stay valid.
  auto* result = new VekFunctionInitProjIsopar(configuration, owned->surface, point,
                                               owned->hasDirection ? owned->direction : nullptr, fixed,
                                               runningParameter, tolerance);
  result->owned_ = std::move(owned);
  return result;
}

VekMathFunctionX* VekFunctionInitProjIsopar::Duplicate() const {
  // The copy shares s_ and direction_ with this function and takes no part in owned_, so it must
  // not outlive the storage behind them.
  return new VekFunctionInitProjIsopar(configuration_.Get(), s_, p_, direction_, fixed_, running_, GetTolerance());
}

VekMathFunctionX* VekFunctionInitProjIsopar::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  if (!IsComplete()) return nullptr;
  auto owned = std::make_unique<Owned>();
  for (int i = 0; i < 3; ++i) owned->parts[i].reset(s_[i]->DeepDuplicateWithTol(tolerance));
  owned->hasDirection = direction_ != nullptr;
  if (direction_) std::copy_n(direction_, 3, owned->direction);
  // Without a tolerance the copy keeps that of this function.
  return Adopt(std::move(owned), configuration_.Get(), p_, fixed_, running_, tolerance ? *tolerance : GetTolerance());
}

// --- Streaming

short VekFunctionInitProjIsopar::GetStreamDomainType(char* domain) const {
  // Exactly three bytes are written, with no end mark added; the buffer must have room for them.
  if (domain) std::memcpy(domain, VekMathFunctionDomainType_Pelmora, 3);
  // The number under which Read is registered below.
  return 18;
}

bool VekFunctionInitProjIsopar::_IsStreamable(int, bool& answer) const { return answer = true; }

void VekFunctionInitProjIsopar::Stream(VekMathStream& stream, const char*) const {
  // Tested before the head is written, so that an incomplete function leaves nothing in the
  // stream.
  if (!IsComplete()) return VekOzmnull();
  StreamHead(stream, this, IsA());
  stream.WriteShort(1);
  for (const double coordinate : p_) stream.WriteDouble(coordinate);
  stream.WriteLong(running_);
  stream.WriteDouble(fixed_);
  stream.WriteShort(direction_ ? 1 : 0);
  for (int i = 0; i < 3 && direction_; ++i) stream.WriteDouble(direction_[i]);
  for (int i = 0; i < 3; ++i) s_[i]->Stream(stream);
}

// Starts behind the head that Stream writes first, and then takes the fields in the order of
// Stream.
VekMathFunctionX* VekFunctionInitProjIsopar::Read(VekMathStream& stream, const VekTolerance& tolerance) {
  double p[3], fixed;
  stream.Read<short>();  // the version, which nothing depends on
  for (double& coordinate : p) stream.ReadDouble(coordinate);
  const int running = stream.Read<int>();
  stream.ReadDouble(fixed);
  short hasDirection = stream.Read<short>();
  auto owned = std::make_unique<Owned>();
  if (hasDirection) {
    double n[3];
    for (double& coordinate : n) stream.ReadDouble(coordinate);
    VekMathVector direction(n);
    if (direction.SquareNorm() != 1) direction.Normalize();  // a null one becomes (1, 0, 0)
    direction.GetCoord(owned->direction);
    owned->hasDirection = true;
  }
  for (std::unique_ptr<VekMathFunctionXY>& part : owned->parts) {
    VekMathFunctionXY* read = nullptr;
    UnStream(stream, read, tolerance);
    part.reset(read);
    // The parts read so far are freed with owned.
    if (!read) return nullptr;
  }
  return Adopt(std::move(owned), nullptr, p, fixed, running, tolerance);
}
static const VekFunctionXReader reader(18, &VekFunctionInitProjIsopar::Read);
