/*
 * Converts plain NURBS forms into C2 pieces: curves, curves on a surface, or surfaces. The tools
 * objects hold a form and start a short-lived Conversion operator for each request, so that every
 * conversion is a run that can be recorded. For a replay, the load functions read the stream
 * through ReplayContainer and build the same operator again. What WriteInput writes and what
 * ReplayContainer and the load functions read must therefore keep the same order.
 */
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "VekFactoryTools.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekFrFStreamUtil.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmContainer.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPNurbs.h"
#include "VekUnicodeString.h"
#include "pelmora/approximation/VekMathNurbsCurveTools.h"
#include "pelmora/approximation/VekMathNurbsSurfaceTools.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoOperator.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

VEK_CLASS_RECORD(VekMathNurbsSurfaceTools, VekOzmVirtual)
VEK_CLASS_RECORD(VekMathNurbsCurveTools, VekOzmVirtual)

namespace {

// These serve both as operator ids and as the names under which the loaders at the end are
// registered, so the two uses must stay equal.
constexpr char kCurveId[] = "VekMathNurbsCurveToolkit", kSurfaceId[] = "VekMathNurbsSurfaceToolkit";

// Turns plain data into geometry, in a run of its own that can be recorded. The record starts with the scale.
template <class Form>
class Conversion : public VekGeoOperator {
 public:
  // The form is shared with the tools object, which can thus be asked for several conversions. A
  // null support asks for curves in space.
  Conversion(VekGeoFactory* factory, std::shared_ptr<const Form> form, VekSurface* support = nullptr)
      : VekGeoOperator(factory), form_(std::move(form)), support_(support) {}

  // Replaces the list's entries by the pieces and returns how many there are.
  template <class Piece, class List>
  int Fill(List& list) {
    // Piece must be a base of what RunOperator created for this form and support, since the pieces
    // are kept as VekGeometry and cast back unchecked.
    Run();
    list.RemoveAll();
    for (VekGeometry* piece : pieces_) list.Append(static_cast<Piece*>(piece));
    return static_cast<int>(pieces_.size());
  }

  const VekString* GetOperatorId() override {
    static const VekString id(kIsCurve ? kCurveId : kSurfaceId);
    return &id;
  }
  // For curves a pack is written even without a support. The reader can then unstream it in any
  // case and tell from the number of surfaces which conversion was meant.
  void WriteInput(VekOzmStream& stream) override {
    stream.WriteDouble(GetModelTolerance().Scale());
    const VekFrFStreamUtil writer;
    if constexpr (kIsCurve) {
      VekGeometryPack pack(nullptr, nullptr);
      if (support_) pack.AddSurface(support_);
      pack.Stream(stream);
      writer.WriteFrFNurbsMultiForm(stream, 0, form_.get());
    } else {
      writer.WriteFrFNurbsBipar(stream, 0, form_.get());
    }
  }
  void WriteOutput(VekOzmStream& stream) override { Pack(pieces_).Stream(stream); }
  void Dump(VekOzmOutput& out) override {
    VekGeoOperator::Dump(out);
    if constexpr (!kIsCurve)
      out << "VekMathNurbsSurfaceToolkit: ConvertToC2NurbsSurfaces\n";
    else if (support_)
      out << "VekMathNurbsCurveToolkit:ConvertToC2PNurbs.\nSurface : " << VekGeoOpDebug::StringForID(support_) << "\n";
    else
      out << "VekMathNurbsCurveToolkit:ConvertToC2NurbsCurves.\nNo input surface.\n";
  }
  void DumpOutput(VekOzmOutput& out) override {
    const char* const kind = !kIsCurve ? "Surface" : support_ ? "PCurve" : "Curve";
    if (pieces_.empty()) {
      out << (kIsCurve ? "No Curves/PCurves created.\n" : "No Surfaces created.\n");
      return;
    }
    out << "Number of " << kind << "s: " << static_cast<int>(pieces_.size()) << "\n";
    for (size_t i = 0; i < pieces_.size(); ++i)
      out << kind << "[" << static_cast<int>(i) << "]: " << VekGeoOpDebug::StringForID(pieces_[i]) << "\n";
  }
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override {
    out << (kIsCurve ? "Check curves are C2\n" : "Check surfaces are C2\n");
    // A piece without a knot vector counts as not smooth.
    const auto isSmooth = [](const VekKnotVector* knots) {
      return knots && knots->IsContinuousOnDomain(2, knots->GetFirstArc(), knots->GetLastArc());
    };
    for (VekGeometry* piece : pieces_)
      if constexpr (kIsCurve) {
        // The cast has to match the branch that RunOperator took: with a support the pieces are
        // VekPNurbs, otherwise VekNurbsCurve.
        const bool onSurface = support_ != nullptr;
        if (!isSmooth(onSurface ? static_cast<VekPNurbs*>(piece)->GetKnotVector()
                                : static_cast<VekNurbsCurve*>(piece)->GetKnotVector()))
          return VekCheckError;
      } else if (const auto* surface = static_cast<VekNurbsSurface*>(piece);
                 !isSmooth(surface->GetKnotVectorU()) || !isSmooth(surface->GetKnotVectorV())) {
        return VekCheckError;
      }
    return VekCheckOK;
  }
  // Answers 1 when the recorded pieces, brought to the reference scale, compare equal to the
  // present ones, and 0 otherwise.
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) override {
    VekGeometryPack recorded(nullptr, nullptr);
    recorded.UnStream(stream, VekGeometryPack::XScaleReference);
    return Pack(pieces_).Compare(&recorded, &out) == VekCheckOK;
  }

