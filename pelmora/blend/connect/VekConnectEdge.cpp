/*
 * Moves the face curves of an edge into a geometry pack and their flags through a stream, and
 * joins the two again on reading.
 */
#include "VekConnectEdge.h"

#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "pelmora/framework/VekGeometryPack.h"

void VekConnectEdge::AddFaces(VekGeometryPack& pack) const {
  for (const OnFace& face : faces)
    if (face.curve) pack.AddCurve(face.curve);
}

void VekConnectEdge::WriteFaces(VekOzmStream& stream) const {
  for (const OnFace& face : faces) {
    stream.WriteBoolean(face.curve != nullptr);
    stream.WriteLong(face.orientation), stream.WriteLong(face.side);
  }
}

bool VekConnectEdge::ReadFaces(VekOzmStream& stream, VekGeometryPack& pack) {
  for (OnFace& face : faces) {
    const bool isThere = stream.Read<bool>();
    stream.ReadLong(face.orientation), stream.ReadLong(face.side);
    // Only a face flagged as present takes a curve from the pack, so AddFaces must skip exactly
    // the faces that are written as absent.
    if (isThere && !(face.curve = dynamic_cast<VekPCurve*>(pack.GetCurve()))) return false;
  }
  return true;
}
