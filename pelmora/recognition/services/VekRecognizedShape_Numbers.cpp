// The numbers of a recognized shape, and their names in dumps.

#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekRecognition.h"

using Recognizer = VekSurfaceRecognizer;

// Flattens a recognized shape into three plain lists, of whole numbers, lengths and angles, and
// prints such lists as text. GetNumbers appends the values in an order that depends on the nature
// of the shape, and Teller reads them back in the same order with one cursor for each list. No
// tags are stored, so a value added, dropped or moved on one side must change on the other too.
// The chamfer test here serves both sides: it decides in which list the second value of a chamfer
// goes.
bool VekIsChamferWithAngle(int chamferType) {
  return chamferType == VekChamferD1A1ToolType || chamferType == VekChamferDA1ToolType;
}

static void Append(std::vector<double>& values, const VekMathVector& vector) {
  for (int i = 0; i < 3; ++i) values.push_back(vector[i]);
}

VekRecognizedShape::Numbers VekRecognizedShape::GetNumbers() const {
  Numbers numbers{{nature, direction, canonicity}, {}, {}};
  auto& [ints, lengths, angles] = numbers;
  if ((nature >= Recognizer::Plane && nature <= Recognizer::Torus) || nature == Recognizer::Draft) {
    // Subtracting the default point turns the origin into a vector, the type that Append takes.
    Append(lengths, axis.GetOrigin() - VekMathPoint());
    if (nature == Recognizer::Plane)
      Append(angles, axis.GetFirstDirection()), Append(angles, axis.GetSecondDirection());
    if (nature != Recognizer::Sphere) Append(angles, axis.GetThirdDirection());
  }
  if (nature == Recognizer::TabulatedCylinder) Append(angles, ruling);
  // The tube radius goes before the main one, because the dump prints the minor radius first.
  if (nature == Recognizer::Torus) lengths.push_back(canonic.tube);
  if (nature == Recognizer::Sphere || nature == Recognizer::Cylinder || nature == Recognizer::Torus)
    lengths.push_back(canonic.radius);
  if (nature == Recognizer::Cone || nature == Recognizer::Draft) angles.push_back(angle);
  // Both ways are written even if one has kind 0, so each takes exactly 3 whole numbers, 6 lengths
  // and 1 angle, and TellWay can read them with a fixed stride.
  for (const Way& way : ways) {
    if (nature != Recognizer::Fillet && nature != Recognizer::CircularSweep) break;
    ints.push_back(way.kind), ints.push_back(way.type), ints.push_back(way.isChordal);
    for (const double length : {way.mean, way.least, way.largest, way.first, way.last, way.chord})
      lengths.push_back(length);
    angles.push_back(way.opening);
  }
  for (const FoundChamfer& chamfer : chamfers) {
    for (const int value :
         {chamfer.type, chamfer.direction, chamfer.bevel, chamfer.orientations[0], chamfer.orientations[1]})
      ints.push_back(value);
    // A chamfer of 2 by 45 degrees adds 2 to the lengths and 0.785 to the angles, while one of 2
    // by 3 adds both to the lengths.
    lengths.push_back(chamfer.values[0]);
    (VekIsChamferWithAngle(chamfer.type) ? angles : lengths).push_back(chamfer.values[1]);
  }
  return numbers;
}

namespace {

// Returns numbers in their order, and zeros when a record is too short.
class Teller {
 public:
  Teller(VekOzmOutput& out, const VekRecognizedShape::Numbers& numbers) : out_(out), numbers_(numbers) {}

  void Tell() {
    // Declarators are evaluated from left to right, so the order of the names is the order in the
    // record.
    const int nature = NextInt(), direction = NextInt(), canonicity = NextInt();
    switch (nature) {
      case Recognizer::Plane:
        out_ << "Plane \n- Point on the plane  : ";
        TellThree(numbers_.lengths, length_, "\n- Possible vector basis : ");
        TellThree(numbers_.angles, angle_, " and ");
        TellThree(numbers_.angles, angle_, "\n- Plane normal : ");
        TellThree(numbers_.angles, angle_, "\n");
        break;
      case Recognizer::Sphere:
        out_ << " Sphere \n- Center :";
        TellThree(numbers_.lengths, length_, "\n- Radius : ");
        out_ << NextLength() << "\n";
        break;
      case Recognizer::Cylinder:
        // The text leaves out the origin of the axis, but GetNumbers has written it. With lengths
        // x, y, z, r the cursor goes from 0 to 3, and the next length is r.
        length_ += 3;
        out_ << " Cylinder \n- Axis : ";
        TellThree(numbers_.angles, angle_, "\n- Radius : ");
        out_ << NextLength() << "\n";
        break;
      case Recognizer::Cone:
        out_ << " Cone \n- Apex : ";
        TellThree(numbers_.lengths, length_, "\n- Axis : ");
        TellThree(numbers_.angles, angle_, "\n- Angle : ");
        TellAngle();
        break;
      case Recognizer::Torus:
        out_ << " Torus \n- Center : ";
        TellThree(numbers_.lengths, length_, "\n- Axis : ");
        TellThree(numbers_.angles, angle_, "\n- Minor Radius : ");
        out_ << NextLength() << "\n- Major Radius : ";
        out_ << NextLength() << "\n";
        break;
      case Recognizer::TabulatedCylinder:
        out_ << "Tabulated Cylinder\n- Axis : ";
        TellThree(numbers_.angles, angle_, "\n");
        break;
      case Recognizer::Draft:
        out_ << " Draft "
             << (direction == 1   ? " along U"
                 : direction == 2 ? " along  V"
                                  : " along  U & V")
             << "\n- Axis :  ";
        // The origin of a draft is in the lengths too, but needs no skip, since no length is read
        // after it.
        TellThree(numbers_.angles, angle_, "\n- Angle : ");
        TellAngle();
        break;
      case Recognizer::Fillet:
      case Recognizer::CircularSweep:
        out_ << (nature == Recognizer::Fillet ? " Fillet \n" : " Circular Sweep \n");
        // The range test keeps the index within the four words, which have to stand in the order
        // of the enum values.
        if (canonicity >= Recognizer::Sphere && canonicity <= Recognizer::Torus) {
          static constexpr const char* kWords[] = {"Spherical", "Cylindrical", "Conical", "Torical"};
          out_ << " - Canonicity : " << kWords[canonicity - Recognizer::Sphere] << "\n";
        }
        for (const char* way : {"U", "V"}) TellWay(nature, way);
        break;
      case Recognizer::Chamfer:
        TellChamfers();
        break;
      default:
        out_ << " Undefined \n";
    }
    out_ << "\n";
  }

