// The trace of a run for developers: the options before it, the result after it, and a line for logs.

#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "VekSurfaceRecognizer_State.h"

using Recognizer = VekSurfaceRecognizer;

// Writes developer traces of a surface recognition as text. TraceStart prints the inputs and
// leaves the mode to TellMode, TraceEnd prints the nature that was found with its numbers, and
// TellSummary condenses the same shape into short log lines; all of them only read the state. For
// the services, GetNumbers flattens the results into arrays of ints, lengths and angles, and
// VekTellRecognizerService reads them back purely by position. A change to the layout in one of
// these two must therefore be made in the other as well.
static constexpr const char* kRule = "-----------------------------------------------------------------\n";

static const char* GetToolName(int tool) {
  static constexpr const char* kNames[] = {" Unknow extra tools ",
                                           " ExtractFromCircleRadius ",
                                           " ExtractForOffset ",
                                           " PredictAPointForOffset ",
                                           " PredictPointsForOffset ",
                                           " ExtractFromSphRadius ",
                                           " Radius Law Anchors Computation "};
  // Entry 0 doubles as the fallback, so a number outside 1 to 6, such as 7, never indexes past the
  // table. A new tool needs both a new entry and a higher bound here.
  return kNames[tool >= 1 && tool <= 6 ? tool : 0];
}

// As "low<between>high] ".
static VekOzmOutput& TellRange(VekOzmOutput& out, const double* range, const char* between) {
  // The caller writes the opening bracket, since the text before it differs. The stream is
  // returned so that a unit can follow: 2 and 5 with "; " between them give "2; 5]".
  return out << range[0] << between << range[1] << "]";
}

void VekSurfaceRecognizer::State::TellMode(VekOzmOutput& out) const {
  // A tool other than 0 means that a service is asked, so this branch returns before anything of
  // the request is read.
  if (service.tool != 0) {
    out << "---------------------------------------\n===> Tool : " << GetToolName(service.tool)
        << (service.type == VariableRadius ? " for a Variable Fillet "
            : service.type == VariableG1   ? " for a G1 Variable Fillet "
            : service.type == VariableG2   ? " for a G2 Variable Fillet "
                                           : "")
        << "\n---------------------------------------\n";
    if (service.tool != VekSurfRecoRadiusLawAnchors)
      out << "Requested value : " << service.value
          << "\nDirection : " << (service.direction == 1 ? "along U  " : " along V  ")
          << "\nPrecision =  " << service.precision << "\n";
    return;
  }
  out << "Detection Mode : ";
  switch (request.mode) {
    case VekRecognitionRequest::kCanonic: {
      static constexpr const char* kTypes[] = {"",           " ( Plane ) ", " ( Sphere ) ", " ( Cylinder ) ",
                                               " ( Cone ) ", " ( Torus ) "};
      const int type = request.canonicType;
      // The tabulated cylinder is tested on its own because it has no entry in the table. The
      // range check guards the index, and the table relies on Plane to Torus being 1 to 5 in just
      // this order.
      out << "Canonic Detection"
          << (type == TabulatedCylinder        ? " ( Tabulated Cylinder ) "
              : type >= Plane && type <= Torus ? kTypes[type]
                                               : "");
      break;
    }
    case VekRecognitionRequest::kFillet:
      out << "Fillet Detection" << (request.acceptsG2 ? " (G2 included)" : "") << " with R=[";
      TellRange(out, request.filletRadius, ";  ");
      break;
    case VekRecognitionRequest::kChamfer:
      // The first condition that holds picks the text, so the option for all chamfers hides a
      // predefined tool or tool type.
      out << "Chamfer Detection"
          << (request.wantsAllChamfers   ? " with  'AllChamferRequired' option"
              : request.hasChamferTool   ? " with predefined  _ChamferTool :"
              : request.chamferType != 0 ? " with predefined  _ChamferToolType :"
                                         : " without predefined _ChamferTool ");
      // Tested again apart from the text above, so the values of a tool are printed even when the
      // option for all chamfers took its place there.
      if (request.hasChamferTool)
        out << "\n- Values  : (" << request.chamferValues[0] << ", " << request.chamferValues[1] << ")";
      out << "\nDetection Mode : Chamfer Detection with Distance=[";
      TellRange(out, request.chamfer, ";  ") << "\nDetection Mode : Chamfer Detection with Angle=[";
      // The four numbers of request.chamfer are two ranges: distances at 0 and 1, angles at 2 and
      // 3.
      TellRange(out, request.chamfer + 2, ";  ") << " in rad\n Healed Chamfer Linear Tolerance = " << request.healed[0]
                                                 << "\n Healed Chamfer Angular Tolerance = " << request.healed[1];
      break;
    case VekRecognitionRequest::kDraft:
      out << "Draft Detection d'angle [";
      TellRange(out, request.draft, "; ") << " en rad ";
      if (request.hasPulling)
        out << "\nSpecified Pulling Dir : (" << request.pulling[0] << ", " << request.pulling[1] << ", "
            << request.pulling[2] << ")";
      break;
    // A mode without a case of its own is also reported as a circular sweep.
    default:
      out << "Circular-sweep Detection with R = [";
      TellRange(out, request.sweepRadius, ";  ");
  }
  // No case ends its last line itself; this does it for all of them.
  out << "\n";
}

