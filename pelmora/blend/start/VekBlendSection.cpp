/*
 * Takes the section's shape from the tool's type, but its size from the contacts and normals
 * alone, so fillets of constant and variable size share one path. Conic and arc share one centre,
 * reached from the first contact along its normal by the radius.
 */
#include "VekBlendSection.h"

#include "VekCircle.h"
#include "VekConicalFilletConnect.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathPlane.h"
#include "pelmora/blend/VekSectionTool.h"

VekCurve* VekCreateBlendSection(VekGeoFactory* factory, const VekConnectTool& tool, const VekMathPoint* contacts,
                                const VekMathVector* normals) {
  const VekMathPoint &from = contacts[0], &to = contacts[1];
  switch (tool.GetType()) {
    case VekChamferD1D2ToolType:
    case VekChamferD1A1ToolType:
    case VekChamferDA1ToolType:
    case VekHoldCurveChamferA1ToolType:
    case VekHoldCurveChamferD2ToolType:
    case VekChamferApproxD1D2ToolType:
      return factory->CreateLine(from, to);
    case VekConstantFilletToolType:
    case VekVariableFilletToolType:
    case VekChordalFilletToolType:
    case VekVariableChordalFilletToolType:
      break;
    default:
      return nullptr;
  }
  // The arc turns towards the edge. Its radius follows from the chord and the angle between the normals.
  const VekMathVector chord = to - from, turn = normals[0] - normals[1];
  if (!(turn.Norm() > 0) || !(chord.Norm() > 0)) return nullptr;
  // Contacts (0, 0, -2) and (-2, 0, 0) with normals (0, 0, 1) and (1, 0, 0) give 2.83 / 1.41 = 2,
  // which puts the centre at the origin.
  const double radius = chord.Norm() / turn.Norm();
  const VekMathVector arm = -normals[0];
  if (const auto* const sections = dynamic_cast<const VekSectionTool*>(&tool);
      sections && sections->GetSectionType() == 1)
    return VekConicalFilletConnect(factory, radius, radius, sections->GetConicParameter())
        .CreateTransversalCurve(from - VekMathPoint(), to - VekMathPoint(), from - arm * radius - VekMathPoint());
  const VekMathVector across = chord - arm * (chord * arm);
  // Opposite normals leave a chord along the arm, which fixes no plane for the arc.
  if (!(across.Norm() > 0)) return nullptr;
  return factory->CreateCircle(radius, VekMathPlane(from - arm * radius, arm, across), 0,
                               normals[0].GetAngleTo(normals[1]));
}