 private:
  // The cursor stops at the end of the list, so the subtraction in TellChamfers can't wrap below
  // zero.
  int NextInt() { return int_ < numbers_.ints.size() ? numbers_.ints[int_++] : 0; }
  double NextLength() { return length_ < numbers_.lengths.size() ? numbers_.lengths[length_++] : 0; }
  double NextAngle() { return angle_ < numbers_.angles.size() ? numbers_.angles[angle_++] : 0; }
  // Moves the caller's cursor by three even past the end, where it prints zeros. The other readers
  // compare with the size, so they then return 0.
  void TellThree(const std::vector<double>& values, size_t& next, const char* after) {
    for (int i = 0; i < 3; ++i, ++next) out_ << (i == 0 ? "(" : ", ") << (next < values.size() ? values[next] : 0.0);
    out_ << ")" << after;
  }
  // Angles are kept in radians: 0.5236 is printed with about 30 degrees behind it.
  void TellAngle() {
    const double angle = NextAngle();
    out_ << angle << " rad (" << angle / VekDegreeToRadian << "\u00b0)\n";
  }

  void TellWay(int nature, const char* way) {
    const int kind = NextInt(), type = NextInt(), isChordal = NextInt();
    const double mean = NextLength(), least = NextLength(), largest = NextLength();
    const double first = NextLength(), last = NextLength(), chord = NextLength();
    // A way of kind 0 prints nothing, but its angle must still be read, or the next way would take
    // it as its own.
    if (kind == 0) {
      NextAngle();
      return;
    }
    const char* const words = kind == Recognizer::G2Fillet        ? "G2 Fillet"
                              : kind == Recognizer::PointedFillet ? "Pointed Fillet 'DIRTY'"
                                                                  : "Fillet";
    // A sweep or a constant fillet tells the mean radius alone, a variable one the range: least 2
    // and largest 5 give R=[2; 5] and DeltaR =3.
    if (nature == Recognizer::CircularSweep)
      out_ << " - Circular Sweep Along " << way << " with R = " << mean << "\n";
    else if (type == Recognizer::ConstantRadius)
      out_ << " - Constant " << words << " Along " << way << " with R = " << mean << "\n";
    else
      out_ << (type == Recognizer::VariableG1 ? " - Variable G1 " : " - Variable ") << words << " Along " << way
           << "  with R=[" << least << "; " << largest << "] (DeltaR =" << largest - least << " R1=" << first
           << " and R2=" << last << ")\n";
    if (isChordal) out_ << " - ConstantChordal  with  Chord =  " << chord << "\n";
    out_ << " - Maximal opening angle = ";
    TellAngle();
  }

  void TellChamfers() {
    constexpr size_t kInts = 5;
    // The count isn't stored. After the three leading numbers each chamfer has five, so 13 numbers
    // make (13 - 3) / 5 = 2 chamfers, and an incomplete rest is dropped.
    const int count = static_cast<int>((numbers_.ints.size() - int_) / kInts);
    if (count != 1) out_ << " Found Chamfer Number : " << count << "\n";
    for (int k = 0; k < count; ++k) {
      const int type = NextInt(), direction = NextInt(), bevel = NextInt(), low = NextInt(), high = NextInt();
      if (count != 1) out_ << " //--------- Chamfer " << k << " ---------//\n";
      if (bevel != 0) out_ << " Possible Bevelled\n";
      out_ << (direction == 1   ? " Chamfer along U\n"
               : direction == 2 ? " Chamfer along V\n"
                                : " Chamfer with an undefined direction\n")
           << (type == VekChamferD1D2ToolType   ? " - Type : VekChamferD1D2ToolType\n"
               : type == VekChamferD1A1ToolType ? " - Type : VekChamferD1A1ToolType\n"
               : type == VekChamferDA1ToolType  ? " - Type : VekChamferDA1ToolType\n"
                                                : " - Type : VekChamferApproxD1D2ToolType\n");
      // The type read above picks the list, by the same test as in GetNumbers.
      const double first = NextLength(), second = VekIsChamferWithAngle(type) ? NextAngle() : NextLength();
      out_ << " - Values  : (" << first << ", " << second << ")";
      if (VekIsChamferWithAngle(type)) out_ << " -> (" << first << ", " << second / VekDegreeToRadian << ")";
      out_ << "\n - Orientations Support/Face : (" << low << ", " << high << ")\n";
    }
  }

  VekOzmOutput& out_;
  const VekRecognizedShape::Numbers& numbers_;
  size_t int_ = 0, length_ = 0, angle_ = 0;
};

}  // namespace

void VekTellRecognizedShape(VekOzmOutput& out, const VekRecognizedShape::Numbers& numbers) {
  Teller(out, numbers).Tell();
}