void VekSurfaceRecognizer::State::TraceStart() const {
  VekOzmOutput& out = VekOzmOutput::GetOut();
  out << kRule << "| LANCEMENT D'UNE RECONNAISSANCE DE SURFACE                     | \n" << kRule << "INPUT :\n";
  TellMode(out);
  out << "_ Tolerance :" << face.tolerance << "\n_ Tolerance angulaire:" << face.angularTolerance
      << "\n_ Surface traitee :" << face.surface->GetPersistentTag() << "\n";
  if (!face.borders.empty()) {
    out << "_ Ses " << static_cast<int>(face.borders.size()) << " bords : ";
    // The loop must go by reference: the first border is known by its address being that of
    // data(). A copy would have another address and get a comma in front.
    for (const VekRecognizedFace::Border& border : face.borders)
      out << (&border == face.borders.data() ? "" : ", ") << border.curve->GetPersistentTag();
    out << "\n";
  }
  out << "_ Boite incluant la face : [" << face.GetLow(0) << "; " << face.GetHigh(0) << "] x [" << face.GetLow(1)
      << "; " << face.GetHigh(1) << "]\n";
}

static const char* GetFrenchName(int nature) {
  switch (nature) {
    case Recognizer::Plane:
      return "Plan";
    case Recognizer::Sphere:
      return "Sphere";
    case Recognizer::Cylinder:
      return "Cylindre";
    case Recognizer::Cone:
      return "Cone";
    case Recognizer::Torus:
      return "Tore";
    case Recognizer::TabulatedCylinder:
      return "Tabulated Cylinder";
    case Recognizer::Fillet:
      return "Fillet ";
    case Recognizer::Chamfer:
      return "Chamfer";
    case Recognizer::Draft:
      return "Draft";
    case Recognizer::CircularSweep:
      return "Circular Sweep ";
    // Undefined ends up here too, as it has no case.
    default:
      return "aucune";
  }
}

void VekSurfaceRecognizer::State::TraceEnd() const {
  VekOzmOutput& out = VekOzmOutput::GetOut();
  out << "\nSURFACE DETECTEE APRES TEST SOMMAIRES : " << GetFrenchName(shape.nature) << "\n";
  // Direction 0 leaves the line out, 1 is U, 2 is V and any other value counts as both.
  if (shape.direction != 0)
    out << "- Direction de propagation : "
        << (shape.direction == 1   ? "U\n"
            : shape.direction == 2 ? "V\n"
                                   : "U et V\n");
  out << "- Nature de la surface confirmee ?  " << (shape.nature != Undefined ? "oui\n" : "non\n");
  if (shape.nature != Undefined) VekTellRecognizedShape(out, shape.GetNumbers());
  out << kRule;
}

// Writes no brackets and returns the stream, so that calls can be nested: the inner vector is
// written first, then the text between, then the outer vector.
static VekOzmOutput& Tell(VekOzmOutput& out, const VekMathVector& v) {
  return out << v[0] << ", " << v[1] << ", " << v[2];
}

