/*
 * Registers the attribute class below the root class during static initialisation, which fills
 * definition_ and id_; the constructor ignores its arguments.
 */
#include "VekOzmAttrTangentCrvCrvWarning.h"

VekOzmAttributeDef* VekOzmAttrTangentCrvCrvWarning::definition_ = nullptr;
const int VekOzmAttrTangentCrvCrvWarning::id_ = VekOzmAttribute::Register(
    "VekOzmAttrTangentCrvCrvWarning", "", VekOzmAttribute::GetId(),
    []() -> VekOzmAttribute* { return new VekOzmAttrTangentCrvCrvWarning; }, definition_);

VekOzmAttrTangentCrvCrvWarning::VekOzmAttrTangentCrvCrvWarning(VekGeoFactory*, VekEdgeCurve*) {}
