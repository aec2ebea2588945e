#include "VekConnectPieceSurSurCx2.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekConnectGuideContact.h"
#include "VekConnectSupport.h"

VekConnectPieceSurSurCx2::VekConnectPieceSurSurCx2(VekGeoFactory* factory,
                                                   VekSoftwareConfiguration* softwareConfiguration,
                                                   const VekBlendLayout& layout, const VekConnectSupport* supports,
                                                   const VekConnectTool* tool, int configuration, VekBlendArc arc)
    : VekConnectPieceCx2(factory, softwareConfiguration, layout, supports, 2, tool, configuration, std::move(arc)) {
  CreateGuideCurves();
  OrientContacts();
}

// Along the edge between the sides on which the blend lies, it stands on the left of the first contact and on the right
// of the second. Judged at the start, else in the middle.
void VekConnectPieceSurSurCx2::OrientContacts() {
  const int row = arc_->initRow >= 0 ? arc_->initRow : arc_->GetNumberOfRows() / 2;
  const double* const x = arc_->points[row];
  const double* const d = arc_->d1[row];
  VekBlendContact contacts[2];
  VekMathVector normals[2];
  for (int i = 0; i < 2; ++i) {
    const VekBlendSide side(supports_[i]->surface, supports_[i]->orientation);
    side.Eval(x + layout_.contacts[i].param, false, contacts[i]);
    normals[i] = contacts[i].N * side.GetSide();
  }
  const VekMathVector edge = normals[0] ^ normals[1];
  for (int i = 0; i < 2; ++i) {
    const int uv = layout_.contacts[i].param;
    const bool runsAlong = (contacts[i].Pu * d[uv] + contacts[i].Pv * d[uv + 1]) * edge > 0;
    contacts_[i]->orientation = runsAlong == (i == 0) ? 1 : -1;
  }
}
