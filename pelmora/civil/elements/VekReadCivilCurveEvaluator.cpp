/*
 * Rebuilds one element from a stream, in which a name and a domain come before data laid out by
 * kind. Lines and circles are put together from what is read, while cables and transitions are
 * solved again from their defining values. The recorded domain is then laid over the result.
 */
#include <cstring>

#include "Vek2DCatenaryEvaluator.h"
#include "Vek2DCircleEvaluator.h"
#include "Vek2DLineEvaluator.h"
#include "VekMathVector2D.h"
#include "VekOzmStream.h"
#include "pelmora/civil/VekCivilCurveEvaluatorImp.h"
#include "pelmora/civil/VekCivilPlainData.h"
#include "pelmora/factories/CivilFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekSwitchInteger.h"

long VekReadCivilCurveEvaluator(VekOzmStream& stream, VekGeoQBRScaleManager* manager,
                                VekCivilCurveEvaluatorImp*& element, const VekTolerance& tolerance,
                                VekSoftwareConfiguration* configuration) {
  element = nullptr;
  const auto readLength = [&] { return VekGeoQBRScaleManager::ReadDouble(manager, stream, 1); };
  const auto readPoint = [&] { return VekGeoQBRScaleManager::ReadPoint2D(manager, stream); };
  // Vectors bypass the scale manager, since they serve as directions and have no length to scale.
  const auto readVector = [&] {
    VekMathVector2D vector;
    stream.ReadVector2D(vector);
    return vector;
  };
  const std::string name = stream.ReadText();
  // Declarations in one statement are evaluated from left to right, so start is read first.
  const double start = readLength(), end = readLength();

  long status = S_OK;
  if (name == "Vek2DLineEvaluator") {
    const VekMathPoint2D origin = readPoint();
    element = new VekCivilCurveEvaluatorImp(
        new Vek2DLineEvaluator(tolerance, configuration, origin, VekMathDirection2D(readVector())),
        new VekCivilCanonicCurveData(configuration, tolerance));
  } else if (name == "Vek2DCircleEvaluator") {
    const VekMathPoint2D centre = readPoint();
    // Arguments of a call may be evaluated in any order, so each value is read into a variable
    // first. A call may contain one read at most.
    const VekMathDirection2D first(readVector()), second(readVector());
    element = new VekCivilCurveEvaluatorImp(
        new Vek2DCircleEvaluator(tolerance, configuration, centre, first, second, readLength()),
        new VekCivilCanonicCurveData(configuration, tolerance));
  } else {
    const int type = stream.Read<int>();
    // Reports success with a null element and leaves the rest of the record unread, so callers
    // must test the pointer.
    if (type == VekCivilCurve_Parabola_2) return S_OK;
    if (type == VekCivilCurve_Catenary) {
      const VekMathPoint2D from = readPoint(), to = readPoint();
      VekBasis2DCurveEvaluator* cable = nullptr;
      status = Vek2DCatenaryEvaluator::CreateCatenaryEvaluator(tolerance, configuration, from, to, readLength(), cable);
      if (cable) element = new VekCivilCurveEvaluatorImp(cable, new VekCatenaryData(configuration, tolerance));
    } else {
      const VekMathPoint2D from = readPoint();
      const VekMathVector2D tangent = readVector(), side = readVector();
      const double length = readLength(), radius = readLength();
      const bool accurate = stream.Read<bool>();
      VekCivilCurveEvaluator* made = nullptr;
      status = VekCreateCivilCurveEvaluator(tolerance, configuration, from, tangent, side, length, radius,
                                            static_cast<VekCivilCurveType>(type), made, accurate);
      element = VekCivilCurveEvaluatorImp::GetImpl(made);
    }
  }
  // A point has no curve to take a domain. With the switch at 1 the curve keeps the domain it was
  // made with.
  if (status != S_OK || !element || VekSwitchInteger("Ozm_CivilCurve_UseCurDomain") == 1) return status;
  return element->GetEvaluatorImp()->SetDomain(start, end, false);
}