void VekSurfaceRecognizer::State::TellSummary() const {
  VekOzmOutput& out = VekOzmOutput::GetOut();
  // Indexed by the mode of the request, so the order must follow the numbers of the modes; the
  // empty entry keeps place 3 occupied.
  static constexpr const char* kNames[] = {" Canonic", "  GNT : Fillet", "  GNT : Chamfer",
                                           "",         " Draft",         "  GNT : CircularSweep"};
  // The prefix of a line, called by each branch rather than once up front, because chamfers and
  // fillets may write several lines or none.
  const auto start = [&] {
    out << kNames[request.mode] << "Recognizer ( " << face.surface->IsA() << "_" << face.surface->GetPersistentTag()
        << " ) :  ";
  };
  // The difference of two points is a vector, so one Tell serves for the origin as well as for the
  // direction.
  const VekMathVector origin = shape.axis.GetOrigin() - VekMathPoint(), k = shape.axis.GetThirdDirection();
  static constexpr const char* kAlong[] = {"", " along U", " along  V", " along  U & V"};
  switch (shape.nature) {
    case Plane:
      // The comma operator finishes start() before the rest is evaluated, which keeps the prefix
      // in front.
      start(), Tell(Tell(out << "Plane O=(", origin) << ")  N=(", k) << ") \n";
      return;
    case Sphere:
      start(), Tell(out << "Sphere O=(", origin) << ")  R=" << shape.canonic.radius << "\n";
      return;
    case Cylinder:
      start(), Tell(Tell(out << "Cylinder  R=" << shape.canonic.radius << " k=(", k) << ") O=(", origin) << ")\n";
      return;
    case Cone:
      start(), Tell(Tell(out << "Cone  S=(", origin) << ") k =(", k) << ")  Alpha=" << shape.angle << "\n";
      return;
    case Torus:
      // The tube comes first: a tube of 2 and a radius of 10 print as R=(2, 10).
      start(), Tell(Tell(out << "Torus  R=(" << shape.canonic.tube << ", " << shape.canonic.radius << ")  C=(", origin)
                        << ")  k =(",
                    k)
                   << ") \n";
      return;
    case TabulatedCylinder:
      start(), Tell(out << "Tabulated Cylinder k=(", shape.ruling) << ")\n";
      return;
    case Draft:
      start(), Tell(Tell(out << "Draft " << kAlong[shape.direction] << " O=(", origin) << ") k =(", k)
                   << ")  Alpha=" << shape.angle << "\n";
      return;
    case Chamfer:
      // One line for each chamfer found; a type that is not listed is shown as ApproxD1D2.
      for (const VekRecognizedShape::FoundChamfer& chamfer : shape.chamfers)
        start(), out << (chamfer.type == VekChamferD1D2ToolType   ? " D1D2 "
                         : chamfer.type == VekChamferD1A1ToolType ? " D1A1 "
                         : chamfer.type == VekChamferDA1ToolType  ? " DA1 "
                                                                  : " ApproxD1D2 ")
                     << " (" << chamfer.values[0] << ", " << chamfer.values[1] << ")" << kAlong[chamfer.direction]
                     << (chamfer.bevel ? " (Possible Bevelled)" : "") << " -> orient(" << chamfer.orientations[0] << ","
                     << chamfer.orientations[1] << ")\n";
      return;
    case Fillet:
    case CircularSweep:
      // Way 0 runs along U and way 1 along V; both may be present, and each then gets its own
      // line.
      for (const int i : {0, 1}) {
        const VekRecognizedShape::Way& way = shape.ways[i];
        if (way.kind == 0) continue;
        start(), out << (shape.nature == CircularSweep ? " Circular Sweep Along "
                         : way.type == ConstantRadius  ? " Constant Fillet Along "
                         : way.type == VariableG1      ? " Variable G1 Fillet Along "
                                                       : " Variable Fillet Along ")
                     << (i == 0 ? "U " : "V ");
        // A constant way is told by its mean alone, another one by its range and spread: 2 and 5
        // give R=[2; 5] DeltaR=3. This also holds for circular sweeps.
        if (way.type == ConstantRadius)
          out << "with R =  " << way.mean << "\n";
        else
          out << " with R=[" << way.least << "; " << way.largest << "] DeltaR=" << way.largest - way.least << "\n";
      }
      return;
    default:
      start(), out << "void\n";
  }
}