 protected:
  int RunOperator() override {
    // Captured by reference: the conversion is the argument of take, so it has set the count
    // before the body reads it.
    int count = 0;
    // Generic because the three conversions return arrays of different pointer types. The array is
    // freed here; the pieces it points to live on.
    const auto take = [&](auto** pieces) {
      pieces_.assign(pieces, pieces + count);
      delete[] pieces;
    };
    if constexpr (!kIsCurve)
      take(form_->ConvertToC2NurbsSurfaces(GetFactory(), count));
    else if (support_)
      take(form_->ConvertToC2PNurbs(GetFactory(), support_, count, -1));
    else
      take(form_->ConvertToC2NurbsCurves(GetFactory(), count, -1));
    return 0;
  }

 private:
  static constexpr bool kIsCurve = std::is_same_v<Form, VekFrFNurbsMultiForm>;

  // Both the recorded output and the comparison go through this pack, so they list the pieces in
  // the same order.
  struct Pack : VekGeometryPack {
    explicit Pack(const std::vector<VekGeometry*>& pieces) : VekGeometryPack(nullptr, nullptr) {
      for (VekGeometry* piece : pieces)
        if constexpr (kIsCurve)
          AddCurve(static_cast<VekCurve*>(piece));
        else
          AddSurface(static_cast<VekSurface*>(piece));
    }
  };
  const std::shared_ptr<const Form> form_;
  VekSurface* const support_;
  std::vector<VekGeometry*> pieces_;
};

class VekMathNurbsCurveToolsImp : public VekMathNurbsCurveTools {
 public:
  explicit VekMathNurbsCurveToolsImp(std::shared_ptr<const VekFrFNurbsMultiForm> form) : form_(std::move(form)) {}
  void GetGlobalEquation(VekMathFunctionX*& x, VekMathFunctionX*& y, VekMathFunctionX*& z) override {
    form_->GetGlobalEquation(0, x, y, z);
  }
  void ConvertToC2NurbsCurves(VekGeoFactory* factory, VekListPtrVekCurve& curves) override {
    // With no factory the list stays as the caller gave it. Conversion deduces its Form from
    // form_.
    if (!VekReportMissing(factory)) Conversion(factory, form_).Fill<VekCurve>(curves);
  }
  void ConvertToC2PNurbs(VekGeoFactory* factory, VekSurface* support, VekListPtrVekPCurve& curves) override {
    // A missing support has to stop here, because Conversion would take the null for a request for
    // curves in space.
    if (!VekReportMissing(factory, support)) Conversion(factory, form_, support).Fill<VekPCurve>(curves);
  }

 private:
  const std::shared_ptr<const VekFrFNurbsMultiForm> form_;
};

class VekMathNurbsSurfaceToolsImp : public VekMathNurbsSurfaceTools {
 public:
  explicit VekMathNurbsSurfaceToolsImp(std::shared_ptr<const VekFrFNurbsBipar> form) : form_(std::move(form)) {}
  void GetGlobalEquation(VekMathFunctionXY*& x, VekMathFunctionXY*& y, VekMathFunctionXY*& z) override {
    form_->GetGlobalEquation(x, y, z);
  }
  int ConvertToC2NurbsSurfaces(VekGeoFactory* factory, VekListPtrVekSurface& surfaces, int& alongU,
                               int& alongV) override {
    // Set before the check, so that the caller gets zeros when the factory is missing.
    alongU = alongV = 0;
    if (VekReportMissing(factory)) return 0;
    const int count = Conversion(factory, form_).Fill<VekSurface>(surfaces);
    const VekKnotVector& knots = *form_->GetKnotVectorU();
    alongU = 1;
    // A knot of multiplicity m leaves degree - m continuous derivatives, so C2 breaks where m >
    // degree - 2. Ranks start at 1, and both end knots are left out. For degree 5 with inner
    // multiplicities 1, 4, 3 just the 4 splits, so alongU is 2.
    for (int rank = 2; rank < knots.GetNumberOfKnots(); ++rank)
      alongU += knots.GetKnotMultiplicity(rank) > knots.GetDegree() - 2;
    // The pieces form a grid, so six of them with alongU = 2 give alongV = 3. The divisor is at
    // least 1.
    return alongV = count / alongU;
  }

