#pragma once

class VekConnectSupport;
class VekConnectTool;
class VekCurve;
class VekSurface;

// The functions of blend tools and their supports that the framework needs, whose classes belong to families above it.
// The family that defines them registers one view, by a static object beside its classes:
//
//   static const VekConnectView::Registration registration({&TypeOf, &SpineOf, ...});
struct VekConnectView {
  int (*getType)(const VekConnectTool*);
  VekCurve* (*getSpine)(const VekConnectTool*);  // null when the tool has none
  VekCurve* (*getCircleSpine)(const VekConnectTool*);
  VekSurface* (*getSurface)(const VekConnectSupport*);  // null for a support that is a curve
  VekCurve* (*getCurve)(const VekConnectSupport*);

  struct Registration {
    explicit Registration(const VekConnectView& view);
  };
  static const VekConnectView* Get();  // null while nothing is registered
};
