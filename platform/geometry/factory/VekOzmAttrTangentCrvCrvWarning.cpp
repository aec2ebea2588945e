#include "VekOzmAttrTangentCrvCrvWarning.h"

#include "VekOzmStream.h"

VekOzmAttributeDef* VekOzmAttrTangentCrvCrvWarning::definition_ = nullptr;
const int VekOzmAttrTangentCrvCrvWarning::id_ = VekOzmAttribute::Register(
    "VekOzmAttrTangentCrvCrvWarning", "", VekOzmAttribute::GetId(),
    []() -> VekOzmAttribute* { return new VekOzmAttrTangentCrvCrvWarning; }, definition_);

VekOzmAttrTangentCrvCrvWarning::VekOzmAttrTangentCrvCrvWarning(VekGeoFactory*, VekEdgeCurve*) {}
VekOzmAttribute* VekOzmAttrTangentCrvCrvWarning::Clone() const { return new VekOzmAttrTangentCrvCrvWarning; }
int VekOzmAttrTangentCrvCrvWarning::Stream(VekOzmStream&) const { return 1; }
int VekOzmAttrTangentCrvCrvWarning::UnStream(VekOzmStream&) { return 1; }
int VekOzmAttrTangentCrvCrvWarning::GetOzmAttrId() const { return id_; }
const VekOzmAttributeDef* VekOzmAttrTangentCrvCrvWarning::GetAttributeDef() const { return definition_; }