 private:
  const std::shared_ptr<const VekFrFNurbsBipar> form_;
};

// The container in which a recorded conversion is done again, at the scale of the replay.
struct ReplayContainer {
  VekGeoFactory* factory = nullptr;
  VekSurface* support = nullptr;
  std::unique_ptr<VekGeoQBRScaleManager> scale;
  VekFrFStreamUtil reader;

  // Reads the scale and, for curves, the pack. The load function must read the form next, from the
  // same stream.
  ReplayContainer(VekOzmStream& stream, const char* id, bool mayHaveSupport) {
    const double recorded = stream.Read<double>();
    if (mayHaveSupport) {
      VekGeometryPack pack(nullptr, nullptr);
      pack.UnStream(stream, VekGeometryPack::XScaleInput);
      // A recorded support brings its own container, and the new pieces have to be made in that
      // one, next to their surface.
      if (pack.GetNumberOfSurfaces()) {
        factory = pack.GetFactory(), support = pack.GetSurface();
        scale.reset(VekGeoQBRScaleManager::KeepForReplay(pack.GetScaleManager(1), factory));
      }
    }
    // Without a support there is no container yet, so one is created in the scale category of the
    // manager, or of the recorded scale when no manager was given back.
    if (!support) {
      VekGeoQBRScaleManager* manager = nullptr;
      VekGeoQBRScaleManager::GetScaleManager(recorded, VekUnicodeString(id), manager);
      scale.reset(manager);
      factory = VekCreateOzmContainer(manager ? manager->GetCurrScaleCategory()
                                              : VekTolerance::ConvertScaleToScaleCategory(recorded));
      // This container was made for the replay alone, so the replay is told to close it.
      if (VekExtOzmReplay* replay = stream.GetReplayContext()) replay->AddFactoryToClose(factory);
    }
    // Must come before the load function uses the reader, or the form would be read without the
    // ratio of the replay.
    if (scale) reader.ForceScaleRatio(scale->GetScaleRatio());
  }
  template <class Form>
  VekOzmOperator* MakeOperator(Form* form) {
    // Without a form no operator is made, and the scale manager is freed along with this
    // container. Otherwise the operator takes over both the form and the manager.
    if (!form) return nullptr;
    auto* const op = new Conversion<Form>(factory, std::shared_ptr<const Form>(form), support);
    VekGeoQBRScaleManager::SetScaleManager(op, scale.release());
    return op;
  }
};

}  // namespace

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekMathNurbsCurveToolkit(VekOzmStream& stream, short, short) {
  ReplayContainer container(stream, kCurveId, true);
  VekFrFNurbsMultiForm* form = nullptr;
  container.reader.ReadFrFNurbsMultiForm(stream, form);
  return container.MakeOperator(form);
}
// Registers the load function during static initialization, before any replay can ask for it by
// id.
static const VekReplayLoader curveLoader(kCurveId, &VekLoadVekMathNurbsCurveToolkit, 1);

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekMathNurbsSurfaceToolkit(VekOzmStream& stream, short, short) {
  ReplayContainer container(stream, kSurfaceId, false);
  VekFrFNurbsBipar* form = nullptr;
  container.reader.ReadFrFNurbsBipar(stream, form);
  return container.MakeOperator(form);
}
static const VekReplayLoader surfaceLoader(kSurfaceId, &VekLoadVekMathNurbsSurfaceToolkit, 1);

VekMathNurbsCurveTools* VekCreateMathNurbsCurveTools(const VekKnotVector& knots, int isRational,
                                                     const VekMathSetOfPoints& points, MathNurbsDimension dimension,
                                                     const double* weights) {
  // No factory is passed in here, so the form is built with the default tolerance; the factory
  // comes with each conversion.
  return new VekMathNurbsCurveToolsImp(std::make_shared<VekFrFNurbsMultiForm>(points, isRational, knots, dimension, 1,
                                                                              weights, VekGetDefaultTolerance()));
}

VekMathNurbsSurfaceTools* VekCreateMathNurbsSurfaceTools(const VekKnotVector& u, const VekKnotVector& v, int isRational,
                                                         const VekMathGridOfPoints& grid, const double* weights) {
  // A grid of 4 by 3 gives 12 points in one run of memory starting at the first. An empty grid has
  // no first element to point at, hence the null.
  const int count = grid.GetSizeU() * grid.GetSizeV();
  return new VekMathNurbsSurfaceToolsImp(
      std::make_shared<VekFrFNurbsBipar>(VekMathSetOfPoints(count > 0 ? &grid[0] : nullptr, count), isRational, u, v,
                                         grid.GetSizeU(), grid.GetSizeV(), weights, VekGetDefaultTolerance()));
}