// --- Results of the services

VekRecognizedShape::Numbers VekRecognizerService::GetNumbers() const {
  // The ints open with status, canonicity and the two counts, so the kinds start at 4. The lengths
  // open with the params, and the slopes are the angles.
  VekRecognizedShape::Numbers numbers{
      {status, canonicity, static_cast<int>(params.size()), static_cast<int>(places.size())}, params, slopes};
  numbers.ints.insert(numbers.ints.end(), kinds.begin(), kinds.end());
  for (const VekSurParam& place : places)
    for (const double value : {place.GetParamU(), place.GetParamV()}) numbers.lengths.push_back(value);
  // The order is fixed: params, then u and v of each place, then radii, then three coordinates for
  // each centre.
  numbers.lengths.insert(numbers.lengths.end(), anchorRadii.begin(), anchorRadii.end());
  for (const VekMathPoint& centre : centres)
    for (int i = 0; i < 3; ++i) numbers.lengths.push_back(centre[i]);
  return numbers;
}

void VekTellRecognizerService(VekOzmOutput& out, const VekRecognizerService& question,
                              const VekRecognizedShape::Numbers& numbers) {
  // An entry beyond the end reads as 0 here and in the next lambda, so short arrays print zeros
  // instead of being overrun.
  const auto integer = [&](size_t i) { return i < numbers.ints.size() ? numbers.ints[i] : 0; };
  const auto length = [&](size_t i) { return i < numbers.lengths.size() ? numbers.lengths[i] : 0.0; };
  const int params = integer(2), places = integer(3);
  if (question.tool == VekSurfRecoRadiusLawAnchors) {
    static constexpr const char* kLaws[] = {"", "Constant", "Linear", "S-Shape", "Cubic"};
    static constexpr const char* kKinds[] = {"Global Min", "Global Max",  "Local Min",
                                             "Local Max",  "Local Const", "Inflexion Point"};
    if (const int canonicity = integer(1); canonicity >= 1 && canonicity <= 4)
      out << "Canoncicity :  " << kLaws[canonicity] << "\n";
    // Expects no places and one radius for each param. With 2 params, lengths 0 and 1 are the
    // params, 2 and 3 the radii, 4 to 6 the first centre and 7 to 9 the second.
    for (int i = 0; i < params; ++i) {
      const int kind = integer(4 + i);
      out << "Sol" << i + 1 << " : " << (kind >= 0 && kind <= 5 ? kKinds[kind] : "Type ") << " in " << length(i)
          << " (Radius=" << length(params + i) << "; Center=" << length(2 * params + 3 * i) << ", "
          << length(2 * params + 3 * i + 1) << ", " << length(2 * params + 3 * i + 2)
          << "; Tan=" << (i < static_cast<int>(numbers.angles.size()) ? numbers.angles[i] : 0.0) << ")\n";
    }
    return;
  }
  if (integer(0) != 0) {
    out << " Failure \n";
    return;
  }
  // Solutions come as params or as places, and the sum covers either form. Pairs are read from
  // length 0 on, which fits only while there are no params: the second of two places is at 2 and
  // 3.
  const int count = params + places;
  out << " Found Solution Number : " << count << "\n";
  for (int i = 0; i < count; ++i) {
    if (count > 1) out << " //--------- Sol " << i << " ---------//\n";
    if (places > 0)
      out << " (u,v) = (" << length(2 * i) << ", " << length(2 * i + 1) << ")\n";
    else if (question.tool == VekSurfRecoExtractFromRadius)
      out << " Isoparm " << (question.direction == 1 ? "U" : "V") << "  = " << length(i) << "\n";
    else
      out << " Isoparm along " << (question.direction == 1 ? " U " : "  V ") << " containing w = " << length(i) << "\n";
  }
}
