/*
 * Copies the objects of a container into a new one under a uniform stretch. The new container is
 * opened with scaled settings, one clone work takes in every object that the factory lists, and
 * after its run the work goes to the manager, which can then tell the images.
 */
#include "VekScaledContainer.h"

#include "VekCloneWork.h"
#include "VekGeometryContainer.h"
#include "VekMath3x3Matrix.h"
#include "VekTransfoManager.h"

VekGeoFactory* VekCreateScaledContainer(VekGeoFactory* factory, double ratio,
                                        std::unique_ptr<VekTransfoManager>& manager) {
  VekGeometryContainer* const source = VekGeometryContainer::Of(factory);
  const VekRootSharedDataOzm& shared = source->GetShared();
  VekGeometryContainer::Options options;
  // Scale and resolution grow together: with a ratio of 2, 1000 and 0.001 become 2000 and 0.002.
  options.scale = shared.GetScale() * ratio;
  options.resolution = shared.GetResolution() * ratio;
  options.c1Modeler = shared.IsC1Modeler();
  options.document = source->GetDocument();
  VekGeometryContainer* const scaled = VekGeometryContainer::Open(options);
  try {
    // Objects that others make while they are copied must not take the tag of a later one.
    scaled->GetIndex().Reserve(source->GetIndex().GetNextTag());
    auto work = std::make_unique<VekCloneWork>(scaled->GetFace(VekOzmExplicit));
    VekMath3x3Matrix stretch(VekMathVector(ratio, 0, 0), VekMathVector(0, ratio, 0), VekMathVector(0, 0, ratio));
    work->SetTransformation(VekMathTransformation(stretch, VekMathVector()));
    work->image.ratio = ratio;  // exactly, for parameters and coordinates alike
    work->keepTags = true;
    for (const VekGeometry* object = nullptr; (object = factory->Next(object));) work->added.push_back(object);
    work->Run();
    manager = std::make_unique<VekTransfoManager>(std::move(work));
  } catch (...) {
    // The work lives inside the try block, so unwinding has destroyed it before its container is
    // closed.
    scaled->Close();
    throw;
  }
  return scaled->GetFace(VekOzmExplicit);
}
